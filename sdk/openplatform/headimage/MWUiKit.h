#pragma once

#include "platform/foundation/queues/Timer.h"
#include "platform/ui/view/Image.h"
#include "sdk/openplatform/api/OpenApiCalls.h"
#include "sdk/openplatform/common/SdkWindow.h"

namespace ui {
class ViewController;
}  // namespace ui
class SetHeadImageViewController;

/// Sets the user's head picture: shows the page that cuts it in a window over the app, and uploads
/// the cut. The session's delegate gets setUserHeadpicResponse(). Main thread.
/// The app does not use it yet.
class MWUiKit : public ui::Object {
 public:
  explicit MWUiKit(std::shared_ptr<OpenApiCalls> calls) : calls_(std::move(calls)) {}

  /// False without a valid session, and while the page is shown.
  bool setUserHeadpic(const ui::Image& image, const QString& fileName = {});
  /// The same page for the app to show, until the session's delegate gets doCloseViewController().
  /// Null when that is refused, or the picture is too large.
  std::shared_ptr<ui::ViewController> getHeadImageViewController(const ui::Image& image,
                                                                 const QString& fileName = {});

 private:
  bool canBegin() const;
  /// False, and the delegate has the answer, when the picture is too large.
  bool makePage(const ui::Image& image, const QString& fileName);
  bool upload(const ui::Image& cut, const QString& fileName);
  void doClose();

  const std::shared_ptr<OpenApiCalls> calls_;
  std::shared_ptr<SetHeadImageViewController> page_;
  SdkWindow window_;
  platform::Timer closeTimer_;
};
