/*
 * Sends the records of editors around a circle: Filler sets the controls, F3 stores, the queue
 * carries the record to a simulated panel, the stored row is deleted, an upload fetches it, and
 * two Sights are compared. An editor without transfers is done after the save, one that can't
 * upload after the download. Walk first prepares and connects the panels, then opens one form that
 * serves the walks in turn. The rounds build on each other, since the second one types over the
 * record that the first has left.
 */
#include "zeltlite/editors/ThereAndBack.h"

#include <QComboBox>
#include <QRadioButton>
#include <QToolButton>
#include <QValidator>
#include <set>
#include <span>

#include "core/records/UnseenRecords.h"
#include "core/work/transfers/Requests.h"
#include "core/work/transfers/Transfers.h"
#include "engine/RunningEngine.h"
#include "windows/widgets/bound/AreaOrGroupEdit.h"
#include "windows/widgets/bound/KeyEdit.h"
#include "windows/widgets/bound/TAreasPanel.h"
#include "zeltlite/editors/EditorsFixture.h"

// Every editor, on each model that it admits: what is typed into it is stored, reaches a simulated panel, and is shown
// again when the record has been taken away and uploaded. MORVA_PICTURES names a folder for pictures of every page.
namespace {

constexpr int kDescriptionLength = 30;  // that travels
constexpr int kLongestText = 40;
constexpr int kPhoneDigits = 10;

// Fills the controls of an editor. Neighbours get different values; over the two rounds every number takes its highest
// once, and every box is ticked once and clear once.
class Filler {
 public:
  Filler(TZeltForm& form, const WalkNotes& notes, PanelModel model, int round)
      : form_(form), notes_(notes), model_(model), round_(round) {}

  // Choices come first, since other fields follow them.
  void fillAll() {
    // After each filled field the search begins again with the choices, so a choice that has just
    // been enabled comes before the next plain field. It ends when neither search finds anything.
    while (fillNext(true) || fillNext(false)) {
    }
  }

 private:
  // Fills one field of the wanted sort and tells whether there was one. It looks from the first
  // field on each time, since a choice may have opened fields further up.
  bool fillNext(bool choices) {
    for (place_ = 0; const RecordField& field : form_.pages().fields()) {
      // Passed-over fields are counted too, so the place, and the value made from it, depends on
      // the position in the list alone.
      ++place_;
      // The insertion comes last, so a field that is hidden or disabled now isn't marked and can
      // have its turn later.
      if (isChoice(field.spec->control) == choices && isTypedInto(field) && filled_.insert(&field).second) {
        fill(field);
        return true;
      }
    }
    return false;
  }

  static bool isChoice(FieldControl control) {
    using enum FieldControl;
    return control == Check || control == Combo || control == Radio || control == Boxes;
  }

  // The answer holds for the moment only, since other fields can show, hide or disable this one. A
  // field on a page that isn't in front still counts, because isHidden looks at the widget's own
  // state and not at its parents'.
  bool isTypedInto(const RecordField& field) const {
    const auto* edit = dynamic_cast<QLineEdit*>(field.widget);
    const auto& words = form_.spec().words;
    const bool followsWords = words && words->text == field.spec->name() && kPanelsWithWords.testFlag(model_);
    return field.control && !field.widget->isHidden() && field.widget->isEnabled() && !(edit && edit->isReadOnly()) &&
           !followsWords;
  }

  // Place 5 is low in round 0 and high in round 1, and place 6 the other way round.
  bool isHigh(int part = 0) const { return (place_ + part + round_) % 2 == 0; }

  // Zero is avoided where the range allows it. For 0 to 99 at place 7, lowest is 1 and low is 1 +
  // 7 % 98 = 8; a low inside the kind's gap becomes lowest. The inner max keeps a range of a
  // single number from dividing by zero.
  int number(const ValueKind& kind, int part = 0) const {
    const int lowest = std::min(std::max(kind.minimum, 1), kind.maximum);
    const int low = lowest + (place_ + part) % std::max(1, kind.maximum - lowest);
    return isHigh(part) ? kind.maximum : kind.gap.contains(low) ? lowest : low;
  }

