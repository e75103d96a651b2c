#include <QScopedValueRollback>

#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

constexpr const char* kAttempts = "ATTEMPTS";

// Two numbers have a meaning of their own, and a box each.
struct Meaning {
  const char* box;
  int attempts;
};
constexpr Meaning kLockout{"_LOCKOUT", 0}, kDisableLockout{"_DISABLELOCKOUT", 255};

const EditorSpec kPasswordAttempts{
    .caption = "Security Password Attempts",
    .help = 76,
    .recordType = RecordType::SecurityPasswordAttempts,
    .list = &TDrovaSrchlst,
    .report = "DoSecurityPwd_Report",
    .models = Models::V8,
    .pages = {{"Security Password Attempts",
               {{"",
                 {number(kAttempts, "Attempts", range("Attempts", 0, 255)), check(kLockout.box, "Lockout"),
                  check(kDisableLockout.box, "Disable Lockout")}}}}},
    // Nothing would be sent as 0, and lock the computer out.
    .checks = {notEmpty(kAttempts, "Attempts must be entered")},
};

// How many wrong security passwords a V8 panel takes.
class TE_SecPasFrm : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  void loaded() override { tickBoxOf(pages().number(kAttempts, -1)); }
  void fieldChanged(const QString& column) override;

 private:
  void tickBoxOf(int attempts);

  bool following_ = false;
};

}  // namespace

extern const WindowSpec kPasswordAttemptsEditor = editor<TE_SecPasFrm>("TE_SecPasFrm", kPasswordAttempts);

void TE_SecPasFrm::fieldChanged(const QString& column) {
  if (following_) return;
  for (const Meaning& meaning : {kLockout, kDisableLockout})
    if (column == meaning.box) {
      if (pages().number(column) == 0) return;
      pages().setValue(kAttempts, meaning.attempts);
    }
  tickBoxOf(pages().number(kAttempts, -1));
}

void TE_SecPasFrm::tickBoxOf(int attempts) {
  const QScopedValueRollback following(following_, true);
  for (const Meaning& meaning : {kLockout, kDisableLockout})
    pages().setValue(meaning.box, attempts == meaning.attempts);
}
