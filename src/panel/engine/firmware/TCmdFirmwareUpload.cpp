#include "panel/engine/firmware/TCmdFirmwareUpload.h"

#include <algorithm>
#include <functional>

#include "base/ByteWriter.h"
#include "core/site/ShellServices.h"
#include "panel/codecs/PanelFrame.h"

namespace {

constexpr quint8 kFirmware = 0x51;
constexpr quint8 kVersion = 0x23;
constexpr quint8 kVersionTold = 0x24;
constexpr quint8 kAnswerOfDevice = 0x6F;

// What a firmware request asks for: its first byte, and that of the reply.
enum Request : quint8 {
  StartImage = 0x06,
  ImageBlock = 0x07,
  EndOfImage = 0x08,
  TellStatus = 0x0D,
  Install = 0x0E,
  GoBack = 0x0F,
  TellVersions = 0x10,
  Accepted = 0x11,
};

enum Status { ImageDamaged = 7, ImageVerified = 8, Installing = 10, Installed = 17, InstallFailed = 18, WentBack = 19 };

constexpr int kVersionBytes = 12;
constexpr int kHighestBlock = 0xFFFF;
constexpr char kSync = 0x5E;
constexpr char kFirstSupported[] = "V10-02.02691";

using Upload = TCmdFirmwareUpload;

constexpr struct {
  Upload::State state;
  const char* text;
} kStateTexts[] = {
    {Upload::Login, "Open connection"},
    {Upload::Start, "UPLOAD_SEND_START"},
    {Upload::AwaitStart, "Start sending"},
    {Upload::SendBlock, "Send data"},
    {Upload::End, "Close file validation"},
    {Upload::AskDownload, "Download complete"},
    {Upload::Upgrade, "Start upgrade. Please wait."},
    {Upload::Downloaded, "Download successfully completed"},
    {Upload::Upgraded, "Upgrade successfully completed"},
    {Upload::Failed, "Failed to upgrade"},
    {Upload::RecallVersions, "Request versions"},
    {Upload::Rollback, "Start rollback"},
    {Upload::RolledBack, "Rollback successfully completed"},
};

// Where a request begins that has to be made once more.
constexpr struct {
  Upload::State awaiting, asking;
} kRequests[] = {
    {Upload::AwaitStart, Upload::Start},
    {Upload::AwaitBlock, Upload::SendBlock},
    {Upload::AwaitEnd, Upload::End},
    {Upload::AwaitDownload, Upload::AskDownload},
    {Upload::AwaitUpgrade, Upload::Upgrade},
    {Upload::AwaitUpgradeStatus, Upload::AskUpgrade},
    {Upload::AwaitVersions, Upload::AskVersions},
    {Upload::AwaitVersion, Upload::AskVersion},
    {Upload::AwaitRollback, Upload::Rollback},
    {Upload::AwaitRollbackStatus, Upload::AskRollback},
};

Upload::State asking(Upload::State awaiting) {
  const auto found = std::ranges::find(kRequests, awaiting, [](const auto& entry) { return entry.awaiting; });
  return found == std::end(kRequests) ? awaiting : found->asking;
}

QByteArray request(Request what, const QByteArray& data = {}) {
  return ByteWriter().byte(kFirmware).byte(what).bytes(data).data();
}

}  // namespace

QString TCmdFirmwareUpload::stateText(State state) {
  const auto found = std::ranges::find(kStateTexts, state, [](const auto& entry) { return entry.state; });
  return found == std::end(kStateTexts) ? QString() : QString::fromLatin1(found->text);
}

TCmdFirmwareUpload::TCmdFirmwareUpload(PanelCommunications& communications, ShellServices& shell, int panel,
                                       const FirmwareTimings& timings)
    : communications_(communications), shell_(shell), panel_(panel), timings_(timings) {
  deadline_.setSingleShot(true);
  connect(&deadline_, &QTimer::timeout, this, &TCmdFirmwareUpload::deadlinePassed);
  limit_.setSingleShot(true);
  connect(&limit_, &QTimer::timeout, this, &TCmdFirmwareUpload::limitPassed);
}

