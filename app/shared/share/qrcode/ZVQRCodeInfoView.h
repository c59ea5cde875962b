#pragma once

#include "platform/foundation/queues/Timer.h"
#include "platform/ui/controls/Control.h"
#include "platform/ui/controls/Spinner.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

class ZVQRCodeInfo;

/// The card of the QR-code page: the code or what went wrong, a tip, and what is shared. The
/// loading indicator is independent of the rest. Main thread.
class ZVQRCodeInfoView final : public ui::View {
 public:
  /// `retry` follows a tap on the code area in the last three states below.
  explicit ZVQRCodeInfoView(ui::Control::Handler retry);

  void updateWithQRCodeInfo(const ZVQRCodeInfo& info);
  void showExpired();
  void showLoadFailed();
  void showDisconnection();

  void showLoadingView();
  void stopLoadingView();
  void stopLoadingViewAfterDelay(double seconds);

 private:
  void buildCodeArea(ui::Control::Handler retry);
  void buildDetails();
  void showDetails(const ZVQRCodeInfo& info);
  void showState(const ui::Image& picture, const QString& tip, const QColor& color, bool canRetry);

  std::shared_ptr<ui::ImageView> qrCodeImageView_;
  std::shared_ptr<ui::ImageView> qrIconView_;
  std::shared_ptr<ui::Label> scanTipsLable_;
  std::shared_ptr<ui::Spinner> indicatorView_;
  std::shared_ptr<ui::ImageView> detailIconView_;
  std::shared_ptr<ui::Label> detailTitleLabel_;
  std::shared_ptr<ui::Label> detailInfoLabel_;
  bool canRetry_ = false;
  platform::Timer stopTimer_;
};
