#pragma once

#include "app/shared/views/bars/ZVUploadCountButton.h"
#include "platform/ui/view/ImageView.h"

/// The row of the upload and archive bars: a bordered field with a button that names a folder, and
/// a blue action button. Main thread.
struct PathRow {
  /// Adds its views to the bar, which has its size already. The gap is that before the action.
  PathRow(ui::View& bar, const QString& actionTitle, double gap);

  /// A text button in the bars' colours.
  static std::shared_ptr<ui::Button> makeTextButton(const QString& title, double fontSize);

  const ui::ViewPtr pathBgView;
  const std::shared_ptr<ui::ImageView> arrowView;
  const std::shared_ptr<ui::Button> leftButton;
  const std::shared_ptr<ZVUploadCountButton> actionButton;
};
