#include "app/features/files/categories/FilterStrip.h"

FilterStrip::FilterStrip(const QStringList& titles, double segmentWidth,
                         std::function<void(int)> changed)
    : segmentedControl_(contentView()->add(std::make_shared<ui::SegmentedControl>(titles))) {
  setFrame(QRectF(0, 0, 0, kHeight));
  setBackgroundColor(Qt::white);
  segmentedControl_->setRestingColors({116, 120, 124}, {158, 165, 172});
  segmentedControl_->setFrame(QRectF(0, 0, segmentWidth * static_cast<double>(titles.size()),
                                     segmentedControl_->intrinsicSize().height()));
  segmentedControl_->on(ui::ControlEvent::valueChanged, weakly([this, changed](ui::Control&) {
                          changed(segmentedControl_->selectedIndex());
                        }));
}

void FilterStrip::layout() {
  CollectionCell::layout();
  segmentedControl_->setCenter(bounds().center());
}
