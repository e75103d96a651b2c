#include "base/CardFormats.h"
#include "base/PanelTime.h"
#include "core/records/UnseenRecords.h"
#include "core/records/UserAccess.h"
#include "core/users/Cards.h"
#include "core/users/UserGroups.h"
#include "machine/secrets/layoututil.h"
#include "panel/codecs/PanelFrame.h"
#include "panel/codecs/RecordCodec.h"

// Users belong to the whole system. Beside them lies what differs from panel to panel: the groups, three bytes for each
// panel in GROUPS, and the cards. A panel with a memory module keeps a longer record of a user.

namespace {

constexpr quint8 kPlain = 0x17, kWithCard = 0x1D;
constexpr int kPanels = 1024;
constexpr int kLastWithName = 200;  // of those in plain records
constexpr int kNameLength = 16;
constexpr int kHighestNumber = 65535;

// The pieces of a record. Groups and code have no fields of their own.
const RecordLayout kRights = {
    number("DEVICENO").bytes(2),
    numbers("DOORGROUP", "FLOORGROUP"),
    number("ALARMGROUP").offset(-1).sendZeroAs(0).readZero(255),
    bits({{"USERTYPE", 0, 3}, {"USERTRACE", 3}, {"CARDONLY", 4}, {"PRIVILEGED", 5}, {"LONGACCESS", 6}}),
};
const RecordLayout kCode = packedCode("CODE");
const RecordLayout kName = text("NAME", kNameLength);
constexpr int kRightsBytes = 6, kCodeBytes = 6, kCardBytes = 7, kPeriodBytes = 8;

// GROUPS holds alarm, floor and door group.
constexpr const char* kGroups[] = {"ALARMGROUP", "FLOORGROUP", "DOORGROUP"};

QString nameOf(const Row& user) {
  const QString first = user.text("FIRST_NAME"), last = user.text("LAST_NAME");
  return first.isEmpty() ? last : first + ' ' + last;
}

QString undefinedAbove(quint32 number) {
  return number > kHighestNumber ? kUndefinedNumber : QString::number(number);
}

// Raw card data goes backwards: the bytes, then the number of bits.
QByteArray cardBytes(const QString& rawCardData) {
  QByteArray bytes(kCardBytes, '\0');
  const QStringList numbers = rawCardData.split('.', Qt::SkipEmptyParts).mid(0, kCardBytes);
  for (qsizetype i = 0; i < numbers.size(); ++i) {
    bool isNumber = false;
    bytes[kCardBytes - 1 - i] = char(numbers[i].toUInt(&isNumber));
    if (!isNumber) throw RangeError("'" + rawCardData.toStdString() + "' is no raw card data.");
  }
  return bytes;
}
QString rawCardData(QByteArrayView bytes) {
  QStringList numbers;
  for (const char byte : bytes) numbers.prepend(QString::number(quint8(byte)));
  return numbers.join('.');
}

// Whether the panel itself keeps him out now.
bool isOutside(QByteArrayView period) {
  ByteReader in(period);
  const quint32 start = in.number(4).value_or(0), end = in.number(4).value_or(0);
  const QDateTime now = QDateTime::currentDateTime();
  return (start != 0 && now < DecodePanelTime2000(start)) || (end != 0 && DecodePanelTime2000(end) <= now);
}

// A user as the panel tells of him.
struct ToldUser {
  Row rights;                  // with his number and groups
  std::optional<QString> pin;  // as it is stored; nothing when the record ends before it, or before the card
  QByteArray card;             // raw; empty in plain records
  std::optional<QString> name;
  QByteArray period;  // empty when the panel wasn't told when he starts and ends
};

class UserCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

  CodecRequest BuildCommand() override;
  CodecOutcome ProcessResp(quint8 command, QByteArrayView data) override;
  CodecOutcome AckReceived() override { return nobodyThere(); }
  CodecOutcome NakReceived(quint8 code) override { return code == RC_NoData ? nobodyThere() : CodecOutcome(); }

