#include <QApplication>
#include <QKeyEvent>
#include <QPushButton>
#include <QRegularExpression>

#include "base/Texts.h"
#include "core/records/FreeNumbers.h"
#include "core/records/UserAccess.h"
#include "core/records/ValueKinds.h"
#include "core/users/Cards.h"
#include "core/users/StoreUser.h"
#include "core/users/UserFunctions.h"
#include "core/work/transfers/Transfers.h"
#include "core/work/transfers/UnknownRecords.h"
#include "machine/secrets/layoututil.h"
#include "windows/Listeners.h"
#include "windows/lists/PickList.h"
#include "windows/widgets/Labels.h"
#include "windows/widgets/ScrollingPage.h"
#include "windows/widgets/bound/TComboBox_M.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/access/users/DatesOption.h"
#include "zeltlite/editors/access/users/FreeFields.h"
#include "zeltlite/editors/access/users/PanelGrid.h"
#include "zeltlite/editors/access/users/UserButtons.h"
#include "zeltlite/editors/access/users/UserCopy.h"
#include "zeltlite/editors/access/users/UserDraft.h"
#include "zeltlite/editors/access/users/UserTerm.h"

namespace {

using namespace fields;

constexpr int kMaySeePins = 1;  // in OperatorOptions
constexpr QSize kCommentsSize{368, 72};
const QString kPin = "_PIN";
const QString kHiddenPin = "********";  // stands in its place, so that the edit never holds what it must not give away
const QString kGrid = "_GRID";
const QStringList BulkExclusions{"PINCARDNO", "PICTURE"};
const QStringList kNames{"FIRST_NAME", "LAST_NAME"};
// Others get these only when they were changed: else a bulk save would let in the lost, and end everybody's time.
const QStringList kPersonal{"PHONE",      "EXTENSION",  "MEMBER",   "COMMENTS", "STATUS",
                            "START_DATE", "START_TIME", "END_DATE", "END_TIME"};

QString faultOfPeriod(const Row& user, TDataModule1&) {
  const QDateTime start = startOf(user), end = endOf(user);
  return start.isValid() && end.isValid() && end <= start ? "The end must be after the start." : "";
}

SaveCheck timeHasDate(const QString& date, const QString& time) {
  return {date, [=](const Row& user, TDataModule1&) -> QString {
            const bool hasTime = !user.isNothing(time) && user.time(time) != QTime(0, 0);
            return hasTime && user.isNothing(date) ? "A time needs its date." : "";
          }};
}

const EditorSpec kUsers{
    .caption = "User Details",
    .help = 1010,
    .recordType = RecordType::User,
    .list = &TUsersSrchlst,
    .report = "DoUser_Report",
    .numberLabel = "User No.",
    .number = VFT_KVZ_USER,
    .describedInCaption = false,
    .bulkSave = "Bulk User Save",
    .pages = {{"&Details",
               {{"",
                 {text("FIRST_NAME", "FirstName"), text("LAST_NAME", "LastName"),
                  combo("DEPARTMENT", "Department", {}).neverSent(), text("PHONE", "Phone #").neverSent(),
                  text("EXTENSION", "Ext").neverSent(), text("MEMBER", "Member").neverSent(),
                  lookup("USERTYPE", "User Type", "USRTYP").initially(0),
                  lookup("STATUS", "Status", "USRSTATUS").initially(int(UserStatus::Active)),
                  text(kPin, "PIN", 10).digits(), date("START_DATE", "Start Date"), time("START_TIME", "Start Time"),
                  date("END_DATE", "End Date"), time("END_TIME", "End Time"), check("CARDONLY", "Card Only"),
                  check("LONGACCESS", "Long Access"), check("USERTRACE", "Trace"), check("PRIVILEGED", "Privileged")},
                 2},
                {"", {memo("COMMENTS", "Comments").neverSent()}},
                {"", {picture("PICTURE", "Photo").neverSent()}}}}},
    .checks = {timeHasDate("START_DATE", "START_TIME"),
               timeHasDate("END_DATE", "END_TIME"),
               {"END_DATE", faultOfPeriod}},
};

Row withoutControls(const Row& fields) {
  Row stored;
  for (const auto& [column, value] : fields)
    if (!column.startsWith('_')) stored.append(column, value);
  return stored;
}

// Users belong to the system. The declared page has what they are everywhere, the grid what they have on each panel.
class TE_UserFrm : public TZeltForm, public CardTeacher {
 public:
  TE_UserFrm(Workspace& workspace, const EditorSpec& spec);

