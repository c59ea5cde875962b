#include "sdk/transfer/upload/xpUploadTask.h"

#include <algorithm>

#include "base/Format.h"
#include "sdk/transfer/upload/BlockDigests.h"
#include "sdk/transfer/upload/JsonText.h"
#include "sdk/transfer/upload/UploadLog.h"
#include "sdk/transfer/upload/UploadTransport.h"
#include "sdk/transfer/upload/xpAsyncTaskPool.h"
#include "sdk/transfer/upload/xpRESTfulSDKPrv.h"
#include "sdk/transfer/upload/xpToolKit.h"
#include "sdk/transfer/upload/xpUploadThreadPool.h"

namespace {

constexpr int kMostRetries = 2;
/// More than there are connections.
constexpr size_t kMostOpenChannels = 8;
constexpr int64_t kControlKey = xpUploadSliceBase::kControlKey;
/// "Try again later": also the answer to blocks of an upload that the server has forgotten.
constexpr int32_t kServerBusy = 1013;

std::unique_ptr<xpRESTfulFile> openFile(const std::string& descriptor) {
  const auto delegate = xpRESTfulSDKPrv::shared()->delegate();
  return delegate ? delegate->createFile(descriptor) : nullptr;
}

std::string blockList(const std::vector<std::string>& sha, int64_t fileSize) {
  std::vector<std::string> blocks;
  for (size_t i = 0; i < sha.size(); ++i) {
    const int64_t offset = static_cast<int64_t>(i) * kUploadBlockSize;
    const int64_t size = i + 1 < sha.size() ? kUploadBlockSize : fileSize - offset;
    blocks.push_back(
        upload::JsonObject().set("offset", offset).set("sha", sha[i]).set("size", size).text());
  }
  return upload::jsonArray(blocks);
}

}  // namespace

xpUploadTask::xpUploadTask(const xpUploadOrder& order, std::string taskID, uint32_t sequence)
    : order_(order),
      taskID_(std::move(taskID)),
      sequence_(sequence),
      file_(openFile(order.descriptor)),
      fileSize_(file_.getFileLength()),
      blocks_(std::make_shared<std::string>(blockList(order.sha, fileSize_))),
      progress_(fileSize_),
      report_({order.uin, order.descriptor, fileSize_, order.sha.empty() ? "" : order.sha.back(),
               order.newVlt}) {
  uploadInfo(base::format("sequence=%u lastSHA=%s", sequence_,
                          order.sha.empty() ? "" : order.sha.back().c_str()));
}

/// Runs the work on the task's lane, unless the task has gone or ended by then: late answers start
/// nothing and end nothing twice.
template <class Work>
void xpUploadTask::post(const Weak& task, Work work) {
  xpAsyncTaskPool::getInstance()->tasks->post([task, work = std::move(work)] {
    const auto self = task.lock();
    if (!self) return uploadError("weak_this.expired()");
    if (self->status_ == Status::ended) return uploadInfo("this->status = stop_status");
    work(*self);
  });
  UploadTransport::shared()->interrupt();
}

void xpUploadTask::startUpload() {
  uploadInfo("upload file " + order_.descriptor + " enqueue");
  post(weak_from_this(), [](xpUploadTask& self) {
    if (self.status_ != Status::created) return uploadError("error status=1");
    self.status_ = Status::started;
    // The file has grown or shrunk since it was hashed.
    const int64_t blockCount = (self.fileSize_ + kUploadBlockSize - 1) / kUploadBlockSize;
    if (blockCount != std::ssize(self.order_.sha)) return self.uploadFinish({kUploadReadFailed});
    // Right here: waking the worker takes longer than reading the small file that goes along.
    self.createControlSlice(0)->postPacket(*UploadTransport::shared());
  });
}

void xpUploadTask::cancelUpload() {
  uploadInfo("cancelUpload file=" + order_.descriptor);
  post(weak_from_this(), [](xpUploadTask& self) { self.cancel(); });
}

void xpUploadTask::notifyTaskSliceEnqueue(const Weak& task, UploadChannels granted) {
  post(task, [granted = std::move(granted)](xpUploadTask& self) {
    self.slices_.erase(kControlKey);
    self.progress_.setUploadedSize(granted.uploadedDataLen);
    self.progress_.setSpeedLimit(granted.speedLimit);
    self.report_.setChannels(granted.uploadedDataLen, granted.channels.size());
    self.ukeyid_ = granted.ukeyid;
    self.channels_ = std::move(granted.channels);
    self.openChannels();
  });
}

/// The worker reads the block of each open channel at once, however long it waits for a connection.
void xpUploadTask::openChannels() {
  std::vector<Slice> slices;
  while (!channels_.empty() && slices_.size() < kMostOpenChannels) {
    const auto next = channels_.extract(channels_.begin());
    slices.push_back(createDataSlice(next.mapped(), next.key(), {}, 0));
  }
  xpUploadThreadPool::shared()->enqueue(slices);
}

