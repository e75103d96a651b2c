/*
 * Runs a number of simulated panels, on a UDP address each or together on one serial line, until
 * it is stopped or a load run ends. main() reads the options, raises the limit of open files, lets
 * Simulator create lines, panels and their demonstrations, and then starts either the quiet life
 * of live() or the measured run of load(). From then on the event loop drives everything, and
 * lines typed at a terminal go to obey(), which makes single panels misbehave.
 */
#include <sys/resource.h>
#include <unistd.h>

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QSocketNotifier>
#include <QTextStream>
#include <iostream>

#include "panel/Demonstration.h"
#include "panel/LoadRun.h"
#include "panel/SerialLine.h"

using namespace sim;

namespace {

const QHash<QString, PanelModel> kModels{
    {"drovanteer10", PanelModel::Drovanteer10}, {"before06", PanelModel::Drovanteer10Before06}, {"v8", PanelModel::V8}};

const QCommandLineOption kPanels("panels", "How many panels, numbered from 1.", "number", "3");
const QCommandLineOption kModel("model", "What they are: drovanteer10, before06 or v8.", "model", "drovanteer10");
const QCommandLineOption kAddress("address", "The first panel's; each has one of its own.", "address", "127.0.0.2");
const QCommandLineOption kPort("port", "UDP port of all of them.", "number", "3001");
const QCommandLineOption kSerial("serial", "All of them on one serial line instead.");
const QCommandLineOption kModem("modem", "The same, behind a modem.");
const QCommandLineOption kPause("pause", "Mean time between two happenings at a panel.", "seconds", "30");
// Has no default, because setting it is what chooses load() over live().
const QCommandLineOption kLoad("load", "Report without pause: events a second, of all panels together.", "events");
const QCommandLineOption kVanish("vanish", "With --load: how often a panel vanishes for a while.", "seconds", "0");
const QCommandLineOption kMinutes("minutes", "With --load: for how long.", "minutes", "60");

// What can be typed while it runs: a word, the panel's number, and how often (or the input of an alarm).
const QHash<QString, Trouble> kTroubles{
    {"deaf", {Fault::Deaf}},          {"mute", {Fault::Mute}},
    {"twice", {Fault::Twice}},        {"full", {.fault = Fault::Refusal, .code = PanelFrame::BufferFull}},
    {"broken", {Fault::BadCheckSum}}, {"late", {Fault::OldSequence}},
};
constexpr char kHelp[] =
    "Type: alarm PANEL INPUT | vanish PANEL | return PANEL | deaf, mute, twice, full, broken or late PANEL TIMES";

class Simulator {
 public:
  // Only a reference is kept, so the parser has to outlive the simulator.
  explicit Simulator(const QCommandLineParser& options) : options_(options) {}

  void addPanels() {
    const int count = options_.value(kPanels).toInt();
    // An unknown name gives the Drovanteer10.
    const PanelModel model = kModels.value(options_.value(kModel), PanelModel::Drovanteer10);
    // With both options set, the modem wins.
    if (options_.isSet(kModem))
      serial_ = std::make_unique<ModemLine>();
    else if (options_.isSet(kSerial))
      serial_ = std::make_unique<SerialLine>();
    const quint32 first = QHostAddress(options_.value(kAddress)).toIPv4Address();
    for (int i = 0; i < count; ++i) {
      QString place = serial_ ? serial_->path() : QString();
      if (!serial_) {
        // Addresses count up from the first: the third panel has the first one plus 2.
        place = QHostAddress(first + quint32(i)).toString();
        network_.push_back(std::make_unique<UdpLine>(place, options_.value(kPort).toUShort()));
      }
      PanelLine& line = serial_ ? static_cast<PanelLine&>(*serial_) : *network_.back();
      // Panels are numbered from 1 while the vectors start at 0, hence the minus 1 in obey().
      panels_.push_back(&line.add({.address = i + 1, .model = model}));
      sites_.push_back(std::make_unique<Demonstration>(*panels_.back(), i));
      // Only ten are listed; 12 panels give ten lines and then "and so on, 12 panels".
      if (i < 10) say(QString("Panel %1: %2").arg(i + 1).arg(place));
    }
    if (count > 10) say(QString("and so on, %1 panels").arg(count));
    say("Their security password: " + panels_.front()->settings().code);
    if (!serial_)
      say("They hold UDP port " + options_.value(kPort) + " on this computer, so Morva's settings need this line:\n" +
          R"(    "Communications": { "OwnAddress": "127.0.0.1" })");
  }

