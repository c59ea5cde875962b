#pragma once

#include "platform/foundation/queues/Timer.h"
#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/Image.h"
#include "sdk/openplatform/http/APIResponse.h"

namespace ui {
class BarItem;
class ImageView;
class Label;
class Spinner;
}  // namespace ui
class UINotifyView;

/// The user moves and scales a picture under a square, whose content becomes the head picture.
/// Main thread. The app does not use it yet.
class SetHeadImageViewController : public ui::ViewController, public ui::ScrollDelegate {
 public:
  struct Delegate {
    /// Sends the cut; its answer goes to setViewControllerResponse(). False when nothing was sent.
    std::function<bool(const ui::Image& cut)> didFinishedSetUserLocalPic;
    /// The page is done, or was cancelled.
    std::function<void()> didCancelled;
  };

  SetHeadImageViewController(const ui::Image& image, QString appId, Delegate delegate);

  void setNick(const QString& nick);
  bool hasNick() const;
  void setViewControllerResponse(const APIResponse& response);
  /// A letter beyond Latin-1 counts twice. A cut text ends with "…".
  static QString truncated(const QString& text, int limit);

  void viewDidLoad() override;
  bool hidesStatusBar() const override { return true; }
  void didReceiveMemoryWarning() override { cancelBtnClick(); }

 private:
  void willBeginDragging(ui::ScrollView&) override;
  ui::View* viewForZooming(ui::ScrollView&) override;

  /// Where the square lies on the screen.
  QRectF square() const;
  void addPicture();
  void addBands();
  void cancelBtnClick();
  void selectBtnClick();
  ui::Image cut() const;
  void offerRetry(const QString& text);
  void showNotify(const QString& icon, const QString& text, std::function<void()> gone = {});
  double secondsShown() const;

  const ui::Image image_;
  const QString appId_;
  const Delegate delegate_;
  const QDateTime enterTime_;
  std::shared_ptr<ui::ScrollView> scrollView_;
  std::shared_ptr<ui::ImageView> headImage_;
  std::shared_ptr<ui::ImageView> kxImage_;
  std::shared_ptr<ui::Label> nickLabel_;
  std::shared_ptr<ui::BarItem> selectBtn_;
  std::shared_ptr<ui::Spinner> activityView_;
  std::shared_ptr<UINotifyView> notify_;
  platform::Timer timer_;
};
