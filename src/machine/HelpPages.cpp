#include "machine/HelpPages.h"

#include <QDir>
#include <QRegularExpression>

// Resources of a static library come along only when asked for, outside of any namespace.
static void takeResources() {
  Q_INIT_RESOURCE(help);
}

namespace {

QMap<int, HelpPage> read() {
  takeResources();
  static const QRegularExpression heading("^# (\\d+) (.*)$");
  QMap<int, HelpPage> pages;
  const QDir folder(":/help");
  for (const QString& name : folder.entryList()) {
    QFile file(folder.filePath(name));
    file.open(QFile::ReadOnly);
    HelpPage* page = nullptr;
    for (const QString& line : QString::fromUtf8(file.readAll()).split('\n')) {
      const auto begins = heading.match(line);
      if (begins.hasMatch())
        page = &(pages[begins.captured(1).toInt()] = {begins.captured(2), {}});
      else if (page)
        page->text += line + '\n';
    }
  }
  return pages;
}

}  // namespace

const QMap<int, HelpPage>& helpPages() {
  static const QMap<int, HelpPage> pages = read();
  return pages;
}
