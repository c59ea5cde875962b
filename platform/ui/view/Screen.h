#pragma once

#include <QImage>
#include <QKeyEvent>
#include <QRegion>
#include <atomic>
#include <functional>
#include <memory>
#include <vector>

#include "platform/ui/Object.h"
#include "platform/ui/view/Image.h"

namespace ui {

class TouchRouter;
class View;
class Window;

/// Displays a screen: a desktop window, or an image in tests.
class Host {
 public:
  virtual ~Host() = default;
  /// Something changed in this part, in points. Paint with Screen::paint() soon.
  virtual void needsPaint(const QRectF& part) = 0;
  virtual QString clipboardText() = 0;
  virtual void setClipboardText(const QString& text) = 0;
  /// False while another program has it.
  virtual bool hasKeyboard() const { return true; }
  /// The text that has the keyboard takes what is being composed: it is about to lose the keyboard.
  virtual void endComposition() {}
  /// The keyboard focus moved to a text view, or away from all.
  virtual void focusChanged() {}
  /// The caret or the text around it moved.
  virtual void inputStateChanged() {}
};

/// The phone's one display with all its windows. A host feeds it with input and paints it. One for
/// each running program, main thread.
class Screen : public std::enable_shared_from_this<Screen> {
 public:
  Screen();
  ~Screen();
  static Screen& main();

  QSizeF size() const { return size_; }
  /// Pixels to a point. Always whole, so that edges, hairlines and pictures fall on pixels. Any
  /// thread.
  double scale() const { return scale_; }
  QRectF bounds() const { return QRectF(QPointF(), size_); }
  /// The length of one device pixel.
  double pixel() const { return 1 / scale_; }
  /// A fractional display scale is rounded up; the host shrinks each frame with a FrameScaler.
  void configure(QSizeF size, double displayScale);
  double statusBarHeight() const { return 20; }
  /// As the page that reaches up there wants it now.
  bool hidesStatusBar() const;
  void setHost(Host* host);
  Host* host() const { return host_; }
  bool hasKeyboard() const { return !host_ || host_->hasKeyboard(); }

  /// All windows, the lowest first. Those that are not hidden hold themselves.
  const std::vector<std::shared_ptr<Window>>& windows() const { return windows_; }
  Window* keyWindow() const;

  /// Lays out and paints one frame at the next turn of the frame clock.
  void requestFrame();
  /// Runs what layout is due in all windows, now.
  void layoutNow();
  /// Paints this part, in points, onto a device with scale() pixels to a point.
  void paint(QPainter& painter, const QRectF& part);
  /// The whole screen as it is seen now.
  QImage picture();
  /// The same as a display with this scale shows it.
  QImage picture(double displayScale);

  /// What a finger at this point touches; null where nothing takes it.
  View* viewAt(QPointF point) const;
  // Input from the host, in points.
  TouchRouter& touches() { return *touches_; }
  /// Called at each touch and key press, before anything answers it.
  void onInput(std::function<void()> told) { inputTold_ = std::move(told); }
  void tellInput() const {
    if (inputTold_) inputTold_();
  }
  /// The view that has the keyboard: a TextInput or a KeyTarget.
  View* focus() const;
  /// Tells all pages that the phone runs out of memory.
  void warnOfMemory();
  /// Ends what is being typed.
  void endEditing();

 private:
  friend class View;
  friend class Window;
  friend class TextInput;
  friend class KeyTarget;

  void frameEnd();
  void paint(QPainter& painter, const QRectF& part, double scale);
  void show(const std::shared_ptr<Window>& window);
  void hide(Window* window);
  void sort();
  void addDirty(const QRectF& part) { dirty_ |= part; }

  QSizeF size_{375, 667};
  std::atomic<double> scale_ = 2;
  Host* host_ = nullptr;
  std::vector<std::shared_ptr<Window>> windows_;
  std::weak_ptr<Window> key_;
  std::weak_ptr<View> focus_;
  std::vector<std::weak_ptr<View>> changed_;
  QRectF dirty_;
  std::unique_ptr<TouchRouter> touches_;
  std::function<void()> inputTold_;
};

}  // namespace ui
