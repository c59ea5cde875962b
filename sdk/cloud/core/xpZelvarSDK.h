#pragma once

#include <memory>

#include "sdk/cloud/account/xpClipBoardBiz.h"
#include "sdk/cloud/account/xpCloudOtherBiz.h"
#include "sdk/cloud/account/xpCloudUserBiz.h"
#include "sdk/cloud/albums/xpCloudShareAlbumBiz.h"
#include "sdk/cloud/feed/xpCloudFeedBiz.h"
#include "sdk/cloud/feed/xpCloudGroupBiz.h"
#include "sdk/cloud/feed/xpCloudNoteBiz.h"
#include "sdk/cloud/files/xpCloudBackupBiz.h"
#include "sdk/cloud/files/xpCloudDirBiz.h"
#include "sdk/cloud/files/xpCloudDownloadBiz.h"
#include "sdk/cloud/files/xpCloudFileBiz.h"
#include "sdk/cloud/files/xpCloudShareBiz.h"
#include "sdk/cloud/files/xpCloudUploadBiz.h"

/// The entry point to the cloud: everything that can be asked of it, from
/// base::shared<xpZelvarSDK>(). What each request does stands with the class that answers it. Any
/// thread.
class xpZelvarSDK final : public xpCloudUserBiz,
                          public xpCloudDirBiz,
                          public xpCloudFileBiz,
                          public xpCloudUploadBiz,
                          public xpCloudBackupBiz,
                          public xpCloudDownloadBiz,
                          public xpCloudShareBiz,
                          public xpCloudFeedBiz,
                          public xpCloudNoteBiz,
                          public xpCloudGroupBiz,
                          public xpCloudShareAlbumBiz,
                          public xpClipBoardBiz,
                          public xpCloudOtherBiz {
 public:
  /// Once, at start, before anything is asked.
  void registerContext(std::shared_ptr<xpZelvarSDKContext> context);
  std::shared_ptr<xpZelvarSDKContext> getContext() const;

  /// At logout: forgets what is held of the user. Whoever still waits is not called any more.
  void reset();
};
