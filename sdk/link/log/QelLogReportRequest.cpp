#include "sdk/link/log/QelLogReportRequest.h"

#include <algorithm>
#include <utility>

#include "base/Format.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/core/QelTaskManager.h"
#include "sdk/link/log/QelLogger.h"
#include "sdk/link/request/UnpackPacket.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/link/wire/ZmfCompress.h"
#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/runtime/XpSystem.h"

namespace {

constexpr int64_t kPieceSize = 3'145'728;
/// For what travels with a piece, besides the texts that have no limit.
constexpr size_t kRoomBesidePiece = 4096;
/// An upload may take so many times as long as an ordinary request.
constexpr int kPatience = 4;
const std::string kWorker = "report";

std::string timeText(int64_t seconds) {
  const std::tm local = xp_localtime(seconds);
  char text[32];
  std::strftime(text, sizeof text, "[%Y-%m-%d %H:%M:%S]", &local);
  return text;
}

std::string emptyLogText(const LogUploadInfo& job) {
  const double hours = (double{job.reportEndTime * 1.0} - job.reportBeginTime) / 3600.0;
  return base::format("日志为空，时间点A [%s] 时间点B [%s] 时间差[%0.1f小时]",
                      timeText(job.reportBeginTime).c_str(), timeText(job.reportEndTime).c_str(),
                      hours);
}

int pieces(int64_t size) {
  return static_cast<int>((size + kPieceSize - 1) / kPieceSize);
}

}  // namespace

QelLogReportRequest::QelLogReportRequest(int64_t seqNo, LogUploadInfo job, QelContext* context)
    : QelRequest(seqNo, context),
      job_(std::move(job)),
      batchId_(job_.batchId != 0 ? job_.batchId
                                 : static_cast<uint32_t>(base::clock().wallSeconds())),
      worker_(context->taskManager->alloc(kWorker)),
      client_(context->task) {
  command = login() ? login()->commandNames().reportlogCommand : "";
  encryptType = QelEncryptTypeFixedKey;
  packetFlags = QELXP::kMayCompress | QELXP::kMethodZlib;
  timeout = timeout * kPatience;
}

QelLogReportRequest::~QelLogReportRequest() {
  if (context()->taskManager) context()->taskManager->release(kWorker, worker_);
}

std::shared_ptr<QelLogReportRequest> QelLogReportRequest::self() {
  return std::static_pointer_cast<QelLogReportRequest>(shared_from_this());
}

template <class Work, class Then>
void QelLogReportRequest::onWorker(Work work, Then then) {
  CXPTaskBase::Run(worker_, weak_from_this(), [this, work, then] {
    CXPTaskBase::Run(context()->task, weak_from_this(), [this, then, result = work()]() mutable {
      if (!isFinished()) then(std::move(result));
    });
  });
}

void QelLogReportRequest::start() {
  startRequestTimer({[this] { onTimeout(); }});
  client_.SetSink(std::shared_ptr<IHttpClientSink>(self(), this));
  job_.filePath.empty() ? gatherLogs() : gatherPath();
}

void QelLogReportRequest::gatherLogs() {
  qelInfo()("Get log, level = %d, start time = %s, end time = %s", job_.reportLogLevel,
            timeText(job_.reportBeginTime).c_str(), timeText(job_.reportEndTime).c_str());
  QelLogger::getInstance()->logData(
      job_.reportBeginTime, job_.reportEndTime,
      // The log's task outlives the link.
      [this, alive = weak_from_this(), task = context()->task,
       ifEmpty = emptyLogText(job_)](std::optional<qel::LogFiles::Merged> merged) {
        auto source = std::make_shared<qel::UploadSource>(
            merged && merged->size > 0 ? qel::UploadSource::ofFile(merged->path, merged->size, true)
                                       : qel::UploadSource::ofText(ifEmpty));
        CXPTaskBase::Run(task, alive, [this, source = std::move(source)] { begin(source); });
      });
}

std::filesystem::path QelLogReportRequest::resolve(const std::string& path,
                                                   const QelContext& context) {
  if (!path.starts_with('.')) return path;
  return std::filesystem::path(context.dataSource->getHomePath()) / path;
}

void QelLogReportRequest::gatherPath() {
  onWorker(
      [path = resolve(job_.filePath, *context())]() -> std::shared_ptr<qel::UploadSource> {
        auto source = qel::UploadSource::ofPath(path);
        return source ? std::make_shared<qel::UploadSource>(std::move(*source)) : nullptr;
      },
      [this](std::shared_ptr<qel::UploadSource> source) { begin(std::move(source)); });
}

void QelLogReportRequest::begin(std::shared_ptr<qel::UploadSource> source) {
  if (isFinished()) return;
  if (!source) return fail(QelErrorCode::InvalidParameter);
  source_ = std::move(source);
  qelInfo()("log Length is %ld, will be send in %d parts", source_->size(),
            pieces(source_->size()));
  sendNext();
}

