#include "panel/codecs/Codecs.h"

// Doors or floors that users may pass, each in its time zone. A group is one record of any length: its number, then
// pairs of door and time zone. ITEMS are these pairs; they are stored in a table of their own.

namespace {

class GroupCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 protected:
  virtual QString itemTable() const = 0;
  virtual bool isInRecord(int /*item*/) const { return true; }  // may stand in records of this code
  virtual bool exists(int /*item*/) const { return true; }

  QByteArray encode(const Row& group) override {
    ByteWriter items;
    for (const Row& item : storedItems(group.integer("DEVICENO")))
      if (const int number = item.integer("SUBDEVNO"); isInRecord(number) && exists(number))
        items.byte(number).byte(item.integer("TIMEZONE"));
    return RecordCodec::encode(Row(group).set("ITEMS", items.data()));
  }

  void received(Row& group, CodecOutcome& outcome) override {
    const int number = group.integer("DEVICENO");
    const QByteArray bytes = group.bytes("ITEMS");
    group.remove("ITEMS");
    ByteReader items(bytes);
    QSet<int> confirmed;
    while (const auto item = items.byte()) {
      if (!exists(*item)) continue;
      confirmed.insert(*item);
      if (const auto timeZone = items.byte())
        outcome.changes.push_back(
            {.table = itemTable(), .row = itemKey(number, *item).set("TIMEZONE", *timeZone).set("TAG", false)});
    }
    for (const Row& old : storedItems(number))
      if (const int item = old.integer("SUBDEVNO"); isInRecord(item) && !confirmed.contains(item))
        outcome.changes.push_back({.kind = RecordChange::Delete, .table = itemTable(), .row = itemKey(number, item)});
  }

  CodecRequest complete() override {
    CodecRequest request = RecordCodec::complete();
    for (const Row& group : rows_.rows(spec_.table, {panel_.system, panel_.number}))
      if (group.boolean("TAG"))
        request.changes.push_back(
            {.kind = RecordChange::Delete, .table = itemTable(), .row = deviceKey(group.integer("DEVICENO"))});
    return request;
  }

 private:
  Rows storedItems(int group) const { return rows_.rows(itemTable(), {panel_.system, panel_.number, group}); }
  Row itemKey(int group, int item) const { return deviceKey(group).set("SUBDEVNO", item); }
};

// Doors up to 64 and those above are separate records of one group, each a record type. A third type stands for the
// whole group.
class DoorGroupCodec : public GroupCodec {
 public:
  using GroupCodec::GroupCodec;

  CodecOutcome reply(quint8 command, QByteArrayView data) override {
    CodecOutcome outcome = GroupCodec::reply(command, data);
    for (Command& descriptions : outcome.followUps) descriptions.record = RecordType::DoorGroupLow;
    return outcome;
  }

 private:
  bool isWhole() const { return spec_.record == RecordType::DoorGroup; }
  QString itemTable() const override { return "DOORGRPI"; }
  bool isInRecord(int door) const override { return (door > 64) == (spec_.record == RecordType::DoorGroupHigh); }
  bool exists(int door) const override {
    return rows_.find(isArmingStation(door) ? "RAS" : "DOOR", {panel_.system, panel_.number, door}).has_value();
  }

  CodecRequest upload() override {
    if (!isWhole()) return GroupCodec::upload();
    CodecRequest request = bothHalves();
    request.followUps.push_back(
        {.request = RequestType::UploadComplete, .record = RecordType::DoorGroup, .panel = panel_.number});
    return request;
  }
  CodecRequest download() override {
    if (!isWhole()) return {.payload = GroupCodec::download().payload};
    return stored(deviceKey(command_.first)) ? withDescriptions(RequestType::DownloadDescription) : CodecRequest();
  }
  CodecRequest deleteRecord() override {
    if (!isWhole()) return {.payload = GroupCodec::deleteRecord().payload};
    return withDescriptions(RequestType::DeleteDescription);
  }

  CodecRequest bothHalves() const {
    Command low{command_};
    low.record = RecordType::DoorGroupLow;
    low.description.clear();
    CodecRequest request{.followUps = {low}};
    if (panel_.model != PanelModel::V8) {
      request.followUps.push_back(low);
      request.followUps.back().record = RecordType::DoorGroupHigh;
    }
    return request;
  }
  CodecRequest withDescriptions(RequestType descriptions) const {
    CodecRequest request = bothHalves();
    if (holdsDescriptions()) {
      request.followUps.push_back(request.followUps.front());
      request.followUps.back().request = descriptions;
    }
    return request;
  }
};

CodecSpec doorGroups(RecordType type, quint8 code) {
  return {
      .record = type,
      .code = code,
      .table = "DOORGRP",
      .layout = {number("DEVICENO"), blob("ITEMS", 0)},
      .replyHasLength = true,
      .descriptions = 0x13,
      .codec = makeA<DoorGroupCodec>,
  };
}

class FloorGroupCodec : public GroupCodec {
 public:
  using GroupCodec::GroupCodec;

 private:
  QString itemTable() const override { return "FLRGRPI"; }

  // The floors of a group must exist.
  void received(Row& group, CodecOutcome& outcome) override {
    const size_t before = outcome.changes.size();
    GroupCodec::received(group, outcome);
    for (size_t i = before, end = outcome.changes.size(); i < end; ++i) {
      if (outcome.changes[i].kind != RecordChange::Store) continue;
      const int floor = outcome.changes[i].row.integer("SUBDEVNO");
      outcome.changes.push_back({.kind = RecordChange::Add,
                                 .table = "FLOOR",
                                 .row = deviceKey(floor).set("DESCRIPTION", QString("floor %1").arg(floor))});
    }
  }
};

}  // namespace

const CodecSpec TCmdDoorGrp = doorGroups(RecordType::DoorGroup, 0);
const CodecSpec TCmdDoorGrpLow = doorGroups(RecordType::DoorGroupLow, 0x13);
const CodecSpec TCmdDoorGrpHigh = doorGroups(RecordType::DoorGroupHigh, 0x71);

const CodecSpec TCmdFloorGrp{
    .record = RecordType::FloorGroup,
    .code = 0x15,
    .table = "FLOORGRP",
    .layout = {number("DEVICENO"), blob("ITEMS", 0)},
    .replyHasLength = true,
    .descriptions = 0x15,
    .codec = makeA<FloorGroupCodec>,
};
