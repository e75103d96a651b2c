/*
 * Turns one raw event record into a DecodedEvent: the row to store, the kind of alarm, the last
 * passage of a user and a card sighting. event() reads the code's description, finds the rule for
 * family, type and model, takes the device number from the bytes the rule names, and then fills
 * the rule's text. The words in that text call member functions, some of which also leave the
 * panel name, user name, colour or passage in fields. The row is built from those fields, so it
 * has to come after the filling.
 */
#include "panel/engine/events/EventDecoder.h"

#include "base/PanelDigits.h"
#include "base/PanelTime.h"
#include "core/records/UserAccess.h"
#include "core/site/TDataModule1.h"
#include "panel/engine/events/DeviceTexts.h"
#include "panel/engine/events/EventRules.h"

namespace {

constexpr int kRecordLength = 12;
// From this type on, byte 5 holds a sub-type that takes part in finding the description.
constexpr int kStatusType = 254;
constexpr int kSpecialType = 255;
constexpr int kCardTypes[] = {75, 76};
constexpr int kNameLength = 40;

const QString kAnyEvent = "{panel} {code} {operator}";

// The expansion bus reports by number.
const char* const kExpansionBus[] = {
    nullptr,
    "There is a sabotage event on the KY-E interface.",
    "Restore of the sabotage event on the KY-E interface.",
    "A generic fault has occurred on the Ky-E Interface.",
    "The Fault has restored on the Ky-E Interface..",
    "A device on the Ky-E network has gone offline.",
    "The Device that was offline has restored on the Ky-E Interface.",
    "Ky-E Event sub-type 7",
    "Ky-E Event sub-type 8",
};

// Sub-type 62 gives entry 2, "Ethernet Heartbeat Failed". network() doesn't test the range, so a
// rule may use its word only for sub-types 60 to 67.
constexpr int kFirstNetworkText = 60;
const char* const kNetwork[] = {
    "Ethernet Link Failed",
    "Ethernet Link Restored",
    "Ethernet Heartbeat Failed",
    "Ethernet Heartbeat Restored",
    "Ethernet CID Site Failed",
    "Ethernet CID Site Restored",
    "Ethernet Hardware Initialisation Failed",
    "Ethernet Hardware Initialisation Restored",
};

// Reads one event. Each word in braces of the rules is one small function here.
class Decoding {
 public:
  Decoding(TDataModule1& site, int panel, const QByteArray& record, bool isInternal);

  DecodedEvent event();

 private:
  using Word = QString (Decoding::*)();
  static const QHash<QString, Word>& words();

  // A plain char may be signed, and a byte of 200 would then come out as -56.
  quint8 b(int index) const { return quint8(record_[index]); }
  // The low byte comes first: 44 followed by 1 gives 44 + 256 = 300.
  int w(int index) const { return b(index) | b(index + 1) << 8; }
  // Takes the six bits above the lowest one: 200 >> 1 is 100, and 100 & 63 leaves 36.
  int yearBits() const { return b(1) >> 1 & 63; }
  // The first card byte and the number of EventNumber::Card share two places, and V8 has them the
  // other way round: here byte 11 on V8 and the year bits elsewhere, in numberAt the reverse.
  // Change both together.
  int firstOfCard() const { return isV8_ ? b(11) : yearBits(); }
  bool isCard() const { return std::ranges::find(kCardTypes, b(4)) != std::end(kCardTypes); }
  int numberAt(EventNumber number) const;
  QDateTime time() const;
  QDateTime cardTime() const;
  QString fill(const QString& text);
  QString cardText() const;
  QString device(DeviceText what, int number) const { return texts_.text(what, panel_, number); }

  void readCode();
  std::optional<Row> user(int number);
  QString userText(int number);
  QString accessText(bool hasRegion);
  void look(DecodedEvent& event);

  // Also keeps the name for DROVANAME, which stays empty when a rule's text doesn't contain this
  // word.
  QString panel() { return panelName_ = device(DeviceText::Panel, panel_); }
  QString panelNumber() { return QString::number(panel_); }
  QString code() { return codeText_; }
  // Before somebody has logged in, the program tells by itself.
  QString name() { return site_.session.OperatorName.isEmpty() ? "Morva" : site_.session.OperatorName; }
  QString system() { return QString::number(site_.system()); }
  QString number() { return QString::number(number_); }
  QString b5() { return QString::number(b(5)); }
  QString b8() { return QString::number(b(8)); }
  QString w6() { return QString::number(w(6)); }
  QString w8() { return QString::number(w(8)); }