 private:
  bool isV8() const { return panel_.model == PanelModel::V8; }
  quint8 code() const { return panel_.running && !panel_.hasUserMemory ? kPlain : kWithCard; }

  bool mayBeDeletion() const { return command_.data == kMissedChange || command_.data == kAhead; }
  bool keepsPeriod(quint8 code) const {
    return isToldPeriod(rows_.find("ALRMSYS", {panel_.system}), panel_.model, code == kWithCard);
  }
  bool goesWithGroups(const Row& user, const std::optional<Row>& card, bool isToldPeriod) const {
    return getsGroups(user, card, isToldPeriod, QDateTime::currentDateTime());
  }
  Row userKey(int number) const { return {{"SYSTEMNO", panel_.system}, {"DEVICENO", number}}; }
  std::optional<Row> user(int number) const { return rows_.find("USERS", {panel_.system, number}); }
  std::optional<Row> card(int number) const {
    return rows_.find("USERSCARDS", {panel_.system, number, kActiveCard, panel_.number});
  }
  std::optional<Row> ofPanel(const char* table) const { return rows_.find(table, {panel_.system, panel_.number}); }
  bool areUsersUnseen() const { return isUnseen(ofPanel("DROVA").value_or(Row()), RecordType::User); }

  qsizetype placeInGroups() const {
    if (panel_.number < 1 || panel_.number > kPanels) throw RangeError("Users know panels 1 to 1024.");
    return 3 * (panel_.number - 1);
  }

  CodecRequest sendUser(quint8 code, std::optional<UserStatus> newStatus = {}) const;
  CodecRequest deleteUser() const { return {.payload = ByteWriter().byte(code()).word(command_.first).data()}; }
  QByteArray record(const Row& user, quint8 code) const;
  static QByteArray stamp(const QDateTime& moment);

  qsizetype recordLength(quint8 code, int said, qsizetype all) const;
  ToldUser take(quint8 code, QByteArrayView record) const;
  void receive(const ToldUser& told, CodecOutcome& outcome, QStringList& stillLetIn) const;
  CodecOutcome nobodyThere() const;
  QByteArray groupsWith(const Row& rights, const std::optional<Row>& old) const;
  static bool isCalledOtherwise(const Row& known, const QString& name);
  std::optional<Row> cardShutOutElsewhere(int number, QByteArrayView data) const;
  QString shutOutAs(const std::optional<Row>& old, const std::optional<Row>& card, const ToldUser& told) const;
  static void setName(Row& user, const Row& old, const QString& name);
  void setPeriod(Row& user, const Row& old, QByteArrayView period, CodecOutcome& outcome) const;
  void storeCard(int number, const QString& code, QByteArrayView card, CardStatus status, CodecOutcome& outcome) const;
};

CodecRequest UserCodec::BuildCommand() {
  switch (command_.request) {
    case RequestType::Upload:
      return {.payload =
                  ByteWriter().byte(kRequestRecords).byte(code()).word(command_.first).word(command_.last).data()};
    case RequestType::Download:
      return mayBeDeletion() && !user(command_.first) ? deleteUser() : sendUser(code());
    case RequestType::Delete:
      return deleteUser();
    case RequestType::DownloadComplete:
      return {.payload =
                  code() == kPlain ? ByteWriter().byte(kPlain).data() : ByteWriter().byte(kWithCard).byte(1).data()};
    case RequestType::ActivateUser:
      return sendUser(kPlain, UserStatus::Active);
    case RequestType::ActivateUserKvz:
      return sendUser(code(), UserStatus::Active);
    case RequestType::VoidUser:
      return sendUser(kPlain, UserStatus::Void);
    case RequestType::VoidUserKvz:
      return sendUser(code(), UserStatus::Void);
    case RequestType::DownloadUserExpiry:
      return sendUser(kPlain, UserStatus::Expired);
    case RequestType::DownloadUserExpiryKvz:
      return sendUser(code(), UserStatus::Expired);
    default:
      return {};
  }
}

