#include "core/records/ExpanderNumbers.h"
#include "core/work/TextWords.h"
#include "core/work/defaults/DefaultRecords.h"
#include "windows/widgets/bound/AreaOrGroupEdit.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

constexpr const char* kSiteCodes[] = {"SITECODEA", "SITECODEB"};
constexpr const char* kOffsets[] = {"OFFSETA", "OFFSETB"};
constexpr int kSiteCodeDigits = 6;
constexpr int kOffsetLength = 6;
constexpr int kEventTextLength = 16;
constexpr const char* kOffsetOutOfRange = "Invalid Offset - Valid Range: -65536 to 65536";

// Card numbers wrap around at 65536, so each offset has a twin that fits the panel's 15 bits and a sign.
int folded(int offset) {
  constexpr int kHalf = 32768;
  if (std::abs(offset) < kHalf) return offset;
  const int rest = std::abs(offset) % kHalf;
  const int twin = rest > 0 ? rest - kHalf : 0;
  return offset > 0 ? twin : -twin;
}

FieldValue defaultOf(const QString& column) {
  return [column](const Shown& shown) { return defaultSystemOptions(shown.model).value(column); };
}

// How inputs are numbered was settled when the panel was converted, and nobody could tick the box again.
QVariant defaultFlags(const Shown& shown) {
  const Row stored =
      shown.database.find("SYSOPT", {shown.value("SYSTEMNO"), shown.value("DROVANTEERNO")}).value_or(Row());
  return defaultSystemOptions(shown.model).integer("FLAGS") | (stored.integer("FLAGS") & 1 << kV8Numbering);
}

QString invalid(const QString& field) {
  return "Invalid value in \"" + field + "\" field";
}

FieldSpec upTo(int maximum, const QString& column, const QString& label) {
  return number(column, label, range(label, 0, maximum)).refusal(invalid(label));
}

FieldSpec siteCode(const QString& column, const QString& label) {
  return text(column, label).digits();
}

FieldSpec offset(const QString& column, const QString& label) {
  return number(column, label, range("Offset", -65536, 65536))
      .hint("Allowed Range -32767 to 32767")
      .refusal(kOffsetOutOfRange);
}

ListItems worldTimeZones() {
  return {{0, "0 - None"},
          {4, "1 - Lord_Howe Lord Howe Island - UTC+10:30"},
          {22, "2 - Hobart Tasmania - UTC+10"},
          {14, "3 - Melbourne Victoria - UTC+10"},
          {13, "4 - Sydney New South Wales - UTC+10"},
          {15, "5 - Broken_Hill New South Wales - UTC+09:30"},
          {1, "6 - Brisbane Queensland - UTC+10"},
          {21, "7 - Adelaide South Australia- UTC+09:30"},
          {19, "8 - Darwin Northern Territory - UTC+09:30"},
          {11, "9 - Perth Western Australia - UTC+08"},
          {2, "10 - Eucla Western Australia - Eucla area UTC+08:45"},
          {24, "11 - New Zealand"}};
}

std::vector<BitBox> systemFlags() {
  return {{"Input Tamper Monitoring", 3},
          {"Auto DeIsolate when Area Accessed", 4},
          {"Display Input one at a time", 5},
          {"Name File ", 9},
          {"System Alarms Set Siren and Strobe", 0},
          {"System Alarms Latch", 1},
          {"Siren Testing", 11},
          {"Disable 0 Enter for Camera Reset", 12},
          {"Disable Insert of User Categories", 13},
          bit("Disable of LEDs that don't Report", 14).on(Models::V8),
          {"Disable Code from Displaying", 17},
          {"Disable Flashing Area LEDs", 18},
          {"Dual Custody Code Programming", 19},
          {"Display Alarms Instant on LCD", 20},
          {"Siren Only After Report Fail", 21},
          {"Financial Options", 22},
          {"Display User Flags", 2},
          {"Delay HoldUp Lockout", 23},
          {"Skip Access Check for Service Tech", 6},
          bit("Enable Expanded Test Reporting", 15).on(Models::Drovanteer10),
          bit("Expanded Test Success Reporting", 10).on(Models::Newest),
          bit("Enable Exit Fault Reporting", 16).on(Models::Drovanteer10),
          bit("Enable V8 Multibreak", 7).on(Models::Newest),
          bit("Enable V8 Numbering", kV8Numbering).locked()};
}

PageSpec firstPage() {
  return {
      "System Options Part &1",
      {{"",
        {upTo(9999, "FILMLOW", "Film Low").initially(defaultOf("FILMLOW")),
         upTo(9999, "FILMOUT", "Film Out").initially(defaultOf("FILMOUT")),
         number("RELAYCONTROLLER", "Relay Controllers", VFT_SYSOPT_RELAY_CTRLS),  // how many
         upTo(4, "NO_PREFIXDIGITS", "No. Prefix Digits").refusal(invalid("No.Prefix Digits")),
         upTo(65535, "USEROFFSET", "User Offset").on(Models::V8), number("ROTATESPEED", "Rotate Speed", VFT_ROTATE),
         upTo(15, "TIMEBEFOREROTATE", "Time Before Rotate"),
         reference("AREASEARCHTIMEZONE", "Area Search TZ", VFT_TIMEZONE_V10, TTimeZoneSrchlst).on(Models::Drovanteer10),
         reference("DECREMENTTESTDAYSDURINGTZ", "Decrement Test Days During TZ", VFT_TIMEZONE_V10, TTimeZoneSrchlst)
             .on(Models::Newest)},
        2},
       {"",
        {lookup("TESTMODE", "Test Mode", "TESTMODE"),
         lookup("EOL_RESISTOR", "EOL Resistor", "EOL_RESISTOR").on(Models::Drovanteer10).initially({}, 0),
         combo("TIMEZONE_VALUE", "Time Zone", worldTimeZones()).on(Models::Drovanteer10).initially({}, 0),
         // A word with a blank in it is shown in quotes.
         text("EVENTTEXTDESC", "Event Text", kEventTextLength)
             .when({isModel(kPanelsWithWords)}, {.length = kOwnWordLength + 2})
             .sentTo(Models::Newest),
         reference("EVENTTEXT", "Event Text as per", VFT_TEXTWORDS, TTxtWordsSrchlst)
             .unit("Text Word")
             .refusal(invalid("Event Text"))
             .on(kPanelsWithWords)
             .emptied()}},
       {"Total Area Disarm", {areas("TOTAREADISARM", "Areas").onlyOn(Models::V8)}},
       {"Total Disarm", {areaOrGroup("AREAGROUPTYPE", "AREAV10", "Area or Group").onlyOn(Models::Drovanteer10)}}}};
}