  static void typeIn(TVEdit& edit, const QString& text) {
    edit.setText(text);
    edit.finish();
  }

  void fillNumber(TVEdit& edit, int part = 0) const { typeIn(edit, QString::number(number(edit.kind(), part))); }

  QString text(const FieldSpec& spec, const TVEdit& edit) const {
    const int length = std::min(edit.maxLength(), spec.name() == "DESCRIPTION"    ? kDescriptionLength
                                                  : spec.name().endsWith("PHONE") ? kPhoneDigits
                                                                                  : kLongestText);
    // Place 7 gives 71 in round 0 and 72 in round 1. With a length of 6 the second becomes T72xxx,
    // or 727777 where the validator refuses the first. Cutting is switched on, so a short field
    // gets no more than it holds.
    const QString own = QString::number(10 * place_ + round_ + 1);
    QString text = ('T' + own).leftJustified(length, 'x', true);
    int cursor = 0;
    const bool isTaken = !edit.validator() || edit.validator()->validate(text, cursor) == QValidator::Acceptable;
    return isTaken ? text : own.leftJustified(length, '7', true);
  }

  // Makes one list per row: the row number, then a value for each further column. The first entry
  // of the detail describes the row number itself, which is why the inner loop skips it.
  QVariant rows(const FieldSpec& spec) const {
    const ValueKind& kind = spec.detail.front().look.kind.of(model_);
    QVariantList all;
    for (int first : notes_.rowNumbers.empty() ? std::vector{kind.minimum, kind.maximum} : notes_.rowNumbers) {
      QVariantList row{first};
      for (const FieldSpec& field : std::span(spec.detail).subspan(1)) {
        // Counts rows and cells together, so cells next to each other and cells below each other
        // get different parts.
        const int part = int(all.size() + row.size());
        row += field.control == FieldControl::Check ? QVariant(isHigh(part)) : number(field.look.kind.of(model_), part);
      }
      // Wrapped, the row becomes one element; a bare list would have its cells appended one by
      // one.
      all += QVariant(row);
    }
    return all;
  }

