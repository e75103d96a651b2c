/*
 * Keeps what is stored for a user on each panel apart from what the operator types, and lays the
 * second over the first. load begins with a user, and readCards reads panels and cards again,
 * keeping input that still applies. setData puts input into groups_ and typed_; shownCard merges
 * typed_ over cards_ for display, and cards does so for saving. Half-typed cards make typedCard
 * throw, which shownCard catches and cards lets through. shown_ remembers what was typed over, so
 * that panelsChangedElsewhere can detect a conflict.
 */
#include "zeltlite/editors/access/users/PanelRows.h"

#include <QApplication>
#include <QPalette>
#include <utility>

#include "core/records/UserAccess.h"
#include "core/records/UserRefusal.h"
#include "core/site/TDataModule1.h"
#include "core/users/Cards.h"
#include "core/users/UserFunctions.h"
#include "windows/widgets/PlainTip.h"

namespace {

const QStringList kCardFields{"SITECODE", "CARDNO", "RAWCARDDATA", "STATUS"};  // of the columns from SiteCode on

// Takes SiteCode or a later column; an earlier one would index before the list.
const QString& fieldOf(int column) {
  return kCardFields[column - PanelRows::SiteCode];
}

bool hasModule(const Row& panel) {
  return panel.boolean("KVZINSTALLED");
}

// Of what is stored. An upload brings zeros for no card.
Row withoutZeros(const Row& stored) {
  Row card;
  for (const QString& field : kCardFields) card.append(field, stored.value(field));
  // rawDataOf decides what counts as a card. If it doesn't give back the stored text, the fields
  // of an empty card replace the stored ones.
  if (rawDataOf(card) != card.text("RAWCARDDATA")) card.merge(cardOfRawData({}, {}));
  return card;
}

// Its numbers and its raw data are one card.
bool isTyped(const Row& typed, const QString& field) {
  return field == "STATUS" ? typed.has(field) : typed.has("CARDNO") || typed.has("RAWCARDDATA");
}

bool isActive(const Row& card) {
  return CardStatus(card.integer("STATUS")) == CardStatus::Active;
}

bool isLost(const Row& card) {
  return CardStatus(card.integer("STATUS")) == CardStatus::Lost;
}

}  // namespace

std::optional<GroupKind> PanelRows::groupOf(int column) {
  if (column < AlarmGroup || column > FloorGroup) return std::nullopt;
  // Needs kGroupKinds to have the order of the three group columns.
  return kGroupKinds[size_t(column - AlarmGroup)];
}

// STATUS, for example, has index 3 in kCardFields and gives SiteCode + 3, which is Status. The
// field must be one of these or a table of groups.
int PanelRows::columnOf(const QString& field) {
  for (const int column : {AlarmGroup, DoorGroup, FloorGroup})
    if (groupKind(*groupOf(column)).table == field) return column;
  return SiteCode + int(kCardFields.indexOf(field));
}

// --- loading

void PanelRows::load(int user, const QByteArray& groups, bool isNew) {
  user_ = user;
  isNew_ = isNew;
  loaded_ = groups_ = UserGroups(groups);
  // Has to come before readCards, which would otherwise lay the previous user's input over this
  // one's cards.
  typed_.clear();
  readCards();
}

std::map<int, Row> PanelRows::cardsNow() const {
  std::map<int, Row> cards;
  // A new user has no cards yet, whatever may be stored under his number.
  if (!isNew_)
    for (const Row& card : site_.database.rows("USERSCARDS", {site_.system(), user_, kActiveCard}))
      cards[card.integer("DROVANTEERNO")] = withoutZeros(card);
  return cards;
}

