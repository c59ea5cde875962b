#include "platform/ui/driver/Driver.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <algorithm>
#include <cmath>

#include "base/Process.h"
#include "base/Simulation.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/text/TextInput.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Window.h"

namespace ui {
namespace {

constexpr double kStep = 0.016;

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

bool Driver::waitForText(const QString& text, double seconds) const {
  return waitUntil([&] { return find(text).has_value(); }, seconds);
}

void Driver::settle(double seconds) const {
  wait(2 * kStep);
  waitUntil([] { return !FrameClock::shared().isBusy(); }, seconds);
  wait(2 * kStep);
}

// --- Eyes ---

/// What is covered, hidden or beyond the edge cannot be touched and so is not there.
std::vector<Driver::Found> Driver::find() const {
  std::vector<Found> all;
  Screen& screen = Screen::main();
  screen.layoutNow();
  const std::function<void(const View&)> look = [&](const View& view) {
    if (view.isHidden() || view.alpha() < 0.01) return;
    const QString text = view.shownText();
    if (!text.isEmpty()) {
      const QRectF frame = view.convert(view.bounds(), nullptr) & screen.bounds();
      const View* top = frame.isEmpty() ? nullptr : screen.viewAt(frame.center());
      if (top && (view.isInside(top) || top->isInside(&view))) all.push_back({text, frame});
    }
    for (const auto& child : view.children()) look(*child);
  };
  for (const auto& window : screen.windows()) look(*window);
  std::stable_sort(all.begin(), all.end(), [](const Found& a, const Found& b) {
    return std::pair(a.frame.top(), a.frame.left()) < std::pair(b.frame.top(), b.frame.left());
  });
  return all;
}

std::optional<Driver::Found> Driver::find(const QString& text) const {
  const auto all = find();
  const auto whole =
      std::find_if(all.begin(), all.end(), [&](const Found& found) { return found.text == text; });
  if (whole != all.end()) return *whole;
  const auto part = std::find_if(all.begin(), all.end(),
                                 [&](const Found& found) { return found.text.contains(text); });
  return part == all.end() ? std::nullopt : std::optional(*part);
}

bool Driver::sees(const QString& text) const {
  return !frameOf(text).isNull();
}

QStringList Driver::texts() const {
  QStringList texts;
  run([&] {
    for (const Found& found : find()) texts.push_back(found.text);
  });
  return texts;
}

QRectF Driver::frameOf(const QString& text) const {
  QRectF frame;
  run([&] {
    if (const auto found = find(text)) frame = found->frame;
  });
  return frame;
}

// --- Hands ---

bool Driver::tap(const QString& text) const {
  const QRectF frame = frameOf(text);
  if (frame.isNull()) return false;
  tap(frame.center());
  return true;
}

void Driver::tap(QPointF at, int times) const {
  for (int i = 0; i < times; ++i) {
    press(at, 0.05);
    wait(0.05);
  }
}

bool Driver::press(const QString& text, double seconds) const {
  const QRectF frame = frameOf(text);
  if (frame.isNull()) return false;
  press(frame.center(), seconds);
  return true;
}

void Driver::press(QPointF at, double seconds) const {
  run([&] { Screen::main().touches().down(0, at); });
  wait(seconds);
  run([&] { Screen::main().touches().up(0, at); });
}

void Driver::drag(QPointF from, QPointF to, double seconds, bool holds) const {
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

bool Driver::pressAlert(int index) const {
  bool pressed = false;
  run([&] {
    const auto open = Alert::open();
    if (open.empty() || index < 0 || index >= open.back()->buttonCount()) return;
    open.back()->press(index);
    pressed = true;
  });
  return pressed;
}

bool Driver::save(const QString& path) const {
  bool saved = false;
  run([&] { saved = Screen::main().picture().save(path); });
  return saved;
}

}  // namespace ui