void xpUploadTask::notifyTaskSliceEnqueue(const Weak& task, int64_t channelID, int64_t offset,
                                          std::string ex) {
  post(task, [=, ex = std::move(ex)](xpUploadTask& self) {
    // Only one request for each block is counted, so there could be any number of them.
    if (self.slices_.contains(offset)) return self.uploadFinish({kUploadBadChannel});
    xpUploadThreadPool::shared()->enqueue({self.createDataSlice(channelID, offset, ex, 0)});
  });
}

void xpUploadTask::notifyTaskProgress(const Weak& task, int64_t offset) {
  post(task, [offset](xpUploadTask& self) {
    self.slices_.erase(offset);
    self.hasAdvanced_ = true;
    self.progress_.updateProgress(offset);
  });
}

void xpUploadTask::notifyTaskProgress(const Weak& task, int64_t offset, int64_t sliceProgress,
                                      int64_t sliceSize) {
  post(task, [=](xpUploadTask& self) {
    const auto figures = self.progress_.updateProgress(offset, sliceProgress, sliceSize);
    const auto delegate = xpRESTfulSDKPrv::shared()->delegate();
    if (!figures || !delegate) return;
    delegate->uploadProgress(self.taskID_, self.fileSize_, figures->uploaded, figures->speed,
                             figures->exSpeed);
  });
}

void xpUploadTask::notifyChannelDone(const Weak& task, int64_t offset) {
  post(task, [offset](xpUploadTask& self) {
    self.progress_.updateProgress(offset);
    self.channelDone(offset, {kUploadNoChannel});
  });
}

void xpUploadTask::notifyTaskFinish(const Weak& task, int64_t sliceKey, RequestEnd end) {
  post(task, [=, end = std::move(end)](xpUploadTask& self) { self.requestEnded(sliceKey, end); });
}

xpUploadTask::Slice xpUploadTask::createControlSlice(int retryCount) {
  const std::string fileSha = order_.sha.empty() ? "" : order_.sha.back();
  const xpControlPackInfo info{order_.uin, fileSha, order_.checkKey, order_.serverIP,
                               fileSize_,  blocks_, order_.newVlt};
  return slices_[kControlKey] = std::make_shared<xpUploadSliceControl>(weak_from_this(), taskID_,
                                                                       isOver_, retryCount, info);
}

xpUploadTask::Slice xpUploadTask::createDataSlice(int64_t channelID, int64_t offset, std::string ex,
                                                  int retryCount) {
  const xpDataPackInfo info{.uin = order_.uin,
                            .fileSize = fileSize_,
                            .offset = offset,
                            .length = std::min(fileSize_ - offset, kUploadBlockSize),
                            .channelID = channelID,
                            .sequence = sequence_,
                            .ukeyid = ukeyid_,
                            .serverIP = order_.serverIP,
                            .ex = std::move(ex),
                            .newVlt = order_.newVlt};
  return slices_[offset] = std::make_shared<xpUploadSliceData>(weak_from_this(), taskID_, isOver_,
                                                               retryCount, info);
}

void xpUploadTask::requestEnded(int64_t sliceKey, const RequestEnd& end) {
  const auto found = slices_.find(sliceKey);
  if (end.code == 0 || found == slices_.end() || found->second->retryCount() >= kMostRetries) {
    const bool isForgotten = end.code == kServerBusy && sliceKey != kControlKey;
    if (!isForgotten) return uploadFinish(end);
    if (std::exchange(hasAdvanced_, false)) announcements_ = 0;
    channels_.clear();
    return channelDone(sliceKey, end);
  }
  const Slice failed = found->second;
  const int retryCount = failed->retryCount() + 1;
  // The same channel and the same block again.
  xpUploadThreadPool::shared()->enqueue(
      {sliceKey == kControlKey
           ? createControlSlice(retryCount)
           : createDataSlice(failed->getChannelID(), sliceKey, {}, retryCount)});
}

/// The answer that completes the file normally ends the task. If the last channel ends without it,
/// nobody would: the file is announced anew, which shows what is still missing.
void xpUploadTask::channelDone(int64_t offset, const RequestEnd& end) {
  slices_.erase(offset);
  openChannels();
  if (!slices_.empty()) return;
  if (++announcements_ > kMostRetries) return uploadFinish(end);
  xpUploadThreadPool::shared()->enqueue({createControlSlice(0)});
}

void xpUploadTask::uploadFinish(const RequestEnd& end) {
  status_ = Status::ended;
  *isOver_ = true;
  // Before the connections: the next file waits for this.
  if (const auto delegate = xpRESTfulSDKPrv::shared()->delegate()) {
    delegate->uploadFinish(taskID_, end.code, xpToolKit::getErrInfo(end.code));
  }
  closeConnections();
  report_.reportData(end.code, end.trace, end.url);
  xpRESTfulSDKPrv::shared()->deleteXpUploadTask(taskID_);
}

void xpUploadTask::cancel() {
  status_ = Status::ended;
  *isOver_ = true;
  closeConnections();
  if (const auto delegate = xpRESTfulSDKPrv::shared()->delegate()) {
    delegate->uploadCancelled(taskID_);
  }
  xpRESTfulSDKPrv::shared()->deleteXpUploadTask(taskID_);
}

void xpUploadTask::closeConnections() {
  if (!slices_.empty()) xpUploadThreadPool::shared()->closeConn(taskID_);
  slices_.clear();
}
