#pragma once

#include <string>

#include "sdk/cloud/protocol/album.pb.h"
#include "sdk/cloud/protocol/albumfile.pb.h"
#include "sdk/cloud/protocol/share.pb.h"
#include "service/account/CloudCaller.h"

namespace service {

/// A CloudCaller that also works in shared albums, which it names by the keys of their roots.
class AlbumCaller : public CloudCaller {
 public:
  AlbumCaller(Cloud& cloud, uint64_t user) : CloudCaller(cloud, user), cloud_(cloud) {}

  /// An album, or with a parent a folder in one. Gives its key.
  std::string makeAlbum(const std::string& name, const std::string& parent = {}) {
    zelvar::ShareDirDirCreateMsgReq request;
    request.set_dir_name(name);
    if (!parent.empty()) request.set_parent_dirkey(parent);
    return ask<zelvar::ShareDirDirCreateMsgRsp>(245200, request).dir().dir().dirkey();
  }

  std::string invite(const std::string& album) {
    zelvar::ZelvarShareAddV2MsgReq request;
    request.set_share_type(1);
    request.add_dirs()->set_dirkey(album);
    return ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, request).share_link();
  }

  void join(const std::string& album) {
    zelvar::ShareDirDirJoinMsgReq request;
    request.set_dirkey(album);
    ask<zelvar::ShareDirDirJoinMsgRsp>(245203, request);
  }

  void leave(const std::string& album, uint64_t member = 0) {
    zelvar::ShareDirDirLeaveMsgReq request;
    request.set_dirkey(album);
    request.set_uin(member);
    ask<zelvar::ShareDirDirLeaveMsgRsp>(245204, request);
  }

  zelvar::ShareDirDirListMsgRsp albums() {
    return ask<zelvar::ShareDirDirListMsgRsp>(245205, zelvar::ShareDirDirListMsgReq());
  }

  /// The first page of a folder.
  zelvar::ShareDirFileListMsgRsp listAlbum(const std::string& folder) {
    zelvar::ShareDirFileListMsgReq request;
    request.set_dirkey(folder);
    request.set_load_type(1);
    return ask<zelvar::ShareDirFileListMsgRsp>(245222, request);
  }

  /// Asks for the ticket of an upload. The batch's description is also its id.
  zelvar::ShareDirFileUploadMsgRsp announce(const std::string& folder, const zelvar::FileItem& file,
                                            const std::string& batch) {
    zelvar::ShareDirFileUploadMsgReq request;
    request.set_parent_dirkey(folder);
    request.set_file_name(file.file_name());
    request.set_sha(file.sha());
    request.set_file_size(static_cast<uint64_t>(file.file_size()));
    *request.mutable_ext_info() = file.ext_info();
    request.mutable_batch()->set_batch_id(batch);
    request.mutable_batch()->set_description(batch);
    return ask<zelvar::ShareDirFileUploadMsgRsp>(245220, request);
  }

  /// The same, and the cloud is told that the content has arrived. Gives the file's id.
  std::string post(const std::string& folder, const zelvar::FileItem& file,
                   const std::string& batch = {}) {
    const zelvar::ShareDirFileUploadMsgRsp ticket = announce(folder, file, batch);
    if (ticket.has_check_key()) cloud_.finishUpload(ticket.check_key());
    return ticket.file_id();
  }

  /// A file whose content is its name.
  static zelvar::FileItem fileNamed(const std::string& name) {
    zelvar::FileItem file;
    file.set_file_name(name);
    file.set_sha(base::sha1(name));
    file.set_file_size(static_cast<int64_t>(name.size()));
    return file;
  }

 private:
  Cloud& cloud_;
};

}  // namespace service
