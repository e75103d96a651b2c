#include "panel/engine/commands/TDrovaCmd.h"

#include <QTimer>
#include <array>
#include <ranges>

#include "base/ByteReader.h"
#include "base/ByteWriter.h"
#include "base/PanelTime.h"
#include "base/Texts.h"
#include "core/records/UnseenRecords.h"
#include "core/records/UserAccess.h"
#include "core/site/queue/UploadMarks.h"
#include "core/users/UserUpload.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "core/work/transfers/UserDownloads.h"
#include "panel/codecs/RecordCodec.h"
#include "panel/engine/Engine.h"
#include "panel/engine/commands/UploadAnswers.h"
#include "panel/engine/events/DeviceTexts.h"

namespace {

constexpr int kSends = 4;
constexpr int kSendsWhenMissed = 2;
constexpr int kManySends = 8;    // of programming, by modem or USB: calls break off, and it may be what ends them
constexpr int kSendsAtOnce = 2;  // then a refused command waits before it is sent again
constexpr int kDoneInOneStep = 16;
constexpr int kNamesTold = 100;
constexpr int kVoidUsersTold = 10;
constexpr std::chrono::milliseconds kLongestTurn{10};
constexpr int kFailedLineLength = 255;
const QString kUnanswered = "Max Retries all failed";
constexpr int kMostTimeZonesDiffer = 26 * 3600;  // seconds, at most: panels may stand in any time zone
constexpr int kUntilClocksAreTold = 10;          // seconds; after a power cut there may be hundreds
constexpr int kLongestData = 255;                // after the command byte: a frame has one byte for the length

constexpr quint8 kNodeReply = 0x7A;
constexpr quint8 kVersionAnswer = 0x24;
constexpr quint8 kReaderReply = 0x16;
constexpr quint8 kTimeReply = 0x18;
constexpr quint8 kAnsweredFromBehind = 0x6F;  // one behind the panel, in place of an acknowledgement

bool isOneOf(RequestType request, std::initializer_list<RequestType> types) {
  return std::ranges::find(types, request) != types.end();
}

// A reader or a path of a device that may be missing is asked for once.
bool isSentOnce(const Command& command) {
  return isOneOf(command.request, {RequestType::UploadReader, RequestType::DownloadReader,
                                   RequestType::UploadReaderFollowup, RequestType::UploadCommPathUser});
}

bool isQuestion(const Command& command) {
  using enum RequestType;
  return isOneOf(command.request, {Upload, UploadDescription, UploadDoorTrigger, UploadCommPathUser, UploadReader,
                                   UploadReaderFollowup, Status, GetNodeType, DrovanteerVersion, AlarmBuffer,
                                   AlarmBufferRecord, AccessBuffer, AccessBufferRecord});
}

// A control window shows it. That one is missing has to be told.
bool isState(const Command& command) {
  return command.request == RequestType::Status;
}

// The answer to an earlier request may have been long under way.
bool isLate(const Command& command, quint8 reply, const CodecOutcome& outcome) {
  if (!outcome.understood) return reply != kAnsweredFromBehind || isUpload(command.request);
  if (!isQuestion(command)) return !outcome.changes.empty();
  return isUpload(command.request) && outcome.lastDevice > 0 && outcome.lastDevice < command.first;
}

// Communication devices are asked for one by one, and a slot may be empty.
bool hasMoreSlots(const Command& command) {
  return command.record == RecordType::CommDevice && command.request == RequestType::Upload &&
         command.last > command.first;
}

// Ids are used again. What the panel remembers of a sending is about no row that was never sent.
bool wasSentLast(const QueuedCommand& command, const TDrova& panel) {
  return panel.sending.command == command.id && command.sends > 0;
}

// What makes up a panel's programming. The time and the password are told when they are changed, or not at all.
constexpr std::array kProgramming{RequestType::Download,
                                  RequestType::Delete,
                                  RequestType::DownloadComplete,
                                  RequestType::DownloadDescription,
                                  RequestType::DeleteDescription,
                                  RequestType::DownloadPanelDescription,
                                  RequestType::DownloadDoorTrigger,
                                  RequestType::DeleteDoorTrigger,
                                  RequestType::DownloadCommPathUser};

bool waitsForPanel(const Command& command) {
  const bool isProgramming = std::ranges::count(kProgramming, command.request) > 0 &&
                             command.record != RecordType::Time && command.record != RecordType::SecurityPassword;
  return isProgramming || TimedUsers::isChange(command);
}

// Repeated behind the users who follow it, it would take them away again. So it is sent more often in its place.
bool deletesAllUsers(const Command& command) {
  return command.record == RecordType::User && command.request == RequestType::Delete && command.first == 0;
}

// The panel's first ordinary command that doesn't wait for it, as this one does. The end of an upload sends nothing,
// and may wait for other panels.
std::optional<QueuedCommand> firstBehind(TDataModule1& site, const QueuedCommand& waiting) {
  QStringList programming{QString::number(int(RequestType::UploadComplete))};
  for (const RequestType request : kProgramming) programming += QString::number(int(request));
  const QString behind = R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ?
                            AND "COMMANDID" <= ? AND "SENDDATETIME" IS NULL AND "REQTYPE" NOT IN (%1)
                            ORDER BY "SYSTEMNO", "DROVANO", "COMMANDID")";
  const Rows found = site.database.select("CMDQUE", site.database.limited(behind.arg(programming.join(", ")), 1),
                                          {waiting.system, waiting.panel, site.session.NonTimedCommandThreshold});
  return found.empty() ? std::nullopt : site.queue.find(waiting.system, found.front().integer("COMMANDID"));
}

