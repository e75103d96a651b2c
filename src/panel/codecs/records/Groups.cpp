#include "core/site/queue/UploadMarks.h"
#include "panel/codecs/PanelFrame.h"
#include "panel/codecs/RecordCodec.h"

namespace {

// What belongs to a group is stored in a table of its own.
class GroupCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 protected:
  virtual QString itemTable() const = 0;

  Rows storedItems(int group) const { return rows_.rows(itemTable(), {panel_.system, panel_.number, group}); }

  virtual bool mayBeEmpty() const { return true; }

  CodecRequest DoComplete() override {
    CodecRequest request;
    for (const Row& group : rows_.rows(spec_.table, {panel_.system, panel_.number})) {
      const int number = group.integer("DEVICENO");
      if (!group.boolean("TAG") || (!mayBeEmpty() && storedItems(number).empty())) continue;
      for (const QString& table : {spec_.table, itemTable()})
        request.changes.push_back({.kind = RecordChange::Delete, .table = table, .row = deviceKey(number)});
    }
    return request;
  }
};

// Doors or floors that users may pass, each in its time zone. A group is one record of any length: its number, then
// pairs of door and time zone, which are the ITEMS. The number alone deletes it, so panels have no empty groups.
class AccessGroupCodec : public GroupCodec {
 public:
  using GroupCodec::GroupCodec;

 protected:
  virtual bool isInRecord(int /*item*/) const { return true; }  // may stand in records of this code

  bool mayBeEmpty() const override { return false; }

  QByteArray encode(const Row& group) override {
    ByteWriter items;
    for (const Row& item : storedItems(group.integer("DEVICENO")))
      if (const int number = item.integer("SUBDEVNO"); isInRecord(number))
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
      const auto timeZone = items.byte();
      confirmed.insert(*item);
      if (timeZone && isInRecord(*item))
        outcome.changes.push_back(
            {.table = itemTable(), .row = itemKey(number, *item).set("TIMEZONE", *timeZone).set("TAG", false)});
    }
    removeItems(
        number, [&](int item) { return isInRecord(item) && !confirmed.contains(item); }, outcome);
  }

  void removeItems(int group, const std::function<bool(int item)>& isGone, CodecOutcome& outcome) const {
    for (const Row& old : storedItems(group))
      if (const int item = old.integer("SUBDEVNO"); isGone(item))
        outcome.changes.push_back({.kind = RecordChange::Delete, .table = itemTable(), .row = itemKey(group, item)});
  }

 private:
  Row itemKey(int group, int item) const { return deviceKey(group).set("SUBDEVNO", item); }
};

// Doors up to 64 and those above are separate records of one group, each a record type. A third type stands for the
// whole group.
class DoorGroupCodec : public AccessGroupCodec {
 public:
  using AccessGroupCodec::AccessGroupCodec;

  CodecOutcome ProcessResp(quint8 command, QByteArrayView data) override {
    CodecOutcome outcome = GroupCodec::ProcessResp(command, data);
    for (Command& next : outcome.followUps)
      next.record = next.request == RequestType::Upload ? RecordType::DoorGroup : RecordType::DoorGroupLow;
    if (!brought_.empty()) emptyMissing(outcome.lastDevice, outcome);
    return outcome;
  }
  CodecOutcome AckReceived() override {
    CodecOutcome outcome = GroupCodec::AckReceived();
    emptyMissing(command_.last, outcome);
    return outcome;
  }
  CodecOutcome NakReceived(quint8 code) override {
    CodecOutcome outcome;
    if (code == RC_NoData) emptyMissing(command_.last, outcome);
    return outcome;
  }

 private:
  // A group without doors in one half has no record there, and no answer names it. While an upload of all marks it, it
  // is known only after the second half whether the panel has it at all.
  void emptyMissing(int last, CodecOutcome& outcome) const {
    if (isWhole() || command_.request != RequestType::Upload) return;
    for (const Row& group : rows_.rows(spec_.table, {panel_.system, panel_.number}))
      if (const int number = group.integer("DEVICENO"); number >= command_.first &&
                                                        number <= std::min(last, command_.last) &&
                                                        !brought_.contains(number) && !group.boolean("TAG"))
        removeItems(
            number, [this](int door) { return isInRecord(door); }, outcome);
  }

  void received(Row& group, CodecOutcome& outcome) override {
    AccessGroupCodec::received(group, outcome);
    const int number = group.integer("DEVICENO");
    brought_.insert(number);
    const auto before = stored(deviceKey(number));
    const bool isWithoutLowDoors = spec_.record == RecordType::DoorGroupHigh && before && before->boolean("TAG");
    if (isWithoutLowDoors)
      removeItems(
          number, [this](int door) { return !isInRecord(door); }, outcome);
  }

  bool isWhole() const { return spec_.record == RecordType::DoorGroup; }
  QString itemTable() const override { return "DOORGRPI"; }
  bool isInRecord(int door) const override {
    return (spec_.record == RecordType::DoorGroupHigh ? NumberRange{65, 128} : NumberRange{1, 64}).contains(door);
  }

