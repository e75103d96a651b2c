#pragma once

#include <QDateTimeEdit>
#include <QStringList>

// Lets a date or a time be typed as it is written. Qt's own way loses digits: it goes on to the next part when one is
// complete, and once more at the "/" that follows; a part that isn't selected takes none; and no 31 can be typed while
// the month shown is February. One of these serves any number of fields.
class DateTyping : public QObject {
 public:
  void serve(QDateTimeEdit& edit);

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  using Part = QDateTimeEdit::Section;

  bool takesKey(QDateTimeEdit& edit, QChar key);
  void begin(QDateTimeEdit& edit);
  void show(QDateTimeEdit& edit) const;
  void finish(QDateTimeEdit& edit);
  Part partOf(const QDateTimeEdit& edit, qsizetype number) const { return edit.sectionAt(first_ + int(number)); }

  QStringList typed_;  // the numbers that were typed in a row, the last one perhaps in part
  int first_ = 0;      // where in the date the first of them belongs
  QDateTime before_;   // for the parts that nothing was typed for
};
