#include "panel/codecs/RecordCodec.h"

#include <stdexcept>

#include "core/records/UnseenRecords.h"
#include "core/work/TextWords.h"

namespace {

constexpr int kDescriptionCharacters = 30;

// The request that does with a description what this one does with the record.
std::optional<RequestType> descriptionRequest(RequestType request) {
  switch (request) {
    case RequestType::Upload:
      return RequestType::UploadDescription;
    case RequestType::Download:
      return RequestType::DownloadDescription;
    case RequestType::Delete:
      return RequestType::DeleteDescription;
    default:
      return std::nullopt;
  }
}

}  // namespace

// What we send.

CodecRequest RecordCodec::BuildCommand() {
  if (command_.request == RequestType::UploadComplete) return DoComplete();
  if (!spec_.models.testFlag(panel_.model) || !isSent()) return {};
  if (spec_.onlyDescriptions.testFlag(panel_.model)) {
    const auto instead = descriptionRequest(command_.request);
    if (!instead) return description();
    CodecRequest request;
    follow(request.followUps, *instead, command_.first, command_.last);
    return request;
  }
  switch (command_.request) {
    case RequestType::Upload:
      return upload();
    case RequestType::Download:
      return download();
    case RequestType::Delete:
      return deleteRecord();
    case RequestType::Status:
      return requestStatus();
    case RequestType::UploadDescription:
    case RequestType::DownloadDescription:
    case RequestType::DeleteDescription:
      return description();
    case RequestType::UploadDoorTrigger:
    case RequestType::DownloadDoorTrigger:
    case RequestType::DeleteDoorTrigger:
      return doorTrigger();
    default:
      return control();
  }
}

CodecRequest RecordCodec::upload() {
  if (!spec_.code) return {};
  ByteWriter out;
  out.byte(kRequestRecords).byte(spec_.code).bytes(numberBytes(command_.first)).bytes(numberBytes(command_.last));
  if (spec_.uploadNumbers > 0) out.byte(command_.first);
  if (spec_.uploadNumbers > 1) out.byte(command_.last);
  return {.payload = toExpander(out.data())};
}

CodecRequest RecordCodec::download() {
  const auto record = spec_.code ? stored(deviceKey(command_.first)) : std::nullopt;
  if (!record) return {};
  CodecRequest request{.payload = toExpander(ByteWriter().byte(spec_.code).bytes(encode(*record)).data())};
  if (spec_.descriptions) follow(request.followUps, RequestType::DownloadDescription, command_.first, command_.last);
  if (spec_.doorTriggers) follow(request.followUps, RequestType::DownloadDoorTrigger, command_.first, command_.last);
  return request;
}

CodecRequest RecordCodec::deleteRecord() {
  if (!spec_.code || !spec_.hasDelete) return {};
  ByteWriter out;
  out.byte(spec_.code);
  if (spec_.deletedAs)
    out.bytes(encode(*spec_.deletedAs));
  else if (command_.first == 0)  // all of them
    out.zeros(spec_.layout.only(numberField()).size(panel_.model));
  else
    out.bytes(numberBytes(command_.first));

  CodecRequest request{.payload = toExpander(out.data())};
  if (spec_.descriptions) follow(request.followUps, RequestType::DeleteDescription, command_.first, command_.last);
  if (spec_.doorTriggers) follow(request.followUps, RequestType::DeleteDoorTrigger, command_.first, command_.last);
  return request;
}

CodecRequest RecordCodec::requestStatus() {
  const StatusBytes& status = spec_.status;
  if (!status.request) return {};
  ByteWriter out;
  out.byte(status.request).number(command_.first, status.numberBytes);
  if (status.withLast) out.number(command_.last, status.numberBytes);
  return {.payload = toExpander(out.data())};
}

CodecRequest RecordCodec::control() {
  for (const ControlBytes& control : spec_.controls) {
    if (control.request != command_.request) continue;
    ByteWriter out;
    out.byte(control.command);
    if (control.code) out.byte(*control.code);
    out.bytes(numberBytes(command_.first));
    if (control.withLast) out.byte(command_.last);
    return {.payload = out.data()};
  }
  return {};
}

CodecRequest RecordCodec::DoComplete() {
  if (spec_.table.isEmpty() || spec_.staysAfterUpload) return {};
  // After a conversion such names are only here, until they have been downloaded.
  if (spec_.onlyDescriptions.testFlag(panel_.model))
    if (const auto panel = rows_.find("DROVA", {panel_.system, panel_.number});
        panel && !panel->boolean("DOWNLOADEDNAMES", true))
      return {};
  return {.changes = {{.kind = RecordChange::Delete, .table = spec_.table, .row = panelKey(), .unconfirmed = true}}};
}

