#include "sdk/cloud/account/xpCloudOtherBiz.h"

#include "base/Clock.h"
#include "sdk/cloud/net/xpNetService.h"
#include "sdk/cloud/protocol/office.pb.h"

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

// One for each way in which callers want an answer.

auto code(xpCloudOtherBiz::ResultBlock block) {
  return [block = std::move(block)](int code, const auto&) { block(code); };
}

template <class Answer>
auto shared(xpCloudOtherBiz::SharedBlock<Answer> block) {
  return [block = std::move(block)](int code, const auto& answer) { block(answer, code); };
}

template <class Answer>
auto reference(xpCloudOtherBiz::AnswerBlock<Answer> block) {
  return [block = std::move(block)](int code, const auto& answer) {
    code == 0 ? block(*answer, 0) : block(Answer(), code);
  };
}

/// A field of the answer by its getter: as a pointer, null with a failure, or as it is.
template <class Block, class Getter>
auto pointer(Block block, Getter get) {
  return [block = std::move(block), get](int code, const auto& answer) {
    block(code == 0 ? &((*answer).*get)() : nullptr, code);
  };
}
template <class Block, class Getter>
auto value(Block block, Getter get) {
  return [block = std::move(block), get](int code, const auto& answer) {
    using Value = std::decay_t<decltype(((*answer).*get)())>;
    code == 0 ? block(((*answer).*get)(), 0) : block(Value(), code);
  };
}

}  // namespace

// Places, tags and search of pictures.

void xpCloudOtherBiz::fetchPOI(std::unique_ptr<GetPoiInfoByLongLatMsgReq> request,
                               AnswerBlock<GetPoiInfoByLongLatMsgRsp> block) {
  xpNetService::sendRecv(command::kFetchPOI, std::move(request), reference(std::move(block)));
}

void xpCloudOtherBiz::searchPOI(const std::string& text, ValueBlock<PoiInfoMsg> block) {
  auto request = std::make_unique<PoiSearchByWordMsgReq>();
  request->set_text(text);
  xpNetService::sendRecv(command::kSearchPOI, std::move(request),
                         pointer(std::move(block), &PoiSearchByWordMsgRsp::poi));
}

void xpCloudOtherBiz::modifyPOI(std::unique_ptr<LibBatchModEventIDMsgReq> request,
                                ResultBlock block) {
  xpNetService::sendRecv(command::kModifyPOI, std::move(request), code(std::move(block)));
}

void xpCloudOtherBiz::fetchTagList(SharedBlock<GetTagListMsgRsp> block) {
  auto request = std::make_unique<GetTagListMsgReq>();
  request->set_extra_1(0);
  xpNetService::sendRecv(command::kFetchTagList, std::move(request), shared(std::move(block)));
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
  xpNetService::sendRecv(command::kSearchImage, std::move(request), shared(std::move(block)));
}

// The separate access password.

void xpCloudOtherBiz::queryPassword(FlagBlock block) {
  xpNetService::sendRecv(command::kQueryPassword, std::make_unique<PwdQueryMsgReq>(),
                         value(std::move(block), &PwdQueryMsgRsp::pwd_open));
}

void xpCloudOtherBiz::addPassword(const std::string& password, BytesBlock block) {
  auto request = std::make_unique<PwdAddMsgReq>();
  request->set_pwd(password);
  xpNetService::sendRecv(command::kAddPassword, std::move(request),
                         value(std::move(block), &PwdAddMsgRsp::signature));
}

void xpCloudOtherBiz::deletePassword(const std::string& password, bool force, ResultBlock block) {
  auto request = std::make_unique<PwdDeleteMsgReq>();
  request->set_pwd(password);
  request->set_force(force);
  xpNetService::sendRecv(command::kDeletePassword, std::move(request), code(std::move(block)));
}

void xpCloudOtherBiz::modifyPassword(const std::string& from, const std::string& to,
                                     BytesBlock block) {
  auto request = std::make_unique<PwdModifyMsgReq>();
  request->set_old_pwd(from);
  request->set_new_pwd(to);
  xpNetService::sendRecv(command::kModifyPassword, std::move(request),
                         value(std::move(block), &PwdModifyMsgRsp::signature));
}

