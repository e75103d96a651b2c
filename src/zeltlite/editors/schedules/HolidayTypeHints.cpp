#include "zeltlite/editors/schedules/HolidayTypeHints.h"

// Whoever enters the first of January in December easily leaves the year as it is proposed.
bool isOver(const Row& holiday) {
  const QDate today = QDate::currentDate();
  return !holiday.boolean("RECURRING") && holiday.date("HOLIDAYDATE") < today &&
         (holiday.isNothing("DATEEND") || holiday.date("DATEEND") < today);
}

bool isDailyButOff(const Row& timeZone, const Row& holiday, PanelModel model) {
  if (isOver(holiday)) return false;
  constexpr int kWeek = (1 << kFirstHolidayType) - 1;
  const int types = model == PanelModel::V8 ? 1 : holiday.integer("HOLIDAYTYPE");
  bool isDaily = false, isOn = types == 0;
  for (int period = 1; period <= 8; ++period) {
    const int days = timeZone.integer(QString("DAYS%1").arg(period));
    isDaily |= (days & kWeek) == kWeek;
    isOn |= (days & types << kFirstHolidayType) != 0;
  }
  return isDaily && !isOn;
}

HolidayTypeHints::HolidayTypeHints(Workspace& workspace, const EditorSpec& spec) : TZeltForm(workspace, spec) {
  const auto showAnew = [this] { attempt([this] { ShowHolidayTypeHints(); }); };
  connect(&site().refresh, &TStdRefreshMsgSender::refresh, this, showAnew);
  connect(&database(), &TMyDatabase::changedElsewhere, this, showAnew);
}

QHash<int, QString> HolidayTypeHints::holidayTypeNames(int firstBit) const {
  QHash<int, QString> names;
  for (int type = 1; type <= kHolidayTypes; ++type) names[firstBit + type - 1] = QString("Holiday Type %1").arg(type);
  for (const Row& type : database().rows("HOLIDAYTYPE", {system(), panel()}))
    if (const QString name = type.text("DESCRIPTION"); !name.isEmpty())
      names[firstBit + type.integer("DEVICENO") - 1] = name;
  return names;
}
