#pragma once

#include <QByteArray>
#include <QVariant>
#include <vector>

// JSON text in the order in which it is given, which Qt's own writer doesn't keep: a member or an element on each line,
// two blanks for each level, CR LF. Elements of a list have no name.
class JsonWriter {
 public:
  void beginObject(const char* name = nullptr) { begin(name, '{', '}'); }
  void beginList(const char* name = nullptr) { begin(name, '[', ']'); }
  void end();

  void value(const char* name, const QVariant& value);  // nothing, a Boolean, a whole number or a text

  QByteArray take() { return std::exchange(text_, {}); }  // what was written since the last time

 private:
  struct Level {
    char closing;
    bool isEmpty = true;
  };

  void begin(const char* name, char opening, char closing);
  void next(const char* name);
  void newLine();
  void quote(QByteArrayView utf8);

  QByteArray text_;
  std::vector<Level> levels_;
};
