/*
 * Holds the fixed texts and settings in which the designers differ, and picks one set by the kind
 * of connection. The sets are constants built once, two of them by a shared builder, and
 * designerOf hands out references to them.
 */
#include "badgelib/designer/DesignerSpec.h"

#include "reports/BadgeExports.h"

namespace {

DesignerSpec TQRZeltBadgeEditor(const QString& windowCaption, const QString& client) {
  return {.windowCaption = windowCaption,
          .caption = "Quaystrand Card Layout Editor",
          .namedCaption = "Quaystrand Card Editor : %1",
          .help = 1,
          .folder = DataFolder::Cards,
          .photo = ItemKind::TmZeltUserImage,
          .photoHint = "Add User Image",
          .showsSample = true,
          .client = client};
}

// Fields left out keep the defaults of DesignerSpec: CardFormat, TQRDBjpegImage, no sample and an
// empty client.
const DesignerSpec kMorva{.windowCaption = "Morva Card Editor",
                          .caption = "Morva Card Layout Editor",
                          .namedCaption = "Morva Card Layout Editor : %1",
                          .help = 404,
                          .photoHint = "Add a database image"};
const DesignerSpec kZelt = TQRZeltBadgeEditor("ZELT Client Card Editor", "ZELT Client");
const DesignerSpec kKolt = TQRZeltBadgeEditor("Client Card Editor", "KOLT");

}  // namespace

// Any kind other than kZeltClient and kKolt, an unknown one included, gets kMorva.
const DesignerSpec& designerOf(int connectionKind) {
  return connectionKind == BadgeExports::kZeltClient ? kZelt : connectionKind == BadgeExports::kKolt ? kKolt : kMorva;
}
