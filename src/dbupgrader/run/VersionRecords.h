#pragma once

#include <QString>
#include <optional>

class TMyDatabase;

// The version stands in the database, which decides, and in the settings. Every failure is thrown: a guess would run
// old groups again.

inline constexpr double kUnknownVersion = 0.8;

std::optional<double> ReadConfigVersion(TMyDatabase& database);  // nothing: it has no such row
double GetCurrentVersion(TMyDatabase& database);                 // without the row, that of the settings

// On a server the row also tells which computer wrote it.
void WriteConfigVersion(TMyDatabase& database, double version, const QString& machineName);
void WriteRegistryVersion(double version);

// CONFIG has one set of rows for all workplaces. This adds the missing ones.
void WriteDefaultPreferences(TMyDatabase& database);

// The yes-or-no items of CONFIG that the update needs, found by their description.
class TConfig {
 public:
  explicit TConfig(TMyDatabase& database);

  bool EncryptionOn() const { return isEncrypted_; }  // the PINs are stored scrambled
  void SetEncryptionOn(bool isOn);

  std::optional<bool> GetItemAsBoolean(const QString& description);
  void SetItemAsBoolean(const QString& description, bool value);

 private:
  TMyDatabase& database_;
  bool isEncrypted_ = true;
};