void TCmdFirmwareUpload::SetImage(const QByteArray& version, const QByteArray& image) {
  version_ = version.leftJustified(kVersionBytes, '\0', true);
  image_ = image;
}

// The operations.

void TCmdFirmwareUpload::StartDownload() {
  if (image_.isEmpty()) return finish(Failed, "There is no firmware image to send.");
  if (blocks() > kHighestBlock) return finish(Failed, "The firmware image is too large.");
  afterLogin_ = Start;
  begin(Login);
}

void TCmdFirmwareUpload::StartUpgrade() {
  afterLogin_ = Upgrade;
  begin(Login);
}

void TCmdFirmwareUpload::StartRollback() {
  afterLogin_ = Rollback;
  begin(Login);
}

void TCmdFirmwareUpload::StartVersionRecall() {
  begin(RecallVersions);
}

void TCmdFirmwareUpload::RequestStatus() {
  statusWanted_ = true;
  if (state_ == Idle) rest();
}

void TCmdFirmwareUpload::stop() {
  statusWanted_ = false;
  rest();
}

void TCmdFirmwareUpload::begin(State first) {
  isRecall_ = first == RecallVersions;
  busy_ = false;
  retries_ = 0;
  block_ = 0;
  position_ = 0;
  silence_ = QDeadlineTimer(QDeadlineTimer::Forever);
  if (!line_) borrow();
  limit_.start(kind_ == BorrowedLine::Kind::Modem ? timings_.modemOperation : timings_.operation);
  enter(first);
}

bool TCmdFirmwareUpload::borrow() {
  line_ = communications_.borrowLine(panel_);
  if (!line_) return false;
  kind_ = line_->kind();
  line_->answered = std::bind_front(&TCmdFirmwareUpload::answered, this);
  return true;
}

// The steps.

void TCmdFirmwareUpload::enter(State state) {
  state_ = state;
  emit changed();
  if (state_ == state) RunStep();
}

void TCmdFirmwareUpload::enterLater(State state) {
  state_ = state;
  deadline_.start(timings_.nextQuery);
  emit changed();
}

void TCmdFirmwareUpload::RunStep() {
  if (state_ == Idle) return;
  if (line_ && !line_->isOpen()) line_.reset();
  if (!line_ && !borrow()) {
    if (busy_ || ++retries_ <= 5) return deadline_.start(timings_.nextQuery);
    return fail("The Drovanteer can't be reached.");
  }
  switch (state_) {
    case Login:
      return logIn();
    case Start:
      limit_.stop();
      return ask(AwaitStart, request(StartImage, version_), timings_.answer);
    case SendBlock:
      return position_ < image_.size() ? sendBlock() : enter(End);
    case End:
      return ask(AwaitEnd, request(EndOfImage), timings_.answer);
    case AskDownload:
      return askStatus(AwaitDownload);
    case Upgrade:
      return install(AwaitUpgrade, request(Install));
    case AskUpgrade:
      return askStatus(AwaitUpgradeStatus);
    case Rollback:
      return install(AwaitRollback, request(GoBack));
    case AskRollback:
      return askStatus(AwaitRollbackStatus);
    case RecallVersions:
      supported_ = !directVersion_;
      return enter(directVersion_ ? AskVersions : AskVersion);
    case AskVersion:
      return ask(AwaitVersion, node_ ? QByteArray("\x23\0", 2) : QByteArray(1, kVersion), timings_.answer);
    case AskVersions:
      return ask(AwaitVersions, request(TellVersions), timings_.answer);
    case UsbRestartsAfterUpgrade:
      return logInAgain(AskUpgrade);
    case UsbRestartsAfterRollback:
      return logInAgain(AskRollback);
    default:
      return;
  }
}

void TCmdFirmwareUpload::logIn() {
  state_ = AwaitLogin;
  asked_.clear();
  deadline_.start(timings_.answer);
  line_->logIn();
}

