#include "windows/program/SuiteStyle.h"

#include <QPainter>

namespace {

QIcon sign(const QString& letter, const QColor& colour) {
  constexpr int kSide = 128;
  QPixmap pixmap(kSide, kSide);
  pixmap.fill(Qt::transparent);
  QPainter painter(&pixmap);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(colour);
  painter.drawEllipse(pixmap.rect().marginsRemoved({4, 4, 4, 4}));
  QFont font;
  font.setBold(true);
  font.setPixelSize(kSide * 2 / 3);
  painter.setFont(font);
  painter.setPen(Qt::white);
  painter.drawText(pixmap.rect(), Qt::AlignCenter, letter);
  painter.end();
  return pixmap;
}

}  // namespace

int SuiteStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                          QStyleHintReturn* more) const {
  return hint == SH_DialogButtonBox_ButtonsHaveIcons ? 0 : QProxyStyle::styleHint(hint, option, widget, more);
}

QIcon SuiteStyle::standardIcon(StandardPixmap picture, const QStyleOption* option, const QWidget* widget) const {
  if (picture == SP_MessageBoxInformation) return sign("i", "#2c4f7c");
  if (picture == SP_MessageBoxQuestion) return sign("?", "#2c4f7c");
  if (picture == SP_MessageBoxWarning) return sign("!", "#d98200");
  if (picture == SP_MessageBoxCritical) return sign("×", "#c62828");
  return QProxyStyle::standardIcon(picture, option, widget);
}
