#include "sdk/transfer/upload/xpUploadSlice.h"

#include <arpa/inet.h>

#include <cstring>

#include "base/Format.h"
#include "sdk/transfer/upload/BlockDigests.h"
#include "sdk/transfer/upload/JsonText.h"
#include "sdk/transfer/upload/UploadLog.h"
#include "sdk/transfer/upload/UploadReplies.h"
#include "sdk/transfer/upload/xpRESTfulSDKPrv.h"
#include "sdk/transfer/upload/xpToolKit.h"
#include "sdk/transfer/upload/xpUploadTask.h"

namespace {

const char* const kUploadPath = "/fileup/zelvar";

/// Attempts from this one on go to the plain host, whatever the address list says.
constexpr int kLastRetry = 2;

std::string urlEncode(std::string_view text) {
  std::string encoded;
  for (const char c : text) {
    const bool plain = isalnum(static_cast<unsigned char>(c)) || std::strchr("-._~", c);
    encoded +=
        plain && c ? std::string(1, c) : base::format("%%%02x", static_cast<unsigned char>(c));
  }
  return encoded;
}

/// The server's best address for this kind of network; empty when it names none.
std::string optimumAddress() {
  const std::string list = xpRESTfulSDKPrv::shared()->getOptimumIP();
  if (list.empty()) return {};
  const auto delegate = xpRESTfulSDKPrv::shared()->delegate();
  const int apn = delegate ? delegate->getAPN() : 0;
  const upload::JsonReader config(list);
  for (const auto& entry : config["ips"].elements()) {
    if (entry["apn"].text() != std::to_string(apn == 0 ? 4 : apn)) continue;
    const std::string ip = entry["ip"].text();
    const std::string port = entry["port"].text();
    uploadInfo("ip=" + ip + " port=" + port + " apn=" + entry["apn"].text());
    return ip + ":" + port;
  }
  return {};
}

uint32_t connectionLimit() {
  switch (xpRESTfulSDKPrv::shared()->getNetType()) {
    case uploadNetType::cellular2G:
      return 1;
    case uploadNetType::cellular3G:
      return 2;
    default:
      return 3;
  }
}

/// Bytes of the block among those of the body that have been sent; the form's own come first.
int64_t blockBytes(int64_t sent, int64_t total, int64_t length) {
  return std::max<int64_t>(0, sent - (total - length));
}

}  // namespace

std::string vltToken(const std::string& serverIP) {
  in_addr address{};
  if (inet_pton(AF_INET, serverIP.c_str(), &address) != 1) return "4294967295";
  const uint32_t number = ntohl(address.s_addr);
  return std::to_string(__builtin_bswap32(number));
}

xpUploadSliceBase::xpUploadSliceBase(std::weak_ptr<xpUploadTask> task, std::string taskID,
                                     Flag isOver, int retryCount)
    : task_(std::move(task)),
      taskID_(std::move(taskID)),
      isOver_(std::move(isOver)),
      reqID_(static_cast<uint32_t>(xpToolKit::shared().sliceSeq.take())),
      retryCount_(retryCount) {}

std::shared_ptr<const std::string> xpUploadSliceBase::getData(int64_t key, int64_t offset,
                                                              int64_t length) const {
  const auto task = task_.lock();
  if (!task) return nullptr;
  auto bytes = std::make_shared<std::string>(static_cast<size_t>(length), '\0');
  uint64_t delivered = bytes->size();
  const bool isRead = task->file().readFile(bytes->data(), delivered, offset);
  // A short read means that the file has changed since it was hashed.
  if (isRead && length > 0 && delivered == bytes->size()) return bytes;
  xpUploadTask::notifyTaskFinish(task_, key, {kUploadReadFailed});
  return nullptr;
}

std::string xpUploadSliceBase::getUploadUrl() const {
  std::string address;
  if (retryCount_ < kLastRetry) address = optimumAddress();
  if (address.empty()) address = xpRESTfulSDKPrv::shared()->uploadHost();
  if (address.empty()) uploadError("no upload host is set");
  return "http://" + address + kUploadPath;
}

UploadRequest xpUploadSliceBase::makeRequest(const std::string& method, int64_t uin,
                                             const std::string& query, bool newVlt,
                                             Parts parts) const {
  UploadRequest request;
  request.taskID = taskID_;
  request.url = getUploadUrl() + "?method=" + method + "&uin=" + std::to_string(uin) + query +
                "&nettype=1&puv=" + urlEncode(xpRESTfulSDKPrv::shared()->client().puv) +
                "&reqid=" + std::to_string(reqID_) + "&flag=" + (newVlt ? "0" : "1");
  request.headers = {{"Content-Type", "multipart/form-data"}, {"Expect", ""}};
  request.parts = std::move(parts);
  request.maxConnCount = connectionLimit();
  request.dropped = isOver_;
  return request;
}

