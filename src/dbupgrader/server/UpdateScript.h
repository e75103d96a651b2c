#pragma once

#include <QStringList>
#include <vector>

class TMyDatabase;
class UpdateContext;

// umScript.txt: what a server's database needs for a version beyond what ServerStructure does by itself.
//
//   [2.6]                      the blocks for databases older than 2.6
//   Process=False              begins a block, which is one statement; after "Process=True" it is passed over
//   SQL=INSERT INTO "NEW"
//   SELECT * FROM "OLD"        "SQL=" may be left out, unless the line has square brackets
struct ScriptBlock {
  double version = 0;
  QString statement;
  QString name;  // of its mark; it doesn't depend on the block's place in the file
};

// The blocks that are to run, in their order. Throws for a section whose version is no number.
std::vector<ScriptBlock> readScript(const QStringList& lines);

// Runs the blocks of newer versions that this database hasn't had yet, each in one transaction with its mark. The file
// is only read. A failure is an error line and ends the script, which goes on with that block the next time.
void RunScriptUpdate(UpdateContext& context, TMyDatabase& database);

// Whether it has done so in part, in an update that failed later.
bool hasBegunScript(const UpdateContext& context, TMyDatabase& database);
