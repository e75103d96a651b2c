#include "panel/Demonstration.h"

#include <QRandomGenerator>
#include <algorithm>
#include <iterator>
#include <numeric>

#include "base/ByteReader.h"
#include "base/ByteWriter.h"
#include "base/CardFormats.h"
#include "base/PanelTime.h"

namespace sim {

using namespace std::chrono_literals;

struct Building {
  struct Input {
    const char* name;
    int area;
    int type;  // kSecureAlarm, or one that is always armed: 3 24 hour alarm, 8 holdup
  };

  const char* name;
  std::vector<const char*> areas;
  std::vector<Input> inputs;
  std::vector<const char*> doors;  // behind the first expander
  std::vector<const char*> stations;
  std::vector<const char*> relays;
  bool hasLift = false;  // behind the second expander
  std::vector<const char*> zones = {};
};

// Something that happens to one device, step by step.
struct Story {
  struct Step {
    std::chrono::milliseconds after;
    Change change;
  };

  int weight = 1;  // how often it is told
  std::vector<Step> steps;
};

namespace {

const Building kBuildings[] = {
    {"Head Office",
     {"Offices", "Server Room", "Archive"},
     {{"Main Entrance Contact", 1, 2},
      {"Reception Motion", 1, 2},
      {"Meeting Room Window", 1, 2},
      {"Server Room Door", 2, 2},
      {"Server Room Smoke", 2, 3},
      {"Archive Motion", 3, 2},
      {"Reception Holdup Button", 1, 8}},
     {"Main Entrance", "Staff Entrance", "Server Room"},
     {"Reception Keypad", "Staff Keypad"},
     {"Siren", "Strobe", "Car Park Light"},
     true,
     {"Reception Lights"}},
    {"Warehouse",
     {"Storage Hall", "Loading Bay"},
     {{"Roller Door 1", 2, 2},
      {"Roller Door 2", 2, 2},
      {"Hall Beam North", 1, 2},
      {"Hall Beam South", 1, 2},
      {"Hall Smoke", 1, 3}},
     {"Drivers' Entrance", "Loading Bay"},
     {"Hall Keypad"},
     {"Siren", "Gate Lamp"}},
    {"Workshop",
     {"Workshop", "Paint Store"},
     {{"Workshop Door Contact", 1, 2}, {"Workshop Motion", 1, 2}, {"Paint Store Heat", 2, 3}},
     {"Workshop Door"},
     {"Workshop Keypad"},
     {"Siren"}},
};

enum Code : quint8 {
  TimeZones = 0x11,
  DoorGroups = 0x13,
  Users = 0x1D,
  Doors = 0x28,
  Lifts = 0x29,
  Inputs = 0x30,
  Areas = 0x31,
  Stations = 0x32,
  Expanders = 0x33,
  AlarmGroups = 0x34,
  Timers = 0x35,
  Options = 0x36,
  CommDevices = 0x37,
  Words = 0x38,
  Relays = 0x3B,
  CommPaths = 0x40,
  AreaGroups = 0x70,
  Zones = 0x75
};

constexpr int kSecureAlarm = 2;
constexpr int kFirstDoor = 17;
constexpr int kLift = 21;
constexpr int kFirstOwnWord = 900;
constexpr int kPanelItself = 16;  // among the expanders
constexpr int kStaff = 11;        // the first alarm group that people can have
constexpr char kDoorController = char(0x81);
constexpr char kLiftController = char(0x82);

// Where the record of a user names his groups, and on newer panels how long he is valid.
constexpr qsizetype kDoorGroup = 2, kAlarmGroup = 4, kCard = 12, kCardLength = 7, kPeriod = 35;

// An option of alarm groups.
constexpr int kMayArm = 0x02;

constexpr int kForced = 136, kNotValid = 139, kWrongPin = 140, kWrongTime = 141, kNotInGroup = 142, kGrantedIn = 147;

const Story kAlarm{
    .steps = {{0s, {Device::Input, 0, 0x67, 0x52, 0}}, {20s, {Device::Input, 0, 0x00, 0x60, 1}}},
};

const Story kStories[] = {
    // Somebody comes in with a card.
    {10,
     {{0s, {Device::Door, 0, 0x00, 0x04, kGrantedIn}},
      {2s, {Device::Door, 0, 0x00, 0x08, 157}},
      {5s, {Device::Door, 0, 0x0C, 0x00, 158}}}},
    // Somebody mistypes his PIN.
    {2, {{0s, {Device::Door, 0, 0, 0, kWrongPin}}}},
    // Somebody leaves a door open.
    {1,
     {{0s, {Device::Door, 0, 0x00, 0x04, kGrantedIn}},
      {2s, {Device::Door, 0, 0x00, 0x08, 157}},
      {30s, {Device::Door, 0, 0x00, 0x40, 137}},
      {20s, {Device::Door, 0, 0x4C, 0x00, 138}}}},
    // A door is forced.
    {1, {{0s, {Device::Door, 0, 0x00, 0x28, kForced}}, {40s, {Device::Door, 0, 0x28, 0x00, 138}}}},
    // Somebody passes a detector.
    {8, {{0s, {Device::Input, 0, 0x60, 0x40, 69}}, {4s, {Device::Input, 0, 0x00, 0x60, 70}}}},
    // The last one arms, the first one disarms.
    {2, {{0s, {Device::Area, 0, 0x00, 0x80, 11}}, {120s, {Device::Area, 0, 0x81, 0x00, 12}}}},
    // The mains fail for a while.
    {1, {{0s, {Device::Expander, 1, 0x00, 0x08, 21}}, {45s, {Device::Expander, 1, 0x08, 0x00, 22}}}},
};

int pick(qsizetype count) {
  return QRandomGenerator::global()->bounded(int(count));
}

}  // namespace

Demonstration::Demonstration(SimulatedPanel& panel, int building)
    : panel_(panel),
      building_(kBuildings[size_t(building) % std::size(kBuildings)]),
      isV8_(panel.settings().model == PanelModel::V8) {
  program();
  next_.setSingleShot(true);
  connect(&next_, &QTimer::timeout, this, [this] {
    int ticket = pick(std::accumulate(std::begin(kStories), std::end(kStories), 0,
                                      [](int sum, const Story& story) { return sum + story.weight; }));
    tell(*std::ranges::find_if(kStories, [&](const Story& story) { return (ticket -= story.weight) < 0; }));
    planNext();
  });
}

// A record: the number of its device, some content, zeros up to the length.
void Demonstration::write(quint8 code, int device, int numberBytes, qsizetype length, QByteArray content,
                          const char* name, quint8 node) {
  const QByteArray number = ByteWriter().low(device, numberBytes).data();
  panel_.records().put(code, device, (number + content).leftJustified(length, '\0'), node);
  if (name) describe(code == Stations ? quint8(Doors) : code, device, name);  // these two share their numbers
}

// Only the newest panels keep names.
void Demonstration::describe(quint8 code, int device, const char* name) {
  if (panel_.settings().model != PanelModel::Drovanteer10) return;
  panel_.records().write(0x98, ByteWriter().byte(code).word(device).byte(qstrlen(name)).bytes(name).data());
}

// Older panels put their texts together from numbered words; here each is a word of the panel's own.
int Demonstration::word(const char* text) {
  if (panel_.settings().model == PanelModel::Drovanteer10) return 0;
  const int number = kFirstOwnWord + words_++;
  write(Words, isV8_ ? number - kFirstOwnWord + 1 : number, isV8_ ? 1 : 2, isV8_ ? 17 : 18, QByteArray(text).left(16),
        nullptr);
  return number;
}

void Demonstration::program() {
  const auto each = [](const auto& list, auto write) {
    for (size_t i = 0; i < list.size(); ++i) write(int(i) + 1, list[i]);
  };
  each(building_.areas, [this](int number, const char* name) {
    write(Areas, number, 1, isV8_ ? 19 : 22, ByteWriter().word(word(name)).byte(30).byte(20).data(), name);
  });
  each(building_.inputs, [this](int number, const Building::Input& input) {
    const int area = isV8_ ? 1 << (input.area - 1) : input.area;
    const int text = word(input.name);
    ByteWriter content;
    content.byte(input.type).word(area).byte(0).low(text, 1).zeros(7).byte(text >> 8);
    write(Inputs, number, 2, isV8_ ? 19 : 22, content.data(), input.name);
    panel_.devices().place(number, input.area);
  });
  each(building_.doors, [this](int number, const char* name) {
    // 5 s to open it, 30 s until it must be closed, and no time zones, regions or groups.
    QByteArray door = QByteArray::fromHex("FF051EFFFFFF0000000000FF00FF").leftJustified(isV8_ ? 36 : 47, '\0');
    for (const int none : isV8_ ? QList<int>{17, 33} : QList<int>{28, 44}) door[none] = char(0xFF);
    write(Doors, kFirstDoor + number - 1, 1, door.size() + 1, door, name, isV8_ ? 0x21 : 0x80);
  });
  each(building_.stations,
       [this](int number, const char* name) { write(Stations, number, 1, isV8_ ? 8 : 25, {}, name); });
  each(building_.relays, [this](int number, const char* name) {
    write(Relays, number, isV8_ ? 1 : 2, isV8_ ? 3 : 4, QByteArray(1, char(0xFF)), name);
  });
  panel_.records().put(Timers, 0, QByteArray(isV8_ ? 21 : 24, 5));
  const QByteArray options = ByteWriter().word(800).word(1100).zeros(20).low(isV8_ ? 0x228 : 0x238, 3).data();
  panel_.records().put(Options, 0, options.leftJustified(isV8_ ? 36 : 57, '\0'));
  if (!isV8_) writeCommunications();
  write(Expanders, 1, 1, 2, QByteArray(1, kDoorController), "Door Controller");
  if (building_.hasLift) {
    write(Expanders, 2, 1, 2, QByteArray(1, kLiftController), "Lift Controller");
    // No groups, floors 1 to 12 from the first relay and input on, no bank.
    write(Lifts, kLift, 1, 20, QByteArray::fromHex("FFFF0000000B0000FFFF00000000000000000C"), nullptr,
          isV8_ ? 0x22 : 0x81);
  }
  each(building_.zones, [this](int number, const char* name) { write(Zones, number, 1, 18, {}, name); });
  describe(Expanders, kPanelItself, building_.name);
  ByteWriter doors;  // each with time zone 0
  each(building_.stations, [&](int number, const char*) { doors.byte(number).byte(0); });
  each(building_.doors, [&](int number, const char*) { doors.byte(kFirstDoor + number - 1).byte(0); });
  write(DoorGroups, 1, 1, doors.data().size() + 1, doors.data(), "All Doors");
  if (!isV8_) write(AreaGroups, 1, 1, 66, QByteArray(65, char(0xFF)), "All Areas");  // and all rights there
  // All areas, on newer panels by that group, for people (0x20) who may arm and disarm them.
  const QByteArray staff = ByteWriter().word(word("Staff")).word(isV8_ ? 0xFFFF : 0x0100).byte(0x20 | kMayArm).data();
  write(AlarmGroups, isV8_ ? kStaff - 10 : kStaff, 1, 15, staff, "Staff");
  each(kUsers, [this](int number, const char* name) {
    // Door group, floor group, alarm group and flags; a PIN of four digits; a card of 26 bits.
    ByteWriter user;
    user.byte(1).byte(0).byte(kStaff - 1).byte(0).byte(0x21).byte(number << 4).zeros(3).byte(4);
    const QStringList card = BuildRawCard26({42, quint32(1000 + number)}).split('.');
    for (auto byte = card.rbegin(); byte != card.rend(); ++byte) user.byte(byte->toInt());
    user.bytes(QByteArray(name).leftJustified(16, '\0', true));
    if (!isV8_) {
      user.low(EncodePanelTime2000({QDate(2020, 1, 1), QTime()}), 4);
      user.low(EncodePanelTime2000({QDate(2060, 1, 1), QTime()}), 4);
    }
    write(Users, number, 2, isV8_ ? 35 : 43, user.data(), nullptr);
  });
}

// Its own board, three empty slots, and ten paths in four parts each that are not in use.
void Demonstration::writeCommunications() {
  for (int slot = 1; slot <= 4; ++slot) write(CommDevices, slot, 1, 35, QByteArray(1, char(slot == 1)), nullptr);
  for (int path = 1; path <= 10; ++path)
    for (int part = 0; part < 4; ++part) write(CommPaths, path << 8 | part, 2, part == 3 ? 19 : 80, {}, nullptr);
}

void Demonstration::live(std::chrono::milliseconds meanPause) {
  meanPause_ = meanPause;
  planNext();
}

// Anything from at once to twice the mean.
void Demonstration::planNext() {
  next_.start(std::chrono::milliseconds(pick(2 * meanPause_.count())));
}

int Demonstration::someone(Device device) const {
  switch (device) {
    case Device::Input: {
      std::vector<int> detectors;
      for (size_t i = 0; i < building_.inputs.size(); ++i)
        if (building_.inputs[i].type == kSecureAlarm) detectors.push_back(int(i) + 1);
      return detectors[size_t(pick(detectors.size()))];
    }
    case Device::Area:
      return 1 + pick(building_.areas.size());
    case Device::Door:
      return kFirstDoor + pick(building_.doors.size());
    default:
      return kPanelItself;
  }
}

void Demonstration::tell(const Story& story) {
  const Change& beginning = story.steps.front().change;
  const Device device = beginning.device;
  const int number = someone(device);
  if (!canHappen(beginning, number)) return;
  if (device == Device::Input && panel_.devices().state(Device::Area, areaOf(number))[0] & 0x80)
    return raiseAlarm(number);

  std::vector<int> users = panel_.records().devices(Users);
  std::erase_if(users, [this](int user) {
    return programmed(Users, user).mid(kCard, kCardLength) == QByteArray(kCardLength, '\0');  // nothing to show
  });
  const int user = users.empty() ? 0 : users[size_t(pick(users.size()))];
  const int answer = device == Device::Door && beginning.event != kForced ? answerAt(number, user) : kGrantedIn;
  if (answer == kGrantedIn) return play(story, number, user);
  panel_.devices().happen({.device = Device::Door, .event = answer}, number, user);
}

// An isolated input is silent, a disabled door takes no cards, and one that is unlocked can't be forced.
bool Demonstration::canHappen(const Change& change, int number) const {
  const int state = quint8(panel_.devices().state(change.device, number)[0]);
  if (change.device == Device::Input) return (state & 0x07) != 0x07;
  if (change.device == Device::Door) return !(state & (change.event == kForced ? 0x06 : 0x01));
  return true;
}

QByteArray Demonstration::programmed(quint8 code, int device) const {
  return panel_.records().find(code, device).value_or(QByteArray());
}

// What somebody is told who shows his card at a door.
int Demonstration::answerAt(int door, int user) const {
  const int group = groupOf(user, kDoorGroup);
  if (group == 0) return kNotValid;
  const QByteArray doors = programmed(DoorGroups, group);  // each with its time zone
  for (qsizetype i = 1; i + 1 < doors.size(); i += 2)
    if (quint8(doors[i]) == door) return isRunning(quint8(doors[i + 1])) ? kGrantedIn : kWrongTime;
  return kNotInGroup;
}

// None for somebody who is unknown, shut out or out of his time.
int Demonstration::groupOf(int user, qsizetype place) const {
  const QByteArray record = programmed(Users, user);
  if (record.size() <= place) return 0;
  ByteReader period(QByteArrayView(record).sliced(std::min(kPeriod, record.size())));
  const quint32 start = period.number(4).value_or(0), end = period.number(4).value_or(0);
  const QDateTime now = QDateTime::currentDateTime();
  const bool isValid =
      (start == 0 || DecodePanelTime2000(start) <= now) && (end == 0 || now < DecodePanelTime2000(end));
  return isValid ? quint8(record[place]) : 0;
}

// His alarm group names areas: by a bit each, or one of them, or a group of areas.
bool Demonstration::mayArm(int area, int user) const {
  const int group = groupOf(user, kAlarmGroup) + 1;
  const QByteArray record = programmed(AlarmGroups, isV8_ ? group - 10 : group);
  if (record.size() < 6 || !(record[5] & kMayArm)) return false;
  const auto isSet = [area](QByteArrayView bits) {
    return (area - 1) / 8 < bits.size() && bits[(area - 1) / 8] >> (area - 1) % 8 & 1;
  };
  if (isV8_) return isSet(QByteArrayView(record).sliced(3, 2));
  return record[4] == 0 ? record[3] == area : isSet(programmed(AreaGroups, quint8(record[4])).mid(1));
}

// Each of its periods has two times, and the days from Sunday on. These buildings know no holidays.
bool Demonstration::isRunning(int timeZone) const {
  if (timeZone == 0) return true;
  const QDateTime now = QDateTime::currentDateTime();
  const int minute = now.time().hour() * 60 + now.time().minute();
  const QByteArray record = programmed(TimeZones, timeZone);
  ByteReader periods(record);
  periods.skip(1);
  while (const auto times = periods.bytes(4)) {
    const auto minuteAt = [&](int place) { return (*times)[place] * 60 + (*times)[place + 1]; };
    const int days = int(periods.number(isV8_ ? 1 : 2).value_or(0));
    if (days >> now.date().dayOfWeek() % 7 & 1 && minuteAt(0) <= minute && minute < minuteAt(2)) return true;
  }
  return false;
}

int Demonstration::areaOf(int input) const {
  return building_.inputs[size_t(input - 1) % building_.inputs.size()].area;
}

void Demonstration::raiseAlarm(int input) {
  panel_.devices().happen({Device::Area, 0, 0x00, 0x01}, areaOf(input));
  play(kAlarm, input, 0);
}

void Demonstration::play(const Story& story, int number, int user) {
  std::chrono::milliseconds time = 0ms;
  for (const Story::Step& step : story.steps) {
    time += step.after;
    const bool isArming = step.change.device == Device::Area;
    const bool namesUser = isArming || step.change.event == kWrongPin || step.change.event == kGrantedIn;
    QTimer::singleShot(time, this, [=, this] {
      if (isArming && !mayArm(number, user)) return;
      panel_.devices().happen(step.change, number, namesUser ? user : 0);
    });
  }
}

}  // namespace sim
