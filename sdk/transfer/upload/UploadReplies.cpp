#include "sdk/transfer/upload/UploadReplies.h"

#include "base/Format.h"
#include "sdk/transfer/upload/JsonText.h"
#include "sdk/transfer/upload/UploadLog.h"
#include "sdk/transfer/upload/xpToolKit.h"
#include "sdk/transfer/upload/xpUploadTask.h"

namespace {

constexpr int32_t kWholeFileThere = 2;
constexpr int32_t kOthersStillSend = 3;

/// A channel id counts from 1, and a block begins inside the file.
bool isUsable(int64_t channelID, int64_t offset, int64_t fileSize) {
  return channelID > 0 && offset >= 0 && offset < fileSize;
}

/// The code that an answer fails with before its contents matter; 0 when there is none.
int32_t failureOf(int32_t code, const upload::JsonReader& reply, const std::string& line) {
  if (code != 0) {
    uploadError(base::format("retCode != 0 :%d", code));
    uploadError(line);
    return code;
  }
  const int32_t retcode = reply["retcode"].number32();
  if (retcode != 0) uploadError("retmsg=" + reply["retmsg"].text());
  return retcode;
}

}  // namespace

void ControlReply::read(int32_t code, const std::string& trace, const std::string& response) const {
  const std::string line =
      base::format("result: uin=%lld, checkkey=*** serverIP=%s reqID=%u rsp=%s",
                   static_cast<long long>(info.uin), info.serverIP.c_str(), reqID,
                   xpToolKit::maskKeys(response).c_str());
  uploadInfo(line);
  const auto finish = [&](int32_t why, const std::string& how) {
    xpUploadTask::notifyTaskFinish(task, xpUploadSliceBase::kControlKey, {why, how, url});
  };
  const upload::JsonReader reply(response);
  if (const int32_t failure = failureOf(code, reply, line)) return finish(failure, trace);
  if (reply["uploadstate"].number32() == kWholeFileThere) return finish(0, {});

  UploadChannels granted{reply["uploadeddatalen"].number(),
                         reply["ukeyid"].text(),
                         {},
                         reply["speedlimit"].number32()};
  for (const auto& channel : reply["channels"].elements()) {
    const int64_t id = channel["id"].number();
    const int64_t offset = channel["offset"].number();
    if (!isUsable(id, offset, info.fileSize)) return finish(kUploadBadChannel, trace);
    granted.channels.emplace(offset, id);
  }
  if (granted.channels.empty()) {
    uploadError("Channel info is empty," + line);
    return finish(kUploadNoChannel, trace);
  }
  xpUploadTask::notifyTaskSliceEnqueue(task, std::move(granted));
}

void DataReply::read(int32_t code, const std::string& trace, const std::string& response) const {
  const std::string line =
      base::format("data pack result: uin=%lld, ukeyid=*** serverIP=%s reqid=%u, rsp=%s",
                   static_cast<long long>(info.uin), info.serverIP.c_str(), reqID,
                   xpToolKit::maskKeys(response).c_str());
  uploadInfo(line);
  const auto finish = [&](int32_t why) {
    xpUploadTask::notifyTaskFinish(task, info.offset, {why, trace, url});
  };
  const upload::JsonReader reply(response);
  if (const int32_t failure = failureOf(code, reply, line)) return finish(failure);
  const int32_t state = reply["uploadstate"].number32();
  if (state == kWholeFileThere) return finish(0);
  if (state == kOthersStillSend) return xpUploadTask::notifyChannelDone(task, info.offset);

  const int64_t id = reply["channel"]["id"].number();
  const int64_t offset = reply["channel"]["offset"].number();
  if (!isUsable(id, offset, info.fileSize)) return finish(kUploadBadChannel);
  xpUploadTask::notifyTaskProgress(task, info.offset);
  xpUploadTask::notifyTaskSliceEnqueue(task, id, offset, reply["ex"].text());
}