QString named(const Command& command) {
  return QString("%1 : %2 : %3 - %4").arg(command.describe()).arg(command.panel).arg(command.first).arg(command.last);
}

// What a refusal says to the operator; nothing when the command isn't a failure.
QString refusalText(quint8 code, const Command& command, bool isUdp) {
  switch (code) {
    case RC_CommandFailed:
      return "Command Failed";
    case RC_Undefined:
      return "Undefined";
    case RC_NoData:
      if (command.data == kDeletedAtPanel) return {};  // as was to be expected
      return isUdp && TDrovaCmd::mayFindNothing(command) && !isState(command) ? "" : "No Data";
    case RC_CommandNotSupported:
      return "Command Not Supported";
    default:
      return {};
  }
}

}  // namespace

TDrovaCmd::TDrovaCmd(Engine& engine) : engine_(engine), records_(engine.site.database) {}

bool TDrovaCmd::mayFindNothing(const Command& command) {
  using enum RequestType;
  return isQuestion(command) || isOneOf(command.request, {Delete, DeleteDescription, DeleteDoorTrigger});
}

bool TDrovaCmd::isLastSend(const QueuedCommand& command) {
  return command.sends >= kSends;
}

// Sending.

std::optional<Exchange> TDrovaCmd::NextCommand(std::vector<int> panels, const QDateTime& now) {
  CommandQueue& queue = engine_.site.queue;
  if (engine_.site.system() != engine_.system) return std::nullopt;  // it is being changed; the engine stops soon
  engine_.contact.catchUp();  // what a panel is sent depends on its type, so the question for it must be queued first
  for (int done = 0; done < kDoneInOneStep && !panels.empty(); ++done) {
    const auto command = queue.next(engine_.system, panels, now);
    if (!command) return std::nullopt;
    TDrova& panel = *engine_.panel(command->panel);
    const bool isHeld = wasSentLast(*command, panel) && !panel.sending.notBefore.hasExpired();
    if (isHeld) {
      std::erase(panels, command->panel);
    } else if (engine_.timedUsers.isOverdue(*command, now)) {
      queue.remove(*command);
    } else if (command->record == RecordType::User && command->request == RequestType::UploadComplete) {
      log(*command).hasNothingToSend(*command);
      madeVoid_ += completeUserUpload(engine_.site, *command);
      if (panelsAskedForUsers(engine_.site.database, engine_.system).isEmpty()) tellMadeVoid();
      return std::nullopt;  // that was work enough for one step
    } else if (command->request == RequestType::UploadComplete && command->data == kGivenUpUpload) {
      log(*command).hasNothingToSend(*command);
      queue.remove(*command);
    } else if (!isExhausted(*command, panel)) {
      if (auto exchange = build(*command, panel)) return exchange;
    }
  }
  return std::nullopt;
}

