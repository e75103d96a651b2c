#include "windows/editor/FieldSpec.h"

#include <algorithm>

#include "core/records/AreaWords.h"

namespace {

constexpr int kTypedPhone = 20;  // longer than a panel dials, which a save refuses: cut it would reach nobody
constexpr int kKeyBytes = 16;

template <class T>
BitBox changed(BitBox box, T BitBox::*member, std::type_identity_t<T> value) {
  box.*member = std::move(value);
  return box;
}

Look overlaid(Look look, const Look& other) {
  if (!other.label.isEmpty()) look.label = other.label;
  if (other.kind.hasRange()) look = {.label = look.label, .kind = other.kind};
  if (other.list) look.list = other.list;
  look.isEventFlag |= other.isEventFlag;
  if (!other.items.empty()) look.items = other.items;
  if (other.length > 0) look.length = other.length;
  return look;
}

}  // namespace

// --- boxes

BitBox BitBox::on(PanelModelSet set) const {
  return changed(*this, &BitBox::models, set);
}

BitBox BitBox::onlyOn(PanelModelSet set) const {
  return changed(on(set), &BitBox::hiddenElsewhere, true);
}

BitBox BitBox::locked() const {
  return changed(*this, &BitBox::readOnly, true);
}

BitBox BitBox::captioned(PanelModelSet set, const QString& text) const {
  return changed(changed(*this, &BitBox::otherModels, set), &BitBox::otherCaption, text);
}

// --- what can be said of a field

template <class T>
FieldSpec FieldSpec::with(T FieldSpec::*member, std::type_identity_t<T> value) const {
  FieldSpec field = *this;
  field.*member = std::move(value);
  return field;
}

FieldSpec FieldSpec::unit(const QString& text) const {
  return with(&FieldSpec::unitText, text);
}

FieldSpec FieldSpec::hint(const QString& text) const {
  return with(&FieldSpec::hintText, text);
}

FieldSpec FieldSpec::button(const QString& text, Conditions enabledIf) const {
  return with(&FieldSpec::buttonText, text).with(&FieldSpec::buttonIf, std::move(enabledIf));
}

FieldSpec FieldSpec::on(PanelModelSet set) const {
  return with(&FieldSpec::models, set);
}

FieldSpec FieldSpec::onlyOn(PanelModelSet set) const {
  return on(set).with(&FieldSpec::hiddenElsewhere, true);
}

FieldSpec FieldSpec::enabledWhen(Conditions all) const {
  return with(&FieldSpec::enabledIf, std::move(all));
}

FieldSpec FieldSpec::shownWhen(Conditions all) const {
  return with(&FieldSpec::visibleIf, std::move(all));
}

FieldSpec FieldSpec::locked() const {
  return with(&FieldSpec::readOnly, true);
}

FieldSpec FieldSpec::digits() const {
  return with(&FieldSpec::pattern, "[0-9]*");
}

FieldSpec FieldSpec::years(int first, int last) const {
  return with(&FieldSpec::yearRange, {first, last});
}

FieldSpec FieldSpec::refusal(const QString& text) const {
  return with(&FieldSpec::refusalText, text);
}

FieldSpec FieldSpec::secret() const {
  return with(&FieldSpec::isSecret, true);
}

FieldSpec FieldSpec::withText(PanelModelSet bytesToo) const {
  return with(&FieldSpec::hasText, true).with(&FieldSpec::bytesOn, bytesToo);
}

FieldSpec FieldSpec::rowTexts(const RowTexts& rowTexts) const {
  return with(&FieldSpec::texts, rowTexts);
}

FieldSpec FieldSpec::when(Conditions all, const Look& other) const {
  FieldSpec field = *this;
  for (const Condition& condition : all) field.followed += condition.column;
  field.variants.push_back({std::move(all), other});
  return field;
}

FieldSpec FieldSpec::follows(const QStringList& others, std::function<Look(const Shown&)> other) const {
  return with(&FieldSpec::followed, followed + others).with(&FieldSpec::otherLook, std::move(other));
}

FieldSpec FieldSpec::cleared() const {
  return with(&FieldSpec::isCleared, true);
}

FieldSpec FieldSpec::initially(const FieldValue& value) const {
  return with(&FieldSpec::initial, value);
}

