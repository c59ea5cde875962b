#include "app/features/login/register/AgreementViewController.h"

#include "app/features/login/LoginControls.h"
#include "platform/events/Application.h"
#include "platform/foundation/Bundle.h"

using namespace login;

platform::Url AgreementViewController::agreementUrl() {
  return platform::Url::fromFile(platform::Bundle::main()->folder() + "/agreement.html");
}

void AgreementViewController::viewDidLoad() {
  const auto toolBar = view()->add(std::make_shared<ui::View>());
  toolBar->setBorder(0.3, QColor(196, 200, 205));
  ui::Pin(toolBar).left().right().bottom().height(kControlHeight + 20);
  const auto agreeButton = toolBar->add(blueButton("同意", weakly([this] { agreeAction(); })));
  acrossPage(agreeButton).centerY().height(kControlHeight);

  const auto webView = view()->add(std::make_shared<desk::WebView>());
  ui::Pin(webView).left().right().top().above(toolBar.get());
  ui::Pin(view()->add(activityIndicator_)).center();
  webView->setDelegate(this);
  webView->loadFile(agreementUrl().path());
}

void AgreementViewController::agreeAction() {
  view()->setTakesTouches(false);
  if (completeHandler) completeHandler(true);
}

bool AgreementViewController::shouldStartLoad(desk::WebView&, const QString& url,
                                              desk::WebNavigation kind) {
  if (kind != desk::WebNavigation::linkClicked) return true;
  platform::Application::shared()->urlOpener().open(platform::Url(url));
  return false;
}