CodecRequest UserCodec::sendUser(quint8 code, std::optional<UserStatus> newStatus) const {
  auto sent = user(command_.first);
  if (!sent) return {};
  CodecRequest request;
  if (newStatus && !isShutOut(*sent)) {
    const QString status = statusText(*newStatus);
    sent->set("STATUS", status);
    request.changes = {
        {.kind = RecordChange::Update, .table = "USERS", .row = userKey(command_.first).set("STATUS", status)}};
  }
  // The panel has him now, whatever an upload has found before.
  if (sent->boolean("TAG"))
    request.changes.push_back(
        {.kind = RecordChange::Update, .table = "USERS", .row = userKey(command_.first).set("TAG", false)});
  request.payload = char(code) + record(*sent, code);
  return request;
}

QByteArray UserCodec::record(const Row& user, quint8 code) const {
  const int number = user.integer("DEVICENO");
  const bool hasCard = code == kWithCard;
  const auto card = this->card(number);

  Row sent = user;
  if (goesWithGroups(user, card, keepsPeriod(code))) {
    const QByteArray groups = user.bytes("GROUPS").mid(placeInGroups(), 3).leftJustified(3, '\0');
    for (int i = 0; i < 3; ++i) sent.set(kGroups[i], int(quint8(groups[i])));
  }

  ByteWriter out;
  out.bytes(kRights.encode(sent, panel_.model));
  if (hasCard || number <= kLastUserWithPin)
    out.bytes(
        kCode.encode({{"CODE", card ? DecodeOperatorPassword(card->text("PINCARDNO")) : QString()}}, panel_.model));
  if (hasCard) out.bytes(cardBytes(card ? card->text("RAWCARDDATA") : QString()));
  if (number <= kLastWithName || (hasCard && !isV8())) out.bytes(kName.encode({{"NAME", nameOf(user)}}, panel_.model));
  if (hasCard && !isV8()) {
    const Row& kept = keepsPeriod(code) ? user : Row();
    out.bytes(stamp(startOf(kept))).bytes(stamp(endOf(kept)));
  }
  return out.data();
}

QByteArray UserCodec::stamp(const QDateTime& moment) {
  if (!moment.isValid()) return QByteArray(4, '\0');
  static const QDateTime first(QDate(2000, 1, 1), QTime(0, 0)), last(QDate(2063, 12, 31), QTime(0, 0));
  return ByteWriter().number(EncodePanelTime2000(std::clamp(moment, first, last)), 4).data();
}

CodecOutcome UserCodec::ProcessResp(quint8 command, QByteArrayView data) {
  ByteReader in(data);
  const quint8 code = command == kBlock ? in.byte().value_or(0) : command;
  if (code != kPlain && code != kWithCard) return {.understood = false};
  const int said = command == kBlock ? in.byte().value_or(0) : 0;
  const qsizetype length = command == kBlock ? recordLength(code, said, in.left()) : data.size();
  if (length == 0) throw std::runtime_error("The panel sent users without their length.");
  CodecOutcome outcome;
  QStringList stillLetIn;  // shut out while this panel couldn't be told, as before it was added
  while (const auto bytes = in.bytes(length)) receive(take(code, *bytes), outcome, stillLetIn);
  if (!stillLetIn.isEmpty())
    outcome.remarks << QString(
                           "Drovanteer %1 lets in users who are shut out here: %2. Save them as Lost to shut them out "
                           "there too, or as Active to let them in everywhere.")
                           .arg(panel_.number)
                           .arg(stillLetIn.join(", "));
  outcome.understood = !outcome.changes.empty();
  return outcome;
}

// In blocks from newer panels the length is that of the panel's memory module: right for plain records when it goes
// into the data, otherwise found by trying.
qsizetype UserCodec::recordLength(quint8 code, int said, qsizetype all) const {
  if (isV8() || (code == kPlain && said != 0 && all % said == 0)) return said;
  for (const int length : {19, 35, 43, 27})
    if (all % length == 0) return all ? length : 0;
  throw std::runtime_error("The panel sent users in records of no known length.");
}

