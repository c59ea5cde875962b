#pragma once

#include "platform/ui/controls/Spinner.h"

/// The ring that turns while a video or a song loads. Main thread.
class UWProgressView final : public ui::Spinner {
 public:
  /// For all rings that are made from now on.
  static void setLineColor(const QColor& color);

  UWProgressView();
};
