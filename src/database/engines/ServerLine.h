#pragma once

#include <QDeadlineTimer>
#include <functional>
#include <future>
#include <memory>
#include <optional>

#include "database/engines/Connection.h"
#include "database/engines/FirebirdDialect.h"

// A connection to a server on a thread of its own, since the client library waits for ever and can't be interrupted.
// The caller waits with a deadline instead. When a call takes long the server is asked whether it is there: a silent
// one is given up, a busy one is waited for. The thread that polls panels gives up after three seconds of silence, and
// on a busy one after fifteen; other threads bear half a minute of silence, and their statements may take any time.
class ServerLine {
 public:
  // Begins to open, and doesn't wait. The reason is why the line before it closed.
  explicit ServerLine(const DatabaseAlias& alias, const std::optional<DatabaseError>& reason = {});
  ~ServerLine();

  void awaitOpen();  // bears more silence than a call: nothing is polled before a database is open
  bool isOpening() const;
  bool isOpen();

  // What the work returns or throws, or silence(). Then the work may still be running. Work that never takes long on
  // any thread has a limit.
  template <typename Work>
  auto call(Work work, const QDeadlineTimer& limit = QDeadlineTimer::Forever) {
    auto result = start(std::move(work));
    await([&](auto time) { return result.wait_for(time) == std::future_status::ready; }, limit);
    return result.get();
  }

  // Whenever the server speaks again, the thread undoes what isn't committed, closes and ends.
  void giveUp();

  // For who finds the database busy, or others connected. A computer that loses its power or its line tells the server
  // nothing, which would keep its connections for hours, and its lock. Of these, those are ended whose count stands
  // still for ten seconds.
  void endDead(FirebirdDialect::Connections (*find)(const QSqlDatabase& other));

  DatabaseError silence() const;
  DatabaseError whyClosed() const;  // silence(), unless the server has answered that it doesn't open the file

 private:
  struct Thread;

  template <typename Work>
  auto start(Work work) {
    using Task = std::packaged_task<std::invoke_result_t<Work, Connection&>(Connection&)>;
    const auto task = std::make_shared<Task>(std::move(work));
    auto result = task->get_future();
    post([task](Connection& connection) { (*task)(connection); });
    return result;
  }
  void endAtServer() const;
  void post(std::function<void(Connection&)> work);
  void await(const std::function<bool(std::chrono::milliseconds)>& isDoneWithin, const QDeadlineTimer& limit);

  const DatabaseAlias alias_;
  const std::shared_ptr<Thread> thread_;
  std::shared_future<void> opened_;
  const std::optional<DatabaseError> reason_;  // stands until it is known whether this line opens
  const QDeadlineTimer opening_;
  bool isGivenUp_ = false;
  QDeadlineTimer nextLookForDead_;
};