xpUploadSliceControl::xpUploadSliceControl(std::weak_ptr<xpUploadTask> task, std::string taskID,
                                           Flag isOver, int retryCount, xpControlPackInfo info)
    : xpUploadSliceBase(std::move(task), std::move(taskID), std::move(isOver), retryCount),
      info_(std::move(info)) {}

void xpUploadSliceControl::postPacket(UploadTransport& transport) {
  if (*isOver_) return uploadError("drop control slice!");
  uploadInfo("serverIP transto int=" + vltToken(info_.serverIP));
  Parts parts{
      {"jsoncreate", std::make_shared<std::string>(upload::JsonObject()
                                                       .set("addchannel", int64_t{1})
                                                       .setJson("blocks", *info_.blocks)
                                                       .set("uploadkey", info_.checkKey)
                                                       .set("vlttoken", vltToken(info_.serverIP))
                                                       .text())}};
  const bool carriesFile = info_.fileSize < kUploadBlockSize;
  if (carriesFile) {
    auto data = getData(kControlKey, 0, info_.fileSize);
    if (!data) return;
    uploadInfo(base::format("postData.length = %zu", data->size()));
    parts.emplace_back("data", std::move(data));
  }
  uploadInfo(base::format("control pack: uin=%lld, vltType=%d reqID=%u sha=%s size=%lld",
                          static_cast<long long>(info_.uin), info_.newVlt, reqID_,
                          info_.fileSha.c_str(), static_cast<long long>(info_.fileSize)));
  UploadRequest request =
      makeRequest("createfile", info_.uin,
                  "&filesha=" + info_.fileSha + "&filesize=" + std::to_string(info_.fileSize),
                  info_.newVlt, std::move(parts));
  request.progress = [task = task_, size = info_.fileSize, carriesFile](int64_t sent,
                                                                        int64_t total) {
    if (carriesFile) xpUploadTask::notifyTaskProgress(task, 0, blockBytes(sent, total, size), size);
  };
  request.completion = [reply = ControlReply{task_, info_, reqID_, bareUrl(request.url)}](
                           int32_t code, const std::string& trace, const std::string& response) {
    reply.read(code, trace, response);
  };
  transport.MultiFormPostEx(std::move(request));
}

xpUploadSliceData::xpUploadSliceData(std::weak_ptr<xpUploadTask> task, std::string taskID,
                                     Flag isOver, int retryCount, xpDataPackInfo info)
    : xpUploadSliceBase(std::move(task), std::move(taskID), std::move(isOver), retryCount),
      info_(std::move(info)) {}

void xpUploadSliceData::postPacket(UploadTransport& transport) {
  if (*isOver_) return;
  if (info_.channelID <= 0) {
    uploadError(base::format("channelID =%lld sequence=%u", static_cast<long long>(info_.channelID),
                             info_.sequence));
    return xpUploadTask::notifyTaskFinish(task_, info_.offset, {kUploadBadChannelId});
  }
  const std::string channel =
      upload::JsonObject().set("id", info_.channelID).set("offset", info_.offset).text();
  auto json = std::make_shared<std::string>(upload::JsonObject()
                                                .setJson("channel", channel)
                                                .set("ex", info_.ex)
                                                .set("ukeyid", info_.ukeyid)
                                                .set("vlttoken", vltToken(info_.serverIP))
                                                .text());
  auto data = getData(info_.offset, info_.offset, info_.length);
  if (!data) return;
  uploadInfo(base::format("data pack: uin=%lld, offset=%lld reqID=%u",
                          static_cast<long long>(info_.uin), static_cast<long long>(info_.offset),
                          reqID_));
  UploadRequest request = makeRequest("upload", info_.uin, "", info_.newVlt,
                                      {{"json", std::move(json)}, {"data", std::move(data)}});
  request.progress = [task = task_, offset = info_.offset, length = info_.length](int64_t sent,
                                                                                  int64_t total) {
    xpUploadTask::notifyTaskProgress(task, offset, blockBytes(sent, total, length), length);
  };
  request.completion = [reply = DataReply{task_, info_, reqID_, bareUrl(request.url)}](
                           int32_t code, const std::string& trace, const std::string& response) {
    reply.read(code, trace, response);
  };
  transport.MultiFormPostEx(std::move(request));
}
