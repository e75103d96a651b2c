#pragma once

#include <QString>

// Where the installation's own settings stand.
inline const QString kSystemKey = "SOFTWARE/Pelar Systems Pty Ltd/MORVA Security System";

// One key of the settings, such as "SOFTWARE\Pelar Systems Pty Ltd\MORVA Security System", and its values. What is
// missing reads as an empty text; the caller decides what that means.
class TRegistryKey {
 public:
  explicit TRegistryKey(const QString& path = kSystemKey);

  bool Exists() const;
  QString Value(const QString& name) const;  // at most 200 characters; a longer one reads as empty
  void Write(const QString& name, const QString& value) const;

 private:
  QString group_;
};
