#pragma once

#include "zeltlite/shell/dialogs/TFailDialog.h"

struct TDataModule1;

// Which readers took the update of their night light and which didn't, each in a list of its own.
class ReaderUpdates : public QObject {
  Q_OBJECT

 public:
  ReaderUpdates(TDataModule1& site, QWidget* parent);

  void emptyAndShow();  // an update begins
  void RasLedUpdateReply(const QByteArray& reply);

 private:
  TDataModule1& site_;
  TFailDialog* successful_;
  TFailDialog* failed_;
};
