#include "sdk/transfer/upload/xpUploadThreadPool.h"

#include "base/Process.h"
#include "sdk/transfer/upload/UploadTransport.h"
#include "sdk/transfer/upload/xpUploadSlice.h"

const std::shared_ptr<xpUploadThreadPool>& xpUploadThreadPool::shared() {
  return base::shared<xpUploadThreadPool>();
}

void xpUploadThreadPool::enqueue(const std::vector<std::shared_ptr<xpUploadSliceBase>>& slices) {
  for (const auto& slice : slices) {
    worker_->post([slice] { slice->postPacket(*UploadTransport::shared()); });
  }
}

void xpUploadThreadPool::closeConn(const std::string& taskID) {
  UploadTransport::shared()->Stop(taskID);
}
