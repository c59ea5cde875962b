#pragma once

#include "platform/ui/pages/Alert.h"

namespace ui {

/// Asks before something is done. One button does it, the other says "取消".
///
///   Question{.title = "退出登录？", .button = "退出"}.ask([] { ... }, this);
struct Question {
  /// A warning is a sheet whose button is red.
  enum Form { alert, sheet, warning };

  QString title = {};
  QString message = {};
  QString button = QStringLiteral("确定");
  Form form = alert;

  /// In the window of this page, or of the page that is shown.
  void ask(std::function<void()> confirmed, ViewController* over = nullptr) const;
};

}  // namespace ui