  void live() {
    // At least one second, also when the option isn't a number and toInt() gives 0.
    for (const auto& site : sites_) site->live(std::chrono::seconds(std::max(1, options_.value(kPause).toInt())));
  }

  void load() {
    load_ = std::make_unique<LoadRun>(
        network_, LoadRun::Settings{.eventsASecond = options_.value(kLoad).toDouble(),
                                    .vanishEvery = std::chrono::seconds(options_.value(kVanish).toInt()),
                                    .duration = std::chrono::minutes(options_.value(kMinutes).toInt())});
    // The load run is the context of both connections, so they end with it.
    QObject::connect(&progress_, &QTimer::timeout, load_.get(), [this] { say(load_->summary()); });
    progress_.start(std::chrono::seconds(10));
    QObject::connect(load_.get(), &LoadRun::finished, load_.get(), [this](bool delivered) {
      say(load_->summary());
      // The exit status tells a script whether the run delivered its events.
      QCoreApplication::exit(delivered ? 0 : 1);
    });
  }

  void obey(const QString& line) {
    const QStringList words = line.simplified().split(' ');
    const int number = words.value(1).toInt();
    // A missing or unreadable number is 0 and ends here with the help, as does an empty line.
    // After this test there are at least two words.
    if (number < 1 || number > int(panels_.size())) return say(kHelp);
    SimulatedPanel& panel = *panels_[size_t(number) - 1];
    // Once when nothing is given. For an alarm the same word is the input: "alarm 2 5" raises
    // input 5 at panel 2, while "deaf 2 5" makes panel 2 miss five requests.
    const int times = std::max(1, words.value(2).toInt());
    if (words[0] == "alarm") return sites_[size_t(number) - 1]->raiseAlarm(times);
    if (words[0] == "vanish") return panel.vanish();
    if (words[0] == "return") return panel.comeBack();
    if (!kTroubles.contains(words[0])) return say(kHelp);
    // A copy, so the number typed now doesn't stay in the table.
    Trouble trouble = kTroubles[words[0]];
    trouble.times = times;
    panel.misbehave(trouble);
  }

  // Qt::endl flushes, so a line shows at once even when the output goes to a file.
  static void say(const QString& text) { QTextStream(stdout) << text << Qt::endl; }

 private:
  const QCommandLineParser& options_;
  // Null when the panels are on the network; otherwise network_ stays empty.
  std::unique_ptr<SerialLine> serial_;
  std::vector<std::unique_ptr<UdpLine>> network_;
  // Not owned.
  std::vector<SimulatedPanel*> panels_;
  // Declared after the lines and so destroyed before them, as each was given a panel on one of
  // those lines.
  std::vector<std::unique_ptr<Demonstration>> sites_;
  std::unique_ptr<LoadRun> load_;
  QTimer progress_;
};

// Each panel on the network takes a socket.
void allowManyFiles() {
  rlimit limit{};
  getrlimit(RLIMIT_NOFILE, &limit);
  // A process may raise its soft limit up to the hard one without special rights.
  limit.rlim_cur = limit.rlim_max;
  setrlimit(RLIMIT_NOFILE, &limit);
}

}  // namespace

int main(int argc, char** argv) {
  QCoreApplication application(argc, argv);
  QCommandLineParser options;
  options.setApplicationDescription("Simulated panels, to try the suite without hardware.");
  options.addHelpOption();
  options.addOptions({kPanels, kModel, kAddress, kPort, kSerial, kModem, kPause, kLoad, kVanish, kMinutes});
  options.process(application);
  // Before addPanels(), which opens the sockets.
  allowManyFiles();

  Simulator simulator(options);
  // A line that can't be set up ends the program with its message and status 1.
  try {
    simulator.addPanels();
  } catch (const std::exception& error) {
    std::cerr << error.what() << std::endl;
    return 1;
  }
  if (options.isSet(kLoad))
    simulator.load();
  else
    simulator.live();

  QSocketNotifier typed(STDIN_FILENO, QSocketNotifier::Read);
  // Only a terminal is listened to, so a run in a script doesn't take its input for commands.
  typed.setEnabled(isatty(STDIN_FILENO));
  if (typed.isEnabled()) Simulator::say(kHelp);
  QObject::connect(&typed, &QSocketNotifier::activated, &application, [&] {
    std::string line;
    if (std::getline(std::cin, line))
      simulator.obey(QString::fromStdString(line));
    else
      typed.setEnabled(false);
  });
  return application.exec();
}
