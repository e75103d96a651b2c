/*
 * Builds the rows of a job tab. Each factory returns a TabControl with two functions: make creates
 * the widgets, and read puts what they show into a TJob or throws a JobRefusal. No pointer to an
 * edit passes between the two, so read finds it again inside the row, by type or by object name.
 * Lists, dates, ticks and radio buttons call JobTab::refresh when they change, and rows that
 * depend on others, such as the panel list, follow the tab's signals.
 */
#include <QCheckBox>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <QSlider>

#include "backupkeeper/jobs/JobChecks.h"
#include "backupkeeper/window/JobTab.h"
#include "windows/widgets/bound/TVEdit.h"

namespace {

const QString kAllPanels = "ALL";

// A row may be the widget itself, as list() and edit() give it, or a container from sideBySide(),
// so the cast comes first and the search among the children second. The search goes down all
// levels, which is how typed() reaches the line edit within the editable box of volumeSize(). The
// result is null when nothing fits, and the read functions use it untested: a row's make and read
// must agree on the widget type.
template <class Widget>
Widget* inside(QWidget* row) {
  auto* itself = qobject_cast<Widget*>(row);
  return itself ? itself : row->findChild<Widget*>();
}

// Labels get stretch 0 and keep their own width, while the other widgets share what is left. The
// list must not be empty, since its first widget takes the focus for the row.
QWidget* sideBySide(const QList<QWidget*>& widgets) {
  auto* row = new QWidget;
  auto* layout = new QHBoxLayout(row);
  layout->setContentsMargins({});
  for (QWidget* widget : widgets) layout->addWidget(widget, qobject_cast<QLabel*>(widget) ? 0 : 1);
  row->setFocusProxy(widgets.first());
  return row;
}

// The signal is connected after the entries are in: the first entry added to an empty box becomes
// current, and would refresh a tab that is still being built.
QComboBox* list(JobTab& tab, const QStringList& entries = {}) {
  auto* box = new QComboBox;
  box->addItems(entries);
  box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
  QObject::connect(box, &QComboBox::currentIndexChanged, &tab, &JobTab::refresh);
  return box;
}

// What the operator has chosen stays chosen.
void fillSystems(QComboBox* box, const Rows& systems) {
  // Clearing and filling move the current index, and each move would run JobTab::refresh on a
  // half-filled list.
  const QSignalBlocker quiet(box);
  const QVariant chosen = box->currentData();
  box->clear();
  for (const Row& system : systems) {
    const int number = system.integer("SYSTEMNO");
    box->addItem(QString("%1  (%2)").arg(number).arg(system.text("DESCRIPTION")), number);
    // The live system is only the preset for a box where nothing was chosen yet; a valid earlier
    // choice overrules it below. If several are marked live the last one wins, and if none is, the
    // first entry stays current.
    if (system.boolean("LIVESYSTEM")) box->setCurrentIndex(box->count() - 1);
  }
  // A chosen system that is gone must not be taken for another without a look.
  if (chosen.isValid()) box->setCurrentIndex(box->findData(chosen));
}

// A panel number means something only within its system, so the choice is kept only when the list
// is refilled for the same one. With panel 3 chosen in system 1, a change to system 2 finds the
// property still at 1 and leaves the list at its first entry, ALL.
void fillPanels(QComboBox* box, SiteLink& site, int system) {
  const QSignalBlocker quiet(box);
  const bool isSameSystem = box->property("system") == QVariant(system);
  const QVariant chosen = box->currentData();
  box->clear();
  // The data 0 stands for all panels throughout the job. It is also the only entry while the
  // system is 0.
  box->addItem(kAllPanels, 0);
  for (const int panel : system ? site.panels(system) : QList<int>()) box->addItem(QString::number(panel), panel);
  // Nor does a panel that is gone turn into all of them.
  if (isSameSystem) box->setCurrentIndex(box->findData(chosen));
  // Set last, because isSameSystem above needs the old value. panelList() compares it with the
  // draft to see whether the list is out of date.
  box->setProperty("system", system);
}

QLineEdit* edit(int length) {
  auto* edit = new TVEdit;
  edit->setMaxLength(length);
  return edit;
}

// Trimmed, so that a text of blanks counts as empty in the read functions.
QString typed(QWidget* row) {
  return inside<QLineEdit>(row)->text().trimmed();
}

TabControl exportedLine(const QString& name, const QString& label, int line, const QString& whenEmpty) {
  return {name, label, [=](JobTab& tab) {
            QLineEdit* shown = shownLine();
            shown->setFocusPolicy(Qt::NoFocus);
            QObject::connect(&tab, &JobTab::archiveChosen, shown, [=](const QStringList& lines) {
              shown->setText(lines.value(line).isEmpty() ? whenEmpty : lines[line]);
            });
            return shown;
          }};
}

}  // namespace

