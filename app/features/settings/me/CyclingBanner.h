#pragma once

#include <QStringList>

#include "platform/foundation/queues/Timer.h"
#include "platform/ui/view/Label.h"

/// Shows one of several titles, and rolls up to the next every few seconds while it is in a window.
/// Touches go to what lies below. Main thread.
class CyclingBanner final : public ui::View {
 public:
  /// There is at least one title.
  explicit CyclingBanner(QStringList titles);

  int currentIndex() const { return index_; }

  void didMoveToWindow() override;

 private:
  std::shared_ptr<ui::Label> addLabel();
  void roll();

  const QStringList titles_;
  int index_ = 0;
  std::shared_ptr<ui::Label> label_;
  platform::Timer timer_;
};
