#include "windows/editor/bulk/AllPanelsSave.h"

#include <QPointer>

#include "core/records/Panels.h"
#include "database/TableFields.h"
#include "windows/editor/EditorWindow.h"

AllPanelsSave::AllPanelsSave(EditorWindow& window, const EditorSpec& spec, const TableSchema& schema)
    : window_(window), spec_(spec), schema_(schema), box_(new QCheckBox(spec.allPanels->caption)) {
  box_->setObjectName("cbAllDrovas");
}

std::vector<QVariantList> AllPanelsSave::askKeys(const QVariantList& shown) {
  const QPointer<EditorWindow> open(&window_);
  remarks_.clear();
  std::vector<QVariantList> keys;
  for (const Row& row : panels(window_.database(), shown.front().toInt())) {
    const int panel = row.integer("DROVANTEERNO");
    if (!spec_.models.testFlag(window_.site().model(panel))) continue;
    QVariantList key = shown;
    key[1] = panel;
    const Answer answer = window_.database().exists(schema_.name, key)
                              ? askYesNoCancel(&window_, spec_.allPanels->exists.arg(panel))
                              : Answer::Yes;
    if (!open || answer == Answer::Cancel) throw Stopped();
    if (answer == Answer::Yes) keys.push_back(key);
  }
  return keys;
}

Row AllPanelsSave::fitted(const Row& shown, int from, const QVariantList& key) {
  TDataModule1& site = window_.site();
  const int panel = key[1].toInt();
  const Row stored = site.database.find(schema_.name, key).value_or(Row());
  const Row before = withKey(stored, schema_, key);

  Row record;
  for (const auto& [column, value] : shown)
    if (!column.startsWith('_')) record.append(column, value);
  for (const FieldSpec* field : spec_.allFields())
    if (!field->name().startsWith('_'))
      fitField(*field, site.model(from), shownIn(site.database, site.model(panel), before), stored.isEmpty(), record);

  const Shown after{site.database, site.model(panel), [&](const QString& column) {
                      return record.has(column) ? record.value(column) : before.value(column);
                    }};
  for (const FieldSpec* field : spec_.allFields())
    if (field->always && !field->name().startsWith('_') && allHold(field->alwaysIf, after))
      record.set(field->name(), field->always(after));
  if (spec_.allPanels->fit)
    if (const QString remark = spec_.allPanels->fit(record, {site, from, panel, stored, shown}); !remark.isEmpty())
      remarks_[remark] += QString::number(panel);
  if (const QString fault = spec_.faultOfNumbers(record, after); !fault.isEmpty())
    throw Refusal{QString("Drovanteer %1 can't take this record:\n%2").arg(panel).arg(fault)};
  return record;
}

// The target is the other panel's record as it is stored.
void AllPanelsSave::fitField(const FieldSpec& field, PanelModel from, const Shown& target, bool isNew,
                             Row& record) const {
  const bool hasIt = field.models.testFlag(target.model);
  const Row initial = isNew && hasIt ? field.defaultIn(target) : Row();
  const bool isCopied = hasIt && field.models.testFlag(from);
  for (const QString& column : field.columns) {
    const QVariant own = !hasIt && field.emptyWhenDisabled ? QVariant()
                         : isNew                           ? initial.value(column)
                                                           : target.value(column);
    if (field.boxes.empty()) {
      if (!isCopied) record.set(column, own);
      continue;
    }
    quint32 copied = 0;  // bits without a box are the panel's own too
    for (const FieldSpec* other : spec_.allFields())
      if (other->models.testFlag(from) && other->models.testFlag(target.model))
        copied |= other->bitsOf(column) & ~other->bitsOf(column, PanelModelSet{from, target.model});
    const quint32 bits = (quint32(record.integer(column)) & copied) | (own.toUInt() & ~copied);
    record.set(column, bits == 0 && copied == 0 ? own : int(bits));
  }
}

void AllPanelsSave::tellRemarks() {
  QStringList texts;
  for (auto remark = remarks_.cbegin(); remark != remarks_.cend(); ++remark)
    texts += remark.key().arg(remark.value().join(", "));
  if (!texts.isEmpty()) window_.inform(texts.join("\n\n"));
}
