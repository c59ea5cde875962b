#pragma once

#include "app/shared/images/TZImageView.h"
#include "sdk/cloud/model/ModelTypes.h"

class ZVAssetInfo;

/// The pictures that stand for the cloud's items and the phone's photos. A size is the edge of a
/// square thumbnail in pixels. Main thread.

/// For a picture or video that has no thumbnail.
ui::Image defaultImage(int size);

void setImageWithZelvarFile(TZImageView& view, const ZelvarFile& file, int size);
/// Its cover, else the icon of a folder.
void setImageWithZelvarDir(TZImageView& view, const ZelvarDir& dir, int size);
/// Its thumbnail, else the icon of its kind: that for tiles with `thumbIcon`, else that for rows.
void setImageWithZelvarItem(TZImageView& view, const ZelvarItem& item, int size, bool thumbIcon);
void setImageWithZVAssetInfo(TZImageView& view, const ZVAssetInfo& asset);

/// Read from the download cache at once, on any thread; null when it is not there.
ui::Image thumbWithSize(const ZelvarFile& file, int size);
/// Loads it if need be, and calls back once; with a null image when that fails.
void thumbWithSize(const ZelvarFile& file, int size,
                   std::function<void(const ui::Image& image)> completion);
