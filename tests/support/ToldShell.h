/*
 * Keeps what the code under test tells its shell, and hands back what the test has set. Messages
 * of several kinds share one list, each with its prefix, so their order can be checked across
 * kinds; lamps, queue and save error hold just the latest state.
 */
#pragma once

#include <QStringList>
#include <QTimer>

#include "core/site/ShellServices.h"

// The shell of a test: a list of what was said, and answers prepared beforehand.
class ToldShell : public ShellServices {
 public:
  QStringList said;  // "error: ...", "failed: ...", "asked: ..."
  QStringList trace;
  QString queueShown;
  QString saveError;
  std::map<int, PortLamp> lamps;
  QList<QByteArray> replies;
  bool answer = true;
  std::map<int, RunningPanel> running;

  void DebugLog(int, int, const QString&) override {}
  void AddLine(const QString& text) override { trace += text; }
  void ShowMessageWindow(const QString& text) override { said += "window: " + text; }
  void LogToMessageWindow(const QString& text) override { said += "log: " + text; }
  void showError(const QString& text) override { said += "error: " + text; }
  // Empty, it allows everything.
  QStringList forbidden;  // menu items
  bool allowed(const QString& what) const override { return !forbidden.contains(what); }
  void ask(const QString& question, std::function<void(bool)> answered) override {
    said += "asked: " + question;
    // The answer is fixed when the question is put but delivered from the event loop, after ask
    // has returned, so the test must let events run.
    QTimer::singleShot(0, [answered, yes = answer] { answered(yes); });
  }
  void AddFailedCommand(const QString& line) override { said += "failed: " + line; }
  void SetStatusText(const QString& text) override { said += "status: " + text; }
  void showQueue(int waiting, const QString& sending) override {
    // Two waiting while X is sent reads "2 X"; with nothing being sent a space still ends the
    // text, as in "0 ".
    queueShown = QString("%1 %2").arg(waiting).arg(sending);
  }
  void setPortLamp(int port, PortLamp lamp) override { lamps[port] = lamp; }
  void showSaveError(const QString& text) override {
    // An empty text clears the error and adds nothing to the list.
    saveError = text;
    if (!text.isEmpty()) said += "log: " + text;
  }
  void DatabaseCorrupt(const QString& message) override { said += "corrupt: " + message; }
  void CommsResponse(const QByteArray& statusReply) override { replies += statusReply; }
  void ResetAlarmNotify() override {}
  void SetModemStatus(const QString& text) override { said += "modem: " + text; }
  void SetModemStatusDial(bool, const QString& text) override { said += "modem: " + text; }
  void SetModemHangingUp(bool) override {}
  std::optional<RunningPanel> FindDrova(int panel) const override {
    // A panel the test hasn't entered counts as not running.
    const auto found = running.find(panel);
    return found == running.end() ? std::nullopt : std::optional(found->second);
  }
  bool teaches = false;
  bool isTeaching() const override { return teaches; }
  void AssignTeachCardData(const QString& card, int, int, bool, const QString&, const QString&) override {
    said += "taught: " + card;
  }
};