FieldSpec FieldSpec::initially(const FieldValue& v8, const FieldValue& newer) const {
  return initially(
      [v8, newer](const Shown& shown) { return shown.model == PanelModel::V8 ? v8(shown) : newer(shown); });
}

FieldSpec FieldSpec::keptByNew() const {
  return with(&FieldSpec::isKeptByNew, true);
}

FieldSpec FieldSpec::whenEmpty(const FieldValue& value) const {
  return with(&FieldSpec::inPlaceOfNothing, value);
}

FieldSpec FieldSpec::emptied() const {
  return with(&FieldSpec::emptyWhenDisabled, true);
}

FieldSpec FieldSpec::computed(const FieldValue& value, Conditions all) const {
  return with(&FieldSpec::always, value).with(&FieldSpec::alwaysIf, std::move(all));
}

FieldSpec FieldSpec::sentTo(PanelModelSet set) const {
  return with(&FieldSpec::travelsTo, set);
}

FieldSpec FieldSpec::neverRead() const {
  return with(&FieldSpec::comesBack, false);
}

// --- what follows from that

Look FieldSpec::lookIn(const Shown& shown) const {
  for (const Variant& variant : variants)
    if (allHold(variant.conditions, shown)) return overlaid(look, variant.look);
  return otherLook ? overlaid(look, otherLook(shown)) : look;
}

Row FieldSpec::defaultIn(const Shown& shown) const {
  const QVariant value = initial(shown);
  const bool isForEach = columns.size() > 1 && value.typeId() == QMetaType::QVariantList;
  const QVariantList values = isForEach ? value.toList() : QVariantList{value};
  Row record;
  for (qsizetype i = 0; i < std::min(values.size(), columns.size()); ++i)
    if (!values[i].isNull()) record.set(columns[i], values[i]);
  return record;
}

quint32 FieldSpec::bitsOf(const QString& column, PanelModelSet absentOn) const {
  quint32 bits = 0;
  for (const BitBox& box : boxes)
    if ((box.column.isEmpty() ? name() : box.column) == column && (!absentOn || (box.models & absentOn) != absentOn))
      bits |= 1u << box.bit;
  return bits;
}

// --- the fields

