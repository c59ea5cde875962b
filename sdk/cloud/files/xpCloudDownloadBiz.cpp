#include "sdk/cloud/files/xpCloudDownloadBiz.h"

#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/net/Requests.h"
#include "sdk/cloud/protocol/transfer.pb.h"

namespace {

using cloud::Command;
using cloud::Logger;
using namespace zelvar;

constexpr Command<DiskFileBatchDownloadMsgReq, DiskFileBatchDownloadMsgRsp> kDownload{
    "disk_download", 2402};
constexpr Command<ZelvarSharePartDownloadMsgReq, ZelvarSharePartDownloadMsgRsp> kDownloadShared{
    "zv_share", 12023};
constexpr Command<DiskFileDocDownloadAbsMsgReq, DiskFileDocDownloadAbsMsgRsp> kPreview{
    "disk_download", 2414};

}  // namespace

void xpCloudDownloadBiz::checkDownloadFile(
    uint32_t downloadType, const FileItem& file,
    std::function<void(const DiskFileDownloadRspItem& item, int code)> block) {
  auto request = std::make_unique<DiskFileBatchDownloadMsgReq>();
  request->set_download_type(downloadType);
  DiskSimpleFileItem& entry = *request->add_files();
  entry.set_file_id(file.file_id());
  entry.set_file_name(file.file_name());
  entry.set_parent_dirkey(file.parent_dirkey());
  Logger() << "xpCloudDownloadBiz::checkDownloadFile - "
           << "file_id" << file.file_id() << ",file_name:" << file.file_name() << std::endl;
  xpNetService::sendRecv(kDownload, std::move(request),
                         [block = std::move(block)](int code, const auto& response) {
                           if (code != 0) return block({}, code);
                           // Whoever asks waits for an address.
                           if (response->files().empty()) return block({}, cloud::responseNotRead);
                           for (const DiskFileDownloadRspItem& item : response->files()) {
                             Logger() << "xpCloudDownloadBiz::checkDownloadFile - "
                                      << "file_id" << item.file_id()
                                      << ",download_url:" << item.download_url() << std::endl;
                             block(item, 0);
                           }
                         });
}

void xpCloudDownloadBiz::checkDownloadShareFile(
    const std::string& shareKey, const FileItem& file,
    std::function<void(const std::string& url, int code)> block) {
  auto request = std::make_unique<ZelvarSharePartDownloadMsgReq>();
  request->set_share_key(shareKey);
  request->set_extra_8(100);
  ZelvarShareFileInfo& entry = *request->add_files();
  entry.set_file_id(file.file_id());
  entry.set_file_name(file.file_name());
  entry.set_file_size(static_cast<uint64_t>(file.file_size()));
  entry.set_parent_dirkey(file.parent_dirkey());
  cloud::sendForField(kDownloadShared, std::move(request),
                      &ZelvarSharePartDownloadMsgRsp::download_url, std::move(block));
}

void xpCloudDownloadBiz::checkPreviewFile(
    const FileItem& file,
    std::function<void(std::shared_ptr<const DiskFileDocDownloadAbsMsgRsp> server, int code)>
        block) {
  auto request = std::make_unique<DiskFileDocDownloadAbsMsgReq>();
  request->set_parent_dirkey(file.parent_dirkey());
  request->set_file_id(file.file_id());
  xpNetService::sendRecv(kPreview, std::move(request),
                         [block = std::move(block)](int code, const auto& response) {
                           block(code == 0 ? response : nullptr, code);
                         });
}
