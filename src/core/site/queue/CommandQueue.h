#pragma once

#include <QDateTime>
#include <QHash>
#include <QObject>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "core/records/RecordTypes.h"
#include "database/Row.h"
#include "database/longwork/Steps.h"

class TMyDatabase;
class ShellServices;
struct Session;

// A request for a panel.
struct Command {
  RequestType request = RequestType::Upload;
  RecordType record = RecordType::Input;
  int panel = 0;
  int master = 0;  // the device that a sub-device belongs to, such as the expander of a controller macro
  int first = 0;   // device numbers
  int last = 0;
  QString data;         // DATASTR: parameters of a control command
  QString extra;        // ends the standard description
  QString description;  // empty: the standard one, such as "Upload Input "

  QString describe() const;
};

// A command as it stands in the queue.
struct QueuedCommand : Command {
  int system = 0;
  int id = 0;
  int sends = 0;  // TRANSCOUNT
  QDateTime due;  // of a timed command; empty otherwise
};

// How many ids of each range some commands need.
class CommandCount {
 public:
  void add(const Command& command, int howMany = 1);

 private:
  friend class CommandQueue;
  struct OfRange {
    Command first;
    int count = 0;
  };
  std::map<int, OfRange> ranges_;  // by their first id
  int total_ = 0;
};

// What the panels are still to be asked and told: a table, CMDQUE, that only this folder writes. Each panel gets its
// commands in the order of their ids. The kind of a command decides the range that its id comes from: the operator's
// own ones go before status requests, and those before transfers. Timed commands have the highest ids; a panel gets
// those that are due when nothing else waits for it, but what takes a right from a user right after the operator's own
// ones. A command stays in the table until it is done or given up, so none is lost when a program ends.
class CommandQueue : public QObject {
  Q_OBJECT

 public:
  CommandQueue(TMyDatabase& database, ShellServices& shell, const Session& session);

  // Queues for the current system. All of them or none: one transaction, one notice. False when they weren't queued,
  // which the operator has then been told: in the list of failed commands when the ids of a range don't suffice, else
  // in a box. Inside a transaction of the caller's a database error is the caller's.
  bool AddCommand(const Command& command) { return AddCommands({command}); }
  bool AddCommands(const std::vector<Command>& commands);

  // What work on many records leaves to others: with a full queue nobody could take away a lost card.
  static constexpr int kLeftToOthers = 50'000;

  // Whether so many fit now, and leave so much. When they don't, the list of failed commands says so.
  bool checkRoom(const CommandCount& count, int left = 0);

  // Exists at most once for each panel, devices, record and request type: queuing it again moves its due time. Returns
  // the id that holds it now.
  int AddTimedCommand(const Command& command, const QDateTime& due);

  // For the engine, which serves one system. The next command of any of these panels: the lowest id, and when there is
  // no ordinary one, the first timed one that is due. What takes a right away comes before status requests and
  // transfers. "ULComplete" is passed over while its uploads wait.
  std::optional<QueuedCommand> next(int system, const std::vector<int>& panels, const QDateTime& now);
  std::optional<QueuedCommand> find(int system, int id);
  // Ids change when room is made. 0: it has been removed, or sent again.
  int idNow(const QueuedCommand& command);
  int countSend(const QueuedCommand& command);  // the new number of sends
  void advance(int system, int id, int first);
  // It is done; or it failed or isn't wanted any more, and what its upload didn't confirm stays stored. Both also take
  // a timed command's id out of USERCMDS.
  void remove(int system, int id) { end(system, id, true); }
  void giveUp(int system, int id) { end(system, id, false); }
  void remove(const QueuedCommand& command) { end(command, true); }  // whatever its id is by now
  void giveUp(const QueuedCommand& command) { end(command, false); }
  enum class Which { All, Ordinary, Timed };
  void removeAll(int system, int panel = 0, Which which = Which::All);
  void giveUpUploads(int system, int panel);  // of one that goes out of use; later it may hold something else
  // Of an upload that one of them has completed for all. Behind a modem each would wait for a call.
  void removeUserCompletions(int system);
  // Timed commands that fell due in this time, which another system has told the same panels about the same users.
  void removeDue(int system, int otherSystem, const QDateTime& after, const QDateTime& until);

  // Removes a queue of any length, in steps. What waits now is no longer sent; what comes meanwhile stays.
  void clear(int system, Which which);
  bool isClearing() const { return clearing_.isRunning(); }
  void finishClearing() { clearing_.finish(); }  // before the program ends

  // Whether an upload, or description upload, of this type still waits for the panel (0: any). Users are the system's.
  // Nobody knows when one that is out of use will answer, so it doesn't count.
  bool isUploadWaiting(int system, RecordType type, int panel) const;