CodecRequest RecordCodec::description() const {
  if (!spec_.descriptions) return {};
  ByteWriter out;
  if (command_.request == RequestType::UploadDescription) {
    out.byte(kRequestRecords).byte(kDescription).byte(spec_.descriptions).word(command_.first).word(command_.last);
    return {.payload = out.data()};
  }
  if (command_.request == RequestType::DownloadDescription) {
    const auto record = stored(deviceKey(command_.first));
    return {.payload = record ? describe(command_.first, record->text("DESCRIPTION")) : QByteArray()};
  }
  if (command_.request != RequestType::DeleteDescription) return {};
  out.byte(kDescription).byte(spec_.descriptions).word(command_.first);
  return {.payload = out.data()};
}

CodecRequest RecordCodec::doorTrigger() const {
  if (!spec_.doorTriggers) return {};
  ByteWriter out;
  if (command_.request == RequestType::UploadDoorTrigger) {
    out.byte(kRequestRecords).byte(kDoorTrigger).byte(command_.first).byte(command_.last);
    return {.payload = out.data()};
  }
  out.byte(kDoorTrigger).byte(command_.first);
  if (command_.request == RequestType::DownloadDoorTrigger) {
    const auto record = stored(deviceKey(command_.first));
    if (!record) return {};
    out.byte(record->integer("DOOREVENTFLAG2")).word(record->integer("ACTIVETIME"));
  }
  return {.payload = out.data()};
}

// What panels answer.

CodecOutcome RecordCodec::ProcessResp(quint8 command, QByteArrayView data) {
  if (spec_.status.reply && command == spec_.status.reply) return statusReply(data);
  if (spec_.descriptions && command == kDescription) return ProcessDescriptionReply(data);
  const bool isOurs = command == kBlock ? spec_.blocks && spec_.key != RecordKey::Panel
                                        : command == spec_.code || command == kDoorTrigger;
  if (!isOurs) return {.understood = false};

  const Records records = split(command, data);
  if (spec_.doorTriggers && records.code == kDoorTrigger) return ProcessDoorEventFlagTriggerReply(records.each);
  if (spec_.code && records.code == spec_.code) return recordReply(records.each);
  return {.understood = false};
}

// A reply is one record, or a block of them: record code, length of each, records.
RecordCodec::Records RecordCodec::split(quint8 command, QByteArrayView data) const {
  if (command != kBlock) return {command, {data}};
  ByteReader in(data);
  const auto code = in.byte();
  const int length = in.byte().value_or(0);
  if (length == 0) throw std::runtime_error("The panel sent a block of records without their length.");

  const bool asLayout = code == spec_.code && !spec_.replyHasLength;
  const int step = asLayout ? std::min(length, spec_.layout.size(panel_.model)) : length;
  Records records{*code, {}};
  for (qsizetype count = in.left() / length; count > 0; --count) records.each.push_back(*in.bytes(step));
  return records;
}

CodecOutcome RecordCodec::recordReply(const std::vector<QByteArrayView>& records) {
  CodecOutcome outcome{.understood = false};
  QList<int> events;
  int first = 0, last = 0;
  int count = 0;
  for (const QByteArrayView bytes : records) {
    if (bytes.isEmpty() || (spec_.wholeOnly && bytes.size() != spec_.layout.size(panel_.model))) continue;
    Row record = panelKey();
    if (spec_.key == RecordKey::SubDevice) record.set("DEVICENO", command_.master);
    if (spec_.key == RecordKey::Counted) record.set("DEVICENO", command_.first + count++);
    record.set("TAG", false);
    record = decode(bytes, std::move(record));
    if (spec_.key != RecordKey::Panel) {
      if (!record.has(numberField())) continue;
      last = record.integer(numberField());
      if (!outcome.understood) first = last;
    }
    outcome.understood = true;
    if (spec_.zeroIsNone && last == 0) continue;

    if (spec_.layout.hasTexts())
      if (const auto old = stored(record)) spec_.layout.keepLongerTexts(record, *old, panel_.model);
    if (!spec_.textWord.isEmpty()) describeByTextWord(record);
    received(record, outcome);
    events += eventsOf(record);
    outcome.changes.push_back({.table = spec_.table, .row = std::move(record)});
  }
  outcome.lastDevice = spec_.key == RecordKey::Panel ? command_.last : spec_.oneByOne ? command_.first : last;
  if (!outcome.understood) return outcome;
  AddNewEvents(events, outcome);
  if (spec_.descriptions) follow(outcome.followUps, RequestType::UploadDescription, first, last);
  if (spec_.doorTriggers) follow(outcome.followUps, RequestType::UploadDoorTrigger, first, last);
  return outcome;
}

