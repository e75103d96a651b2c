#pragma once

#include <deque>

#include "windows/control/PanelDialog.h"

class QCheckBox;
class QSpinBox;

// What a panel tells of one of its rings of events.
struct BufferHeader {
  int flag = 0;
  int remove = 0, add = 0;  // the pointers
  int length = 0;

  static std::optional<BufferHeader> read(ByteReader& in, bool isV8);

  struct Range {
    int first = 0, last = 0;
    bool operator==(const Range&) const = default;
  };
  Range span(int count) const;  // wraps around when it ends before it begins
  std::vector<Range> requests(int count) const;
};

// The full log upload: fetches the events that panels keep in their own memory. They are shown and can be saved; none
// of them is an alarm or goes into the event log.
class TCommand_AlarmBuffer : public PanelDialog {
  Q_OBJECT

 public:
  explicit TCommand_AlarmBuffer(Workspace& workspace);

  struct Buffer;

 private:
  QWidget* makeChoices();
  void recall();
  void ParseBufferHeader(const Buffer& buffer, const QByteArray& reply);
  void ParseBufferRecord(const QByteArray& reply);
  void trace(const Buffer& buffer, int panel, const BufferHeader& header);
  void save(bool packs);
  Rows numberedEvents() const;

  QCheckBox *alarms_, *accesses_;
  QSpinBox* recordCount_;
  std::deque<Row> events_;  // of the result lines
};
