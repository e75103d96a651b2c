#pragma once

#include <QStringList>
#include <stdexcept>

// The unit with which an administrator may keep the main program running. The suite ships none.
inline const QString kLauncherService = "MorvaLauncher";

// One service of systemd. Where there is no systemd, there is no service. Every call waits until it is done.
class SimpleServiceControl {
 public:
  // A step has failed. Its text tells which, with what systemctl said.
  struct SSC_Exception : std::runtime_error {
    SSC_Exception(const QString& step, int code, const QString& reason);
  };

  explicit SimpleServiceControl(const QString& name = kLauncherService) : name_(name) {}

  bool isRunning() const;
  void Start() const;
  void Stop() const;

  // Stops and disables it, and removes its file. One that doesn't exist is no failure; one that won't stop stays.
  void Delete() const;

 private:
  QString name_;
};
