#include "app/shared/transfers/taskListBarWebViewController.h"

#include "app/shared/transfers/TaskActions.h"
#include "platform/ui/pages/NavigationController.h"

bool taskListBarWebViewController::shouldStartLoad(desk::WebView& view, const QString& url,
                                                   desk::WebNavigation kind) {
  const platform::Url link(url);
  const QString command = link.scheme() == "zelvar" ? link.host() + link.path() : QString();
  if (command == "uploadmanager/restartall") {
    transfers::startAll();
    return false;
  }
  if (command == "activity/finish") {
    if (ui::NavigationController* const stack = navigationController()) stack->pop(true);
    return false;
  }
  // The base page keeps a web page from opening files and script addresses.
  return WebViewController::shouldStartLoad(view, url, kind);
}