void QelLogReportRequest::sendNext() {
  if (sent_ == source_->size()) {
    qelInfo()("uploadData length is 0");
    return reportSuccess();
  }
  const auto size = static_cast<size_t>(std::min(kPieceSize, source_->size() - sent_));
  onWorker([source = source_, offset = sent_, size] { return source->read(offset, size); },
           [this](std::optional<std::string> piece) {
             // A file that has shrunk meanwhile is not "all sent".
             if (!piece) return fail(QelErrorCode::InvalidParameter);
             sendPiece(std::move(*piece));
           });
}

void QelLogReportRequest::buildBusiData() {
  NEWZMF_LOG::LogInfo info;
  info.data = std::exchange(piece_, {});
  info.offset = static_cast<int32_t>(sent_);
  const auto size = static_cast<int32_t>(info.data.size());

  NEWZMF_LOG::QelCmdReportLog log;
  log.puv = context()->configManager->appInfo.puv;
  log.platform = static_cast<int8_t>(context()->dataSource->getPlatform());
  log.dataLen = size;
  log.logInfos.push_back(std::move(info));
  log.suid = job_.suid;
  log.title = base::format("%d-%d %s", piecesSent_ + 1, pieces(source_->size()),
                           job_.feedbackTitle.c_str());
  log.feedbackContent = job_.feedbackContent;
  log.logCategory = job_.logCategory;
  log.attachInfo = job_.attachInfo;
  log.batchId = batchId_;
  log.totalSize = static_cast<int32_t>(source_->size());
  qelInfo()("log offset is %ld, totalSize is %ld, size is %d, batchId is %u", sent_,
            source_->size(), size, batchId_);
  busiData.clear();
  const size_t room = static_cast<size_t>(size) + log.title.size() + log.feedbackContent.size() +
                      log.attachInfo.size() + kRoomBesidePiece;
  if (const int error = PackGask(log, busiData, room); error != Gask::Ok) {
    qelError()("pack QelCmdReportLog error. gaskLen:%d", error);
    return;
  }
  ++piecesSent_;
  sent_ += size;
}

void QelLogReportRequest::sendPiece(std::string piece) {
  piece_ = std::move(piece);
  if (!preparePacker() || busiData.empty()) return fail(QelErrorCode::UnpackError);
  busiData.clear();
  // The packer is this request's alone until the packet is there.
  onWorker(
      [this] {
        uint32_t noSession = 0;
        return packer->generateRequestData(false, false, noSession);
      },
      [this](QelDataPtr packet) { post(packet); });
}

void QelLogReportRequest::post(const QelDataPtr& packet) {
  if (!packet) return fail(QelErrorCode::UnpackError);
  trace.reqSize = packet->dataLen;
  qelInfo()("upload log compressed size:%u, ip:%s, port:%u", packet->dataLen, job_.ip.c_str(),
            job_.port);
  client_.SetUseProxy(context()->useHttpProxy);
  const std::string url = "http://" + job_.ip + ":" + std::to_string(job_.port);
  if (!client_.Upload(url, std::move(packet->data))) fail(QelErrorCode::SendFail);
}

void QelLogReportRequest::OnDownloadComplete(IHttpClient& client, HttpResult result) {
  if (isFinished()) return;
  if (result != HttpResult::success) {
    qelError()("OnDownloadComplete error. errorCode:%u, statusCode:%u",
               static_cast<uint32_t>(result), client.GetStatusCode());
    return fail(QelErrorCode::SendFail);
  }
  QelData data;
  data.data = client.GetDownloadedBuffer();
  data.dataLen = static_cast<uint32_t>(data.data.size());
  data.seqNo = seqNo;
  qelDebug()("OnDownloadComplete succ. size:%u", data.dataLen);
  QelPacketWrapper wrapper;
  const auto response = data.data.empty() ? nullptr : unpackPacket(data, context(), wrapper);
  if (!response || !isAnsweredBy(*response, wrapper)) {
    qelError()(data.data.empty() ? "QEL_SDK_QEL_NO_BUSIDATA error."
                                 : "Invalid response data for log report request.");
    return fail(QelErrorCode::NoBusinessData);
  }
  qelDebug()("日志上报返回 : QelCode = %d", response->QelCode);
  if (response->QelCode != 0) {
    qelInfo()("downstream QelCode(%d) != 0", response->QelCode);
    errorInfo.qelCode = response->QelCode;
    return fail(0);
  }
  sendNext();
}

std::string QelLogReportRequest::reportName() const {
  return login() ? login()->commandNames().reportLogLogCmd : command;
}

void QelLogReportRequest::dispatchSuccess() {
  if (const auto receiver = takeCallbackAs<QelLogReportCallback>())
    receiver->didUploadSuccess(job_);
}

void QelLogReportRequest::dispatchError() {
  client_.CancelDownload();
  if (const auto receiver = takeCallbackAs<QelLogReportCallback>()) {
    receiver->didUploadFail(job_, errorInfo);
  }
}

void QelLogReportRequest::dispatchTimeout() {
  client_.CancelDownload();
  if (const auto receiver = takeCallbackAs<QelLogReportCallback>()) {
    receiver->didUploadTimeout(job_);
  }
}
