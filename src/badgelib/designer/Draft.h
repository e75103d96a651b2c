#pragma once

#include <QObject>

#include "badgelib/cards/CardLayout.h"
#include "badgelib/data/TDataModuleBase.h"

struct Selection {
  enum What { Layout, Band, Child, Item };

  What what = Layout;
  int side = 0, index = 0;

  bool operator==(const Selection&) const = default;
};

// A layout and what is selected in it: what a change works on, and what Undo brings back.
struct Design {
  CardLayout layout;
  Selection selected;

  bool hasItem() const { return selected.what == Selection::Item; }
  CardBand& band() { return layout.bands[selected.side]; }
  CardItem& item() { return band().items[selected.index]; }
  Frames& frames() {
    return hasItem() ? item().frames : selected.what == Selection::Child ? band().childFrames : band().frames;
  }
};

// The layout that is open in the designer. Every change goes through here, and counts only when it is one.
class Draft : public QObject {
  Q_OBJECT

 public:
  using Change = std::function<void(Design&)>;

  void open(const CardLayout& layout);
  void close();
  bool isOpen() const { return isOpen_; }
  bool isModified() const { return layout().withoutHiddenBack() != saved_; }
  void noteSaved();

  Design design() const { return now_; }
  const CardLayout& layout() const { return now_.layout; }
  const Selection& selected() const { return now_.selected; }
  void select(const Selection& selection);

  // A selected item is given with the place that it is shown in, and stays on its side. Changes of one gesture, such as
  // the moves of a drag, are undone together.
  void change(const Change& change, const QString& gesture = {});
  void endGesture() { gesture_.clear(); }
  void undo() { step(undone_, done_); }
  void redo() { step(done_, undone_); }

  // Whose card the designer shows. A field that is empty there shows its name.
  void setSample(const Row& user, const QList<CardField>& fields);
  const Row& sample() const { return sample_; }
  const QList<CardField>& fields() const { return fields_; }
  QString faultOf(const QString& expression) const;
  QRectF placeOf(const CardItem& item) const;

 signals:
  void changed();  // anything
  void opened();   // or closed
  void stepped();  // back or forth: what is selected may be another item

 private:
  void step(QList<Design>& to, QList<Design>& from);

  bool isOpen_ = false;
  Design now_;
  CardLayout saved_;
  QList<Design> done_, undone_;
  QString gesture_;
  Row sample_;
  QList<CardField> fields_;
};
