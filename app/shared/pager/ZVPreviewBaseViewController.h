#pragma once

#include "app/common/items/ListItem.h"
#include "app/shared/views/transitions/ZVTransitionViewController.h"
#include "platform/ui/pages/BarItem.h"
#include "platform/ui/touch/TapGesture.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

class ZVContainerViewController;

/// The base of all viewers: one page of the preview container, used again for other items. While it
/// is the current page, the container shows its title and bar items. Main thread.
class ZVPreviewBaseViewController : public ZVTransitionViewController {
 public:
  using AttributedText = std::vector<ui::TextRun>;

  /// A viewer hides this with its own test.
  static bool canPreviewItem(const ListItem&) { return true; }
  /// The date over the time of day.
  static AttributedText attributeTitle(int64_t unixSeconds);

  /// The view lies under the bars; barInsets() tells how far.
  ZVPreviewBaseViewController() { setAdjustsScrollInsets(false); }

  const ListItem& previewItem() const { return previewItem_; }
  /// Called after the view has loaded. An empty item means that the page has left the screen: stop
  /// all work for the old one.
  virtual void setPreviewItem(const ListItem& item);
  /// Null outside of a container.
  ZVContainerViewController* container() const;

  void setTitle(const QString& title) override;
  /// Shown instead of the title unless empty.
  const AttributedText& attributedTitle() const { return attributedTitle_; }
  void setAttributedTitle(AttributedText title);
  const ui::BarItems& rightBarButtonItems() const { return rightBarButtonItems_; }
  void setRightBarButtonItems(ui::BarItems items);
  const ui::BarItems& toolbarItems() const { return toolbarItems_; }
  void setToolbarItems(ui::BarItems items);
  bool isHidesBottomToolBar() const { return hidesBottomToolBar_ || showsEmptyView(); }
  void setHidesBottomToolBar(bool hides);
  /// The item is a file of no category, which nothing can be done with.
  bool showsEmptyView() const { return emptyView_ != nullptr; }

  bool isFullScreen() const { return fullScreen_; }
  virtual void setFullScreen(bool fullScreen) { fullScreen_ = fullScreen; }
  /// Whether a tap may hide the bars.
  virtual bool isFullScreenModeEnabled() const { return true; }

  /// The picture that zooms and follows a pull-down.
  virtual std::shared_ptr<ui::ImageView> transitionImageView() { return nullptr; }
  /// The page becomes the current one. The tap is the container's, which hides the bars.
  virtual void willShowInContainerViewController(ZVContainerViewController&, ui::TapGesture&) {}
  /// It is the current one now, and the bars are its own.
  virtual void willDisplay() {}

 protected:
  /// Clear, so that the container's colour shows, and the list during a pull-down.
  ui::ViewPtr makeView() override;

 private:
  void showEmptyView(bool shows);
  void barsChanged();

  ListItem previewItem_;
  AttributedText attributedTitle_;
  ui::BarItems rightBarButtonItems_;
  ui::BarItems toolbarItems_;
  ui::ViewPtr emptyView_;
  bool hidesBottomToolBar_ = false;
  bool fullScreen_ = false;
};
