/*
 * Runs a real Firebird server for one test out of a temporary folder that passes for its
 * installation. Construction keeps a fixed order: a port is reserved, the folder gets its
 * configuration, SYSDBA gets a password in a new security database, and only then does the process
 * start and get polled until it accepts connections. Later control goes by signals to that
 * process.
 */
#include "support/TestServer.h"

#include <netinet/in.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QDeadlineTimer>
#include <QDir>
#include <QTcpSocket>
#include <csignal>

namespace {

constexpr int kStartLimit = 120'000;  // milliseconds

[[noreturn]] void fail(const QString& why) {
  throw std::runtime_error("The server for the tests: " + why.toStdString());
}

// What the tool has printed.
QString run(const QString& program, const QStringList& arguments, const QString& input = {},
            const QProcessEnvironment& environment = QProcessEnvironment::systemEnvironment()) {
  QProcess tool;
  tool.setProcessEnvironment(environment);
  tool.start(program, arguments);
  tool.write(input.toUtf8());
  tool.closeWriteChannel();
  if (!tool.waitForFinished(-1)) fail(program + ": " + tool.errorString());
  if (tool.exitCode() != 0) fail(program + ": " + QString::fromUtf8(tool.readAllStandardError()));
  return QString::fromUtf8(tool.readAllStandardOutput()).trimmed();
}

const QString& serverProgram() {
  // Runs once per test program; if it throws, the next call tries again.
  static const QString program = run(FETCH_TEST_SERVER, {});
  return program;
}

void write(const QString& name, const QString& text) {
  QFile file(name);
  if (!file.open(QFile::WriteOnly) || file.write(text.toUtf8()) < 0) fail(name + ": " + file.errorString());
}

bool answers(const DatabaseAlias& alias) {
  QTcpSocket socket;
  socket.connectToHost(alias.host, quint16(alias.port));
  return socket.waitForConnected();
}

}  // namespace

TestServer::ReservedPort::ReservedPort() : socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  auto* any = reinterpret_cast<sockaddr*>(&address);
  socklen_t size = sizeof address;
  const int on = 1;
  // Port 0 lets the kernel choose, and getsockname tells what it chose. Linux allows a second bind
  // to the port if both sockets have SO_REUSEADDR and neither listens.
  if (bind(socket, any, size) != 0 || getsockname(socket, any, &size) != 0 ||
      setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on) != 0)
    fail("no free port");
  number = ntohs(address.sin_port);
}

TestServer::ReservedPort::~ReservedPort() {
  close(socket);
}

TestServer::TestServer(const QString& password) {
  site_.close();
  alias_ = site_.alias();
  alias_.host = "127.0.0.1";
  alias_.port = port_.number;
  alias_.password = password;
  configure();
  createLogin();
  start();
}

TestServer::~TestServer() {
  stop();
}

DatabaseAlias TestServer::aliasOf(const QString& file) const {
  DatabaseAlias alias = alias_;
  alias.database = folder_.filePath(file);
  return alias;
}

// The folder stands in for the server's installation.
void TestServer::configure() {
  for (const char* part : {"plugins", "intl", "plugins.conf", "firebird.msg"})
    QFile::link(QDir(FIREBIRD_FOLDER).filePath(part), folder_.filePath(part));
  write(folder_.filePath("databases.conf"), {});
  write(folder_.filePath("firebird.conf"),
        QString("RemoteBindAddress = %1\nRemoteServicePort = %2\nSecurityDatabase = %3\n")
            .arg(alias_.host, QString::number(alias_.port), folder_.filePath("security.fdb")));

  auto environment = QProcessEnvironment::systemEnvironment();
  for (const char* name : {"FIREBIRD", "FIREBIRD_LOCK", "FIREBIRD_TMP"}) environment.insert(name, folder());
  server_.setProcessEnvironment(environment);
  server_.setProcessChannelMode(QProcess::MergedChannels);
  server_.setChildProcessModifier([test = getpid()] {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    // A test that died before the prctl call would cause no signal; the changed parent id gives it
    // away.
    if (getppid() != test) _exit(1);
  });
}

// Doubling keeps a quote in the password inside the SQL text: it's becomes it''s. With -bail the
// first error ends isql with a code for which run throws.
void TestServer::createLogin() {
  run("isql-fb", {"-quiet", "-bail", "-charset", "UTF8"},
      QString("CREATE DATABASE '%1' USER 'SYSDBA'; CREATE USER SYSDBA PASSWORD '%2'; COMMIT;\n")
          .arg(folder_.filePath("security.fdb"), QString(alias_.password).replace('\'', "''")),
      server_.processEnvironment());
}

void TestServer::start() {
  server_.start(serverProgram(), QStringList());
  if (!server_.waitForStarted(kStartLimit)) fail(server_.errorString());
  // The 10 ms wait is both the pause between attempts and the check for a server that has already
  // ended.
  for (const QDeadlineTimer limit(kStartLimit); !answers(alias_);)
    if (server_.waitForFinished(10) || limit.hasExpired())
      fail("it doesn't answer. " + QString::fromUtf8(server_.readAll()));
}

void TestServer::pause() {
  send(SIGSTOP);
  siginfo_t stopped;  // only then have all its threads come to a halt
  // WEXITED keeps this from hanging on a server that dies instead, and WNOWAIT leaves its exit
  // status for QProcess to collect.
  if (processId() > 0) waitid(P_PID, id_t(processId()), &stopped, WSTOPPED | WEXITED | WNOWAIT);
}

void TestServer::resume() {
  send(SIGCONT);
}

void TestServer::stop() {
  send(SIGKILL);
  server_.waitForFinished(-1);
}

void TestServer::send(int signal) {
  // The id is 0 when nothing runs, and kill with 0 would hit the test's own process group.
  if (processId() > 0) kill(pid_t(processId()), signal);
}