namespace fields {

static FieldSpec plain(FieldControl control, const QString& column, const QString& label, int length = 0) {
  return {.control = control, .columns = {column}, .look = {.label = label, .length = length}};
}

FieldSpec text(const QString& column, const QString& label, int length) {
  return plain(FieldControl::Text, column, label, length);
}

FieldSpec description(const QString& label, int length) {
  return text("DESCRIPTION", label, length).sentTo(Models::Newest);
}

FieldSpec secret(const QString& column, const QString& label, int length) {
  return text(column, label, length).secret();
}

FieldSpec phone(const QString& column, const QString& label) {
  FieldSpec field = text(column, label, kTypedPhone).hint("10 Digit Phone Number (Pause = P or p)");
  field.pattern = "[0-9Pp#]*";
  field.inCapitals = true;
  return field;
}

FieldSpec memo(const QString& column, const QString& label, int length) {
  return plain(FieldControl::Memo, column, label, length);
}

ValueKind range(const QString& label, int minimum, int maximum, int disabled) {
  return {VFT_VARIABLE_RANGE, label, minimum, maximum, disabled};
}

FieldSpec number(const QString& column, const QString& label, KindByModel kind) {
  return {.control = FieldControl::Number, .columns = {column}, .look = {.label = label, .kind = std::move(kind)}};
}

FieldSpec reference(const QString& column, const QString& label, KindByModel kind, const SearchListInfo& list) {
  FieldSpec field = number(column, label, std::move(kind));
  field.look.list = &list;
  return field;
}

FieldSpec eventFlag(const QString& column, const QString& label) {
  FieldSpec field = reference(column, label, VFT_EVENT, TEventSrchlst);
  field.look.isEventFlag = true;
  return field;
}

FieldSpec panelNumber(const QString& column, const QString& label) {
  return number(column, label, VFT_DROVANTEER).computed([](const Shown& shown) { return shown.value("DROVANTEERNO"); });
}

FieldSpec areaOrGroup(const QString& type, const QString& number, const QString& label) {
  return {.control = FieldControl::AreaOrGroup, .columns = {type, number}, .look = {.label = label}};
}

FieldSpec check(const QString& column, const QString& label) {
  return plain(FieldControl::Check, column, label);
}

FieldSpec combo(const QString& column, const QString& label, ListItems items) {
  return {.control = FieldControl::Combo, .columns = {column}, .look = {.label = label, .items = std::move(items)}};
}

FieldSpec lookup(const QString& column, const QString& label, const char* table) {
  return {.control = FieldControl::Combo, .columns = {column}, .look = {.label = label}, .lookup = table};
}

FieldSpec radio(const QString& column, const QString& label, ListItems items, int inRow) {
  return {.control = FieldControl::Radio,
          .columns = {column},
          .look = {.label = label, .items = std::move(items)},
          .columnsOfItems = inRow};
}

BitBox bit(const QString& caption, int bit, const QString& column) {
  return {caption, bit, column};
}

std::vector<BitBox> numberedBits(int first, int count) {
  std::vector<BitBox> all;
  for (int i = 0; i < count; ++i) all.push_back({QString::number(first + i), i});
  return all;
}

FieldSpec boxes(const QString& column, const QString& label, std::vector<BitBox> boxes, int inRow) {
  FieldSpec field = plain(FieldControl::Boxes, column, label);
  for (const BitBox& box : boxes)
    if (!box.column.isEmpty() && !field.columns.contains(box.column)) field.columns += box.column;
  field.boxes = std::move(boxes);
  field.columnsOfItems = inRow;
  return field;
}

FieldSpec areas(const QString& column, const QString& label, int first, int inRow) {
  FieldSpec field = boxes(column, label, numberedBits(first, std::min(kAreasOfWord, kLastArea - first + 1)), inRow);
  field.firstArea = first;
  return field;
}

FieldSpec time(const QString& column, const QString& label) {
  return plain(FieldControl::Time, column, label);
}

FieldSpec hourMinute(const QString& column, const QString& label) {
  return plain(FieldControl::HourMinute, column, label);
}

FieldSpec date(const QString& column, const QString& label) {
  return plain(FieldControl::Date, column, label);
}

static QStringList octets(const QString& prefix) {
  return {prefix + '3', prefix + '2', prefix + '1', prefix + '0'};
}

FieldSpec ipAddress(const QString& prefix, const QString& label) {
  return {.control = FieldControl::Address, .columns = octets(prefix), .look = {.label = label}};
}

FieldSpec subnetMask(const QString& prefix, const QString& label) {
  return {.control = FieldControl::SubnetMask, .columns = octets(prefix), .look = {.label = label}};
}

FieldSpec keyBytes(const QString& column, const QString& label) {
  return plain(FieldControl::KeyBytes, column, label, kKeyBytes);
}

FieldSpec picture(const QString& column, const QString& label) {
  return plain(FieldControl::Picture, column, label);
}

FieldSpec colour(const QString& column, const QString& label) {
  return plain(FieldControl::Colour, column, label);
}

FieldSpec detail(const QString& table, const QString& label, std::vector<FieldSpec> fields) {
  FieldSpec field = plain(FieldControl::Detail, '_' + table, label);
  field.detailTable = table;
  field.detail = std::move(fields);
  return field;
}

FieldSpec hidden(const QString& column) {
  return plain(FieldControl::Hidden, column, {});
}

FieldSpec label(const QString& name, const QString& label) {
  return plain(FieldControl::Label, name, label);
}

FieldSpec recordName(const QString& label, const SearchListInfo& list, const QString& column) {
  FieldSpec field = plain(FieldControl::RecordName, "_NAMEOF_" + column, label);
  field.look.list = &list;
  field.followed = {column};
  return field;
}

FieldSpec note(const QString& text) {
  return plain(FieldControl::Note, "_NOTE", text);
}

FieldSpec note(std::function<QString(const Shown&)> text) {
  return note("")
      .follows({}, [text](const Shown& record) { return Look{.label = text(record)}; })
      .shownWhen({{"", [text](const Shown& record) { return !text(record).isEmpty(); }}});
}

FieldSpec pushButton(const QString& name, const QString& text) {
  return plain(FieldControl::Button, name, text);
}

}  // namespace fields
