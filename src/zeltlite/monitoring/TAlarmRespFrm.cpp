#include "zeltlite/monitoring/TAlarmRespFrm.h"

#include <QApplication>
#include <QBoxLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QShortcutEvent>

#include "core/site/Failures.h"
#include "core/site/TDataModule1.h"
#include "core/work/InputHelp.h"
#include "database/TFlushTable.h"
#include "windows/Workspace.h"
#include "windows/dialogs/Questions.h"
#include "windows/lists/RowTable.h"
#include "windows/widgets/FittedPicture.h"
#include "windows/widgets/Pictures.h"
#include "windows/widgets/bound/TMemo_M.h"
#include "zeltlite/maps/MapWindows.h"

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

// Shift and its like do nothing by themselves, and often wake a dark screen.
bool isPress(const QEvent& event) {
  if (event.type() != QEvent::KeyPress)
    return event.type() == QEvent::MouseButtonPress || event.type() == QEvent::Shortcut;
  const int key = static_cast<const QKeyEvent&>(event).key();
  return key < Qt::Key_Shift || key > Qt::Key_ScrollLock;
}

// Where the operator works: another window, or a child of the main one.
QRect placeOfWork(const QWidget* main) {
  const QWidget* window = QApplication::focusWidget();
  while (window && !window->isWindow() && !window->inherits("QMdiSubWindow")) window = window->parentWidget();
  return window && window != main ? QRect(window->mapToGlobal(QPoint()), window->size()) : QRect();
}

int areaOf(const QRect& rect) {
  return rect.isEmpty() ? 0 : rect.width() * rect.height();
}

constexpr int kPhotoWidth = 150;
constexpr int kPhotoHeight = 180;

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
    if (const auto number = shownNumber(); number && unread_.hasExpired()) acknowledge({*number});
  });
  // An alarm stays that came while the operator wrote about the one that is shown: he may not have looked up.
  connect(ackAll_, &QPushButton::clicked, this, [this] {
    if (!unread_.hasExpired()) return;
    std::vector<int> numbers = site_.alarms.numbers();
    std::erase_if(numbers, [this](int number) { return number < newestSeen_; });
    acknowledge(numbers);
  });
  connect(map_, &QPushButton::clicked, this, &TAlarmRespFrm::showOnMap);
  connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
  connect(&site_.alarms, &PendingAlarms::changed, this, &TAlarmRespFrm::alarmsChanged);
  connect(&site_.alarms, &PendingAlarms::currentChanged, this, &TAlarmRespFrm::showAlarm);
  constexpr int kMoment = 1000;
  moment_.setSingleShot(true);
  moment_.setInterval(kMoment);
  connect(&moment_, &QTimer::timeout, this, &TAlarmRespFrm::enableButtons);
  constexpr int kUntilLeft = 60'000;
  left_.setSingleShot(true);
  left_.setInterval(kUntilLeft);
  // Whoever comes back is to find what is pending, and not what another workplace has dealt with.
  connect(&left_, &QTimer::timeout, this, [this] {
    if (!site_.alarms.isEmpty() && makesRoom()) goOn();
  });
  connect(response_, &QPlainTextEdit::textChanged, this, [this] {
    if (isGone_) left_.start();
  });

  showCount();
  qApp->installEventFilter(this);
  const int current = site_.alarms.current();
  showAlarm(site_.alarms.find(current) ? current : site_.alarms.newest());
  response_->setFocus();
}

TAlarmRespFrm::~TAlarmRespFrm() {
  keepResponse();
}

// The window comes without the keyboard. Whoever types onto a list then means his response, and a space between two
// words would choose something else there, for the next command.
bool TAlarmRespFrm::takesText(const QObject* receiver, QKeyEvent* event) {
  constexpr int kUntilItIsActive = 1000;
  const bool isWithinText = typed_.isValid() && !typed_.hasExpired(kUntilItIsActive);
  const bool isText = event->key() < Qt::Key_Escape &&
                      !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier)) &&
                      (event->key() != Qt::Key_Space || isWithinText);
  if (!isText || !isVisible() || !qobject_cast<const RowTable*>(receiver) || QApplication::activeModalWidget())
    return false;
  typed_.start();
  activateWindow();
  response_->setFocus();
  QCoreApplication::sendEvent(response_, event);
  return true;
}

// Where nobody closes the window, an alarm that another workplace has dealt with would hide all later ones. The active
// window may be one that was left hours ago.
bool TAlarmRespFrm::makesRoom() {
  if (!isGone_ || (isActiveWindow() && left_.isActive())) return false;
  moment_.start();
  return true;
}

