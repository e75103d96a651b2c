#pragma once

#include <vector>

#include "core/CommandQueue.h"

struct TDataModule1;

// Turns an operator's wish about one record type into commands: upload areas 1 to 16 of panel 3, download every door.
// It knows which panels and numbers are meant and passes over what a panel's model doesn't have. One call is one batch.
// Editors and menus make one for their record type where they need it: TCommand(site, RecordType::Area).Upload(...).
class TCommand {
 public:
  TCommand(TDataModule1& site, RecordType type) : site_(site), info_(recordType(type)) {}

  // Panel 0 in an "all" operation means every panel in use.
  void Upload(int panel, int master, int first, int last);
  void Download(int panel, int master, int first, int last);
  void Delete(int panel, int master, int first, int last);
  void UploadAll(int panel);
  void DownloadAll(int panel);

  void UploadDescription(int panel, int master, int first, int last);
  void DownloadDescription(int panel, int master, int first, int last);
  void DeleteDescription(int panel, int master, int first, int last);
  void UploadAllDescriptions(int panel);
  void DownloadAllDescriptions(int panel);

  void SetDeleteFirst(bool value) { deleteFirst_ = value; }

 private:
  TDataModule1& site_;
  const RecordTypeInfo& info_;
  bool deleteFirst_ = info_.deleteFirst;
};
