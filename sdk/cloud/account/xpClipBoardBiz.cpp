#include "sdk/cloud/account/xpClipBoardBiz.h"

#include "sdk/cloud/net/Requests.h"
#include "sdk/cloud/protocol/clipboard.pb.h"

namespace {

using namespace zelvar;

constexpr cloud::Command<ClipBoardUploadMsgReq, ClipBoardUploadMsgRsp> kAdd{"clip_board", 13001};
constexpr cloud::Command<ClipBoardDownloadMsgReq, ClipBoardDownloadMsgRsp> kFetch{"clip_board",
                                                                                  13002};

}  // namespace

void xpClipBoardBiz::fetchClipBoard(
    int64_t version,
    std::function<void(std::shared_ptr<const ClipBoardDownloadMsgRsp> response, int code)> block) {
  auto request = std::make_unique<ClipBoardDownloadMsgReq>();
  request->set_device_id(cloud::context()->getDeviceId());
  request->set_local_version(version);
  cloud::sendForShared(kFetch, std::move(request), std::move(block));
}

void xpClipBoardBiz::addClipBoard(std::unique_ptr<ClipBoardMsgInfo> message,
                                  std::function<void(int64_t number, int code)> block,
                                  const std::string& requestName) {
  message->set_device_id(cloud::context()->getDeviceId());
  auto request = std::make_unique<ClipBoardUploadMsgReq>();
  request->set_allocated_msg(message.release());
  cloud::sendForField(kAdd.named(requestName), std::move(request),
                      &ClipBoardUploadMsgRsp::server_version, std::move(block));
}
