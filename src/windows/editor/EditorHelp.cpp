#include "windows/editor/EditorHelp.h"

#include "windows/editor/EditorSpec.h"

namespace {

QString panelsOf(PanelModelSet models) {
  if (models == Models::All) return {};
  if (models == Models::V8) return "Drovanteer V8";
  if (models == Models::Newest) return "Drovanteer10 from V10-06";
  return models == Models::Drovanteer10 ? "Drovanteer10" : "before V10-06";
}

QString range(const KindByModel& kind) {
  const QString v8 = kind.v8.rangeText();
  const QString newer = kind.drovanteer10.rangeText();
  return v8 == newer ? v8 : v8 + " (V8), " + newer;
}

QString values(const FieldSpec& field) {
  switch (field.control) {
    case FieldControl::Number:
      return range(field.kind) + (field.list ? ", or from the list" : "");
    case FieldControl::Check:
      return "yes or no";
    case FieldControl::Combo:
      return "from the list";
    case FieldControl::Radio:
    case FieldControl::Boxes: {
      QStringList texts;
      for (const ListItem& item : field.items) texts += item.text;
      for (const BitBox& box : field.boxes) texts += box.caption;
      return texts.join(", ");
    }
    case FieldControl::Time:
      return "hours:minutes:seconds, up to 24:00:00";
    case FieldControl::Date:
      return "day/month/year";
    case FieldControl::AreaOrGroup:
      return "one area, or one area group";
    case FieldControl::Address:
    case FieldControl::SubnetMask:
      return "four numbers, 0 to 255";
    case FieldControl::KeyBytes:
      return "16 numbers, 0 to 255";
    case FieldControl::Picture:
      return "a picture from a file";
    case FieldControl::Colour:
      return "a colour";
    default:
      return field.length > 0 ? QString("up to %1 characters").arg(field.length) : "text";
  }
}

}  // namespace

QString editorHelp(const EditorSpec& spec) {
  QString text = "| Field | What it takes | Panels |\n| --- | --- | --- |\n";
  const auto add = [&](const QString& label, const QString& takes, const QString& panels) {
    text += "| " + label + " | " + takes + " | " + panels + " |\n";
  };
  const auto addField = [&](const QString& label, const FieldSpec& field) {
    add(label, values(field), panelsOf(field.models));
  };
  if (!spec.numberLabel.isEmpty()) add(spec.numberLabel, range(spec.number), panelsOf(spec.models));
  for (const PageSpec& page : spec.pages)
    for (const GroupSpec& group : page.groups)
      for (const FieldSpec& field : group.fields)
        if (field.control == FieldControl::Detail)
          for (const FieldSpec& ofRow : field.detail) addField(field.label + ": " + ofRow.label, ofRow);
        else if (field.control != FieldControl::Label && field.control != FieldControl::Note && field.label.size() > 2)
          addField(field.label, field);
  text +=
      "\n**Keys:** F2 new, F3 save, F4 cancel, F5 delete, F6 first, F7 previous, F8 next, F9 last record; Ctrl+F "
      "search, "
      "Ctrl+U upload, Ctrl+D download; Escape closes.\n\n";
  text += spec.transfers ? "Saving and deleting also queue the change for the panel.\n"
                         : "These settings stay on this computer.\n";
  return text;
}
