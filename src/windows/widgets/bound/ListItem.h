#pragma once

#include <QVariant>
#include <vector>

// An entry of a combo or radio group: what is stored, mostly a number, and what the operator reads.
struct ListItem {
  QVariant value;
  QString text;
};
using ListItems = std::vector<ListItem>;

// Entries numbered from 0.
inline ListItems numbered(std::initializer_list<const char*> texts) {
  ListItems items;
  for (const char* text : texts) items.push_back({int(items.size()), text});
  return items;
}