// While the panels are the same the view keeps its place and selection, where taught cards go.
void PanelRows::readCards() {
  Rows panels = site_.database.select("DROVA",
                                      R"(SELECT "DROVANTEERNO", "DESCRIPTION", "KVZINSTALLED", "KVZFORMAT" FROM "DROVA"
                                         WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" BETWEEN 1 AND ?
                                         ORDER BY "SYSTEMNO", "DROVANTEERNO")",
                                      {site_.system(), UserGroups::kPanels});
  // From here cards_ is the new state and before the old one. A panel that had no card gets an
  // empty row from before[panel], so a first card counts as another one, too.
  std::map<int, Row> before = std::exchange(cards_, cardsNow());
  for (const auto& [panel, card] : cards_) {
    const auto typed = typed_.find(panel);
    const bool isAnother = rawDataOf(card) != rawDataOf(before[panel]);
    // The operator marked the old card as lost and meanwhile the panel got a new one. Without this
    // the loss would be saved for the new card.
    if (isAnother && typed != typed_.end() && isLost(typed->second)) dropTypedCard(panel);
  }
  // What was typed over stays as the operator saw it. If he typed 7 over 5 and another workplace
  // then stored 6, cards_ has 6 but shown_ still has 5, which is how the conflict is noticed.
  before = std::exchange(shown_, cards_);
  for (const auto& [panel, typed] : typed_)
    for (const QString& field : kCardFields)
      if (isTyped(typed, field)) shown_[panel].set(field, before[panel].value(field));
  if (panels == panels_) return showAll();
  beginResetModel();
  panels_ = std::move(panels);
  // Input for a deleted panel must go, since rowOf gives -1 for it and typedCard would then index
  // panels_ with that.
  std::erase_if(typed_, [this](const auto& typed) { return rowOf(typed.first) < 0; });
  endResetModel();
}

// Panels without the module show the user's number as the card number, so the cells need painting
// again.
void PanelRows::renumber(int user) {
  user_ = user;
  showAll();
}

// The entry itself may stay in typed_ with no fields left. isTyped looks at the fields, so it
// counts as nothing typed.
void PanelRows::dropTypedCard(int panel) {
  const auto typed = typed_.find(panel);
  if (typed == typed_.end()) return;
  for (const int column : {SiteCode, CardNo, RawData}) typed->second.remove(fieldOf(column));
  if (isLost(typed->second)) typed->second.remove("STATUS");  // which was meant for the card that is replaced
}

void PanelRows::showAll() {
  // Announces the whole table, because one input can change other cells: a status spreads to other
  // panels, and a group can make a status appear.
  if (!panels_.empty()) emit dataChanged(index(0, 0), index(rowCount() - 1, kColumns - 1));
}

int PanelRows::rowOf(int panel) const {
  for (int row = 0; row < rowCount(); ++row)
    if (panelNumber(row) == panel) return row;
  return -1;
}

// --- what is to be saved

std::map<int, Row> PanelRows::cards() const {
  std::map<int, Row> all = cards_;
  // Only the typed fields and what follows from them replace stored ones; a typed status, for
  // example, leaves the numbers as they are.
  for (const auto& [panel, typed] : typed_) all[panel].merge(typedCard(rowOf(panel)));
  return all;
}

std::set<int> PanelRows::panelsKeepingCard() const {
  std::set<int> keeping;
  for (const auto& [panel, typed] : typed_) {
    const Row before = storedCard(panel);
    // Goes on only where a card was stored and none is shown now. If it was taken from panel 1
    // while panel 3 still has it as active, the result is 3.
    if (rawDataOf(before).isEmpty() || !rawDataOf(shownCard(rowOf(panel))).isEmpty()) continue;
    for (int row = 0; row < rowCount(); ++row)
      if (const Row card = shownCard(row); isActive(card) && isSameCard(card, before)) keeping.insert(panelNumber(row));
  }
  return keeping;
}

// Panels without the module are left out: there the user's own number stands in for a card.
std::set<int> PanelRows::panelsWithoutCard() const {
  std::set<int> without;
  for (int row = 0; row < rowCount(); ++row)
    if (hasModule(panel(row)) && groups_.hasAnyOn(panelNumber(row)) && rawDataOf(shownCard(row)).isEmpty())
      without.insert(panelNumber(row));
  return without;
}

std::set<int> PanelRows::panelsChangedElsewhere(const UserGroups& now) const {
  std::set<int> changed;
  for (int row = 0; row < rowCount(); ++row)
    for (const GroupKind kind : kGroupKinds) {
      const int panel = panelNumber(row), shown = loaded_.at(panel, kind), typed = groups_.at(panel, kind);
      // A conflict needs three different values. With 3 loaded and 5 typed, a stored 3 is
      // unchanged and a stored 5 is what the operator wants anyway, but a stored 7 makes the panel
      // count as changed.
      if (typed != shown && now.at(panel, kind) != shown && now.at(panel, kind) != typed) changed.insert(panel);
    }
  // These are copies because [] below adds an empty row for a panel without a card. cards can
  // throw a UserRefusal here, so half-typed input has to be dealt with first.
  std::map<int, Row> shown = shown_, wanted = cards(), stored = cardsNow();
  for (const auto& [panel, typed] : typed_)
    for (const QString& field : kCardFields)
      if (const QString text = stored[panel].text(field);
          isTyped(typed, field) && text != shown[panel].text(field) && text != wanted[panel].text(field))
        changed.insert(panel);
  return changed;
}

