/*
 * Shows one line of text per panel and renews it on a timer. Refresh takes the states from the
 * running communications, appends the panels that the DROVA table has but that are out of use, and
 * lets panelStateLine word each of them. Both sources are brought to PanelState first, so the
 * wording needs no knowledge of where a panel came from. Table reads go through the site's
 * remembered queries, since they recur with every tick.
 */
#include "zeltlite/monitoring/TDrovaState.h"

#include <QFontDatabase>
#include <set>

#include "core/records/CommsModes.h"
#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"
#include "windows/widgets/PlainTip.h"

namespace {

// Below zero on purpose: panelStateLine ends the line early for modes up to 0, and this one has to
// be among them.
constexpr int kWithoutPort = -1;  // in place of a mode

// Ends in a blank, so that further text can follow directly.
QString stamp(const QDateTime& time) {
  return time.toString("dd/MM/yyyy HH:mm:ss ");
}

QString modeText(const PanelState& panel) {
  // Starts with a blank of its own and is empty without a dial time, which the cases below use as
  // their test.
  const QString dialTime = panel.dialTime.isNull() ? QString() : " " + stamp(panel.dialTime);
  switch (panel.mode) {
    case kWithoutPort:
      return "Port Not Set Up";
    case 0:
      return "Not In Use";
    case 1:
      return "Direct Connect";
    case 2:
      return dialTime.isEmpty() ? QString("Multi-Ring") : "Multi-Ring DialTime" + dialTime;
    case 3:
      return (panel.active ? QString("Call-Back: Auto Answer") : QString("Call-Back: Waiting For a Call")) +
             (dialTime.isEmpty() ? QString() : " DialTime" + dialTime);
    case 4:
      return "IP";
    case 5:
      return "USB";
    default:
      return {};
  }
}

// The same memoryKind reads differently in the two families: 2 is LKVZ here and "KVZ (Large)" in
// optionsOfOthers. The communications text is added in either case, so the result is never empty.
QString optionsOfDrovanteer10(const PanelState& panel) {
  QString text;
  if (panel.memoryKind == 2) text += ", LKVZ";
  if (panel.memoryKind == 3) text += ", TKVZ";
  if (panel.memoryKind == 4) text += ", MKVZ";
  if (panel.automationZones) text += ", Automation Zones";
  if (panel.entityNames) text += ", Entity Names";
  return text + (panel.fullCommunications ? ", Full Comms" : ", 60min Comms");
}

QString optionsOfOthers(const PanelState& panel) {
  QString text;
  switch (panel.memoryKind) {
    case 1:
      text = ", KVZ (Small)";
      break;
    case 2:
      text = ", KVZ (Large)";
      break;
    case 3:
      text = ", KVZ (Soft-50)";
      break;
    case 4:
      text = ", KVZ (Soft-2000)";
      break;
    case 5:
      // Kind 5 is worth a remark just while the panel is online and answers; otherwise the line
      // already says why nothing is known.
      if (panel.responding && panel.onLine) text = ", Cannot display node type - firmware too old or still detecting";
      break;
    default:
      break;
  }
  // Sizes other than 0 and 1 add nothing.
  if (panel.memorySize == 0) text += ", Small Memory";
  if (panel.memorySize == 1) text += ", Large Memory";
  return text;
}

// A port without a mode, or one for a card programmer, doesn't count, so a panel assigned to it is
// listed as having no port set up.
std::set<int> portsInUse(TDataModule1& site) {
  std::set<int> ports;
  for (const Row& port : site.remembered.select(
           "PORTS", R"(SELECT "DEVICENO", "COMMSMODE" FROM "PORTS" WHERE "SYSTEMNO" = ?)", {site.system()}))
    if (const auto mode = CommsMode(port.integer("COMMSMODE"));
        mode != CommsMode::None && mode != CommsMode::CardProgrammer)
      ports.insert(port.integer("DEVICENO"));
  return ports;
}

// Nobody calls these, and no alarm comes from them. Who took one out of use, or its port, may have forgotten it.
std::vector<PanelState> panelsOutOfUse(TDataModule1& site) {
  const std::set<int> ports = portsInUse(site);
  std::vector<PanelState> panels;
  for (const Row& panel : site.remembered.select("DROVA",
                                                 R"(SELECT "PORT", "DROVANTEERNO", "MODE" FROM "DROVA"
                                                    WHERE "SYSTEMNO" = ? ORDER BY "SYSTEMNO", "DROVANTEERNO")",
                                                 {site.system()})) {
    const int port = panel.integer("PORT");
    const bool hasMode = panel.integer("MODE") > 0;
    // A panel without a mode gets 0 whatever its port is. One with a mode but on a port that isn't
    // in use gets kWithoutPort. A panel with both is left out, as its line comes from the
    // communications.
    if (!hasMode || !ports.contains(port))
      panels.push_back({.port = port, .panel = panel.integer("DROVANTEERNO"), .mode = hasMode ? kWithoutPort : 0});
  }
  return panels;
}

}  // namespace

