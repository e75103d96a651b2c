/*
 * Defines the eight transfers between database and panels as a table of menu item, direction,
 * question and record types. For a chosen one, warnings() looks through the site's data for what
 * the transfer would delete or whom it would lock out, and gives the text to put before the
 * question. queue() then turns the same list of types into the parts of a single request. The
 * order of a list is thus the order of the work, and the lists for download are derived from those
 * for upload.
 */
#include "zeltlite/shell/PanelTransfers.h"

#include <algorithm>

#include "base/Texts.h"
#include "core/records/CommsModes.h"
#include "core/records/Panels.h"
#include "core/records/UnseenRecords.h"
#include "core/site/TDataModule1.h"
#include "core/work/transfers/EmptyIpKeys.h"
#include "core/work/transfers/Transfers.h"
#include "core/work/transfers/UnknownRecords.h"
#include "panel/engine/SystemSettings.h"

namespace {

using Types = std::vector<RecordType>;
using enum RecordType;

const Types kInstallerUpload{EventFlagName,
                             TextWord,
                             Input,
                             Area,
                             ArmingStation,
                             Dgp,
                             AlarmGroup,
                             Timers,
                             TimeZone,
                             RelayMap,
                             AutoAccessSecure,
                             AreaLink,
                             InputShunt,
                             SoftTimeZone,
                             MacroLogic,
                             FloorGroup,
                             Vault,
                             Holiday,
                             EventFlags,
                             BatteryTest,
                             ClockCorrection,
                             SecurityPasswordAttempts,
                             AlarmPrinter,
                             SystemOptions,
                             Comms,
                             UserCategory,
                             AutoReset,
                             NextService,
                             CustomRas,
                             DoorController,
                             ControllerMacro,
                             DoorGroup,  // of doors that are known by then
                             PanelLinkEventMap,
                             PanelLinkRelayMap,
                             RasLeds,
                             PanelLink,
                             IpConfiguration,
                             AreaGroup,
                             CommDevice,
                             CommPath,
                             AutomationZone};

// The system options come before the inputs, and the V8 communications last.
const Types kInstallerDownload = [] {
  // Starts from the upload list, so a type added there is downloaded too. Both types are taken out
  // first, so that none comes twice: SystemOptions goes back in right before Input, while Comms is
  // left to kTransfers, which can then put User ahead of it.
  Types types = kInstallerUpload;
  std::erase(types, SystemOptions);
  std::erase(types, Comms);
  types.insert(std::ranges::find(types, Input), SystemOptions);
  return types;
}();

// Serves both directions. The users come last, after the time zones, holidays and groups.
const Types kUsers{TimeZone, Holiday, DoorGroup, FloorGroup, User};

const Types& kDescriptions = typesWithDescriptions();

// Works on its own copy of the first list, so the shared constants stay as they are.
Types operator+(Types types, const Types& more) {
  types.insert(types.end(), more.begin(), more.end());
  return types;
}

// Copies the lists above while the program's static objects are being built, so it has to stand
// below them.
const std::vector<PanelTransfer> kTransfers{
    {"Installer2", TransferDirection::Upload,
     "Are you sure you want to \nupload all Installer data from the Drovanteer(s)\ninto the Morva DB.",
     kInstallerUpload},
    {"Users3", TransferDirection::Upload,
     "Are you sure you want to \nUpload all User Data from the Drovanteer(s)\ninto the Morva DB.", kUsers},
    {"InstallerUses1", TransferDirection::Upload,
     "Are you sure you want to \nupload all data from the Drovanteer(s)\ninto the Morva DB.",
     kInstallerUpload + Types{User}},
    {"UploadDescriptions", TransferDirection::UploadDescriptions,
     "Are you sure you want to upload all descriptions\nfrom the Drovanteer(s) into Morva?", kDescriptions},
    {"Installer3", TransferDirection::Download,
     "Are you sure you want to \nDownload all Installer data from the Morva DB\ninto the Drovanteer(s)",
     kInstallerDownload + Types{Comms}},
    {"Users4", TransferDirection::Download,
     "Are you sure you want to \nDownload all User data from the Morva DB\ninto the Drovanteer(s)", kUsers},
    {"InstallerUsers1", TransferDirection::Download,
     "Are you sure you want to \nDownload all data from the Morva DB\ninto the Drovanteer(s)",
     kInstallerDownload + Types{User, Comms}},
    {"DownloadDescriptions", TransferDirection::DownloadDescriptions,
     "Are you sure you want to download all descriptions\nfrom Morva into the Drovanteer(s)?", kDescriptions},
};

QString unseenWarning(TDataModule1& site, const Types& types) {
  // A set, because both searches may find the same panel, which is to be named once.
  std::set<int> panels = panelsToUploadFirst(site, types);
  for (const RecordType type : types)
    if (isFilledIn(type)) panels.merge(panelsWithDefaults(site, recordType(type).table));
  if (panels.empty()) return {};
  return QString("Not yet uploaded from Drovanteer %1: what only they have is deleted.").arg(listed(panels));
}

// The panels of a serial line are polled one after the other.
int mostOnALine(TDataModule1& site) {
  // Counts the directly connected panels by port: three of them on ports 1, 1 and 2 give 2. The
  // result is at least 1, even without such a panel, so lockoutWarning() can multiply and divide
  // by it.
  std::map<int, int> lines;
  int most = 1;
  for (const Row& panel : panels(site.database, site.system(), 0, PanelUse::InUse))
    if (DialStyle(panel.integer("MODE")) == DialStyle::Direct) most = std::max(most, ++lines[panel.integer("PORT")]);
  return most;
}

// The panels are rid of all users before they get them one by one: one for each poll of theirs. On a line a single
// panel gets one with every fourth poll of any.
QString lockoutWarning(TDataModule1& site, const Types& types) {
  // With 600 users, four panels on a line and a poll rate of 400 ms or less, each user takes 4 *
  // 200 = 800 ms when all panels are loaded: 480 s, or 8 minutes. For a single panel it is 4 * 100
  // = 400 ms, so 4 minutes.
  constexpr int kWorthTelling = 5;
  constexpr std::chrono::milliseconds kPoll{100}, kCommand{100};  // on a line, with their answers
  if (std::ranges::count(types, User) == 0) return {};
  const QString count = R"(SELECT COUNT(*) AS "N" FROM "USERS" WHERE "SYSTEMNO" = ?)";
  const int users = site.database.select("USERS", count, {site.system()}).front().integer("N");
  const auto pollRate = loadSystemSettings(site.database, site.system(), {}).pollRate;
  const auto minutes = [users](auto each) { return std::chrono::floor<std::chrono::minutes>(users * each).count(); };
  const int sharing = mostOnALine(site);
  const auto forAll = minutes(std::max(pollRate, sharing * (kPoll + kCommand)));
  // The divisor is a quarter of the panels, rounded up: 1 for up to four of them, 2 for five to
  // eight.
  const auto forOne = minutes(std::max(pollRate, sharing * kPoll) / ((sharing + 3) / 4));
  // Both times are rounded down to whole minutes, so anything short of five full minutes goes
  // unmentioned.
  if (forAll < kWorthTelling) return {};
  const QString text = QString("The last of the %1 users are not let in for %2 minutes or more").arg(users).arg(forAll);
  if (forOne == forAll) return text + '.';
  // One panel may need less than a minute where all need many. With 32 on a line and 100 users it
  // is 40 s against 640 s; that rounds down to 0 and is given as 1.
  return text + QString(", or for %1 if only one Drovanteer gets them.").arg(std::max<qint64>(1, forOne));
}

// The new panel is empty until then, and only a backup would bring back what was converted.
QString conversionWarning(TDataModule1& site) {
  std::set<int> converted;
  for (const Row& panel : panels(site.database, site.system(), 0, PanelUse::InUse))
    if (!panel.boolean("SYNCHRONISED", true)) converted.insert(panel.integer("DROVANTEERNO"));
  if (converted.empty()) return {};
  return QString("Drovanteer %1 was converted: its programming may be only here, and is deleted then.")
      .arg(listed(converted));
}

}  // namespace

