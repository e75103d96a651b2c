#pragma once

#include <QString>
#include <stdexcept>

// Why a user can't be stored so. Nothing has been.
class UserRefusal : public std::runtime_error {
 public:
  explicit UserRefusal(const QString& text, int panel = 0) : std::runtime_error(text.toStdString()), panel_(panel) {}

  QString text() const { return QString::fromUtf8(what()); }
  int panel() const { return panel_; }  // whose group or card is meant; 0: none

 private:
  int panel_;
};

// Another user of a panel has the same PIN.
class PinRefusal : public UserRefusal {
  using UserRefusal::UserRefusal;
};
