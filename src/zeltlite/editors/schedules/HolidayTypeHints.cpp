#include "zeltlite/editors/schedules/HolidayTypeHints.h"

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
