#include "platform/ui/driver/Driver.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <algorithm>
#include <cmath>

#include "base/Process.h"
#include "base/Simulation.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/controls/SegmentedControl.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/text/TextInput.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Window.h"

namespace ui {
namespace {

constexpr double kStep = 0.016;

bool isInDisabledControl(const View* view) {
  for (; view; view = view->parent()) {
    const auto* control = dynamic_cast<const Control*>(view);
    if (control && !control->isEnabled()) return true;
  }
  return false;
}

}  // namespace

Driver::Driver()
    : call_([](const std::function<void()>& block) {
        const auto done = std::make_shared<bool>(false);
        base::postToMain([&block, done] {
          block();
          *done = true;
        });
        while (!*done) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
      }),
      pass_([](double seconds) {
        const int64_t end = base::clock().monotonicUs() + std::llround(seconds * 1e6);
        while (base::clock().monotonicUs() < end) {
          QCoreApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents, 5);
        }
      }) {}

Driver::Driver(base::Simulation& machine, std::shared_ptr<base::Process> program)
    : call_([&machine, program](const std::function<void()>& block) {
        machine.call(program, block);
      }),
      pass_([&machine](double seconds) {
        machine.runFor(base::Millis(std::llround(seconds * 1000)));
      }) {}

bool Driver::waitUntil(const std::function<bool()>& condition, double seconds) const {
  for (double passed = 0;; passed += kStep) {
    bool holds = false;
    run([&] { holds = condition(); });
    if (holds || passed > seconds) return holds;
    wait(kStep);
  }
}

bool Driver::waitForText(const Target& target, double seconds) const {
  return waitUntil([&] { return find(target).has_value(); }, seconds);
}

void Driver::waitFor(const Target& target, double seconds) const {
  if (!waitForText(target, seconds)) miss('"' + target.value + "\" did not appear");
}

void Driver::settle(double seconds) const {
  wait(2 * kStep);
  waitUntil([] { return !FrameClock::shared().isBusy(); }, seconds);
  wait(2 * kStep);
}

// --- Looking ---

/// What the view itself shows, in its own coordinates.
std::vector<Driver::Found> Driver::captionsOf(const View& view) {
  std::vector<Found> captions{{view.shownText(), view.bounds()}};
  if (const auto* segments = dynamic_cast<const SegmentedControl*>(&view)) {
    for (int i = 0; i < segments->titles().size(); ++i) {
      captions.push_back({segments->titles()[i], segments->segmentFrame(i)});
    }
  } else if (const auto* image = dynamic_cast<const ImageView*>(&view)) {
    captions.push_back({picture(image->image().name()), view.bounds()});
  } else if (const auto* button = dynamic_cast<const Button*>(&view)) {
    captions.push_back({picture(button->currentBackgroundImage().name()), view.bounds()});
  }
  std::erase_if(captions, [](const Found& each) { return each.what.value.isEmpty(); });
  return captions;
}

std::vector<Driver::Found> Driver::findAll() {
  std::vector<Found> all;
  Screen& screen = Screen::main();
  screen.layoutNow();
  const std::function<void(const View&)> look = [&](const View& view) {
    if (view.isHidden() || view.alpha() < 0.01) return;
    for (const Found& caption : captionsOf(view)) {
      const QRectF frame = view.convert(caption.frame, nullptr) & screen.bounds();
      const View* top = frame.isEmpty() ? nullptr : screen.viewAt(frame.center());
      if (!top) continue;
      // A window that lets touches through, such as that of a message, still shows its content.
      const bool isOverlay = view.window() && !view.window()->takesTouches();
      if (isOverlay || view.isInside(top) || top->isInside(&view)) {
        all.push_back({caption.what, frame, !isInDisabledControl(&view)});
      }
    }
    for (const auto& child : view.children()) look(*child);
  };
  for (const auto& window : screen.windows()) look(*window);
  std::stable_sort(all.begin(), all.end(), [](const Found& a, const Found& b) {
    return std::pair(a.frame.top(), a.frame.left()) < std::pair(b.frame.top(), b.frame.left());
  });
  return all;
}

std::optional<Driver::Found> Driver::find(const Target& target) {
  int skipped = 0;
  for (const Found& found : findAll()) {
    if (target.matches(found.what) && skipped++ == target.index) return found;
  }
  return std::nullopt;
}

Driver::Found Driver::require(const Target& target) const {
  std::optional<Found> found;
  run([&] { found = find(target); });
  // A person looks further down the list.
  constexpr int kMostPages = 2;
  for (int page = 0; !found && page < kMostPages; ++page) {
    drag({187, 540}, {187, 200});
    settle();
    run([&] { found = find(target); });
  }
  if (!found) miss('"' + target.value + "\" is not on the screen");
  return *found;
}

void Driver::miss(const QString& problem) const {
  const QString report =
      problem + "\n  texts: " + texts().join(" | ") + "\n  pictures: " + pictures().join(" | ");
  throw Miss(report.toStdString());
}

