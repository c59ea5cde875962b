#pragma once

#include "base/Process.h"
#include "sdk/cloud/albums/xpCloudShareAlbumBiz.h"
#include "sdk/cloud/cache/xpCloudShareDBService.h"
#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/protocol/album.pb.h"

/// What the source files of xpCloudShareAlbumBiz share. Any thread.
namespace cloud::albums {

template <class Request, class Response>
constexpr Command<Request, Response> command(uint32_t number) {
  return {"disk_photo", number};
}

inline xpCloudShareDBService& cache() {
  return *base::shared<xpCloudShareDBService>();
}

/// Begins the log line of a step.
inline Logger logStep(std::string_view step) {
  Logger line;
  line << "xpCloudShareAlbumBiz::" << step << " - ";
  return line;
}

}  // namespace cloud::albums
