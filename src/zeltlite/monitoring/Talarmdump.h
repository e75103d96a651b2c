#pragma once

#include <QDialog>

struct TDataModule1;

// The event log as it is stored, every field of it, to be looked at and mended in debug mode.
class Talarmdump : public QDialog {
 public:
  Talarmdump(TDataModule1& site, int event, QWidget* parent);
};
