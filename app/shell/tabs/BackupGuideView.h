#pragma once

#include "platform/ui/view/View.h"

/// Covers the main screen and invites the user to switch the photo backup on. Its one button
/// removes it. On the main thread.
class BackupGuideView final : public ui::View {
 public:
  BackupGuideView(const QRectF& frame, std::function<void()> openSettings);
};
