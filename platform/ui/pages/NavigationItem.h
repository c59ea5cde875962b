#pragma once

#include <functional>

#include "platform/ui/pages/BarItem.h"

namespace ui {

/// What a page puts into the navigation bar. The setters are virtual: the client cuts titles and
/// moves items in a class of its own, which setMaker() puts in the place of this one.
class NavigationItem : public Object {
 public:
  static std::shared_ptr<NavigationItem> make();
  static void setMaker(std::function<std::shared_ptr<NavigationItem>()> maker);

  const QString& title() const { return title_; }
  virtual void setTitle(const QString& title) { change(title_, title); }
  const ViewPtr& titleView() const { return titleView_; }
  virtual void setTitleView(ViewPtr view) { change(titleView_, view); }
  /// On the back button of the page that is pushed over this one; null for this page's title.
  const QString& backTitle() const { return backTitle_; }
  void setBackTitle(const QString& title) { change(backTitle_, title); }
  bool hidesBackButton() const { return hidesBack_; }
  void setHidesBackButton(bool hides) { change(hidesBack_, hides); }

  const BarItems& leftItems() const { return left_; }
  const BarItems& rightItems() const { return right_; }
  virtual void setLeftItems(const BarItems& items, bool animated = false) {
    change(left_, items, animated);
  }
  virtual void setRightItems(const BarItems& items, bool animated = false) {
    change(right_, items, animated);
  }
  virtual std::shared_ptr<BarItem> leftItem() const { return first(left_); }
  virtual std::shared_ptr<BarItem> rightItem() const { return first(right_); }
  virtual void setLeftItem(const std::shared_ptr<BarItem>& item, bool animated = false) {
    setLeftItems(item ? BarItems{item} : BarItems(), animated);
  }
  virtual void setRightItem(const std::shared_ptr<BarItem>& item, bool animated = false) {
    setRightItems(item ? BarItems{item} : BarItems(), animated);
  }

  /// The bar that shows it.
  void setChanged(std::function<void(bool animated)> changed) { changed_ = std::move(changed); }

 private:
  template <class T>
  void change(T& field, const T& value, bool animated = false) {
    field = value;
    if (const auto changed = changed_) changed(animated);
  }
  static std::shared_ptr<BarItem> first(const BarItems& items) {
    return items.empty() ? nullptr : items.front();
  }

  QString title_;
  QString backTitle_;
  ViewPtr titleView_;
  BarItems left_;
  BarItems right_;
  bool hidesBack_ = false;
  std::function<void(bool)> changed_;
};

}  // namespace ui
