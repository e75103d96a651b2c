#pragma once

#include <QProxyStyle>

// Buttons say what they do in words, and the signs of the boxes are drawn, so that they are sharp on any screen.
class SuiteStyle : public QProxyStyle {
 public:
  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* more) const override;
  QIcon standardIcon(StandardPixmap picture, const QStyleOption* option, const QWidget* widget) const override;
};
