#pragma once

#include <QWidget>

class QLineEdit;
class QListWidget;
class QTextBrowser;

// All help pages: a list to choose from, with a word to look for, and the page beside it. Stays open beside the window
// that it tells about.
class HelpWindow : public QWidget {
  Q_OBJECT

 public:
  explicit HelpWindow(QWidget* parent = nullptr);

  // The page of a topic. Details are what a window can tell of itself, as Markdown; they follow the page.
  void showTopic(int topic, const QString& details = {});

 private:
  void find(const QString& words);
  void showCurrent();

  QLineEdit* words_;
  QListWidget* titles_;
  QTextBrowser* page_;
  int topic_ = 0;
  QString details_;
};