// The same numbers are the same card, also once the panel's card format has been put right.
bool PanelRows::hasNewCard() const {
  // The comparison covers the stored cards of all panels, so typing on panel 2 the card he already
  // has on panel 1 isn't new. Neither is emptying a card.
  return std::ranges::any_of(typed_, [this](const auto& typed) {
    const Row card = shownCard(rowOf(typed.first));
    const auto numbers = numbersOf(card);
    return !rawDataOf(card).isEmpty() && std::ranges::none_of(cards_, [&](const auto& stored) {
      return isSameCard(card, stored.second) || (numbers && numbers == numbersOf(stored.second));
    });
  });
}

Row PanelRows::storedCard(int panel) const {
  const auto found = cards_.find(panel);
  return found == cards_.end() ? Row() : found->second;
}

// typed_ holds either raw data or the two numbers, and the other form is worked out here with the
// panel's row. Either conversion is needed before asReplacement, which compares raw data.
Row PanelRows::typedCard(int row) const {
  Row card = typed_.at(panelNumber(row));
  if (card.has("RAWCARDDATA"))
    card.merge(cardOfRawData(panel(row), card.text("RAWCARDDATA")));
  else if (card.has("CARDNO"))
    card.merge(cardOfNumbers(panel(row), card.text("SITECODE"), card.text("CARDNO")));
  return asReplacement(row, card);
}

// Whoever gets another card for a lost one gets in with it.
Row PanelRows::asReplacement(int row, Row card) const {
  const Row old = storedCard(panelNumber(row));
  const QString data = rawDataOf(card);
  const bool isAnother = !data.isEmpty() && data != rawDataOf(old);
  // A status that the operator chose himself wins, and typing the lost card's own data again
  // leaves it lost.
  if (isAnother && isLost(old) && !card.has("STATUS")) card.set("STATUS", int(CardStatus::Active));
  return card;
}

// --- what is shown

Row PanelRows::shownCard(int row) const {
  const int number = panelNumber(row);
  Row card = storedCard(number);
  try {
    if (typed_.contains(number)) card.merge(typedCard(row));
  } catch (const UserRefusal&) {  // it may be half typed
    // The fields of an empty card go over the stored ones first, or the old card's raw data would
    // stand beside a half-typed number.
    card.merge(cardOfRawData({}, {}));
    card.merge(typed_.at(number));
  }
  // This status is worked out for display and not put into typed_, so it disappears again when the
  // group or card that caused it is removed.
  const bool isToBeMade = !cards_.contains(number) && (groups_.hasAnyOn(number) || !rawDataOf(card).isEmpty());
  if (isToBeMade && card.isNothing("STATUS")) card.set("STATUS", int(CardStatus::Active));
  return card;
}

// What an editor starts with and setData compares against: the bare number without its name, and
// an empty text for group 0, which toInt turns back into 0.
QVariant PanelRows::value(int row, int column) const {
  if (const auto kind = groupOf(column)) {
    const int group = groups_.at(panelNumber(row), *kind);
    return group == 0 ? QString() : QString::number(group);
  }
  const QString text = column == Panel ? QString() : shownCard(row).text(fieldOf(column));
  return text == kUndefinedNumber ? QString() : text;
}

QString PanelRows::text(int row, int column) const {
  const int number = panelNumber(row);
  if (column == Panel) return QString("%1  %2").arg(number).arg(panel(row).text("DESCRIPTION"));
  if (const auto kind = groupOf(column)) return groupText(number, *kind);
  const Row card = shownCard(row);
  if (column == Status)
    return card.isNothing("STATUS") ? QString() : cardStatusName(CardStatus(card.integer("STATUS")));
  // What follows is for a panel without the module, which knows the user by its own site code and
  // his number. cardAt compares cards by these same texts, so a change of their form affects
  // typeStatus as well.
  if (hasModule(panel(row))) return card.text(fieldOf(column));
  if (column == SiteCode) return GetPanelSiteCode(site_.database, site_.system(), number);
  if (column == CardNo) return QString::number(user_);
  return doesPinReach(panel(row), user_) ? QString() : QString("No PIN above user %1").arg(kLastUserWithPin);
}

QString PanelRows::groupText(int panel, GroupKind kind) const {
  const int number = groups_.at(panel, kind);
  if (number == 0) return {};
  // A group number without a record is still shown, as in "12  Not Programmed".
  const auto group = site_.database.find(groupKind(kind).table, {site_.system(), panel, number});
  return QString("%1  %2").arg(number).arg(group ? group->text("DESCRIPTION") : "Not Programmed");
}

