/*
 * Builds the editor for controller macros, in which a kind and a number are chosen for each rule
 * while the record keeps the value made from them. kMacros lays out the fields, and
 * TE_CtlMcrlogicFrm ties the parts of a rule together. loaded() splits the stored value into kind
 * and number, showValue() joins them again after a change, ValidateRecord() refuses a rule without
 * a value, and complete() passes the changes through mapRule(). The kinds are read from the
 * database through kindsOf() whenever they are needed, so these steps share no cached copy.
 */
#include "core/records/TMacroData.h"
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

// The activation counts as the last rule, so a loop from 1 to kRules takes it in together with the
// conditions before it.
constexpr int kRules = MacroKinds::kActivate;

// The table is chosen by the rule, so a place has a meaning only together with the rule it was
// read for.
MacroKinds kindsOf(TMyDatabase& database, int rule, int controller) {
  return {database.rows(MacroKinds::tableOf(rule)), controller};
}

// Place 0, a negative place and one past the end all give no kind, so callers need no range check
// of their own.
std::optional<TMacroData> kindAt(const MacroKinds& kinds, int place) {
  return place > 0 && size_t(place) < kinds.all().size() ? std::optional(kinds.all()[size_t(place)]) : std::nullopt;
}

Look offeredKinds(int rule, const Shown& shown) {
  Look look;
  const MacroKinds kinds = kindsOf(shown.database, rule, shown.number("DEVICENO"));
  // Each item carries kind.place and not its position in the filtered list, so a choice still
  // finds its kind in kindAt() when kinds of other models are left out.
  for (const TMacroData& kind : kinds.all())
    if (kind.models().testFlag(shown.model)) look.items.push_back({kind.place, kind.Description});
  return look;
}

// The limits offered here are the same two that showValue() tests the number against, so the two
// must stay in step.
Look numbersOfKind(int rule, const Shown& shown) {
  const auto kind =
      kindAt(kindsOf(shown.database, rule, shown.number("DEVICENO")), shown.number(ruleField(rule, "EVNTRLY")));
  return kind ? Look{.kind = range(kind->Description, kind->GetLowValue(), kind->GetHighValue())} : Look{};
}

QString noteAboutSending(const Shown& macro) {
  const int controller = macro.number("DEVICENO");
  const bool exists = macro.database.exists("DGP", {macro.value("SYSTEMNO"), macro.value("DROVANTEERNO"), controller});
  return exists ? QString()
                : QString("Nothing is sent while there is no DGP %1. Save this again when there is.").arg(controller);
}

GroupSpec rules() {
  GroupSpec group{.caption = "Rules", .columns = 5, .headings = {"Kind", "Number", "Value", "", ""}};
  for (int rule = 1; rule <= kRules; ++rule) {
    const QString kind = ruleField(rule, "EVNTRLY");
    group.fields.insert(
        group.fields.end(),
        {combo(kind, rule == MacroKinds::kActivate ? "Activate" : QString("Rule %1").arg(rule), {})
             .follows({}, [rule](const Shown& shown) { return offeredKinds(rule, shown); })
             .initially(0),
         number(ruleField(rule, "NUMBER"), "", VFT_GENERAL_0TO65535)
             .follows({kind}, [rule](const Shown& shown) { return numbersOfKind(rule, shown); })
             .cleared()
             .enabledWhen({isNot(kind, {-1, 0})}),
         number(ruleField(rule, "CALCVAL"), "", VFT_GENERAL_0TO65535).locked().hint("What the controller is sent"),
         check(ruleField(rule, "NOT"), "Not")});
    // Four fields and this one fill the five columns. Rule 4 gets an empty label instead of a
    // combo, or else the next rule would begin in the last column of its row.
    if (rule < 4) group.fields.push_back(combo(ruleField(rule, "ANDOR"), "", numbered({"OR", "AND"})).whenEmpty(0));
    if (rule == 4) group.fields.push_back(label("_LASTRULE", ""));
  }
  return group;
}

const EditorSpec kMacros{
    .caption = "Controller Macro Logic",
    .help = 43,
    .recordType = RecordType::ControllerMacro,
    .list = &TMcrDrCtrlrSrchlst,
    .report = "DoCtrlMacroLogic_Report",
    .masterLabel = "Controller No",
    .master = {VFT_DOORCONTROLLER, VFT_DOORCONTROLLER_V10},
    .numberLabel = "Macro No",
    .number = VFT_DOORCTRL_MACRONO,
    .allUsed = "All macros of this controller are currently used!\nPlease delete one or more entries if required.",
    .describedInCaption = false,
    .pages = {{"",
               {{"",
                 {recordName("Controller Name", TDrCtrlrSrchlst, "DEVICENO"),
                  text("DESCRIPTION", "Description").neverSent(),
                  lookup("FUNCTIONTYP", "Function", "MCRFUNC").initially(0),
                  number("DURATION", "Duration", VFT_GENERAL_0TO255), note(noteAboutSending)}},
                rules()}}},
};

