#include "sdk/cloud/account/xpCloudOtherBiz.h"

#include "base/Clock.h"
#include "sdk/cloud/net/Requests.h"
#include "sdk/cloud/protocol/account.pb.h"
#include "sdk/cloud/protocol/activity.pb.h"
#include "sdk/cloud/protocol/archive.pb.h"
#include "sdk/cloud/protocol/config.pb.h"
#include "sdk/cloud/protocol/office.pb.h"
#include "sdk/cloud/protocol/place.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "sdk/cloud/protocol/statistics.pb.h"

using namespace zelvar;

namespace {

using cloud::Command;

// clang-format off
namespace command {
constexpr Command<GetPoiInfoByLongLatMsgReq, GetPoiInfoByLongLatMsgRsp> kFetchPOI{"map_proxy", 243600};
constexpr Command<PoiSearchByWordMsgReq, PoiSearchByWordMsgRsp> kSearchPOI{"map_proxy", 243602};
constexpr Command<LibBatchModEventIDMsgReq, LibBatchModEventIDMsgRsp> kModifyPOI{"lib3_get", 26500};
constexpr Command<GetTagListMsgReq, GetTagListMsgRsp> kFetchTagList{"search_proxy", 243403};
constexpr Command<SearchMsgReq, SearchMsgRsp> kSearchImage{"search_proxy", 243430};
constexpr Command<PwdQueryMsgReq, PwdQueryMsgRsp> kQueryPassword{"zv_pwd", 11001};
constexpr Command<PwdAddMsgReq, PwdAddMsgRsp> kAddPassword{"zv_pwd", 11002};
constexpr Command<PwdDeleteMsgReq, PwdDeleteMsgRsp> kDeletePassword{"zv_pwd", 11003};
constexpr Command<PwdModifyMsgReq, PwdModifyMsgRsp> kModifyPassword{"zv_pwd", 11004};
constexpr Command<PwdVerifyMsgReq, PwdVerifyMsgRsp> kVerifyPassword{"zv_pwd", 11005};
constexpr Command<DiskConfigGetMsgReq, DiskConfigGetMsgRsp> kFetchCloudConfig{"disk_config", 207000};
constexpr Command<DiskUserConfigGetMsgReq, DiskUserConfigGetMsgRsp> kFetchUserConfig{"disk_get", 2225};
constexpr Command<CloudConfigGetMsgReq, CloudConfigGetMsgRsp> kFetchCloudStorage{"disk_config", 207001};
constexpr Command<CloudConfigSetMsgReq, CloudConfigSetMsgRsp> kSetCloudStorage{"disk_config", 207002};
constexpr Command<WopiGrantAuthCodeMsgReq, WopiGrantAuthCodeMsgRsp> kOfficeAuthCode{"wopi", 218001};
constexpr Command<WopiGetUpdateInfoMsgReq, WopiGetUpdateInfoMsgRsp> kOfficeFileInfo{"wopi", 218047};
constexpr Command<GxLoginTicketGetMsgReq, GxLoginTicketGetMsgRsp> kLoginTicket{"gx_openid_proxy", 243102};
constexpr Command<ZelvarActGetActivityMsgReq, ZelvarActGetActivityMsgRsp> kFetchActivity{"zv_act", 17001};
constexpr Command<ZelvarActFeedBackMsgReq, ZelvarActFeedBackMsgRsp> kFeedBack{"zv_act", 17003};
constexpr Command<ZelvarActGetRedDotMsgReq, ZelvarActGetRedDotMsgRsp> kFetchRedDot{"zv_act", 17010};
constexpr Command<ZelvarActSetRedDotMsgReq, ZelvarActSetRedDotMsgRsp> kSetRedDot{"zv_act", 17011};
constexpr Command<DiskRecycleListMsgReq, DiskRecycleListMsgRsp> kFetchRecycleList{"disk_recycle", 2702};
constexpr Command<DiskRecycleDirFileBatchRestoreMsgReq, DiskRecycleDirFileBatchRestoreMsgRsp> kRestoreRecycleItem{"disk_recycle", 2708};
constexpr Command<DiskRecycleOverdueDirFileNumGetMsgReq, DiskRecycleOverdueDirFileNumGetMsgRsp> kFetchRecycleNum{"disk_recycle", 2709};
constexpr Command<DiskRecycleDirFileClearMsgReq, DiskRecycleDirFileClearMsgRsp> kClearRecycleItem{"disk_recycle", 2710};
constexpr Command<DiskFileDecompressMsgReq, DiskFileDecompressMsgRsp> kDecompressFile{"disk_manage", 2626};
constexpr Command<DiskFileDecompressQueryMsgReq, DiskFileDecompressQueryMsgRsp> kQueryDecompress{"disk_get", 2224};
constexpr Command<AutoUpdateGetUpdateVersionReqMsg, AutoUpdateGetUpdateVersionRspMsg> kCheckUpdate{"auto_update", 203002};
constexpr Command<KzxProxyClientReq, KzxProxyClientRsp> kStatisticsReport{"kzx_report", 15012};
}  // namespace command
// clang-format on

/// The same field as a pointer, null with a failure.
template <class Request, class Response, class Value>
void sendForPointer(const Command<Request, Response>& command, std::unique_ptr<Request> request,
                    const Value& (Response::*field)() const,
                    xpCloudOtherBiz::ValueBlock<Value> block) {
  cloud::sendForResponse(command, std::move(request),
                         [field, block = std::move(block)](const Response& response, int code) {
                           block(code == 0 ? &(response.*field)() : nullptr, code);
                         });
}

}  // namespace

