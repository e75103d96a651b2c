/*
 * Saves a range of pages in one of four formats. savePages settles the range and wraps it in a
 * `next` function, from which the writers pull one page at a time until it gives nothing. PDF,
 * text and RTF go into one file through writeFile; metafiles are first written into a temporary
 * folder, one per page, and then renamed. Every failure leaves as an exception.
 */
#include "reports/output/SavePages.h"

#include <QTemporaryDir>
#include <cerrno>
#include <cstdio>
#include <stdexcept>

#include "machine/files/WholeFile.h"
#include "reports/output/Writers.h"
#include "reports/pages/PageFile.h"

namespace {

[[noreturn]] void fail(const QString& text) {
  throw std::runtime_error(text.toStdString());
}

[[noreturn]] void failToWrite(const QString& path, const QString& why) {
  fail(QString("%1 can't be written: %2").arg(path, why));
}

// `path` may lie in the temporary folder, so the error names request.path, which the user knows.
// If `write` throws, commit() isn't reached.
void writeFile(const QString& path, const SaveRequest& request, const std::function<void(QIODevice&)>& write) {
  WholeFile file(path);
  if (file.open(QIODevice::WriteOnly)) {
    file.setPermissions(request.permissions);
    write(file);
    if (file.commit()) return;
  }
  failToWrite(request.path, file.errorString());
}

// Of 10 pages, 0 to 0 becomes 1 to 10, and 3 to 99 becomes 3 to 10. A first page of 12 gives 12 to
// 10, an empty range that savePages refuses.
std::pair<int, int> rangeOf(const SaveRequest& request, int pages) {
  return {std::max(request.firstPage, 1), request.lastPage > 0 ? std::min(request.lastPage, pages) : pages};
}

// They take their names when all are written.
void writeMetafiles(const SaveRequest& request, const QStringList& files, const NextPage& next) {
  // Beside the target, so that the renaming stays within one file system, where rename() replaces
  // an old file in one step. The folder is removed when this function is left.
  const QTemporaryDir folder(QFileInfo(request.path).dir().filePath(".XXXXXX"));
  if (!folder.isValid()) failToWrite(request.path, folder.errorString());
  const auto written = [&](const QString& file) { return folder.filePath(QFileInfo(file).fileName()); };
  for (const QString& file : files)
    writeFile(written(file), request, [&](QIODevice& device) { writeWmf(device, next().value()); });
  for (const QString& file : files)
    if (std::rename(qPrintable(written(file)), qPrintable(file)) != 0) failToWrite(file, qt_error_string(errno));
}

}  // namespace

QStringList filesOf(const SaveRequest& request, int pages) {
  const auto [first, last] = rangeOf(request, pages);
  if (request.format != PageFormat::Wmf || first >= last) return {request.path};
  const QFileInfo named(request.path);
  QStringList files;
  for (int number = first; number <= last; ++number) {
    // Padded to the length of the last number, so that names sort by page: 9 to 11 of `report.wmf`
    // become report-09.wmf, report-10.wmf and report-11.wmf.
    const QString digits = QString::number(number).rightJustified(QString::number(last).size(), '0');
    files += named.dir().filePath(named.completeBaseName() + '-' + digits + ".wmf");
  }
  return files;
}

void savePages(const PageFile& pages, const SaveRequest& request, const std::function<void(int, int)>& step) {
  const auto [first, last] = rangeOf(request, pages.count());
  if (first > last) fail(QString("There is no page %1.").arg(first));
  int number = first;
  // A writer that asks until nothing comes causes one more step at the end: pages 3 to 5 report 0,
  // 1, 2 and 3 of 3. PageFile counts from 0, hence the -1.
  const NextPage next = [&]() -> std::optional<Page> {
    if (step) step(number - first, last - first + 1);
    if (number > last) return {};
    return pages.page(number++ - 1);
  };
  if (request.format == PageFormat::Wmf) return writeMetafiles(request, filesOf(request, pages.count()), next);
  writeFile(request.path, request, [&](QIODevice& device) {
    if (request.format == PageFormat::Pdf) writePdf(device, next, request.title);
    if (request.format == PageFormat::Text) writeText(device, next);
    if (request.format == PageFormat::Rtf) writeRtf(device, next);
  });
}
