/*
 * Lays out the labels, the gauge and the lamps once, then changes them as the callers report. A
 * port's state goes into states_ whatever its number; from there paintLamp makes a colour and
 * faultsFrom a sentence. Red texts pass through setNotice, which emits noticeChanged so that a
 * listener can fetch notices() again. Double clicks on the child widgets are caught by eventFilter
 * and leave as signals.
 */
#include "zeltlite/shell/notices/StatusStrip.h"

#include <QEvent>
#include <QHBoxLayout>
#include <QLabel>
#include <QProgressBar>

#include "core/site/queue/CommandQueue.h"
#include "windows/widgets/Labels.h"

namespace {

constexpr int kHeight = 26;
constexpr int kPorts = 17;
constexpr int kLampWidth = 14;

const char* colour(PortLamp lamp) {
  switch (lamp) {
    case PortLamp::Off:
      return "#b8b8b8";
    case PortLamp::Open:
      return "#2e7d32";
    case PortLamp::Sending:
      return "#1565c0";
    case PortLamp::Receiving:
      return "#66bb6a";
    case PortLamp::Fault:
      return "#c62828";
  }
  return "";
}

QLabel* redLabel(const char* name, QWidget* parent) {
  auto* label = new QLabel(parent);
  label->setObjectName(name);
  label->setTextFormat(Qt::PlainText);
  label->setStyleSheet("background: #c62828; color: white; font-weight: bold; padding: 0 6px");
  label->hide();
  return label;
}

}  // namespace

StatusStrip::StatusStrip(QWidget* parent) : QFrame(parent) {
  setFixedHeight(kHeight);
  auto* layout = new QHBoxLayout(this);
  layout->setContentsMargins(4, 2, 4, 2);
  layout->setSpacing(6);

  noAlarms_ = redLabel("noAlarms", this);
  layout->addWidget(noAlarms_);

  lCommand = new QLabel(this);
  lCommand->setObjectName("lCommand");
  lCommand->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  // Ignored, so that a long command text is cut off instead of widening the window.
  lCommand->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
  lCommand->setToolTip("Double Click for Command Que");
  layout->addWidget(lCommand, 3);

  gCmdQueStatus = new QProgressBar(this);
  gCmdQueStatus->setObjectName("gCmdQueStatus");
  gCmdQueStatus->setMinimumWidth(80);
  layout->addWidget(gCmdQueStatus, 1);

  Panel2 = new QLabel(this);
  Panel2->setObjectName("Panel2");
  Panel2->setAlignment(Qt::AlignCenter);
  Panel2->setFrameShape(QFrame::StyledPanel);
  Panel2->setFixedWidth(64);
  emphasize(*Panel2);
  Panel2->setToolTip("Double Click for Alarms");
  layout->addWidget(Panel2);

  auto* lamps = new QHBoxLayout;
  lamps->setSpacing(3);
  layout->addLayout(lamps);
  for (int port = 1; port <= kPorts; ++port) {
    auto* lamp = new QLabel(this);
    lamp->setObjectName(QString("Port%1").arg(port));
    lamp->setFixedSize(kLampWidth, kLampWidth);
    lamp->setToolTip(QString("Port %1").arg(port));
    lamps->addWidget(lamp);
    lamps_ += lamp;
    // moreFaults_ doesn't exist yet, so this call must return before setNotice; it does as long as
    // a new entry of states_ doesn't start as Fault.
    setPortLamp(port, PortLamp::Off);
  }
  moreFaults_ = redLabel("moreFaults", this);
  layout->addWidget(moreFaults_);
  // Brings the gauge's maximum down from Qt's 100 to 1; otherwise the first commands would hardly
  // move it.
  showQueue(0, {});
  for (QWidget* part :
       {static_cast<QWidget*>(lCommand), static_cast<QWidget*>(gCmdQueStatus), static_cast<QWidget*>(Panel2)})
    part->installEventFilter(this);
}

void StatusStrip::showQueue(int waiting, const QString& sending) {
  // The gauge fills with what came in since the queue was last empty.
  gCmdQueStatus->setMaximum(waiting ? std::max(gCmdQueStatus->maximum(), waiting) : 1);
  // Comes after setMaximum, because QProgressBar ignores a value beyond its range. With 3, 5 and
  // then 2 waiting, the gauge shows 3 of 3, 5 of 5 and 2 of 5. An empty queue gives 0 of 1, since
  // a maximum of 0 would show a busy bar.
  gCmdQueStatus->setValue(waiting);
  const bool areMore = waiting > CommandQueue::kMostCounted;
  gCmdQueStatus->setFormat(areMore   ? QString("%1+ waiting").arg(CommandQueue::kMostCounted)
                           : waiting ? "%v waiting"
                                     : "");
  lCommand->setText(sending);
}

void StatusStrip::showAlarm(bool lit) {
  setRedText(*Panel2, lit ? "ALARM" : "");
}

void StatusStrip::showWhyNoAlarms(const QString& reason) {
  setNotice(noAlarms_, reason);
}

void StatusStrip::setNotice(QLabel* notice, const QString& text) {
  // The same text again emits nothing, so callers may repeat their reports.
  if (notice->text() == text) return;
  notice->setText(text);
  notice->setVisible(!text.isEmpty());
  emit noticeChanged();
}

QStringList StatusStrip::notices() const {
  return {noAlarms_->text(), faultsFrom(1)};
}

void StatusStrip::setPortLamp(int port, PortLamp lamp) {
  const PortLamp before = std::exchange(states_[port], lamp);
  if (port >= 1 && port <= kPorts) paintLamp(port);
  // Open to Sending, say, ends here: the texts change only when a fault comes or goes.
  if ((before == PortLamp::Fault) == (lamp == PortLamp::Fault)) return;
  setNotice(moreFaults_, faultsFrom(kPorts + 1));  // those without a lamp: a green row must not stand for a dead port
  // A fault on port 3 leaves moreFaults_ as it is but changes notices(), which counts from port 1.
  emit noticeChanged();
}

void StatusStrip::setWatching(bool isWatching) {
  if (std::exchange(isWatching_, isWatching) == isWatching) return;
  for (int port = 1; port <= kPorts; ++port) paintLamp(port);
}

void StatusStrip::paintLamp(int port) {
  // Without watching, a port that isn't Off is painted as a fault. states_ keeps the real state,
  // so the colours return when watching resumes.
  const PortLamp lamp = isWatching_ || states_[port] == PortLamp::Off ? states_[port] : PortLamp::Fault;
  lamps_[port - 1]->setStyleSheet(QString("background: %1; border-radius: %2px").arg(colour(lamp)).arg(kLampWidth / 2));
}

QString StatusStrip::faultsFrom(int first) const {
  // QMap gives its keys in rising order, so the front is the lowest port. Faults on 3, 18 and 20
  // read "Fault on port 3 and 2 more" from 1, and "Fault on port 18 and 1 more" from 18.
  QList<int> ports = states_.keys(PortLamp::Fault);
  ports.removeIf([first](int port) { return port < first; });
  if (ports.isEmpty()) return {};
  const QString more = ports.size() > 1 ? QString(" and %1 more").arg(ports.size() - 1) : QString();
  return QString("Fault on port %1").arg(ports.front()) + more;
}

bool StatusStrip::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() != QEvent::MouseButtonDblClick) return false;
  if (watched == Panel2)
    emit alarmDoubleClicked();
  else
    emit queueDoubleClicked();
  return true;
}