  QString input();
  QString relayCode();
  QString area() { return device(DeviceText::Area, b(7)); }
  QString ras() { return device(DeviceText::Ras, number_); }
  QString dgp() { return device(DeviceText::Dgp, number_); }
  QString door() { return device(DeviceText::Door, number_); }
  QString floor() { return device(DeviceText::Floor, number_); }
  QString floorNumber() { return device(DeviceText::FloorNumber, b(5)); }
  QString lift() { return device(DeviceText::Lift, numberAt(EventNumber::D6)); }
  QString relay() { return device(DeviceText::Relay, number_); }
  QString zone() { return device(DeviceText::Zone, number_); }
  QString pathB5() { return device(DeviceText::CommPath, b(5)); }
  QString pathB6() { return device(DeviceText::CommPath, b(6)); }
  QString cam() { return device(DeviceText::Cam, number_); }
  QString job() { return device(DeviceText::Job, w(6)); }
  QString misc() { return device(DeviceText::Misc, w(5)); }
  // Numbers from 25 on are shifted by 17, so 24 stays 24 and 25 becomes 42.
  QString timeZone() { return device(DeviceText::Misc, w(5) + (w(5) >= 25 ? 17 : 0)); }

  QString board();
  // Adding 127, about half of 255, rounds to the nearest percent: a byte of 2 gives 327 / 255 = 1,
  // where plain division would give 0.
  QString level() { return QString("%1% (%2)").arg((b(8) * 100 + 127) / 255).arg(b(8)); }
  QString network() { return kNetwork[b(5) - kFirstNetworkText]; }
  QString expansionBus();
  QString user() { return userText(w(8)); }
  QString operatorText() { return userText(0); }
  QString access() { return accessText(false); }
  QString regionAccess() { return accessText(true); }
  QString card() { return texts_.door(panel_, number_) + ", CardData( " + cardText() + " )"; }

  TDataModule1& site_;
  const DeviceTexts texts_;
  const int panel_;
  const QByteArray record_;
  const bool isInternal_;
  const PanelModel model_;
  const bool isV8_;

