#pragma once

#include <QElapsedTimer>
#include <QHash>
#include <chrono>
#include <optional>

#include "database/Row.h"
#include "machine/programs/SignOfLife.h"

class TMyDatabase;

// Where a program runs: a computer, and one of the settings files on it.
struct Workplace {
  QString computer;
  QString settings;  // a digest of the file's name

  static Workplace here();
};

// A note in MAINTENANCE that programs leave for each other, and for whoever comes after one that was killed.
struct Mark {
  QString kind;
  QString subject;  // tells marks of one kind apart
  QString data;
  qint64 program = 0;  // that set it
  Workplace workplace;
  int beat = 0;  // another number after each renewal
};

// The only writer of MAINTENANCE. Each object counts as a program of its own, which ends with it. Whatever depends on
// a mark is to be read and written in one transaction with it.
class Marks {
 public:
  static constexpr std::chrono::milliseconds kSilence = std::chrono::seconds(20);

  explicit Marks(TMyDatabase& database, Workplace workplace = Workplace::here(),
                 std::chrono::milliseconds silence = kSilence);

  std::optional<Mark> find(const QString& kind, const QString& subject = {});
  std::vector<Mark> all(const QString& kind);
  void set(const QString& kind, const QString& subject = {}, const QString& data = {});  // in this program's name
  void remove(const QString& kind, const QString& subject = {});

  bool isOwn(const Mark& mark) const { return mark.program == program_; }
  const Workplace& workplace() const { return workplace_; }

  // Whether the program that set a mark, which has just been read, still runs. On an embedded database the computer
  // knows at once. On a server it has ended when this object has seen the mark unrenewed for the time of silence, by
  // this computer's own stopwatch: ask again and again. So a program that only stood still may be taken for ended;
  // renew() tells it.
  bool stillRuns(const Mark& mark);

  // Due several times within kSilence. False: the mark isn't this program's any more. Without new data the mark keeps
  // what it has.
  bool renew(const QString& kind, const QString& subject = {}, const std::optional<QString>& data = {});
  bool needsRenewal() const { return !sign_; }

 private:
  struct Seen {
    qint64 program = 0;
    int beat = 0;
    QElapsedTimer since;
  };

  TMyDatabase& database_;
  const Workplace workplace_;
  const std::chrono::milliseconds silence_;
  const qint64 program_;
  std::optional<SignOfLife> sign_;  // beside an embedded database
  int beat_ = 0;
  QHash<std::pair<QString, QString>, Seen> seen_;  // by kind and subject
};
