#pragma once

#include <QLibrary>
#include <optional>

class Workspace;

// A module beside the program, from its InstallDLL to its DeinstallDLL. Calls of what it doesn't offer do nothing.
class SuiteLibrary {
 public:
  std::optional<QString> load(const QString& file, Workspace& workspace);  // nothing, or why it can't be loaded
  void unload();
  bool isLoaded() const { return isLoaded_; }

  template <class Function>
  Function* find(const QString& name) const {
    return isLoaded_ ? reinterpret_cast<Function*>(library_.resolve(qPrintable(name))) : nullptr;
  }
  template <class Function, class... Arguments>
  void call(const QString& name, const Arguments&... arguments) const {
    if (Function* function = find<Function>(name)) function(arguments...);
  }

 private:
  mutable QLibrary library_;
  bool isLoaded_ = false;
};
