#pragma once

#include <QWidget>
#include <optional>

#include "windows/control/ControlKind.h"

class TVEdit;

// The controls of a command page whose values go into the data of its commands.
class ControlInputs : public QWidget {
  Q_OBJECT

 public:
  explicit ControlInputs(const std::vector<ControlInput>& inputs);

  // The command's own data, then each value behind a comma. Nothing when one was refused: the operator has been told,
  // and the window may be gone.
  std::optional<QString> dataOf(const ControlCommand& command);

 private:
  QWidget* slider(const ControlInput& input);
  QWidget* edit(const ControlInput& input);

  std::vector<std::function<QString()>> values_;
  std::vector<TVEdit*> edits_;
};
