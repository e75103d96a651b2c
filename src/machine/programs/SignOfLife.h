#pragma once

#include <QString>

// Shows every program on this computer that a number is in use, for as long as this object lives: a lock on one byte
// of a folder. It needs no file and no right to write, and the system takes it back however the program ends.
class SignOfLife {
 public:
  SignOfLife(const QString& folder, qint64 number);
  ~SignOfLife();
  SignOfLife(const SignOfLife&) = delete;
  SignOfLife& operator=(const SignOfLife&) = delete;

  bool isGiven() const { return isGiven_; }  // false where the folder takes no locks
  bool isGivenByOther(qint64 number) const;  // in the same folder

 private:
  int folder_;
  bool isGiven_;
};
