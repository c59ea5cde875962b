#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "sdk/cloud/net/Requests.h"

namespace zelvar {
class AutoUpdateGetUpdateVersionRspMsg;
class CloudConfigGetMsgReq;
class CloudConfigGetMsgRsp;
class CloudConfigSetMsgReq;
class CloudConfigSetMsgRsp;
class DirItem;
class DiskConfigGetMsgRsp;
class DiskFileDecompressQueryMsgRsp;
class DiskRecycleDirFileBatchRestoreMsgReq;
class DiskRecycleDirFileBatchRestoreMsgRsp;
class DiskRecycleDirFileClearMsgReq;
class DiskRecycleDirFileClearMsgRsp;
class DiskRecycleListMsgReq;
class DiskRecycleListMsgRsp;
class DiskRecycleOverdueDirFileNumGetMsgRsp;
class DiskUserConfigGetMsgReq;
class DiskUserConfigGetMsgRsp;
class FileItem;
class GetPoiInfoByLongLatMsgReq;
class GetPoiInfoByLongLatMsgRsp;
class GetTagListMsgRsp;
class KzxProxyClientReq;
class LibBatchModEventIDMsgReq;
class PoiInfoMsg;
class SearchMsgRsp;
class ZelvarActGetActivityMsgRsp;
}  // namespace zelvar

/// The services of the cloud that take one request each. Every call sends one request and calls
/// back exactly once, at once when nobody is signed in. Holds no state; any thread.
class xpCloudOtherBiz {
 public:
  using ResultBlock = cloud::ResultBlock;
  template <class Response>
  using SharedBlock = cloud::SharedBlock<Response>;
  template <class Response>
  using ResponseBlock = cloud::ResponseBlock<Response>;
  /// The value is valid during the call, and null with a failure.
  template <class Value>
  using ValueBlock = std::function<void(const Value* value, int code)>;
  /// The value is false or empty with a failure.
  using FlagBlock = std::function<void(bool on, int code)>;
  using BytesBlock = std::function<void(const std::string& bytes, int code)>;

  // Places, tags and search of pictures.
  void fetchPOI(std::unique_ptr<zelvar::GetPoiInfoByLongLatMsgReq> request,
                ResponseBlock<zelvar::GetPoiInfoByLongLatMsgRsp> block);
  void searchPOI(const std::string& text, ValueBlock<zelvar::PoiInfoMsg> block);
  void modifyPOI(std::unique_ptr<zelvar::LibBatchModEventIDMsgReq> request, ResultBlock block);
  void fetchTagList(SharedBlock<zelvar::GetTagListMsgRsp> block);
  void searchImageByFeature(const std::string& text, int page,
                            SharedBlock<zelvar::SearchMsgRsp> block);

  // The separate access password. A password value is the digest of its text; the signature that
  // comes back stands for a password that was right.
  void queryPassword(FlagBlock block);
  void addPassword(const std::string& password, BytesBlock block);
  void deletePassword(const std::string& password, bool force, ResultBlock block);
  void modifyPassword(const std::string& from, const std::string& to, BytesBlock block);
  void verifyPassword(const std::string& password, const std::string& signature, BytesBlock block);

  // Settings that the service keeps.
  void fetchCloudConfig(ResponseBlock<zelvar::DiskConfigGetMsgRsp> block);
  void fetchUserConfig(std::unique_ptr<zelvar::DiskUserConfigGetMsgReq> request,
                       ResponseBlock<zelvar::DiskUserConfigGetMsgRsp> block);
  void fetchCloudStorage(std::unique_ptr<zelvar::CloudConfigGetMsgReq> request,
                         SharedBlock<zelvar::CloudConfigGetMsgRsp> block);
  void setCloudStorage(std::unique_ptr<zelvar::CloudConfigSetMsgReq> request,
                       SharedBlock<zelvar::CloudConfigSetMsgRsp> block);

  // Documents that are edited in a web page.
  void fetchOfficeAuthCode(const std::string& text, ValueBlock<std::string> block);
  /// Whether the record is ready, and how many milliseconds to wait before the page is loaded
  /// again.
  void fetchNewOfficeFileInfo(
      const zelvar::FileItem& file, const std::string& appId,
      std::function<void(const zelvar::FileItem* file, bool ready, uint32_t delay, int code)>
          block);

  /// For the web pages of a user of the chat app.
  void fetchGxLoginTicket(
      const std::string& openId, uint64_t uin,
      std::function<void(const std::string* ticket, int keyType, int code)> block);

  // Activities and feedback.
  void userFeedBack(const std::string& text, ValueBlock<std::string> block);
  void fetchActivity(SharedBlock<zelvar::ZelvarActGetActivityMsgRsp> block);
  void fetchActivityRedDot(FlagBlock block);
  void setActivityRedDot(ResultBlock block);

  // The recycle bin.
  void fetchRecycleList(std::unique_ptr<zelvar::DiskRecycleListMsgReq> request,
                        SharedBlock<zelvar::DiskRecycleListMsgRsp> block);
  void restoreRecycleItem(std::unique_ptr<zelvar::DiskRecycleDirFileBatchRestoreMsgReq> request,
                          SharedBlock<zelvar::DiskRecycleDirFileBatchRestoreMsgRsp> block);
  void clearRecycleItem(std::unique_ptr<zelvar::DiskRecycleDirFileClearMsgReq> request,
                        SharedBlock<zelvar::DiskRecycleDirFileClearMsgRsp> block);
  void fetchRecycleNum(SharedBlock<zelvar::DiskRecycleOverdueDirFileNumGetMsgRsp> block);

  // Archives that the service unpacks.
  void decompressFile(const zelvar::FileItem& archive, const zelvar::DirItem& destination,
                      ResultBlock block, const std::string& requestName = {});
  void queryDecompress(const zelvar::FileItem& archive,
                       SharedBlock<zelvar::DiskFileDecompressQueryMsgRsp> block);

  // The app itself.
  void checkUpdate(bool flag, bool deviceFlag, const std::string& systemVersion,
                   SharedBlock<zelvar::AutoUpdateGetUpdateVersionRspMsg> block);
  void statisticsReport(std::unique_ptr<zelvar::KzxProxyClientReq> request, ResultBlock block);
};
