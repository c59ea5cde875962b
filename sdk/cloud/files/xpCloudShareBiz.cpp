#include "sdk/cloud/files/xpCloudShareBiz.h"

#include "sdk/cloud/net/xpNetService.h"
#include "sdk/cloud/protocol/share.pb.h"

namespace {

using namespace zelvar;

constexpr cloud::Command<ZelvarShareAddV2MsgReq, ZelvarShareAddV2MsgRsp> kAddLink{"zv_share",
                                                                                  12100};
constexpr cloud::Command<ZelvarShareSaveDataMsgReq, ZelvarShareSaveDataMsgRsp> kSaveLink{"zv_share",
                                                                                         12005};

}  // namespace

void xpCloudShareBiz::checkShareFile(const cloud::DirList& dirs, const cloud::FileList& files,
                                     const std::vector<std::string>& noteIds,
                                     std::function<void(const std::string& link, int code)> block) {
  auto request = std::make_unique<ZelvarShareAddV2MsgReq>();
  request->set_title("Zelvar分享");
  request->set_share_type(0);
  for (const auto& dir : *dirs) {
    ShareDirItem& entry = *request->add_dirs();
    entry.set_parent_dirkey(dir->parent_dirkey());
    entry.set_dirkey(dir->dirkey());
  }
  for (const auto& file : *files) {
    ShareFileItem& entry = *request->add_files();
    entry.set_parent_dirkey(file->parent_dirkey());
    entry.set_file_id(file->file_id());
  }
  for (const std::string& id : noteIds) request->add_note_ids(id);
  xpNetService::sendRecv(kAddLink, std::move(request),
                         [block = std::move(block)](int code, const auto& answer) {
                           block(code == 0 ? answer->share_link() : std::string(), code);
                         });
}

void xpCloudShareBiz::saveShareData(const std::string& shareKey, const cloud::Dirkey& destination,
                                    std::function<void(int code)> block) {
  auto request = std::make_unique<ZelvarShareSaveDataMsgReq>();
  request->set_share_key(shareKey);
  request->set_dst_dirkey(destination.bytes);
  xpNetService::sendRecv(kSaveLink, std::move(request),
                         [block = std::move(block)](int code, const auto&) { block(code); });
}
