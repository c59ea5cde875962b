#include "tests/restless/Person.h"

#include "platform/ui/controls/Switch.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/text/KeyTarget.h"
#include "platform/ui/text/TextField.h"
#include "platform/ui/view/Window.h"

namespace restless {
namespace {

using Found = ui::Driver::Found;

const std::string kStopped = "stop at the pin";

/// Long lists have many such captions; the digits make no difference.
QString kindOf(const Found& found) {
  QString text = found.what.value.left(12);
  for (QChar& letter : text) {
    if (letter.isDigit()) letter = '0';
  }
  return text;
}

bool leadsOut(const Found& found) {
  static const QStringList texts{"取消",   "关闭", "完成", "返回", "确定",
                                 "知道了", "跳过", "继续", "拒绝", "我知道了"};
  return texts.contains(found.what.value) || found.what.value.contains("back") ||
         found.what.value.contains("close");
}

bool goesOn(const Found& found) {
  static const QStringList texts{"确定", "登录", "提交", "下一步", "完成"};
  return texts.contains(found.what.value);
}

void addPages(const ui::ViewController& page, QStringList& names) {
  const QString name = QString::fromStdString(page.className());
  if (page.isVisible() && !names.contains(name)) names << name;
  for (const ui::PagePtr& child : page.children()) addPages(*child, names);
  if (const ui::ViewController* const above = page.presented()) addPages(*above, names);
}

/// The page that a finger would reach in the middle, and further down.
void addTouchedPages(QStringList& names) {
  for (const double y : {333., 620.}) {
    const ui::View* const view = ui::Screen::main().viewAt({187, y});
    const ui::ViewController* const page = view ? view->nearestController() : nullptr;
    if (!page) continue;
    const QString name = QString::fromStdString(page->className());
    names.removeOne(name);
    names << name;
  }
}

/// They have no caption.
void addSwitches(const ui::View& view, std::vector<Found>& found) {
  if (view.isHidden()) return;
  if (const auto* const control = dynamic_cast<const ui::Switch*>(&view)) {
    const QRectF frame = view.convert(view.bounds(), nullptr) & ui::Screen::main().bounds();
    const ui::View* const top = ui::Screen::main().viewAt(frame.center());
    if (top && top->isInside(&view)) found.push_back({"a switch", frame, control->isEnabled()});
  }
  for (const ui::ViewPtr& child : view.children()) addSwitches(*child, found);
}

void addFields(const ui::View& view, std::vector<QPointF>& fields) {
  if (view.isHidden()) return;
  if (dynamic_cast<const ui::TextField*>(&view)) {
    fields.push_back(view.convert(view.bounds(), nullptr).center());
  }
  for (const ui::ViewPtr& child : view.children()) addFields(*child, fields);
}

}  // namespace

QStringList shownPages() {
  QStringList names;
  for (const auto& window : ui::Screen::main().windows()) {
    if (!window->isHidden() && window->rootController()) addPages(*window->rootController(), names);
  }
  addTouchedPages(names);
  return names;
}

std::vector<Found> Person::look() {
  std::vector<Found> found;
  driver_.run([&] {
    found = ui::Driver::findAll();
    for (const auto& window : ui::Screen::main().windows()) addSwitches(*window, found);
  });
  std::erase_if(found, [](const Found& each) { return !each.isEnabled; });
  return found;
}

QPointF Person::anywhere() {
  return {static_cast<double>(draw_(375)), static_cast<double>(draw_(667))};
}

std::string Person::act() {
  const size_t lot = draw_(100);
  bool isTyping = false;
  driver_.run([&] { isTyping = ui::TextInput::current() || ui::KeyTarget::current(); });
  if (isTyping && lot < 40) return type();
  if (lot < 30 && driver_.sees("7") && driver_.sees("8") && driver_.isEnabled("7")) {
    return typePin();
  }
  if (lot < 80) return touch();
  if (lot < 93) return drag();
  if (lot < 97) {
    const QPointF at = anywhere();
    driver_.tap(at, 1 + static_cast<int>(draw_(2)));
    return "tap at " + std::to_string(at.x()) + ',' + std::to_string(at.y());
  }
  driver_.run([] { ui::goBack(); });
  return "press Esc";
}

std::string Person::tap(const Found& found) {
  // A button's edge is as good as its middle.
  const QPointF middle = found.frame.center();
  driver_.tap(middle);
  return "tap \"" + found.what.value.toStdString() + '"';
}

std::string Person::touch() {
  const std::vector<Found> all = look();
  if (all.empty()) return "see nothing";
  QString page;
  driver_.run([&] { page = shownPages().value(shownPages().size() - 1); });
  std::vector<double> weights;
  for (const Found& each : all) {
    const int count = touched_[page + kindOf(each)];
    weights.push_back(1. / (1 + count * count));
  }
  double lot = std::accumulate(weights.begin(), weights.end(), 0.) *
               static_cast<double>(draw_(1 << 20)) / (1 << 20);
  size_t index = 0;
  while (index + 1 < all.size() && lot >= weights[index]) lot -= weights[index++];
  const Found& chosen = all[index];
  ++touched_[page + kindOf(chosen)];
  if (draw_(12) != 0) return tap(chosen);
  driver_.press(chosen.frame.center(), 1.2);
  return "hold \"" + chosen.what.value.toStdString() + '"';
}

std::string Person::type() {
  if (typeIntoPage()) return "type into the page";
  const size_t lot = draw_(8);
  if (lot == 0) {
    driver_.pressReturn();
    return "press return";
  }
  if (lot == 1) {
    driver_.erase(static_cast<int>(1 + draw_(9)));
    return "erase";
  }
  if (lot > 2 && !knownText().isNull()) return fillIn();
  static const QStringList endings{"", " Reise", " 笔记 \U0001F600", "/..", ".txt", "'; --"};
  const QString text = name_() + endings[static_cast<int>(draw_(6))];
  driver_.commit(text);
  return "type \"" + text.toStdString() + '"';
}

/// For the field that has the keyboard.
QString Person::knownText() {
  bool isSecret = false;
  QString page;
  driver_.run([&] {
    auto* const field = dynamic_cast<ui::TextField*>(ui::TextInput::current());
    if (!field) return;
    isSecret = field->editor().isSecure();
    if (const auto* const owner = field->nearestController()) page = owner->className().c_str();
  });
  return knowledge_(page, isSecret);
}

std::string Person::fillIn() {
  std::vector<QPointF> fields;
  driver_.run([&] {
    // The page may have gone meanwhile.
    const auto* const field = dynamic_cast<ui::TextField*>(ui::TextInput::current());
    ui::ViewController* const page = field ? field->nearestController() : nullptr;
    if (page) addFields(*page->view(), fields);
  });
  for (const QPointF at : fields) {
    driver_.tap(at);
    const QString text = knownText();
    if (text.isNull()) continue;
    driver_.run([] {
      ui::TextInput* const input = ui::TextInput::current();
      if (input) input->editor().press(ui::TextEditor::Key::selectAll, false);
    });
    driver_.erase();
    driver_.commit(text);
  }
  for (const Found& each : look()) {
    if (goesOn(each) && draw_(4) != 0) return "fill in the form, " + tap(each);
  }
  return "fill in the form";
}

std::string Person::typePin() {
  for (const char* const digit : {"0", "0", "0", "7"}) {
    if (!driver_.sees(digit) || !driver_.isEnabled(digit)) return kStopped;
    driver_.tap(digit);
  }
  return "type the pin";
}

std::string Person::drag() {
  const QPointF from = anywhere();
  switch (draw_(6)) {
    case 0:
      driver_.drag({2, from.y()}, {300, from.y()});
      return "drag from the left edge";
    case 1:
      driver_.drag({from.x(), 150}, {from.x(), 500});
      return "pull down";
    case 2:
      driver_.drag({from.x(), 500}, {from.x(), 150});
      return "pull up";
    case 3:
      driver_.drag({300, from.y()}, {80, from.y()});
      return "drag left";
    case 4:
      driver_.pinch({187, 333}, 60, 240);
      return "pinch";
    default:
      driver_.drag(from, anywhere());
      return "drag";
  }
}

std::string Person::runErrand(const QStringList& steps, const std::function<void()>& beforeStep) {
  constexpr double kSecondsToLook = 0.7;
  for (int tries = 0; tries < 6 && !driver_.sees(steps[0]); ++tries) {
    driver_.run([] { ui::goBack(); });
    driver_.wait(kSecondsToLook);
  }
  for (const QString& step : steps) {
    beforeStep();
    if (!take(step)) return "look for " + step.toStdString();
    if (&step != &steps.last()) driver_.wait(kSecondsToLook);
  }
  return "go to " + steps.join(", ").toStdString();
}

bool Person::take(const QString& step) {
  if (step == kTypeName) {
    if (!typeIntoPage()) driver_.commit(name_() + QString::number(draw_(1000)));
    return true;
  }
  if (step == kTypePin) return typePin() != kStopped;
  if (step == kPressReturn) return driver_.pressReturn(), true;
  const std::vector<Found> all = look();
  const auto isIt = [&](const Found& each) { return each.what.value == step; };
  const auto startsSo = [&](const Found& each) { return each.what.value.startsWith(step); };
  auto found = std::ranges::find_if(all, isIt);
  if (found == all.end()) found = std::ranges::find_if(all, startsSo);
  if (found == all.end()) return false;
  tap(*found);
  return true;
}

bool Person::typeIntoPage() {
  bool isInPage = false;
  driver_.run([&] {
    ui::KeyTarget* const target = ui::KeyTarget::current();
    if (!target) return;
    isInPage = true;
    QKeyEvent key(QEvent::KeyPress, 0, Qt::NoModifier, name_());
    target->keyEvent(key);
  });
  return isInPage;
}

std::string Person::leave() {
  std::vector<Found> ways = look();
  if (draw_(3) != 0) std::erase_if(ways, [](const Found& each) { return !leadsOut(each); });
  if (!ways.empty() && draw_(6) != 0) return tap(ways[draw_(ways.size())]);
  if (draw_(2) == 0) return act();
  driver_.run([] { ui::goBack(); });
  return "press Esc";
}

}  // namespace restless