  // Whether a change of this record, by name or otherwise, still has to reach the panel. Records of a master's are
  // known by both numbers. What a panel has once is sent under various ones (0: any).
  bool isChangeWaiting(int system, RecordType type, int panel, int device, int master = 0) const;

  // Commands that open, arm and so on, and that the panel (0: any) hasn't answered yet.
  int waitingControls(int system, int panel = 0) const;
  std::vector<QueuedCommand> takeControls(int system, int panel = 0);  // they leave the queue

  // What is lost when the ordinary commands go: changes of users, and the panels that other records of theirs are still
  // to be sent to. With the timed ones, whoever has lost a right that a panel still gives him.
  bool isAnyUserWaiting(int system, Which which = Which::All) const;
  std::set<int> panelsToProgram(int system) const;
  std::set<int> usersToDelete(int system) const;  // whom some panel still knows

  // The ordinary commands of a panel (0: of all), or the timed ones. Of a longer queue only that it is longer.
  static constexpr int kMostCounted = 10'000;
  int count(int system, int panel = 0, int atMost = kMostCounted + 1) const;
  int timedCount(int system) const;
  int dueCount(int system, int panel) const;  // timed ones whose time has come

  // The id that the next command of this kind gets; nothing when its range can't take so many more.
  std::optional<int> NextCommandId(const Command& command, int howMany = 1);

  // Whether work on many records may go on.
  bool hasRoomForMany(RecordType record);

  // Such work calls it before each piece. True: some room was made instead, and the piece is to wait, so that no alarm
  // waits for both.
  bool makeRoom();

  void showProgress();  // in the status strip

 signals:
  void clearingBegins(CommandQueue::Which which);
  void changed();  // once for a burst, also when another program changed the queue

 private:
  // Ids whose commands are being cleared away.
  struct Doomed {
    int system;
    int first;
    int last;
    std::optional<QueuedCommand> highest;
  };

  // Where to look for a panel's first ordinary command: it has this id or a higher one.
  struct Head {
    int id = 0;
    quint64 heldBackAt = 0;  // the change after which there were only completions that wait for others
  };
  using Heads = QHash<int, Head>;  // by panel; for the others nothing waits

  // Panels that may have timed commands whose time has come. Holds until that of the next one, if there is any.
  using PanelsWithDue = std::map<std::optional<RequestType>, std::set<int>>;  // nothing: of any request
  struct Due {
    PanelsWithDue panels;
    QDateTime since, until;

    void add(int panel, RequestType request) {
      panels[request].insert(panel);
      panels[std::nullopt].insert(panel);
    }
  };

  // How far the gaps between the ids of a range are closed.
  struct Gaps {
    int system = 0;
    int next = 0;         // this id gets the first command from here on
    int closedBelow = 0;  // by the last time that all were
    int toMove = 0;       // so many commands, a few at a time
  };

  Heads& heads(int system);
  std::optional<QueuedCommand> nextOrdinary(int system, const std::vector<int>& panels);
  std::optional<QueuedCommand> first(int system, int panel);
  bool waitsForUploads(const QueuedCommand& command);
  std::optional<QueuedCommand> firstThatNeedNotWait(int system, int panel);
  std::optional<QueuedCommand> nextTimed(int system, const std::vector<int>& panels, const QDateTime& now,
                                         std::optional<RequestType> request = {});
  int countOf(int system, const QString& which, const QVariant& limit, int atMost, int panel = 0) const;
  PanelsWithDue& panelsWithDue(int system, const QDateTime& now);
  bool insert(const std::vector<Command>& commands);
  void end(int system, int id, bool isDone);
  void end(const QueuedCommand& command, bool isDone);
  void forgetUserCommand(const QueuedCommand& command);
  void raiseTimed(int system);
  Rows commandsBetween(int first, int last, int atMost);
  void closeSomeGaps(int first, int last, int highest, int added);
  void moveSome(int first, int last);
  bool closeGaps(int first, int last, int howMany);
  int highestId(int system, int first, int last);
  int lastDoomed(int system, int first, int last) const;
  bool clearSome();
  void rowsChanged();
  void tellChange();
  void forget();

  TMyDatabase& database_;
  ShellServices& shell_;
  const Session& session_;
  int served_ = 0;  // the system that the next two are about
  std::optional<Heads> heads_;
  std::optional<Due> due_;
  std::map<int, Gaps> gaps_;              // by the range's first id
  bool isRoomMadeBetween_ = false;        // by the long work that queues next
  std::pair<quint64, bool> userUploads_;  // after which change any waited
  int shown_ = 0;                         // commands
  std::vector<Doomed> doomed_;
  Steps clearing_{database_};
  quint64 changes_ = 1;
  bool telling_ = false;
};
