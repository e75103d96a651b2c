/*
 * Builds a panel's state from its record, makes the request that logs in, and reads what the panel
 * reports about itself. The login is made once in the constructor and again by readLogin, when the
 * record is read anew. Reports overwrite the unknown values of node and build until forgetReports
 * brings these back.
 */
#include "panel/engine/TDrova.h"

#include "base/ByteReader.h"
#include "base/ByteWriter.h"
#include "base/PanelDigits.h"

namespace {

constexpr quint8 kConnectionControl = 0x01;
constexpr quint8 kByCode = 0x01;
constexpr quint8 kByName = 0x0A;
constexpr int kCodeDigits = 10;

// What comes before the last digits leads out of the house or the town, and isn't in every record.
QString placeOf(QString phone) {
  // "(555) 010-0123" and "010-0123" both give "100123", so the two ways of writing compare as
  // equal.
  constexpr int kLastDigits = 6;
  return phone.removeIf([](QChar sign) { return !sign.isDigit(); }).right(kLastDigits);
}

bool logsInByName(const Row& row) {
  return row.integer("AUTHENTICATIONMETHOD") == 1;
}

QByteArray loginRequest(const Row& row, const QString& defaultSecurityPassword) {
  ByteWriter login;
  login.byte(kConnectionControl);
  if (logsInByName(row)) {
    const QByteArray user = row.text("USERNAME").toLatin1();
    const QByteArray password = row.text("PASSWORD").toLatin1();
    login.byte(kByName).byte(user.size()).bytes(user).byte(password.size()).bytes(password);
  } else {
    const QString own = row.text("SECPASSWD");
    // Always ten digits: "1234" becomes "1234000000", and a longer code is cut.
    const QString code = (own.isEmpty() ? defaultSecurityPassword : own).leftJustified(kCodeDigits, '0', true);
    login.byte(kByCode);
    // The digits of each pair are handed over in reverse: "12" as 2 and 1.
    for (int i = 0; i < kCodeDigits; i += 2) login.byte(DigitsToBcd(code[i + 1], code[i]));
  }
  return login.data();
}

}  // namespace

void NodeReport::read(QByteArrayView data) {
  ByteReader reader(data);
  nodeType = reader.byte().value_or(nodeType);
  reader.skip(1);
  // 5 stands for unknown, so a larger kind than 4 is dropped and the last one stays.
  if (const int kind = reader.byte().value_or(memoryKind); kind <= 4) memoryKind = kind;
  // Whatever is above 1 becomes 2, which is unknown.
  memorySize = std::min<int>(reader.byte().value_or(memorySize), 2);
  reader.skip(1);
  // The options are the sixth byte. Any shorter or longer report, or another node type, counts as
  // full communications alone.
  const bool saysOptions = data.size() == 6 && isDrovanteer10();
  options = saysOptions ? reader.byte().value_or(0) : 1;
}

TDrova::TDrova(const Row& row, const QString& defaultSecurityPassword)
    : number(row.integer("DROVANTEERNO")),
      address(row.integer("ADDRESS", number)),
      port(row.integer("PORT")),
      name(row.text("DESCRIPTION")),
      phone(row.text("PHONENO")),
      place(placeOf(phone)),
      route(row.text("ROUTE")),
      login(loginRequest(row, defaultSecurityPassword)),
      hasUserMemory(row.boolean("KVZINSTALLED")),
      style(DialStyle(row.integer("MODE") & 0xFF)),
      dialTime(row.dateTime("DIALTIME")) {}

void TDrova::readLogin(const Row& row, const QString& defaultSecurityPassword) {
  login = loginRequest(row, defaultSecurityPassword);
  loginName = logsInByName(row) ? row.text("USERNAME") : QString();
}

void TDrova::forgetReports() {
  node = {};
  build = -1;
  isChecked = false;
}

// The version's text follows a byte without meaning: "V10-06.19251", whose build is 19251.
void TDrova::ApplyVersionReply(QByteArrayView data) {
  // An empty reply gives an empty version instead of a slice beyond its end.
  version = QString::fromLatin1(data.sliced(std::min<qsizetype>(1, data.size()))).remove(QChar(0)).trimmed();
  // Without a point the former build stays; a tail that isn't a plain number makes it 0.
  if (const auto point = version.indexOf('.'); point >= 0) build = version.mid(point + 1).toInt();
}

// A panel that doesn't fit its record is shown without a mode, whatever its style.
PanelState TDrova::state(int port, bool isActive) const {
  return {
      .port = port,
      .panel = number,
      .mode = int(fitsRecord ? style : DialStyle::None),
      .active = isActive,
      .onLine = isLoggedIn,
      .responding = !isSilent && unanswered == 0,
      .lastPoll = lastSent,
      .dialTime = dialTime,
      .nodeType = node.nodeType,
      .memoryKind = node.memoryKind,
      .memorySize = node.memorySize,
      .fullCommunications = (node.options & NodeReport::kFullCommunications) != 0,
      .entityNames = (node.options & NodeReport::kEntityNames) != 0,
      .automationZones = (node.options & NodeReport::kAutomationZones) != 0,
      .polls = polls,
      .timeOuts = timeOuts,
      .errors = errors,
  };
}
