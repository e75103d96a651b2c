#pragma once

#include "windows/editor/EditorWindow.h"

// Records of a panel that go by another one.
struct Followers {
  QString name;  // "Inputs"
  const char* table;
  std::function<bool(const Row& record)> follow;
};

// Asks before a record is deleted, and names those that it leaves with nothing to go by.
void confirmDeleteInUse(EditorWindow& editor, int panel, const std::vector<Followers>& followers);
