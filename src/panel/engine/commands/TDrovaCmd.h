#pragma once

#include <QSet>
#include <optional>
#include <set>
#include <vector>

#include "panel/engine/Exchange.h"
#include "panel/engine/commands/StoredRecords.h"

class Engine;
class PortLog;

// Carries out the command queue. When it is a panel's turn, its next row is taken, the row's codec builds the request,
// and the panel's answer goes back to the codec. What that brings is stored together with what becomes of the row: it
// leaves the queue, or goes on with its next records.
//
// A row also leaves when the panel refuses it, or after too many sends. While a panel is away its programming waits for
// it, and all else, which was meant for now, is given up.
class TDrovaCmd {
 public:
  explicit TDrovaCmd(Engine& engine);

  // Questions and deletions: "No Data" answers them like anything else. Other commands weren't carried out then.
  static bool mayFindNothing(const Command& command);
  static bool isLastSend(const QueuedCommand& command);

  // The next command for one of these panels. What needs no sending is done on the way, what can't be sent is given up.
  std::optional<Exchange> NextCommand(std::vector<int> panels, const QDateTime& now);

  // How a send ended. A DatabaseError leaves the row as it is, to be sent again.
  void acknowledged(const Exchange& exchange);
  void replied(const Exchange& exchange, const PanelFrame& frame);
  void refused(const Exchange& exchange, quint8 code);
  void sendAgainUncounted(const Exchange& exchange);  // the panel had something more urgent to say

  bool loginUnanswered(TDrova& panel);   // or refused: counts as a send of its next command; false: nothing presses
  void pollAcknowledged(TDrova& panel);  // a panel whose buffer was full has room again

 private:
  const PortLog& log(const QueuedCommand& command) const;
  bool isExhausted(const QueuedCommand& command, const TDrova& panel);
  PanelFacts facts(const TDrova& panel) const;
  std::optional<Exchange> build(const QueuedCommand& command, TDrova& panel);

  // What becomes of the row: it goes on with the next device, or leaves the queue.
  static constexpr int kDone = 0;
  static constexpr int kGivenUp = -1;
  bool isSaidOnce(const Exchange& exchange) const;
  void LogTimedDownload(const QueuedCommand& command);
  void clockShows(int panel, const QDateTime& time);
  void tellWrongClocks();
  void carryOut(const QueuedCommand& command, CodecOutcome& outcome, int next);
  void tellOtherNames(int panel, const QStringList& names, bool isLast);
  void tellMadeVoid();
  void addStartsAndEnds(int panel, const std::vector<RecordChange>& uploaded);

  void giveUp(const QueuedCommand& command, const QString& why);
  void giveUpUnanswered(const QueuedCommand& command);
  bool sendsMissedChange(const QueuedCommand& command);
  void giveUpOrders(TDrova& panel);
  bool giveUpOrder(const TDrova& panel);  // false: there is none
  void tellWaiting(TDrova& panel);
  QString noAnswer(int panel) const;
  QString userText(int user) const;
  QString sentLater(const Command& command) const;  // the change of a user
  QString unanswered(const QueuedCommand& command) const;
  void addFailedCommand(const QueuedCommand& command, const QString& why);

  Engine& engine_;
  StoredRecords records_;
  QSet<QString> toldStations_;
  QHash<int, QStringList> otherNames_;        // of users, by panel
  QList<int> madeVoid_;                       // users, by the upload that is being completed
  std::set<int> wrongClocks_, untoldClocks_;  // panels
};
