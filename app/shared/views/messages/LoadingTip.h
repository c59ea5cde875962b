#pragma once

#include <QString>
#include <memory>

/// The spinner that one screen shows among the messages. It hides itself alone: a message that has
/// taken its place meanwhile stays. Main thread.
class LoadingTip {
 public:
  LoadingTip() = default;
  LoadingTip(const LoadingTip&) = delete;
  LoadingTip& operator=(const LoadingTip&) = delete;
  ~LoadingTip() { hide(); }

  /// Changes nothing while it is shown.
  void show(const QString& text = {});
  void hide(bool animated = true);
  /// Between the two calls.
  bool isShown() const { return message_ != nullptr; }

 private:
  std::shared_ptr<const void> message_;
};