  QDateTime time_;
  int number_ = 0;
  QString codeText_;
  DecodedEvent::Alarm alarm_ = DecodedEvent::Alarm::No;
  QString panelName_;
  QString userName_;
  int color_ = 0;
  QString unknown_;
  Row passage_;
};

// Short records are filled up with zero bytes and long ones cut, so b() may read indexes 0 to 11
// without a test. The time comes last because it needs the record and isInternal_.
Decoding::Decoding(TDataModule1& site, int panel, const QByteArray& record, bool isInternal)
    : site_(site),
      texts_(site),
      panel_(panel),
      record_(record.leftJustified(kRecordLength, '\0', true)),
      isInternal_(isInternal),
      model_(site.model(panel)),
      isV8_(model_ == PanelModel::V8) {
  time_ = time();
}

// Built at the first call and shared by all decodings, which is why it holds member pointers and
// no objects.
const QHash<QString, Decoding::Word>& Decoding::words() {
  static const QHash<QString, Word> words{
      {"panel", &Decoding::panel},
      {"panel number", &Decoding::panelNumber},
      {"code", &Decoding::code},
      {"name", &Decoding::name},
      {"system", &Decoding::system},
      {"number", &Decoding::number},
      {"b5", &Decoding::b5},
      {"b8", &Decoding::b8},
      {"w6", &Decoding::w6},
      {"w8", &Decoding::w8},
      {"input", &Decoding::input},
      {"relay code", &Decoding::relayCode},
      {"area", &Decoding::area},
      {"ras", &Decoding::ras},
      {"dgp", &Decoding::dgp},
      {"door", &Decoding::door},
      {"floor", &Decoding::floor},
      {"floor number", &Decoding::floorNumber},
      {"lift", &Decoding::lift},
      {"relay", &Decoding::relay},
      {"zone", &Decoding::zone},
      {"path b5", &Decoding::pathB5},
      {"path b6", &Decoding::pathB6},
      {"cam", &Decoding::cam},
      {"job", &Decoding::job},
      {"misc", &Decoding::misc},
      {"time zone", &Decoding::timeZone},
      {"board", &Decoding::board},
      {"level", &Decoding::level},
      {"network", &Decoding::network},
      {"expansion bus", &Decoding::expansionBus},
      {"user", &Decoding::user},
      {"operator", &Decoding::operatorText},
      {"access", &Decoding::access},
      {"region access", &Decoding::regionAccess},
      {"card", &Decoding::card},
  };
  return words;
}

// Copies the plain text and replaces each {word} by what its function returns, from left to right.
// What is put in isn't searched again, so braces in a description stay as they are. A word that
// isn't in words() yields a null member pointer, which must not be called: new words of the rules
// have to be entered there first, and each brace needs its closing one.
QString Decoding::fill(const QString& text) {
  QString filled;
  for (qsizetype at = 0;;) {
    const auto open = text.indexOf('{', at);
    filled += text.mid(at, open < 0 ? -1 : open - at);
    if (open < 0) return filled;
    const auto close = text.indexOf('}', open);
    filled += (this->*words().value(text.mid(open + 1, close - open - 1)))();
    at = close + 1;
  }
}

// Uses the raw bytes and the model alone, so it can be called before number_ is set.
int Decoding::numberAt(EventNumber number) const {
  switch (number) {
    case EventNumber::None:
      return 0;
    case EventNumber::B5:
      return b(5);
    case EventNumber::B6:
      return b(6);
    case EventNumber::B7:
      return b(7);
    case EventNumber::W5:
      return w(5);
    case EventNumber::W6:
      return w(6);
    case EventNumber::W8:
      return w(8);
    // D5 and D6 name the same device on different models: V8 has both in byte 7.
    case EventNumber::D5:
      return isV8_ ? b(7) : b(5);
    case EventNumber::D6:
      return isV8_ ? b(7) : b(6);
    // V8 gives relays a single byte, the others two: bytes 44 and 1 mean relay 44 there and 300
    // here.
    case EventNumber::Relay:
      return isV8_ ? b(5) : w(5);
    case EventNumber::Card:
      return isV8_ ? yearBits() : b(11);
    case EventNumber::OwnBoard:
      return 16;
  }
  return 0;
}

QDateTime Decoding::time() const {
  // An internal event may come without a time and then gets the present one. Internal types are
  // numbered on their own, so a 75 among them isn't treated as a card.
  if (isInternal_ && MakePanelLong(b(0), b(1), b(2), b(3)) == 0) return QDateTime::currentDateTime();
  return isCard() && !isInternal_ ? cardTime() : DecodePanelTime1990(MakePanelLong(b(0), b(1), b(2), b(3)));
}

// Where other events have their year, these have a byte of the card: it is the last year that puts them no more than a
// month into the future.
QDateTime Decoding::cardTime() const {
  const quint32 stamp = MakePanelLong(b(0), b(1), b(2), b(3));
  // On 20 December the latest date is 20 January. A stamp of 10 January is put into the coming
  // year, while one of 19 December would lie beyond the limit there and falls back to the year now
  // ending.
  const QDate latest = QDate::currentDate().addMonths(1);
  const QDateTime time = DecodePanelTimeInYear(stamp, latest.year());
  return time.date() <= latest ? time : DecodePanelTimeInYear(stamp, latest.year() - 1);
}

void Decoding::readCode() {
  const int subType = b(4) >= kStatusType ? b(5) : 0;
  const Rows found = site_.remembered.select(
      "ALARMCD",
      R"(SELECT "DESCRIPTION", "ISALARM" FROM "ALARMCD" WHERE "ALARMID" = ? AND "ALARMGRP" = ? AND "INTERNAL" = ?)",
      {b(4), subType, int(isInternal_)});
  // A code that isn't in the table is told by its numbers, such as "Alarm 200 0 0.", and counts as
  // no alarm.
  codeText_ = found.empty() ? QString("Alarm %1 %2 %3.").arg(b(4)).arg(subType).arg(int(isInternal_))
                            : found.front().text("DESCRIPTION") + ':';
  const QString isAlarm = found.empty() ? QString() : found.front().text("ISALARM");
  alarm_ = isAlarm == "T"   ? DecodedEvent::Alarm::Yes
           : isAlarm == "I" ? DecodedEvent::Alarm::Report
                            : DecodedEvent::Alarm::No;
}

QString Decoding::input() {
  // The row's colour comes from here alone; events whose text doesn't name an input keep 0.
  color_ = texts_.textColor(panel_, number_);
  return device(DeviceText::Input, number_);
}

// A relay may have words of its own for being set and reset.
QString Decoding::relayCode() {
  constexpr int kSet = 132;
  const char* field = b(4) == kSet ? "SETRELAYTEXT" : "RESETRELAYTEXT";
  // No record, or an empty text in it, falls back to the general description that readCode has
  // found.
  const auto row = site_.database.find("RELAYMAP", {site_.system(), panel_, number_});
  const QString own = row ? row->text(field) : QString();
  return own.isEmpty() ? codeText_ : own + ':';
}

QString Decoding::board() {
  // Only the board's own number, 16, has these details, and not on V8. In other cases the word
  // vanishes from the text.
  if (isV8_ || number_ != numberAt(EventNumber::OwnBoard)) return {};
  return QString(" (%1, %2, %3)").arg(b(6)).arg(b(8)).arg(b(9));
}

QString Decoding::expansionBus() {
  // Sub-type 0 and those from 9 on have no text. They are noted in unknown_, and the event gets
  // the general wording through a nested fill.
  if (b(5) != 0 && b(5) < std::size(kExpansionBus)) return kExpansionBus[b(5)];
  unknown_ = QString("Unknown Ky-E Event sub-type %1").arg(b(5));
  return fill(kAnyEvent);
}

QString Decoding::cardText() const {
  QStringList bytes{QString::number(firstOfCard())};
  // The first card byte leads, then bytes 10 down to 5: with 3 in front and 1 to 6 in bytes 5 to
  // 10 the text is "3.6.5.4.3.2.1".
  for (int i = 10; i >= 5; --i) bytes += QString::number(b(i));
  return bytes.join('.');
}

// Without the picture and the other large fields of the record.
std::optional<Row> Decoding::user(int number) {
  // Leaves the name in userName_ when the user exists and doesn't touch it otherwise, so callers
  // clear it beforehand.
  Rows found = site_.database.select(
      "USERS",
      R"(SELECT "FIRST_NAME", "LAST_NAME", "END_DATE", "END_TIME" FROM "USERS" WHERE "SYSTEMNO" = ? AND "DEVICENO" = ?)",
      {site_.system(), number});
  if (found.empty()) return std::nullopt;
  userName_ = found.front().text("FIRST_NAME") + ' ' + found.front().text("LAST_NAME");
  return std::move(found.front());
}

// Number 0 stands for the operator at the computer. userName_ is then left empty, so USERNAME in
// the row names users of the panel only.
QString Decoding::userText(int number) {
  userName_.clear();
  if (number != 0) return QString("User %1").arg(number) + (user(number) ? " (" + userName_ + ')' : QString());
  const QString name = site_.session.OperatorName;
  return QString("Computer operator %1").arg(site_.session.OperatorUserId) + DeviceTexts::inBrackets(name);
}

// Who went, or wanted to go, through which door, and into which region. The user's record keeps his last passage.
QString Decoding::accessText(bool hasRegion) {
  const bool isPassage = b(4) >= 146 && b(4) <= 149;
  constexpr int kNotValid = 139;
  const int number = w(8);
  const int region = numberAt(EventNumber::D6);
  const QString regionName = hasRegion ? texts_.description("REGION", panel_, region) : QString();

  userName_.clear();
  const auto found = user(number);
  // The shortened name also goes into the row, as event() reads the same field later.
  userName_ = userName_.left(kNameLength);
  // Other access events, and those without a user number, leave passage_ empty.
  if (number != 0 && isPassage) {
    passage_ = {{"SYSTEMNO", site_.system()},
                {"DEVICENO", number},
                {"LST_DOOR", number_},
                {"LSTDR_TIME", time_},
                {"LST_DOORSTR", texts_.doorDescription(panel_, number_)},
                {"LST_DROVA", panel_},
                {"LST_DROVASTR", texts_.description("DROVA", panel_, 0)}};
    // Without a region in the event, its two fields are left out of the passage instead of being
    // set to 0 or an empty text.
    if (hasRegion) passage_.merge({{"LSTDR_REGION", region}, {"LST_REGIONSTR", regionName}});
  }

  QString text = texts_.door(panel_, number_);
  if (hasRegion) text += QString(", Region %1").arg(region) + DeviceTexts::inBrackets(regionName);
  const QString who = number != 0 ? QString("%1, User %2").arg(userName_).arg(number) : userText(0);
  text += DeviceTexts::inBrackets(who.left(kNameLength));
  const QDateTime end = found ? endOf(*found) : QDateTime();
  // An invalid end means that no end date is known, and then nothing is added.
  if (b(4) == kNotValid && end.isValid() && end <= QDateTime::currentDateTime()) text += " Expired";
  return text;
}

// A card that no reader knows, or a user at a door: one reader of each panel can be set up to teach cards.
void Decoding::look(DecodedEvent& event) {
  constexpr int kUnknownCard = 75;
  const bool isAccess = b(4) >= 139 && b(4) <= 149;
  if (isInternal_ || (b(4) != kUnknownCard && !isAccess) || !site_.shell.isTeaching()) return;
  const auto record = site_.database.find("DROVA", {site_.system(), panel_});
  // The default of -1 can't match, since device numbers are made of unsigned bytes: a panel
  // without a teaching reader gives no sighting.
  if (!record || record->integer("KVZTEACHDEVICE", -1) != number_) return;
  // userText overwrites userName_, which event() still needs for the row, so it is put back
  // afterwards.
  const QString name = userName_;
  event.sighting = {.card = isAccess ? QString() : cardText(), .user = w(8), .userText = userText(w(8))};
  userName_ = name;
}

DecodedEvent Decoding::event() {
  readCode();
  const EventFamily family = isInternal_            ? EventFamily::Computer
                             : b(4) == kStatusType  ? EventFamily::Status
                             : b(4) == kSpecialType ? EventFamily::Special
                                                    : EventFamily::Panel;
  // Panel events are told apart by their type in byte 4. In the other families the rule depends on
  // the sub-type in byte 5.
  const EventRule* rule = eventRule(family, family == EventFamily::Panel ? b(4) : b(5), model_);
  QString details;
  if (rule) {
    // Must come before fill, because words such as input, door and board read number_.
    number_ = numberAt(rule->number);
    details = fill(rule->text);
  } else {
    // Without a rule the number stays 0 and the device type -1. Computer events then have no
    // details at all, the others get the general wording.
    if (family == EventFamily::Computer || family == EventFamily::Status)
      unknown_ = QString("Unknown DevType %1").arg(b(5));
    if (family != EventFamily::Computer) details = fill(kAnyEvent);
  }

  // alarm_, passage_ and unknown_ are copied here, so whatever sets them has to run earlier.
  DecodedEvent event{.alarm = alarm_, .passage = passage_, .unknown = unknown_};
  look(event);
  event.row = {{"SYSTEMNO", site_.system()},
               {"DROVANTEERNO", panel_},
               {"ALARMDATE", time_},
               {"DROVANAME", panelName_},
               {"DEVNO", number_},
               {"DEVTYPE", rule ? rule->deviceType : -1},
               {"COLOR", color_},
               {"ALARMDETAILS", details},
               {"USERNAME", userName_.toUpper()},
               {"INTERNAL", int(isInternal_)},
               {"DATA8", firstOfCard()}};
  // Keeps bytes 4 to 10 as DATA1 to DATA7, so DATA1 is the type and DATA2 the sub-type. DATA8
  // above holds the first card byte, whose place depends on the model.
  for (int i = 1; i <= 7; ++i) event.row.set(QString("DATA%1").arg(i), b(3 + i));
  return event;
}

}  // namespace

// A new Decoding for each record keeps names, colour and passage of one event out of the next.
DecodedEvent EventDecoder::DecodeEvent(int panel, const QByteArray& record, bool isInternal) const {
  return Decoding(site_, panel, record, isInternal).event();
}
