/*
 * Writes an editor's help page from its declaration, so that the page follows the fields as they
 * are declared. editorHelp() goes through the fields and makes table rows of what values() says
 * they take and of the remarks from panelsOf() and travel(). An empty remark means that there is
 * nothing special to tell. The keys and a sentence on transfers come after the table.
 */
#include "windows/editor/EditorHelp.h"

#include "windows/editor/EditorSpec.h"

namespace {

QString panelsOf(PanelModelSet models) {
  // A field that all panels have needs no remark. The sets are compared as a whole, and one that
  // matches none of those named here is told as "before V10-06", so a further set needs a line of
  // its own.
  if (models == Models::All) return {};
  if (models == Models::V8) return "Drovanteer V8";
  if (models == Models::Newest) return "Drovanteer10 from V10-06";
  return models == Models::Drovanteer10 ? "Drovanteer10" : "before V10-06";
}

QString range(const KindByModel& kind) {
  const QString v8 = kind.v8.rangeText();
  const QString newer = kind.drovanteer10.rangeText();
  // Equal texts are told once. With "0 to 63" for V8 and "0 to 127" for the newer ones it becomes
  // "0 to 63 (V8), 0 to 127".
  return v8 == newer ? v8 : v8 + " (V8), " + newer;
}

QString numbers(const FieldSpec& field) {
  if (field.otherLook) return "a number; its hint tells the range";
  QStringList ranges{range(field.look.kind)};
  // The field's own range comes first, then those of its variants. If a variant repeats a range,
  // it is told once: A, B and A become "A or B".
  for (const FieldSpec::Variant& variant : field.variants)
    if (variant.look.kind.hasRange()) ranges += range(variant.look.kind);
  ranges.removeDuplicates();
  return ranges.join(" or ") + (field.look.list ? ", or from the list" : "");
}

QString travel(const EditorSpec& spec, const FieldSpec& field) {
  if (!spec.transfers) return {};
  // Panels that lack the field don't count, so it isn't called "sent only to" some when the others
  // couldn't have it.
  const PanelModelSet having = spec.models & field.models;
  if (!(having & field.travelsTo)) return "never sent";
  if (!field.comesBack) return "sent, but never uploaded";
  // The text that the words are made from reaches the older panels as numbers of words, so a
  // limited travelsTo isn't told for it.
  const bool isMadeOfWords = spec.words && spec.words->text == field.name();
  if ((having & field.travelsTo) == having || isMadeOfWords) return {};
  // If all panels have the field, it comes back, and travelsTo is V8 alone, this gives "sent only
  // to Drovanteer V8".
  return "sent only to " + panelsOf(field.travelsTo);
}

bool isTold(const FieldSpec& field) {
  // Relies on the order of FieldControl: Hidden and whatever is declared after it are left out. So
  // are labels of one or two characters, such as "to".
  return field.control < FieldControl::Hidden && field.look.label.size() > 2;
}

QString values(const FieldSpec& field) {
  switch (field.control) {
    case FieldControl::Number:
      return numbers(field);
    case FieldControl::Check:
      return "yes or no";
    case FieldControl::Combo:
      return "from the list";
    case FieldControl::Radio:
    case FieldControl::Boxes: {
      QStringList texts;
      // Choices come from the items and captions from the boxes; a list that is empty adds
      // nothing.
      for (const ListItem& item : field.look.items) texts += item.text;
      for (const BitBox& box : field.boxes) texts += box.caption;
      return texts.join(", ");
    }
    case FieldControl::Time:
      return "hours:minutes:seconds, up to 24:00:00";
    case FieldControl::HourMinute:
      return "hours:minutes, up to 23:59";
    case FieldControl::DateTime:
      return "day/month/year hours:minutes:seconds";
    case FieldControl::Date:
      return "day/month/year";
    case FieldControl::AreaOrGroup:
      return "one area, or one area group";
    case FieldControl::Address:
    case FieldControl::SubnetMask:
      return "four numbers, 0 to 255";
    case FieldControl::KeyBytes:
      return field.hasText ? "a text, or its bytes as numbers, 0 to 255" : "16 numbers, 0 to 255";
    case FieldControl::Picture:
      return "a picture from a file";
    case FieldControl::Colour:
      return "a colour";
    default:
      // A length of 0 means that no limit is told.
      return field.look.length > 0 ? QString("up to %1 characters").arg(field.look.length) : "text";
  }
}

}  // namespace

QString editorHelp(const EditorSpec& spec) {
  QString text = "| Field | What it takes | Panels |\n| --- | --- | --- |\n";
  const auto add = [&](const QString& label, const QString& takes, const QString& panels) {
    text += "| " + label + " | " + takes + " | " + panels + " |\n";
  };
  const auto addField = [&](const QString& label, const FieldSpec& field) {
    QStringList panels{panelsOf(field.models), travel(spec, field)};
    // Empty remarks go first, or the join would leave a lone "; " beside the other one.
    panels.removeAll({});
    add(label, values(field), panels.join("; "));
  };
  if (!spec.numberLabel.isEmpty()) add(spec.numberLabel, range(spec.number), panelsOf(spec.models));
  // A detail gets no row itself. Each field of its rows gets one, with the detail's label in
  // front, and without passing isTold().
  for (const FieldSpec* field : spec.allFields())
    if (field->control == FieldControl::Detail)
      for (const FieldSpec& ofRow : field->detail) addField(field->look.label + ": " + ofRow.look.label, ofRow);
    else if (isTold(*field))
      addField(field->look.label, *field);
  text +=
      "\n**Keys:** F2 new, F3 save, F4 cancel, F5 delete, F6 first, F7 previous, F8 next, F9 last record; Ctrl+F "
      "search, Ctrl+U upload, Ctrl+D download; Escape closes.\n\n";
  text += spec.transfers ? "Saving and deleting also queue the change for the panel.\n"
                         : "These settings stay on this computer.\n";
  return text;
}
