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
  virtual void setTitle(const QString& title);
  const ViewPtr& titleView() const { return titleView_; }
  virtual void setTitleView(ViewPtr view);
  /// On the back button of the page that is pushed over this one; null for this page's title.
  const QString& backTitle() const { return backTitle_; }
  void setBackTitle(const QString& title);
  bool hidesBackButton() const { return hidesBack_; }
  void setHidesBackButton(bool hides);

  const BarItems& leftItems() const { return left_; }
  const BarItems& rightItems() const { return right_; }
  virtual void setLeftItems(const BarItems& items, bool animated = false);
  virtual void setRightItems(const BarItems& items, bool animated = false);
  virtual std::shared_ptr<BarItem> leftItem() const;
  virtual std::shared_ptr<BarItem> rightItem() const;
  virtual void setLeftItem(const std::shared_ptr<BarItem>& item, bool animated = false);
  virtual void setRightItem(const std::shared_ptr<BarItem>& item, bool animated = false);

  /// The bar that shows it.
  void setChanged(std::function<void(bool animated)> changed) { changed_ = std::move(changed); }

 private:
  void tell(bool animated = false);

  QString title_;
  QString backTitle_;
  ViewPtr titleView_;
  BarItems left_;
  BarItems right_;
  bool hidesBack_ = false;
  std::function<void(bool)> changed_;
};

}  // namespace ui
