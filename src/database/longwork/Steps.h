#pragma once

#include <QObject>
#include <QTimer>
#include <functional>

#include "database/longwork/LongJob.h"

// Long work on the database that keeps nobody waiting, neither its own thread nor other writers. The work comes as a
// function that does a small piece of it, some milliseconds' worth. As many pieces as fit into 30 ms are one step and
// one transaction; then the write lock is left to others for 60 ms, and the thread to alarms and the operator.
//
//   steps_.write([this] {
//     erase(panels_[done_]);
//     steps_.report(++done_, panels_.size());
//     return done_ < panels_.size();
//   });
//
// A piece that throws is undone, and those before it stay. When the database was busy it is called again, for as long
// as it takes, so a piece notes how far it has come only after its last statement. Anything else ends the work.
// Between two steps everything may happen, a change of the system too. Destroying the object ends the work in silence.
class Steps : public QObject {
  Q_OBJECT

 public:
  using Piece = std::function<bool()>;  // false: that was the last

  explicit Steps(TMyDatabase& database, QObject* parent = nullptr);

  // The first step is taken at once, so short work has finished on return. No more is heard of earlier work.
  void write(Piece piece) { start(std::move(piece), true); }
  void read(Piece piece) { start(std::move(piece), false); }  // takes no lock, and so needs no pause

  // From a LongJob, on its connection: returns when all is done, and leaves by an exception when it fails or is
  // cancelled.
  static void write(LongJob::Worker& worker, const Piece& piece);

  void report(qint64 done, qint64 total) { progress_ = {.done = done, .total = total}; }  // for a piece to call

  // Neither is for a piece to call. Both bring finished() at once, if work was running.
  void cancel();
  void finish();  // all the rest without a pause, when the program ends; "busy" is a failure then
  bool isRunning() const { return bool(piece_); }

 signals:
  void progressed(const LongJob::Progress& progress);  // after each step but the last
  void finished(const LongJob::Outcome& outcome);

 private:
  void start(Piece piece, bool writes);
  void step(bool mayPause);
  void end(const LongJob::Outcome& outcome);

  TMyDatabase& database_;
  Piece piece_;
  bool writes_ = false;
  LongJob::Progress progress_;
  QTimer pause_{this};
};
