#pragma once

#include <functional>

#include "machine/DatabaseAlias.h"

class QSqlDatabase;

// What becomes of the file that is replaced.
struct OldFile {
  QString keepAs;  // a free name on the same disk; empty: it goes
  // It is read as far as that goes and is not written: it stays in write-ahead mode and takes its log along. One that
  // is missing, or too damaged to be locked, is replaced all the same.
  bool mayBeDamaged = false;
};

// Makes the new database under the name that `fresh` has, where an empty file waits, or moves one there; and closes it.
// `old` is the one connection that can read the old database meanwhile. Open the old file in no other way: a program
// that closes a file loses its lock on it.
using BringDatabase = std::function<void(QSqlDatabase& old, const DatabaseAlias& fresh)>;

// The one way in which an embedded database gets another file. It fails as busy while any other connection is open, and
// keeps all others out to the end. The new file gets the old one's group and mode, and its owner where allowed, and
// takes the name in one step: killed at any moment, the database is wholly old or wholly new. Whatever is thrown leaves
// the old one in its place and nothing beside it. For a thread of its own.
void replaceDatabase(const DatabaseAlias& alias, const OldFile& oldFile, const BringDatabase& bring);

// What a program that was killed meanwhile has left. The database must be open: then no other is replacing it.
void removeUnfinished(const DatabaseAlias& open);

// The file or folder that this account would have to change, and may not. The engine opens such a database without a
// word, and fails at the first writing.
QString unwritablePart(const DatabaseAlias& alias);

// Fails as busy while any other connection is open, for work that changes the file in its place. It keeps nobody out.
void requireAlone(const DatabaseAlias& alias);

// Copies a sound database, without its unused room, into a file that is empty or not there. The copy has the database's
// group and mode. Others may write meanwhile.
void packInto(QSqlDatabase& database, const QString& file);

// Gives back the room of deleted rows. No old file is kept.
void packDatabase(const DatabaseAlias& alias);

// Makes a database where there is none, under another name until it is complete.
void placeDatabase(const DatabaseAlias& alias, const std::function<void(const DatabaseAlias& fresh)>& make);

// Holds the same lock while the data goes elsewhere, with `scratch` as a file to work in. When `move` gives true, the
// database's own files are removed; otherwise it stays as it was.
void retireDatabase(const DatabaseAlias& alias,
                    const std::function<bool(QSqlDatabase& old, const DatabaseAlias& scratch)>& move);