  void fill(const RecordField& field) {
    const FieldSpec& spec = *field.spec;
    // Given values win over the round, so such a field holds the same in both rounds.
    if (notes_.given.has(spec.name())) return form_.pages().setValue(spec.name(), notes_.given.value(spec.name()));
    switch (spec.control) {
      case FieldControl::Text:
        return typeIn(*static_cast<TVEdit*>(field.widget), text(spec, *static_cast<TVEdit*>(field.widget)));
      case FieldControl::Number:
        return fillNumber(*static_cast<TVEdit*>(field.widget));
      case FieldControl::Check:
        return field.control->setValue(isHigh());
      case FieldControl::Combo: {
        auto* combo = static_cast<QComboBox*>(field.widget);
        // With 4 entries, high is the last one and low at place 5 is index 5 % 3 = 2. A single
        // entry leaves index 0 in both cases.
        return combo->setCurrentIndex(isHigh() ? combo->count() - 1 : place_ % std::max(1, combo->count() - 1));
      }
      case FieldControl::Radio: {
        auto buttons = field.widget->findChildren<QRadioButton*>();
        // A click on a disabled button does nothing in Qt, so only enabled ones may be picked. At
        // least one must be left for back().
        buttons.removeIf([](const QRadioButton* button) { return !button->isEnabled(); });
        return (isHigh() ? buttons.back() : buttons[place_ % std::max(1, int(buttons.size()) - 1)])->click();
      }
      case FieldControl::Boxes:
        // The part advances past disabled boxes as well, so each box keeps its turn between ticked
        // and clear.
        for (int part = 0; QCheckBox * box : field.widget->findChildren<QCheckBox*>())
          if (const bool wanted = isHigh(part++); box->isEnabled()) box->setChecked(wanted);
        return;
      case FieldControl::Time:
      case FieldControl::HourMinute:
        // Time zones take 23:59 for the end of the day.
        return field.control->setValue(isHigh() ? QTime(23, 58) : QTime(place_ % 24, place_ % 60));
      case FieldControl::Date:
      case FieldControl::DateTime: {
        // Round 0 takes a late year, at most 2090, and round 1 an early one, at least 1991, each
        // within the range of the field.
        const int year = round_ == 0 ? std::min(spec.yearRange.last, 2090) : std::max(spec.yearRange.first, 1991);
        const QDate day = QDate(year, 1, 1).addDays(place_);
        return field.control->setValue(spec.control == FieldControl::Date ? QVariant(day) : QDateTime(day, {8, 30}));
      }
      case FieldControl::AreaOrGroup:
        field.control->setValue(round_);
        return fillNumber(*static_cast<AreaOrGroupEdit*>(field.widget)->numberEdit());
      case FieldControl::KeyBytes:
        // Where the bytes can't be edited the key is typed as text; otherwise its bytes are filled
        // like the parts of an address below.
        if (auto* key = static_cast<KeyEdit*>(field.widget); !key->byteEdit(0)->isEnabled())
          return typeIn(*key->textEdit(), text(spec, *key->textEdit()));
        [[fallthrough]];
      case FieldControl::Address:
      case FieldControl::SubnetMask:
        // Edits without a range are passed over and don't use up a part.
        for (int part = 0; TVEdit * edit : field.widget->findChildren<TVEdit*>())
          if (edit->kind().hasRange() && edit->isEnabled()) fillNumber(*edit, part++);
        return;
      case FieldControl::Colour:
        return field.control->setValue(255 + round_);
      case FieldControl::Memo:
        return field.control->setValue(QString("Round %1").arg(round_));
      case FieldControl::Detail:
        return field.control->setValue(rows(spec));
      // Other controls are left as they are. fillNext has marked them already, so fillAll still
      // ends.
      default:
        return;
    }
  }

  TZeltForm& form_;
  const WalkNotes& notes_;
  const PanelModel model_;
  const int round_;
  int place_ = 0;  // of the field in hand
  std::set<const RecordField*> filled_;
};

// Bytes become hex and lists are bracketed, also within each other: 1 and 2 give (1 2).
QString textOf(const QVariant& value) {
  if (value.typeId() == QMetaType::QByteArray) return value.toByteArray().toHex();
  if (value.typeId() != QMetaType::QVariantList) return value.toString();
  QStringList parts;
  for (const QVariant& part : value.toList()) parts += textOf(part);
  return '(' + parts.join(' ') + ')';
}

// What the controls show, by column or box; with a model, only what its panels take and give back.
using Sight = std::map<QString, QString>;
Sight sightOf(const TZeltForm& form, std::optional<PanelModel> model = {}) {
  Sight sight;
  for (const RecordField& field : form.pages().fields()) {
    const FieldSpec& spec = *field.spec;
    const bool isMadeOfWords = form.spec().words && form.spec().words->text == spec.name();
    // A text made of words counts even if travelsTo leaves out the model, but it must come back
    // like the others.
    if (model && (!(spec.travelsTo.testFlag(*model) || isMadeOfWords) || !spec.comesBack)) continue;
    if (field.widget->isHidden() || !field.widget->isEnabled()) continue;
    for (const BitBox& box : spec.boxes) {
      // A box without a column of its own belongs to the field's, which gives keys such as
      // FLAGS:16, as mayDiffer names them.
      const QString column = box.column.isEmpty() ? spec.name() : box.column;
      if (const QCheckBox* widget = static_cast<TAreasPanel*>(field.widget)->box(box.bit, column); widget->isEnabled())
        sight[QString("%1:%2").arg(column).arg(box.bit)] = widget->isChecked() ? "ticked" : "clear";
    }
    // Fields with boxes are recorded box by box only, or a difference allowed for one box would
    // still show in the value of the whole field.
    if (spec.boxes.empty())
      for (const auto& [column, value] : field.values()) sight[column] = textOf(value);
  }
  return sight;
}

class ThereAndBack : public EditorsTest, public testing::WithParamInterface<QString> {
 protected:
  ThereAndBack() {
    workspace.shell.answer = false;
    workspace.forbidden += workspace.editorOf("EVNTDSC");  // or each event flag would open it
    addPanel(kBefore06, 0);
  }
  // The callback writes to a local variable, so the stop has to be awaited here, while the line
  // and the simulated panels still exist.
  ~ThereAndBack() override {
    bool isStopped = false;
    communications_.stop([&] { isStopped = true; });
    EXPECT_TRUE(comesTrue([&] { return isStopped; }));
  }

