#pragma once

#include "app/services/local/ZVAssetInfo.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The cloud file that a photo or video of the phone is to become: without id, digest and category
/// yet. Null for null. Asks the library for the size, so better not on the main thread.
ZelvarFilePtr fileWithZVAssetInfo(const ZVAssetInfoPtr& asset);
