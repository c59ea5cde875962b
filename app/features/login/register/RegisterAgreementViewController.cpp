#include "app/features/login/register/RegisterAgreementViewController.h"

#include "app/features/login/register/AgreementViewController.h"
#include "platform/ui/layout/Pin.h"

void RegisterAgreementViewController::viewDidLoad() {
  const auto webView = view()->add(std::make_shared<desk::WebView>());
  ui::Pin(webView).edges();
  webView->loadFile(AgreementViewController::agreementUrl().path());
}