void xpCloudOtherBiz::verifyPassword(const std::string& password, const std::string& signature,
                                     BytesBlock block) {
  auto request = std::make_unique<PwdVerifyMsgReq>();
  request->set_pwd(password);
  request->set_signature(signature);
  xpNetService::sendRecv(command::kVerifyPassword, std::move(request),
                         value(std::move(block), &PwdVerifyMsgRsp::signature));
}

// Settings that the service keeps.

void xpCloudOtherBiz::fetchCloudConfig(AnswerBlock<DiskConfigGetMsgRsp> block) {
  xpNetService::sendRecv(command::kFetchCloudConfig, std::make_unique<DiskConfigGetMsgReq>(),
                         reference(std::move(block)));
}

void xpCloudOtherBiz::fetchUserConfig(std::unique_ptr<DiskUserConfigGetMsgReq> request,
                                      AnswerBlock<DiskUserConfigGetMsgRsp> block) {
  xpNetService::sendRecv(command::kFetchUserConfig, std::move(request),
                         reference(std::move(block)));
}

void xpCloudOtherBiz::fetchCloudStorage(std::unique_ptr<CloudConfigGetMsgReq> request,
                                        SharedBlock<CloudConfigGetMsgRsp> block) {
  xpNetService::sendRecv(command::kFetchCloudStorage, std::move(request), shared(std::move(block)));
}

void xpCloudOtherBiz::setCloudStorage(std::unique_ptr<CloudConfigSetMsgReq> request,
                                      SharedBlock<CloudConfigSetMsgRsp> block) {
  xpNetService::sendRecv(command::kSetCloudStorage, std::move(request), shared(std::move(block)));
}

// Documents that are edited in a web page.

void xpCloudOtherBiz::fetchOfficeAuthCode(const std::string& text, ValueBlock<std::string> block) {
  auto request = std::make_unique<WopiGrantAuthCodeMsgReq>();
  request->set_text(text);
  xpNetService::sendRecv(command::kOfficeAuthCode, std::move(request),
                         pointer(std::move(block), &WopiGrantAuthCodeMsgRsp::auth_code));
}

void xpCloudOtherBiz::fetchNewOfficeFileInfo(
    const FileItem& file, const std::string& appId,
    std::function<void(const FileItem* file, bool ready, uint32_t delay, int code)> block) {
  auto request = std::make_unique<WopiGetUpdateInfoMsgReq>();
  request->set_parent_dirkey(file.parent_dirkey());
  request->set_file_id(file.file_id());
  request->set_app_id(appId);
  xpNetService::sendRecv(command::kOfficeFileInfo, std::move(request),
                         [block = std::move(block)](int code, const auto& answer) {
                           if (code != 0) return block(nullptr, false, 0, code);
                           block(&answer->file(), answer->updated(), answer->delay(), 0);
                         });
}

void xpCloudOtherBiz::fetchGxLoginTicket(
    const std::string& openId, uint64_t uin,
    std::function<void(const std::string* ticket, int keyType, int code)> block) {
  auto request = std::make_unique<GxLoginTicketGetMsgReq>();
  request->set_open_id(openId);
  request->set_uin(uin);
  xpNetService::sendRecv(command::kLoginTicket, std::move(request),
                         [block = std::move(block)](int code, const auto& answer) {
                           if (code != 0) return block(nullptr, 0, code);
                           block(&answer->ticket(), answer->key_type(), 0);
                         });
}

// Activities and feedback.

void xpCloudOtherBiz::userFeedBack(const std::string& text, ValueBlock<std::string> block) {
  auto request = std::make_unique<ZelvarActFeedBackMsgReq>();
  request->set_text(text);
  request->set_device_info(cloud::context()->getDeviceInfo());
  xpNetService::sendRecv(command::kFeedBack, std::move(request),
                         pointer(std::move(block), &ZelvarActFeedBackMsgRsp::text));
}