// Device, length, text; and the next.
CodecOutcome RecordCodec::ProcessDescriptionReply(QByteArrayView data) {
  ByteReader in(data);
  CodecOutcome outcome{.understood = in.byte() == spec_.descriptions};
  while (outcome.understood) {
    const auto device = in.word();
    const auto length = in.byte();
    const auto text = length ? in.bytes(*length) : std::nullopt;
    if (!text) break;
    outcome.lastDevice = *device;
    if (!text->isEmpty()) receivedDescription(*device, QString::fromLatin1(*text), outcome);
  }
  return outcome;
}

// A record of which only the name is known here would be emptied in the panel as soon as somebody changes that. So the
// record comes first, and its name behind it.
void RecordCodec::receivedDescription(int device, const QString& text, CodecOutcome& outcome) {
  Row record = deviceKey(device).set("TAG", false);
  const auto old = stored(record);
  if (!old && !spec_.onlyDescriptions.testFlag(panel_.model)) return fetch(device, outcome.followUps);
  if (!old || !isLonger(old->text("DESCRIPTION"), text)) record.set("DESCRIPTION", text);
  outcome.changes.push_back({.table = spec_.table, .row = record});
}

void RecordCodec::fetch(int device, std::vector<Command>& followUps) const {
  const bool isNext = !spec_.expander && !followUps.empty() && followUps.back().last == device - 1;
  if (isNext)
    followUps.back().last = device;
  else
    follow(followUps, RequestType::Upload, device, device);
}

// A reply may hold arming stations and doors, whichever of them were asked for. Those that aren't stored here get
// theirs with their record: a door with nothing else would be emptied in the panel by the next change.
CodecOutcome RecordCodec::ProcessDoorEventFlagTriggerReply(const std::vector<QByteArrayView>& records) {
  static const RecordLayout layout = {number("DEVICENO"), number("DOOREVENTFLAG2"), number("ACTIVETIME").bytes(2)};
  CodecOutcome outcome{.understood = false};
  for (const QByteArrayView bytes : records) {
    const Row record = layout.decode(bytes, panel_.model, panelKey());
    if (!record.has("DEVICENO")) continue;
    outcome.understood = true;
    outcome.lastDevice = record.integer("DEVICENO");
    AddNewEvents({record.integer("DOOREVENTFLAG2")}, outcome);
    outcome.changes.push_back(
        {.kind = RecordChange::Update, .table = isArmingStation(outcome.lastDevice) ? "RAS" : "DOOR", .row = record});
  }
  return outcome;
}

CodecOutcome RecordCodec::statusReply(QByteArrayView data) {
  ByteReader in(data);
  const auto first = in.number(spec_.status.numberBytes);
  if (!first) throw std::runtime_error("The panel sent a status without a device number.");
  CodecOutcome outcome;
  int device = int(*first);
  while (const auto state = in.bytes(spec_.status.stateBytes)) {
    outcome.statusReplies << statusOf(device++, *state);
    if (!spec_.status.withLast) break;
  }
  outcome.understood = !outcome.statusReplies.isEmpty();
  outcome.lastDevice = device - 1;
  return outcome;
}

// A download brings its event flags to the panel: they get their names then. And what an editor had merely filled in is
// the panel's own now, so that no later download asks about it.
CodecOutcome RecordCodec::AckReceived() {
  CodecOutcome outcome;
  if (command_.request != RequestType::Download || spec_.table.isEmpty()) return outcome;
  const Row key = deviceKey(command_.first);
  const auto record = stored(key);
  if (!record) return outcome;
  AddNewEvents(eventsOf(*record), outcome);
  if (isFilledIn(spec_.record) && record->isNothing("TAG"))  // not what is a small part of such a record
    outcome.changes.push_back({.kind = RecordChange::Update, .table = spec_.table, .row = Row(key).set("TAG", false)});
  return outcome;
}

// Tools.

Row RecordCodec::deviceKey(int device) const {
  Row key = panelKey();
  if (spec_.key == RecordKey::SubDevice) key.set("DEVICENO", command_.master);
  if (spec_.key != RecordKey::Panel) key.set(numberField(), device);
  return key;
}

