#pragma once

#include <QWidget>

#include "badgelib/designer/Properties.h"

class QLineEdit;

// The controls for what is selected, made from the table of properties. Its bars keep their height, so that the card
// never moves under the mouse.
class SelectionToolbars : public QObject {
  Q_OBJECT

 public:
  SelectionToolbars(Draft& draft, QWidget* designer, int help);

  QWidget* bar(Property::Bar bar) const { return bars_[bar]; }
  void editContent();  // of the selected item: its text, or its picture

 signals:
  void done();  // the keyboard may go back to the card

 private:
  struct Control {
    QWidget* widget;
    std::function<void(const QVariant&)> show = {};
  };

  Control make(const Property& property);
  Control caption(const Property& property);
  Control button(const Property& property);
  Control check(const Property& property);
  Control colour(const Property& property);
  Control fontName(const Property& property);
  Control fontSize(const Property& property);
  Control text(const Property& property);
  Control picture(const Property& property);
  Control measure(const Property& property);

  void showSelection();
  void apply(const Property& property, const QVariant& value, const QString& gesture = {});
  void applyText(const Property& property, const QString& text);
  void chooseColour(const Property& property);
  void chooseExpression(const Property& property, const QString& typed);
  void choosePicture(const Property& property);
  void loadPicture(const Property& property, const QString& path);
  void ask(QDialog* dialog);

  Draft& draft_;
  QWidget* designer_;
  const int help_;  // the topic
  std::array<QWidget*, 3> bars_;
  std::vector<std::pair<const Property*, Control>> controls_;
  bool isShowing_ = false;
  QString pictureFolder_ = dataFolder(DataFolder::Images);
};
