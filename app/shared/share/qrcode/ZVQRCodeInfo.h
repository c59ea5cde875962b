#pragma once

#include "app/shared/share/ZVShareObject.h"
#include "platform/ui/Object.h"

inline constexpr QSize kQRCodeImageSize{160, 160};

/// The QR code of some items' share link, and its loading. Main thread.
class ZVQRCodeInfo final : public ui::Object {
 public:
  using Completion = std::function<void(const platform::Error& error)>;

  explicit ZVQRCodeInfo(ZelvarItemList files) : qrFiles_(std::move(files)) {}

  /// Fetches a new link and makes its code; a failure keeps the old code. While a load runs, the
  /// call is dropped with its completion.
  void reloadQRCodeInfo(Completion completion);

  const ui::Image& qrCodeImage() const { return qrCodeImage_; }
  const ui::Image& infoIcon() const { return shareObj_.thumb; }
  const QString& detailTitle() const { return shareObj_.title; }
  const QString& detailInfo() const { return shareObj_.detail; }
  static QString scanTips() { return "好友扫描二维码,立即保存文件"; }

 private:
  platform::Error encodeLink();

  const ZelvarItemList qrFiles_;
  ZVShareObject shareObj_;
  ui::Image qrCodeImage_;
  bool isLoadingLink_ = false;
};
