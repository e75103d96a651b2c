#include "windows/program/MorvaApplication.h"

#include <QProxyStyle>

#include "windows/program/Box.h"

namespace {

// Buttons say what they do in words.
struct PlainButtons : QProxyStyle {
  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* more) const override {
    return hint == SH_DialogButtonBox_ButtonsHaveIcons ? 0 : QProxyStyle::styleHint(hint, option, widget, more);
  }
};

}  // namespace

MorvaApplication::MorvaApplication(int& argc, char** argv) : QApplication(argc, argv) {
  setStyle(new PlainButtons);
  setApplicationName("Morva");
  setQuitOnLastWindowClosed(false);  // between a log-off and the next login no window is open
}

bool MorvaApplication::notify(QObject* receiver, QEvent* event) {
  try {
    return QApplication::notify(receiver, event);
  } catch (const std::bad_alloc&) {
    throw;
  } catch (const std::exception& exception) {
    AppException(exception);
  }
  return true;
}

void MorvaApplication::AppException(const std::exception& exception) {
  const QString text = QString::fromUtf8(exception.what());
  const auto* error = dynamic_cast<const DatabaseError*>(&exception);
  if (error && error->kind() == DatabaseError::Kind::Damaged) {
    emit DatabaseCorrupt("A database exception occured. The exception message is:\n\n" + text);
    return;
  }
  showBox(activeWindow(), QMessageBox::Critical,
          "An exception occured while running the program. The exception message is:\n\n" + text);
}

// The session manager sends it when the desktop session really ends. The program itself leaves by exit().
bool MorvaApplication::event(QEvent* event) {
  if (event->type() != QEvent::Quit) return QApplication::event(event);
  emit sessionEnds();
  return true;
}
