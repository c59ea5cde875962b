#pragma once

#include <string>

#include "base/Digest.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "sdk/cloud/protocol/account.pb.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "sdk/cloud/protocol/transfer.pb.h"
#include "service/account/Cloud.h"

namespace service {

/// Asks a cloud in this process as one user would, with messages instead of bytes. Not for two
/// threads at once.
class CloudCaller {
 public:
  CloudCaller(Cloud& cloud, uint64_t user) : cloud_(cloud), user_(user) {
    cloud.addUser(user, "Somebody");
  }

  /// The response's message; code() tells whether there was one.
  template <class Reply, class Request>
  Reply ask(uint32_t number, const Request& request) {
    const Answer answer = cloud_.answer(user_, "zelvar.test." + std::to_string(number),
                                        zelvar::packRequest(nullptr, number, request).value());
    code_ = answer.code;
    Reply reply;
    if (code_ == 0 && !zelvar::unpackResponse(answer.body, number, reply)) code_ = -5;
    return reply;
  }
  int code() const { return code_; }

  std::string root() {
    return ask<zelvar::DiskUserInfoGetMsgRsp>(2201, zelvar::DiskUserInfoGetMsgReq()).main_dirkey();
  }

  std::string makeFolder(const std::string& parent, const std::string& name) {
    zelvar::DiskDirCreateMsgReq request;
    request.set_parent_dirkey(parent);
    request.set_dir_name(name);
    return ask<zelvar::DiskDirCreateMsgRsp>(2614, request).dirkey();
  }

  /// Adds a file as if its content had been uploaded. Returns its id.
  std::string addFile(const std::string& parent, const std::string& name,
                      const std::string& content, const zelvar::FileExtInfo& media = {}) {
    zelvar::DiskFileUploadMsgReq request;
    request.set_parent_dirkey(parent);
    request.set_file_name(name);
    *request.mutable_ext_info() = media;
    request.set_sha(base::sha1(content));
    request.set_file_size(content.size());
    const auto reply = ask<zelvar::DiskFileUploadMsgRsp>(2301, request);
    if (!reply.check_key().empty()) cloud_.finishUpload(reply.check_key());
    return reply.file_id();
  }

  uint64_t user() const { return user_; }

 private:
  Cloud& cloud_;
  uint64_t user_;
  int code_ = 0;
};

}  // namespace service
