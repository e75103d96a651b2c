#pragma once

#include <QMainWindow>

#include "tools/dbpacker/TPack.h"

class LogView;
class QProgressBar;
class QTabWidget;
class QTreeWidget;
class TableList;

// Shows the tables of a database with their sizes, and gives back the room of deleted records.
class PackWindow : public QMainWindow {
 public:
  PackWindow();

 private:
  void addMenus();
  void fillAliases();
  void layOut();

  void chooseAlias();
  void measured(const LongJob::Outcome& outcome);
  void start();
  void stop();
  void showPacked(const TPack::Packed& packed);
  void finished(const LongJob::Outcome& outcome);
  void showChecked();
  void showState();

  QTreeWidget* aliases_;
  TableList* tables_;
  QTabWidget* logs_;
  LogView *progressLog_, *errorLog_;
  QProgressBar* gauge_;
  QLabel *note_ = new QLabel, *before_ = new QLabel, *after_ = new QLabel, *selected_ = new QLabel,
         *errors_ = new QLabel("Errors : 0");
  QPushButton *start_ = new QPushButton("&Start"), *stop_ = new QPushButton("S&top");

  std::optional<DatabaseAlias> alias_;
  bool isPackable_ = false;
  qint64 bytesInUse_ = 0;  // which the copy will have at most
  QString copy_;
  QTimer watchCopy_;
  LongJob measuring_, packing_;
};