  bool IsModified() const override;
  bool mayClose() override;

  bool isTeaching() const override { return Btn_KVZTeach->isChecked(); }
  void AssignTeachCardData(const QString& card, int user, int panel, bool fromAccessEvent, const QString& panelName,
                           const QString& userText) override;

 private:
  void arrangeDetails();
  QVariantList newKey() const override;
  QString BuildCaption() const override;
  QWidget* createCardPage();

  void loaded() override;
  void panelShown() override { rows().renumber(recordNumber()); }
  void fieldChanged(const QString& column) override;
  void transferUsers(EditorCommand command);
  void settleChanges();
  void showDepartments(const QString& chosen);
  void showPin();
  void showWhetherShutOut();
  bool letInAgain();
  void showOthersChanges();

  QString usersNotUploaded(const std::set<int>& panels, const QString& consequence) const;
  void ValidateRecord(const Row& record) override;
  QString whoElseHasNumber() const;
  QString whoElseHasCard(const std::map<int, Row>& cards) const;
  QStringList doubtsAboutCards() const;
  QStringList changedElsewhere(const Row& now) const override;
  QStringList doubts(const std::set<int>& panels) override;
  void complete(Row& changes) override;
  void WriteRecord(const Row& changes) override;
  QString warningBeforeDelete() override;
  void DeleteShownRecord() override;
  BulkCopy bulkCopy(bool onlyModified) override;
  void refusing(const std::function<void()>& work);

  bool finishEdit() override;
  void carryOut(EditorCommand command) override;
  void focusColumn(const QString& column) override;
  bool eventFilter(QObject* object, QEvent* event) override;
  void pickGroup();
  void startTeaching();
  void teach(const QString& card);

  PanelRows& rows() const { return grid_->rows(); }
  UserDraft loadedDraft() const { return {rows().loadedGroups(), rows().loadedCards(), freeFields_->loaded()}; }
  UserDraft shownDraft() const { return {rows().groups(), rows().cards(), freeFields_->values()}; }