const PortLog& TDrovaCmd::log(const QueuedCommand& command) const {
  return engine_.portOf(*engine_.panel(command.panel)).log;
}

bool TDrovaCmd::isExhausted(const QueuedCommand& command, const TDrova& panel) {
  const bool isFree = wasSentLast(command, panel) && panel.sending.isFree;
  const bool outlastsCalls = waitsForPanel(command) && !engine_.portOf(panel).isSteady();
  const int sends = isSentOnce(command) ? 1 : outlastsCalls || deletesAllUsers(command) ? kManySends : kSends;
  if (isFree || command.sends < sends) return false;
  isSentOnce(command) ? giveUp(command, "Note that failed without retries") : giveUpUnanswered(command);
  return true;
}

PanelFacts TDrovaCmd::facts(const TDrova& panel) const {
  return {
      .system = engine_.system,
      .number = panel.number,
      .model = engine_.site.models.model(engine_.system, panel.number),
      .reportedType = panel.node.nodeType,
      .version = panel.version,
      .build = std::max(0, panel.build),
      .running = true,
      .hasUserMemory = panel.hasUserMemory,
      .reader = panel.reader,
  };
}

std::optional<Exchange> TDrovaCmd::build(const QueuedCommand& command, TDrova& panel) {
  Exchange exchange{.kind = Exchange::Kind::Command, .panel = &panel, .command = command};
  exchange.codec = makeCodec(command, facts(panel), records_);
  if (!exchange.codec) {
    engine_.site.queue.remove(command);
    engine_.site.shell.showError("Unknown command type: TDrovaCmd.DoCommand");
    return std::nullopt;
  }
  CodecRequest request;
  try {
    request = exchange.codec->BuildCommand();
    if (request.payload.size() - 1 > kLongestData) throw RangeError("The record is too long for a frame.");
  } catch (const DatabaseError&) {
    throw;
  } catch (const std::exception& error) {
    giveUp(command, "Command Failed");
    engine_.site.shell.ShowMessageWindow("ERROR : " + QString::fromUtf8(error.what()) + "\r\n" + named(command) +
                                         "\r\nMorva was unable to perform the above command.");
    return std::nullopt;
  }

  const bool isFree = wasSentLast(command, panel) && panel.sending.isFree;
  Transaction transaction(engine_.commits.join());
  if (engine_.site.queue.idNow(command) != command.id) return std::nullopt;  // another workplace has just changed it
  if (command.request == RequestType::UploadComplete && !isAnyConfirmed(engine_.site.database, command)) {
    std::erase_if(request.changes, [](const RecordChange& change) { return change.kind != RecordChange::Add; });
    ClearPendingChanges(engine_.site.database, command.system, command.record, command.panel);
  }
  if (request.payload.isEmpty())
    engine_.site.queue.remove(command.system, command.id);
  else if (!isFree)
    exchange.command->sends = engine_.site.queue.countSend(command);
  if (command.sends == 0) {
    if (panel.withoutData == command.id) panel.withoutData = 0;  // that was said to an earlier row of this id
    records_.change(request.changes);
  }
  // At each try, since an upload may have begun meanwhile; and behind the changes, which would confirm the record.
  if (waitsForPanel(command)) takeOutOfUpload(engine_.site.database, command);
  if (command.sends == 0) engine_.site.queue.AddCommands(request.followUps);  // last, since ids may change
  transaction.commit();

  panel.sending = {.command = command.id};
  if (command.request == RequestType::DownloadReader) engine_.commits.afterwards([&panel] { panel.reader.clear(); });
  for (const QString& remark : request.remarks) engine_.site.shell.LogToMessageWindow(remark);
  if (!request.changes.empty()) engine_.BroadcastRefresh();
  if (request.payload.isEmpty()) {
    log(command).hasNothingToSend(command);
    return std::nullopt;
  }
  if (command.record == RecordType::DoorController) log(command)("Dr Ctrl: DGP = %1", command.first);
  exchange.frame = {.type = MessageType::Data, .panel = panel.address, .payload = request.payload};
  return exchange;
}

// Answers.

// The answer to an earlier request may pass for that to a question. So a panel has to say twice that it has nothing to
// tell, or not all that is stored here: what an upload doesn't find is deleted.
bool TDrovaCmd::isSaidOnce(const Exchange& exchange) const {
  int& said = exchange.panel->withoutData;
  const bool isFirst = said != exchange.command->id;
  said = isFirst ? exchange.command->id : 0;
  return isFirst;
}

