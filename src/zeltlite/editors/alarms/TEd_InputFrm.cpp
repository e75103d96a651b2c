/*
 * Edits inputs and keeps what they report to in step with their type. A type reports either to an
 * alarm group or to areas, and the spec enables the fields of one side only. When the type changes
 * in the form, fieldChanged fills in whatever the new side lacks; a bulk save reaches records that
 * aren't shown, so there fitToType does the like for each of them. A missing alarm group stops a
 * save, while a missing area only raises a doubt. The rest picks, creates and opens the input's
 * help text.
 */
#include <QDesktopServices>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QPointer>
#include <QUrl>
#include <map>

#include "machine/files/Folders.h"
#include "windows/dialogs/FileDialog.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Expanders.h"
#include "zeltlite/editors/Followers.h"

using namespace fields;

namespace {

// Inputs of these types report to an alarm group, all others to areas.
const std::vector<int> kAlarmGroupTypes{6, 9, 31, 34, 35};

// A record without a type counts as -1, which is not in the list, so it is taken to report to
// areas.
bool reportsToAlarmGroup(const Row& input) {
  return std::ranges::count(kAlarmGroupTypes, input.integer("TYPEDESC", -1)) > 0;
}

// In either column 0 means no area. AREAV10 may also hold a group's number, depending on
// AREAGROUPTYPE.
const char* areaColumn(PanelModel model) {
  return model == PanelModel::V8 ? "AREA" : "AREAV10";
}

constexpr int kNotUsed = 0;  // TYPEDESC
// Bits 1 and 14 of EVENTS, 2 + 16384 = 16386, which tick "Event Flag 2 Secure Alarm" and "Siren
// Event" below.
constexpr int kSecureAlarmWithSiren = 1 << 1 | 1 << 14;

// What a new input of this type reports to a receiving centre.
int contactOf(int type) {
  constexpr int kBurglary = 24;
  static const std::map<int, int> others{
      {8, 34},  {10, 34}, {11, 34},  // holdups
      {13, 32},                      // tamper
      {14, 5},                       // fire
      {15, 36},                      // equipment fault
  };
  // Type 13 gives 32. Type 2, with which a new input starts, isn't in the map and gives 24.
  const auto found = others.find(type);
  return found == others.end() ? kBurglary : found->second;
}

// The desktop does with a file what its kind says, and would run a program.
bool isPlainText(const QFileInfo& file) {
  // A link is judged twice, by itself and by the file it leads to, so a link called notes.txt that
  // leads to a program is refused.
  const QString target = file.isSymLink() ? file.canonicalFilePath() : file.filePath();
  return QMimeDatabase().mimeTypeForFile(file).name() == "text/plain" &&
         QMimeDatabase().mimeTypeForFile(target).name() == "text/plain";
}

QString doubtAboutArea(const Row& input, TDataModule1& site) {
  // The area column depends on the model of the input's own panel, so that is looked up from the
  // record first.
  const bool isInArea = input.integer(areaColumn(site.model(input.integer("DROVANTEERNO")))) != 0;
  if (isInArea || input.integer("TYPEDESC") == kNotUsed || reportsToAlarmGroup(input)) return {};
  return QString("Input %1 is in no area, so it may raise no alarm.").arg(input.integer("DEVICENO"));
}

// Of an input that a bulk save gives another type, or makes.
void fitToType(const Row& before, PanelModel model, Row& fields) {
  // This runs before the record is written and changes only the fields about to be saved. An empty
  // earlier row means that the input is being made; it gets the contact of its type unless the
  // copy brings one.
  const int type = fields.integer("TYPEDESC");
  if (before.isEmpty() && !fields.has("CONTACTID")) fields.set("CONTACTID", contactOf(type));
  // An input that keeps its type keeps its area as well, even if it has none.
  if (type == before.integer("TYPEDESC") || reportsToAlarmGroup(fields)) return;
  const char* area = areaColumn(model);
  // An area from the copy wins, then the stored one, and only without either does area 1 step in.
  // An input of type 6 without an area that becomes type 2 gets area 1 and loses its alarm group.
  if (!fields.has(area) && before.integer(area) == 0) fields.set(area, 1);
  fields.setNothing("ALARMGROUP");
}

std::vector<FieldSpec> textWords() {
  std::vector<FieldSpec> all;
  // Word and number alternate (A1, B1, A2, B2 and so on) because the page sets them in eight
  // columns under the headings "Word" and "No." in turn.
  for (int i = 1; i <= 4; ++i) {
    all.push_back(reference("TEXTWORDSA" + QString::number(i), "", VFT_TEXTWORDS, TTxtWordsSrchlst)
                      .on(kPanelsWithWords)
                      .emptied());
    all.push_back(number("TEXTWORDSB" + QString::number(i), "", VFT_TEXTNUMBERS).on(kPanelsWithWords).emptied());
  }
  return all;
}

std::vector<Followers> followersOfInput(const Shown& input) {
  // RULE5_NUMBER refers to an input only where RULE5_EVNTRLY is 1. A macro with number 12 and
  // another kind there has nothing to do with input 12.
  const auto isActivated = [number = input.number("DEVICENO")](const Row& macro) {
    return macro.integer("RULE5_EVNTRLY") == 1 && macro.integer("RULE5_NUMBER") == number;
  };
  return {followersBy(input, "Input Shunts", "INPTSHNT", {"INPUTNOTOSHUNT"}),
          followersIn(input, "Macro Logic", "MCRLOGIC", isActivated)};
}

// The area fields and the alarm group carry opposite conditions on the same list of types, so for
// a given type one side is enabled and the other is not. A type added to that list moves both at
// once.
const EditorSpec kInputs{
    .caption = "Input",
    .help = 19,
    .recordType = RecordType::Input,
    .list = &TInputSrchlst,
    .report = "DoInputs_Report",
    .numberLabel = "Input No",
    .number = {VFT_INPUT, VFT_INPUT_V10},
    .numberMissing = "Input Number must be entered",
    .allUsed = "All inputs are currently used!\nPlease delete one or more entries if required.",
    .bulkSave = "Bulk Input Save",
    .followers = followersOfInput,
    .words = WordsSpec{"DESCRIPTION",
                       {"TEXTWORDSA1", "TEXTWORDSA2", "TEXTWORDSA3", "TEXTWORDSA4"},
                       {"TEXTWORDSB1", "TEXTWORDSB2", "TEXTWORDSB3", "TEXTWORDSB4"}},
    .pages = {{"Input &Details",
               {{"", {text("DESCRIPTION", "Input Name"), note(noteAboutExpanderOfInput)}},
                {"Text Words", textWords(), 8, {"Word", "No.", "Word", "No.", "Word", "No.", "Word", "No."}},
                {"",
                 {lookup("TYPEDESC", "Input Type", "INTYPDES").initially(2),
                  lookup("CONTACTID", "Contact ID", "CONTACT").initially([](const Shown& input) {
                    // This gives the contact for the type a new input starts with; fieldChanged
                    // does the same for a type chosen later.
                    return contactOf(input.number("TYPEDESC"));
                  }),
                  lookup("TESTTYPE", "Test Type", "TESTTYP").initially(0),
                  number("TESTEDWITHINDAYS", "Test Input Within No. of Days", VFT_TIMESEC).on(Models::Drovanteer10)}},
                {"Areas Assigned",
                 {areas("AREA", "Areas")
                      .onlyOn(Models::V8)
                      .enabledWhen({isNot("TYPEDESC", kAlarmGroupTypes)})
                      .initially(1, {}),
                  areaOrGroup("AREAGROUPTYPE", "AREAV10", "Area or Group")
                      .onlyOn(Models::Drovanteer10)
                      .enabledWhen({isNot("TYPEDESC", kAlarmGroupTypes)})
                      .initially(QVariantList{0, 1}),
                  reference("ALARMGROUP", "Alarm Group", VFT_ALARMGROUP, TAlarmGrpSrchlst)
                      .unit("(1: No Access)")
                      .enabledWhen({is("TYPEDESC", kAlarmGroupTypes)})
                      .emptied()}},
                {"",
                 {text("HELPFNAME", "Help FileName", 255).button("Edit").neverSent(),
                  colour("TEXTCOLOR", "Event Color").neverSent(),
                  check("PRINTINPUTWHENUNSEALED", "Print Input When Unsealed")}}}},
              {"&Events",
               {{"",
                 {eventFlag("PROGEVENT", "Prog. Event"),
                  eventFlag("SECONDPROGEVENT", "Second Event").on(Models::Newest),
                  boxes("SECONDEVENTFLAGS", "",
                        {{"Second Event Flag for Unseal", 4},
                         {"Second Event Flag for Isolate", 5},
                         {"Second Event Flag for Alarm", 6}},
                        1)
                      .on(Models::Newest)}},
                {"",
                 {boxes("EVENTS", "",
                        {{"Siren Event", 14},
                         {"Console Warning", 13},
                         {"Make All Events 24 Hours", 15},
                         {"Event Flag 2 Secure Alarm", 1},
                         {"Event Flag 3 Secure Alarm", 2},
                         {"Event Flag 4 Secure Alarm", 3},
                         {"Event Flag 5 Secure Alarm", 4},
                         {"Event Flag 6 Access Alarm", 5},
                         {"Event Flag 7 Access Alarm", 6},
                         {"Event Flag 8 24 Hr Alarm", 7},
                         {"Event Flag 9 Secure Alarm", 8},
                         {"Event Flag 10 Secure Alarm", 9},
                         {"Event Flag 11 Secure Alarm", 10},
                         {"Event Flag 13 Access Alarm", 12},
                         {"Select Event Active on Unsealed", 11},
                         {"Camera Event", 0}},
                        2)
                      .initially(kSecureAlarmWithSiren)}}}}},
    .checks = {{"ALARMGROUP",
                [](const Row& record, TDataModule1&) -> QString {
                  const bool hasGroup = record.integer("ALARMGROUP") != 0;  // panels send 0 for none
                  // Types that report to areas may leave the group blank, as its field is disabled
                  // for them.
                  return reportsToAlarmGroup(record) && !hasGroup ? "Alarm Group cannot be blank" : "";
                }},
               legalText("DESCRIPTION")},
    .doubts = {doubtAboutArea},
};

// Inputs: what they report to depends on their type and on the panel's model.
class TEd_InputFrm : public TZeltForm {
 public:
  // The spec must have its words set, since the constructor and bulkCopy use them without asking.
  TEd_InputFrm(Workspace& workspace, const EditorSpec& spec);

