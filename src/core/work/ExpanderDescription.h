#pragma once

#include <QVariantList>

class TMyDatabase;

// A door or lift controller is an expander, and the two records have one name. Gives it to those of them that exist;
// the key is system, panel and number.
void describeExpanderAndController(TMyDatabase& database, const QVariantList& key, const QVariant& description);