bool Driver::sees(const Target& target) const {
  return !frameOf(target).isNull();
}

QRectF Driver::frameOf(const Target& target) const {
  QRectF frame;
  run([&] {
    if (const auto found = find(target)) frame = found->frame;
  });
  return frame;
}

bool Driver::isEnabled(const Target& target) const {
  return require(target).isEnabled;
}

QStringList Driver::list(Target::Kind kind) const {
  QStringList values;
  run([&] {
    for (const Found& found : findAll()) {
      if (found.what.kind == kind) values << found.what.value;
    }
  });
  return values;
}

QStringList Driver::texts() const {
  return list(Target::Kind::text);
}
QStringList Driver::pictures() const {
  return list(Target::Kind::picture);
}

// --- Touching ---

QPointF Driver::touchPoint(const Target& target) const {
  const Found found = require(target);
  if (!found.isEnabled) miss('"' + target.value + "\" is disabled");
  return found.frame.center();
}

void Driver::tap(const Target& target) const {
  tap(touchPoint(target));
}

/// A test means each tap, however quickly it follows another: only several `times` are quick ones.
void Driver::tap(QPointF at, int times) const {
  waitUntil([at] {
    TouchRouter& touches = Screen::main().touches();
    return touches.takesPress(at) && !touches.isSecondTap(at);
  });
  for (int i = 0; i < times; ++i) {
    press(at, 0.05);
    wait(0.05);
  }
}

void Driver::press(const Target& target, double seconds) const {
  const QPointF at = touchPoint(target);
  waitUntil([at] { return Screen::main().touches().takesPress(at); });
  press(at, seconds);
}

void Driver::press(QPointF at, double seconds) const {
  run([&] { Screen::main().touches().down(0, at); });
  wait(seconds);
  run([&] { Screen::main().touches().up(0, at); });
}

void Driver::drag(QPointF from, QPointF to, double seconds, bool holds) const {
  waitUntil([from] { return Screen::main().touches().takesPress(from); });
  run([&] { Screen::main().touches().down(0, from); });
  const int steps = std::max(1, static_cast<int>(std::lround(seconds / kStep)));
  for (int i = 1; i <= steps; ++i) {
    wait(kStep);
    run([&] { Screen::main().touches().move(0, from + (to - from) * i / steps); });
  }
  held_ = to;
  if (!holds) drop();
}

void Driver::drop() const {
  run([&] { Screen::main().touches().up(0, held_); });
}

void Driver::pinch(QPointF center, double from, double to, double seconds) const {
  const auto finger = [&](double distance, int side) {
    return center + QPointF(side * distance / 2, 0);
  };
  run([&] {
    Screen::main().touches().down(0, finger(from, -1));
    Screen::main().touches().down(1, finger(from, 1));
  });
  const int steps = std::max(1, static_cast<int>(std::lround(seconds / kStep)));
  for (int i = 1; i <= steps; ++i) {
    wait(kStep);
    const double distance = from + (to - from) * i / steps;
    run([&] {
      Screen::main().touches().move(0, finger(distance, -1));
      Screen::main().touches().move(1, finger(distance, 1));
    });
  }
  run([&] {
    Screen::main().touches().up(0, finger(to, -1));
    Screen::main().touches().up(1, finger(to, 1));
  });
}

void Driver::wheel(QPointF at, QPointF delta) const {
  run([&] { Screen::main().touches().wheel(at, delta); });
}

// --- The keyboard ---

void Driver::type(const QString& text) const {
  for (const QChar letter : text) {
    run([&] {
      if (TextInput* input = TextInput::current()) input->type(letter);
    });
  }
}

void Driver::compose(const QString& proposal) const {
  run([&] {
    TextInput* input = TextInput::current();
    if (input) input->editor().compose(proposal, static_cast<int>(proposal.size()));
  });
}

void Driver::commit(const QString& text) const {
  run([&] {
    if (TextInput* input = TextInput::current()) input->editor().commit(text);
  });
}

void Driver::erase(int letters) const {
  for (int i = 0; i < letters; ++i) {
    run([&] {
      TextInput* input = TextInput::current();
      if (input) input->editor().press(TextEditor::Key::backspace, false);
    });
  }
}

void Driver::pressReturn() const {
  run([&] {
    if (TextInput* input = TextInput::current()) input->pressReturn();
  });
}

void Driver::paste(const QString& text) const {
  run([&] {
    if (Host* host = Screen::main().host()) host->setClipboardText(text);
    if (TextInput* input = TextInput::current()) input->paste();
  });
}

void Driver::pressAlert(int index) const {
  bool pressed = false;
  run([&] {
    const auto open = Alert::open();
    if (open.empty() || index < 0 || index >= open.back()->buttonCount()) return;
    open.back()->press(index);
    pressed = true;
  });
  if (!pressed) miss(QString("no alert has a button %1").arg(index));
}

bool Driver::save(const QString& path, double scale) const {
  bool saved = false;
  run([&] { saved = Screen::main().picture(scale).save(path); });
  return saved;
}

}  // namespace ui
