#include "reports/output/SavePages.h"

#include <QScopeGuard>
#include <stdexcept>

#include "machine/files/WholeFile.h"
#include "reports/output/Writers.h"
#include "reports/pages/PageFile.h"

namespace {

[[noreturn]] void fail(const QString& text) {
  throw std::runtime_error(text.toStdString());
}

void writeFile(const QString& path, QFile::Permissions permissions, const std::function<void(QIODevice&)>& write) {
  WholeFile file(path);
  if (file.open(QIODevice::WriteOnly)) {
    file.setPermissions(permissions);
    write(file);
    if (file.commit()) return;
  }
  fail(QString("%1 can't be written: %2").arg(path, file.errorString()));
}

void writeMetafiles(const SaveRequest& request, int first, int last, const NextPage& next) {
  const QString& path = request.path;
  const QFileInfo named(path);
  QStringList written;
  auto takeBack = qScopeGuard([&] {
    for (const QString& file : written) QFile::remove(file);
  });
  for (int number = first; const std::optional<Page> page = next(); ++number) {
    const QString digits = QString::number(number).rightJustified(QString::number(last).size(), '0');
    const QString file = first == last ? path : named.dir().filePath(named.completeBaseName() + '-' + digits + ".wmf");
    writeFile(file, request.permissions, [&](QIODevice& device) { writeWmf(device, *page); });
    written += file;
  }
  takeBack.dismiss();
}

}  // namespace

void savePages(const PageFile& pages, const SaveRequest& request, const std::function<void(int, int)>& step) {
  const int first = std::max(request.firstPage, 1);
  const int last = request.lastPage > 0 ? std::min(request.lastPage, pages.count()) : pages.count();
  if (first > last) fail(QString("There is no page %1.").arg(first));
  int number = first;
  const NextPage next = [&]() -> std::optional<Page> {
    if (step) step(number - first, last - first + 1);
    if (number > last) return {};
    return pages.page(number++ - 1);
  };
  if (request.format == PageFormat::Wmf) return writeMetafiles(request, first, last, next);
  writeFile(request.path, request.permissions, [&](QIODevice& device) {
    if (request.format == PageFormat::Pdf) writePdf(device, next, request.title);
    if (request.format == PageFormat::Text) writeText(device, next);
    if (request.format == PageFormat::Rtf) writeRtf(device, next);
  });
}
