#include "app/features/preview/online/FileWebView.h"

#include "app/services/account/ZVConfigManager.h"
#include "platform/ui/touch/PinchGesture.h"
#include "sdk/webnet/facade/RXWebView.h"
#include "sdk/webnet/facade/RXWebViewHelper.h"

namespace {

std::shared_ptr<desk::WebView> makeWebView() {
  if (!ZVConfigManager::sharedInstance()->isUseHUV()) return std::make_shared<desk::WebView>();
  webnet::RXWebViewHelper::startProxyWithWorker();
  return std::make_shared<webnet::RXWebView>();
}

}  // namespace

FileWebView::FileWebView(OnlinePreview preview, std::function<void()> failed)
    : PreviewWebView(std::move(preview), std::move(failed), makeWebView()) {
  const auto pinch = std::make_shared<ui::PinchGesture>();
  pinch->addTarget(weakly([this, &pinch = *pinch](ui::Gesture&) {
    const QPointF at = pinch.location(this);
    sendCommand("pinch",
                QString("{scale:%1,x:%2,y:%3}").arg(pinch.scale()).arg(at.x()).arg(at.y()));
  }));
  addGesture(pinch);
}
