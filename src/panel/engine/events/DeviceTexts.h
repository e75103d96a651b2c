#pragma once

#include "database/Row.h"

struct TDataModule1;

// What event texts name by word, number and description, such as "Input 12 (Front window)".
enum class DeviceText {
  Panel,
  Input,
  Ras,
  Zone,
  CommPath,
  Area,
  Dgp,
  Floor,
  FloorNumber,  // without the word
  Lift,
  Relay,
  Door,
  Misc,
  Job,
  Cam
};

class DeviceTexts {
 public:
  explicit DeviceTexts(TDataModule1& site) : site_(site) {}

  QString text(DeviceText what, int panel, int number) const;
  QString description(const QString& table, int panel, int number) const;  // empty: none, or no such record
  int textColor(int panel, int input) const;

  // The first doors of a panel are the ones at its arming stations and bear their names.
  QString doorDescription(int panel, int door) const;
  QString door(int panel, int door) const;

  static QString inBrackets(const QString& description);

 private:
  Row record(const QString& table, int panel, int number) const;

  TDataModule1& site_;
};
