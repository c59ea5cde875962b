#pragma once

#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Theme.h"

namespace ui {

class Label;

/// The bar at the top of a navigation controller: title, back button and items of the page on top.
/// Subclasses may change its size and layout; the backdrop reaches up behind the status bar.
class NavigationBar : public View {
 public:
  NavigationBar();

  const BarLook& look() const { return look_; }
  virtual void setLook(const BarLook& look);

  const std::shared_ptr<NavigationItem>& item() const { return item_; }
  /// Shows this item; `forward` tells from where it comes when it moves.
  void show(std::shared_ptr<NavigationItem> item, std::shared_ptr<NavigationItem> back,
            bool animated, bool forward = true);
  /// Whether the view is in the bar, and not in its back button.
  bool holdsItem(const View& view) const;
  void setBackAction(std::function<void()> action) { back_ = std::move(action); }
  /// Behind everything, 20 points higher than the bar.
  const ViewPtr& backdrop() const { return backdrop_; }

  void layout() override;
  QSizeF sizeThatFits(QSizeF available) const override;

 private:
  struct Content;

  void refresh(bool animated);
  void fill(Content& content);
  void arrange(Content& content) const;

  BarLook look_;
  std::shared_ptr<NavigationItem> item_;
  std::shared_ptr<NavigationItem> backItem_;
  std::function<void()> back_;
  ViewPtr backdrop_;
  ViewPtr shadow_;
  std::shared_ptr<Content> content_;
};

}  // namespace ui
