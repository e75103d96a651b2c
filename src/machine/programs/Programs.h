#pragma once

#include <QStringList>
#include <optional>

class QProcess;

// The suite's other programs, which lie beside this one, and outside tools.

// Starts a program and lets it run on its own. Nothing when it has started, else why it hasn't.
std::optional<QString> startProgram(const QString& name, const QStringList& arguments);

// Before its start: it won't outlive this program, however that ends.
void endWithThisProgram(QProcess& process);

// The ids of those that startProgram() has started under this name and that still run. Those of others don't count.
QList<qint64> startedPrograms(const QString& name);
bool isStartedProgramRunning(const QString& name);
void endStartedPrograms(const QString& name);  // asks them, as the end of the desktop's session does

// Whether the suite has this program here.
bool hasProgram(const QString& name);

// Whether a program of this file name or path runs, in any letter case.
bool IsProcessRunning(const QString& program);

// The suite's version, for which all its programs are built together: major, minor, release and build.
QStringList ReadProgramVersion();  // with two digits each
QString FormatProgramVersion();    // "R10.06.00 Build 00"
