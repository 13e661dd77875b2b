#pragma once

#include <functional>

#include <QAbstractScrollArea>

#include "Pages/PropertyPage.h"

namespace Tarvo {

// The widgets of one control of a page. They tell the page what the user changes.
struct TControlWidgets {
  QWidget* Whole;                // with its buttons
  QWidget* Field;                // where the key of its label leads, and what screen readers name after it
  std::function<void()> Redraw;  // shows what the page holds now
};

// Of every kind but headings and notes. The page outlives the widgets.
TControlWidgets MakeControlWidgets(TPropertyPage& page, const TPageControl& control);
TControlWidgets MakeListWidgets(TPropertyPage& page, const TPageControl& control);
TControlWidgets MakeGridWidgets(TPropertyPage& page, const TPageControl& control);

// A box that shows at least so many lines, and more where there is room.
template <std::derived_from<QAbstractScrollArea> TBox>
class TLineBox : public TBox {
 public:
  template <class... T>
  explicit TLineBox(int count, T... arguments) : TBox(arguments...), FCount(count) {}

  QSize sizeHint() const override {
    return {TBox::sizeHint().width(),
            FCount * (this->fontMetrics().lineSpacing() + 2) + 2 * this->frameWidth() + 8};
  }
  QSize minimumSizeHint() const override { return {TBox::minimumSizeHint().width(), sizeHint().height()}; }

 private:
  const int FCount;
};

}  // namespace Tarvo
