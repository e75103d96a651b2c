#pragma once

#include <QFileInfo>
#include <QWidget>

#include "backupkeeper/jobs/queue/SiteLink.h"
#include "backupkeeper/window/LastFolders.h"
#include "backupkeeper/window/TabSpec.h"

class QFormLayout;
class QGroupBox;
class QLineEdit;

// A field that only shows, and doesn't look as if it could be typed in.
QLineEdit* shownLine();

// The controls of one task tab, made from its declaration, and the job that they describe.
class JobTab : public QWidget {
  Q_OBJECT

 public:
  JobTab(const TabSpec& spec, SiteLink& site, LastFolders& folders);

  const TabSpec& spec() const { return spec_; }
  SiteLink& site() { return site_; }

  TJob draft() const;  // as far as it makes sense yet
  TJob job();          // checked; throws a JobRefusal, and puts the keyboard where the fault is

  void choose(const QString& path);  // as by Browse; throws a JobRefusal
  void refresh();                    // what depends on other controls

 signals:
  void changed();
  void cameIntoView();
  void archiveChosen(const QStringList& description);

 protected:
  void showEvent(QShowEvent* event) override;

 private:
  struct Control {
    const TabControl* spec;
    QWidget* widget;
    QFormLayout* form;
  };

  QGroupBox* makeGroup(const TabGroup& group);
  QGroupBox* makeFileGroup();
  QWidget* makeWarning();
  void alignLabels(const QList<QGroupBox*>& column);

  void read(const Control& control, TJob& job) const;
  void complete(TJob& job) const;
  void check(const TJob& job);
  void checkArchiveToRead() const;

  QString proposedName(const TJob& job) const;
  QString shownPath(const TJob& job) const;
  void browse();
  void chooseToWrite(const QFileInfo& file);
  void chooseToRead(const QFileInfo& file);

  const TabSpec& spec_;
  SiteLink& site_;
  LastFolders& folders_;
  std::vector<Control> controls_;
  QGroupBox* fileGroup_ = nullptr;
  QLineEdit* fileLabel_ = nullptr;
  QString chosen_;    // by Browse, with its folder
  QString proposed_;  // a chosen name holds until this one changes
};
