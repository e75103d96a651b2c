#include "zeltlite/monitoring/TAlarmRespFrm.h"

#include <QApplication>
#include <QBoxLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QWindow>

#include "core/site/Failures.h"
#include "core/site/TDataModule1.h"
#include "core/work/InputHelp.h"
#include "database/TFlushTable.h"
#include "windows/Workspace.h"
#include "windows/dialogs/Questions.h"
#include "windows/program/Box.h"
#include "windows/widgets/FittedPicture.h"
#include "windows/widgets/Pictures.h"
#include "windows/widgets/bound/TMemo_M.h"
#include "zeltlite/maps/MapWindows.h"
#include "zeltlite/shell/KeepClear.h"
#include "zeltlite/shell/dialogs/TFailDialog.h"

namespace {

// Types of events that name a user, in the bytes DATA5 and DATA6.
constexpr std::pair<int, int> kUserEvents[] = {{6, 12},    {39, 42},   {53, 56},   {130, 131}, {134, 135}, {139, 149},
                                               {152, 156}, {162, 164}, {192, 193}, {201, 201}, {203, 208}};

bool namesUser(int eventType) {
  return std::ranges::any_of(kUserEvents,
                             [=](auto range) { return eventType >= range.first && eventType <= range.second; });
}

QString dateText(const Row& alarm) {
  return alarm.dateTime("ALARMDATE").toString("dd/MM/yyyy HH:mm:ss");
}

constexpr int kPhotoWidth = 150;
constexpr int kPhotoHeight = 180;

constexpr int kMoment = 1000;
constexpr int kGlance = 500;

}  // namespace

TAlarmRespFrm::TAlarmRespFrm(Workspace& workspace)
    : workspace_(workspace),
      site_(workspace.site()),
      date_(new QLabel),
      details_(new QLabel),
      photo_(new QLabel),
      help_(new QPlainTextEdit),
      response_(new TMemo_M),
      ack_(new QPushButton("&Ack")),
      ackAll_(new QPushButton("Ack A&ll")),
      map_(new QPushButton("&Map")) {
  resize(460, 460);
  QFont large = font();
  large.setPointSizeF(large.pointSizeF() * 1.3);
  large.setBold(true);
  details_->setFont(large);
  details_->setWordWrap(true);
  details_->setTextFormat(Qt::PlainText);
  photo_->setFixedSize(kPhotoWidth, kPhotoHeight);
  photo_->setAlignment(Qt::AlignCenter);
  photo_->setFrameShape(QFrame::StyledPanel);
  photo_->setWordWrap(true);
  help_->setReadOnly(true);
  help_->setFocusPolicy(Qt::TabFocus);  // what is typed after a click on it is the response
  help_->setPlaceholderText("There are no instructions for this alarm.");
  response_->setPlaceholderText("What has been done about it");

  auto* top = new QHBoxLayout;
  top->addWidget(new QLabel("Date : "));
  top->addWidget(date_, 1);
  for (const auto& [picture, hint, place] :
       {std::tuple{Picture::First, "First Alarm", Place::First},
        std::tuple{Picture::Prior, "Previous Alarm", Place::Previous},
        std::tuple{Picture::Next, "Next Alarm", Place::Next}, std::tuple{Picture::Last, "Last Alarm", Place::Last}}) {
    auto* button = new QPushButton(icon(picture), {});
    button->setToolTip(hint);
    button->setAccessibleName(hint);
    button->setAutoDefault(false);
    button->setFocusPolicy(Qt::TabFocus);
    connect(button, &QPushButton::clicked, this, [this, place] { go(place); });
    top->addWidget(button);
  }
  auto* texts = new QVBoxLayout;
  texts->addWidget(details_);
  texts->addWidget(help_, 1);
  auto* middle = new QHBoxLayout;
  middle->addLayout(texts, 1);
  middle->addWidget(photo_, 0, Qt::AlignTop);
  auto* responseLabel = new QLabel("&Response");
  responseLabel->setBuddy(response_);
  auto* cancel = new QPushButton("&Cancel");
  auto* buttons = new QHBoxLayout;
  for (QPushButton* button : {ack_, map_, cancel, ackAll_}) {
    button->setAutoDefault(false);
    button->setFocusPolicy(Qt::TabFocus);  // or a space in the response to the next alarm would press it
    buttons->addWidget(button);
  }
  auto* layout = new QVBoxLayout(this);
  layout->addLayout(top);
  layout->addLayout(middle, 3);
  layout->addWidget(responseLabel);
  layout->addWidget(response_, 2);
  layout->addLayout(buttons);

  connect(ack_, &QPushButton::clicked, this, [this] {
    if (const auto number = shownNumber()) acknowledge({*number});
  });
  // An alarm stays that came while the operator wrote about the one that is shown: he may not have looked up.
  connect(ackAll_, &QPushButton::clicked, this, [this] {
    std::vector<int> numbers = site_.alarms.numbers();
    std::erase_if(numbers, [this](int number) { return number < newestSeen_; });
    acknowledge(numbers);
  });
  connect(map_, &QPushButton::clicked, this, &TAlarmRespFrm::showOnMap);
  connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
  connect(&site_.alarms, &PendingAlarms::changed, this, &TAlarmRespFrm::alarmsChanged);
  connect(&site_.alarms, &PendingAlarms::currentChanged, this, &TAlarmRespFrm::showAlarm);

  showCount();
  const int current = site_.alarms.current();
  showAlarm(site_.alarms.find(current) ? current : site_.alarms.newest());
  response_->setFocus();
}

