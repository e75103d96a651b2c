#pragma once

#include <QProxyStyle>

#include "windows/program/DateTyping.h"
#include "windows/widgets/OneLine.h"

// Buttons say what they do in words, and the signs of the boxes are drawn, so that they are sharp on any screen. Lists
// with columns have the same lines, whichever widget shows them. It also mends what Qt gets wrong in every window.
class SuiteStyle : public QProxyStyle {
 public:
  using QProxyStyle::polish;
  void polish(QWidget* widget) override;
  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* more) const override;
  QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                         const QWidget* widget) const override;
  QIcon standardIcon(StandardPixmap picture, const QStyleOption* option, const QWidget* widget) const override;

 private:
  bool eventFilter(QObject* widget, QEvent* event) override;

  DateTyping dateTyping_;
  OneLine oneLine_;
  const QObject* untouched_ = nullptr;  // the number that has got the keyboard, until it is clicked or typed into
};
