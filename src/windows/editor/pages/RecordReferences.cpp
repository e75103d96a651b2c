#include "windows/editor/pages/RecordReferences.h"

#include <QGuiApplication>
#include <QLabel>
#include <QTimer>
#include <algorithm>

#include "windows/editor/EditorWindow.h"
#include "windows/editor/pages/KeyRow.h"
#include "windows/editor/rows/DetailRows.h"
#include "windows/lists/PickList.h"
#include "windows/widgets/TypeAnew.h"
#include "windows/widgets/bound/TAreasPanel.h"

using namespace std::chrono_literals;

RecordReferences::RecordReferences(EditorWindow& window, KeyRow& keys, RecordPages& pages)
    : window_(window), keys_(keys), pages_(pages) {
  QObject::connect(&pages_, &RecordPages::pickWanted, &window_, [this](TVEdit& edit, const SearchListInfo& list) {
    window_.attempt([&] { pickReference(edit, list); });
  });
  QObject::connect(&pages_, &RecordPages::changed, &window_, [this](const QString& column) {
    for (const RecordField& field : pages_.fields())
      if (field.spec->followed.contains(column)) window_.attempt([&] { showRecordName(field); });
  });
  for (const RecordField& field : pages_.fields()) connectField(field);
}

void RecordReferences::connectField(const RecordField& field) {
  if (auto* edit = dynamic_cast<TVEdit*>(field.widget))
    QObject::connect(edit, &TVEdit::left, &window_, [this, edit, &field] {
      if (!field.look().isEventFlag) return;
      const auto check = [this, number = edit->number().value_or(0)] {
        window_.attempt([&] { CheckEventFlagDescribed(number); });
      };
      QMetaObject::invokeMethod(&window_, check, Qt::QueuedConnection);  // a click is still to be dealt with
    });
  if (auto* rows = dynamic_cast<DetailRows*>(field.widget)) {
    rows->nameOf = [this](const SearchListInfo& list, int number) { return nameOf(list, number); };
    QObject::connect(rows, &DetailRows::assignWanted, &window_,
                     [this, rows] { window_.attempt([&] { assignDetail(*rows); }); });
  }
  if (auto* boxes = dynamic_cast<TAreasPanel*>(field.widget); boxes && field.spec->firstArea > 0)
    QObject::connect(boxes, &TAreasPanel::rightClicked, &window_,
                     [this, first = field.spec->firstArea](int bit) { openRecord("AREA", first + bit); });
}

// --- picking

bool RecordReferences::pickForLastEntered() {
  if (!lastEntered_ || !lastEntered_->isEnabled() || !lastEntered_->canPick()) return false;
  lastEntered_->pick();
  return true;
}

void RecordReferences::pickReference(TVEdit& edit, const SearchListInfo& list) {
  const QPointer<TVEdit> field(&edit);
  const SearchRow row = keys_.pick(list, &list == &TRegionSrchlst ? 0 : keys_.panel(), edit.number().value_or(0));
  if (!field) throw Stopped();
  // Event flags and relays of another panel are for a record there.
  const bool belongsToPanel = &list == &TEventSrchlst || &list == &TRelaySrchlst;
  if (belongsToPanel && row.panel != keys_.panel()) keys_.gotoPanel(row.panel);
  if (!field) throw Stopped();
  const bool hasDevices = *list.source || Schema::instance().table(list.table).isKey("DEVICENO");
  field->setNumber(hasDevices ? row.device : row.panel);
  typeAnew(field);
  field->finish();
}

void RecordReferences::assignDetail(DetailRows& rows) {
  const QPointer<DetailRows> open(&rows);
  const SearchListInfo& list = *pages_.field(rows.columns().front()).spec->detail.front().look.list;
  for (const SearchRow& row : pickSeveral(window_.workspace(), list, keys_.panel(), &window_))
    if (open) open->add(row.device);
}

// --- names

void RecordReferences::showNames() {
  for (const RecordField& field : pages_.fields()) {
    showRecordName(field);
    if (auto* rows = dynamic_cast<DetailRows*>(field.widget)) rows->showNames();
  }
  ShowAreaNames();
}

void RecordReferences::showRecordName(const RecordField& field) {
  if (field.spec->control != FieldControl::RecordName) return;
  const int number = pages_.number(field.spec->followed.front(), -1);
  static_cast<QLabel*>(field.widget)->setText(number < 0 ? QString() : nameOf(*field.look().list, number));
}

QString RecordReferences::nameOf(SearchListInfo info, int number) const {
  info.severalAtOnce = false;  // or the number wouldn't count
  const TableSchema& table = Schema::instance().table(info.table);
  const bool ofPanels = table.key.back() == "DROVANTEERNO";
  TSearchList list(window_.database(), info);
  list.SetSystemNo(keys_.system());
  list.SetPanelNo(table.isKey("DROVANTEERNO") && !ofPanels ? keys_.panel() : number);
  list.SetDeviceNo(number);
  const SearchRows found = list.first(1);
  return found.empty() || (ofPanels ? found.front().panel : found.front().device) != number ? QString()
                                                                                            : found.front().name;
}

// Boxes of areas tell the area's name, and are grey where the panel has no such area.
void RecordReferences::ShowAreaNames() {
  std::optional<Rows> areas;
  for (const RecordField& field : pages_.fields()) {
    if (field.spec->firstArea == 0) continue;
    if (!areas) areas = window_.database().rows("AREA", {keys_.system(), keys_.panel()});
    QHash<int, QString> names;
    quint32 existing = 0;
    for (const Row& area : *areas) {
      const int bit = area.integer("DEVICENO") - field.spec->firstArea;
      if (bit < 0 || bit >= int(field.spec->boxes.size())) continue;
      names[bit] = area.text("DESCRIPTION");
      existing |= 1u << bit;
    }
    auto* boxes = static_cast<TAreasPanel*>(field.widget);
    boxes->SetHints(names);
    boxes->SetLive(existing);
  }
}

// --- their editors

void RecordReferences::CheckEventFlagDescribed(int number) {
  if (number == 0 || window_.database().exists("EVNTDSC", {keys_.system(), keys_.panel(), number})) return;
  // A box that was clicked to leave the number takes the click only when the button is let go.
  if (QGuiApplication::mouseButtons() == Qt::NoButton) return openRecord("EVNTDSC", number);
  QTimer::singleShot(20ms, &window_, [=, this] { window_.attempt([&] { CheckEventFlagDescribed(number); }); });
}

void RecordReferences::openRecord(const QString& table, int number) {
  if (auto* other = dynamic_cast<RecordWindow*>(window_.workspace().open(window_.workspace().editorOf(table))))
    other->FindRecord(keys_.panel(), number);
}
