/*
 * Describes the editor for user categories: a name, which some panels take from a text word, and
 * six sets of areas for timing and for arming or resetting. The sets appear on a V8 only, so other
 * panels show just the name fields.
 */
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

// The six sets differ only in column and label, so the span of 1 to 16 and the limit to V8 are
// kept here for all of them.
static FieldSpec areaSet(const QString& column, const QString& label) {
  return areas(column, label, 1, 16).onlyOn(Models::V8);
}

const EditorSpec TE_UserCatFrm{
    .caption = "User Category",
    .help = 57,
    .recordType = RecordType::UserCategory,
    .list = &TUserCatSrchlst,
    .report = "DoUserCategory_Report",
    .numberLabel = "Category No",
    .number = VFT_USERCAT,
    .allUsed = "All categories are currently used!\nPlease delete one or more entries if required.",
    .uploadsFirst = {RecordType::TextWord},
    .words = WordsSpec{"DESCRIPTION", {"TEXTWORD"}},
    .pages = {{"",
               {{"",
                 {text("DESCRIPTION", "Name"), reference("TEXTWORD", "Name as per", VFT_TEXTWORDS, TTxtWordsSrchlst)
                                                   .unit("Text Word")
                                                   .on(kPanelsWithWords)
                                                   .emptied()}},
                {"",
                 {areaSet("AREATOTIME", "Areas To Time"), areaSet("AREATOARMRST", "Areas To Arm / Reset"),
                  areaSet("ALT1TIME", "Alt.1 Time"), areaSet("ALT1ARMRST", "Alt.1 Arm/Reset"),
                  areaSet("ALT2TIME", "Alt.2 Time"), areaSet("ALT2ARMRST", "Alt.2 Arm/Reset")}}}}},
    .checks = {legalText("DESCRIPTION")},
};

extern const WindowSpec kUserCategoryEditor = editor("TE_UserCatFrm", TE_UserCatFrm);
