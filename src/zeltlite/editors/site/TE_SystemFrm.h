/*
 * Edits the record of a system and shows the state of a modem at the same time. The editor base
 * drives it through the protected overrides, from loading and field changes to validation, writing
 * and deletion. Status text, the permission to dial and the hanging-up state come in from outside
 * through the three public overrides.
 */
#pragma once

#include "windows/Listeners.h"
#include "windows/editor/TZeltForm.h"

class ModemConsole;

// Systems, that is sites. Saving one makes it the current system, and when it is active its panels are polled.
class TE_SystemFrm : public TZeltForm, public ModemDisplay {
 public:
  explicit TE_SystemFrm(Workspace& workspace);

  void ShowModemStatus(const QString& text) override;
  void SetModemState(bool enableDial, const QString& text) override;
  void SetHangingUp(bool hangingUp) override;

 protected:
  // A key of one value: the form opens at the site's current system.
  QVariantList openingKey() const override { return {site().system()}; }
  void loaded() override;
  void fieldChanged(const QString& column) override;
  bool isFieldEnabled(const QString& column) const override;
  void buttonPressed(const QString& column) override;
  void mayChange() override;
  void ValidateRecord(const Row& record) override;
  void complete(Row& changes) override;
  void WriteRecord(const Row& changes) override;
  void saved(const Row& changes) override;
  void HandleRefreshCode(int code) override;
  void Delete1Click() override;
  QString BuildCaption() const override;

 private:
  int panelCount() const;
  void checkPorts();
  void checkUsbPanel();
  void checkPollTimeout();
  void clone();

  ModemConsole* modem_;
};
