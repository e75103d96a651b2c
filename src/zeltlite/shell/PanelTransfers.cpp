#include "zeltlite/shell/PanelTransfers.h"

#include <algorithm>

#include "base/Texts.h"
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
  Types types = kInstallerUpload;
  std::erase(types, SystemOptions);
  std::erase(types, Comms);
  types.insert(std::ranges::find(types, Input), SystemOptions);
  return types;
}();

const Types kUsers{TimeZone, Holiday, DoorGroup, FloorGroup, User};

const Types& kDescriptions = typesWithDescriptions();

Types operator+(Types types, const Types& more) {
  types.insert(types.end(), more.begin(), more.end());
  return types;
}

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

QString unseenWarning(TDataModule1& site, Types types) {
  const bool sendsUsers = std::erase(types, User) > 0;
  const std::set<int> panels = panelsToUploadFirst(site, types);
  const std::set<int> panelsOfUsers = sendsUsers ? panelsToUploadFirst(site, {{User}}) : std::set<int>();
  const bool isAll = panels == panelsOfUsers;
  QString warning;
  if (!panels.empty())
    warning = QString(
                  "Not all of Drovanteer %1 has been uploaded yet. The download deletes the programming that is there "
                  "and not here: %2 may be missing after it.\n\n")
                  .arg(listed(panels), isAll ? "areas, inputs, groups or users" : "areas, inputs or groups");
  if (!panelsOfUsers.empty() && !isAll)
    warning += QString(
                   "The users of Drovanteer %1 have not been uploaded yet. The download deletes those that are only "
                   "there.\n\n")
                   .arg(listed(panelsOfUsers));
  return warning;
}

// Whoever opens the editors of these settings fills them in for all panels.
QString defaultSettingsWarning(TDataModule1& site, const Types& types) {
  std::set<int> panels;
  for (const RecordType type : types)
    if (isFilledIn(type)) panels.merge(panelsWithDefaults(site, recordType(type).table));
  if (panels.empty()) return {};
  return QString(
             "System options or communication settings of Drovanteer %1 have not been uploaded yet. The download "
             "replaces them with the usual ones, or those of another panel that this is a copy of, which may cut the "
             "panel off. To keep its own, first upload them with Ctrl+U in the editors under Drovanteer, System "
             "Options and Communications.\n\n")
      .arg(listed(panels));
}

// The new panel is empty until then, and only a backup would bring back what was converted.
QString conversionWarning(TDataModule1& site) {
  std::set<int> converted;
  for (const Row& panel : panels(site.database, site.system(), 0, PanelUse::InUse))
    if (!panel.boolean("SYNCHRONISED", true)) converted.insert(panel.integer("DROVANTEERNO"));
  if (converted.empty()) return {};
  return QString(
             "Drovanteer %1 was converted, and has not been synchronised since. If its programming is still only here, "
             "the upload deletes it.\n\n")
      .arg(listed(converted));
}

// The panels are rid of all users before they get them one by one, at most one for each poll.
QString lockoutWarning(TDataModule1& site, const Types& types) {
  constexpr int kWorthTelling = 5;
  if (std::ranges::count(types, User) == 0) return {};
  const QString count = R"(SELECT COUNT(*) AS "N" FROM "USERS" WHERE "SYSTEMNO" = ?)";
  const int users = site.database.select("USERS", count, {site.system()}).front().integer("N");
  const auto pollRate = loadSystemSettings(site.database, site.system(), {}).pollRate;
  const auto minutes = std::chrono::duration_cast<std::chrono::minutes>(users * pollRate).count();
  if (minutes < kWorthTelling) return {};
  return QString(
             "The Drovanteers first forget all %1 users, and then get them one by one: the last ones are not let in "
             "for %2 minutes or more.\n\n")
      .arg(users)
      .arg(minutes);
}

}  // namespace

QString PanelTransfer::warnings(TDataModule1& site) const {
  if (direction == TransferDirection::Upload)
    return conversionWarning(site) +
           "What a Drovanteer doesn't have is deleted here. One that was exchanged needs a download instead.\n\n";
  if (direction != TransferDirection::Download) return {};
  const bool sendsKeys = std::ranges::count(types, IpConfiguration) > 0;
  return unseenWarning(site, types) + defaultSettingsWarning(site, types) + lockoutWarning(site, types) +
         (sendsKeys ? emptyIpKeyWarning(site) : QString());
}

void PanelTransfer::queue(TDataModule1& site, int panel) const {
  Transfer transfer{.panel = panel};
  // Communications and their devices are overwritten: a panel without them can't be reached.
  for (RecordType type : types) transfer.parts.push_back({direction, type, type != Comms && type != CommDevice});
  queueTransfer(site, transfer);
}

const std::vector<PanelTransfer>& panelTransfers() {
  return kTransfers;
}