const EditorSpec kSystemOptions{
    .caption = "System Options",
    .help = 25,
    .recordType = RecordType::SystemOptions,
    .list = &TDrovaSrchlst,
    .report = "DoSystemOptions_Report",
    .describedInCaption = false,  // that column is the text of the next service call
    .fill = SetDefaultSysOptFilm,
    .words = WordsSpec{"EVENTTEXTDESC", {"EVENTTEXT"}},
    .pages = {firstPage(),
              {"System Options Part &2", {{"", {boxes("FLAGS", "", systemFlags(), 2).initially(defaultFlags)}}}},
              {"System Options Part &3",
               {{"",
                 {siteCode("SITECODEA", "Site Code A"), offset("OFFSETA", "Offset A"),
                  siteCode("SITECODEB", "Site Code B"), offset("OFFSETB", "Offset B"),
                  number("CARDLEARNRASNO", "Card Learn RAS No", {VFT_RAS, VFT_RAS_V10})
                      .on(Models::Drovanteer10)
                      .initially({}, 1)}}}}},
    .checks = {legalText("EVENTTEXTDESC")},
};

// What holds for a whole panel. Three small editors have further fields of the same row.
class TE_SystemOptionFrm : public TZeltForm {
 public:
  TE_SystemOptionFrm(Workspace& workspace, const EditorSpec& spec);

 protected:
  void loaded() override;
  void ValidateRecord(const Row& record) override;
  QString warningBeforeDelete() override;

 private:
  TVEdit* edit(const QString& column) const { return pages().control<TVEdit>(column); }
  void padSiteCode(const QString& column);
  void checkSiteCode(const QString& column);
};

void emptyAtZero(TVEdit* edit) {
  QObject::connect(edit, &QLineEdit::textEdited, edit, [edit](const QString& text) {
    if (text == "0") edit->clear();
  });
}

}  // namespace

extern const WindowSpec kSystemOptionsEditor = editor<TE_SystemOptionFrm>("TE_SystemOptionFrm", kSystemOptions);

TE_SystemOptionFrm::TE_SystemOptionFrm(Workspace& workspace, const EditorSpec& spec) : TZeltForm(workspace, spec) {
  emptyAtZero(edit("EVENTTEXT"));
  emptyAtZero(pages().control<AreaOrGroupEdit>("AREAV10")->numberEdit());
  for (const char* column : kSiteCodes)
    connect(edit(column), &TVEdit::left, this, [this, column] { padSiteCode(column); });
  for (const char* column : kOffsets) {
    TVEdit* typed = edit(column);
    typed->setMaxLength(kOffsetLength);
    connect(typed, &QLineEdit::textEdited, typed,
            [typed] { typed->setRefusal(typed->number() ? kOffsetOutOfRange : "Invalid Offset"); });
  }
}

// These panels have a word or no text. An upload brings only its number, and leaves the old text.
void TE_SystemOptionFrm::loaded() {
  if (kPanelsWithWords.testFlag(model()) && pages().number("EVENTTEXT") == 0)
    pages().showInstead({{"EVENTTEXTDESC", QVariant()}});
}

QString TE_SystemOptionFrm::warningBeforeDelete() {
  if (model() == PanelModel::Drovanteer10 && stored().integer("FLAGS") & 1 << kV8Numbering)
    throw Refusal{
        "These options can't be deleted: with them the Drovanteer would lose its V8 input numbering, and take its "
        "inputs for others."};
  return TZeltForm::warningBeforeDelete();
}

// A site code that came from the panel stops no save.
void TE_SystemOptionFrm::ValidateRecord(const Row&) {
  for (const char* column : kSiteCodes)
    if (pages().changes().has(column)) checkSiteCode(column);
  for (const char* column : kOffsets) pages().setValue(column, folded(pages().number(column)));
}

void TE_SystemOptionFrm::padSiteCode(const QString& column) {
  if (const QString code = pages().text(column); !code.isEmpty())
    pages().setValue(column, code.rightJustified(kSiteCodeDigits, '0'));
}

void TE_SystemOptionFrm::checkSiteCode(const QString& column) {
  padSiteCode(column);
  if (pages().text(column).size() > kSiteCodeDigits)
    throw Refusal{"Site code must be a six digit number (prefill with 0 if necessary).", column};
  if (!edit(column)->hasAcceptableInput()) throw Refusal{"Site code must be a six digit number.", column};
}