QString panelStateLine(const PanelState& panel, const QString& model) {
  // "Not Active" goes before the question whether the panel responds.
  const QString state = !panel.active ? "Not Active" : panel.responding ? "Active" : "No Resp";
  QString line = QString("Port %1 Drova %2 %3%4, ")
                     .arg(panel.port)
                     .arg(panel.panel)
                     .arg(panel.onLine ? "Online, " : "Offline, ", state) +
                 modeText(panel);
  // Out of use or without a port: there is no poll, model or memory to tell of.
  if (panel.mode <= 0) return line;
  if (!panel.active || !panel.responding) line += " Last Poll " + stamp(panel.lastPoll);
  if (panel.onLine && !model.isEmpty()) line += ", " + model;
  // The family is recognized by the model text in the line, so a NODETYPES description must
  // contain one of these names for optionsOfDrovanteer10 to apply.
  const bool isNewer = line.contains("Drovanteer10") || line.contains("DrovanteerLE");
  return line + (isNewer ? optionsOfDrovanteer10(panel) : optionsOfOthers(panel));
}

TDrovaState::TDrovaState(Workspace& workspace) : workspace_(workspace) {
  constexpr int kTick = 2000;
  setWindowTitle("Active Drovanteers");
  QFont font = QFontDatabase::systemFont(QFontDatabase::FixedFont);
  font.setPixelSize(11);
  setFont(font);
  setUniformItemSizes(true);
  resize(800, 150);
  connect(&Timer1, &QTimer::timeout, this, &TDrovaState::Refresh);
  Timer1.start(kTick);
  // Fills the list at once; the timer's first tick is two seconds away.
  Refresh();
}

// Lines are changed in place, so that the list keeps its place and its selection.
void TDrovaState::Refresh() {
  std::vector<PanelState> panels = workspace_.communications().SaveState();
  TDataModule1& site = workspace_.site();
  for (const PanelState& panel : panelsOutOfUse(site)) panels.push_back(panel);
  while (count() > int(panels.size())) delete takeItem(count() - 1);
  // Spares repeated lookups for panels of one type. It lives for a single refresh, so a changed
  // description shows at the next tick. An unknown type is kept as an empty text.
  QHash<int, QString> models;
  for (int i = 0; i < int(panels.size()); ++i) {
    const PanelState& panel = panels[size_t(i)];
    if (!models.contains(panel.nodeType)) {
      const Rows types = site.remembered.select(
          "NODETYPES", R"(SELECT "DESCRIPTION" FROM "NODETYPES" WHERE "NODETYPE" = ?)", {panel.nodeType});
      models[panel.nodeType] = types.empty() ? QString() : types.front().text("DESCRIPTION");
    }
    // Surplus lines went above and missing ones are added here one by one, so item(i) exists
    // below.
    if (i == count()) addItem(QString());
    const QString line = panelStateLine(panel, models[panel.nodeType]);
    item(i)->setText(line);
    item(i)->setToolTip(plainTip(line));
  }
}
