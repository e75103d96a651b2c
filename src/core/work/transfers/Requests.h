#pragma once

#include <QHash>
#include <set>
#include <vector>

#include "core/site/queue/CommandQueue.h"

struct TDataModule1;

// Panels from this firmware on know users of communication paths.
bool hasCommPathUser(const QString& version, int build);

enum class TransferDirection { Upload, Download, UploadDescriptions, DownloadDescriptions };

// Commands, and the records that their uploads have to confirm.
struct CommandBatch {
  struct Mark {
    int panel;
    int from;
    int master = 0;
  };

  RecordType type;
  std::vector<Command> commands;
  std::vector<Mark> marks;

  bool queue(TDataModule1& site) const;  // inside a transaction; false when they don't fit, which has been told

 private:
  bool keepsMarks(TDataModule1& site) const;  // of an upload that isn't complete
};

// Turns an operator's wish about one record type into commands: upload areas 1 to 16 of panel 3, download every door.
// It knows which panels and numbers are meant and passes over what a panel's model doesn't have. One call is one batch.
// Editors and menus make one for their record type where they need it: TCommand(site, RecordType::Area).Upload(...).
class TCommand {
 public:
  TCommand(TDataModule1& site, RecordType type) : site_(site), info_(recordType(type)) {}

  // Panel 0 in an "all" operation means every panel in use. They are one transaction, which takes seconds on a large
  // site: windows and the engine hand a Transfer to queueTransfer() instead.
  void Upload(int panel, int master, int first, int last);
  void Download(int panel, int master, int first, int last);
  void Delete(int panel, int master, int first, int last);
  void UploadAll(int panel);
  void DownloadAll(int panel);

  void UploadDescription(int panel, int master, int first, int last);
  void DownloadDescription(int panel, int master, int first, int last);
  void DeleteDescription(int panel, int master, int first, int last);

  CommandBatch all(TransferDirection direction, int panel);  // without queuing it; not for a download of users

  void SetDeleteFirst(bool value) { deleteFirst_ = value; }

 private:
  friend void queueTransfer(const TCommand& request, TransferDirection direction, int panel);

  struct Expander {
    int panel;
    int number;
    int type;  // 1 door controller, 2 lift controller
  };

  // Each adds to the batch; queue() ends it.
  void add(RequestType request, int panel, int master, int first, int last, const QString& extra = {},
           const QString& data = {});
  void uploadAll(int panel);
  void downloadAll(int panel);
  void transferAllDescriptions(int panel, bool isUpload);
  void upload(int panel, int master, int first, int last);
  void download(int panel, int master, int first, int last);
  void downloadDescription(int panel, int master, int first, int last);
  void transferCommPaths(RequestType request, int panel, int first, int last);
  void uploadByExpanders(int panel);
  void transferAllMacros(int panel, bool isUpload);
  void deleteBeforeDownload(int panel);
  bool lacksSettings(int panel) const;
  CommandBatch take();
  void queue() { queue(take()); }
  void queue(const CommandBatch& batch);

  bool accepts(int panel);
  std::vector<int> panelsInUse(int panel) const;
  std::vector<int> existing(int panel, int first, int last) const;
  std::set<int> doorControllers(int panel, int first, int last) const;
  std::vector<Expander> controllers(int panel) const;

  TDataModule1& site_;
  const RecordTypeInfo& info_;
  bool deleteFirst_ = info_.deleteFirst;
  std::vector<Command> commands_;
  std::vector<CommandBatch::Mark> marks_;
  QHash<int, bool> accepts_;
};
