#pragma once

#include <QLocale>

#include "reportlib/ReportSpec.h"

// What the reports on users have in common.
namespace report {

inline Value ofRun(std::function<QString(const ReportRun&)> text) {
  return computed({}, [text](const Record& record) { return text(record.run()); });
}

inline Value systemOfRun() {
  return ofRun([](const ReportRun& run) { return QString::number(run.system); });
}

inline Value timeOfRun(QDateTime ReportRun::*time, const QString& format) {
  return ofRun([=](const ReportRun& run) { return QLocale::c().toString(run.*time, format); });
}

// One group "All", unless the run is sorted by department or keeps to one.
inline Group byDepartment(const QString& whenEmpty = {}) {
  const Value department = computed({"DEPARTMENT"}, [whenEmpty](const Record& user) -> QString {
    if (!user.run().isByDepartment()) return "All";
    return user.text("DEPARTMENT").isEmpty() ? whenEmpty : user.text("DEPARTMENT");
  });
  return {department, {gap(), block({{"Department:", department}}, 1)}, {{}, [](const Record& user) {
                                                                           return user.run().newPagePerDepartment;
                                                                         }}};
}

}  // namespace report
