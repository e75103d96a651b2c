#include <QFileDialog>
#include <QFileInfo>
#include <QPointer>

#include "machine/files/Folders.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

constexpr const char* kCardFile = "CARDFRONT";
constexpr int kLongestPath = 4096;

QString faultOfCardFile(const QString& name) {
  const int room = Schema::instance().table("DEPARTMENT").field(kCardFile)->width;
  if (name.size() <= room) return {};
  return QString(
             "The card file's name is longer than %1 characters:\n%2\nPut the file into the card folder, %3, "
             "where its name alone is enough.")
      .arg(QString::number(room), name, dataFolder(DataFolder::CardFormat));
}

// A file in the card folder goes by its name alone, so that it is found when the site has moved.
QString storedNameOf(const QFileInfo& file) {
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
  void WriteRecord(const Row& changes) override;

 private:
  QString storedName() const { return database().find(table(), key()).value_or(Row()).text("DESCRIPTION"); }
};

}  // namespace

extern const WindowSpec kDepartmentEditor = editor<TE_DepartmentFrm>("TE_DepartmentFrm", kDepartments);

// A pasted path that is too long must be refused, not cut.
TE_DepartmentFrm::TE_DepartmentFrm(Workspace& workspace, const EditorSpec& spec) : TZeltForm(workspace, spec) {
  pages().control<TVEdit>(kCardFile)->setMaxLength(kLongestPath);
}

// Users know their department by its name, so they follow it: else they would lose their card layout, and be missing
// from its muster list. Where another department has the old name too, they stay with that.
void TE_DepartmentFrm::WriteRecord(const Row& changes) {
  const QString before = storedName();
  TZeltForm::WriteRecord(changes);
  const QString after = storedName();
  if (before.isEmpty() || after.isEmpty() || before == after) return;
  const auto hasOldName = [&](const Row& department) { return department.text("DESCRIPTION") == before; };
  if (std::ranges::any_of(database().rows(table(), {system()}), hasOldName)) return;
  database().execute("USERS", R"(UPDATE "USERS" SET "DEPARTMENT" = ? WHERE "SYSTEMNO" = ? AND "DEPARTMENT" = ?)",
                     {after, system(), before});
}

void TE_DepartmentFrm::buttonPressed(const QString&) {
  const QPointer<TE_DepartmentFrm> self(this);
  const QString file = QFileDialog::getOpenFileName(
      window(), "Card Format Selector", dataFolder(DataFolder::CardFormat), "Card Formats (*.QR *.qr);;All Files (*)");
  if (!self || file.isEmpty()) throw Stopped();
  const QString name = storedNameOf(QFileInfo(file));
  if (const QString fault = faultOfCardFile(name); !fault.isEmpty()) throw Refusal{fault, kCardFile};
  pages().setValue(kCardFile, name);
}
