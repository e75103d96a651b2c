/*
 * Shows the preferences on tabs and writes back those the operator changed. The constructor loads
 * shown_ from the database, and createPage() builds the controls and files them in controls_ by
 * key, so the pages must be built before anything looks a control up. On OK, validate() checks two
 * entries, then the text of each control is compared with shown_ and the differences go into a
 * freshly loaded copy, which is saved. Last, the site's own preferences are loaded again, so that
 * the running program has the new values.
 */
#include "zeltlite/shell/dialogs/TPreferencesForm.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/TypeAnew.h"
#include "windows/widgets/bound/TVEdit.h"

namespace {

const QStringList kThresholds{"500000", "750000", "1000000", "2500000", "5000000", "10000000"};

// Gives a control's content in the form that Preference::text() uses, "T" or "F" for a check box,
// so that OKClick() can compare the two as strings. What is neither a check box nor a combo box
// must be a line edit, as the last cast isn't checked.
QString textOf(const QWidget* control) {
  if (const auto* box = qobject_cast<const QCheckBox*>(control)) return box->isChecked() ? "T" : "F";
  if (const auto* list = qobject_cast<const QComboBox*>(control)) return list->currentText();
  return static_cast<const QLineEdit*>(control)->text();
}

QWidget* thresholdGroup(QComboBox* CmdThreshold) {
  auto* group = new QGroupBox("Non-Timed Command Threshold");
  auto* layout = new QVBoxLayout(group);
  auto* line = new QHBoxLayout;
  line->addWidget(CmdThreshold);
  line->addWidget(new QLabel("(Commands)"));
  line->addStretch();
  layout->addLayout(line);
  layout->addWidget(new QLabel(
      "Changing the non-timed command threshold will \nonly take effect the next time morva is started. "
      "Please \nensure both the timed and non-timed command \nqueue's are empty before changing this value."));
  return group;
}

}  // namespace

// Another workplace may have changed them since this one's start, and may do so again while they are shown.
TPreferencesForm::TPreferencesForm(Workspace& workspace) : workspace_(workspace) {
  setWindowTitle("Morva Preferences");
  shown_.Load(workspace.site().database);
  auto* pages = new QTabWidget(this);
  pages->addTab(createPage(Preference::OnAlarm), "On Alarm");
  pages->addTab(createPage(Preference::AtStartUp), "At StartUp");
  pages->addTab(createPage(Preference::Miscellaneous), "Miscellaneous");
  // Its values are kept, but nothing acts on them.
  pages->setTabVisible(pages->addTab(createPage(Preference::Hidden), "Auto-logoff"), false);

  // A default that names no system counts as none.
  if (!workspace.site().database.exists("ALRMSYS", {shown_.DefaultSystem}))
    static_cast<QLineEdit*>(controls_["DefaultSystem"])->setText("0");

  // One kind of beep excludes the other.
  auto* BeepCheck = static_cast<QCheckBox*>(controls_["BeepCheck"]);
  auto* BeepContinuousCheck = static_cast<QCheckBox*>(controls_["BeepContinuousCheck"]);
  // Unchecking the other box sends its toggled(false), which does nothing here, so the two
  // connections can't set each other off in a circle. Both boxes may be off.
  const auto exclude = [](QCheckBox* one, QCheckBox* other) {
    connect(one, &QCheckBox::toggled, other, [other](bool on) {
      if (on) other->setChecked(false);
    });
  };
  exclude(BeepCheck, BeepContinuousCheck);
  exclude(BeepContinuousCheck, BeepCheck);

  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Help, this);
  // An auto-default button that has the focus takes Enter itself. Without this the key would go on
  // to keyPressEvent(), and Enter on Cancel would save.
  for (QAbstractButton* button : buttons->buttons()) static_cast<QPushButton*>(button)->setAutoDefault(true);
  connect(buttons, &QDialogButtonBox::accepted, this, &TPreferencesForm::OKClick);
  connect(buttons, &QDialogButtonBox::rejected, this, &QWidget::close);
  connect(buttons, &QDialogButtonBox::helpRequested, this, [this] { workspace_.showHelp(kHelp); });
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(pages);
  // Whoever switches the beep off for himself would silence the night guard's.
  layout->addWidget(new QLabel("These preferences hold for all operators, at all workplaces."));
  layout->addWidget(buttons);
}

