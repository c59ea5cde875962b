#pragma once

#include <functional>
#include <memory>

#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/net/xpNetService.h"

namespace cloud {

/// What the requests before an upload and before a backup share.

constexpr uint32_t kContentCheckKind = 6;

/// What is told of a picture or video; every value is sent, also an empty one.
inline void fillMedia(const zelvar::FileExtInfo& from, zelvar::FileExtInfo& to) {
  constexpr int kNewFilesGroup = 1;
  to.set_taken_time(from.taken_time());
  to.set_longitude(from.longitude());
  to.set_latitude(from.latitude());
  to.set_pic_group_id(kNewFilesGroup);
  to.set_orig_size(from.orig_size());
  to.set_orig_sha(from.orig_sha());
  to.set_duration(from.duration());
}

template <class Request, class Response>
void checkContent(const Command<Request, Response>& command, const char* logName,
                  std::unique_ptr<Request> request,
                  std::function<void(const Response& response, int code)> block) {
  Logger() << logName << " - "
           << "file_name:" << request->file_name() << std::endl;
  xpNetService::sendRecv(command, std::move(request),
                         [logName, block = std::move(block)](int code, const auto& response) {
                           if (code != 0) return block({}, code);
                           Logger() << logName << " - "
                                    << "file_exist:" << response->file_exist() << std::endl;
                           block(*response, 0);
                         });
}

}  // namespace cloud
