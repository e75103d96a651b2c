#pragma once

#include "histview/Conditions.h"
#include "machine/DatabaseAlias.h"

// What the program tells its caller: with the instance id about a query, with its own handle about the window.
inline constexpr int WM_CUSTHISTRPT = 1374;
inline constexpr int CHR_QUERY_STARTED = 1750, CHR_QUERY_FINISHED = 1751, CHR_FORM_SHOWN = 1752, CHR_FORM_CLOSED = 1753;

// The command line: alias, system, mode, preview, caller, instance; then a user, or a device's type, panel and number.
struct HistoryRequest {
  QString alias;
  int system = 0;
  bool preview = false;
  qint64 caller = 0;  // 0: nobody is told
  int instance = 0;
  std::optional<QueryValues> preset = {};  // the query that runs at once

  // Both throw a text for the operator.
  static HistoryRequest of(const QStringList& arguments);
  DatabaseAlias database() const;  // one that exists, in the version of this program
};
