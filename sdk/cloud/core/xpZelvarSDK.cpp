#include "sdk/cloud/core/xpZelvarSDK.h"

#include "sdk/cloud/net/Login.h"

void xpZelvarSDK::registerContext(std::shared_ptr<xpZelvarSDKContext> context) {
  cloud::registerContext(std::move(context));
}

std::shared_ptr<xpZelvarSDKContext> xpZelvarSDK::getContext() const {
  return cloud::context();
}

void xpZelvarSDK::reset() {
  cloud::endLogin();
  xpCloudUserBiz::reset();
  xpCloudDirBiz::reset();
  xpCloudFileBiz::reset();
  xpCloudFeedBiz::reset();
  xpCloudNoteBiz::reset();
  xpCloudGroupBiz::reset();
  xpCloudShareAlbumBiz::reset();
}
