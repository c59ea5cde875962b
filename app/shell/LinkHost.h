#pragma once

#include <functional>

#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "platform/ui/pages/ViewController.h"

namespace shell {

/// What has come of a link: a page to show, work that needed no page, or nothing.
struct LinkTarget {
  ui::PagePtr page = nullptr;
  bool isDone = false;
};

/// One row of the table of link hosts.
struct LinkHost {
  /// Without one of these the link opens nothing.
  QStringList requiredParams = {};
  std::function<LinkTarget(const QVariantMap& params)> open;
};

/// The row of a screen class: {"recyclebin", pageHost<ZVRecyclebinViewController>()}.
template <ZVLinkPage Page>
LinkHost pageHost() {
  return {Page::requiredParams(), [](const QVariantMap& params) {
            return LinkTarget{.page = Page::viewControllerWithUserInfos(params)};
          }};
}

}  // namespace shell