// Of a rule only its value travels, so kind and number are shown from that, and the value follows what is chosen.
class TE_CtlMcrlogicFrm : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  void loaded() override;
  void panelShown() override;
  void fieldChanged(const QString& column) override;
  void ValidateRecord(const Row& record) override;
  void complete(Row& changes) override;
  QString BuildCaption() const override {
    return TZeltForm::BuildCaption() + QString(" , Macro %1").arg(recordNumber());
  }

 private:
  // The key begins with three parts that end in the controller, the same three by which
  // ValidateRecord() looks it up in CONTRLR.
  int controller() const { return key()[2].toInt(); }
  MacroKinds kinds(int rule) const { return kindsOf(database(), rule, controller()); }
  // A new record gives an empty QVariant, which loaded() reads as 0 through toInt().
  QVariant storedValue(int rule) const { return isNew() ? QVariant() : stored().integer(ruleField(rule, "CALCVAL")); }
  void showValue(int rule);
};

// A value that no kind of this model covers stands alone.
void TE_CtlMcrlogicFrm::loaded() {
  for (int rule = 1; rule <= kRules; ++rule) {
    const int value = storedValue(rule).toInt();
    const MacroKinds all = kinds(rule);
    const TMacroData* kind = all.kindOf(value);
    const bool isKnown = kind && kind->models().testFlag(model());
    // An uncovered 0 becomes kind 0, which kindAt() takes as no kind. Any other uncovered value
    // leaves the kind empty, and that tells showValue() to keep the stored value rather than put 0
    // in its place.
    pages().setValue(ruleField(rule, "EVNTRLY"), isKnown ? kind->place : value == 0 ? QVariant(0) : QVariant());
    pages().setValue(ruleField(rule, "NUMBER"), isKnown ? kind->MapValue(value) : QVariant());
    // Has to come after the kind and number are set, because showValue() reads both of them back
    // from the pages.
    showValue(rule);
  }
  refreshStates();
}

// A new record may have moved to another controller, whose doors have other numbers, or to a panel of another model,
// whose areas are another kind.
void TE_CtlMcrlogicFrm::panelShown() {
  // The test of isNew() is part of the loop condition, so a stored record skips the loop and keeps
  // its values.
  for (int rule = 1; isNew() && rule <= kRules; ++rule) showValue(rule);
}

void TE_CtlMcrlogicFrm::fieldChanged(const QString& column) {
  // CALCVAL is not among the columns tested, so the value that showValue() sets cannot start
  // another round.
  for (int rule = 1; rule <= kRules; ++rule)
    if (column == ruleField(rule, "EVNTRLY") || column == ruleField(rule, "NUMBER")) attempt([&] { showValue(rule); });
}

void TE_CtlMcrlogicFrm::showValue(int rule) {
  const int place = pages().number(ruleField(rule, "EVNTRLY"), -1);
  const int number = pages().number(ruleField(rule, "NUMBER"));
  // An empty kind reads as -1 and keeps the stored value, while kind 0 gives 0. A real kind
  // replaces either one: if it allows 1 to 16, say, then 16 is turned into a value and 17 leaves
  // the value empty, which ValidateRecord() refuses later.
  QVariant value = place < 0 ? storedValue(rule) : QVariant(0);
  if (const auto kind = kindAt(kinds(rule), place))
    value = number >= kind->GetLowValue() && number <= kind->GetHighValue() ? kind->valueOf(number) : QVariant();
  pages().setValue(ruleField(rule, "CALCVAL"), value);
}

void TE_CtlMcrlogicFrm::ValidateRecord(const Row& record) {
  if (!database().exists("CONTRLR", key().first(3)))
    throw Refusal{QString("Controller %1 does not exist").arg(controller()), "DEVICENO"};
  // The first rule without a value stops the save. The kind is blamed if none is chosen and the
  // number otherwise, so the refusal names the field that needs an entry.
  for (int rule = 1; rule <= kRules; ++rule)
    if (record.isNothing(ruleField(rule, "CALCVAL")))
      throw record.isNothing(ruleField(rule, "EVNTRLY"))
          ? Refusal{"A kind must be chosen for this rule.", ruleField(rule, "EVNTRLY")}
          : Refusal{"A number must be entered for this rule.", ruleField(rule, "NUMBER")};
}

// The stored kind may be older than the value, so a changed value takes both of its parts along.
void TE_CtlMcrlogicFrm::complete(Row& changes) {
  for (int rule = 1; rule <= kRules; ++rule) kinds(rule).mapRule(changes, rule);
}

}  // namespace

extern const WindowSpec kControllerMacroEditor = editor<TE_CtlMcrlogicFrm>("TE_CtlMcrlogicFrm", kMacros);
