#pragma once

#include <QString>
#include <thread>

// Hands a file to the disk in small pieces while it grows. A gigabyte that goes there all at once takes seconds, and an
// alarm that is being stored on the same disk waits behind it.
class WriteBehind {
 public:
  explicit WriteBehind(const QString& file);  // it may come into being later

  // Waits for the rest. That ends the locks which this program holds on the file, so no database may have it open.
  ~WriteBehind() = default;

 private:
  std::jthread thread_;
};