void xpCloudOtherBiz::fetchActivity(SharedBlock<ZelvarActGetActivityMsgRsp> block) {
  auto request = std::make_unique<ZelvarActGetActivityMsgReq>();
  request->set_extra_1(true);
  request->set_extra_2(true);
  request->set_extra_3(true);
  request->set_extra_6(true);
  xpNetService::sendRecv(command::kFetchActivity, std::move(request), shared(std::move(block)));
}

void xpCloudOtherBiz::fetchActivityRedDot(FlagBlock block) {
  xpNetService::sendRecv(command::kFetchRedDot, std::make_unique<ZelvarActGetRedDotMsgReq>(),
                         value(std::move(block), &ZelvarActGetRedDotMsgRsp::red_dot));
}

void xpCloudOtherBiz::setActivityRedDot(ResultBlock block) {
  constexpr uint64_t kActivityEntry = 300'141'223;
  auto request = std::make_unique<ZelvarActSetRedDotMsgReq>();
  request->add_red_dot_ids(kActivityEntry);
  xpNetService::sendRecv(command::kSetRedDot, std::move(request), code(std::move(block)));
}

// The recycle bin.

void xpCloudOtherBiz::fetchRecycleList(std::unique_ptr<DiskRecycleListMsgReq> request,
                                       SharedBlock<DiskRecycleListMsgRsp> block) {
  xpNetService::sendRecv(command::kFetchRecycleList, std::move(request), shared(std::move(block)));
}

void xpCloudOtherBiz::restoreRecycleItem(
    std::unique_ptr<DiskRecycleDirFileBatchRestoreMsgReq> request,
    SharedBlock<DiskRecycleDirFileBatchRestoreMsgRsp> block) {
  xpNetService::sendRecv(command::kRestoreRecycleItem, std::move(request),
                         shared(std::move(block)));
}

void xpCloudOtherBiz::clearRecycleItem(std::unique_ptr<DiskRecycleDirFileClearMsgReq> request,
                                       SharedBlock<DiskRecycleDirFileClearMsgRsp> block) {
  xpNetService::sendRecv(command::kClearRecycleItem, std::move(request), shared(std::move(block)));
}

void xpCloudOtherBiz::fetchRecycleNum(SharedBlock<DiskRecycleOverdueDirFileNumGetMsgRsp> block) {
  xpNetService::sendRecv(command::kFetchRecycleNum,
                         std::make_unique<DiskRecycleOverdueDirFileNumGetMsgReq>(),
                         shared(std::move(block)));
}

// Archives that the service unpacks.

void xpCloudOtherBiz::decompressFile(const FileItem& archive, const DirItem& destination,
                                     ResultBlock block) {
  auto request = std::make_unique<DiskFileDecompressMsgReq>();
  request->set_parent_dirkey(archive.parent_dirkey());
  request->set_file_id(archive.file_id());
  request->set_dst_dirkey(destination.dirkey());
  request->set_dst_parent_dirkey(destination.parent_dirkey());
  xpNetService::sendRecv(command::kDecompressFile, std::move(request), code(std::move(block)));
}

void xpCloudOtherBiz::queryDecompress(const FileItem& archive,
                                      SharedBlock<DiskFileDecompressQueryMsgRsp> block) {
  auto request = std::make_unique<DiskFileDecompressQueryMsgReq>();
  request->set_parent_dirkey(archive.parent_dirkey());
  request->set_file_id(archive.file_id());
  xpNetService::sendRecv(command::kQueryDecompress, std::move(request), shared(std::move(block)));
}

// The app itself.

void xpCloudOtherBiz::checkUpdate(bool flag, bool deviceFlag, const std::string& systemVersion,
                                  SharedBlock<AutoUpdateGetUpdateVersionRspMsg> block) {
  auto request = std::make_unique<AutoUpdateGetUpdateVersionReqMsg>();
  request->set_extra_1(flag);
  request->set_jail_break(deviceFlag);
  request->set_system_version(systemVersion);
  xpNetService::sendRecv(command::kCheckUpdate, std::move(request), shared(std::move(block)));
}

void xpCloudOtherBiz::statisticsReport(std::unique_ptr<KzxProxyClientReq> request,
                                       ResultBlock block) {
  xpNetService::sendRecv(command::kStatisticsReport, std::move(request), code(std::move(block)));
}
