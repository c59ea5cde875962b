#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "base/net/HttpServer.h"
#include "service/content/ArrivingContent.h"
#include "service/content/Content.h"
#include "service/content/ContentFaults.h"
#include "service/content/Signer.h"

namespace service {

/// Takes files block by block. "createfile" announces a file and opens up to three channels;
/// "upload" brings one block, and its answer names the next one of that channel. Any thread.
class UploadEnd {
 public:
  UploadEnd(ContentStore& store, const Signer& signer);
  ~UploadEnd();

  void onUploaded(Content::Uploaded uploaded);
  std::string checkKey(const UploadPermit& permit) const;

  base::HttpResponse answer(const base::HttpRequest& request,
                            const std::optional<ContentFault>& fault);

 private:
  struct Upload;
  struct Reply;

  std::optional<UploadPermit> openCheckKey(const std::string& key) const;
  Reply create(const base::HttpRequest& request, std::string_view json,
               std::optional<std::string_view> data);
  Reply begin(const UploadPermit& permit, std::vector<std::string> digests, std::string token);
  Reply accept(std::string_view json, std::string_view data);
  Reply done(const UploadPermit& permit);
  std::shared_ptr<Upload> find(const std::string& key);

  ContentStore& store_;
  const Signer& signer_;
  std::mutex mutex_;
  Content::Uploaded uploaded_;
  std::map<std::string, std::shared_ptr<Upload>> uploads_;  // by upload key
};

}  // namespace service