void TDrovaCmd::acknowledged(const Exchange& exchange) {
  // On the network an acknowledgement bears the number of its request.
  const bool isSure = !isQuestion(*exchange.command) || engine_.portOf(*exchange.panel).isUdp();
  if (!isSure && isSaidOnce(exchange)) return sendAgainUncounted(exchange);
  const QueuedCommand& command = *exchange.command;
  CodecOutcome outcome = exchange.codec->AckReceived();
  const bool hasMore = hasMoreSlots(command);
  Transaction transaction(engine_.commits.join());
  if (TimedUsers::isChange(command)) LogTimedDownload(command);
  carryOut(command, outcome, hasMore ? std::max(outcome.lastDevice, command.first) + 1 : kDone);
  transaction.commit();
  if (!hasMore) log(command)("TDrovaCmd.ProcessAck, deleted command from Que FCmdID=%1", command.id);
  if (isState(command)) addFailedCommand(command, "No Data");
  exchange.panel->lastAcknowledged = command;
}

void TDrovaCmd::LogTimedDownload(const QueuedCommand& command) {
  const QString request = QString("Download Timed Command(" + ReqTypeNames(command.request)).left(46) + "): ";
  const auto row = engine_.site.database.find("DROVA", {command.system, command.panel});
  const QString panel = row ? QString("Drova %1 (%2)").arg(command.panel).arg(row->text("DESCRIPTION")) : QString();
  engine_.site.events.AddInternalEvent(command.record, command.first,
                                       request.left(49) + QString::number(command.first) + ", " + panel, command.panel);
}

void TDrovaCmd::replied(const Exchange& exchange, const PanelFrame& frame) {
  const QueuedCommand& command = *exchange.command;
  CodecOutcome outcome;
  try {
    outcome = exchange.codec->ProcessResp(frame.command, frame.data);
  } catch (const DatabaseError&) {
    throw;
  } catch (const std::exception& error) {
    engine_.site.queue.giveUp(command);
    log(command).failed(command, QString::fromUtf8(error.what()));
    engine_.site.shell.ShowMessageWindow(
        "ERROR : " + QString::fromUtf8(error.what()) +
        "\r\nThere was an error processing the response to the following command:\r\n" + named(command) +
        "\r\nYou should assume the command was unable to be performed.");
    return;
  }
  const bool isDoubtful = leavesOutRecords(engine_.site.database, command, outcome) && isSaidOnce(exchange);
  if (!isDoubtful) exchange.panel->withoutData = 0;
  log(command)("A RESPONSE %1: %2 to %3 ", outcome.understood ? "TRUE" : "FALSE", outcome.lastDevice, command.last);
  if (frame.command == kNodeReply) exchange.panel->node.read(frame.data);
  if (frame.command == kVersionAnswer) exchange.panel->ApplyVersionReply(frame.data);
  if (frame.command == kTimeReply)
    clockShows(command.panel, DecodePanelTime1990(ByteReader(frame.data).number(4).value_or(0)));
  if (frame.command == kReaderReply) exchange.panel->reader = outcome.statusReplies.value(0);
  if (isLate(command, frame.command, outcome)) return;  // so it is sent again
  if (isDoubtful) return sendAgainUncounted(exchange);

  // A reply that covers no further device would be asked for without end.
  const int covered = std::max(outcome.lastDevice, command.first);
  const bool hasFailed = !outcome.error.isEmpty();
  const bool hasMore = outcome.understood && covered < command.last && command.record != RecordType::CommPath;
  carryOut(command, outcome, hasFailed ? kGivenUp : hasMore ? covered + 1 : kDone);
  if (hasFailed) return addFailedCommand(command, outcome.error);
  if (command.last != 0 && outcome.lastDevice > command.last)
    log(command)("CMDERROR: TDrovaCmd.ProcessResp : CmdObj.LastDevNo > FDevFnsh");
  else if (!hasMore)
    log(command)("TDrovaCmd.ProcessResp success where LastDevNo=FDevFnsh (deleting cmd)");
}

