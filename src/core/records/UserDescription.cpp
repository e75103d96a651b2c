/*
 * Puts the first name's initial behind the last name: "Smith", "John" and width 8 give "SmithJ"
 * and two spaces.
 */
#include "core/records/UserDescription.h"

QString BuildUserDescription(const QString& lastName, const QString& firstName, int width) {
  if (lastName.isEmpty() && firstName.isEmpty()) return {};
  QString text = (lastName.isEmpty() ? firstName : lastName).leftJustified(width);
  if (lastName.isEmpty() || firstName.isEmpty()) return text;
  int end = width;
  while (end > 0 && text[end - 1] == ' ') --end;
  // A name that fills the width gives up its last letter: at width 8 "Robinson" becomes
  // "RobinsoJ".
  text[std::min(end, width - 1)] = firstName[0];
  return text;
}