// Goes through the whole preference list and builds the controls of one page. The hidden page
// needs its controls too, because OKClick() reads one for every preference.
QWidget* TPreferencesForm::createPage(int page) {
  auto* widget = page == Preference::Hidden ? new QGroupBox("Log Out Timer", this) : new QWidget(this);
  auto* layout = new QFormLayout(widget);
  for (const Preference& preference : preferenceList()) {
    if (preference.page != page) continue;
    const QString value = preference.text(shown_);
    QWidget* control = nullptr;
    if (std::holds_alternative<bool TMorvaPreferences::*>(preference.value)) {
      auto* box = new QCheckBox(preference.caption);
      box->setChecked(value == "T");
      layout->addRow(control = box);
    } else if (preference.key == QString("CmdThreshold")) {
      auto* list = new QComboBox;
      list->addItems(kThresholds);
      // A list that can't be edited shows nothing but its own items. A stored 600000 is therefore
      // added first, or the list would stay at 500000 and OK would save that. A stored 0 is not
      // added, so the list then stands at 500000.
      if (list->findText(value) < 0 && value != "0") list->addItem(value);
      list->setCurrentText(value);
      control = list;
      layout->addRow(thresholdGroup(list));
    } else {
      auto* edit = new TVEdit;
      edit->setValue(value);
      edit->setMaximumWidth(80);
      layout->addRow(preference.caption, control = edit);
    }
    control->setObjectName(preference.key);
    controls_[preference.key] = control;
  }
  return widget;
}

// A mistake in either would switch something off without a word: the guard of the disk, or the polling.
bool TPreferencesForm::validate() {
  bool isNumber = false;
  // For text that is no number toInt() gives 0, which would pass as "none", so isNumber has to be
  // tested as well.
  const int system = textOf(controls_["DefaultSystem"]).toInt(&isNumber);
  if (!isNumber || (system != 0 && !workspace_.site().database.exists("ALRMSYS", {system})))
    return refuse("DefaultSystem",
                  "Default System must be the number of a system that exists, or 0 for the active one.");
  const double percent = textOf(controls_["DiskFree"]).toDouble(&isNumber);
  if (!isNumber || !(percent >= 0 && percent < 100))
    return refuse("DiskFree", "Disk Free must be a number below 100, such as 10 or 2.5, or 0 for no limit.");
  return true;
}

bool TPreferencesForm::refuse(const QString& key, const QString& why) {
  auto* edit = static_cast<QLineEdit*>(controls_[key]);
  // The edit lies directly in the layout of its page, so its parent is the tab to turn to. This
  // wouldn't work for a control inside a group box, such as the threshold list.
  findChild<QTabWidget*>()->setCurrentWidget(edit->parentWidget());
  typeAnew(edit);
  showError(this, why);
  return false;
}

// Enter is "OK", unless another button has the keyboard.
void TPreferencesForm::keyPressEvent(QKeyEvent* event) {
  const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  isEnter ? OKClick() : QWidget::keyPressEvent(event);
}

void TPreferencesForm::OKClick() {
  if (!validate()) return;
  TMyDatabase& database = workspace_.site().database;
  TMorvaPreferences preferences = shown_;
  // Starting from the current state keeps what others saved meanwhile. If 10 was shown and another
  // workplace has stored 20, an untouched field leaves 20, while one changed to 5 stores 5.
  preferences.Load(database);
  for (const Preference& preference : preferenceList())
    if (const QString text = textOf(controls_[preference.key]); text != preference.text(shown_))
      preference.setText(preferences, text);
  preferences.Save(database);
  workspace_.site().preferences.Load(database);
  close();
}
