#include "companions/CompanionApp.h"

#include "companions/RequestPage.h"
#include "platform/events/Application.h"
#include "platform/ui/view/Screen.h"

namespace companions {

using platform::Application;

CompanionApp::CompanionApp(QString name, QStringList schemes)
    : name_(std::move(name)), schemes_(std::move(schemes)) {}

void CompanionApp::setInstalled(bool isInstalled) {
  const auto self = ui::strong(this);  // the phone may be the last to hold it
  platform::UrlOpener::Program program;
  if (isInstalled) program = [self](const platform::Url& url) { self->open(url); };
  for (const QString& scheme : schemes_) {
    Application::shared()->urlOpener().install(scheme, program);
  }
}

void CompanionApp::decide(const Request& request, const Answer& answer) {
  requests_ << request;
  if (conduct_ == Conduct::neverAnswer) return;
  Application::shared()->resignActive();
  const auto leave = [answer, link = request.link](bool agreed) {
    ui::Host* const host = ui::Screen::main().host();
    if (agreed && host && !link.isEmpty()) host->setClipboardText(link);
    const platform::Url back = answer(agreed);
    if (back.isValid()) Application::shared()->openUrl(back);
    Application::shared()->becomeActive();
  };
  if (conduct_ == Conduct::ask) return RequestPage::show(name_, request, leave);
  leave(conduct_ == Conduct::agree);
}

}  // namespace companions
