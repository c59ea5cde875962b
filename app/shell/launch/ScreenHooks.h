#pragma once

#include <QVariantMap>

#include "app/shared/views/PageValues.h"
#include "platform/foundation/NotificationCenter.h"

/// A page is no longer shown, and may have let go of a long list.
inline const QString kPageDidDisappear = QStringLiteral("PageDidDisappear");

/// What happens around every page: its name goes into the log and the crash trail, the time of its
/// load and first appearance is reported once, and open alerts close when a link is about to open a
/// page. Main thread.
class ScreenHooks final : public ui::PageWatcher {
 public:
  /// Takes a successful user action for the analytics SDK.
  using Reporter =
      std::function<void(const QString& name, int64_t elapseMs, const QVariantMap& params)>;

  /// Called once, at start, before any page exists.
  static void install(Reporter reporter);
  explicit ScreenHooks(Reporter reporter);

  void willLoad(ui::ViewController& page) override;
  void didLoad(ui::ViewController& page) override;
  void willAppear(ui::ViewController& page) override;
  void didAppear(ui::ViewController& page) override;
  void didDisappear(ui::ViewController& page) override;

 private:
  /// In microseconds.
  struct Times {
    int64_t viewLoadBegin = 0;
    std::optional<int64_t> loadTime;  // until it has been reported
    int64_t viewAppearBegin = 0;
  };

  const Reporter reporter_;
  PageValues<Times> times_;
  platform::Observer observer_;
};