// Its doors and users go by this clock, and a panel that has just been fitted may begin at any date.
void TDrovaCmd::clockShows(int panel, const QDateTime& time) {
  engine_.events.clockShows(panel, time);
  if (std::abs(time.secsTo(QDateTime::currentDateTime())) <= kMostTimeZonesDiffer)
    return void(wrongClocks_.erase(panel));
  if (!wrongClocks_.insert(panel).second) return;
  if (untoldClocks_.empty())
    QTimer::singleShot(kUntilClocksAreTold * engine_.options.timings.second, &engine_, [this] { tellWrongClocks(); });
  untoldClocks_.insert(panel);
}

void TDrovaCmd::tellWrongClocks() {
  engine_.site.shell.LogToMessageWindow(
      QString("The date of Drovanteer %1 is another one than this computer's. Its doors and users go by it: if it is "
              "wrong, set it under Control, Date & Time.")
          .arg(listed(std::exchange(untoldClocks_, {}))));
}

void TDrovaCmd::refused(const Exchange& exchange, quint8 code) {
  const QueuedCommand& command = *exchange.command;
  TDrova& panel = *exchange.panel;
  if (code == RC_BufferFull) {
    sendAgainUncounted(exchange);
    panel.isBufferFull = true;
  } else if (code == RC_ImmediateRetry || code == RC_Reconnect) {
    const bool waits = command.sends >= kSendsAtOnce && !engine_.site.isV8(panel.number);
    panel.sending = {.command = engine_.site.queue.idNow(command)};
    if (!waits) return;
    log(command).waitsForRetry(command);
    panel.sending.notBefore.setRemainingTime(engine_.settings.commandTimeOut);
  } else if (code == RC_NoData && isUpload(command.request) && isSaidOnce(exchange)) {
    sendAgainUncounted(exchange);
  } else {
    CodecOutcome outcome = exchange.codec->NakReceived(code);
    const QString text = refusalText(code, command, engine_.portOf(panel).isUdp());
    carryOut(command, outcome, code != RC_NoData ? kGivenUp : hasMoreSlots(command) ? command.first + 1 : kDone);
    if (!text.isEmpty()) addFailedCommand(command, text);
  }
}

void TDrovaCmd::sendAgainUncounted(const Exchange& exchange) {
  exchange.panel->sending = {.command = engine_.site.queue.idNow(*exchange.command), .isFree = true};
}

// What the panel acknowledged last may not have found room any more.
void TDrovaCmd::pollAcknowledged(TDrova& panel) {
  if (!std::exchange(panel.isBufferFull, false)) return;
  engine_.portOf(panel).log("!!!!!!!heartbeat after panel buffer full!!!!!!");
  const auto last = std::exchange(panel.lastAcknowledged, std::nullopt);
  if (last && last->record == RecordType::User && last->request == RequestType::Download)
    engine_.site.queue.AddCommand(*last);
}

// One transaction for all that an answer brings; then others are told. What another workplace has saved or queued until
// now shows only within it. The operator may have cleared the queue while the command was on the line.
void TDrovaCmd::carryOut(const QueuedCommand& command, CodecOutcome& outcome, int next) {
  Transaction transaction(engine_.commits.join());
  const int id = engine_.site.queue.idNow(command);
  const bool isQueued = id != 0;
  keepWhatIsNewer(engine_.site, command, outcome.changes);
  if (isQueued && isUpload(command.request)) noteWhatIsFound(engine_.site.database, command, outcome.changes);
  if (isQueued || !isUpload(command.request)) records_.change(outcome.changes);
  if (isQueued) {
    if (next == kDone)
      engine_.site.queue.remove(command.system, id);
    else if (next == kGivenUp)
      engine_.site.queue.giveUp(command.system, id);
    else
      engine_.site.queue.advance(command.system, id, next);
    if (command.record == RecordType::User && isUpload(command.request))
      addStartsAndEnds(command.panel, outcome.changes);
    engine_.site.queue.AddCommands(outcome.followUps);  // last, since ids may change
  }
  transaction.commit();

  if (next > kDone) log(command).goesOn(command, next);
  for (const QByteArray& reply : outcome.statusReplies)
    engine_.commits.afterwards([this, reply] { engine_.site.shell.CommsResponse(reply); });
  for (const QString& remark : outcome.remarks) engine_.site.shell.LogToMessageWindow(remark);
  if (command.record == RecordType::User && isUpload(command.request))
    tellOtherNames(command.panel, outcome.otherNames, next <= kDone);
  if (!outcome.changes.empty()) engine_.BroadcastRefresh();
}

