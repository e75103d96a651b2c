#pragma once

#include <QApplication>

#include "database/DatabaseError.h"

// The application object. What no handler has caught ends here: a message for the operator, and only a damaged database
// ends the program.
class MorvaApplication : public QApplication {
  Q_OBJECT

 public:
  MorvaApplication(int& argc, char** argv);

  bool notify(QObject* receiver, QEvent* event) override;

 signals:
  void DatabaseCorrupt(const QString& reason);
  void sessionEnds();

 protected:
  bool event(QEvent* event) override;

 private:
  void AppException(const std::exception& exception);
};
