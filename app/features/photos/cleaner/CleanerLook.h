#pragma once

#include "app/shared/views/bars/ZVUploadCountButton.h"

/// The colours and controls that the cleaner's screens share. Main thread.
namespace cleaner {

inline constexpr QColor kHeaderBlue{79, 178, 252};
inline constexpr QColor kControlBlue{59, 151, 245};
inline constexpr QColor kSecondaryGrey{155, 155, 155};
inline constexpr QColor kSuccessGreen{109, 198, 102};
inline constexpr double kToolBarHeight = 49;

std::shared_ptr<ZVUploadCountButton> makeBlueButton(const QString& title);
/// "全选", and "取消全选" while it is selected.
std::shared_ptr<ui::Button> makeSelectionButton(Qt::Alignment side);
/// A new count bounces. The button is enabled only with a count.
void showCount(ZVUploadCountButton& button, size_t count);

}  // namespace cleaner
