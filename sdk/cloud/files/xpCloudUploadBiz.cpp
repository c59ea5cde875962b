#include "sdk/cloud/files/xpCloudUploadBiz.h"

#include "sdk/cloud/files/ContentCheck.h"
#include "sdk/cloud/protocol/transfer.pb.h"

namespace {

constexpr cloud::Command<zelvar::DiskFileUploadMsgReq, zelvar::DiskFileUploadMsgRsp> kCheckUpload{
    "disk_photo", 2301};

}  // namespace

void xpCloudUploadBiz::checkUploadFile(
    const zelvar::FileItem& file,
    std::function<void(const zelvar::DiskFileUploadMsgRsp& response, int code)> block) {
  auto request = std::make_unique<zelvar::DiskFileUploadMsgReq>();
  request->set_relay_data(file.relay_data());
  request->set_parent_dirkey(file.parent_dirkey());
  request->set_file_name(file.file_name());
  request->set_sha(file.sha());
  request->set_md5(file.md5());
  request->set_file_size(static_cast<uint64_t>(file.file_size()));
  request->set_extra_12(cloud::kContentCheckKind);
  cloud::fillMedia(file.ext_info(), *request->mutable_ext_info());
  cloud::checkContent(kCheckUpload, "xpCloudUploadBiz::checkUploadFile", std::move(request),
                      std::move(block));
}
