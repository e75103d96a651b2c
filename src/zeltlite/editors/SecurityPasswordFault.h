#pragma once

#include <QString>
#include <algorithm>

// Why a panel can't have this security password; empty when it can. Other characters than digits would travel as 0.
inline QString securityPasswordFault(const QString& password) {
  if (password.isEmpty()) return "Password cannot be blank";
  if (password.size() != 10) return "Password must be 10 digits long";
  return std::ranges::all_of(password, [](QChar each) { return each >= '0' && each <= '9'; })
             ? ""
             : "Invalid password entered";
}