 protected:
  void fieldChanged(const QString& column) override;
  void buttonPressed(const QString& column) override;
  BulkCopy bulkCopy(bool onlyModified) override;

 private:
  void reportToArea();
  void chooseHelpFile();
};

}  // namespace

extern const WindowSpec kInputEditor = editor<TEd_InputFrm>("TEd_InputFrm", kInputs);

TEd_InputFrm::TEd_InputFrm(Workspace& workspace, const EditorSpec& spec) : TZeltForm(workspace, spec) {
  pages().control<TVEdit>("HELPFNAME")->setPick([this] { attempt([&] { chooseHelpFile(); }); });
  // In these columns 0 stands for no word or number, so the controls treat it as empty.
  for (const QString& column : spec.words->words + spec.words->numbers)
    pages().control<TVEdit>(column)->setEmptiedByZero();
}

// An input that begins to report to an alarm group takes the one it had, else the first.
void TEd_InputFrm::fieldChanged(const QString& column) {
  if (column != "TYPEDESC") return;
  // A contact that the operator has already changed is left alone, and so is that of a stored
  // input.
  if (isNew() && !pages().field("CONTACTID").isChanged())
    pages().showInstead({{"CONTACTID", contactOf(pages().number(column))}});
  // The states must follow the new type first, because the next test reads from the control
  // whether the type reports to a group.
  refreshStates();
  auto* group = pages().control<TVEdit>("ALARMGROUP");
  if (!group->isEnabled()) return reportToArea();
  const int before = isNew() ? 0 : stored().integer("ALARMGROUP");  // panels send 0 for none
  // A stored group 4 comes back as 4. A new input, or one stored with 0, gets max(0, 1) = 1. A
  // group already shown stays.
  if (group->text().isEmpty()) group->setValue(std::max(before, 1));
}