// In one remark at the end of the upload: where panels have numbered their users by themselves, all names may differ.
void TDrovaCmd::tellOtherNames(int panel, const QStringList& names, bool isLast) {
  const QStringList all = otherNames_.take(panel) + names;
  if (all.isEmpty()) return;
  if (!isLast) return void(otherNames_.insert(panel, all.mid(0, kNamesTold + 1)));
  engine_.site.shell.LogToMessageWindow(
      QString("Drovanteer %1 has other names for users than Morva had: %2. Where these are two people, the card of the "
              "Drovanteer's opens there until you save the user here with his own.")
          .arg(QString::number(panel),
               all.mid(0, kNamesTold).join(", ") + (all.size() > kNamesTold ? " and others" : "")));
}

// Of one that was put in another's place, and has been sent only some of its users, nobody but the operator knows.
void TDrovaCmd::tellMadeVoid() {
  if (madeVoid_.isEmpty()) return;
  QStringList names;
  for (const int user : madeVoid_.mid(0, kVoidUsersTold)) names += userText(user);
  const qsizetype others = madeVoid_.size() - names.size();
  engine_.site.shell.LogToMessageWindow(
      QString("The upload found these users in no Drovanteer, and made them Void: %1. If a Drovanteer was replaced, "
              "save them as Active to let them in again.")
          .arg(names.join(", ") + (others > 0 ? QString(" and %1 more").arg(others) : "")));
  madeVoid_.clear();
}

// The timed commands of uploaded users. New dates are told to the other panels when all users are uploaded.
void TDrovaCmd::addStartsAndEnds(int panel, const std::vector<RecordChange>& uploaded) {
  QList<int> users;
  bool hasNewDates = false;
  for (const RecordChange& change : uploaded) {
    if (change.table != "USERS") continue;
    users += change.row.integer("DEVICENO");
    if (!change.row.has("START_DATE") && !change.row.has("END_DATE")) continue;
    moveTimedCommands(engine_.site, users.back());
    hasNewDates = true;
  }
  addLackingTimedCommands(engine_.site, panel, users);
  if (hasNewDates) markTimedCommandsLost(engine_.site.database, engine_.system, QDateTime::currentDateTime());
}

// What is given up.

void TDrovaCmd::giveUp(const QueuedCommand& command, const QString& why) {
  engine_.commits.join();
  engine_.site.queue.giveUp(command);
  addFailedCommand(command, why);
}

void TDrovaCmd::giveUpUnanswered(const QueuedCommand& command) {
  engine_.commits.join();
  giveUp(command, sendsMissedChange(command) ? sentLater(command) : unanswered(command));
}

// A user's change may have taken a card away, so it is sent once more, behind everything else.
bool TDrovaCmd::sendsMissedChange(const QueuedCommand& command) {
  const bool isChange =
      isOneOf(command.request, {RequestType::Download, RequestType::Delete}) || TimedUsers::isChange(command);
  return isChange && command.record == RecordType::User && command.first != 0 && command.data != kMissedChange &&
         engine_.site.queue.AddCommand({.request = RequestType::Download,
                                        .record = RecordType::User,
                                        .panel = command.panel,
                                        .first = command.first,
                                        .last = command.first,
                                        .data = kMissedChange,
                                        .description = "Missed Change of User"});
}

// Programming waits for the panel: were it given up, the panel would work with half of a download. It keeps its count
// of sends: it may be what silences the panel.
bool TDrovaCmd::loginUnanswered(TDrova& panel) {
  auto command = engine_.site.queue.next(engine_.system, {panel.number}, QDateTime::currentDateTime());
  if (command && waitsForPanel(*command)) {
    if (panel.isMissed) tellWaiting(panel);
    command = firstBehind(engine_.site, *command);
  }
  if (!command) return false;
  if (panel.sending.command != command->id) panel.sending = {.command = command->id};
  if (command->sends + ++panel.sending.logins < (panel.isMissed ? kSendsWhenMissed : kSends)) return true;
  giveUpUnanswered(*command);
  panel.sending = {};
  giveUpOrders(panel);
  return true;
}

