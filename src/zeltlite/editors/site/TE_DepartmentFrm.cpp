/*
 * Edits departments and the card files that belong to them, and carries a renaming over to the
 * users. aroundStoring stands around the normal save and moves the users before the record is
 * written. A chosen card file goes through storedNameOf, which shortens it where it can, and then
 * faultOfCardFile, which is also run as a check on saving. Refusals, declined questions and a
 * vanished window leave by an exception, so the steps after them don't run.
 */
#include <QFileInfo>
#include <QPointer>

#include "machine/files/Folders.h"
#include "windows/dialogs/FileDialog.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/site/TSysOp.h"

using namespace fields;

namespace {

constexpr const char* kCardFile = "CARDFRONT";
// Limits only what the edit takes in; what may be stored is decided by the column's width in
// faultOfCardFile.
constexpr int kLongestLayoutPath = 4096;

QString faultOfCardFile(const QString& name) {
  const int room = Schema::instance().table("DEPARTMENT").field(kCardFile)->width;
  if (name.size() <= room) return {};
  // One call of arg with all three texts fills them in together, so a "%3" in a file's name isn't
  // taken for a place to fill.
  return QString(
             "The card file's name is longer than %1 characters:\n%2\nPut the file into the card folder, %3, "
             "where its name alone is enough.")
      .arg(QString::number(room), name, dataFolder(DataFolder::CardFormat));
}

// A file in the card folder goes by its name alone, so that it is found when the site has moved.
QString storedNameOf(const QFileInfo& file) {
  // Canonical paths have links and ".." resolved, so the card folder is recognised by whatever way
  // the file was reached.
  const bool isInCardFolder = file.dir().canonicalPath() == QDir(dataFolder(DataFolder::CardFormat)).canonicalPath();
  return isInCardFolder ? file.fileName() : file.absoluteFilePath();
}

const EditorSpec kDepartments{
    .caption = "Departments",
    .help = 47,
    .recordType = RecordType::Department,
    .table = "DEPARTMENT",
    .transfers = false,
    .list = &TDepartmentSrchlst,
    .numberLabel = "Department No",
    .number = range("Department No.", 1, 255),
    .numberMissing = "Department No. must be entered",
    .allUsed = "All departments are currently used!\nPlease delete one or more entries if required.",
    .without = {EditorCommand::Print},
    .logsChanges = false,
    .pages = {{"",
               {{"",
                 {text("DESCRIPTION", "Description"), text(kCardFile, "Card File :").button("Set"),
                  memo("COMMENTS", "Comments", 200)}}}}},
    .checks = {legalText("DESCRIPTION"),
               {kCardFile, [](const Row& record, TDataModule1&) { return faultOfCardFile(record.text(kCardFile)); }}},
};

// Departments, and the layout that their users' cards are printed with.
class TE_DepartmentFrm : public TZeltForm {
 public:
  TE_DepartmentFrm(Workspace& workspace, const EditorSpec& spec);

 protected:
  void buttonPressed(const QString& column) override;
  void aroundStoring(const std::function<void()>& store) override;

 private:
  bool hasNamesake(const QString& name) const;
};

}  // namespace

extern const WindowSpec kDepartmentEditor = editor<TE_DepartmentFrm>("TE_DepartmentFrm", kDepartments);

// A pasted path that is too long must be refused, not cut.
TE_DepartmentFrm::TE_DepartmentFrm(Workspace& workspace, const EditorSpec& spec) : TZeltForm(workspace, spec) {
  pages().control<TVEdit>(kCardFile)->setMaxLength(kLongestLayoutPath);
}

// Users have the name of their department, so a renaming gives them the new one, unless another department still has
// the old one. They go first: when the renaming breaks off, the department shows its old name, and saving again
// finishes it.
void TE_DepartmentFrm::aroundStoring(const std::function<void()>& store) {
  // The old name is read from the database, since that is the one that the users have. A new
  // department, or one that is gone, gives an empty name and is simply stored.
  const QString before = isNew() ? QString() : database().find(table(), key()).value_or(Row()).text("DESCRIPTION");
  const QString after = pages().text("DESCRIPTION");
  if (before.isEmpty() || after.isEmpty() || before == after || hasNamesake(before)) return store();
  const QString merging = "Another department is called %1 already. The users of %2 join its own for good.\nContinue?";
  // Users are told apart by the name alone, so once two departments' users share it, renaming back
  // would move them all. Hence No is the default.
  if (hasNamesake(after) && !confirm(merging.arg(after, before), Buttons::NoByDefault)) throw Stopped();
  // Prepared before anything moves, as it serves both failures below: users that weren't all
  // moved, and a record that couldn't be stored after them.
  const Refusal unfinished{QString("The department is still called %1, but some of its users may be in %2 already.\n"
                                   "Save it again to finish the renaming.")
                               .arg(before, after),
                           "DESCRIPTION"};
  // The form may be destroyed while the users are moved. The pointer is then null, and no member
  // may be touched any more.
  const QPointer<TE_DepartmentFrm> self(this);
  const bool areAllMoved = TSysOp::MoveUsers(site(), before, after, this);
  if (!self) throw Stopped();
  if (!areAllMoved) throw unfinished;
  try {
    store();
  } catch (const DatabaseError& error) {
    using enum DatabaseError::Kind;
    // These two kinds pass on unchanged. Any other error becomes a refusal at the description,
    // which adds that the users have moved already.
    if (error.kind() == Damaged || error.kind() == Unconfirmed) throw;
    throw Refusal{error.message() + "\n\n" + unfinished.text, unfinished.column};
  }
}

bool TE_DepartmentFrm::hasNamesake(const QString& name) const {
  return std::ranges::any_of(database().rows(table(), {system()}), [&](const Row& department) {
    // The record itself is left out, or each department would be its own namesake. Names compare
    // exactly: "Sales" and "sales" are two.
    return department.integer("DEVICENO") != recordNumber() && department.text("DESCRIPTION") == name;
  });
}

void TE_DepartmentFrm::buttonPressed(const QString&) {
  const QPointer<TE_DepartmentFrm> self(this);
  const QString file = chosenFile(window(), "Card Format Selector", dataFolder(DataFolder::CardFormat),
                                  "Card Formats (*.QR *.qr);;All Files (*)");
  // The form may have gone while the file was being chosen, so self comes first.
  if (!self || file.isEmpty()) throw Stopped();
  const QString name = storedNameOf(QFileInfo(file));
  // Tested before the field is set, so a name that is refused leaves the old one in place.
  if (const QString fault = faultOfCardFile(name); !fault.isEmpty()) throw Refusal{fault, kCardFile};
  pages().setValue(kCardFile, name);
}
