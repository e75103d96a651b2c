/*
 * Turns the command line into a request and finds the database that it names, throwing a text when
 * either can't be done. The numbers are read by numberAt(), and for two of the modes historyOf()
 * makes the first row of a query from them. database() checks the alias, then the existence and
 * then the version, as each check needs the one before.
 */
#include "histview/HistoryRequest.h"

#include "core/work/launchhistoryreport.h"
#include "database/CreateDatabase.h"
#include "database/DatabaseVersion.h"
#include "machine/DatabaseAliases.h"

namespace {

constexpr int CHR_MODE_PRESET = int(HistoryOf::Device), CHR_MODE_USER = int(HistoryOf::User);

[[noreturn]] void refuse(const QString& reason) {
  throw std::runtime_error("THistQryFrm.FormCreate - " + reason.toStdString());
}

// Arguments count from 1.
int numberAt(const QStringList& arguments, int place) {
  // value() gives an empty text for a place behind the end, so a missing argument is refused like
  // one that isn't a number. That catches a mode that needs more arguments than were given.
  bool isNumber = false;
  const int number = arguments.value(place - 1).toInt(&isNumber);
  if (!isNumber) refuse(QString("'%1' is not a valid integer value").arg(arguments.value(place - 1)));
  return number;
}

QueryValues historyOf(int recordType, const DeviceReference& device) {
  QueryValues values;
  const auto type = std::ranges::find_if(
      kDeviceTypes, [&](const DeviceType& one) { return one.presetBy && int(*one.presetBy) == recordType; });
  // A record type that no entry is preset by leaves the row at kEventDescription.
  if (type != kDeviceTypes.end()) values.rows[0].type = int(type - kDeviceTypes.begin());
  // A -1 in any part leaves the reference empty, so that the row names a type but no single
  // device. Otherwise 1, 2 and 3 become "1.2.3".
  if (device.system != -1 && device.panel != -1 && device.device != -1) values.rows[0].from = device.text();
  return values;
}

}  // namespace

HistoryRequest HistoryRequest::of(const QStringList& arguments) {
  if (const auto count = arguments.size(); count != 6 && count != 7 && count != 9)
    throw std::runtime_error("Custom Report Process: Unexpected number of parameters -- " + std::to_string(count));
  const auto number = [&](int place) { return numberAt(arguments, place); };
  HistoryRequest request{.alias = arguments[0],
                         .system = number(2),
                         .preview = arguments[3].compare("true", Qt::CaseInsensitive) == 0,
                         .caller = number(5),
                         .instance = number(6)};
  const int mode = number(3);
  // Users belong to no panel, so user 25 of system 1 is written "1.0.25". In a mode other than
  // these two the preset stays empty and no query runs at the start.
  if (mode == CHR_MODE_USER) request.preset = historyOf(int(RecordType::User), {request.system, 0, number(7)});
  if (mode == CHR_MODE_PRESET) {
    const int type = number(7);
    request.preset = historyOf(type, {request.system, number(8), number(9)});
  }
  return request;
}

DatabaseAlias HistoryRequest::database() const {
  const auto found = findAlias(alias);
  if (!found) refuse(QString("The settings know no database named %1.").arg(alias));
  if (!databaseExists(*found)) refuse(QString("The database %1 is not there.").arg(found->database));
  if (const DatabaseVersion version = checkDatabaseVersion(*found); version.isRefused()) refuse(version.refusal());
  return *found;
}
