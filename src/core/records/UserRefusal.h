#pragma once

#include <QString>
#include <stdexcept>

// Why a user can't be stored so. Nothing has been.
class UserRefusal : public std::runtime_error {
 public:
  explicit UserRefusal(const QString& text, int panel = 0, const QString& field = {})
      : std::runtime_error(text.toStdString()), panel_(panel), field_(field) {}

  QString text() const { return QString::fromUtf8(what()); }
  int panel() const { return panel_; }             // whose group or card is meant; 0: none
  const QString& field() const { return field_; }  // what is to be put right: of USERSCARDS, or a table of groups

 private:
  int panel_;
  QString field_;
};
