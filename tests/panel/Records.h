#pragma once

#include <map>
#include <optional>
#include <tuple>
#include <vector>

#include "core/records/PanelModel.h"
#include "panel/Wire.h"

class QDataStream;

namespace sim {

// What a panel was programmed with: the bytes as they were written, by record code and device. Records of an expander
// lie under its node address.
class Records {
 public:
  explicit Records(PanelModel model) : isV8_(model == PanelModel::V8) {}

  static bool isRecordCode(quint8 code);

  PanelFrame upload(const QByteArray& request, quint8 node = 0) const;
  PanelFrame write(quint8 code, const QByteArray& data, quint8 node = 0);  // without content: deletes

  void put(quint8 code, int device, const QByteArray& record, quint8 node = 0) {
    records_[{node, code, device}] = record;
  }
  std::optional<QByteArray> find(quint8 code, int device = 0, quint8 node = 0) const;
  std::vector<int> devices(quint8 code) const;
  QByteArray description(quint8 code, int device) const;

  void save(QDataStream& out) const;
  void load(QDataStream& in);

  // Keeps an event in the alarm or access buffer, where it can be read back.
  void remember(const QByteArray& event);

 private:
  using Key = std::tuple<quint8, quint8, int>;  // node, code, device

  struct Range {
    int first = 0;
    int last = 0;
  };
  struct Ring {
    int oldest = 0;
    int next = 0;
  };

  int numberWidth(quint8 code) const;
  std::optional<Range> wanted(quint8 code, const QByteArray& numbers) const;
  int deviceOf(quint8 code, const QByteArray& record) const;
  bool fitsBlock(quint8 code, qsizetype length) const;
  PanelFrame descriptions(const QByteArray& request) const;
  PanelFrame describe(const QByteArray& data);

  const bool isV8_;
  std::map<Key, QByteArray> records_;
  std::map<std::pair<quint8, int>, QByteArray> descriptions_;
  std::map<quint8, Ring> rings_;
};

}  // namespace sim
