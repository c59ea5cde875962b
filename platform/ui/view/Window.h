#pragma once

#include "platform/ui/view/View.h"

namespace ui {

/// A page that waits covers no alert, and the phone's own window covers all that apps show.
enum class WindowLevel { normal = 0, waiting = 1000, alert = 2000, phone = 3000 };

/// A layer of the screen with a page in it. Hidden when made; the screen holds it while it shows.
class Window : public View {
 public:
  explicit Window(const QRectF& frame = {});
  ~Window() override;

  WindowLevel level() const { return level_; }
  void setLevel(WindowLevel level);
  /// Showing one puts it on top of its level.
  void setHidden(bool hidden) override;
  void makeKeyAndVisible();
  bool isKey() const;

  std::shared_ptr<ViewController> rootController() const { return root_; }
  /// Replaces the page. One that is presented over the old page is dismissed first.
  void setRootController(std::shared_ptr<ViewController> root);

  void layout() override;

 private:
  WindowLevel level_ = WindowLevel::normal;
  std::shared_ptr<ViewController> root_;
};

}  // namespace ui
