#include "panel/engine/firmware/FirmwareLoan.h"

void FirmwareLoan::begin(const TDrova& panel, Borrower answered) {
  panel_ = &panel;
  answered_ = std::move(answered);
}

bool FirmwareLoan::covers(const Exchange& exchange) const {
  const bool isOfItsKind = exchange.kind == Exchange::Kind::Firmware || exchange.kind == Exchange::Kind::Login;
  return isOfItsKind && exchange.panel == panel_;
}

void FirmwareLoan::ask(Exchange request) {
  request_ = std::move(request);
  sent_.reset();
}

void FirmwareLoan::answered(const PanelFrame& frame, bool isLate) const {
  const Borrower tell = answered_;  // the answer may end the loan
  tell(frame, isLate);
}
