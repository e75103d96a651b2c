/*
 * Opens the settings file, the embedded database and the data folder to the site's group, and
 * writes a log of it. The run first finds the group, which all later steps need, then takes one
 * target after another: open it, then check the folders above it. Failures become log lines, so
 * that one target doesn't stop the next. Changes of group and mode to what it finds go through a
 * handle instead of a name. The log is saved last, when it is complete.
 */
#include "tools/permsetter/Permissions.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QCoreApplication>

#include "machine/DatabaseAliases.h"
#include "machine/Settings.h"
#include "machine/files/Folders.h"
#include "machine/files/UnnamedFile.h"
#include "tools/common/SiteAccess.h"

namespace {

constexpr auto kLogFile = "MorvaPerm.log";

// With the reason of the system call that has just failed.
[[noreturn]] void fail(const QString& path) {
  // Read first, since building the message could change errno.
  const QString reason = qt_error_string(errno);
  throw FileError(path + ": " + reason);
}

QString folderOf(const QString& path) {
  return QFileInfo(path).absolutePath();
}

// A file or folder that stays the same one whatever becomes of its name. An administrator runs this program in folders
// that others may write, and a link slipped in there must not lead it to a file of the system.
class Entry {
 public:
  explicit Entry(const QString& whole) : Entry(AT_FDCWD, whole, whole) {}
  Entry(const Entry& folder, const QString& name) : Entry(folder.handle_, name, folder.path + '/' + name) {}
  ~Entry() { ::close(handle_); }
  Q_DISABLE_COPY_MOVE(Entry)

  bool isFolder() const { return S_ISDIR(status_.st_mode); }
  bool isFile() const { return S_ISREG(status_.st_mode); }
  bool isLink() const { return S_ISLNK(status_.st_mode); }
  // Just one class of bits counts, as in the kernel: mode 0750 lets in the folder's own group but
  // no other, and 0701 lets in other groups but not its own.
  bool letsIn(gid_t group) const { return status_.st_mode & (status_.st_gid == group ? S_IXGRP : S_IXOTH); }

  QStringList names() const {
    // QDir gives an empty list for a folder it can't read, which would pass for an empty folder.
    if (::access(qPrintable(byHandle()), R_OK) != 0) fail(path);
    return QDir(byHandle()).entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot);
  }

  // What is right already isn't touched: it may be another account's.
  void openTo(gid_t group) const {
    const mode_t mode = status_.st_mode & ALLPERMS;
    // A folder of 0755 becomes 2775, and the set-group bit hands its group on to what is made in
    // it later. A file of 0640 becomes 0660, and one of 4755 becomes 0775, as files lose their
    // special bits.
    const mode_t wanted = isFolder() ? mode | S_IRWXG | S_ISGID : (mode & ACCESSPERMS) | S_IRGRP | S_IWGRP;
    // The group goes first, or the old group would get the wider rights for a moment. The owner
    // stays, which -1 stands for.
    if (status_.st_gid != group && ::chown(qPrintable(byHandle()), uid_t(-1), group) != 0) fail(path);
    if (mode != wanted && ::chmod(qPrintable(byHandle()), wanted) != 0) fail(path);
  }

  const QString path;

 private:
  // O_PATH needs no right to read the file, and together with O_NOFOLLOW it opens a link itself
  // instead of failing, so that isLink can tell. A name inside a folder is looked up from that
  // folder's handle, even if the folder has been renamed since.
  Entry(int folder, const QString& name, const QString& whole)
      : path(whole), handle_(::openat(folder, qPrintable(name), O_PATH | O_NOFOLLOW | O_CLOEXEC)) {
    if (handle_ < 0) fail(path);
    ::fstat(handle_, &status_);
  }

  // An O_PATH handle is refused by fchmod, but the link in /proc leads to the very file it holds.
  QString byHandle() const { return "/proc/self/fd/" + QString::number(handle_); }

  const int handle_;
  struct stat status_ {};
};

class PermissionSetter {
 public:
  explicit PermissionSetter(const std::function<void()>& meanwhile) : meanwhile_(meanwhile) {}

  PermissionLog run() {
    attempt([this] {
      group_ = siteGroup();
      log_.lines += "Read and write for the group " + group_.name;
      // Only a hint. The work goes on, since what is right already needs no change.
      if (::geteuid() != 0 && !::group_member(group_.id))
        log_.lines += "This account isn't in that group, or hasn't logged in again since it joined.";
      target("Settings file", Settings::file(), &PermissionSetter::openFile);
      if (const DatabaseAlias site = siteDatabase(); site.isEmbedded() && QFile::exists(site.database))
        target("Database", site.database, &PermissionSetter::openDatabase);
      target("Data folder", dataFolder(), &PermissionSetter::openDataFolder);
    });
    // Apart from the work above, so that the log is written after a failure too. If saving fails,
    // only the returned log tells it.
    attempt([this] { save(); });
    return log_;
  }

