#pragma once

#include <QFileDevice>
#include <functional>

class PageFile;

enum class PageFormat { Pdf, Text, Rtf, Wmf };

struct SaveRequest {
  QString path;
  PageFormat format = PageFormat::Pdf;
  QString title = {};
  int firstPage = 1, lastPage = 0;  // 0: to the end
  QFileDevice::Permissions permissions = QFileDevice::ReadOwner | QFileDevice::WriteOwner;
};

// A metafile holds one page: of several, each gets its number behind the name.
QStringList filesOf(const SaveRequest& request, int pages);

// Writes all files or none, and leaves old ones as they were when it fails; then it throws. `step` is called before
// every page, and may throw to stop.
void savePages(const PageFile& pages, const SaveRequest& request,
               const std::function<void(int done, int total)>& step = {});