  // Must run before connectPanels, which downloads the expanders and the word added here. The
  // editor's own preparation comes last and can build on them.
  void prepare(int panel) {
    add("TXTWRD", panel, 999, {{"DESCRIPTION", "Highest"}});
    for (int expander : {1, 2}) add("DGP", panel, expander, {{"DGPTYP", expander}, {"POLLDGP", true}});
    database.insert("PANELLNK", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}});
    if (notes_.prepare) notes_.prepare(database, panel);
  }

  // The panels are stored and simulated before communications start, and downloads begin once each
  // is on line. Afterwards the simulated panels hold the expanders and words that the records
  // refer to.
  void connectPanels(const std::vector<int>& panels) {
    database.update("ALRMSYS", {1}, {{"LIVESYSTEM", true}, {"POLLRATE", 5}});
    database.insert("PORTS", udpPort());
    for (int panel : panels) {
      database.update("DROVA", {1, panel}, {{"PORT", 1}, {"MODE", int(DialStyle::Udp)}, {"UNSEEN", kAllSeen}});
      simulated_[panel] = &line_.add({.address = panel, .model = workspace.data.model(panel)});
    }
    workspace.data.session.GlobalSystemLive = true;
    communications_.start(1);
    for (int panel : panels)
      ASSERT_TRUE(comesTrue([&] {
        const auto found = communications_.FindDrova(panel);
        return found && found->onLine;
      }));
    for (int panel : panels) {
      TCommand(workspace.data, RecordType::Dgp).Download(panel, 0, 1, 2);
      if (kPanelsWithWords.testFlag(workspace.data.model(panel)))
        TCommand(workspace.data, RecordType::TextWord).Download(panel, 0, 999, 999);
    }
    letQueueRunEmpty();
  }

  // Both conditions are needed: the queue may be empty for a moment while a transfer still has
  // entries to add.
  void letQueueRunEmpty() {
    ASSERT_TRUE(comesTrue([&] { return !isQueuingTransfer(workspace.data) && workspace.data.queue.count(1) == 0; }));
    // Taking the messages out keeps an error from being reported again by the next call.
    EXPECT_THAT(std::exchange(workspace.shell.said, {}).filter(QRegularExpression("^error|failed|ERROR|WARNING")),
                testing::IsEmpty());
  }

  // Finds mistakes in the editor's declaration before a control is touched: numbers without a
  // range, and columns that the table lacks.
  void checkDeclaration() const {
    const TableSchema& table = Schema::instance().table(tableName());
    for (const FieldSpec* field : spec_.allFields()) {
      SCOPED_TRACE(field->name().toStdString());
      EXPECT_TRUE(field->control != FieldControl::Number || field->look.kind.hasRange()) << "A number without a range";
      // This goes by the order of the enumeration, so a control that stores a column must stand
      // before Label to be checked.
      if (field->control >= FieldControl::Label || field->name().startsWith('_')) continue;
      for (const QString& column : field->columns) ASSERT_TRUE(table.field(column)) << "No such column";
      const bool isNumberAsText =
          field->control == FieldControl::Text && table.field(field->name())->type == FieldType::Integer;
      EXPECT_FALSE(isNumberAsText && !*field->pattern) << "A number without a range";
    }
  }

  QString tableName() const { return spec_.table.isEmpty() ? recordType(spec_.recordType).table : spec_.table; }

  // Where the numbers begin at 0 it takes 1, and where records 1 to 4 are fixed it takes 5.
  int recordNumber(PanelModel model) const {
    if (notes_.number > 0) return notes_.number;
    const int first = std::max(spec_.number.of(model).minimum, 1);
    return spec_.fixed && spec_.fixed->numbers.contains(first) ? spec_.fixed->numbers.last + 1 : first;
  }

  // Deletes the record and its detail rows, so that only the panel can give the values back. The
  // key is read from the form, which must still show the record.
  void takeAway(const TZeltForm& form) {
    QVariantList key{1};
    for (const QString& column : Schema::instance().table(tableName()).key.mid(1))
      key += form.keyEdit(column)->number().value_or(0);
    database.remove(tableName(), key);
    for (const FieldSpec* field : spec_.allFields())
      if (field->control == FieldControl::Detail) database.remove(field->detailTable, key);
  }

  // Keys go to the editor itself: after so many quick dialogs the window manager may have the keyboard elsewhere.
  static void pressIn(TZeltForm& form, Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
    QTest::keyClick(&form, key, modifiers);
  }

  static void upload(TZeltForm& form, int panel, int number) {
    // The key press opens a modal dialog and doesn't return before that closes, so a timer started
    // beforehand fills it in from within.
    QTimer look;
    QObject::connect(&look, &QTimer::timeout, [&] {
      auto* dialog = qobject_cast<RangeDialog*>(QApplication::activeModalWidget());
      if (!dialog) return;
      // Stopped before accept, which may let the timer fire again.
      look.stop();
      // Accepting may destroy the dialog, which QPointer notices. One that refuses and stays open
      // is closed, or the test would hang.
      const QPointer<RangeDialog> open(dialog);
      const auto edits = dialog->findChildren<TVEdit*>();
      for (TVEdit* edit : edits) edit->setNumber(edit == edits.front() ? panel : number);
      dialog->accept();
      if (open && open->isVisible()) open->reject();
    });
    look.start(5);
    pressIn(form, Qt::Key_U, Qt::ControlModifier);
  }

  void takePictures(TZeltForm& form, int panel) {
    // Backwards, so that the first page is in front again at the end.
    for (int page = form.pages().count() - 1; page >= 0; --page) {
      if (!form.pages().isTabVisible(page)) continue;
      form.pages().setCurrentIndex(page);
      for (int depth = 0; depth < 4; ++depth) QApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
      picture(&form, QString("%1-panel%2-page%3").arg(GetParam() + further_).arg(panel).arg(page + 1));
    }
  }

  // Goes by what was typed; something that is shown in addition isn't compared, and something
  // missing reads as empty.
  void expectSame(const Sight& typed, Sight shown, std::optional<PanelModel> travelled) const {
    for (const auto& [what, value] : typed) {
      const auto isAllowed = [&, &name = what](const WalkNotes::Difference& difference) {
        return difference.what == name && difference.models.testFlag(*travelled);
      };
      const bool cameAsZero = value.isEmpty() && shown[what] == "0";
      // After a mere save neither exception holds, and isAllowed isn't reached, which needs the
      // model.
      if (travelled && (cameAsZero || std::ranges::any_of(notes_.mayDiffer, isAllowed))) continue;
      EXPECT_EQ(shown[what], value) << what.toStdString() << (travelled ? " after the upload" : " after the save");
    }
  }

  void expectKeyInPanel(const TZeltForm& form, int panel) {
    const QByteArray key = form.pages().value("ENCRYPTION_KEY").toByteArray();
    // An empty key would be found in any record, and one of zeros too easily, so the search below
    // would prove nothing.
    EXPECT_GT(key.size(), key.count('\0'));
    EXPECT_TRUE(simulated_.at(panel)->records().find(notes_.keyInRecord).value_or("").contains(key));
  }

  // One round with one record on one panel. A failed assertion ends it, since the later steps need
  // a stored and sent record.
  void walk(TZeltForm& form, int panel, int round) {
    const PanelModel model = workspace.data.model(panel);
    const int number = recordNumber(model);
    SCOPED_TRACE(QString("%1, round %2")
                     .arg(QStringList{"V8", "newest", "before V10-06"}[panel - 1])
                     .arg(round + 1)
                     .toStdString());
    form.FindRecord(panel, number);
    Filler(form, notes_, model, round).fillAll();
    ASSERT_THAT(boxes.takeTexts(), testing::IsEmpty());
    const Sight typed = sightOf(form);
    boxes.answers = QList<QMessageBox::StandardButton>(5, QMessageBox::Yes);
    pressIn(form, Qt::Key_F3);
    ASSERT_TRUE(!form.isNew() && !form.IsModified()) << "Not saved: " << boxes.texts.join('|').toStdString();
    if (boxes.takeTexts().isEmpty()) expectSame(typed, sightOf(form), {});  // a Yes may change the record
    boxes.answers.clear();
    if (round == 0) takePictures(form, panel);
    if (!spec_.transfers) return;

    // Taken before the record is deleted, and limited to what this model takes and gives back.
    const Sight sent = sightOf(form, model);
    letQueueRunEmpty();
    if (notes_.keyInRecord) expectKeyInPanel(form, panel);
    if (!form.button(EditorCommand::Upload)->isEnabled()) return;
    // The queue has run empty by now, so the panel has the new values before the computer loses
    // them.
    takeAway(form);
    upload(form, panel, number);
    letQueueRunEmpty();
    form.FindRecord(panel, number);
    ASSERT_FALSE(form.isNew()) << "The record didn't come back. " << boxes.texts.join('|').toStdString();
    expectSame(sent, sightOf(form, model), model);
  }

  // The computer and the panels share one thread with the windows, so answers may be late.
  static Timings patient() {
    Timings timings = inAHurry();
    timings.second = 1s;
    return timings;
  }

  const EditorSpec& spec_ = *workspace.windows.find(GetParam())->editor;
  WalkNotes notes_ = walkNotesOf(GetParam());
  QString further_;  // in the names of pictures
  sim::UdpLine line_;
  std::map<int, sim::SimulatedPanel*> simulated_;
  TCommunications communications_{workspace.data, {.ownAddress = QHostAddress::LocalHost, .timings = patient()}};
};

