#include "zeltlite/control/PanelWindows.h"

#include <bit>
#include <cmath>

#include "base/ByteReader.h"
#include "base/PanelTime.h"
#include "base/Texts.h"
#include "windows/control/ControlParts.h"
#include "windows/control/PanelDialog.h"
#include "windows/dialogs/Questions.h"
#include "zeltlite/control/DateTimeSource.h"
#include "zeltlite/control/TE_FirmwareUpgradeFrm.h"
#include "zeltlite/control/TSecCode.h"

namespace {

// The time stamp travels as the first and the last device. Without one the computer's time is taken as it is sent.
void setClocks(PanelDialog& dialog, const std::optional<QDateTime>& chosen) {
  if (dialog.NeedsSelection()) return;
  const std::set<int> panels = dialog.selectedPanels();
  // When they are back it would be hours old, and doors would open by it.
  if (const std::set<int> away = outOfReach(dialog.workspace(), panels); chosen && !away.empty())
    return showInformation(&dialog, "A time of your own can't wait for Drovanteer " + listed(away) +
                                        ", which can't be reached now. Take the computer's time, or leave it out.");
  if (!mayBeQueued(dialog.workspace(), &dialog, panels)) return;
  const quint32 stamp = chosen ? EncodePanelTime1990(*chosen) : 0;
  if (TDataModule1& site = dialog.workspace().site(); chosen && site.session.DebugMode)
    site.shell.DebugLog(1, 3,
                        QString("Tx: b1 = %1 b2 = %2 b3 = %3 b4 = %4")
                            .arg(stamp & 0xFF)
                            .arg(stamp >> 8 & 0xFF)
                            .arg(stamp >> 16 & 0xFF)
                            .arg(stamp >> 24));
  dialog.QueueSelection({.request = RequestType::Download,
                         .record = RecordType::Time,
                         .first = int(stamp & 0xFFFF),
                         .last = int(stamp >> 16),
                         .description = "Drovanteer Set"});
}

void addClockControls(PanelDialog& dialog) {
  auto* source = new DateTimeSource;
  dialog.addControls(source);
  dialog.addButton("&Set", [&dialog, source] { setClocks(dialog, source->chosen()); });
}

// Days since 30 December 1899, as the panel's clock shows them: no time zone has a say.
std::optional<QString> readClock(ByteReader& reply) {
  constexpr int kSecondsOfADay = 86'400;
  const auto low = reply.number(4);
  const auto high = reply.number(4);
  if (!high) return std::nullopt;
  const qint64 seconds = std::llround(std::bit_cast<double>(quint64(*high) << 32 | *low) * kSecondsOfADay);
  return QDate(1899, 12, 30).addDays(seconds / kSecondsOfADay).toString("dd/MM/yyyy ") +
         QTime(0, 0).addSecs(int(seconds % kSecondsOfADay)).toString("HH:mm:ss");
}

// A length, one byte that isn't part of the version, and its text.
std::optional<QString> readVersion(ByteReader& reply) {
  const auto length = reply.byte();
  const auto data = length ? reply.bytes(*length) : std::nullopt;
  if (!data) return std::nullopt;
  return QString::fromLatin1(*data).mid(1).remove(QChar::Null);
}

const PanelDialogSpec TCommand_DateTime{
    .caption = "Date & Time",
    .helpTopic = 252,
    .columns = {{"Drova", 100}, {"Description", 280}, {"Date/Time"}},
    .more = addClockControls,
    .question = PanelQuestion{.command = {.request = RequestType::Upload,
                                          .record = RecordType::Time,
                                          .description = "Drovanteer Recall "},
                              .unknownPanel = "Not In Database",
                              .answer = readClock},
};

const PanelDialogSpec TCommand_DrovaVer{
    .caption = "Drovanteer Version",
    .helpTopic = 259,
    .columns = {{"Drova", 100}, {"Description", 280}, {"Version Number"}},
    .question = PanelQuestion{.command = {.request = RequestType::DrovanteerVersion,
                                          .record = RecordType::DrovanteerVersion,
                                          .description = "Drovanteer Get "},
                              .emptiesResults = true,
                              .unknownPanel = " ",
                              .answer = readVersion},
};

}  // namespace

std::vector<WindowSpec> panelWindows() {
  std::vector<WindowSpec> windows{
      {.key = "TCommand_DateTime",
       .create = [](Workspace& workspace) { return new PanelDialog(workspace, TCommand_DateTime); }},
      {.key = "TCommand_DrovaVer",
       .create = [](Workspace& workspace) { return new PanelDialog(workspace, TCommand_DrovaVer); }},
      {.key = "TSecCode", .create = [](Workspace& workspace) { return new TSecCode(workspace); }},
      {.key = "TE_FirmwareUpgradeFrm",
       .create = [](Workspace& workspace) { return new TE_FirmwareUpgradeFrm(workspace); },
       .refusal = TE_FirmwareUpgradeFrm::refusal}};
  for (WindowSpec& window : windows) window.single = window.needsLine = true;
  return windows;
}
