#include "sdk/openplatform/api/StorageRequests.h"

#include "base/Bytes.h"
#include "platform/foundation/text/Convert.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/common/MwApiTool.h"
#include "sdk/openplatform/http/MWOpenSDKErrorUtil.h"

using namespace openplatform;
using platform::viewOf;

namespace {

constexpr uint32_t kMagic = 0xABCD9876;
constexpr uint32_t kUploadCommand = 1000;
constexpr qsizetype kHeaderBytes = 16;
constexpr qsizetype kCheckKeyBytes = 304;
constexpr qsizetype kShaBytes = 20;
constexpr qsizetype kBlockBytes = 524'288;
constexpr int kMostRepeats = 10;

enum class UploadStatus : uint8_t { next, complete, again };

bool isSuccess(const APIResponse& response) {
  return response.retCode == 0 && response.serverCode() == 0;
}

APIResponse outcome(MWOpenSDKError code, const QVariantMap& json = {}) {
  APIResponse response = MWOpenSDKErrorUtil::apiResponseFromErrorCode(code);
  response.jsonResponse = json;
  return response;
}

}  // namespace

void StorageUploadRequest::takeGraphAnswer(const APIResponse& response) {
  if (isSuccess(response)) {
    responseProcess(response);
    uploadInfo_ = response.jsonResponse["data"].toMap();
    if (uploadData()) return;
  }
  complete(response);
}

bool StorageUploadRequest::uploadData() {
  const auto isGiven = [this](const char* key) { return uploadInfo_.contains(key); };
  if (!std::ranges::all_of(std::array{"csum", "file_id", "host", "port"}, isGiven)) return false;
  const QByteArray checkKey = MwApiTool::dataFromHex16String(uploadInfo_["csum"].toString());
  const QByteArray sha = MwApiTool::dataFromHex16String(params.value("sha").toString());
  if (paramUploadData.isEmpty() || checkKey.isNull() || sha.size() != kShaBytes) return false;
  return transfer({.url = secureAddress(uploadInfo_["host"].toString() + "/vlt_handler"),
                   .body = packet(checkKey, sha)},
                  [this](const QByteArray& reply) { takeReply(reply); });
}

QByteArray StorageUploadRequest::packet(const QByteArray& checkKey, const QByteArray& sha) const {
  base::ByteWriter body;
  body.writeCounted<uint16_t>(viewOf(checkKey.leftJustified(kCheckKeyBytes, '\0', true)))
      .writeCounted<uint16_t>(viewOf(sha))
      .write<uint32_t>(static_cast<uint32_t>(paramUploadData.size()))
      .write<uint32_t>(static_cast<uint32_t>(offset_))
      .writeCounted<uint32_t>(viewOf(paramUploadData).substr(offset_, kBlockBytes));
  base::ByteWriter packet;
  packet.write<uint32_t>(kMagic).write<uint32_t>(kUploadCommand).write<uint32_t>(0);
  return QByteArray::fromStdString(packet.writeCounted<uint32_t>(body.bytes()).bytes());
}

void StorageUploadRequest::takeReply(const QByteArray& reply) {
  base::ByteReader header(viewOf(reply));
  if (header.read<uint32_t>() != kMagic) header.fail();
  const auto code = header.read<int32_t>();
  header.skip(8);
  if (header.ok() && code != 0) return complete(outcome(MWOpenSDKError::unknown, {{"ret", code}}));

  base::ByteReader body(header.rest());
  const auto status = static_cast<UploadStatus>(body.read<uint8_t>());
  if (status == UploadStatus::next) offset_ = body.read<uint32_t>();
  if (!body.ok() || status > UploadStatus::again || offset_ >= paramUploadData.size()) {
    return complete(outcome(MWOpenSDKError::dataParse));
  }
  if (status == UploadStatus::complete) return complete(outcome(MWOpenSDKError::success));

  repeats_ = offset_ > furthest_ ? 0 : repeats_ + 1;
  furthest_ = std::max(furthest_, offset_);
  if (repeats_ > kMostRepeats) return complete(outcome(MWOpenSDKError::server));
  if (!uploadData()) complete(outcome(MWOpenSDKError::userCancel));
}

void StorageDownloadRequest::takeGraphAnswer(const APIResponse& response) {
  if (!isSuccess(response)) return complete(response);
  responseProcess(response);
  const Fields place = fieldsOf(response.jsonResponse["data"].toMap());
  const QStringList parts{place["dl_svr_host"], place["dl_svr_port"], place["dl_encrypt_url"],
                          place["dl_cookie_name"], place["dl_cookie_value"]};
  // A line end in the cookie would begin another header.
  const auto isUsable = [](const QString& part) { return platform::Url(part).isValid(); };
  const platform::HttpRequest request{
      .url = secureAddress(QString("%1:%2/vlt_handler/%3/").arg(parts[0], parts[1], parts[2])),
      .headers = {{"Cookie", (parts[3] + '=' + parts[4]).toUtf8()}},
      .inflate = true};
  if (!std::ranges::all_of(parts, isUsable) ||
      !transfer(request, [this](const QByteArray& reply) { takeReply(reply); })) {
    complete(response);
  }
}

void StorageDownloadRequest::takeReply(const QByteArray& reply) {
  if (reply.size() != kHeaderBytes) {
    return complete(outcome(MWOpenSDKError::success, {{"ret", "0"}, {"data", reply}}));
  }
  const auto code = base::ByteReader(viewOf(reply).substr(4)).read<int32_t>();
  complete(outcome(MWOpenSDKError::unknown, {{"ret", code}}));
}
