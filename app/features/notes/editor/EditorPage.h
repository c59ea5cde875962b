#pragma once

#include "platform/desk/WebView.h"

/// Makes a text safe inside a double-quoted script string.
QString addSlashes(QString text);

/// The editor's page in its web view: loads it, and evaluates expressions in it, in order. Nothing
/// ever waits for the page. Main thread.
class EditorPage {
 public:
  /// Invalid when the expression failed or the page does not answer, which differs from empty.
  using Answer = std::function<void(const QVariant&)>;

  explicit EditorPage(std::shared_ptr<desk::WebView> webView) : webView_(std::move(webView)) {}

  /// The page belongs to the cloud, whose pictures it shows. It can read no file, and runs no
  /// script but its own.
  void load() const;

  /// The arguments are escaped for double quotes and take the places %1, %2 and so on.
  template <class... Texts>
  void send(const QString& expression, const Texts&... arguments) const {
    if constexpr (sizeof...(arguments) == 0) {
      webView_->evaluate(expression);
    } else {
      webView_->evaluate(expression.arg(addSlashes(arguments)...));
    }
  }
  /// Answers exactly once, after all that was sent before.
  void ask(const QString& expression, Answer answer) const;

 private:
  std::shared_ptr<desk::WebView> webView_;
};
