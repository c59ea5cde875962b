#pragma once

#include <QStringList>

#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/ScrollView.h"

/// A row of equally wide titles with a coloured bar under the selected one. Wider than its view, it
/// scrolls the neighbours of the selected title into sight. Main thread.
class SegmentedView final : public ui::ScrollView {
 public:
  using Action = std::function<void(SegmentedView&)>;

  explicit SegmentedView(const QRectF& frame = {});

  void setSectionTitles(const QStringList& titles);
  const QStringList& sectionTitles() const { return sectionTitles_; }

  /// Tells the action, also of the index that is selected already. Not while it has no parent.
  void setSelectedIndex(int index, bool animated = false);
  int selectedIndex() const { return selectedIndex_; }
  void setAction(Action action) { action_ = std::move(action); }

  void setTFont(const QFont& font);
  void setText_color(const QColor& color);
  void setSelectedTextColor(const QColor& color);
  void setSelectionIndicatorColor(const QColor& color);
  void setSelectionIndicatorHeight(double height) { relayout(indicatorHeight_, height); }

  void layout() override;

 private:
  ui::Button* button(int index) const;
  void cellPress(int index);
  void showNeighbourOf(int before);
  void colorTitles();
  QRectF frameForSectionIndicator() const;
  void tell();

  QStringList sectionTitles_;
  std::vector<std::shared_ptr<ui::Button>> buttons_;
  const ui::ViewPtr hairline_;
  const ui::ViewPtr indicator_;
  QFont tFont_;
  QColor textColor_;
  QColor selectedTextColor_;
  double indicatorHeight_ = 2;
  int selectedIndex_ = 0;
  Action action_;
  platform::DelayedCalls calls_;
};