// To a device behind the panel the request travels inside another one.
void TCmdFirmwareUpload::ask(State awaiting, const QByteArray& payload, Wait deadline) {
  state_ = awaiting;
  isRefused_ = false;
  asked_ = payload;
  deadline_.start(deadline);
  emit changed();
  if (state_ != awaiting) return;
  if (!node_) return line_->send(payload);
  const qsizetype length = payload.size() - 1;
  line_->send(ByteWriter()
                  .byte(0x7E)
                  .byte(*node_)
                  .byte(0x7C)
                  .byte(length + 3)
                  .byte(0)
                  .byte(quint8(payload[0]))
                  .byte(length)
                  .bytes(payload.sliced(1))
                  .data());
}

void TCmdFirmwareUpload::install(State awaiting, const QByteArray& payload) {
  busy_ = true;
  isBegun_ = false;
  awaitOutcome();
  ask(awaiting, payload, timings_.beginning);
}

void TCmdFirmwareUpload::awaitOutcome() {
  earlierStatus_ = lastStatus_;
  earlierStatuses_.setRemainingTime(timings_.answer);
}

void TCmdFirmwareUpload::askStatus(State awaiting) {
  if (silence_.isForever()) silence_.setRemainingTime(timings_.answer);
  ask(awaiting, request(TellStatus), timings_.nextQuery);
}

void TCmdFirmwareUpload::sendBlock() {
  const QByteArray bytes = image_.sliced(position_, blockSize(position_));
  ask(AwaitBlock, request(ImageBlock, ByteWriter().word(block_ + 1).bytes(bytes).data()), timings_.answer);
}

// A byte 5E takes two on the wire: the block is shorter by one for each, but never empty.
qsizetype TCmdFirmwareUpload::blockSize(qsizetype position) const {
  const qsizetype most = node_ ? 115 : kind_ == BorrowedLine::Kind::Modem ? 130 : 180;
  const auto next = QByteArrayView(image_).sliced(position, std::min(most, image_.size() - position));
  return std::max<qsizetype>(1, next.size() - std::ranges::count(next, kSync));
}

bool TCmdFirmwareUpload::hasHalfAnImage() const {
  return communications_.hasHalfAnImage(panel_, node_) || lastStatus_ == ImageDamaged;
}

int TCmdFirmwareUpload::blocks() const {
  int count = 0;
  for (qsizetype position = 0; position < image_.size(); position += blockSize(position)) ++count;
  return count;
}

// The answers.

void TCmdFirmwareUpload::answered(quint8 code, quint8 command, const QByteArray& data, bool isLate) {
  if (state_ == Login) return;  // which comes first, whatever was asked before
  if (code == RC_Reconnect && state_ != AwaitLogin) {
    isBegun_ |= !node_;  // a panel that installs starts anew, perhaps before it has said a word
    if (!mayTryAgain()) return;
    afterLogin_ = asking(state_);
    return retries_ == 1 ? enter(Login) : enterLater(Login);
  }
  const bool asksVersion = state_ == AwaitVersion || state_ == AwaitVersions;
  const State asked = asking(state_);
  const bool asksStatus = asked == AskDownload || asked == AskUpgrade || asked == AskRollback;
  const bool isReply = code == RC_Data && (command == kFirmware || command == kVersionTold ||
                                           (command == kAnswerOfDevice && data.size() > 2 && data[2] == 1));
  if (code != RC_Ack && !isReply) {
    if (isLate) return;
    if (asksVersion && code == RC_CommandNotSupported) {
      supported_ = false;
      return rest();
    }
    isRefused_ = state_ != AwaitLogin;
    return deadline_.start(timings_.nextQuery);  // the request is repeated soon
  }
  if (asksVersion && !isReply) return;  // the version follows
  silence_ = QDeadlineTimer(QDeadlineTimer::Forever);
  if (isReply) HandleReply(command, data);
  if (isReply && !isAskedFor(command, data, isLate)) return;
  const bool tellsStatus = isReply && command == kFirmware && data.startsWith(char(TellStatus));
  if (asksStatus && tellsStatus)
    statusTold();
  else if (!asksStatus)
    NotifyReply();
}

