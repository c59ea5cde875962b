#include "platform/ui/pages/NavigationBar.h"

#include <algorithm>

#include "platform/ui/controls/Button.h"
#include "platform/ui/motion/Animate.h"
#include "platform/ui/pages/ToolBar.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Pictures.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Theme.h"

namespace ui {
namespace {

constexpr double kEdge = 16;
constexpr double kBackEdge = 8;
constexpr double kItemGap = 14;

/// A page's own back button lies where the bar's would.
double leftEdge(const BarItems& items) {
  const Image& back = Theme::shared().backIndicator;
  const bool startsWithBack =
      back && !items.empty() && items.front()->image().name() == back.name();
  return startsWithBack ? kBackEdge : kEdge;
}

}  // namespace

/// What one item shows. While pages change there are two, one leaving.
struct NavigationBar::Content {
  std::shared_ptr<NavigationItem> item;
  ViewPtr holder = std::make_shared<View>();
  std::shared_ptr<Button> back;
  std::shared_ptr<Label> title;
  ViewPtr titleView;
  BarItems left;
  BarItems right;
};

NavigationBar::NavigationBar() {
  const double status = Screen::main().statusBarHeight();
  setFrame(QRectF(0, status, Screen::main().size().width(), 44));
  backdrop_ = add(std::make_shared<ImageView>());
  backdrop_->setFrame(QRectF(0, -status, width(), height() + status));
  backdrop_->setTakesTouches(false);
  shadow_ = add(std::make_shared<View>());
  shadow_->setTakesTouches(false);
  shadow_->setBackgroundColor(QColor(0, 0, 0, 50));
  setLook(Theme::shared().navigationBar);
}

void NavigationBar::setLook(const BarLook& look) {
  look_ = look;
  backdrop_->setBackgroundColor(look.background);
  static_cast<ImageView&>(*backdrop_).setImage(look.backgroundImage);
  shadow_->setHidden(!look.shadow);
  setTintColor(look.tint);
  if (content_ && content_->title) {
    content_->title->setFont(look.titleFont);
    content_->title->setTextColor(look.titleColor);
  }
  setNeedsLayout();
  setNeedsDisplay();
}

QSizeF NavigationBar::sizeThatFits(QSizeF available) const {
  return {available.width(), 44};
}

bool NavigationBar::holdsItem(const View& view) const {
  return view.isInside(this) &&
         !(content_ && content_->back && view.isInside(content_->back.get()));
}

void NavigationBar::fill(Content& content) {
  View& holder = *content.holder;
  const NavigationItem& item = *content.item;
  content.left = item.leftItems();
  content.right = item.rightItems();
  for (const BarItems* items : {&content.left, &content.right}) {
    for (const auto& entry : *items) {
      if (const ViewPtr view = entry->view()) holder.add(view);
    }
  }
  if (backItem_ && !item.hidesBackButton() && content.left.empty()) {
    if (!content.back) {
      content.back = std::make_shared<Button>();
      content.back->onTap(weakly([this](Control&) {
        if (const auto back = back_) back();
      }));
    }
    const Image& own = Theme::shared().backIndicator;
    content.back->setImage(own ? own : icon("chevron-left", 24, Qt::white, 2.4));
    content.back->imageView()->setTemplate(true);
    const QString title =
        backItem_->backTitle().isNull() ? backItem_->title() : backItem_->backTitle();
    content.back->setTitle(title.size() > 6 ? QStringLiteral("返回") : title);
    content.back->setAlignment(Qt::AlignLeft);
    content.back->setHitInsets(QMarginsF(-12, -6, -20, -6));
    holder.add(content.back);
  } else {
    content.back = nullptr;
  }
  if (item.titleView()) {
    content.titleView = holder.add(item.titleView());
    return;
  }
  content.title =
      holder.add(std::make_shared<Label>(item.title(), look_.titleFont, look_.titleColor));
  content.title->setAlignment(Qt::AlignHCenter);
}

void NavigationBar::arrange(Content& content) const {
  const QRectF row(0, 0, width(), 44);
  // A higher bar has its extra room above the title.
  content.holder->setFrame(row.translated(0, std::max(height() - row.height(), 0.0)));
  double left =
      arrangeItems(content.left, row.adjusted(leftEdge(content.left), 0, -kEdge, 0), kItemGap);
  const double right =
      arrangeItems(content.right, row.adjusted(kEdge, 0, -kEdge, 0), kItemGap, true);
  if (content.back) {
    const double width = std::min(content.back->sizeThatFits({}).width(), 110.0);
    content.back->setFrame(QRectF(kBackEdge, 0, width, 44));
    left = kBackEdge + width + 8;
  }
  if (content.titleView) {
    const QSizeF size = content.titleView->size().isEmpty()
                            ? content.titleView->sizeThatFits({right - left, 44})
                            : content.titleView->size();
    const double x =
        std::clamp(width() / 2 - size.width() / 2, left, std::max(left, right - size.width()));
    content.titleView->setFrame(QRectF(QPointF(x, 22 - size.height() / 2), size));
  }
  if (content.title) {
    const double wanted = content.title->sizeThatFits({}).width();
    const double room = std::max(right - left, 0.0);
    const double shown = std::min(wanted, room);
    const double x = std::clamp(width() / 2 - shown / 2, left, std::max(left, right - shown));
    content.title->setFrame(QRectF(x, 0, shown, 44));
  }
}

void NavigationBar::layout() {
  const double status = Screen::main().statusBarHeight();
  sendToBack(backdrop_.get());
  backdrop_->setFrame(QRectF(0, -status, width(), height() + status));
  const double pixel = Screen::main().pixel();
  shadow_->setFrame(QRectF(0, height(), width(), pixel));
  if (content_) arrange(*content_);
}

void NavigationBar::refresh(bool animated) {
  const auto old = content_;
  content_ = std::make_shared<Content>();
  content_->item = item_;
  if (old) {
    // Views of the item itself move over; what was made for the old look goes.
    old->holder->removeFromParent();
    // A finger may be on it while the page gets its title.
    if (old->item == item_) content_->back = old->back;
  }
  fill(*content_);
  add(content_->holder);
  arrange(*content_);
  if (!animated || !window()) return;
  for (const auto& child : content_->holder->children()) {
    withoutAnimation([&] { child->setAlpha(0); });
    animate(0.2, [&] { child->setAlpha(1); });
  }
}

void NavigationBar::show(std::shared_ptr<NavigationItem> item, std::shared_ptr<NavigationItem> back,
                         bool animated, bool forward) {
  if (item_ && item_ != item) item_->setChanged({});
  const bool same = item_ == item && backItem_ == back;
  item_ = std::move(item);
  backItem_ = std::move(back);
  if (!item_) return;
  item_->setChanged(weakly([this](bool moves) { refresh(moves); }));
  if (same && content_ && content_->item == item_) return;
  if (!animated || !content_ || !window()) return withoutAnimation([this] { refresh(false); });

  const auto old = content_;
  withoutAnimation([&] {
    content_ = std::make_shared<Content>();
    content_->item = item_;
    fill(*content_);
    add(content_->holder);
    arrange(*content_);
  });
  const double way = width() * (forward ? 0.5 : -0.3);
  const auto shift = [](Content& content, double x) {
    const ViewPtr title = content.title ? ViewPtr(content.title) : content.titleView;
    if (title) title->setTransform(QTransform::fromTranslate(x, 0));
  };
  withoutAnimation([&] {
    content_->holder->setAlpha(0);
    shift(*content_, way);
  });
  const auto change = [&] {
    content_->holder->setAlpha(1);
    shift(*content_, 0);
    old->holder->setAlpha(0);
    shift(*old, forward ? -width() * 0.3 : width() * 0.5);
  };
  animate(Movement{.seconds = 0.3}, change, [old, shift](bool) {
    old->holder->removeFromParent();
    if (old->titleView) shift(*old, 0);
  });
}

}  // namespace ui