// Works on a copy, so the call can follow a factory directly within a declaration. A second call
// replaces the condition and does not add to it.
TabControl TabControl::enabledIf(Condition condition) const {
  TabControl control = *this;
  control.enabled = condition;
  return control;
}

TabControl TabControl::shownIf(Condition condition) const {
  TabControl control = *this;
  control.shown = condition;
  return control;
}

namespace tab {

// The box is created empty and is filled whenever the site link emits refreshed, which its own
// context menu can also ask for.
TabControl systemList(const QString& name, int TJob::*system) {
  const auto make = [](JobTab& tab) {
    QComboBox* box = list(tab);
    box->setToolTip("Right mouse click to refresh");
    box->setContextMenuPolicy(Qt::ActionsContextMenu);
    box->addAction("&Refresh", &tab.site(), &SiteLink::refresh);
    QObject::connect(&tab.site(), &SiteLink::refreshed, box, [box, &tab] { fillSystems(box, tab.site().systems()); });
    return box;
  };
  const auto read = [=](QWidget* row, TJob& job) {
    // The index is -1 when the list is empty or the chosen system has gone. Without this test the
    // missing data would be read as system 0.
    if (inside<QComboBox>(row)->currentIndex() < 0) throw JobRefusal("You must select a system number!");
    job.*system = inside<QComboBox>(row)->currentData().toInt();
  };
  return {name, "System No:", make, read, system};
}

TabControl panelList(const QString& name, const QString& label, int TJob::*system, int TJob::*panel) {
  const auto make = [=](JobTab& tab) {
    QComboBox* box = list(tab);
    const auto fill = [=, &tab] { fillPanels(box, tab.site(), tab.draft().*system); };
    QObject::connect(&tab.site(), &SiteLink::refreshed, box, fill);
    // The changed signal comes for other rows too. Comparing the system kept on the box with the
    // draft's avoids asking for the panels again when something else was changed.
    QObject::connect(&tab, &JobTab::changed, box, [=, &tab] {
      if (box->property("system") != QVariant(tab.draft().*system)) fill();
    });
    return box;
  };
  const auto read = [=](QWidget* row, TJob& job) {
    // This refusal matters most for a panel that has gone: missing data converts to 0, which means
    // ALL, and a deletion meant for one panel would take in the whole system.
    if (inside<QComboBox>(row)->currentIndex() < 0) throw JobRefusal("You must select a drovanteer, or ALL!");
    job.*panel = inside<QComboBox>(row)->currentData().toInt();
  };
  return {name, label, make, read, panel};
}

// A date and a time edit that together give one WallTime. Without initially the time starts at the
// present one; without ofWholeDay it stays as it is when another day is picked.
TabControl moment(const QString& dateName, const QString& timeName, const QString& label, WallTime TJob::*field,
                  QTime initially, QTime ofWholeDay) {
  const auto make = [=](JobTab& tab) {
    auto* date = new QDateEdit;
    auto* time = new QTimeEdit;
    date->setObjectName(dateName);
    date->setTimeSpec(Qt::UTC);  // in which every day has all its hours
    date->setMinimumDate({1900, 1, 1});
    date->setDisplayFormat("dd/MM/yyyy");
    date->setCalendarPopup(true);
    time->setObjectName(timeName);
    time->setDisplayFormat("HH:mm:ss");
    const auto shown = [=] { return WallTime{date->date(), time->time()}; };
    // Shared, because the functions connected below outlive this call and must see the same
    // preset. It starts as what the edits show, so the first keepUp() passes its own test and
    // fills them.
    const auto preset = std::make_shared<WallTime>(shown());
    // The window may have sat in the tray for weeks: what nobody has changed goes with the clock.
    const auto keepUp = [=] {
      // Once the date or the time differs from the preset, the row belongs to the operator and is
      // left alone.
      if (shown() != *preset) return;
      const WallTime now = WallTime::now();
      *preset = {now.date, initially.isValid() ? initially : now.time};
      // The preset is already the new one here. setDate emits dateChanged, and the whole-day
      // function below would otherwise take the move to today for a pick by the operator.
      date->setDate(preset->date);
      time->setTime(preset->time);
    };
    keepUp();
    QObject::connect(&tab, &JobTab::cameIntoView, date, keepUp);
    // Whoever picks a day means the whole of it.
    if (ofWholeDay.isValid())
      QObject::connect(date, &QDateEdit::dateChanged, time, [=](QDate day) {
        // With a start preset to 01:00 and a whole day from 00:00, picking yesterday turns the
        // time to 00:00. A time the operator has set, say 06:30, differs from the preset and
        // stays.
        if (day != preset->date && time->time() == preset->time) time->setTime(ofWholeDay);
      });
    // Connected after the whole-day function, since slots run in the order of connection: the
    // refresh then finds the time already adjusted.
    QObject::connect(date, &QDateEdit::dateChanged, &tab, &JobTab::refresh);
    return sideBySide({date, time});
  };
  const auto read = [=](QWidget* row, TJob& job) {
    job.*field = {inside<QDateEdit>(row)->date(), inside<QTimeEdit>(row)->time()};
  };
  return {{}, label, make, read};
}

TabControl check(const QString& name, const QString& text, bool TJob::*field, bool initially) {
  const auto make = [=](JobTab& tab) {
    auto* box = new QCheckBox(text);
    box->setChecked(initially);
    QObject::connect(box, &QCheckBox::toggled, &tab, &JobTab::refresh);
    return box;
  };
  return {name, {}, make, [=](QWidget* row, TJob& job) { job.*field = inside<QCheckBox>(row)->isChecked(); }};
}

TabControl forceExit(const QString& name) {
  TabControl control = check(name, "Force Shut Down of Clients", &TJob::ForceExit);
  control.isMultiUserOnly = true;
  return control;
}

// The position of a name is the value of its HistoryKind, so the three names must come in the
// order of the texts and of that enum. The first button starts checked. Sharing the row as parent
// is what makes the buttons exclude each other.
TabControl historyKind(const QStringList& names) {
  const auto make = [=](JobTab& tab) {
    QList<QWidget*> buttons;
    for (const char* text : {"Morva Events", "User Journals", "Both"}) {
      auto* button = new QRadioButton(text);
      button->setObjectName(names[buttons.size()]);
      button->setChecked(buttons.isEmpty());
      QObject::connect(button, &QRadioButton::toggled, &tab, &JobTab::refresh);
      buttons += button;
    }
    return sideBySide(buttons);
  };
  const auto read = [=](QWidget* row, TJob& job) {
    for (int kind = 0; kind < names.size(); ++kind)
      if (row->findChild<QRadioButton*>(names[kind])->isChecked()) job.Kind = HistoryKind(kind);
  };
  return {{}, {}, make, read};
}

// The index is cast straight to RunPeriod, so periodNames() must keep the order of the enum.
TabControl runList(const QString& name) {
  return {name, "Run:", [](JobTab& tab) { return list(tab, periodNames()); },
          [](QWidget* row, TJob& job) { job.Period = RunPeriod(inside<QComboBox>(row)->currentIndex()); }};
}

TabControl formatList(const QString& name) {
  // The position is cast to ExportFormat: a new format must have the same place here as in the
  // enum.
  const QStringList formats{"Morva", "JSON"};
  return {name, "Format:", [=](JobTab& tab) { return list(tab, formats); },
          [](QWidget* row, TJob& job) { job.format = ExportFormat(inside<QComboBox>(row)->currentIndex()); }};
}

TabControl packLevel(const QString& name) {
  const auto make = [=](JobTab&) {
    auto* slider = new QSlider(Qt::Horizontal);
    slider->setObjectName(name);
    slider->setAccessibleName("Compression");
    slider->setRange(1, 9);
    // Taken from a fresh job, so that the default level is kept in one place.
    slider->setValue(TJob().PackLevel);
    slider->setPageStep(1);
    slider->setTickPosition(QSlider::TicksBelow);
    auto* row = new QWidget;
    auto* layout = new QGridLayout(row);
    layout->setContentsMargins({});
    layout->addWidget(slider, 0, 0, 1, 2);
    layout->addWidget(new QLabel("Fastest (Larger File)"), 1, 0);
    layout->addWidget(new QLabel("Slowest (Smaller File)"), 1, 1, Qt::AlignRight);
    return row;
  };
  return {{}, {}, make, [](QWidget* row, TJob& job) { job.PackLevel = inside<QSlider>(row)->value(); }};
}

TabControl volumeSize(const QString& name) {
  const auto make = [=](JobTab&) {
    auto* box = new QComboBox;
    box->setObjectName(name);
    box->setEditable(true);
    box->setInsertPolicy(QComboBox::NoInsert);
    box->addItems({"1.44", "1.8", "2.88", "4.0", "1.2", "650"});
    // Nothing is selected at first: an empty box means an archive in one piece.
    box->setCurrentIndex(-1);
    box->lineEdit()->setPlaceholderText("one file");
    return sideBySide({box, new QLabel("MBytes")});
  };
  const auto read = [](QWidget* row, TJob& job) {
    // An empty box leaves the volume size of the job at its default.
    if (typed(row).isEmpty()) return;
    job.VolumeSize = typed(row).replace(',', '.').toDouble();
    // The test is negated so that a NaN, for which every ordering comparison is false, is refused
    // too. Text that is no number arrives as 0.
    if (!(job.VolumeSize >= kSmallestVolume)) throw JobRefusal(kBadVolumeSize);
  };
  return {.label = "Volume Size:\n(removable media only)", .make = make, .read = read, .isTyped = true};
}

TabControl exportedSystem(const QString& name) {
  TabControl control = exportedLine(name, "System No:", 1, {});
  control.read = [](QWidget* row, TJob& job) {
    // Only what stands before the bracket is the number: "12 (Main)" gives 12. A line without a
    // number, or no archive at all, gives 0 and is refused.
    job.SourceSystemNo = typed(row).section('(', 0, 0).toInt();
    if (job.SourceSystemNo == 0) throw JobRefusal("Export file does not contain system information!");
  };
  return control;
}

TabControl exportedPanel(const QString& name) {
  TabControl control = exportedLine(name, "Drovanteer(s):", 2, kAllPanels);
  control.read = [](QWidget* row, TJob& job) {
    job.SourcePanelNo = typed(row).toInt();
    // ALL converts to 0 just as rubbish does, so a 0 is accepted only together with that very
    // text.
    if (job.SourcePanelNo == 0 && typed(row) != kAllPanels) throw JobRefusal("Invalid Import Zip File!");
  };
  return control;
}

TabControl newSystem(const QString& name) {
  const auto read = [](QWidget* row, TJob& job) {
    // The hint depends on SourcePanelNo, so the row that gives the source panel has to be read
    // before this one.
    if (typed(row).isEmpty())
      throw JobRefusal(QString("You must enter a new system number!") +
                       (job.SourcePanelNo ? "\nIt can be the drovanteer's own system." : ""));
    bool isNumber = false;
    job.NewSystemNo = typed(row).toInt(&isNumber);
    if (!isNumber) throw JobRefusal("New system number must be an integer value!");
  };
  // Nine characters at most: even 999999999 fits an int, so toInt can't fail by overflow.
  return {name, "New System No :", [](JobTab&) { return edit(9); }, read, &TJob::NewSystemNo, {}, {}, true};
}

// A text that is no number becomes -1, which checkTarget refuses: what is wrong with the system is told first.
TabControl newPanel(const QString& name) {
  const auto read = [](QWidget* row, TJob& job) {
    if (typed(row).isEmpty()) throw JobRefusal("You must enter a new drovanteer number!");
    bool isNumber = false;
    job.NewPanelNo = typed(row).toInt(&isNumber);
    if (!isNumber) job.NewPanelNo = -1;
  };
  return {name, "New Drovanteer No :", [](JobTab&) { return edit(9); }, read, &TJob::NewPanelNo, {}, {}, true};
}

// An empty description is accepted; the edit itself keeps the text within kLongestDescription.
TabControl description(const QString& name, QString TJob::*field) {
  return {.name = name,
          .label = "Description",
          .make = [](JobTab&) { return edit(kLongestDescription); },
          .read = [=](QWidget* row, TJob& job) { job.*field = typed(row); },
          .isTyped = true};
}

}  // namespace tab
