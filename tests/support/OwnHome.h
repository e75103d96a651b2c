#pragma once

#include <QTemporaryDir>

// Settings and data of a test program go to a folder of its own, never to those of the person who runs it.
struct OwnHome {
  OwnHome() {
    qunsetenv("MORVA_SETTINGS");
    qputenv("XDG_CONFIG_HOME", folder.filePath("settings").toUtf8());
    qputenv("XDG_DATA_HOME", folder.filePath("data").toUtf8());
    qputenv("XDG_CACHE_HOME", folder.filePath("cache").toUtf8());
    // As MorvaApplication sees to it for the programs: a fresh machine has no locale.
    qunsetenv("LC_ALL");
    qputenv("LC_CTYPE", "C.UTF-8");
  }
  QTemporaryDir folder;
};
