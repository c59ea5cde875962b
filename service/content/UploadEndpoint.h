#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "base/net/HttpServer.h"
#include "service/content/ArrivingContent.h"
#include "service/content/Content.h"

namespace service {

/// Takes files block by block. "createfile" announces a file and opens up to three channels;
/// "upload" brings one block, and its response names the next one of that channel. Any thread.
class UploadEndpoint {
 public:
  UploadEndpoint(ContentStore& store, const ContentRights& rights);
  ~UploadEndpoint();

  base::HttpResponse answer(const base::HttpRequest& request);
  /// For a "createfile" whose body is still to come: whose file it is. nullopt when nobody has one
  /// to send.
  std::optional<uint64_t> senderOf(const base::HttpRequest& head) const;

 private:
  struct Session;
  struct Reply;

  Reply create(const base::HttpRequest& request, std::string_view json,
               std::optional<std::string_view> data);
  Reply begin(const std::string& checkKey, const Upload& upload, std::vector<std::string> digests,
              std::string token);
  Reply accept(std::string_view json, std::string_view data);
  Reply done(const std::string& checkKey, std::string_view smallContent = {}) const;
  std::shared_ptr<Session> find(const std::string& key);

  ContentStore& store_;
  const ContentRights& rights_;
  std::mutex mutex_;
  std::map<std::string, std::shared_ptr<Session>> sessions_;  // by upload key
};

}  // namespace service
