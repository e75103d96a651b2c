#include "windows/program/DateTyping.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <algorithm>

namespace {

QLineEdit& lineOf(const QDateTimeEdit& edit) {
  return *edit.findChild<QLineEdit*>(QString(), Qt::FindDirectChildrenOnly);  // the calendar has one too
}

int widthOf(QDateTimeEdit::Section part) {
  return part == QDateTimeEdit::YearSection ? 4 : 2;
}

bool movesCursor(const QKeyEvent& key) {
  return key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown;
}

// To another part or field, or to a button by its letter, which takes no keyboard. It is told before the key itself.
bool goesOn(const QEvent& event) {
  if (event.type() != QEvent::ShortcutOverride)
    return event.type() == QEvent::MouseButtonPress || event.type() == QEvent::FocusOut;
  const auto& key = static_cast<const QKeyEvent&>(event);
  return key.modifiers().testFlag(Qt::AltModifier) || key.text() == "\r" || key.text() == "\t" || movesCursor(key);
}

}  // namespace

void DateTyping::serve(QDateTimeEdit& edit) {
  edit.installEventFilter(this);
  lineOf(edit).installEventFilter(this);
}

bool DateTyping::eventFilter(QObject* object, QEvent* event) {
  auto* edit = qobject_cast<QDateTimeEdit*>(object);
  // None while the field is being destroyed, which takes the keyboard from it.
  QDateTimeEdit* whole = edit ? edit : qobject_cast<QDateTimeEdit*>(object->parent());
  if (whole && goesOn(*event)) finish(*whole);
  if (event->type() == QEvent::FocusIn || event->type() == QEvent::MouseButtonPress) typed_.clear();
  if (!edit || event->type() != QEvent::KeyPress) return false;
  const auto& key = static_cast<const QKeyEvent&>(*event);
  if (movesCursor(key)) typed_.clear();
  return !key.text().isEmpty() && takesKey(*edit, key.text()[0]);
}

bool DateTyping::takesKey(QDateTimeEdit& edit, QChar key) {
  if (!key.isDigit() && (!key.isPunct() || typed_.isEmpty())) {
    typed_.clear();
    return false;
  }
  if (typed_.isEmpty()) begin(edit);
  const auto isComplete = [&] { return typed_.last().size() == widthOf(partOf(edit, typed_.size() - 1)); };
  const bool hasNext = first_ + typed_.size() < edit.sectionCount();
  if (key.isPunct() ? !typed_.last().isEmpty() : isComplete()) {
    if (!hasNext && (key.isDigit() || first_ == 0 || typed_.last().size() > 2)) return true;
    if (!hasNext) first_ = 0;  // a whole date, typed where the cursor happened to be
    typed_ += QString();
  }
  if (key.isDigit()) typed_.last() += key;
  const Part part = partOf(edit, typed_.size() - 1);
  if (part == Part::YearSection && key.isDigit() && !isComplete()) return false;  // Qt shows what there is of it
  show(edit);
  edit.setSelectedSection(isComplete() && hasNext ? partOf(edit, typed_.size()) : part);
  return true;
}

// A part that is shown in full is replaced, another one is continued.
void DateTyping::begin(QDateTimeEdit& edit) {
  const QLineEdit& line = lineOf(edit);
  before_ = edit.dateTime();
  first_ = line.selectedText() == line.text() ? 0 : edit.currentSectionIndex();
  const Part part = partOf(edit, 0);
  const QString shown = line.hasSelectedText() ? QString() : edit.sectionText(part);
  typed_ = {shown.size() < widthOf(part) ? shown : QString()};
  if (typed_.last().isEmpty()) edit.setSelectedSection(part);
}

// Of a day that the month lacks, its last one is shown until another month is typed.
void DateTyping::show(QDateTimeEdit& edit) const {
  QHash<Part, int> parts{
      {Part::DaySection, before_.date().day()},       {Part::MonthSection, before_.date().month()},
      {Part::YearSection, before_.date().year()},     {Part::HourSection, before_.time().hour()},
      {Part::MinuteSection, before_.time().minute()}, {Part::SecondSection, before_.time().second()}};
  for (qsizetype i = 0; i < typed_.size(); ++i)
    if (!typed_[i].isEmpty()) parts[partOf(edit, i)] = typed_[i].toInt();
  const QDate month(std::max(parts[Part::YearSection], 1), std::clamp(parts[Part::MonthSection], 1, 12), 1);
  edit.setDate(month.addDays(std::clamp(parts[Part::DaySection], 1, month.daysInMonth()) - 1));
  edit.setTime({std::min(parts[Part::HourSection], 23), std::min(parts[Part::MinuteSection], 59),
                std::min(parts[Part::SecondSection], 59)});
}

// Qt would go back to the year before. And it takes a part that has lost a digit only when the keyboard leaves.
void DateTyping::finish(QDateTimeEdit& edit) {
  if (!typed_.isEmpty() && partOf(edit, typed_.size() - 1) == Part::YearSection && typed_.last().size() == 2) {
    typed_.last().prepend("20");
    show(edit);
  }
  edit.interpretText();
}
