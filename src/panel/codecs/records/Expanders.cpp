#include "panel/codecs/RecordCodec.h"

namespace {

constexpr int kPanelItself = 16;  // its number among the expanders

const std::vector<ControlBytes> kControls = {
    {RequestType::Isolate, 0x07, 0x01},
    {RequestType::Deisolate, 0x07, 0x02},
    {RequestType::BatteryTest, 0x07, 0x03, true},
};
constexpr StatusBytes kStatus{.request = 0x64, .reply = 0x65, .stateBytes = 3};

// The panel's own description travels as that of expander 16.
class ExpanderCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  bool isPanelAlone() const { return command_.first == kPanelItself && command_.last == kPanelItself; }

  CodecRequest upload() override {
    CodecRequest request = RecordCodec::upload();
    if (command_.first == 1 && command_.last == 32)
      follow(request.followUps, RequestType::UploadDescription, kPanelItself, kPanelItself);
    return request;
  }

  CodecRequest download() override {
    return holdsDescriptions() && isPanelAlone() ? panelDescription() : RecordCodec::download();
  }

  CodecRequest deleteRecord() override {
    CodecRequest request = RecordCodec::deleteRecord();
    follow(request.followUps, RequestType::DownloadPanelDescription, kPanelItself, kPanelItself);
    if (holdsDescriptions()) request.followUps.back().description = "Download Descriptions Panel";
    return request;
  }

  CodecRequest control() override {
    return command_.request == RequestType::DownloadPanelDescription ? panelDescription() : RecordCodec::control();
  }

  CodecRequest panelDescription() const { return {.payload = describe(kPanelItself, storedPanelDescription())}; }

  QString storedPanelDescription() const {
    const auto panel = rows_.find("DROVA", {panel_.system, panel_.number});
    return panel ? panel->text("DESCRIPTION") : QString();
  }

  // A controller is described like the expander that it is.
  void receivedDescription(int device, const QString& text, CodecOutcome& outcome) override {
    if (device == kPanelItself) {
      if (!isLonger(storedPanelDescription(), text))
        outcome.changes.push_back(
            {.kind = RecordChange::Update, .table = "DROVA", .row = panelKey().set("DESCRIPTION", text)});
      return;
    }
    const size_t before = outcome.changes.size();
    RecordCodec::receivedDescription(device, text, outcome);
    if (outcome.changes.size() == before) return;  // the expander is still to come
    const QString description = afterChange(outcome.changes.back().row).text("DESCRIPTION");
    outcome.changes.push_back(
        {.kind = RecordChange::Update, .table = "CONTRLR", .row = deviceKey(device).set("DESCRIPTION", description)});
  }
};

}  // namespace

extern const CodecSpec TCmdDGP{
    .record = RecordType::Dgp,
    .code = 0x33,
    .table = "DGP",
    .layout = {number("DEVICENO"), bits({{"DGPTYP", 0, 7}, {"POLLDGP", 7}})},
    .descriptions = 0x33,
    .controls = kControls,
    .status = kStatus,
    .codec = makeA<ExpanderCodec>,
};

// The panel as a whole: isolated, tested and asked as expander 16.
extern const CodecSpec TCmdDrovanteer{
    .record = RecordType::Drovanteer,
    .layout = number("DEVICENO"),
    .controls = kControls,
    .status = kStatus,
};