// Orders are meant for now, so all of them are given up together. So are uploads: when the panel answers again, an
// empty one may have taken its place.
void TDrovaCmd::giveUpOrders(TDrova& panel) {
  Transaction transaction(engine_.commits.join());
  for (const QueuedCommand& control : engine_.site.queue.takeControls(engine_.system, panel.number))
    addFailedCommand(control, unanswered(control));
  const QDeadlineTimer turn(kLongestTurn);
  bool hasMore = true;
  while (hasMore && !turn.hasExpired()) hasMore = giveUpOrder(panel);
  transaction.commit();
  if (!hasMore) return;
  QTimer::singleShot(kLongestTurn, &engine_, [this, &panel] {
    if (!panel.isLoggedIn) engine_.attempt([&] { giveUpOrders(panel); });
  });
}

bool TDrovaCmd::giveUpOrder(const TDrova& panel) {
  auto order = engine_.site.queue.next(engine_.system, {panel.number}, QDateTime::currentDateTime());
  if (order && waitsForPanel(*order)) order = firstBehind(engine_.site, *order);
  if (!order || (isQuestion(*order) && !isUpload(order->request))) return false;
  if (order->request == RequestType::UploadComplete)
    engine_.site.queue.giveUp(order->system, order->id);
  else
    giveUpUnanswered(*order);
  return true;
}

void TDrovaCmd::tellWaiting(TDrova& panel) {
  if (std::exchange(panel.isToldToWait, true)) return;
  engine_.site.shell.AddFailedCommand(
      noAnswer(panel.number) +
      QString(": %1 change(s) will be sent later. Until then whoever they shut out is still let "
              "in there")
          .arg(engine_.site.queue.count(engine_.system, panel.number) +
               engine_.site.queue.dueCount(engine_.system, panel.number)));
}

QString TDrovaCmd::noAnswer(int panel) const {
  return "No answer from " + DeviceTexts(engine_.site).text(DeviceText::Panel, panel, panel);
}

QString TDrovaCmd::sentLater(const Command& command) const {
  return noAnswer(command.panel) +
         QString(", will be sent later. Until then user %1 keeps the old access there").arg(userText(command.first));
}

QString TDrovaCmd::userText(int user) const {
  const Row stored = engine_.site.database.find("USERS", {engine_.system, user}).value_or(Row());
  return QString::number(user) + DeviceTexts::inBrackets(fullNameOf(stored));
}

// With the device's name: it may still be as it was.
QString TDrovaCmd::unanswered(const QueuedCommand& command) const {
  const QString table = recordType(command.record).table;
  if (table.isEmpty()) return kUnanswered;
  const TableSchema& schema = Schema::instance().table(table);
  const bool isOneDevice = command.first == command.last && schema.isKey("DROVANTEERNO") && schema.isKey("DEVICENO");
  if (!isOneDevice || !schema.field("DESCRIPTION")) return kUnanswered;
  const DeviceTexts texts(engine_.site);
  return kUnanswered + DeviceTexts::inBrackets(command.record == RecordType::Door
                                                   ? texts.doorDescription(command.panel, command.first)
                                                   : texts.description(table, command.panel, command.first));
}

void TDrovaCmd::addFailedCommand(const QueuedCommand& command, const QString& why) {
  const QString line = QString("%1 :- %2 : %3:%4-%5")
                           .arg(command.describe(), why)
                           .arg(command.panel)
                           .arg(command.first)
                           .arg(command.last);
  log(command).failed(command, why);
  engine_.site.shell.AddFailedCommand(line.left(kFailedLineLength));

  // A list of the readers that don't answer is what remains of a lamp update.
  const bool isReader =
      command.request == RequestType::UploadReaderFollowup ||
      (command.request == RequestType::UploadReader && !engine_.portOf(*engine_.panel(command.panel)).isUdp());
  if (!isReader) return;
  const QString station = DeviceTexts(engine_.site).text(DeviceText::Ras, command.panel, command.first);
  if (toldStations_.contains(station)) return;
  toldStations_ += station;
  engine_.site.shell.AddFailedCommand(station);
}
