#include "platform/ui/pages/TabBarController.h"

#include <algorithm>

#include "platform/ui/controls/Control.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Theme.h"

namespace ui {
namespace {

/// Badges lie at the right edge of an icon of this width.
constexpr double kIconWidth = 32;
constexpr double kBadgeMiddle = 11;

}  // namespace

// --- The bar ---

struct TabBar::Tab final : public Control {
  std::shared_ptr<ImageView> picture = add(std::make_shared<ImageView>());
  std::shared_ptr<Label> title = add(std::make_shared<Label>());
  std::shared_ptr<Label> badge = add(std::make_shared<Label>());

  Tab() {
    setTakesDoubleClicks(false);  // the second would lead to its first page
    picture->setContentMode(ContentMode::center);
    title->setAlignment(Qt::AlignHCenter);
    badge->setAlignment(Qt::AlignHCenter);
    badge->setFont(systemFont(12));
    badge->setTextColor(Qt::white);
    badge->setBackgroundColor(Theme::destructive);
    badge->setHidden(true);
  }

  void layout() override {
    picture->setFrame(QRectF(0, 4, width(), 28));
    title->setFrame(QRectF(0, 33, width(), 13));
    const auto length = badge->text().size();
    const QSizeF size = length == 0 ? QSizeF(10, 10) : QSizeF(length == 1 ? 14 : 20, 14);
    badge->setCornerRadius(size.height() / 2);
    // Texts grow to the right from where the picture ends.
    const double left = width() / 2 + kIconWidth / 2 - (length == 0 ? 5 : 10);
    badge->setFrame(QRectF(QPointF(left, kBadgeMiddle - size.height() / 2), size));
  }
};

TabBar::TabBar()
    : normal_(Theme::shared().tabTitle),
      selected_(Theme::shared().selectedTabTitle),
      background_(Theme::shared().tabBarBackground) {
  setBackgroundColor(Theme::barBackground);
}

void TabBar::setItems(std::vector<std::shared_ptr<TabBarItem>> items) {
  for (const auto& item : items_) item->changed_ = nullptr;
  for (const auto& tab : tabs_) tab->removeFromParent();
  tabs_.clear();
  items_ = std::move(items);
  for (size_t i = 0; i < items_.size(); ++i) {
    items_[i]->changed_ = weakly([this] { refresh(); });
    const auto tab = add(std::make_shared<Tab>());
    tab->on(ControlEvent::down, weakly([this, i](Control&) {
              if (const auto tapped = tapped_) tapped(static_cast<int>(i));
            }));
    tabs_.push_back(tab);
  }
  refresh();
  setNeedsLayout();
}

void TabBar::select(int index) {
  index_ = index;
  refresh();
}

void TabBar::showBadge(int index, const QString& text, bool shown) {
  if (index < 0 || index >= static_cast<int>(tabs_.size())) return;
  tabs_[index]->badge->setText(text);
  tabs_[index]->badge->setHidden(!shown);
  tabs_[index]->setNeedsLayout();
}

void TabBar::refresh() {
  for (size_t i = 0; i < tabs_.size(); ++i) {
    const bool chosen = static_cast<int>(i) == index_;
    tabs_[i]->picture->setImage(chosen ? items_[i]->selectedImage() : items_[i]->image());
    tabs_[i]->title->setFont(Theme::shared().tabFont);
    tabs_[i]->title->setText(items_[i]->title());
    tabs_[i]->title->setTextColor(chosen ? selected_ : normal_);
  }
}

void TabBar::layout() {
  if (tabs_.empty()) return;
  const double each = width() / static_cast<double>(tabs_.size());
  for (size_t i = 0; i < tabs_.size(); ++i) {
    tabs_[i]->setFrame(QRectF(std::round(each * i), 0, std::round(each), height()));
  }
}

void TabBar::paint(QPainter& painter, const QRectF& rect) {
  if (background_) background_.draw(painter, rect);
  drawHairline(painter, rect.topLeft(), rect.topRight(), Theme::separator);
}

// --- The pages ---

TabBarController::TabBarController() : tabBar_(std::make_shared<TabBar>()) {
  tabBar_->setTapped(weakly([this](int index) { tapped(index); }));
}

TabBarController::~TabBarController() = default;

void TabBarController::viewDidLoad() {
  view()->add(tabBar_);
  const int index = selected_;
  if (ViewController* page = selectedPage()) view()->insert(page->view(), 0);
  tabBar_->select(index);
  place();
}

ViewController* TabBarController::selectedPage() const {
  const bool known = selected_ >= 0 && selected_ < static_cast<int>(pages_.size());
  return known ? pages_[selected_].get() : nullptr;
}

std::vector<PagePtr> TabBarController::appearingChildren() const {
  ViewController* page = selectedPage();
  return page ? std::vector<PagePtr>{strong(page)} : std::vector<PagePtr>();
}

void TabBarController::setPages(std::vector<PagePtr> pages) {
  const auto old = std::exchange(pages_, std::move(pages));
  for (const PagePtr& page : old) {
    if (std::find(pages_.begin(), pages_.end(), page) == pages_.end()) page->removeFromParent();
  }
  std::vector<std::shared_ptr<TabBarItem>> items;
  for (const PagePtr& page : pages_) {
    addChild(page);
    items.push_back(page->tabBarItem());
  }
  tabBar_->setItems(std::move(items));
  selected_ = std::clamp(selected_, 0, std::max<int>(0, static_cast<int>(pages_.size()) - 1));
  tabBar_->select(selected_);
  if (!isViewLoaded() || !selectedPage()) return;
  place();
  view()->insert(selectedPage()->view(), 0);
}

void TabBarController::tapped(int index) {
  const auto delegate = delegate_.lock();
  if (delegate && !delegate->shouldSelectTab(*this, index)) return;
  // A tap on the tab that is shown goes back to its first page.
  auto* navigation = dynamic_cast<NavigationController*>(selectedPage());
  if (index == selected_ && navigation) navigation->popToRoot(true);
  setSelectedIndex(index);
}

void TabBarController::setSelectedIndex(int index) {
  if (index < 0 || index >= static_cast<int>(pages_.size()) || index == selected_) return;
  const PagePtr from = selectedPage() ? strong(selectedPage()) : nullptr;
  selected_ = index;
  tabBar_->select(index);
  if (!isViewLoaded()) return;
  const PagePtr to = pages_[index];
  const bool visible = isVisible() || presence_ == Presence::appearing;
  if (from && visible) from->beginAppearance(false, false);
  if (visible) to->beginAppearance(true, false);
  place();
  view()->insert(to->view(), 0);
  if (from && from->isViewLoaded()) from->view()->removeFromParent();
  if (from) from->endAppearance();
  to->endAppearance();
  view()->setNeedsLayout();
}

void TabBarController::setTabBarHidden(bool hidden) {
  if (std::exchange(barHidden_, hidden) != hidden) place();
}

void TabBarController::place() {
  if (!isViewLoaded()) return;
  const QRectF area = view()->bounds();
  ViewController* page = selectedPage();
  auto* navigation = dynamic_cast<NavigationController*>(page);
  const bool away = barHidden_ || (navigation && navigation->hidesBottomBar(navigation->topPage()));
  tabBar_->setFrame(QRectF(0, area.height() - 49, area.width(), 49));
  tabBar_->setHidden(away);
  if (!page) return;
  page->view()->setFrame(area);
  const double status = Screen::main().statusBarHeight();
  page->setBarInsets(QMarginsF(0, status, 0, away ? 0 : 49));
}

void TabBarController::viewDidLayoutSubviews() {
  auto* navigation = dynamic_cast<NavigationController*>(selectedPage());
  if (!navigation || !navigation->transition_) place();
}

}  // namespace ui
