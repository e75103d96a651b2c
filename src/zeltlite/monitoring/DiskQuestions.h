#pragma once

#include <QWidget>
#include <future>

#include "core/archives/Backup.h"

// Lets a job wait, on its own thread, for what the window's thread has to say. `ask` runs there and calls its argument,
// at once or later. A cancelled job doesn't wait on.
template <class Answer>
Answer askWindow(LongJob::Worker& worker, std::function<void(std::function<void(Answer)>)> ask) {
  const auto answer = std::make_shared<std::promise<Answer>>();
  std::future<Answer> given = answer->get_future();
  worker.post([ask, answer] { ask([answer](Answer value) { answer->set_value(std::move(value)); }); });
  while (given.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready) worker.stopIfCancelled();
  worker.stopIfCancelled();
  return given.get();
}

// The questions for the next disk, as boxes of the window that owns the job. Disks are mounted under changing names, so
// each also lets the operator choose a folder. Who may delete nothing can't replace or delete files there either.
BackupDisks diskQuestions(LongJob::Worker& worker, QWidget* window, const BackupTarget& target, bool mayDelete);

QString chosenFolder(QWidget* window, const QString& title, const QString& start, bool mayDelete);  // empty: none

// "File Exists. Replace!" when there is any such file.
bool mayReplace(const QWidget* window, const QStringList& files);