// Statuses and versions show by themselves what they answer. No other late reply may pass for that to the next block.
bool TCmdFirmwareUpload::isAskedFor(quint8 command, const QByteArray& data, bool isLate) const {
  if (command == kVersionTold) return asked_.startsWith(char(kVersion));
  for (const Request question : {TellStatus, TellVersions})
    if (command == kFirmware && data.startsWith(char(question))) return asked_ == request(question);
  return !isLate && (command == kFirmware || (state_ != AwaitVersion && state_ != AwaitVersions));
}

void TCmdFirmwareUpload::HandleReply(quint8 command, const QByteArray& data) {
  if (command == kVersionTold) {
    const QByteArray version = data.mid(1, kVersionBytes);
    const bool isOther = std::ranges::any_of(std::initializer_list<QByteArrayView>{"V8-", "R-", "L-", "RAS"},
                                             [&](QByteArrayView part) { return version.contains(part); });
    supported_ = !isOther && (node_ || (!version.contains("V10-VDQ") && version >= kFirstSupported));
    activeVersion_ = QString::fromLatin1(version);
    otherVersion_.clear();
    return;
  }
  if (command != kFirmware || data.isEmpty()) return;
  switch (data[0]) {
    case TellStatus:
      if (data.size() > 2) lastStatus_ = quint8(data[2]);
      return;
    case TellVersions: {
      if (data.size() < 2 + 2 * kVersionBytes) return;
      QString first = QString::fromLatin1(data.mid(1, kVersionBytes));
      QString second = QString::fromLatin1(data.mid(1 + kVersionBytes, kVersionBytes));
      if (data[1 + 2 * kVersionBytes] != 0) first.swap(second);
      activeVersion_ = first + '*';
      otherVersion_ = second;
      supported_ |= directVersion_;
      return;
    }
    case Accepted:
      supported_ = true;
      return;
  }
}

void TCmdFirmwareUpload::NotifyReply() {
  if (state_ != AwaitLogin) retries_ = 0;  // a login alone is no progress
  switch (state_) {
    case AwaitLogin:
      return enter(afterLogin_);
    case AwaitStart:
      communications_.setHalfAnImage(panel_, node_, true);
      return enter(SendBlock);
    case AwaitBlock:
      position_ += blockSize(position_);
      ++block_;
      return enter(SendBlock);
    case AwaitEnd:
      communications_.setHalfAnImage(panel_, node_, false);  // from now on the status tells
      limit_.start(kind_ == BorrowedLine::Kind::Modem ? timings_.modemOperation : timings_.operation);
      awaitOutcome();
      return enter(AskDownload);
    case AwaitUpgrade:
    case AwaitRollback:
      isBegun_ = true;
      if (kind_ == BorrowedLine::Kind::Usb && !node_) limit_.stop();
      return enter(state_ == AwaitUpgrade ? AskUpgrade : AskRollback);
    case AwaitVersion:
      return supported_ ? enter(AskVersions) : rest();
    case AwaitVersions:
      return rest();
    default:
      return;
  }
}

void TCmdFirmwareUpload::statusTold() {
  const State asked = asking(state_);
  retries_ = 0;
  if (lastStatus_ == earlierStatus_ && !earlierStatuses_.hasExpired()) return enterLater(asked);
  earlierStatus_.reset();
  if (asked == AskDownload) {
    if (lastStatus_ == ImageDamaged) return finish(Failed, "Upgrade aborted because of image CRC mismatch.");
    if (lastStatus_ != ImageVerified) return enterLater(asked);
    return UpgradeAfterDownload ? enter(Upgrade) : finish(Downloaded, "Download successfully completed.");
  }
  if (lastStatus_ == InstallFailed) return finish(Failed, "Failed to upgrade. The operation is aborted.");
  const bool isDone = lastStatus_ == (asked == AskUpgrade ? Installed : WentBack);
  if (isDone && !node_) line_->firmwareChanged();
  if (isDone && asked == AskUpgrade) return finish(Upgraded, "Upgrade successfully completed.");
  if (isDone) return finish(RolledBack, "Rollback successfully completed.");
  // Neither acknowledged nor under way: the request itself got lost.
  const bool isLost = !isBegun_ && lastStatus_ != Installing && earlierStatuses_.hasExpired();
  enterLater(!isLost ? asked : asked == AskUpgrade ? Upgrade : Rollback);
}

