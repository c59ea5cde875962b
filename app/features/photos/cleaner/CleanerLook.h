#pragma once

#include "app/shared/views/bars/ZVUploadCountButton.h"

class ZVPhotoCleanerStorage;

/// The controls that the cleaner's screens share. Main thread.
namespace cleaner {

inline constexpr double kToolBarHeight = 49;

std::shared_ptr<ZVUploadCountButton> makeBlueButton(const QString& title);
/// "全选", and "取消全选" while it is selected.
std::shared_ptr<ui::Button> makeSelectionButton(Qt::Alignment side);
/// Enabled only while there are photos.
void showSelection(ui::Button& button, ZVPhotoCleanerStorage& storage);
/// A new count bounces. The button is enabled only with a count.
void showCount(ZVUploadCountButton& button, size_t count);

}  // namespace cleaner
