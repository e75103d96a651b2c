#include "database/engines/ServerLine.h"

#include <QCoreApplication>
#include <QThread>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;

constexpr milliseconds kUsualCall = 500ms;
constexpr milliseconds kGlance = 10ms;
constexpr milliseconds kGreeting = 8s;
constexpr milliseconds kOpening = 30s;
constexpr milliseconds kEndsByItself = 1s;
constexpr milliseconds kDead = 10s;  // who lives says something every second

struct Patience {
  milliseconds silence;
  QDeadlineTimer call;
};

Patience patienceOfThisThread() {
  if (qApp && QThread::currentThread() == qApp->thread()) return {2500ms, QDeadlineTimer(15s)};
  return {30s, QDeadlineTimer::Forever};
}

bool isReady(const auto& future, milliseconds time = 0ms) {
  return future.wait_for(time) == std::future_status::ready;
}

auto onOtherConnection(const DatabaseAlias& alias, auto work) {
  Connection other(alias);
  other.open();
  return work(other.driver());
}

}  // namespace

struct ServerLine::Thread {
  std::mutex mutex;
  std::condition_variable posted;
  std::deque<std::function<void(Connection&)>> waiting;  // an empty one is the end
  std::promise<void> ended;
  std::atomic<qint64> number = 0;  // of the connection, once it is open

  std::function<void(Connection&)> next() {
    std::unique_lock lock(mutex);
    posted.wait(lock, [this] { return !waiting.empty(); });
    auto work = std::move(waiting.front());
    waiting.pop_front();
    return work;
  }
};

ServerLine::ServerLine(const DatabaseAlias& alias, const std::optional<DatabaseError>& reason)
    : alias_(alias), thread_(std::make_shared<Thread>()), reason_(reason), opening_(kOpening) {
  std::thread([thread = thread_, alias] {
    auto connection = std::make_unique<Connection>(alias);
    while (const auto work = thread->next()) work(*connection);
    // The end of the program wakes a call that hung, when Qt's list of connections is gone already.
    if (QCoreApplication::closingDown()) static_cast<void>(connection.release());
    connection.reset();
    thread->ended.set_value();
  }).detach();
  // The client library is kept away from a server that hangs: it would hold a thread for each try.
  opened_ = start([alias, silence = silence(), thread = thread_](Connection& connection) {
    if (!FirebirdDialect::answers(alias, kGreeting)) throw silence;
    connection.open();
    thread->number = FirebirdDialect::numberOf(connection.driver());
  });
}

ServerLine::~ServerLine() {
  bool isClosed = false;
  try {
    if (!isGivenUp_ && isReady(opened_)) {
      call(&Connection::close);
      isClosed = true;
    }
  } catch (const DatabaseError&) {
  }
  giveUp();
  if (isClosed) thread_->ended.get_future().wait();  // nothing holds it up, and it is not to run into the program's end
}

void ServerLine::awaitOpen() {
  if (!isReady(opened_, kOpening)) throw silence();
  opened_.get();
}

bool ServerLine::isOpening() const {
  return !isReady(opened_) && !opening_.hasExpired();
}

bool ServerLine::isOpen() try {
  if (isGivenUp_ || !isReady(opened_)) return false;
  opened_.get();
  return true;
} catch (const DatabaseError&) {
  return false;
}

void ServerLine::giveUp() {
  if (!std::exchange(isGivenUp_, true)) post({});
}

DatabaseError ServerLine::silence() const {
  return {DatabaseError::Kind::NoAnswer, QString("The database server %1 does not answer.").arg(alias_.host)};
}

// A refused login, for instance, is no silence, but leaves the program as helpless.
DatabaseError ServerLine::whyClosed() const try {
  if (!isReady(opened_)) return reason_.value_or(silence());
  opened_.get();
  return silence();
} catch (const DatabaseError& error) {
  if (error.kind() == DatabaseError::Kind::Damaged) return error;
  if (FirebirdDialect().isConnectionLost(error)) return silence();
  return {DatabaseError::Kind::NoAnswer, error.message()};
}

// A call that the silence has cut in two may never return, though the server speaks again. Its transaction would live
// on there, and keep every writer waiting.
void ServerLine::endAtServer() const {
  std::thread([thread = thread_, alias = alias_] {
    const auto ended = thread->ended.get_future();
    while (!isReady(ended, kEndsByItself)) {
      if (thread->number == 0) continue;  // it still opens, and holds nothing
      if (!FirebirdDialect::answers(alias, kGreeting) || isReady(ended, kEndsByItself)) continue;
      if (QCoreApplication::closingDown()) return;
      try {
        onOtherConnection(alias, [&](const auto& other) { FirebirdDialect::end(thread->number, other); });
      } catch (const DatabaseError&) {  // it is silent again
      }
    }
  }).detach();
}

void ServerLine::endDead(FirebirdDialect::Connections (*find)(const QSqlDatabase& other)) {
  if (!nextLookForDead_.hasExpired()) return;
  nextLookForDead_.setRemainingTime(2 * kDead);
  std::thread([alias = alias_, find] {
    try {
      const FirebirdDialect::Connections before = onOtherConnection(alias, find);
      if (before.isEmpty()) return;
      std::this_thread::sleep_for(kDead);
      if (QCoreApplication::closingDown()) return;
      onOtherConnection(alias, [&](const auto& other) {
        for (const auto& connection : find(other))
          if (before.contains(connection)) FirebirdDialect::end(connection.first, other);
      });
    } catch (const DatabaseError&) {  // the next who finds it busy looks again
    }
  }).detach();
}

void ServerLine::post(std::function<void(Connection&)> work) {
  {
    const std::scoped_lock lock(thread_->mutex);
    thread_->waiting.push_back(std::move(work));
  }
  thread_->posted.notify_one();
}

void ServerLine::await(const std::function<bool(milliseconds)>& isDoneWithin, const QDeadlineTimer& limit) {
  const Patience patience = patienceOfThisThread();
  while (!isDoneWithin(kUsualCall)) {
    const QDeadlineTimer silent(patience.silence);
    std::future<bool> there = FirebirdDialect::askWhetherThere(alias_, patience.silence);
    while (!isReady(there) && !silent.hasExpired())
      if (isDoneWithin(kGlance)) return;
    if (isReady(there) && there.get() && !patience.call.hasExpired() && !limit.hasExpired()) continue;
    if (isDoneWithin(0ms)) return;
    if (!isGivenUp_) endAtServer();
    giveUp();
    throw silence();
  }
}