QVariant PanelRows::headerData(int section, Qt::Orientation orientation, int role) const {
  static const QStringList titles{"Drovanteer #", "Alarm Group", "Door Group",    "Floor Group",
                                  "Sitecode",     "Card #",      "Raw Card Data", "Status"};
  return orientation == Qt::Horizontal && role == Qt::DisplayRole ? titles[section] : QVariant();
}

// Names are looked up while the view paints, which nothing may leave by an exception.
QVariant PanelRows::data(const QModelIndex& index, int role) const try {
  if (!index.isValid()) return {};
  const bool hasName = index.column() == Panel || groupOf(index.column());  // which may be longer than its cell
  if (role == Qt::DisplayRole) return text(index.row(), index.column());
  if (role == Qt::ToolTipRole && hasName) return plainTip(text(index.row(), index.column()));
  if (role == Qt::EditRole) return value(index.row(), index.column());
  if (role == Qt::ForegroundRole && index.column() != Panel && !flags(index).testFlag(Qt::ItemIsEditable))
    return QApplication::palette().brush(QPalette::PlaceholderText);
  return {};
} catch (const DatabaseError&) {
  return role == Qt::DisplayRole ? "?" : QVariant();
}

// --- typing

Qt::ItemFlags PanelRows::flags(const QModelIndex& index) const {
  if (!index.isValid()) return {};
  const Row& row = panel(index.row());
  const int column = index.column();
  // setData asks for the same flag, so Delete, which opens no editor, can't change a closed cell
  // either.
  const bool canBeTyped = column == SiteCode || column == CardNo ? hasModule(row) && takesNumbers(row)
                          : column == RawData                    ? hasModule(row)
                                                                 : column != Panel;
  return Qt::ItemIsEnabled | Qt::ItemIsSelectable | (canBeTyped ? Qt::ItemIsEditable : Qt::NoItemFlags);
}

bool PanelRows::setData(const QModelIndex& cell, const QVariant& typed, int) {
  const int row = cell.row(), column = cell.column();
  const QString text = typed.toString();
  // The same number makes another card once the panel's card format has been put right.
  const bool isNumber = (column == SiteCode || column == CardNo) && !text.isEmpty();
  // An unchanged group, raw data or status leaves nothing in typed_, so it can't cause a conflict
  // later.
  if (!flags(cell).testFlag(Qt::ItemIsEditable) || (!isNumber && text == value(row, column).toString())) return false;
  if (const auto kind = groupOf(column))
    groups_.set(panelNumber(row), *kind, typed.toInt());
  else if (column != Status)
    typeCard(row, column, text);
  else if (!typed.isNull())
    typeStatus(row, typed.toInt());
  showAll();
  return true;
}

// A card is lost everywhere, or found again: whoever finds it tries the other buildings, too. Where it is void already
// it stays so, or its user would get in there with his next one.
void PanelRows::typeStatus(int row, int status) {
  typed_[panelNumber(row)].set("STATUS", status);
  // With the card active on panels 1 and 3 and void on 2, marking it lost on 1 changes 3 and
  // leaves 2 alone. The row itself drops out of the loop, as its new status is already set.
  const bool isLostNow = CardStatus(status) == CardStatus::Lost;
  if (!isLostNow && CardStatus(status) != CardStatus::Active) return;
  for (int other = 0; other < rowCount(); ++other)
    if ((isLostNow ? isActive : isLost)(shownCard(other)) && isSameCard(cardAt(row), cardAt(other)))
      typed_[panelNumber(other)].set("STATUS", status);
}

// As the panel knows it.
Row PanelRows::cardAt(int row) const {
  // A panel without the module gives its site code and the user's number, so a card with those
  // same numbers elsewhere can be matched with it.
  if (hasModule(panel(row))) return shownCard(row);
  return {{"SITECODE", text(row, SiteCode)}, {"CARDNO", text(row, CardNo)}};
}

// Numbers and raw data say the same, so what was typed last counts.
void PanelRows::typeCard(int row, int column, const QString& text) {
  Row card;
  // Both numbers are read before dropTypedCard removes them. After site code 12, typing card
  // number 345 thus stores 12 and 345 together; typed raw data stands alone.
  if (column != RawData) card = {{"SITECODE", value(row, SiteCode)}, {"CARDNO", value(row, CardNo)}};
  card.set(fieldOf(column), text);
  dropTypedCard(panelNumber(row));
  typed_[panelNumber(row)].merge(card);
}