// Places, tags and search of pictures.

void xpCloudOtherBiz::fetchPOI(std::unique_ptr<GetPoiInfoByLongLatMsgReq> request,
                               ResponseBlock<GetPoiInfoByLongLatMsgRsp> block) {
  cloud::sendForResponse(command::kFetchPOI, std::move(request), std::move(block));
}

void xpCloudOtherBiz::searchPOI(const std::string& text, ValueBlock<PoiInfoMsg> block) {
  auto request = std::make_unique<PoiSearchByWordMsgReq>();
  request->set_text(text);
  sendForPointer(command::kSearchPOI, std::move(request), &PoiSearchByWordMsgRsp::poi,
                 std::move(block));
}

void xpCloudOtherBiz::modifyPOI(std::unique_ptr<LibBatchModEventIDMsgReq> request,
                                ResultBlock block) {
  cloud::sendForCode(command::kModifyPOI, std::move(request), std::move(block));
}

void xpCloudOtherBiz::fetchTagList(SharedBlock<GetTagListMsgRsp> block) {
  auto request = std::make_unique<GetTagListMsgReq>();
  request->set_extra_1(0);
  cloud::sendForShared(command::kFetchTagList, std::move(request), std::move(block));
}

void xpCloudOtherBiz::searchImageByFeature(const std::string& text, int page,
                                           SharedBlock<SearchMsgRsp> block) {
  constexpr int kPageSize = 40;
  auto request = std::make_unique<SearchMsgReq>();
  request->set_text(text);
  request->set_kind(SEARCH_KIND_PICTURE);
  request->set_mode(SEARCH_MODE_FEATURE);
  request->set_order(SEARCH_ORDER_DEFAULT);
  request->set_page_num(page);
  request->set_page_size(kPageSize);
  request->set_request_time(base::clock().wallMs());
  cloud::sendForShared(command::kSearchImage, std::move(request), std::move(block));
}

// The separate access password.

void xpCloudOtherBiz::queryPassword(FlagBlock block) {
  cloud::sendForField(command::kQueryPassword, std::make_unique<PwdQueryMsgReq>(),
                      &PwdQueryMsgRsp::pwd_open, std::move(block));
}

void xpCloudOtherBiz::addPassword(const std::string& password, BytesBlock block) {
  auto request = std::make_unique<PwdAddMsgReq>();
  request->set_pwd(password);
  cloud::sendForField(command::kAddPassword, std::move(request), &PwdAddMsgRsp::signature,
                      std::move(block));
}

void xpCloudOtherBiz::deletePassword(const std::string& password, bool force, ResultBlock block) {
  auto request = std::make_unique<PwdDeleteMsgReq>();
  request->set_pwd(password);
  request->set_force(force);
  cloud::sendForCode(command::kDeletePassword, std::move(request), std::move(block));
}

