#pragma once

#include <QDateTime>
#include <QDeadlineTimer>
#include <chrono>
#include <optional>

#include "core/records/CommsModes.h"
#include "core/site/PanelCommunications.h"
#include "core/site/queue/CommandQueue.h"
#include "database/Row.h"
#include "panel/codecs/PanelFrame.h"

// What a panel says about itself when it is asked for its node type. Until then it is unknown.
struct NodeReport {
  int nodeType = 0;  // 16 and 17 say their options; 17 is the DrovanteerLE
  int memoryKind = 5;
  int memorySize = 2;
  int options = 0;

  static constexpr int kFullCommunications = 1;
  static constexpr int kEntityNames = 2;
  static constexpr int kAutomationZones = 4;

  void read(QByteArrayView data);
  bool isDrovanteer10() const { return nodeType == 16 || nodeType == 17; }
  bool isKnown() const { return memoryKind != 5 && memorySize != 2; }
};

// A panel as the running engine sees it. It begins silent; once it has answered a login it is in contact, until it
// leaves several frames in a row unanswered. Then it is missed, and asked to log in again from time to time. A panel in
// contact says what it is; if that isn't what its record says, it isn't used.
//
// How it is reached comes from the record. All else is what the port that it hangs on knows about it.
class TDrova {
 public:
  TDrova(const Row& row, const QString& defaultSecurityPassword);

  const int number;
  const int address;  // in its frames; as a rule the number
  const int port;     // that leads to it. Its own calls may come to any modem
  const QString name;
  const QString phone;
  const QString place;  // the last digits of that number, which somebody may have written in two ways
  const QString route;
  QByteArray login;   // the request that logs in, as the record was last read. A secret
  QString loginName;  // in that request; empty: it holds the security password
  const bool hasUserMemory;
  const DialStyle style;

  bool isInContact() const { return isLoggedIn && fitsRecord; }
  bool isSlow() const { return !slowUntil.hasExpired(); }
  bool isAnswering() const { return isInContact() && (unanswered == 0 || isSlow()); }
  bool isOnModem() const { return isDialled(style); }
  bool hasMoreToTell() const { return isInContact() && !hasToldAll; }

  // Contact. A panel begins silent: its first answer is a return.
  bool isSilent = true;
  bool isMissed = false;      // the operator has been told that it doesn't respond
  bool isToldToWait = false;  // and that changes wait for it
  bool isLoggedIn = false;
  int refusedLogins = 0;
  int unanswered = 0;           // frames in a row
  QDeadlineTimer slowUntil{0};  // the others on its port wait for its answers, or until one gets lost
  bool mayAnswerLate = false;   // on a line: what was given up
  QDateTime dialTime;

  // Its turns on the port.
  QDeadlineTimer due{0};                              // for the next one; Forever: with the next round
  std::chrono::steady_clock::time_point served;       // when the last one began
  std::chrono::steady_clock::time_point askedInVain;  // whether it has called, since any other had
  QDeadlineTimer nextHeartbeat{0};                    // UDP: it needs no poll before

  // The next header to it confirms its last event, or data.
  bool AckFlag = false;
  // It may have sent an event that never arrived: before the start, before a login, or as an answer that got lost.
  // Until the panel has answered a poll, only the storing of an event is confirmed: any other confirmation would make
  // the panel drop the event that nobody has seen.
  bool mayHoldEvent = true;
  bool hasToldAll = false;  // its last poll brought no event

  // The event stored last. When its confirmation gets lost it comes again.
  std::optional<quint8> eventSequence;  // UDP
  QByteArray eventRecord;
  QDeadlineTimer nextRepetition{0};  // comes before

  // Commands. What is said about the sending of a row ends with the row.
  struct Sending {
    int command = 0;
    bool isFree = false;  // the next send of it doesn't count
    int logins = 0;       // unanswered ones, that it waited for
    QDeadlineTimer notBefore{0};
  };
  Sending sending;
  bool isBufferFull = false;
  int withoutData = 0;  // the question that it has answered once without any, or without all
  std::optional<Command> lastAcknowledged;
  QByteArray reader;  // the record of a keypad's card reader, to be written back by the next command

  // What it reported.
  NodeReport node;
  QString version;
  int build = -1;
  bool isChecked = false;   // against its record
  bool fitsRecord = true;   // if not, it isn't used until it gets other firmware
  bool isUpgraded = false;  // so it may be of another type now than its record says

  QDateTime lastSent;
  int polls = 0;
  int timeOuts = 0;
  int errors = 0;

  void readLogin(const Row& row, const QString& defaultSecurityPassword);
  void forgetReports();
  void ApplyVersionReply(QByteArrayView data);
  PanelState state(int port, bool isActive) const;
};