// In no area it may raise no alarm.
void TEd_InputFrm::reportToArea() {
  if (pages().values().integer(areaColumn(model())) != 0) return;
  // On the newer panels both columns are needed: with a leftover AREAGROUPTYPE of 1, the 1 in
  // AREAV10 would mean area group 1.
  pages().showInstead(model() == PanelModel::V8 ? Row{{"AREA", 1}} : Row{{"AREAGROUPTYPE", 0}, {"AREAV10", 1}});
}

// Each event is a setting of its own: one that the operator left alone stays as the other inputs have it. And a name is
// no standard value: in an alarm nobody would know which detector it is.
BulkCopy TEd_InputFrm::bulkCopy(bool onlyModified) {
  BulkCopy copy = TZeltForm::bulkCopy(onlyModified);
  const WordsSpec& name = *spec().words;
  // The names are taken out even when the operator asks for all fields to be copied; only those
  // changed in this form go along.
  const Row changed = pages().changes();
  for (const QString& column : name.words + name.numbers + QStringList{name.text})
    if (!changed.has(column)) copy.fields.remove(column);
  if (copy.fields.has("TYPEDESC") && !reportsToAlarmGroup(copy.fields))
    copy.remark = "Inputs that would be in no area get area 1.";
  std::map<QString, int> events;  // the bits that are copied, by column
  for (const char* column : {"EVENTS", "SECONDEVENTFLAGS"})
    events[column] = onlyModified ? copy.fields.integer(column) ^ pages().shown().integer(column) : ~0;
  // XOR leaves the bits in which the form now differs from what was shown: 16386 changed to 16387
  // gives mask 1. When everything is copied, ~0 takes all bits.
  copy.write = [this, events](const QVariantList& key, Row fields) {
    // The mask applies to each input's own stored value, so that is read here at the time of
    // writing. With mask 1, an input that has 8 gets (16387 & 1) | (8 & ~1) = 9. An input that
    // doesn't exist yet has nothing to keep and takes the copied value whole.
    const Row before = database().find(table(), key).value_or(Row());
    for (const auto& [column, copied] : events)
      if (fields.has(column) && !before.isEmpty())
        fields.set(column, (fields.integer(column) & copied) | (before.integer(column) & ~copied));
    // key[1] is the number of the panel the input belongs to, whose model may differ from that of
    // the panel in the form.
    if (fields.has("TYPEDESC")) fitToType(before, site().model(key[1].toInt()), fields);
    writeOther(key, fields);
  };
  return copy;
}

