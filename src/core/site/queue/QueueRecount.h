#pragma once

#include <QTimer>
#include <functional>

// Has a long command queue counted anew, a few panels at a time and with a rest after each stretch. A server takes
// seconds to count a million commands, and meanwhile no alarm would be stored.
class QueueRecount : public QObject {
 public:
  using Known = std::function<int(int panel)>;             // commands, by the last count
  using Count = std::function<bool(int first, int last)>;  // of these panels; false: the rest needs no counting

  QueueRecount(QObject* parent, Known known, Count count);

  void ask();  // for a round over all panels, from wherever the last one has got to

 private:
  void countStretch();

  const Known known_;
  const Count count_;
  QTimer rest_;
  int next_ = 0;  // panel
  int left_ = 0;  // panels
};
