#pragma once

#include <QIODevice>
#include <vector>

// The end of a zip archive, which tells where its entries are. Cutting an archive into volumes, and joining them, is a
// matter of writing it anew.
struct ZipDirectory {
  struct Place {
    int volume = 0;  // from 0
    qint64 offset = 0;
  };

  struct Entry {
    QByteArray before, attributes, name, extra, comment;  // pass as they are
    qint64 packedSize = 0, size = 0;
    Place place;  // of its local header

    QByteArray record() const;
  };

  std::vector<Entry> entries;

  // The records that close an archive whose directory begins at `start`, has `size` bytes and is followed by them at
  // `end`. So many of the entries are listed in that last volume.
  QByteArray closing(Place start, qint64 size, Place end, qint64 entriesThere) const;
  static constexpr int kLongestClosing = 56 + 20 + 22;

  // What the closing records of a last volume tell. These two throw Unreadable.
  struct Summary {
    int volumes = 1;
    Place start;
    qint64 size = 0, entries = 0;
  };
  static Summary summary(QIODevice& lastVolume);
  static ZipDirectory read(QByteArrayView records, qint64 entries);

  struct Unreadable {};
};