ToldUser UserCodec::take(quint8 code, QByteArrayView record) const {
  ToldUser told{.rights = kRights.decode(record, panel_.model)};
  const int number = told.rights.integer("DEVICENO");
  const bool hasCard = code == kWithCard;
  ByteReader in(record);
  in.skip(kRightsBytes);
  const auto pin = hasCard || number <= kLastUserWithPin ? in.bytes(kCodeBytes) : std::nullopt;
  const auto card = hasCard ? in.bytes(kCardBytes) : QByteArrayView();
  if (!pin || !card) return told;
  told.pin = EncodeOperatorPassword(kCode.decode(*pin, panel_.model).text("CODE"));
  told.card = card->toByteArray();
  const bool mayHaveName = !isV8() || number <= kLastWithName;
  if (mayHaveName && (in.left() == kNameLength || in.left() == kNameLength + kPeriodBytes))
    told.name = kName.decode(*in.bytes(kNameLength), panel_.model).text("NAME");
  if (const auto period = in.bytes(in.left()); period->size() == kPeriodBytes && period->count('\0') < kPeriodBytes)
    told.period = period->toByteArray();
  return told;
}

void UserCodec::receive(const ToldUser& told, CodecOutcome& outcome, QStringList& stillLetIn) const {
  const Row& rights = told.rights;
  if (!rights.has("DEVICENO")) return;
  const int number = outcome.lastDevice = rights.integer("DEVICENO");
  const auto old = user(number), oldCard = card(number);
  const auto knownCard = oldCard || !told.pin ? oldCard : cardShutOutElsewhere(number, told.card);
  Row user = userKey(number).set("TAG", false);
  for (const char* field : {"USERTYPE", "USERTRACE", "CARDONLY", "PRIVILEGED", "LONGACCESS"})
    if (rights.has(field)) user.set(field, rights.value(field));
  QString status = old && !old->isNothing("STATUS") ? old->text("STATUS") : statusText(UserStatus::Active);

  // Whoever was sent without his groups and comes back so is what he was. That the panel is to keep his period may have
  // been decided since.
  const bool wasToldPeriod = keepsPeriod(kWithCard) && !told.period.isEmpty();
  const bool isAllowed =
      rights.integer("DOORGROUP") || rights.integer("FLOORGROUP") || rights.integer("ALARMGROUP") > 1;
  const bool hasGroups = isAllowed || rights.integer("ALARMGROUP") != 1;
  const bool staysAsItIs = old && !goesWithGroups(*old, knownCard, wasToldPeriod) && !hasGroups;
  if (rights.has("ALARMGROUP") && !staysAsItIs) {
    user.set("GROUPS", groupsWith(rights, old));
    const bool isLetIn = isAllowed && !(wasToldPeriod && isOutside(told.period));
    const QString shutOut = isLetIn ? shutOutAs(old, knownCard, told) : QString();
    if (!shutOut.isEmpty()) stillLetIn << QString("%1 (%2)").arg(QString::number(number), shutOut);
    if (isAllowed && status == statusText(UserStatus::Void)) status = statusText(UserStatus::Active);
  }
  user.set("STATUS", status);
  if (!old || old->isNothing("LAYOUTCODE")) user.set("LAYOUTCODE", "1");

  if (told.name) {
    const QString name = told.name->trimmed();
    if (old && isCalledOtherwise(*old, name) && areUsersUnseen())
      outcome.otherNames << QString("%1 (%2, not %3)").arg(QString::number(number), name, nameOf(*old));
    setName(user, old.value_or(Row()), *told.name);
  }
  setPeriod(user, old.value_or(Row()), told.period, outcome);
  if (told.pin) {
    // A panel that was sent no PIN doesn't take away the one that the user has elsewhere.
    if (!old || !told.pin->isEmpty() || (oldCard && !oldCard->text("PINCARDNO").isEmpty()))
      user.set("PINCARDNO", *told.pin);
    const CardStatus cardStatus =
        staysAsItIs && knownCard ? CardStatus(knownCard->integer("STATUS")) : CardStatus::Active;
    storeCard(number, *told.pin, told.card, cardStatus, outcome);
  }
  if (const auto passage = old ? std::nullopt : rows_.find("PASSAGES", {panel_.system, number})) {
    user.merge(*passage);
    outcome.changes.push_back({.kind = RecordChange::Delete, .table = "PASSAGES", .row = userKey(number)});
  }
  outcome.changes.push_back({.table = "USERS", .row = std::move(user)});
}

