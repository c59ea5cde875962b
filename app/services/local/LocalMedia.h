#pragma once

#include "app/services/local/ZVAlbumsManager.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Hands local copies to the phone's album and player. Any thread; completions run on the photo
/// library's queue.

/// What the phone's album takes the file for, by its name; unknown when it would refuse it.
ZVAssetInfo::Type albumTypeOf(const QString& name);
/// Without a local copy nothing is saved and the completion is not called. What is neither
/// picture nor video fails at once.
void saveFileToPhotoAlbum(const ZelvarFile& file, ZVAlbumsManager::Completion completion);
void saveImageToPhotoAlbum(const ui::Image& image, ZVAlbumsManager::Completion completion);

// For the main thread, which has a screen to paint. Null when there is none so quickly.
ui::Image quickScreenImage(const ZVAssetInfo& asset);
ui::Image recentThumbnail(const ZVAssetInfo& asset);

/// Also true when there is no such file. The app does not use it yet.
bool isAudioPlayable(const QString& path);
