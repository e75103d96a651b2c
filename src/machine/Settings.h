#pragma once

#include <QFileInfo>
#include <QSettings>
#include <stdexcept>

// The settings file can't be read or changed. Its text tells the operator which file and what to do.
struct SettingsError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// The settings of this installation: one JSON file of groups, each with named texts. All programs of the suite share
// it. MORVA_SETTINGS names another file than the built-in one. It may hold passwords, so only its owner and group may
// read it.
//
//   { "Aliases": { "zeltlite_lku": "/srv/morva/morva.db" },
//     "Ports": { "COM 3": "/dev/ttyUSB0" },
//     "SOFTWARE/Pelar Systems Pty Ltd/MORVA Security System": { "DatabasePath": "/srv/morva" } }
//
// Make one where it is needed and let it go at once: it writes when it goes.
class Settings : public QSettings {
 public:
  Settings();
  ~Settings() override;

  static QString file();

  bool canBeChanged() const;  // a read-only file serves too, but a change to it throws

  // Names are found without regard to case.
  QString text(const QString& group, const QString& name, const QString& whenMissing = {});
  void setText(const QString& group, const QString& name, const QString& text);
  void removeText(const QString& group, const QString& name);
  QStringList names(const QString& group);

 private:
  void beforeChange(const QString& name) const;
  QString spelt(const QString& group, const QString& name);

  QFileInfo before_;  // what the file was when this was made
};
