/*
 * Replaces references to text words by plain descriptions in the records themselves. Each step
 * looks the words up, builds the text, hands it to describe, which cuts it to the width of the
 * column, and clears the reference. The words themselves are deleted at the end, so every lookup
 * has to come before that.
 */
#include "core/conversion/Migration.h"
#include "core/work/TextWords.h"

namespace {

// The fixed alarm groups have got the names of the new model already.
QString wordText(const Migration& migration, int word, const QString& suffix = {}) {
  if (word >= kFirstTemplateName) return {};
  return GetTextWordText(migration.site.database, migration.site.system(), migration.panel, word, suffix);
}

// Words that say nothing leave the description as it was.
void describe(Migration& migration, Row& fields, const QString& table, const QString& column, const QString& text,
              const QString& record) {
  if (text.isEmpty()) return;
  const int width = Schema::instance().table(table).field(column)->width;
  // The summary gets the whole text, since the part beyond the width is stored nowhere else.
  if (text.size() > width) migration.summary.cutDescriptions += record + ": " + text;
  fields.set(column, text.left(width));
}

void MigrateInputTextWords(Migration& migration) {
  migration.changeEach("INPUTS", [&](const Row& input) {
    Row fields;
    QString text;
    for (int pair = 1; pair <= 4; ++pair) {
      const QString word = QString("TEXTWORDSA%1").arg(pair), number = QString("TEXTWORDSB%1").arg(pair);
      if (input.integer(word) != 0) text += wordText(migration, input.integer(word), " ");
      // The B field is a number to be shown as it is, not a word to look up. A word "Door" with
      // the number 3 gives "Door 3".
      if (input.integer(number) != 0) text += input.text(number) + ' ';
      fields.setNothing(word).setNothing(number);
    }
    // Where inputs are renumbered, that has happened by now, so this names the input by its new
    // number.
    describe(migration, fields, "INPUTS", "DESCRIPTION", text.trimmed(), "Input " + input.text("DEVICENO"));
    return fields;
  });
}

// A name of one word needs no quotes.
void MigrateTextWordColumn(Migration& migration, const QString& table, const QString& label,
                           const QString& word = "TEXTWORD", const QString& column = "DESCRIPTION") {
  migration.changeEach(table, [&](const Row& record) {
    Row fields;
    if (record.isNothing(word)) return fields;
    QString text = wordText(migration, record.integer(word));
    // 'Main Door' loses its quotes. A text with four of them, as of two quoted names, keeps them
    // all.
    if (text.count('\'') == 2 && text.startsWith('\'') && text.endsWith('\'')) text = text.sliced(1).chopped(1);
    describe(migration, fields, table, column, text, (label + ' ' + record.text("DEVICENO")).trimmed());
    return fields.setNothing(word);
  });
}

}  // namespace

void MigrateTextWords(Migration& migration) {
  MigrateInputTextWords(migration);
  MigrateTextWordColumn(migration, "AREA", "Area");
  MigrateTextWordColumn(migration, "ALRMGRP", "Alarm Group");
  MigrateTextWordColumn(migration, "USRCAT", "User Category");
  MigrateTextWordColumn(migration, "SYSOPT", "Event Text", "EVENTTEXT", "EVENTTEXTDESC");
  migration.site.database.remove("TXTWRD", migration.key());
}