void xpCloudOtherBiz::modifyPassword(const std::string& from, const std::string& to,
                                     BytesBlock block) {
  auto request = std::make_unique<PwdModifyMsgReq>();
  request->set_old_pwd(from);
  request->set_new_pwd(to);
  cloud::sendForField(command::kModifyPassword, std::move(request), &PwdModifyMsgRsp::signature,
                      std::move(block));
}

void xpCloudOtherBiz::verifyPassword(const std::string& password, const std::string& signature,
                                     BytesBlock block) {
  auto request = std::make_unique<PwdVerifyMsgReq>();
  request->set_pwd(password);
  request->set_signature(signature);
  cloud::sendForField(command::kVerifyPassword, std::move(request), &PwdVerifyMsgRsp::signature,
                      std::move(block));
}

// Settings that the service keeps.

void xpCloudOtherBiz::fetchCloudConfig(ResponseBlock<DiskConfigGetMsgRsp> block) {
  cloud::sendForResponse(command::kFetchCloudConfig, std::make_unique<DiskConfigGetMsgReq>(),
                         std::move(block));
}

void xpCloudOtherBiz::fetchUserConfig(std::unique_ptr<DiskUserConfigGetMsgReq> request,
                                      ResponseBlock<DiskUserConfigGetMsgRsp> block) {
  cloud::sendForResponse(command::kFetchUserConfig, std::move(request), std::move(block));
}

void xpCloudOtherBiz::fetchCloudStorage(std::unique_ptr<CloudConfigGetMsgReq> request,
                                        SharedBlock<CloudConfigGetMsgRsp> block) {
  cloud::sendForShared(command::kFetchCloudStorage, std::move(request), std::move(block));
}

void xpCloudOtherBiz::setCloudStorage(std::unique_ptr<CloudConfigSetMsgReq> request,
                                      SharedBlock<CloudConfigSetMsgRsp> block) {
  cloud::sendForShared(command::kSetCloudStorage, std::move(request), std::move(block));
}

// Documents that are edited in a web page.

void xpCloudOtherBiz::fetchOfficeAuthCode(const std::string& text, ValueBlock<std::string> block) {
  auto request = std::make_unique<WopiGrantAuthCodeMsgReq>();
  request->set_text(text);
  sendForPointer(command::kOfficeAuthCode, std::move(request), &WopiGrantAuthCodeMsgRsp::auth_code,
                 std::move(block));
}

void xpCloudOtherBiz::fetchNewOfficeFileInfo(
    const FileItem& file, const std::string& appId,
    std::function<void(const FileItem* file, bool ready, uint32_t delay, int code)> block) {
  auto request = std::make_unique<WopiGetUpdateInfoMsgReq>();
  request->set_parent_dirkey(file.parent_dirkey());
  request->set_file_id(file.file_id());
  request->set_app_id(appId);
  xpNetService::sendRecv(command::kOfficeFileInfo, std::move(request),
                         [block = std::move(block)](int code, const auto& response) {
                           if (code != 0) return block(nullptr, false, 0, code);
                           block(&response->file(), response->updated(), response->delay(), 0);
                         });
}

void xpCloudOtherBiz::fetchGxLoginTicket(
    const std::string& openId, uint64_t uin,
    std::function<void(const std::string* ticket, int keyType, int code)> block) {
  auto request = std::make_unique<GxLoginTicketGetMsgReq>();
  request->set_open_id(openId);
  request->set_uin(uin);
  xpNetService::sendRecv(command::kLoginTicket, std::move(request),
                         [block = std::move(block)](int code, const auto& response) {
                           if (code != 0) return block(nullptr, 0, code);
                           block(&response->ticket(), response->key_type(), 0);
                         });
}

// Activities and feedback.

void xpCloudOtherBiz::userFeedBack(const std::string& text, ValueBlock<std::string> block) {
  auto request = std::make_unique<ZelvarActFeedBackMsgReq>();
  request->set_text(text);
  request->set_device_info(cloud::context()->getDeviceInfo());
  sendForPointer(command::kFeedBack, std::move(request), &ZelvarActFeedBackMsgRsp::text,
                 std::move(block));
}