  PanelGrid* grid_ = new PanelGrid(site());
  FreeFields* freeFields_ = new FreeFields;
  DatesOption* datesOption_ = new DatesOption(*this);
  UserButtons* buttons_ = new UserButtons(*this, [this] { settleChanges(); });
  QPushButton* Btn_KVZTeach = new QPushButton("KVZ Teach Mode");
  QLabel* shutOut_ = boldLabel("");
  int pupil_ = 0;                // the user whom cards are taught to
  bool hasBeenTaught_ = false;   // since he is shown
  bool isStatusChosen_ = false;  // by the operator
};

// --- the window

TE_UserFrm::TE_UserFrm(Workspace& workspace, const EditorSpec& spec) : TZeltForm(workspace, spec) {
  arrangeDetails();
  pages().addTab(createCardPage(), "&Groups and Cards");
  pages().addTab(new ScrollingPage(freeFields_), "User Def&ined");
  layout()->addWidget(datesOption_);
  layout()->addWidget(buttons_);
  connect(&site().refresh, &TStdRefreshMsgSender::refresh, this, &TE_UserFrm::showOthersChanges);
  connect(&database(), &TMyDatabase::changedElsewhere, this, &TE_UserFrm::showOthersChanges);
}

// The photo stands beside the other details, so that the page fits a small screen.
void TE_UserFrm::arrangeDetails() {
  pages().field("COMMENTS").widget->setFixedSize(kCommentsSize);
  QWidget* photo = pages().field("PICTURE").widget->parentWidget();
  auto* page = static_cast<QBoxLayout*>(photo->parentWidget()->layout());
  page->removeWidget(photo);
  static_cast<QGridLayout*>(photo->layout())->setColumnMinimumWidth(0, 0);
  auto* details = new QVBoxLayout;
  while (QLayoutItem* item = page->takeAt(0)) details->addItem(item);
  page->setDirection(QBoxLayout::LeftToRight);
  page->addLayout(details);
  page->addSpacing(24);
  page->addWidget(photo, 1, Qt::AlignTop);
}

// A number is free once all panels have deleted its last user: what they still tell of him would be said of the next.
QVariantList TE_UserFrm::newKey() const {
  const QVariantList key = TZeltForm::newKey();
  const std::set<int> leaving = site().queue.usersToDelete(system());
  std::optional<int> free = key.last().toInt();
  while (free && leaving.contains(*free)) {
    int next = *free;
    while (leaving.contains(next)) ++next;
    free = firstFreeNumber(database(), table(), {system()}, {next, ValueKind(VFT_KVZ_USER).maximum});
  }
  return free ? QVariantList{system(), *free} : key;
}

// With the whole name, not the short one of DESCRIPTION.
QString TE_UserFrm::BuildCaption() const {
  const QString name = isNew() ? QString() : fullNameOf(stored());
  return TZeltForm::BuildCaption() + (name.isEmpty() ? name : " (" + name + ')');
}

QWidget* TE_UserFrm::createCardPage() {
  auto* choose = new QPushButton("Choose Group...");
  auto* teaching = new QLabel(
      "Hold a card to the teach reader (see Admin, Drovanteer): it goes into the selected rows, and is saved.");
  teaching->hide();
  Btn_KVZTeach->setObjectName("Btn_KVZTeach");
  Btn_KVZTeach->setCheckable(true);
  Btn_KVZTeach->setFocusPolicy(Qt::TabFocus);  // or a stray space would teach the next stranger's card
  auto* page = new QWidget;
  auto* all = new QVBoxLayout(page);
  auto* below = new QHBoxLayout;
  shutOut_->setObjectName("ShutOut");
  all->setContentsMargins(0, 8, 0, 0);
  all->addWidget(grid_, 1);
  all->addLayout(below);
  for (QWidget* widget : std::initializer_list<QWidget*>{choose, Btn_KVZTeach, teaching}) below->addWidget(widget);
  below->addSpacing(8);
  below->addWidget(shutOut_);
  below->addStretch(1);

  connect(&rows(), &PanelRows::dataChanged, this, &TE_UserFrm::showWhetherShutOut);
  connect(&rows(), &PanelRows::dataChanged, this, [this] {
    if (!isInStep()) letInAgain();  // nobody sees it behind the question of a save
  });
  const auto pick = [this] { attempt([&] { pickGroup(); }); };
  connect(grid_, &PanelGrid::pickWanted, this, pick);
  connect(choose, &QPushButton::clicked, this, pick);
  connect(grid_->selectionModel(), &QItemSelectionModel::currentChanged, choose,
          [choose](const QModelIndex& cell) { choose->setEnabled(PanelRows::groupOf(cell.column()).has_value()); });
  connect(Btn_KVZTeach, &QPushButton::toggled, teaching, &QLabel::setVisible);
  connect(Btn_KVZTeach, &QPushButton::toggled, shutOut_, &QLabel::setHidden);  // there is room for one
  connect(&rows(), &PanelRows::modelReset, Btn_KVZTeach, [this] {
    if (grid_->currentPanel() == 0) Btn_KVZTeach->setChecked(false);  // its panel is gone
  });
  connect(Btn_KVZTeach, &QPushButton::clicked, this, [this](bool isDown) {
    if (isDown) attempt([&] { startTeaching(); });
  });
  return page;
}

bool TE_UserFrm::finishEdit() {
  grid_->finishEdit();
  return TZeltForm::finishEdit();
}

bool TE_UserFrm::mayClose() {
  attempt([this] { grid_->finishEdit(); });  // a step, like every other that can lead to a save
  datesOption_->finishDownloads();
  return TZeltForm::mayClose();
}

void TE_UserFrm::carryOut(EditorCommand command) {
  if (command == EditorCommand::Search && focusWidget() == grid_ && PanelRows::groupOf(grid_->currentIndex().column()))
    return pickGroup();
  if (command != EditorCommand::Upload && command != EditorCommand::Download) return TZeltForm::carryOut(command);
  ConfirmSaveChanges();
  transferUsers(command);
}

// A range may hold as many as "All", and is queued in steps like that.
void TE_UserFrm::transferUsers(EditorCommand command) {
  const DeviceRange range =
      askTransfer(command, {.v8 = VFT_KVZ_USER, .drovanteer10 = VFT_KVZ_USER},
                  {.panel = grid_->currentPanel(), .first = recordNumber(), .last = recordNumber()});
  // It would bring back long afterwards who was deleted meanwhile.
  if (command == EditorCommand::Upload && range.panel != 0 && panelRecord(range.panel).integer("MODE") <= 0)
    throw Refusal{QString("Drovanteer %1 is out of use: its Mode is \"None\".").arg(range.panel)};
  if (const std::set<int> unseen = panelsToUploadFirst(site(), {{RecordType::User}}, range.panel);
      command == EditorCommand::Download && range.all && !unseen.empty() &&
      !confirm(usersNotUploaded(unseen, "The download deletes users who are only there.\n\nDownload anyway?"),
               Buttons::NoByDefault))
    throw Stopped();
  TCommand request(site(), RecordType::User);
  if (command == EditorCommand::Upload || range.all || range.first == range.last)
    return transfer(command, request, range);
  const Transfer::Part users{
      .direction = TransferDirection::Download, .type = RecordType::User, .first = range.first, .last = range.last};
  queueTransfer(site(), {.parts = {users}, .panel = range.panel});
}

void TE_UserFrm::settleChanges() {
  if (!finishEdit()) throw Stopped();
  ConfirmSaveChanges();
}

void TE_UserFrm::focusColumn(const QString& column) {
  if (column != kGrid) return TZeltForm::focusColumn(column);
  pages().showPageOf(grid_);
  grid_->setFocus();
}

// Escape leaves a cell before it closes the window.
bool TE_UserFrm::eventFilter(QObject* object, QEvent* event) {
  const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
  if (isKey && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape && grid_->isTypedInto()) return false;
  return TZeltForm::eventFilter(object, event);
}

void TE_UserFrm::pickGroup() {
  grid_->finishEdit();
  const QPersistentModelIndex cell = grid_->currentIndex();
  const auto kind = PanelRows::groupOf(cell.column());
  if (!kind) return;
  const QPointer<TE_UserFrm> self(this);
  const auto group =
      pickFixed(workspace(), *groupKind(*kind).list, grid_->currentPanel(), this, cell.data(Qt::EditRole).toInt());
  if (!self || !group) throw Stopped();
  rows().setData(cell, group->device);
  grid_->setFocus();
}

// --- showing a user

void TE_UserFrm::loaded() {
  hasBeenTaught_ = isStatusChosen_ = false;
  if (isNew() || recordNumber() != pupil_) Btn_KVZTeach->setChecked(false);
  showDepartments(isNew() ? QString() : stored().text("DEPARTMENT"));
  showPin();
  grid_->dropEdit();
  rows().load(recordNumber(), isNew() ? QByteArray() : stored().bytes("GROUPS"), isNew());
  // The same keys fill in one new user after the other. Several rows stay selected for their cards.
  if (isNew() && grid_->selectedRows().size() < 2) grid_->setCurrentIndex(rows().index(0, PanelRows::AlarmGroup));
  freeFields_->showTitles(database().find("USRDEFLD", {system()}).value_or(Row()));
  freeFields_->load(isNew() ? Row() : database().find("USRDEINF", key()).value_or(Row()));
  datesOption_->LoadSendStartEndOption();
  buttons_->setUser(isNew() ? 0 : recordNumber());
  showWhetherShutOut();
}

// His status and dates stand on another page than his groups and cards.
void TE_UserFrm::showWhetherShutOut() {
  const Row user = pages().values();
  const bool isShutOut = statusOf(user) != UserStatus::Active || hasEnded(user);
  const bool hasGroups = rows().groups() != UserGroups();
  const std::set<int> lacking = pages().text(kPin).isEmpty() ? rows().panelsWithoutCard() : std::set<int>();
  shutOut_->setText(isShutOut          ? "Nothing lets this user in: see Status and End Date on Details."
                    : !hasGroups       ? "Nothing lets this user in without a group."
                    : !lacking.empty() ? QString("No card and no PIN for Drovanteer %1.").arg(listed(lacking))
                                       : "");
}

// Another card is meant to let in who was lost, unless the operator has chosen his status. True when it turns to Active
// only now: then no save goes on before that was seen.
bool TE_UserFrm::letInAgain() {
  if (isNew() || isStatusChosen_ || statusOf(stored()) != UserStatus::Lost) return false;
  const UserStatus status = hasBeenTaught_ || rows().hasNewCard() ? UserStatus::Active : UserStatus::Lost;
  if (pages().number("STATUS") == int(status)) return false;
  pages().setValue("STATUS", int(status));
  isStatusChosen_ = false;  // not by the operator: it holds for this user alone
  return status == UserStatus::Active;
}

// A user keeps his department's name, also when there is no such department any more.
void TE_UserFrm::showDepartments(const QString& chosen) {
  const QString own = isNew() ? QString() : stored().text("DEPARTMENT");
  QStringList names{own, chosen};
  for (const Row& department :
       database().select("DEPARTMENT", R"(SELECT "DESCRIPTION" FROM "DEPARTMENT" WHERE "SYSTEMNO" = ?)", {system()}))
    names += department.text("DESCRIPTION");
  names.removeAll(QString());
  names.removeDuplicates();
  names.sort(Qt::CaseInsensitive);
  ListItems items{{QVariant(), "(none)"}};
  for (const QString& name : names) items.push_back({name, name});
  auto* departments = pages().control<TComboBox_M>("DEPARTMENT");
  const QSignalBlocker silent(departments);
  departments->setItems(items);
  departments->setCurrentIndex(int(names.indexOf(chosen)) + 1);
}

void TE_UserFrm::showPin() {
  const bool maySee = site().session.OperatorOptions & kMaySeePins;
  const QString pin = isNew() ? QString() : stored().text("PINCARDNO");
  auto* edit = pages().control<TVEdit>(kPin);
  edit->setSecret(!maySee);
  edit->setValue(maySee || pin.isEmpty() ? DecodeOperatorPassword(pin) : kHiddenPin);
}

// The base watches the user's own row. These can change without it.
void TE_UserFrm::showOthersChanges() {
  if (key().isEmpty()) return;
  attempt([&] {
    datesOption_->LoadSendStartEndOption();
    if (!QApplication::activePopupWidget()) showDepartments(pages().text("DEPARTMENT"));
    freeFields_->showTitles(database().find("USRDEFLD", {system()}).value_or(Row()));
    if (!grid_->isTypedInto()) rows().readCards();
    if (!isNew() && freeFields_->values() == freeFields_->loaded())
      freeFields_->load(database().find("USRDEINF", key()).value_or(Row()));
  });
}

void TE_UserFrm::fieldChanged(const QString& column) {
  if (column == "STATUS") isStatusChosen_ = true;
  if (column == "END_DATE") pages().setValue("END_TIME", endTimeOn(pages().value(column), pages().value("END_TIME")));
  showWhetherShutOut();
}

// --- saving

bool TE_UserFrm::IsModified() const try {
  if (TZeltForm::IsModified() || grid_->isTypedInto()) return true;
  const UserChange change = changeOf(loadedDraft(), shownDraft());
  return !change.fields.isEmpty() || !change.cards.empty() || !change.freeFields.isEmpty();
} catch (const UserRefusal&) {
  return true;  // a card is half typed
}

// Of a new panel the rest is wanted too: an upload of the users brings no areas and alarm groups, by which they go.
QString TE_UserFrm::usersNotUploaded(const std::set<int>& panels, const QString& consequence) const {
  const bool lacksDoors = !panelsWithUnseen(site(), {{RecordType::DoorController}}).empty();
  return notUploaded(
      panels, QString("File, Upload from Drovanteer(s), ") + (lacksDoors ? "Installer & Users" : "Users"), consequence);
}

// Not among the declared checks, which a bulk save asks too: panels hold most users without a name.
void TE_UserFrm::ValidateRecord(const Row& record) {
  if (letInAgain())
    throw Refusal{"The new card turns this user's status from Lost to Active. Save again if that is right.", "STATUS"};
  if (fullNameOf(record).isEmpty()) throw Refusal{"A user needs a first or a last name.", "FIRST_NAME"};
  if (pages().changes().text(kPin).contains(QRegularExpression("[^0-9]")))
    throw Refusal{"A PIN is up to ten digits.", kPin};
  if (pages().changes().has("END_TIME") && record.isNothing("END_TIME"))
    pages().setValue("END_TIME", endTimeOn(record.value("END_DATE"), {}));
  const bool isLetIn = isNew() || pages().changes().text("STATUS") == statusText(UserStatus::Active);
  if (isLetIn && hasEnded(pages().values()))
    throw Refusal{"The end is already over, so this user would never be let in.", "END_DATE"};
}

// Numbers are given anew: who has the shown one by now, when it isn't the shown person.
QString TE_UserFrm::whoElseHasNumber() const {
  const auto now = database().find(table(), key());
  if (!now || fullNameOf(*now) == (isNew() ? QString() : fullNameOf(stored()))) return {};
  return QString("User %1 was changed meanwhile: he is %2 now.").arg(QString::number(recordNumber()), fullNameOf(*now));
}

// Who has one of these cards on another panel. Where he has it on the same one, the save is refused.
QString TE_UserFrm::whoElseHasCard(const std::map<int, Row>& cards) const {
  QString other;
  for (const auto& [panel, card] : cards) {
    const QString raw = rawDataOf(card);
    if (raw.isEmpty()) continue;
    if (FindUserByRawCardData(database(), system(), raw, recordNumber(), panel) != kNobody) return {};
    if (other.isEmpty()) other = otherOwnerOfCard(database(), system(), raw, recordNumber());
  }
  return other.isEmpty() ? other : other + ", and opens there for him alone.";
}

QStringList TE_UserFrm::doubtsAboutCards() const {
  const std::map<int, Row> cards = changeOf(loadedDraft(), shownDraft()).cards;
  const bool isGivenCard =
      std::ranges::any_of(cards, [](const auto& card) { return !rawDataOf(card.second).isEmpty(); });
  const Row user = pages().values();
  QStringList all{whoElseHasCard(cards)};
  if (isGivenCard && (hasEnded(user) || hasEnded(user, UserStatus::Expired)))
    all.prepend("The end is already over, so this user isn't let in with any card.");
  if (const std::set<int> keeping = rows().panelsKeepingCard(); !keeping.empty())
    all += QString("On Drovanteer %1 this user keeps the card that you have taken away.").arg(listed(keeping));
  return all;
}

QStringList TE_UserFrm::changedElsewhere(const Row& now) const {
  QStringList all = TZeltForm::changedElsewhere(now);
  const QString pin = now.text("PINCARDNO");
  if (pages().changes().has(kPin) && pin != stored().text("PINCARDNO") &&
      DecodeOperatorPassword(pin) != pages().text(kPin))
    all += "PIN";
  if (const std::set<int> panels = rows().panelsChangedElsewhere(UserGroups(now.bytes("GROUPS"))); !panels.empty())
    all += "Groups and Cards of Drovanteer " + listed(panels);
  return all;
}

// What was typed for one person must not let in another. And he goes to all panels, in the place of whoever has his
// number there.
QStringList TE_UserFrm::doubts(const std::set<int>& panels) {
  const std::set<int> unseen = panelsWithUnseen(site(), {{RecordType::User}});
  QStringList all;
  refusing([&] {
    all = TZeltForm::doubts(panels);
    if (!isNew()) all += whoElseHasNumber();
    all += doubtsAboutCards();
  });
  return all << usersNotUploaded(
             unseen, "Whoever has this number there is replaced, and not let in any more." +
                         QString(isNew() ? "" : " A card that is shown here, but was taken away there, opens again."));
}

void TE_UserFrm::complete(Row& changes) {
  if (changes.has(kPin)) changes.set("PINCARDNO", EncodeOperatorPassword(changes.text(kPin)));
}

// One who was deleted meanwhile comes back as he is shown.
void TE_UserFrm::WriteRecord(const Row& changes) {
  const auto user = database().find(table(), key());
  if (user && isNew()) throw Refusal{"There is already a record with this number.", "DEVICENO"};
  refusing([&] {
    const UserGroups groupsNow((user ? *user : Row()).bytes("GROUPS"));
    UserChange change = changeOf(user ? loadedDraft() : UserDraft(), shownDraft(), groupsNow);
    Row fields = user || isNew() ? Row() : stored();
    fields.remove("GROUPS");
    for (const Row& part : {change.fields, withoutControls(changes)}) fields.merge(part);
    // Who is created again in a new term begins as Active, like any other.
    const bool hasLaterEnd = hasEnded(stored(), UserStatus::Expired) && !hasEnded(fields, UserStatus::Expired);
    if (!user && hasLaterEnd && !changes.has("STATUS")) fields.remove("STATUS");
    change.number = recordNumber();
    change.fields = fields;
    storeUser(site(), change);
  });
}

// Nobody would look for him in a fire. And his number may be somebody else's on a panel that nobody has asked.
QString TE_UserFrm::warningBeforeDelete() {
  const QString unseen = usersNotUploaded(panelsWithUnseen(site(), {{RecordType::User}}),
                                          "Whoever has this number there is deleted, and not let in any more.");
  const Row user = database().find(table(), key()).value_or(Row());
  if (user.integer("LSTDR_REGION") == 0) return unseen;
  return QString(
             "This user was last seen in region %1 (%2). Once deleted he is missing on the muster list, even if he is "
             "still there.")
             .arg(user.text("LSTDR_REGION"), user.dateTime("LSTDR_TIME").toString("dd/MM/yyyy HH:mm:ss")) +
         (unseen.isEmpty() ? "" : "\n\n") + unseen;
}

void TE_UserFrm::DeleteShownRecord() {
  if (const QString other = whoElseHasNumber(); !other.isEmpty()) throw Refusal{other};
  refusing([&] { deleteUser(site(), recordNumber()); });
}

void TE_UserFrm::refusing(const std::function<void()>& work) try { work(); } catch (const UserRefusal& refusal) {
  if (refusal.panel() == 0) throw Refusal{refusal.text()};
  if (refusal.field() == "PINCARDNO") throw Refusal{refusal.text(), kPin};
  grid_->goTo(refusal.panel(), refusal.field());
  throw Refusal{refusal.text(), kGrid};
}

BulkCopy TE_UserFrm::bulkCopy(bool onlyModified) {
  BulkCopy copy = TZeltForm::bulkCopy(onlyModified);
  for (const QString& column : BulkExclusions) copy.fields.remove(column);
  if (!isStatusChosen_) copy.fields.remove("STATUS");
  const UserGroups before = rows().loadedGroups(), after = rows().groups();
  if (!onlyModified || after != before) copy.fields.set("GROUPS", after.bytes());
  UserCopy user{.fields = copy.fields, .kept = kNames};
  for (const QString& column : kPersonal)
    if (!pages().changes().has(column)) user.kept += column;
  if (onlyModified) {
    user.groups = std::pair(before, after);
    if (isAnyGroupTaken(before, after)) copy.remark = "Users who have another group keep it.";
  }
  user.letsInExpired =
      user.mayLetInExpired(site()) &&
      confirm("Some users have expired. Let in again those whose new dates include today?", Buttons::NoByDefault);
  copy.write = [&site = site(), user](const QVariantList& key, const Row& fields) {
    try {
      user.giveTo(site, key.back().toInt(), fields);
    } catch (const UserRefusal& refusal) {
      throw Refusal{refusal.text()};
    }
  };
  return copy;
}

// --- teach mode

// A card comes when it will, and then nothing can be asked: so the user must be stored already.
void TE_UserFrm::startTeaching() {
  Btn_KVZTeach->setChecked(false);
  if (const QString refusal = workspace().lineRefusal(); !refusal.isEmpty()) throw Refusal{refusal};
  if (!finishEdit()) return;
  if (isNew()) ConfirmSaveChanges();
  if (isNew()) throw Refusal{"Save the user before cards are taught."};
  pupil_ = recordNumber();
  Btn_KVZTeach->setChecked(true);
}

// A card that the panel knows comes as the passage of its user. The log names whoever gets it, not who had it.
void TE_UserFrm::AssignTeachCardData(const QString& taught, int user, int panel, bool fromAccessEvent, const QString&,
                                     const QString&) {
  if (!isTeaching()) return;
  if (fromAccessEvent && user != recordNumber() && panel == grid_->currentPanel())
    return site().shell.ShowMessageWindow(
        QString("KVZTeach:\r\nData gathered from KVZ already exists.\r\n(User %1, Drovanteer %2)")
            .arg(user)
            .arg(panel));
  const QString card =
      fromAccessEvent ? rawDataOf(database().find("USERSCARDS", {system(), user, kActiveCard, panel}).value_or(Row()))
                      : rawDataOf({{"RAWCARDDATA", taught}});
  if (card.isEmpty()) throw UserRefusal(QString("No card data is known for what Drovanteer %1 has read.").arg(panel));
  teach(card);
  site().events.AddOperatorEvent(
      panel, QString("KVZ Teach Mode: (%1) assigned to User %2 (%3), Drova %4")
                 .arg(card, QString::number(recordNumber()), fullNameOf(stored()), QString::number(panel)));
}

// Only the card is stored. What the operator is typing meanwhile stays unsaved.
void TE_UserFrm::teach(const QString& card) {
  UserChange change{.number = recordNumber()};
  for (const int row : grid_->selectedRows()) {
    if (!rows().panel(row).boolean("KVZINSTALLED"))
      throw UserRefusal(QString("Drovanteer %1 has no KVZ, so it takes no card data.").arg(rows().panelNumber(row)));
    change.cards[rows().panelNumber(row)] = rows().asReplacement(row, cardOfRawData(rows().panel(row), card));
  }
  Transaction transaction(database());
  const auto now = database().find(table(), key());
  if (!now || fullNameOf(*now) != fullNameOf(stored()))
    throw UserRefusal("This user has been deleted or renamed meanwhile.");
  storeUser(site(), change);
  transaction.commit();
  Btn_KVZTeach->setChecked(false);  // the next card at that reader may be a stranger's
  for (const auto& [panel, fields] : change.cards) rows().dropTypedCard(panel);
  grid_->dropEdit();
  hasBeenTaught_ = true;
  rows().readCards();
  NotifyOtherForms();
  if (const QString other = whoElseHasCard(change.cards); !other.isEmpty()) site().shell.ShowMessageWindow(other);
}

}  // namespace

extern const WindowSpec kUserEditor = single(editor<TE_UserFrm>("TE_UserFrm", kUsers));