std::optional<Row> RecordCodec::stored(const Row& key) const {
  QVariantList values{panel_.system, panel_.number};
  if (spec_.key != RecordKey::Panel) values << key.value("DEVICENO");
  if (spec_.key == RecordKey::SubDevice) values << key.value("SUBDEVICENO");
  return rows_.find(spec_.table, values);
}

Row RecordCodec::decodePart(const RecordLayout& part, QByteArrayView bytes, Row record) const {
  record = part.decode(bytes, panel_.model, std::move(record));
  if (const auto old = stored(record)) part.keepLongerTexts(record, *old, panel_.model);
  return record;
}

Row RecordCodec::afterChange(const Row& record) const {
  Row after = stored(record).value_or(Row());
  after.merge(record);
  return after;
}

QByteArray RecordCodec::numberBytes(int device) const {
  return spec_.layout.only(numberField()).encode({{numberField(), device}}, panel_.model);
}

void RecordCodec::follow(std::vector<Command>& followUps, RequestType request, int first, int last) const {
  if (!holdsDescriptions()) return;
  followUps.push_back(
      {.request = request, .record = spec_.record, .panel = panel_.number, .first = first, .last = last});
}

void RecordCodec::sendAgain(std::vector<Command>& followUps, RecordType type,
                            const std::vector<RequestType>& requests) const {
  if (!holdsDescriptions()) return;
  const RecordTypeInfo& info = recordType(type);
  for (const Row& record : rows_.rows(info.table, {panel_.system, panel_.number}))
    if (const int number = record.integer("DEVICENO"); info.numbers(panel_.model).contains(number))
      for (const RequestType request : requests)
        followUps.push_back(
            {.request = request, .record = type, .panel = panel_.number, .first = number, .last = number});
}

void RecordCodec::nameEvent(int event, const QString& name, CodecOutcome& outcome) {
  if (event == 0 || namedEvents_.contains(event)) return;
  namedEvents_.insert(event);
  outcome.changes.push_back({.kind = RecordChange::Add,
                             .table = "EVNTDSC",
                             .row = panelKey().set("DEVICENO", event).set("DESCRIPTION", name)});
}

QList<int> RecordCodec::eventsOf(const Row& record) const {
  QList<int> events;
  for (const QString& field : eventFields(record)) events << record.integer(field);
  return events;
}

void RecordCodec::AddNewEvents(const QList<int>& events, CodecOutcome& outcome) {
  for (const int event : events) nameEvent(event, QString("Event %1").arg(event), outcome);
}

QByteArray RecordCodec::statusOf(int device, QByteArrayView state) const {
  return ByteWriter().byte(quint8(spec_.record)).word(panel_.number).word(device).bytes(state).data();
}

int RecordCodec::expanderAddress() const {
  return spec_.expander(command_) + (panel_.model == PanelModel::V8 ? 0x20 : 0x7F);
}

QByteArray RecordCodec::toExpander(const QByteArray& payload) const {
  return spec_.expander && spec_.expander(command_) ? routed(expanderAddress(), payload) : payload;
}

QByteArray RecordCodec::routed(int address, const QByteArray& payload) {
  ByteWriter out;
  out.byte(kToExpander).byte(address).byte(kToExpanderBus).byte(payload.size() + 2).byte(0);
  out.byte(quint8(payload[0])).byte(payload.size() - 1).bytes(payload.sliced(1));
  return out.data();
}

QByteArray RecordCodec::describe(int device, const QString& text) const {
  const QByteArray characters = panelText(text, kDescriptionCharacters);
  ByteWriter out;
  out.byte(kDescription).byte(spec_.descriptions).word(device).byte(characters.size()).bytes(characters);
  return out.data();
}

bool RecordCodec::isLonger(const QString& stored, const QString& received) {
  return panelText(stored, kDescriptionCharacters) == received.toLatin1();
}

void RecordCodec::describeByTextWord(Row& record) const {
  const bool came = record.has(spec_.textWord);
  if (holdsDescriptions())
    record.setNothing(spec_.textWord);
  else
    record.set("DESCRIPTION", textWord((came ? record : afterChange(record)).value(spec_.textWord)).trimmed());
}

QString RecordCodec::textWord(const QVariant& number) const {
  const FindRow find = [this](const QString& table, const QVariantList& key) { return rows_.find(table, key); };
  return number.isNull() ? QString() : GetTextWordText(find, panel_.system, panel_.number, number.toInt());
}
