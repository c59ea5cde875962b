#include "app/shared/views/drawing/ViewSugar.h"

#include <algorithm>

#include "platform/foundation/DeviceFacts.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"

namespace views {

using ui::View;
using ui::ViewPtr;

QPointF screenPosition(const View& view) {
  return offsetFromView(view, nullptr);
}

QRectF screenFrame(const View& view) {
  QPointF at;
  for (const View* each = &view; each; each = each->parent()) {
    at += each->frame().topLeft() - each->bounds().topLeft();
  }
  return {at, view.frame().size()};
}

QPointF offsetFromView(const View& view, const View* ancestor) {
  QPointF at;
  for (const View* each = &view; each && each != ancestor; each = each->parent()) {
    at += each->frame().topLeft();
  }
  return at;
}

namespace {

bool isUpright() {
  const int orientation = platform::DeviceFacts::current().orientation;
  return orientation != 3 && orientation != 4;
}

}  // namespace

double orientationWidth(const View& view) {
  return isUpright() ? view.frame().width() : view.frame().height();
}
double orientationHeight(const View& view) {
  return isUpright() ? view.frame().height() : view.frame().width();
}

ui::ViewController* findParentController(const View& view) {
  return view.nearestController();
}
ui::ScrollView* findFirstScrollView(View& view) {
  return firstViewOfClass<ui::ScrollView>(view);
}

View* findChildWithDescendant(const View& view, const View* descendant) {
  for (const ViewPtr& child : view.children()) {
    if (descendant && descendant->isInside(child.get())) return child.get();
  }
  return nullptr;
}

namespace {

using Matches = std::function<bool(const View&)>;

View* among(const std::vector<ViewPtr>& views, const Matches& matches) {
  const auto found = std::ranges::find_if(views, [&](const auto& view) { return matches(*view); });
  return found == views.end() ? nullptr : found->get();
}

}  // namespace

View* findSubview(View& view, const std::string& className) {
  if (view.className() == className) return &view;
  return findSubview(view, className, true);
}

View* findSubview(View& view, const std::string& className, bool resursion) {
  const auto isOne = [&](const View& each) { return each.className() == className; };
  if (View* found = among(view.children(), isOne)) return found;
  for (const ViewPtr& child : view.children()) {
    if (!resursion) break;
    if (View* found = findSubview(*child, className)) return found;
  }
  return nullptr;
}

View* findSubview(View& view, const std::string& className, const QString& text) {
  const auto isOne = [&](const View& each) {
    const auto* button = dynamic_cast<const ui::Button*>(&each);
    return button && each.className() == className && button->currentTitle() == text;
  };
  if (View* found = among(view.children(), isOne)) return found;
  for (const ViewPtr& child : view.children()) {
    if (View* found = findSubview(*child, className, text)) return found;
  }
  return nullptr;
}

// --- Shadows ---

namespace {

constexpr double kRadius = 2;
constexpr double kReach = 6;  // how far the softest edge goes

/// Lies below the content and paints only around its parent.
class Shadow final : public View {
 public:
  explicit Shadow(double down) : down_(down) {
    setTakesTouches(false);
    setResizing(ui::kFills);
  }

  void paint(QPainter& painter, const QRectF& rect) override {
    const QRectF body = rect.adjusted(kReach, kReach, -kReach, -kReach);
    if (size_ != rect.size()) {
      size_ = rect.size();
      image_ = draw(body.translated(-rect.topLeft()));
    }
    image_.draw(painter, rect);
  }

 private:
  ui::Image draw(const QRectF& body) const {
    const double scale = ui::Screen::main().scale();
    const auto black = [&](QPainter& painter, const QRectF&) {
      painter.fillRect(body.translated(0, down_), QColor::fromRgbF(0, 0, 0, 0.16f));
    };
    const int box = static_cast<int>(kRadius * scale) | 1;
    const ui::Image soft = ui::boxBlurred(ui::drawImage(size_, scale, false, black), box, 3);
    return ui::drawImage(size_, scale, false, [&](QPainter& painter, const QRectF& rect) {
      soft.draw(painter, rect);
      painter.setCompositionMode(QPainter::CompositionMode_Clear);
      painter.fillRect(body, Qt::black);
    });
  }

  const double down_;
  QSizeF size_;
  ui::Image image_;
};

void addShadow(View& view, double down) {
  removeShadowEffect(view);
  if (view.backgroundColor().alpha() == 0) view.setBackgroundColor(Qt::white);
  const auto shadow = std::make_shared<Shadow>(down);
  shadow->setFrame(view.bounds().adjusted(-kReach, -kReach, kReach, kReach));
  view.insert(shadow, 0);
}

}  // namespace

void addMVShadowEffect(View& view) {
  addShadow(view, 2);
}
void addMVLightShadowEffect(View& view) {
  addShadow(view, 1);
}
void removeShadowEffect(View& view) {
  const auto children = view.children();
  for (const ViewPtr& child : children) {
    if (dynamic_cast<Shadow*>(child.get())) child->removeFromParent();
  }
}

}  // namespace views
