#pragma once

#include <QObject>
#include <optional>
#include <vector>

#include "core/records/RecordTypes.h"
#include "database/Row.h"
#include "database/longwork/Steps.h"

struct TDataModule1;

// The alarms of the current system that no operator has dealt with yet. The alarm list, the acknowledgement window, the
// site maps and the main window all know this service and not each other.
class PendingAlarms : public QObject {
  Q_OBJECT

 public:
  explicit PendingAlarms(TDataModule1& site);

  bool isEmpty() const { return newest() == 0; }
  int newest() const;  // event number; 0: there is none
  int count() const;
  std::optional<Row> find(int number) const;

  bool hasMap(int number) const;  // whether the alarm's device has an icon on a site map

  // The alarm that the operator looks at, in whichever window; 0: none. It need not be pending any more.
  int current() const { return current_; }
  void setCurrent(int number);

  bool hasNew() const { return isNew(newest()); }  // since the last refresh()
  int newestTold() const { return seenNewest_; }   // by refresh()

  // Looks for alarms that came, or that another station has dealt with, and tells everybody.
  void refresh();

  // The operator's words, kept with the alarm's event.
  QString response(int number) const;
  // In the place of those that the operator knew. What another workplace has written since stays before them. Returns
  // what is stored.
  QString storeResponse(int system, int number, const QString& known, const QString& text);

  // Deals with these alarms: each leaves the list, a response event stands in the log, and an input gets its reset
  // acknowledged at the panel if resetInputs says so. Alarms that are no longer pending are passed over. Up to a
  // hundred are done on return, or none. More go on in steps, so that a new alarm needn't wait for them.
  void acknowledge(
      const std::vector<int>& numbers, bool resetInputs, const std::function<void()>& then = [] {});
  std::vector<int> numbers() const;  // the newest first, without those that refresh() hasn't told of yet

 signals:
  void changed();
  void added();                     // along with changed(), when there are new ones
  void currentChanged(int number);  // another alarm is the current one

 private:
  bool isNew(int newest) const;
  void tellChange();
  void inSteps(const Steps::Piece& acknowledgeMore, const std::function<void()>& then);

  TDataModule1& site_;
  int current_ = 0;
  int seenSystem_ = 0;
  int seenNewest_ = 0;
};