TAlarmRespFrm::~TAlarmRespFrm() {
  keepResponse();
}

// A new alarm takes the place of one that another workplace has dealt with, unless somebody writes about that.
bool TAlarmRespFrm::makeRoom() {
  if (isPending() || response_->document()->isModified()) return false;
  unread_.setRemainingTime(kMoment);
  return true;
}

// From behind another program or the help. On Xfce a window that is only raised gets the keyboard, too.
void TAlarmRespFrm::comeForward() {
  const QRect area = geometry();
  const auto places = {area.center(), area.topLeft(), area.topRight(), area.bottomLeft(), area.bottomRight()};
  if (std::ranges::all_of(places, [this](QPoint at) { return QApplication::topLevelAt(at) == this; })) return;
  const QPoint place = windowHandle()->framePosition();  // on a busy desktop pos() can lack the frame
  const auto shown = std::exchange(alarm_, {});          // or hiding it would store what is half written
  hide();
  alarm_ = shown;
  windowHandle()->setFramePosition(place);
  setAttribute(Qt::WA_Moved);  // or it would come in the middle again
  setAttribute(Qt::WA_ShowWithoutActivating);
  show();
  raise();  // KDE leaves it below the window in use
  keepQuestionInFront();
}

bool TAlarmRespFrm::event(QEvent* event) {
  if (event->type() == QEvent::WindowActivate) hasJustCome() ? setFocus() : response_->setFocus();
  return QDialog::event(event);
}

// The screen's own window is asked before a click gives the keyboard to what is there.
bool TAlarmRespFrm::eventFilter(QObject* receiver, QEvent* event) {
  const bool isClick = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
  if (isClick && hasJustCome()) return true;
  if (isClick && hasFocus()) response_->setFocus();
  return QDialog::eventFilter(receiver, event);
}

// By itself. For a moment it takes neither clicks nor text: they were meant for what it covers.
bool TAlarmRespFrm::hasJustCome() const {
  return testAttribute(Qt::WA_ShowWithoutActivating) && !unseen_.hasExpired();
}

void TAlarmRespFrm::showEvent(QShowEvent* event) {
  QDialog::showEvent(event);  // gives it its place
  if (event->spontaneous()) return;
  if (testAttribute(Qt::WA_ShowWithoutActivating)) {
    unread_ = unseen_ = QDeadlineTimer(kMoment);
    windowHandle()->installEventFilter(this);
  }
  leaveInSight();
}

// The response stays in sight until it can be stored.
void TAlarmRespFrm::reject() {
  if (keepResponse()) QDialog::reject();
}

void TAlarmRespFrm::hideEvent(QHideEvent* event) {
  keepResponse();
  QDialog::hideEvent(event);
}

void TAlarmRespFrm::showOnMap() {
  if (!alarm_) return;
  if (!site_.alarms.hasMap(alarm_->integer("ALARMNUMBER")))
    return showInformation(this, "No Map Exists for this Device!");
  // This window also comes while the one with the map is minimised.
  if (QWidget* main = parentWidget(); main->isMinimized())
    main->setWindowState(main->windowState() & ~Qt::WindowMinimized);
  ShowDeviceOnMap(workspace_, Opening::WithKeyboard);
  leaveInSight();
}

// The alarm's icon on the map, and the commands that have failed.
void TAlarmRespFrm::leaveInSight() {
  std::vector<QRect> others{alarmOnScreen(workspace_)};
  for (const auto* list : parentWidget()->findChildren<TFailDialog*>())
    if (list->isVisible()) others.push_back(list->frameGeometry());
  keepClearOf(*this, others);
}

// In another system the same number is another alarm.
std::optional<int> TAlarmRespFrm::shownNumber() const {
  if (!alarm_ || alarm_->integer("SYSTEMNO") != site_.system()) return std::nullopt;
  return alarm_->integer("ALARMNUMBER");
}

bool TAlarmRespFrm::isPending() const {
  const auto number = shownNumber();
  return number && site_.alarms.find(*number);
}

