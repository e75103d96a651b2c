#include "panel/codecs/RecordCodec.h"

namespace {

// The words before these are built in.
class TextWordCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  bool isSent() const override {
    const int firstOwn = panel_.model == PanelModel::V8 ? 900 : 600;
    const int number = command_.first;
    if (command_.request == RequestType::Upload) return number >= firstOwn - 1;
    if (command_.request == RequestType::Delete) return number == 0 || (number >= firstOwn && number <= 999);
    return true;
  }
};

}  // namespace

extern const CodecSpec TCmdTxtWords{
    .record = RecordType::TextWord,
    .code = 0x38,
    .table = "TXTWRD",
    .layout =
        {
            number("DEVICENO").offset(-899).on(Models::V8),
            number("DEVICENO").bytes(2).on(Models::Drovanteer10),
            text("DESCRIPTION", 16),
        },
    .models = {PanelModel::V8, PanelModel::Drovanteer10Before06},
    .codec = makeA<TextWordCodec>,
};