// Only full uploads and downloads are checked; transfers of descriptions get no warning. The key
// check runs just for lists that contain IpConfiguration, so a download of users alone skips it.
QString PanelTransfer::warnings(TDataModule1& site) const {
  QStringList sentences;
  if (direction == TransferDirection::Upload) sentences += conversionWarning(site);
  if (direction == TransferDirection::Download)
    sentences << unseenWarning(site, types) << lockoutWarning(site, types)
              << (std::ranges::count(types, IpConfiguration) > 0 ? emptyIpKeyWarning(site).trimmed() : "");
  // A check without a finding gives an empty text, which equals QString() and would otherwise
  // leave stray spaces in the joined sentences.
  sentences.removeAll(QString());
  return sentences.isEmpty() ? QString() : sentences.join(' ') + "\n\n";
}

// All types go into one request, in the order of the list. The last field of a part is false for
// Comms and CommDevice alone.
void PanelTransfer::queue(TDataModule1& site, int panel) const {
  Transfer transfer{.panel = panel};
  // Communications and their devices are overwritten: a panel without them can't be reached.
  for (RecordType type : types) transfer.parts.push_back({direction, type, type != Comms && type != CommDevice});
  queueTransfer(site, transfer);
}

// The table lives as long as the program, so callers may keep references to its entries.
const std::vector<PanelTransfer>& panelTransfers() {
  return kTransfers;
}