// Whoever was deleted at the panel itself loses his groups there. If no other panel lets him in, he keeps them, and is
// Void as after an upload of all.
CodecOutcome UserCodec::nobodyThere() const {
  const auto user = command_.data == kDeletedAtPanel ? this->user(command_.first) : std::nullopt;
  const auto groups = user && !isShutOut(*user) ? groupsWithout(user->bytes("GROUPS"), panel_.number) : std::nullopt;
  if (!groups) return {};
  Row changed = userKey(command_.first);
  const bool isLetInElsewhere = groups->count('\0') < groups->size();
  isLetInElsewhere ? changed.set("GROUPS", *groups) : changed.set("STATUS", statusText(UserStatus::Void));
  return {.changes = {{.kind = RecordChange::Update, .table = "USERS", .row = changed}}};
}

QByteArray UserCodec::groupsWith(const Row& rights, const std::optional<Row>& old) const {
  QByteArray groups = (old ? old->bytes("GROUPS") : QByteArray()).leftJustified(3 * kPanels, '\0');
  // No alarm group travels as group 1 does.
  const bool keepsNone = old && groups[placeInGroups()] == '\0' && rights.integer("ALARMGROUP") == 1;
  for (int i = keepsNone ? 1 : 0; i < 3; ++i) groups[placeInGroups() + i] = char(rights.integer(kGroups[i]));
  return groups;
}

// Panels that worked by themselves until now have often given one number to two people.
bool UserCodec::isCalledOtherwise(const Row& known, const QString& name) {
  const QString knownName = QString::fromLatin1(panelText(nameOf(known), kNameLength)).trimmed();
  return !name.isEmpty() && !knownName.isEmpty() && name != knownName;
}

// Where a panel was deleted and added again, only the others know that its card is lost.
std::optional<Row> UserCodec::cardShutOutElsewhere(int number, QByteArrayView data) const {
  const QString raw = rawDataOf({{"RAWCARDDATA", data.isEmpty() ? QString() : rawCardData(data)}});
  std::optional<Row> found;
  for (const Row& card : rows_.rows("USERSCARDS", {panel_.system, number, kActiveCard})) {
    if (rawDataOf(card) != raw) continue;
    if (CardStatus(card.integer("STATUS")) == CardStatus::Active) return {};
    found = card;
  }
  return found;
}

// His name, and why the operator takes him for shut out; empty when he doesn't. Whom no operator has ever saved is only
// coming in, as in the first uploads of a site: until another panel tells his groups he may be Void.
QString UserCodec::shutOutAs(const std::optional<Row>& old, const std::optional<Row>& card,
                             const ToldUser& told) const {
  const UserStatus status = old ? ::statusOf(*old) : UserStatus::Void;
  if (status == UserStatus::Void) {
    const Rows saved = rows_.rows("USRJRNL", {panel_.system, told.rights.value("DEVICENO")});
    const QString name = told.name.value_or(QString()).trimmed();
    const auto isHe = [&](const Row& user) { return old || !isCalledOtherwise(user, name); };
    const auto last = std::find_if(saved.rbegin(), saved.rend(), isHe);
    if (last == saved.rend()) return {};
    return nameOf(*last) + (old ? ", Void until now" : ", deleted until now");
  }
  const CardStatus cardStatus = card ? CardStatus(card->integer("STATUS")) : CardStatus::Active;
  const QDateTime now = QDateTime::currentDateTime();
  const QString why = status == UserStatus::Lost                    ? "Lost"
                      : status == UserStatus::Expired               ? "Expired"
                      : cardStatus != CardStatus::Active            ? "card " + cardStatusName(cardStatus)
                      : endOf(*old).isValid() && endOf(*old) <= now ? "past his end"
                      : now < startOf(*old)                         ? "before his start"
                                                                    : "";
  return why.isEmpty() ? why : nameOf(*old) + ", " + why;
}

