#pragma once

#include <QScrollArea>

#include "reports/pages/Page.h"

// One page on the screen, in any size.
class PageView : public QScrollArea {
  Q_OBJECT

 public:
  enum class Fit { None, Page, Width };

  explicit PageView(QWidget* parent = nullptr);

  void showPage(Page page);  // from its top
  void fit(Fit fit);
  void zoomBy(double factor);
  int percent() const;

 signals:
  void zoomed();
  void turned(int pages);  // by the wheel, beyond the end of the page

 protected:
  void resizeEvent(QResizeEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;

 private:
  double trueScale() const { return logicalDpiX() / kMillimetresPerInch; }
  void draw();

  class QLabel* sheet_;
  std::optional<Page> page_;
  Fit fit_ = Fit::Width;
  double scale_ = trueScale();  // pixels in a millimetre
  int wheel_ = 0;
};