  CodecRequest upload() override {
    if (!isWhole()) return GroupCodec::upload();
    CodecRequest request = bothHalves();
    const NumberRange all = recordType(RecordType::DoorGroup).numbers(panel_.model);
    const bool isOfAll = command_.first <= all.first && command_.last >= all.last;
    request.followUps.push_back({.request = RequestType::UploadComplete,
                                 .record = RecordType::DoorGroup,
                                 .panel = panel_.number,
                                 .data = isOfAll ? QString() : kGivenUpUpload});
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

  std::set<int> brought_;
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

class FloorGroupCodec : public AccessGroupCodec {
 public:
  using AccessGroupCodec::AccessGroupCodec;

 private:
  QString itemTable() const override { return "FLRGRPI"; }

  // The floors of a group must exist.
  void received(Row& group, CodecOutcome& outcome) override {
    const size_t before = outcome.changes.size();
    AccessGroupCodec::received(group, outcome);
    for (size_t i = before, end = outcome.changes.size(); i < end; ++i) {
      if (outcome.changes[i].kind != RecordChange::Store) continue;
      const int floor = outcome.changes[i].row.integer("SUBDEVNO");
      outcome.changes.push_back({.kind = RecordChange::Add,
                                 .table = "FLOOR",
                                 .row = deviceKey(floor).set("DESCRIPTION", QString("floor %1").arg(floor))});
    }
  }
};

// Areas of a panel and what may be done with each of them. They travel as bits: who belongs to the group, then who has
// which right.
class AreaGroupCodec : public GroupCodec {
 public:
  using GroupCodec::GroupCodec;

  static constexpr int kBytes = 13;
  static constexpr const char* kMembers = "MEMBERS";
  static constexpr const char* kRights[] = {"ARM", "DISARM", "RESET", "TIME"};

 private:
  static constexpr int kAreas = 99;
  static constexpr int kHighestArea = 105;  // that may be stored

  QString itemTable() const override { return "AREAGROUPAREAS"; }

  static bool isSet(const QByteArray& bits, int area) { return bits[(area - 1) / 8] >> (area - 1) % 8 & 1; }

  QByteArray encode(const Row& group) override {
    Row sent = group;
    const auto add = [&](const char* field, int area) {
      QByteArray bits = sent.bytes(field).leftJustified(kBytes, '\0');
      bits[(area - 1) / 8] = char(bits[(area - 1) / 8] | 1 << (area - 1) % 8);
      sent.set(field, bits);
    };
    for (const Row& item : storedItems(group.integer("DEVICENO"))) {
      const int area = item.integer("AREANO");
      if (area < 1 || area > kHighestArea) throw RangeError("There is no area " + std::to_string(area));
      if (area > kAreas) continue;
      add(kMembers, area);
      for (const char* right : kRights)
        if (item.boolean(right)) add(right, area);
    }
    return RecordCodec::encode(sent);
  }

  void received(Row& group, CodecOutcome& outcome) override {
    const Row bits = group;
    group.remove(kMembers);
    for (const char* right : kRights) group.remove(right);
    if (!bits.has(kMembers)) return;

    const int number = group.integer("DEVICENO");
    for (int area = 1; area <= kAreas; ++area) {
      if (!isSet(bits.bytes(kMembers), area)) continue;
      Row item = deviceKey(number).set("AREANO", area);
      for (const char* right : kRights)
        if (bits.has(right)) item.set(right, isSet(bits.bytes(right), area));
      outcome.changes.push_back({.table = itemTable(), .row = std::move(item)});
    }
    for (const Row& old : storedItems(number))
      if (const int area = old.integer("AREANO"); area <= kAreas && !isSet(bits.bytes(kMembers), area))
        outcome.changes.push_back(
            {.kind = RecordChange::Delete, .table = itemTable(), .row = deviceKey(number).set("AREANO", area)});
  }
};

RecordLayout areaBits() {
  RecordLayout layout = blob(AreaGroupCodec::kMembers, AreaGroupCodec::kBytes);
  for (const char* right : AreaGroupCodec::kRights) layout = {layout, blob(right, AreaGroupCodec::kBytes)};
  return layout;
}

}  // namespace

extern const CodecSpec TCmdDoorGrp = doorGroups(RecordType::DoorGroup, 0);
extern const CodecSpec TCmdDoorGrpLow = doorGroups(RecordType::DoorGroupLow, 0x13);
extern const CodecSpec TCmdDoorGrpHigh = doorGroups(RecordType::DoorGroupHigh, 0x71);

extern const CodecSpec TCmdFloorGrp{
    .record = RecordType::FloorGroup,
    .code = 0x15,
    .table = "FLOORGRP",
    .layout = {number("DEVICENO"), blob("ITEMS", 0)},
    .replyHasLength = true,
    .descriptions = 0x15,
    .codec = makeA<FloorGroupCodec>,
};

extern const CodecSpec TCmdAreaGroups{
    .record = RecordType::AreaGroup,
    .code = 0x70,
    .table = "AREAGROUP",
    .layout = {number("DEVICENO"), areaBits()},
    .models = Models::Drovanteer10,
    .replyHasLength = true,
    .descriptions = 0x70,
    .codec = makeA<AreaGroupCodec>,
};
