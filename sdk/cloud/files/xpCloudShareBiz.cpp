#include "sdk/cloud/files/xpCloudShareBiz.h"

#include "sdk/cloud/net/Requests.h"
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
  cloud::sendForField(kAddLink, std::move(request), &ZelvarShareAddV2MsgRsp::share_link,
                      std::move(block));
}

void xpCloudShareBiz::saveShareData(const std::string& shareKey, const cloud::Dirkey& destination,
                                    std::function<void(int code)> block) {
  auto request = std::make_unique<ZelvarShareSaveDataMsgReq>();
  request->set_share_key(shareKey);
  request->set_dst_dirkey(destination.bytes);
  cloud::sendForCode(kSaveLink, std::move(request), std::move(block));
}
