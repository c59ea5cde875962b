#pragma once

#include <memory>
#include <string>

#include "sdk/transfer/upload/xpUploadSlice.h"

namespace upload {
class JsonReader;
}

/// Reads the response to "createfile" and hands its meaning to the task, whatever thread it comes
/// on.
struct ControlReply {
  std::weak_ptr<xpUploadTask> task;
  xpControlPackInfo info;
  uint32_t reqID = 0;
  std::string url;

  void read(int32_t code, const std::string& trace, const std::string& response) const;
};

/// The same for "upload".
struct DataReply {
  std::weak_ptr<xpUploadTask> task;
  xpDataPackInfo info;
  uint32_t reqID = 0;
  std::string url;

  void read(int32_t code, const std::string& trace, const std::string& response) const;
};

inline std::string bareUrl(const std::string& url) {
  return url.substr(0, url.find('?'));
}
