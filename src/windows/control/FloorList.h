#pragma once

#include <QTreeWidget>
#include <optional>

#include "windows/control/ControlKind.h"

struct TDataModule1;

// All floors that a lift can have, programmed or not. Double click and Enter choose one.
class FloorList : public QTreeWidget {
  Q_OBJECT

 public:
  explicit FloorList(TDataModule1& site);

  void showLift(const std::optional<ControlTarget>& lift);
  std::vector<ControlTarget> floors() const;
  std::optional<ControlTarget> current() const;
  void chooseCurrent();

  QString describe(const ControlTarget& floor) const;  // as it stands in the selection

  QSize sizeHint() const override;

 signals:
  void chosen(const ControlTarget& floor);

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  QString nameOf(const ControlTarget& floor) const;

  TDataModule1& site_;
  std::optional<ControlTarget> lift_;
};
