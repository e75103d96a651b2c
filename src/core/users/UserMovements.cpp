#include "core/users/UserMovements.h"

#include <limits>
#include <span>

#include "core/records/PanelModels.h"
#include "core/users/UserEvents.h"
#include "database/TFlushTable.h"

const QString kIsPassage = QString(R"("DATA1" BETWEEN 147 AND 149 AND )") + kIsNoResponse;

namespace {

using RegionNames = QHash<int, QString>;

QString timeText(const QDateTime& time) {
  return time.toString("dd/MM/yyyy HH:mm:ss");
}

QString durationText(qint64 milliseconds) {
  const qint64 seconds = milliseconds / 1000;
  return QString("%1:%2:%3").arg(seconds / 3600).arg(seconds / 60 % 60).arg(seconds % 60);
}

// The time after the last passage isn't known, and that outside doesn't count.
QStringList regionTable(std::span<const Passage> passages, const RegionNames& names) {
  std::map<int, qint64> times;
  for (size_t i = 1; i < passages.size(); ++i)
    times[passages[i - 1].region] += passages[i - 1].time.msecsTo(passages[i].time);
  QStringList lines;
  qint64 total = 0;
  for (const auto& [region, time] : times) {
    if (region == 0 || time == 0) continue;
    total += time;
    lines +=
        QString::number(region).leftJustified(5) + (names.value(region) + ' ').leftJustified(30) + durationText(time);
  }
  return lines << QString("Total").leftJustified(35) + durationText(total);
}

// Who steps outside only for a moment is still on the same visit.
QStringList visits(std::span<const Passage> passages, const RegionNames& names) {
  constexpr qint64 kMoment = 30'000;
  const auto endsVisit = [](const Passage& one, const Passage& next) {
    return one.region == 0 && one.time.msecsTo(next.time) > kMoment;
  };
  QStringList lines;
  for (int number = 1; !passages.empty(); ++number) {
    const auto last = std::adjacent_find(passages.begin(), passages.end(), endsVisit);
    const auto visit = last == passages.end() ? passages : passages.first(last - passages.begin() + 1);
    lines << QString("Visit# %1").arg(number) << "Commenced: " + timeText(visit.front().time)
          << "Concluded: " + timeText(visit.back().time) << regionTable(visit, names) << QString();
    passages = passages.subspan(visit.size());
  }
  return lines;
}

QStringList linesOf(MovementReport report, const Passages& passages, const RegionNames& names) {
  if (report == MovementReport::OnSite) return visits(passages, names);
  if (report == MovementReport::ByRegion)
    return QStringList{QString("Region").leftJustified(35) + "Time"} + regionTable(passages, names);
  QStringList lines;
  for (const Passage& passage : passages) lines += timeText(passage.time).leftJustified(25) + passage.details;
  return lines;
}

// Where several panels have a region of one number, the lowest names it.
RegionNames regionNames(TMyDatabase& database, int system, const std::function<void()>& stopIfCancelled) {
  RegionNames names;
  TFlushTable regions(database, "REGION");
  regions.setRange({system});
  while (regions.next()) {
    stopIfCancelled();
    if (const int number = regions.row().integer("DEVICENO"); !names.contains(number))
      names[number] = regions.row().text("DESCRIPTION");
  }
  return names;
}

// V8 panels have it in DATA4, newer ones in DATA3. The panel may have been converted or deleted since, but the event's
// text tells which of the two was taken.
int regionOf(const Row& event, const PanelModels& models) {
  const auto isTold = [text = event.text("ALARMDETAILS") + ' '](int region) {
    return text.contains(QString(", Region %1 ").arg(region));
  };
  const int ofV8 = event.integer("DATA4"), ofNewer = event.integer("DATA3");
  if (isTold(ofV8) != isTold(ofNewer)) return isTold(ofV8) ? ofV8 : ofNewer;
  const bool isV8 = models.model(event.integer("SYSTEMNO"), event.integer("DROVANTEERNO")) == PanelModel::V8;
  return isV8 ? ofV8 : ofNewer;
}

Passages passagesOf(int user, const UserEvents& events, const PanelModels& models) {
  Passages passages;
  events.read(user, [&](const Row& event) {
    passages.push_back({event.dateTime("ALARMDATE"), regionOf(event, models), event.text("ALARMDETAILS")});
  });
  return passages;
}

TFlushTable usersOf(TMyDatabase& database, const MovementSearch& search) {
  TFlushTable users(database, "USERS");
  users.setRange({search.system});
  users.setFields({"LAST_NAME", "FIRST_NAME"});
  if (search.department.isEmpty())
    users.setFilter(R"("DEVICENO" + 0 BETWEEN ? AND ?)", {search.firstUser, *search.lastUser});
  else
    users.setFilter(R"("DEPARTMENT" = CAST(? AS VARCHAR(255)))", {search.department.left(255)});
  return users;
}

}  // namespace

void searchMovements(TMyDatabase& database, const MovementSearch& search, const std::function<void()>& stopIfCancelled,
                     const std::function<void(const QStringList&, Passages)>& each) {
  const bool byNumber = search.department.isEmpty();
  const UserEvents events(database,
                          {.system = search.system,
                           .from = search.from,
                           .to = search.to,
                           .condition = kIsPassage,
                           .fields = {"SYSTEMNO", "DROVANTEERNO", "ALARMDATE", "DATA3", "DATA4", "ALARMDETAILS"}},
                          byNumber ? search.firstUser : 0,
                          byNumber ? search.lastUser.value_or(search.firstUser) : std::numeric_limits<int>::max(),
                          stopIfCancelled);
  const PanelModels models(database);
  const RegionNames names = regionNames(database, search.system, stopIfCancelled);
  const auto report = [&](int user, const QStringList& before, const QStringList& after) {
    Passages passages = passagesOf(user, events, models);
    const QStringList lines = before + linesOf(search.report, passages, names) + after;
    each(lines, std::move(passages));
  };
  if (search.isOfOneUser()) return report(search.firstUser, {}, {});
  for (TFlushTable users = usersOf(database, search); users.next();) {
    stopIfCancelled();
    const Row& user = users.row();
    report(user.integer("DEVICENO"),
           {QString("User %1 : %2, %3").arg(user.text("DEVICENO"), user.text("LAST_NAME"), user.text("FIRST_NAME"))},
           {QString()});
  }
}
