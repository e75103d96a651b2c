#pragma once

#include <QWidget>

#include "backupkeeper/jobs/queue/SiteLink.h"

class QLabel;
class QListWidget;

// Stands in place of the Delete or Purge tab until the other workplaces have gone.
class ClientWizard : public QWidget {
  Q_OBJECT

 public:
  ClientWizard(SiteLink& site, const QString& clients);

  void open(const TJob& job);
  bool refreshclientlist();  // false when that failed

 signals:
  void passed(const TJob& job);
  void cancelled();
  void disconnectAsked(const QString& computer);

 private:
  QWidget* makeList();
  void next();
  void paintList(bool isRed);

  SiteLink& site_;
  TJob job_;  // as the operator saw it: the lists of its tab may change meanwhile
  QLabel* heading_;
  QListWidget* list_ = nullptr;  // multi-user only
};