void xpCloudOtherBiz::fetchActivity(SharedBlock<ZelvarActGetActivityMsgRsp> block) {
  auto request = std::make_unique<ZelvarActGetActivityMsgReq>();
  request->set_extra_1(true);
  request->set_extra_2(true);
  request->set_extra_3(true);
  request->set_extra_6(true);
  cloud::sendForShared(command::kFetchActivity, std::move(request), std::move(block));
}

void xpCloudOtherBiz::fetchActivityRedDot(FlagBlock block) {
  cloud::sendForField(command::kFetchRedDot, std::make_unique<ZelvarActGetRedDotMsgReq>(),
                      &ZelvarActGetRedDotMsgRsp::red_dot, std::move(block));
}

void xpCloudOtherBiz::setActivityRedDot(ResultBlock block) {
  constexpr uint64_t kActivityEntry = 300'141'223;
  auto request = std::make_unique<ZelvarActSetRedDotMsgReq>();
  request->add_red_dot_ids(kActivityEntry);
  cloud::sendForCode(command::kSetRedDot, std::move(request), std::move(block));
}

// The recycle bin.

void xpCloudOtherBiz::fetchRecycleList(std::unique_ptr<DiskRecycleListMsgReq> request,
                                       SharedBlock<DiskRecycleListMsgRsp> block) {
  cloud::sendForShared(command::kFetchRecycleList, std::move(request), std::move(block));
}

void xpCloudOtherBiz::restoreRecycleItem(
    std::unique_ptr<DiskRecycleDirFileBatchRestoreMsgReq> request,
    SharedBlock<DiskRecycleDirFileBatchRestoreMsgRsp> block) {
  cloud::sendForShared(command::kRestoreRecycleItem, std::move(request), std::move(block));
}

void xpCloudOtherBiz::clearRecycleItem(std::unique_ptr<DiskRecycleDirFileClearMsgReq> request,
                                       SharedBlock<DiskRecycleDirFileClearMsgRsp> block) {
  cloud::sendForShared(command::kClearRecycleItem, std::move(request), std::move(block));
}

void xpCloudOtherBiz::fetchRecycleNum(SharedBlock<DiskRecycleOverdueDirFileNumGetMsgRsp> block) {
  cloud::sendForShared(command::kFetchRecycleNum,
                       std::make_unique<DiskRecycleOverdueDirFileNumGetMsgReq>(), std::move(block));
}

// Archives that the service unpacks.

void xpCloudOtherBiz::decompressFile(const FileItem& archive, const DirItem& destination,
                                     ResultBlock block, const std::string& requestName) {
  auto request = std::make_unique<DiskFileDecompressMsgReq>();
  request->set_parent_dirkey(archive.parent_dirkey());
  request->set_file_id(archive.file_id());
  request->set_dst_dirkey(destination.dirkey());
  request->set_dst_parent_dirkey(destination.parent_dirkey());
  cloud::sendForCode(command::kDecompressFile.named(requestName), std::move(request),
                     std::move(block));
}

void xpCloudOtherBiz::queryDecompress(const FileItem& archive,
                                      SharedBlock<DiskFileDecompressQueryMsgRsp> block) {
  auto request = std::make_unique<DiskFileDecompressQueryMsgReq>();
  request->set_parent_dirkey(archive.parent_dirkey());
  request->set_file_id(archive.file_id());
  cloud::sendForShared(command::kQueryDecompress, std::move(request), std::move(block));
}

// The app itself.

void xpCloudOtherBiz::checkUpdate(bool flag, bool deviceFlag, const std::string& systemVersion,
                                  SharedBlock<AutoUpdateGetUpdateVersionRspMsg> block) {
  auto request = std::make_unique<AutoUpdateGetUpdateVersionReqMsg>();
  request->set_extra_1(flag);
  request->set_jail_break(deviceFlag);
  request->set_system_version(systemVersion);
  cloud::sendForShared(command::kCheckUpdate, std::move(request), std::move(block));
}

void xpCloudOtherBiz::statisticsReport(std::unique_ptr<KzxProxyClientReq> request,
                                       ResultBlock block) {
  cloud::sendForCode(command::kStatisticsReport, std::move(request), std::move(block));
}
