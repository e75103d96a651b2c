#pragma once

#include <malloc.h>
#include <unistd.h>

#include <QFile>

// What this program has in use, and what it occupies.
inline double heapMegabytes() {
  const auto heap = mallinfo2();
  return double(heap.uordblks + heap.hblkhd) / 1e6;
}

inline double residentMegabytes() {
  QFile pages("/proc/self/statm");
  if (!pages.open(QFile::ReadOnly)) return 0;
  return pages.readAll().split(' ').value(1).toDouble() * double(sysconf(_SC_PAGESIZE)) / 1e6;
}
