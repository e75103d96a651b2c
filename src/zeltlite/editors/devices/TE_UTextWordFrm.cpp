#include "core/work/TextWords.h"
#include "database/TableFields.h"
#include "windows/editor/pages/RecordName.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Editors.h"
#include "zeltlite/editors/Followers.h"

using namespace fields;

namespace {

// They lose it from their names on the panel's keypads.
std::vector<Followers> recordsNamedBy(const Shown& word) {
  return {followersBy(word, "Inputs", "INPUTS", {"TEXTWORDSA1", "TEXTWORDSA2", "TEXTWORDSA3", "TEXTWORDSA4"}),
          followersBy(word, "Areas", "AREA", {"TEXTWORD"}), followersBy(word, "Alarm Groups", "ALRMGRP", {"TEXTWORD"}),
          followersBy(word, "User Categories", "USRCAT", {"TEXTWORD"})};
}

const EditorSpec kTextWords{
    .caption = "User Defined Text Words",
    .help = 58,
    .recordType = RecordType::TextWord,
    .list = &TUsrTxtWordsSrchlst,
    .report = "DoTextWords_Report",
    .numberLabel = "Text No",
    .number = {VFT_TEXTWORD_PROG, VFT_TEXTWORD_PROG_V10},
    .allUsed = "All text numbers are currently used!\nPlease delete one or more entries if required.",
    .models = kPanelsWithWords,
    .wrongModel = "Text Words programming is not required for Drovanteer10 panel which supports descriptions.",
    .notice = {5000, 0},
    .followers = recordsNamedBy,
    .pages = {{"", {{"", {text("DESCRIPTION", "Text Word")}}}}},
    .checks = {legalText("DESCRIPTION")},
};

// The panel's own words. Names that are made of one change with it, also where alarms show them.
class TE_UTextWordFrm : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  QVariantList newKey() const override {
    QVariantList key = TZeltForm::newKey();
    key.back() = freeTextWord(site(), key[1].toInt()).value_or(key.back().toInt());
    return key;
  }

  void WriteRecord(const Row& changes) override {
    TZeltForm::WriteRecord(changes);
    for (const WindowSpec& window : editorWindows())
      if (window.editor && window.editor->words)
        renameRecords(recordType(window.editor->recordType).table, *window.editor->words);
  }

 private:
  void renameRecords(const QString& named, const WordsSpec& name) {
    for (const Row& record : database().rows(named, {system(), panel()}))
      if (std::ranges::any_of(name.words, [&](const QString& word) { return record.integer(word) == recordNumber(); }))
        database().update(named, keyOf(Schema::instance().table(named), record),
                          {{name.text, nameOfWords(site(), panel(), name, record)}});
  }
};

}  // namespace

extern const WindowSpec kTextWordEditor = editor<TE_UTextWordFrm>("TE_UTextWordFrm", kTextWords);