// Operators write down here what to do when this input alarms.
void TEd_InputFrm::chooseHelpFile() {
  const QFileInfo current(pages().text("HELPFNAME"));
  // A name without a full path belongs to the input help folder, so the dialog opens there.
  const QString start = current.isAbsolute() ? current.path() : dataFolder(DataFolder::InputHelp);
  // The form may be closed while the file dialog is open; the pointer is then null and the choice
  // is dropped.
  const QPointer<TEd_InputFrm> self(this);
  const QString file = chosenFile(window(), "Open", start, "Text File (*.txt)");
  if (self && !file.isEmpty()) pages().setValue("HELPFNAME", file);
}

void TEd_InputFrm::buttonPressed(const QString&) {
  const QString path = inputHelpFile(pages().text("HELPFNAME"));
  if (path.isEmpty())
    return inform(
        "To create and edit an input help file,\r\ntype a filename in the \"Help Filename\" field first.\r\n"
        "Alternatively, select an already existing file\r\nusing the file select button.");
  // The kind is checked before anything is created, so a refused name leaves no empty file behind.
  if (!isPlainText(QFileInfo(path)))
    throw Refusal{"Only a plain text file (*.txt) can be edited.\n" + path, "HELPFNAME"};
  QFile file(path);
  // A new file is made empty, so that the desktop has something to open. The test for existence
  // must come first, as opening with WriteOnly would wipe the text of an existing file.
  if (!file.exists() && !file.open(QIODevice::WriteOnly)) throw Refusal{path + "\n" + file.errorString(), "HELPFNAME"};
  // The file is released before another program opens it; closing one that was never opened does
  // nothing.
  file.close();
  if (!QDesktopServices::openUrl(QUrl::fromLocalFile(path)))
    throw Refusal{"No program is set up to edit text files.\n" + path, "HELPFNAME"};
}
