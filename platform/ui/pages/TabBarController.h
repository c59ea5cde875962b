#pragma once

#include "platform/ui/pages/ViewController.h"

namespace ui {

class TabBar;

/// The entry of one page in the tab bar.
class TabBarItem {
 public:
  const QString& title() const { return title_; }
  void setTitle(const QString& title) { change(title_, title); }
  const Image& image() const { return image_; }
  void setImage(const Image& image) { change(image_, image); }
  const Image& selectedImage() const { return selectedImage_ ? selectedImage_ : image_; }
  void setSelectedImage(const Image& image) { change(selectedImage_, image); }

 private:
  friend class TabBar;
  template <class T>
  void change(T& field, const T& value) {
    field = value;
    if (changed_) changed_();
  }
  QString title_;
  Image image_;
  Image selectedImage_;
  std::function<void()> changed_;
};

class TabBarDelegate {
 public:
  virtual ~TabBarDelegate() = default;
  /// A tap, before anything changes, also on the selected tab. No keeps the old page.
  virtual bool shouldSelectTab(TabBarController&, int /*index*/) { return true; }
};

/// The row of tabs at the bottom.
class TabBar : public View {
 public:
  TabBar();

  void setItems(std::vector<std::shared_ptr<TabBarItem>> items);
  void select(int index);
  void setTapped(std::function<void(int index)> tapped) { tapped_ = std::move(tapped); }

  /// A red dot, or a short text (an empty one hides it), at the tab's one badge place.
  void setDot(int index, bool on) { showBadge(index, {}, on); }
  void setBadge(int index, const QString& text) { showBadge(index, text, !text.isEmpty()); }

  void layout() override;
  void paint(QPainter& painter, const QRectF& rect) override;

 private:
  struct Tab;
  void refresh();
  void showBadge(int index, const QString& text, bool shown);

  std::vector<std::shared_ptr<TabBarItem>> items_;
  std::vector<std::shared_ptr<Tab>> tabs_;
  std::function<void(int)> tapped_;
  const QColor normal_;
  const QColor selected_;
  const Image background_;
  int index_ = 0;
};

/// Pages side by side, one of them shown. The others are not loaded before they are chosen.
class TabBarController : public ViewController {
 public:
  TabBarController();
  ~TabBarController() override;

  const std::vector<PagePtr>& pages() const { return pages_; }
  void setPages(std::vector<PagePtr> pages);
  int selectedIndex() const { return selected_; }
  /// Taps use it too.
  virtual void setSelectedIndex(int index);
  ViewController* selectedPage() const;
  void setDelegate(Weak<TabBarDelegate> delegate) { delegate_ = delegate; }

  TabBar& tabBar() { return *tabBar_; }
  void setDot(int index, bool on) { tabBar_->setDot(index, on); }
  bool isTabBarHidden() const { return barHidden_; }
  void setTabBarHidden(bool hidden);

  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;

 protected:
  std::vector<PagePtr> appearingChildren() const override;

 private:
  friend class NavigationController;
  friend class PageTransition;
  void place();
  void tapped(int index);

  std::vector<PagePtr> pages_;
  std::shared_ptr<TabBar> tabBar_;
  Weak<TabBarDelegate> delegate_;
  int selected_ = 0;
  bool barHidden_ = false;
};

}  // namespace ui
