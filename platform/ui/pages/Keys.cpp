#include "platform/ui/pages/Keys.h"

#include <algorithm>

#include "base/Process.h"
#include "platform/ui/Calls.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TopPage.h"
#include "platform/ui/text/KeyTarget.h"
#include "platform/ui/text/TextInput.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Screen.h"

namespace ui {
namespace {

QPointF middleOf(const View& view) {
  return view.convert(view.bounds(), nullptr).center();
}

bool isReachable(const View& view) {
  const View* const touched = Screen::main().viewAt(middleOf(view));
  return touched && touched->isInside(&view);
}

void collect(View& view, const std::function<bool(View&)>& matches, std::vector<View*>& found) {
  if (view.isHidden()) return;
  if (matches(view) && isReachable(view)) found.push_back(&view);
  for (const ViewPtr& child : view.children()) collect(*child, matches, found);
}

/// Below the root, in reading order.
std::vector<View*> reachableViews(View& root, const std::function<bool(View&)>& matches) {
  std::vector<View*> found;
  collect(root, matches, found);
  std::ranges::stable_sort(found, {}, [](const View* view) {
    return std::pair(middleOf(*view).y(), middleOf(*view).x());
  });
  return found;
}

constexpr double kLine = 60;  // points that one press of an arrow moves

/// The innermost one in front that a finger could move this way.
std::shared_ptr<ScrollView> frontScrollView(QPointF way) {
  const Screen& screen = Screen::main();
  for (View* view = screen.viewAt(screen.bounds().center()); view; view = view->parent()) {
    auto* const scroll = dynamic_cast<ScrollView*>(view);
    if (scroll && scroll->isScrollEnabled() && scroll->pan().follows(way)) return strong(scroll);
  }
  return nullptr;
}

constexpr double kCodePause = 0.7;  // between the digits of two codes

/// The last that a keypad did not take.
struct MissedDigit {
  double time = -1;
};

/// Where the key End has led to last.
struct LeftAtEnd {
  std::weak_ptr<ScrollView> list;
  QPointF offset;
};

Popup* frontPopup() {
  View* const touched = Screen::main().viewAt(Screen::main().bounds().center());
  View* view = touched;
  while (view && !dynamic_cast<Popup*>(view)) view = view->parent();
  if (view || !touched) return dynamic_cast<Popup*>(view);
  return dynamic_cast<Popup*>(touched->nearestController());
}

/// Null while a message takes all touches.
ViewController* frontPage() {
  Screen::main().layoutNow();
  const View* const touched = Screen::main().viewAt(Screen::main().bounds().center());
  const Window* const window = touched ? touched->window() : nullptr;
  if (!window || !window->rootController()) return nullptr;
  // The uppermost layer of the window: also what a page inside another one presents.
  ViewController* layer = window->rootController().get();
  for (const ViewPtr& view : window->children()) {
    if (ViewController* const owner = view->nearestController()) layer = owner;
  }
  ViewController* page = &innermostPage(*layer);
  while (ViewController* const above = presentedOver(*page)) page = &innermostPage(*above);
  return page;
}

bool pressFirstControl(View& root, const std::function<bool(const Control&)>& matches) {
  const auto controls = reachableViews(root, [&](View& view) {
    const auto* const control = dynamic_cast<Control*>(&view);
    return control && control->isEnabled() && matches(*control);
  });
  if (controls.empty()) return false;
  Calls::current().send(*strong(static_cast<Control*>(controls.front())), ControlEvent::upInside);
  return true;
}

bool says(const View& view, const QStringList& texts) {
  return texts.contains(view.shownText()) ||
         std::ranges::any_of(view.children(),
                             [&](const auto& child) { return says(*child, texts); });
}

bool pressButtonThatSays(View& root, const QStringList& texts) {
  return pressFirstControl(root, [&](const Control& control) { return says(control, texts); });
}

bool goBackInStack(NavigationController& stack) {
  ViewController& page = *stack.topPage();
  const BarItems& left = page.navigationItem()->leftItems();
  const bool isFirst = stack.pages().size() == 1;
  if (pressButtonThatSays(stack.bar(), {"取消"})) return true;
  if (isFirst && !stack.presenting()) return false;
  // Where the way out stands at the right, the left may hold anything, such as the choice of all.
  const auto closes = [](const auto& item) {
    return !item->isSpace() && pressButtonThatSays(*item->view(), {"关闭"});
  };
  if (isFirst && std::ranges::any_of(page.navigationItem()->rightItems(), closes)) return true;
  // The page's own button knows what leaving means: a note is saved, a web page goes back.
  for (const auto& item : left) {
    if (item->isSpace()) continue;
    if (pressFirstControl(*item->view(), [](const Control&) { return true; })) return true;
  }
  if (isFirst) return pressButtonThatSays(stack.bar(), {"关闭", "完成"});
  return !page.navigationItem()->hidesBackButton() && page.mayGoBack() && stack.pop(true);
}

}  // namespace

bool goBack() {
  ViewController* const page = frontPage();
  if (!page) return false;
  if (Popup* const popup = frontPopup()) {
    popup->dismissPopup();
    return true;
  }
  if (auto* const alert = dynamic_cast<Alert*>(page)) {
    const int cancel = alert->cancelIndex();
    if (cancel < 0 && alert->buttonCount() < 2) return false;  // it has to be pressed
    // Without an answer at once: the next letters may come while it still fades.
    cancel < 0 ? alert->close(false) : alert->press(cancel);
    return true;
  }
  NavigationController* const stack = page->navigationController();
  if (stack && goBackInStack(*stack)) return true;
  if (pressButtonThatSays(*page->view(), {"取消", "关闭", "拒绝"})) return true;
  if (!page->presenting() || !page->mayGoBack()) return false;
  page->leave(true);
  return true;
}

bool confirm() {
  auto* const alert = dynamic_cast<Alert*>(frontPage());
  if (!alert || alert->buttonCount() < 1 || alert->buttonCount() > 2) return false;
  // Whoever writes meant a new line: as with clicks, nobody has seen it so soon.
  if (Screen::main().focus() && alert->secondsOpen() < 0.5) return false;
  const int no = std::max(alert->cancelIndex(), 0);
  const int yes = alert->buttonCount() == 2 ? 1 - no : 0;
  if (alert->kindOf(yes) == AlertButton::destructive) return false;
  alert->press(yes);
  return true;
}

bool focusNextField(bool backwards) {
  TextInput* const current = TextInput::current();
  if (current && !backwards && current->tabPressed()) return true;
  ViewController* const page = frontPage();
  if (!page) return false;
  auto fields = reachableViews(*page->view(), [](View& view) {
    const auto* const input = dynamic_cast<TextInput*>(&view);
    return input && input->isEditable();
  });
  if (fields.empty()) return false;
  if (backwards) std::ranges::reverse(fields);
  auto next = std::ranges::find(fields, Screen::main().focus());
  if (next == fields.end() || ++next == fields.end()) next = fields.begin();
  return dynamic_cast<TextInput&>(**next).becomeFocus();
}

bool pressKeypad(const QString& title) {
  ViewController* const page = frontPage();
  if (!page) return false;
  const auto digits = reachableViews(*page->view(), [](const View& view) {
    const auto* const button = dynamic_cast<const Button*>(&view);
    return button && button->title().size() == 1 && button->title().front().isDigit();
  });
  if (digits.size() != 10) return false;
  // Nothing of a code that began while it was resting: the rest would spoil the next one.
  const double now = FrameClock::shared().now();
  double& missed = base::shared<MissedDigit>()->time;
  if (now - missed > kCodePause && pressButtonThatSays(*page->view(), {title})) return true;
  if (title.front().isDigit()) missed = now;
  return false;
}

bool scroll(ScrollKey key) {
  using enum ScrollKey;
  Screen& screen = Screen::main();
  screen.layoutNow();
  const bool isBack = key == up || key == left || key == pageUp || key == home;
  QPointF way(0, isBack ? 1 : -1);
  if (key == left || key == right) way = way.transposed();
  auto view = frontScrollView(way);
  // Pages that lie side by side are turned by all keys.
  if (!view && way.x() == 0) view = frontScrollView(way.transposed());
  if (!view) return false;
  TouchRouter& touches = screen.touches();
  if (key == home || key == end) {
    touches.wheelEnd();
    if (view->isPaging()) {
      auto* const pages = dynamic_cast<Paged*>(view->nearestController());
      return pages && pages->turnToEnd(key == home);
    }
    QPointF target(view->offset().x(),
                   (isBack ? view->smallestOffset() : view->largestOffset()).y());
    // As after a drag: a list that comes in pages loads the next one.
    if (const auto delegate = view->delegate().lock()) {
      delegate->willEndDragging(*view, way, target);
    }
    view->setOffset(target);
    if (key == end) *base::shared<LeftAtEnd>() = {view, view->offset()};
    return true;
  }
  const double page = view->height() - view->inset().top() - view->inset().bottom() - kLine;
  const bool isPage = key == pageUp || key == pageDown;
  if (view->isPaging()) touches.wheelEnd();
  touches.wheel(screen.bounds().center(), way * (isPage ? std::max(page, kLine) : kLine));
  if (view->isPaging()) touches.wheelEnd();  // each press turns one
  return true;
}

void followEnd(ScrollView& list) {
  const auto left = base::shared<LeftAtEnd>();
  if (left->list.lock().get() != &list || left->offset != list.offset()) return;
  list.layoutNow();
  list.setOffset({list.offset().x(), list.largestOffset().y()});
  left->offset = list.offset();
}

void focusShownText() {
  ViewController* const page = frontPage();
  if (!page) return;
  const auto texts = reachableViews(
      *page->view(), [](View& view) { return dynamic_cast<KeyTarget*>(&view) != nullptr; });
  if (!texts.empty()) dynamic_cast<KeyTarget&>(*texts.front()).becomeFocus();
}

bool togglePlaying() {
  ViewController* const page = frontPage();
  if (!page) return false;
  const auto players = reachableViews(
      *page->view(), [](View& view) { return dynamic_cast<Playable*>(&view) != nullptr; });
  if (players.empty()) return false;
  dynamic_cast<Playable&>(*players.front()).togglePlaying();
  return true;
}

bool refresh() {
  const auto list = frontScrollView({0, 1});
  if (!list) return false;
  for (const auto children = list->children(); const ViewPtr& child : children) {
    auto* const header = dynamic_cast<Refreshable*>(child.get());
    if (!header) continue;
    header->refresh();
    return true;
  }
  return false;
}

bool isFocusCovered() {
  const View* const focus = Screen::main().focus();
  const auto& windows = Screen::main().windows();
  const auto front = std::find_if(windows.rbegin(), windows.rend(),
                                  [](const auto& window) { return window->rootController(); });
  return focus && front != windows.rend() && focus->window() != front->get();
}

}  // namespace ui
