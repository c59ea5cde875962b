#pragma once

#include <string>

#include "base/RandomSource.h"
#include "base/net/HttpServer.h"
#include "platform/sandbox/Places.h"
#include "service/content/Content.h"
#include "service/content/ContentStore.h"

namespace service {

/// Gives whole files and parts of them to those who show the right cookie, and thumbnails of stored
/// pictures. Any thread.
class DownloadEndpoint {
 public:
  DownloadEndpoint(ContentStore& store, MediaReader& media, const ContentRights& rights)
      : store_(store), media_(media), rights_(rights) {}

  base::HttpResponse answer(const base::HttpRequest& request);

 private:
  base::HttpResponse thumbnail(const Download& download);

  ContentStore& store_;
  MediaReader& media_;
  const ContentRights& rights_;
  /// Stands beside the thumbnails of a content of which none can be made. Another text with each
  /// start, since a better program or a machine with more time may make them.
  static constexpr int kNoSide = 0;
  const std::string none_ = base::random().uuid();
  /// For those who ask for thumbnails of the same content.
  platform::Places turns_;
};

}  // namespace service
