/*
 * Keeps the open layout with its undo and redo lists. change() runs the caller's function on a
 * copy, and only when the layout differs does the copy become the current design and the former
 * one go to done_. step() moves designs between the two lists, and the signals tell listeners to
 * read the state again.
 */
#include "badgelib/designer/Draft.h"

#include "badgelib/cards/CardPages.h"
#include "badgelib/cards/Expression.h"

void Draft::open(const CardLayout& layout) {
  isOpen_ = true;
  now_ = {layout, {}};
  done_ = undone_ = {};
  noteSaved();
  emit opened();
}

void Draft::close() {
  isOpen_ = false;
  now_ = {};
  done_ = undone_ = {};
  noteSaved();
  emit opened();
}

// Ending the gesture gives the next change its own undo step, so Undo can come back to the saved
// state.
void Draft::noteSaved() {
  saved_ = layout().withoutHiddenBack();
  endGesture();
  emit changed();
}

void Draft::select(const Selection& selection) {
  endGesture();
  if (std::exchange(now_.selected, selection) != selection) emit changed();
}

void Draft::change(const Change& change, const QString& gesture) {
  constexpr int kMostSteps = 200;
  if (!isOpen_) return;
  Design next = now_;
  // The function gets a text in the place where it is shown. This must happen before shown is
  // taken, or the new place alone would count as a change.
  if (next.hasItem() && next.item().isText()) next.item().place = placeOf(next.item());
  const CardLayout shown = next.layout;
  change(next);
  if (next.layout != shown) {
    if (next.hasItem()) {
      CardItem& item = next.item();
      item.place = keptWithin(item.autoSize ? placeOf(item) : item.place, next.layout.card());
    }
    // A drag that calls this ten times with one gesture name adds one undo step; an empty name
    // adds one each time.
    if (std::exchange(gesture_, gesture) != gesture || gesture.isEmpty()) done_ += now_;
    if (done_.size() > kMostSteps) done_.removeFirst();
    undone_.clear();
    now_ = next;
  }
  emit changed();  // also so that a control shows again what holds
}

void Draft::step(QList<Design>& to, QList<Design>& from) {
  if (from.isEmpty()) return;
  endGesture();
  to += std::exchange(now_, from.takeLast());
  emit stepped();
  emit changed();
}

void Draft::setSample(const Row& user, const QList<CardField>& fields) {
  sample_ = user;
  fields_ = fields;
  for (const CardField& field : fields)
    if (user.text(field.name).isEmpty()) sample_.set(field.name, '(' + field.title + ')');
  emit changed();
}

QString Draft::faultOf(const QString& expression) const {
  QStringList names;
  for (const CardField& field : fields_) names += field.name;
  return Expression(expression).faultAmong(names);
}

// A client's picture is designed by the room that it may take, whatever the sample's proportions are.
QRectF Draft::placeOf(const CardItem& item) const {
  return item.isPhoto() && !item.autoSize ? item.place : shownPlace(item, sample_, layout().card());
}