bool TAlarmRespFrm::keepResponse() try {
  LogAlarmResponse();
  return true;
} catch (const DatabaseError& error) {
  tellFailure(site_.shell, error, "The response could not be stored.");
  return false;
}

// The event log names who acknowledges the alarm, and that may be another by then.
void TAlarmRespFrm::LogAlarmResponse() {
  const QString text = response_->toPlainText();
  const QString& writer = site_.session.OperatorName;
  storeResponse(text.isEmpty() || writer.isEmpty() ? text : QString("%1 (%2)").arg(text, writer));
}

void TAlarmRespFrm::storeResponse(const QString& text) {
  if (alarm_ && response_->document()->isModified())
    showResponse(site_.alarms.storeResponse(alarm_->integer("SYSTEMNO"), alarm_->integer("ALARMNUMBER"), known_, text));
}

void TAlarmRespFrm::showResponse(const QString& text) {
  known_ = text;
  if (response_->toPlainText() != text) {
    response_->setPlainText(text);
    response_->moveCursor(QTextCursor::End);  // whoever is the next to write goes on there
  }
  response_->document()->setModified(false);
}

void TAlarmRespFrm::showAlarm(int number) {
  if (shownNumber() == number) return;
  LogAlarmResponse();
  alarm_ = site_.alarms.find(number);
  newestSeen_ = std::min(number, site_.alarms.newestTold());
  for (QWidget* button : {ack_, ackAll_}) button->setEnabled(alarm_.has_value());
  map_->setEnabled(alarm_ && workspace_.allowed("TMapsFrm"));
  response_->setEnabled(alarm_.has_value());
  const Row alarm = alarm_.value_or(Row());
  date_->setText(dateText(alarm));
  details_->setText(alarm_ ? alarm.text("ALARMDETAILS") : "No alarm is pending.");
  help_->setPlainText(inputHelp(site_.database, alarm));
  showResponse(alarm_ ? site_.alarms.response(number) : QString());
  showUser(alarm);
  if (alarm_) site_.alarms.setCurrent(number);
}

// Whoever goes on with one alarm, or reads something else beside it, must see that others have come.
void TAlarmRespFrm::showCount() {
  const int pending = site_.alarms.count();
  setWindowTitle("Alarm Acknowledgements" + (pending > 1 ? QString(" - %1 pending").arg(pending) : QString()));
}

void TAlarmRespFrm::showUser(const Row& alarm) {
  photo_->clear();
  photo_->setText("<no image available>");
  if (alarm.isNothing("DATA5") || alarm.isNothing("DATA6") || !namesUser(alarm.integer("DATA1"))) return;
  const int user = alarm.integer("DATA5") + 256 * alarm.integer("DATA6");
  const auto record = site_.database.find("USERS", {site_.system(), user});
  const QByteArray stored = record ? record->bytes("PICTURE") : QByteArray();
  const QPixmap photo = fittedPhoto(stored, {kPhotoWidth, kPhotoHeight}, *this);
  if (!photo.isNull()) photo_->setPixmap(photo);
}

void TAlarmRespFrm::go(Place place) {
  TFlushTable pending(site_.database, "ALARMAC");
  pending.setRange({site_.system()});
  pending.setFields({});
  bool found = false;
  if (place == Place::First) found = pending.first();
  if (place == Place::Last) found = pending.last();
  if (place == Place::Previous || place == Place::Next) {
    if (!alarm_) return;
    pending.findNearest({site_.system(), alarm_->integer("ALARMNUMBER")});
    found = place == Place::Next ? pending.next() : pending.prior();
  }
  if (found) showAlarm(pending.row().integer("ALARMNUMBER"));
}

void TAlarmRespFrm::acknowledge(const std::vector<int>& numbers) {
  if (!unread_.hasExpired()) return;
  storeResponse(response_->toPlainText());
  const auto then = [form = QPointer(this)] {
    if (form) form->acknowledged();
  };
  try {
    site_.alarms.acknowledge(numbers, site_.preferences.AllowAlarmAck, then);
  } catch (const DatabaseError& error) {
    site_.shell.ShowMessageWindow(QString("Database error in logging alarm response.\n%1").arg(error.what()));
    then();
  }
}

void TAlarmRespFrm::acknowledged() {
  if (isPending()) return;
  goOn();
  // Clicks don't count for a moment, such as the second half of a double click: nobody has read the next alarm yet.
  unread_.setRemainingTime(kGlance);
}

// An alarm that was dealt with elsewhere stays too, so that the next key doesn't go to one that nobody has read.
void TAlarmRespFrm::alarmsChanged() {
  showCount();
  if (!shownNumber()) return goOn();
  date_->setText(dateText(*alarm_) + (isPending() ? "" : " - no longer pending"));
}

// The oldest one comes next.
void TAlarmRespFrm::goOn() {
  go(Place::Last);
  if (site_.alarms.isEmpty())
    close();
  else
    response_->setFocus();
}