// Panels hold one name: its last word is the last name. One that they have only in part stays.
void UserCodec::setName(Row& user, const Row& old, const QString& name) {
  if (panelText(nameOf(old), kNameLength) == name.toLatin1()) return;
  user.set("DESCRIPTION", name.leftJustified(kNameLength));
  QStringList words = name.split(' ', Qt::SkipEmptyParts);
  if (words.size() == 1 && words[0] != old.text("LAST_NAME")) words << "";
  if (words.size() < 2) return;
  user.set("LAST_NAME", words.takeLast()).set("FIRST_NAME", words.join(' '));
}

// Dates that are known already stay out of the row: new ones have to be told to other panels.
void UserCodec::setPeriod(Row& user, const Row& old, QByteArrayView period, CodecOutcome& outcome) const {
  ByteReader in(period);
  for (const auto& [date, time, known] :
       {std::tuple("START_DATE", "START_TIME", startOf(old)), {"END_DATE", "END_TIME", endOf(old)}}) {
    const quint32 received = in.number(4).value_or(0);
    if (received == 0 || ByteWriter().number(received, 4).data() == stamp(known)) continue;
    const QDateTime moment = DecodePanelTime2000(received);
    user.set(date, moment.date()).set(time, moment.time());
  }
  if (!period.isEmpty() && !keepsPeriod(kWithCard))
    outcome.changes.push_back({.kind = RecordChange::Update,
                               .table = "ALRMSYS",
                               .row = {{"SYSTEMNO", panel_.system}, {"SENDSTARTENDTIMETOPANEL", "T"}}});
}

// Without card data the card is the user's number, with the panel's site code.
void UserCodec::storeCard(int number, const QString& code, QByteArrayView card, CardStatus status,
                          CodecOutcome& outcome) const {
  Row row = userKey(number).set("RECTYPE", kActiveCard).set("DROVANTEERNO", panel_.number).set("PINCARDNO", code);
  row.set("STATUS", int(status));
  if (card.isEmpty()) {
    const auto options = ofPanel("SYSOPT");
    row.set("SITECODE", undefinedAbove(options ? options->text("SITECODEA").toUInt() : 0));
    row.set("CARDNO", undefinedAbove(quint32(number)));
  } else {
    const QString raw = rawCardData(card);
    const auto shown = GetKVZFormat(ofPanel("DROVA").value_or(Row()).text("KVZFORMAT"), raw);
    const auto old = this->card(number);
    const CardNumber unknown{kHighestNumber + 1, kHighestNumber + 1};
    row.set("RAWCARDDATA", raw);
    // The same card keeps its numbers: they may be larger, or wait to be built into another format.
    if (!old || rawDataOf(*old) != raw || !numbersOf(*old)) {
      row.set("SITECODE", undefinedAbove(shown.value_or(unknown).site));
      row.set("CARDNO", undefinedAbove(shown.value_or(unknown).card));
    }
  }
  outcome.changes.push_back({.table = "USERSCARDS", .row = std::move(row), .numbered = "CARDID"});
}

}  // namespace

extern const CodecSpec TCmdUsers{
    .record = RecordType::User,
    .code = kPlain,
    .table = "USERS",
    .codec = makeA<UserCodec>,
};
