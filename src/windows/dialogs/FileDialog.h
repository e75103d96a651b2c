#pragma once

#include <QFileDialog>
#include <functional>

// Lets the operator choose a file or folder, and opens none of those that it lists. Qt's own dialog does, to tell their
// kind. But a program that closes a file in which it has a database open loses its locks on it: the next one to leave
// takes the log for finished and deletes it, with every alarm from there on. So a file that this program has open can't
// be chosen either, neither to be read nor to be written over.
// Who may choose a photo or save a report may not therefore rename and delete files and folders, as Qt's dialog offers
// it: that and making new folders is for maintenance alone, which takes the option ReadOnly away.
// With a default suffix, a name to save gets it unless it has one of the endings that are offered. So no file of
// another kind is replaced, such as the settings.
class FileDialog : public QFileDialog {
 public:
  // Begins in a folder, at a file that need not be there, or where the last one ended.
  FileDialog(QWidget* parent, const QString& title, const QString& start, const QString& filter = {});

  std::function<QStringList(const QString&)> filesOf;  // that will be written for a chosen name, if it isn't that alone

 protected:
  void accept() override;
  void showEvent(QShowEvent* event) override;

 private:
  void addEnding();
  bool mayReplace(const QStringList& files);
};

// Shows the dialog and deletes it. Empty when it is cancelled; its parent may have gone meanwhile.
QString chosenBy(FileDialog* dialog);
QString chosenFile(QWidget* parent, const QString& title, const QString& start, const QString& filter);