// No answers.

void TCmdFirmwareUpload::deadlinePassed() {
  switch (state_) {
    case AwaitLogin:
      return busy_ ? enter(Login) : sendAgain();
    case AwaitStart:
    case AwaitBlock:
    case AwaitEnd:
      return sendAgain();
    case AwaitVersion:
    case AwaitVersions:
      return retries_ == 0 ? sendAgain() : rest();
    case AwaitUpgrade:
      return enter(AskUpgrade);
    case AwaitRollback:
      return enter(AskRollback);
    case AwaitDownload:
    case AwaitUpgradeStatus:
    case AwaitRollbackStatus:
      return silence_.hasExpired() ? silent() : enter(asking(state_));
    default:
      return RunStep();
  }
}

// A busy device refuses what it takes a little later: that counts no more than silence of the same length.
void TCmdFirmwareUpload::sendAgain() {
  if (!std::exchange(isRefused_, false) || refusals_.hasExpired()) {
    refusals_.setRemainingTime(timings_.answer);
    if (!mayTryAgain()) return;
  }
  if (!line_->isOpen()) return state_ == AwaitLogin ? enter(Login) : logInAgain(asking(state_));
  deadline_.start(timings_.answer);
  line_->sendAgain();
}

// If not, the operation has ended.
bool TCmdFirmwareUpload::mayTryAgain() {
  const int most = kind_ == BorrowedLine::Kind::Modem && !isRecall_ ? 100 : 5;
  if (++retries_ <= most || busy_ || (kind_ == BorrowedLine::Kind::Usb && !isRecall_)) return true;
  fail(QString("Maximum retries %1 exceeded. The upgrade is aborted.").arg(most));
  return false;
}

// The device may be starting anew with its other image; a panel wants a new login then.
void TCmdFirmwareUpload::silent() {
  const State asked = asking(state_);
  silence_ = QDeadlineTimer(QDeadlineTimer::Forever);
  if (node_ || !busy_ || kind_ == BorrowedLine::Kind::Steady) return logInAgain(asked);
  if (kind_ == BorrowedLine::Kind::Usb) {
    line_.reset();
    return enterLater(asked == AskUpgrade ? UsbRestartsAfterUpgrade : UsbRestartsAfterRollback);
  }
  line_.reset();
  deadline_.stop();
  limit_.stop();
  busy_ = false;
  state_ = asked == AskUpgrade ? DialAfterUpgrade : DialAfterRollback;
  emit changed();
}

void TCmdFirmwareUpload::logInAgain(State next) {
  afterLogin_ = next;
  enter(Login);
}

void TCmdFirmwareUpload::limitPassed() {
  if (busy_ && (state_ == Login || state_ == AwaitLogin)) {
    shell_.ShowMessageWindow("The installation was started. The Drovanteer has not answered yet.");
    return rest();
  }
  fail("Failed to upgrade or rollback. Reason: the process took too long.");
}

// The end.

// Where only the versions were asked for, nothing has failed that the operator has begun.
void TCmdFirmwareUpload::fail(const QString& message) {
  isRecall_ ? rest() : finish(Failed, message);
}

void TCmdFirmwareUpload::finish(State outcome, const QString& message) {
  limit_.stop();
  busy_ = false;
  isRecall_ = true;  // what follows
  retries_ = 0;
  state_ = outcome;
  emit changed();
  shell_.ShowMessageWindow(message);
  if (state_ != outcome) return;
  if (line_)
    enter(AskVersions);
  else
    rest();
}

void TCmdFirmwareUpload::rest() {
  deadline_.stop();
  limit_.stop();
  busy_ = false;
  isRecall_ = true;
  state_ = Idle;
  if (std::exchange(statusWanted_, false)) {
    if (line_ || borrow()) return ask(AwaitVersions, request(TellStatus), timings_.answer);
  }
  line_.reset();
  emit changed();
}
