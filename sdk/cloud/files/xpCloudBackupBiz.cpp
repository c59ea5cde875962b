#include "sdk/cloud/files/xpCloudBackupBiz.h"

#include "sdk/cloud/files/ContentCheck.h"
#include "sdk/cloud/protocol/transfer.pb.h"

namespace {

constexpr cloud::Command<zelvar::DiskPicBackupReq, zelvar::DiskPicBackupRsp> kCheckBackup{
    "disk_photo", 2803};

}  // namespace

void xpCloudBackupBiz::checkBackupFile(
    const zelvar::FileItem& file, bool automatic,
    std::function<void(const zelvar::DiskPicBackupRsp& response, int code)> block) {
  auto request = std::make_unique<zelvar::DiskPicBackupReq>();
  request->set_file_name(file.file_name());
  request->set_sha(file.sha());
  request->set_file_size(static_cast<uint64_t>(file.file_size()));
  request->set_extra_7(cloud::kContentCheckKind);
  request->set_device_name(cloud::context()->getDeviceName().c_str());  // up to its first zero
  request->set_auto_backup(automatic);
  cloud::fillMedia(file.ext_info(), *request->mutable_ext_info());
  cloud::checkContent(kCheckBackup, "xpCloudBackupBiz::checkBackupFile", std::move(request),
                      std::move(block));
}
