#include <gtest/gtest.h>

#include "base/Process.h"
#include "sdk/cloud/account/xpClipBoardBiz.h"
#include "sdk/cloud/account/xpCloudOtherBiz.h"
#include "sdk/cloud/account/xpCloudUserBiz.h"
#include "sdk/cloud/net/testing/ServiceTable.h"
#include "sdk/cloud/protocol/activity.pb.h"
#include "sdk/cloud/protocol/archive.pb.h"
#include "sdk/cloud/protocol/clipboard.pb.h"
#include "sdk/cloud/protocol/config.pb.h"
#include "sdk/cloud/protocol/copy.pb.h"
#include "sdk/cloud/protocol/place.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "sdk/cloud/protocol/statistics.pb.h"

namespace cloud::testing {
namespace {

using namespace zelvar;

xpCloudOtherBiz& other() {
  return *base::shared<xpCloudOtherBiz>();
}

/// A request that the caller has filled; it goes out as it is.
template <class Request>
std::unique_ptr<Request> filled(const Fields& fields) {
  auto request = std::make_unique<Request>();
  request->ParseFromString(fields);
  return request;
}

FileItem archive() {
  FileItem file;
  file.set_file_id("file");
  file.set_parent_dirkey("folder");
  return file;
}

DirItem folder() {
  DirItem dir;
  dir.set_dirkey("key");
  dir.set_parent_dirkey("parent");
  return dir;
}

TEST(Services, AskWithOneRequestAndTellEveryOutcome) {
  checkServices({
      {"fetchPOI",
       [](const Said& said) {
         other().fetchPOI(filled<GetPoiInfoByLongLatMsgReq>(Fields().add(2, 20)), said);
       },
       "zelvar.map_proxy.243600", "2:20", Fields().add(1, ""), "{1:''}", "{}", "{}"},
      {"searchPOI", [](const Said& said) { other().searchPOI("", said); },
       "zelvar.map_proxy.243602", "1:''", Fields().add(1, Fields().add(10, "")), "{10:''}", "none",
       "none"},
      {"modifyPOI",
       [](const Said& said) {
         other().modifyPOI(filled<LibBatchModEventIDMsgReq>(Fields().add(10, "p")), said);
       },
       "zelvar.lib3_get.26500", "10:'p'", "", "", "", ""},
      {"fetchTagList", [](const Said& said) { other().fetchTagList(said); },
       "zelvar.search_proxy.243403", "1:0", Fields().add(20, 3), "{20:3}", "{}", "none"},
      {"searchImageByFeature",
       [](const Said& said) { other().searchImageByFeature("sea", 2, said); },
       "zelvar.search_proxy.243430", "1:'sea' 2:5 3:1 4:0 10:2 11:40 12:1700000000000",
       Fields().add(11, 7), "{11:7}", "{}", "none"},

      {"queryPassword", [](const Said& said) { other().queryPassword(said); },
       "zelvar.zv_pwd.11001", "", Fields().add(1, 1), "true", "false", "false"},
      {"addPassword", [](const Said& said) { other().addPassword("new", said); },
       "zelvar.zv_pwd.11002", "1:'new'", Fields().add(1, "signed"), "'signed'", "''", "''"},
      {"deletePassword", [](const Said& said) { other().deletePassword("old", false, said); },
       "zelvar.zv_pwd.11003", "1:'old' 2:0", "", "", "", ""},
      {"modifyPassword", [](const Said& said) { other().modifyPassword("old", "new", said); },
       "zelvar.zv_pwd.11004", "1:'old' 2:'new'", "", "''", "''", "''"},
      {"verifyPassword", [](const Said& said) { other().verifyPassword("old", "", said); },
       "zelvar.zv_pwd.11005", "1:'old' 2:''", Fields().add(1, "signed"), "'signed'", "''", "''"},

      {"fetchCloudConfig", [](const Said& said) { other().fetchCloudConfig(said); },
       "zelvar.disk_config.207000", "", Fields().add(4, Fields().add(1, 1)), "{4:x0801}", "{}",
       "{}"},
      {"fetchUserConfig",
       [](const Said& said) {
         other().fetchUserConfig(filled<DiskUserConfigGetMsgReq>(Fields().add(20, 1)), said);
       },
       "zelvar.disk_get.2225", "20:1", Fields().add(20, ""), "{20:''}", "{}", "{}"},
      {"fetchCloudStorage",
       [](const Said& said) {
         other().fetchCloudStorage(filled<CloudConfigGetMsgReq>(Fields().add(1, "")), said);
       },
       "zelvar.disk_config.207001", "1:''", Fields().add(1, ""), "{1:''}", "{}", "none"},
      {"setCloudStorage",
       [](const Said& said) {
         other().setCloudStorage(filled<CloudConfigSetMsgReq>(Fields().add(1, "")), said);
       },
       "zelvar.disk_config.207002", "1:''", Fields().add(1, ""), "{1:''}", "{}", "none"},

      {"fetchOfficeAuthCode", [](const Said& said) { other().fetchOfficeAuthCode("doc", said); },
       "zelvar.wopi.218001", "1:'doc'", "", "''", "none", "none"},
      {"fetchNewOfficeFileInfo",
       [](const Said& said) { other().fetchNewOfficeFileInfo(archive(), "app", said); },
       "zelvar.wopi.218047", "1:'folder' 2:'file' 3:'app'",
       Fields().add(1, 1).add(2, Fields().add(1, "file")).add(3, 500), "{1:'file'} true 500",
       "none false 0", "none false 0"},
      {"fetchGxLoginTicket", [](const Said& said) { other().fetchGxLoginTicket("open", 7, said); },
       "zelvar.gx_openid_proxy.243102", "1:'open' 2:7", Fields().add(1, "ticket").add(2, 4),
       "'ticket' 4", "none 0", "none 0"},

      {"userFeedBack", [](const Said& said) { other().userFeedBack("fine", said); },
       "zelvar.zv_act.17003", "1:'fine' 2:'ZelvarSDK_DeviceInfo'", Fields().add(1, "thanks"),
       "'thanks'", "none", "none"},
      {"fetchActivity", [](const Said& said) { other().fetchActivity(said); },
       "zelvar.zv_act.17001", "1:1 2:1 3:1 6:1", Fields().add(2, ""), "{2:''}", "{}", "none"},
      {"fetchActivityRedDot", [](const Said& said) { other().fetchActivityRedDot(said); },
       "zelvar.zv_act.17010", "", Fields().add(1, 1), "true", "false", "false"},
      {"setActivityRedDot", [](const Said& said) { other().setActivityRedDot(said); },
       "zelvar.zv_act.17011", "1:300141223", "", "", "", ""},

      {"fetchRecycleList",
       [](const Said& said) {
         other().fetchRecycleList(filled<DiskRecycleListMsgReq>(Fields().add(2, 50)), said);
       },
       "zelvar.disk_recycle.2702", "2:50", Fields().add(10, 1), "{10:1}", "{}", "none"},
      {"restoreRecycleItem",
       [](const Said& said) {
         other().restoreRecycleItem(
             filled<DiskRecycleDirFileBatchRestoreMsgReq>(Fields().add(1, "")), said);
       },
       "zelvar.disk_recycle.2708", "1:''", Fields().add(2, ""), "{2:''}", "{}", "none"},
      {"clearRecycleItem",
       [](const Said& said) {
         other().clearRecycleItem(filled<DiskRecycleDirFileClearMsgReq>(Fields().add(2, "")), said);
       },
       "zelvar.disk_recycle.2710", "2:''", Fields().add(4, ""), "{4:''}", "{}", "none"},
      {"fetchRecycleNum", [](const Said& said) { other().fetchRecycleNum(said); },
       "zelvar.disk_recycle.2709", "", Fields().add(4, 9), "{4:9}", "{}", "none"},

      {"decompressFile",
       [](const Said& said) { other().decompressFile(archive(), folder(), said); },
       "zelvar.disk_manage.2626", "1:'folder' 2:'file' 3:'key' 4:'parent'", "", "", "", ""},
      {"queryDecompress", [](const Said& said) { other().queryDecompress(archive(), said); },
       "zelvar.disk_get.2224", "1:'folder' 2:'file'", Fields().add(5, 2), "{5:2}", "{}", "none"},
      {"checkUpdate", [](const Said& said) { other().checkUpdate(false, true, "", said); },
       "zelvar.auto_update.203002", "1:0 2:1 3:''", Fields().add(1, 9), "{1:9}", "{}", "none"},
      {"statisticsReport",
       [](const Said& said) {
         other().statisticsReport(filled<KzxProxyClientReq>(Fields().add(4, "")), said);
       },
       "zelvar.kzx_report.15012", "4:''", "", "", "", ""},

      {"fetchClipBoard",
       [](const Said& said) { base::shared<xpClipBoardBiz>()->fetchClipBoard(0, said); },
       "zelvar.clip_board.13002", "1:0 2:'ZelvarSDK_DeviceId'", Fields().add(1, 6), "{1:6}", "{}",
       "none"},
      {"addClipBoard, from a message that names another device",
       [](const Said& said) {
         base::shared<xpClipBoardBiz>()->addClipBoard(
             filled<ClipBoardMsgInfo>(Fields().add(1, "other")), said);
       },
       "zelvar.clip_board.13001", "1:x0a125a656c76617253444b5f4465766963654964", Fields().add(1, 6),
       "6", "0", "0"},
      {"copyFromOtherCloud",
       [](const Said& said) {
         base::shared<xpCloudUserBiz>()->copyFromOtherCloud(
             filled<DiskFileCopyFromOtherBidMsgReq>(Fields().add(5, "")), said);
       },
       "zelvar.disk_get.2609", "5:''", "", "{}", "{}", "none"},
      {"copyToOtherCloud",
       [](const Said& said) {
         base::shared<xpCloudUserBiz>()->copyToOtherCloud(
             filled<DiskFileCopyToOtherBidMsgReq>(Fields().add(6, "")), said);
       },
       "zelvar.disk_get.2611", "6:''", Fields().add(1, "k"), "{1:'k'}", "{}", "none"},
  });
}

}  // namespace
}  // namespace cloud::testing