// A window that comes by itself may get a click that was meant for what it covers.
void TAlarmRespFrm::showEvent(QShowEvent* event) {
  QDialog::showEvent(event);  // gives it its place
  if (event->spontaneous()) return;
  isNews_ = testAttribute(Qt::WA_ShowWithoutActivating);
  if (isNews_) moment_.start();
  leaveAlarmInSight();
  enableButtons();
}

// The keyboard is still elsewhere then. Who answers the window with one of its keys means this alarm, and would arm an
// area, lock a door or reset a relay behind it; whoever has seen it and goes on with something else means that.
bool TAlarmRespFrm::eventFilter(QObject* receiver, QEvent* event) {
  if (event->type() == QEvent::KeyPress && takesText(receiver, static_cast<QKeyEvent*>(event))) return true;
  static const QList<QKeySequence> answers{{"Alt+A"}, {"Alt+L"}, {"Alt+R"}};  // Ack, Ack All, Response
  if (event->type() != QEvent::Shortcut || !answers.contains(static_cast<QShortcutEvent*>(event)->key())) {
    if (isPress(*event) && !moment_.isActive()) isNews_ = false;
    return false;
  }
  const bool isMeant = std::exchange(isNews_, false) && !isActiveWindow() && !QApplication::activeModalWidget();
  if (isMeant) activateWindow();
  return isMeant;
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
  leaveAlarmInSight();
}

// On the map, which lies behind this window. And one that comes by itself would take the click that was meant for what
// it covers. The corner that it goes to mustn't hide the next alarm either.
void TAlarmRespFrm::leaveAlarmInSight() {
  const QRect icon = alarmOnScreen(workspace_);
  const QRect work = isNews_ ? placeOfWork(parentWidget()) : QRect();
  const QRect window = frameGeometry();
  if (!window.intersects(icon) && !window.intersects(work)) return;
  const QWidget* list = workspace_.find("TAlarmDlg");
  const QRect alarms = list ? QRect(list->mapToGlobal(QPoint()), list->size()) : QRect();
  const auto hides = [&](QPoint place) {
    const QRect there(place, window.size());
    return std::tuple(there.intersects(icon), areaOf(there & work), there.intersects(alarms));
  };
  const QRect places = screen()->availableGeometry().adjusted(0, 0, -window.width(), -window.height());
  move(std::ranges::min({places.bottomRight(), places.bottomLeft(), places.topRight(), places.topLeft()}, {}, hides));
}

// In another system the same number is another alarm.
std::optional<int> TAlarmRespFrm::shownNumber() const {
  if (!alarm_ || alarm_->integer("SYSTEMNO") != site_.system()) return std::nullopt;
  return alarm_->integer("ALARMNUMBER");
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
  isGone_ = false;
  alarm_ = site_.alarms.find(number);
  newestSeen_ = std::min(number, site_.alarms.newestTold());
  enableButtons();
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

void TAlarmRespFrm::enableButtons() {
  for (QWidget* button : {ack_, ackAll_}) button->setEnabled(alarm_ && !moment_.isActive());
}

void TAlarmRespFrm::showUser(const Row& alarm) {
  photo_->clear();
  photo_->setText("<no image available>");
  if (alarm.isNothing("DATA5") || alarm.isNothing("DATA6") || !namesUser(alarm.integer("DATA1"))) return;
  const int user = alarm.integer("DATA5") + 256 * alarm.integer("DATA6");
  const auto record = site_.database.find("USERS", {site_.system(), user});
  QImage photo;
  if (record && photo.loadFromData(record->bytes("PICTURE")))
    photo_->setPixmap(fittedPicture(photo, {kPhotoWidth, kPhotoHeight}, *this));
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
  storeResponse(response_->toPlainText());
  try {
    site_.alarms.acknowledge(numbers, site_.preferences.AllowAlarmAck);
  } catch (const DatabaseError& error) {
    site_.shell.ShowMessageWindow(QString("Database error in logging alarm response.\n%1").arg(error.what()));
  }
  if (const auto number = shownNumber(); number && site_.alarms.find(*number)) return;
  goOn();
  // The second half of a double click would deal with the next alarm, which nobody has read. So would the clicks of
  // whoever got no answer at once from a busy server.
  constexpr int kGlance = 500;
  unread_.setRemainingTime(kGlance);
}

// One that was dealt with elsewhere stays too, or the next key would deal with another that nobody has read.
void TAlarmRespFrm::alarmsChanged() {
  showCount();
  const auto number = shownNumber();
  if (!number) return goOn();
  const bool wasGone = std::exchange(isGone_, !site_.alarms.find(*number));
  if (isGone_ == wasGone) return;
  date_->setText(dateText(*alarm_) + (isGone_ ? " - no longer pending" : ""));
  left_.start();
}

// The oldest one comes next.
void TAlarmRespFrm::goOn() {
  go(Place::Last);
  if (site_.alarms.isEmpty())
    close();
  else
    response_->setFocus();
}
