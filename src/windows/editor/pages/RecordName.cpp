#include "windows/editor/pages/RecordName.h"

#include <QPointer>

#include "windows/editor/EditorWindow.h"
#include "windows/editor/pages/RecordPages.h"
#include "windows/editor/pages/TWordEdit.h"
#include "windows/widgets/TypeAnew.h"
#include "windows/widgets/bound/TVEdit.h"

QString nameOfWords(TDataModule1& site, int panel, const WordsSpec& spec, const Row& record) {
  QStringList parts;
  for (qsizetype i = 0; i < spec.words.size(); ++i) {
    parts += GetTextWordText(site.database, site.system(), panel, record.integer(spec.words[i]));
    if (i < spec.numbers.size() && record.integer(spec.numbers[i]) != 0) parts += record.text(spec.numbers[i]);
  }
  parts.removeAll({});
  return parts.join(' ');
}

// The panel's own words may have got other texts since the name was stored. The template's have other names for some
// panels.
void RecordName::shown(int panel) {
  const Row record = pages_.values();
  const bool isOfTemplate = record.integer(spec_.words.front()) >= kFirstTemplateName;
  const QString name = isOfTemplate ? QString() : nameOfWords(site_, panel, spec_, record);
  if (!name.isEmpty() && name != pages_.text(spec_.text)) pages_.showInstead({{spec_.text, name}});
  ofWords_ = pages_.text(spec_.text);
}

void RecordName::moved(int panel) {
  if (nameOfWords(site_, panel, spec_, pages_.values()) != ofWords_) ofWords_.clear();
}

void RecordName::wordsChanged(int panel) {
  pages_.setValue(spec_.text, nameOfWords(site_, panel, spec_, pages_.values()));
  ofWords_ = pages_.text(spec_.text);
}

// The newest panels take the name as it is.
void RecordName::nameChanged(int panel, QWidget* from) {
  const QString name = pages_.text(spec_.text);
  if (site_.model(panel) == PanelModel::Drovanteer10 || name == ofWords_ || HasIllegalCharacters(name)) return;
  const DescriptionWords description = ParseDescription(name, int(spec_.words.size()), int(spec_.numbers.size()));
  if (!description.remark.isEmpty()) throw Refusal{description.remark, spec_.text};
  const QPointer<TVEdit> edit(pages_.control<TVEdit>(spec_.text));
  const auto words = LookupWords(site_, panel, description, from);
  if (!edit) throw Stopped();
  if (!words) {
    typeAnew(edit);
    throw Stopped();
  }
  for (qsizetype i = 0; i < spec_.words.size(); ++i) {
    const NumberedWord word = i < qsizetype(words->size()) ? (*words)[size_t(i)] : NumberedWord();
    pages_.setValue(spec_.words[i], word.word > 0 ? QVariant(word.word) : QVariant());
    if (i < spec_.numbers.size()) pages_.setValue(spec_.numbers[i], word.number);
  }
  wordsChanged(panel);
}