// All panels are prepared before the first is connected. Each record gets both rounds on one panel
// before the next panel's turn.
TEST_P(ThereAndBack, Walk) {
  ASSERT_NO_FATAL_FAILURE(checkDeclaration());
  std::vector<int> panels;
  for (int panel : {kV8, kNewest, kBefore06})
    if (spec_.models.testFlag(workspace.data.model(panel))) panels.push_back(panel);
  for (int panel : panels) prepare(panel);
  if (spec_.transfers) {
    ASSERT_NO_FATAL_FAILURE(connectPanels(panels));
  }
  TZeltForm* form = open(GetParam());
  for (int panel : panels)
    for (int round : {0, 1}) ASSERT_NO_FATAL_FAILURE(walk(*form, panel, round));
  for (const WalkNotes::Further& further : notes_.further) {
    // Only number and values are exchanged; allowed differences and the key record stay in force
    // for the further records.
    notes_.number = further.number;
    notes_.given = further.given;
    further_ = QString("-no%1").arg(further.number);
    SCOPED_TRACE(further_.toStdString());
    for (int panel : panels) {
      if (!further.models.testFlag(workspace.data.model(panel))) continue;
      for (int round : {0, 1}) ASSERT_NO_FATAL_FAILURE(walk(*form, panel, round));
    }
  }
}

std::vector<QString> walkedEditors() {
  std::vector<QString> keys;
  for (const WindowSpec& window : editorWindows())
    if (window.editor && walkNotesOf(window.key).notWalked.isEmpty()) keys.push_back(window.key);
  return keys;
}

// The editor's key becomes part of the test's name, where GoogleTest takes letters, digits and
// underscores.
INSTANTIATE_TEST_SUITE_P(Editors, ThereAndBack, testing::ValuesIn(walkedEditors()),
                         [](const auto& editor) { return editor.param.toStdString(); });

}  // namespace