 private:
  // Other exceptions than std::runtime_error pass through, also out of nested attempts.
  void attempt(const std::function<void()>& work) try { work(); } catch (const std::runtime_error& error) {
    failed(QString::fromUtf8(error.what()));
  }

  void failed(const QString& reason) {
    log_.lines += "    " + reason;
    log_.hasFailed = true;
  }

  // Its line, and below it whatever went wrong.
  void target(const QString& what, const QString& path, void (PermissionSetter::*open)(const QString&)) {
    // With 3 lines before and 2 added by failures, the verdict goes in at index 3, above its
    // reasons, and reads FAILED. An unchanged count means OK.
    const qsizetype line = log_.lines.size();
    attempt([&] {
      (this->*open)(path);
      checkWayTo(path);
    });
    log_.lines.insert(line, QString("%1 %2 -- %3").arg(what, path, log_.lines.size() == line ? "OK" : "FAILED"));
  }

  static bool isOfPrograms(const QString& path) { return liesIn(path, QCoreApplication::applicationDirPath()); }

  static void refuseLink(const Entry& entry) {
    if (entry.isLink()) throw FileError(entry.path + " is a link, and links aren't followed");
  }

  void openFolder(const Entry& folder) const {
    refuseLink(folder);
    // Asked before openTo, so a refused folder keeps its group and mode.
    const QString refusal = isOfPrograms(folder.path) ? "holds the programs" : folderRefusal(folder.path);
    if (!refusal.isEmpty()) throw FileError(folder.path + ' ' + refusal + ". Give the site a folder of its own");
    folder.openTo(group_.id);
  }

  // With its folder, since settings and database are written anew beside themselves.
  void openFile(const QString& path) {
    // The file is opened from the folder's handle, so both are sure to belong together. Each
    // refusal comes before the first change.
    const Entry folder(folderOf(path)), file(folder, QFileInfo(path).fileName());
    refuseLink(file);
    openFolder(folder);
    file.openTo(group_.id);
  }

  // SQLite keeps the other two beside the database in WAL mode, and they may be absent.
  void openDatabase(const QString& path) {
    for (const QString& file : QStringList{path, path + "-wal", path + "-shm"})
      if (QFile::exists(file)) openFile(file);
  }

  void openDataFolder(const QString& path) {
    const Entry folder(path);
    openFolder(folder);
    // Set before the contents are done: a failure further down doesn't keep the group from the
    // log.
    isDataFolderOpen_ = true;
    // Made later, they would be for the first account that needs them alone.
    for (const auto room : {DataFolder::Images, DataFolder::InputHelp, DataFolder::CardFormat, DataFolder::Cards})
      dataFolder(room);
    openContents(folder);
  }

  // Each entry has its own attempt, so a failure costs that entry and what lies below it, but not
  // its neighbours. Links and other special files are left alone, as is the folder of the
  // programs.
  void openContents(const Entry& folder) {
    for (const QString& name : folder.names()) {
      meanwhile_();
      attempt([&] {
        const Entry entry(folder, name);
        if (entry.isFile()) entry.openTo(group_.id);
        if (!entry.isFolder() || isOfPrograms(entry.path)) return;
        entry.openTo(group_.id);
        openContents(entry);
      });
    }
  }

  // For /srv/site/data this looks at /srv/site and /srv, and stops before the root. Links are
  // resolved beforehand, because Entry would stop at them.
  void checkWayTo(const QString& path) const {
    for (QDir above(QFileInfo(path).canonicalPath()); !above.isRoot(); above.setPath(folderOf(above.path())))
      if (!Entry(above.path()).letsIn(group_.id))
        throw FileError("The group " + group_.name + " can't enter the folder " + above.path());
  }

  void save() const {
    QFile file(dataFolder() + '/' + kLogFile);
    file.remove();  // it may be a link
    const QByteArray text = (log_.lines.join('\n') + '\n').toUtf8();
    // NewOnly fails if something has taken the name since the removal. Unbuffered lets write
    // itself report a full disk.
    if (!file.open(QFile::NewOnly | QFile::Unbuffered) || file.write(text) != text.size()) fail(file.fileName());
    if (isDataFolderOpen_) file.setPermissions(file.permissions() | QFile::ReadGroup | QFile::WriteGroup);
  }

  // Only a reference, so the caller's function must live until run returns.
  const std::function<void()>& meanwhile_;
  SiteGroup group_;
  PermissionLog log_;
  bool isDataFolderOpen_ = false;
};

}  // namespace

PermissionLog setPermissions(const std::function<void()>& meanwhile) {
  return PermissionSetter(meanwhile).run();
}
