/*
 * Joins a user's two names into one text for display.
 */
#include "core/users/UserDescription.h"

QString BuildUserDescription(const QString& lastName, const QString& firstName) {
  constexpr int kWidth = 16;
  if (lastName.isEmpty() && firstName.isEmpty()) return {};
  QString text = (lastName.isEmpty() ? firstName : lastName).leftJustified(kWidth);
  if (lastName.isEmpty() || firstName.isEmpty()) return text;
  int end = kWidth;
  while (end > 0 && text[end - 1] == ' ') --end;
  // "Smith" ends at 5, so the initial goes to text[5]; a name of 16 letters gives up its last one.
  text[std::min(end, kWidth - 1)] = firstName[0];
  return text;
}
