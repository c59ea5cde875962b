#include "sdk/transfer/upload/xpMultiCurlWrapper.h"

#include <signal.h>

#include <algorithm>

#include "base/Format.h"
#include "base/Process.h"
#include "base/net/CurlSocket.h"
#include "sdk/transfer/upload/UploadLog.h"
#include "sdk/transfer/upload/xpAsyncTaskPool.h"
#include "sdk/transfer/upload/xpHandleInfo.h"
#include "sdk/transfer/upload/xpToolKit.h"

namespace {

constexpr long kReportTimeoutMs = 6000;

CURLM* makeMulti() {
  static const CURLcode prepared = curl_global_init(CURL_GLOBAL_ALL);
  return prepared == CURLE_OK ? curl_multi_init() : nullptr;
}

struct SharedUploadTransport {
  std::mutex mutex;
  std::shared_ptr<UploadTransport> transport;
};

}  // namespace

std::shared_ptr<UploadTransport> UploadTransport::shared() {
  const auto& place = base::shared<SharedUploadTransport>();
  std::lock_guard lock(place->mutex);
  if (!place->transport) place->transport = std::make_shared<xpMultiCurlWrapper>();
  return place->transport;
}

void UploadTransport::setShared(std::shared_ptr<UploadTransport> transport) {
  const auto& place = base::shared<SharedUploadTransport>();
  std::lock_guard lock(place->mutex);
  place->transport.swap(transport);
}

/// Others put requests and stops into its inbox and wake it. Each round is a block of its own, so
/// that what the tasks post meanwhile runs in between.
class xpMultiCurlWrapper::Loop : public std::enable_shared_from_this<Loop> {
 public:
  Loop() : multi_(makeMulti()) { uploadInfo(std::string("version=") + curl_version()); }
  ~Loop() {
    running_.clear();
    ended_.clear();
    curl_multi_cleanup(multi_);
  }

  void tell(base::Block block) {
    {
      std::lock_guard lock(mutex_);
      inbox_.push_back(std::move(block));
      if (!std::exchange(awake_, true)) return postRound();
    }
    interrupt();
  }

  void interrupt() {
    isInterrupted_ = true;
    if (isWaiting_) curl_multi_wakeup(multi_);
  }

  void start(UploadRequest request) {
    if (*request.dropped) return;
    curl_multi_setopt(multi_, CURLMOPT_MAXCONNECTS, static_cast<long>(request.maxConnCount));
    curl_multi_setopt(multi_, CURLMOPT_MAX_TOTAL_CONNECTIONS,
                      static_cast<long>(request.maxConnCount));
    auto info = std::make_unique<xpHandleInfo>(std::move(request));
    const CURLMcode refusal = curl_multi_add_handle(multi_, info->handle());
    if (refusal != CURLM_OK) {
      uploadError(base::format("add handle failed! ret=%d", refusal));
      return info->complete(kUploadNotFinished);
    }
    running_.push_back(std::move(info));
  }

  void stop(const std::string& taskID) {
    std::vector<std::unique_ptr<xpHandleInfo>> stopped;
    for (auto& info : running_) {
      if (!taskID.empty() && info->taskID() != taskID) continue;
      curl_multi_remove_handle(multi_, info->handle());
      stopped.push_back(std::move(info));
    }
    std::erase(running_, nullptr);
    for (const auto& info : stopped) info->completeStopped();
  }

 private:
  void postRound() {
    lane_->post([self = shared_from_this()] { self->round(); });
  }

  void round() {
    ended_.clear();
    if (!takeInbox()) return;
    // TLS may write to a connection that has gone; on this thread that is an error and no signal.
    sigset_t pipe;
    sigemptyset(&pipe);
    sigaddset(&pipe, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &pipe, nullptr);

    int count = 0;
    const CURLMcode failure = curl_multi_perform(multi_, &count);
    if (failure != CURLM_OK) {
      uploadError(base::format("_curl_multi_perform failed! cr=%d", failure));
    }
    takeFinished();
    if (!running_.empty()) waitForNetwork();
    postRound();
  }

  void waitForNetwork() {
    isWaiting_ = true;
    if (!isInterrupted_.exchange(false)) curl_multi_poll(multi_, nullptr, 0, 1000, nullptr);
    isWaiting_ = false;
  }

  /// False when there is nothing left to do; the next tell() starts the loop again.
  bool takeInbox() {
    std::vector<base::Block> blocks;
    {
      std::lock_guard lock(mutex_);
      blocks.swap(inbox_);
      if (blocks.empty() && running_.empty()) return awake_ = false;
    }
    for (const base::Block& block : blocks) block();
    return true;
  }

  void takeFinished() {
    int left = 0;
    while (const CURLMsg* const message = curl_multi_info_read(multi_, &left)) {
      int32_t code = kUploadNotFinished;
      if (message->msg == CURLMSG_DONE) {
        const int32_t result = message->data.result;
        code = result == CURLE_OK ? 0 : kTransferError + result;
        uploadInfo("msg->data.result=" + std::to_string(result));
      } else {
        uploadError("exception!!! UPLOADERR_SEND_NO_FINISH");
      }
      const auto found = std::find_if(running_.begin(), running_.end(), [&](const auto& each) {
        return each->handle() == message->easy_handle;
      });
      // Taken apart in the next round: the next file waits for the end of this one.
      const auto& info = ended_.emplace_back(std::move(*found));
      running_.erase(found);
      curl_multi_remove_handle(multi_, info->handle());
      info->complete(code);
    }
  }

  CURLM* const multi_;
  const base::ExecutorPtr lane_ = xpAsyncTaskPool::getInstance()->tasks;
  std::vector<std::unique_ptr<xpHandleInfo>> running_;
  std::vector<std::unique_ptr<xpHandleInfo>> ended_;
  std::atomic<bool> isWaiting_ = false;
  std::atomic<bool> isInterrupted_ = false;
  std::mutex mutex_;
  std::vector<base::Block> inbox_;
  bool awake_ = false;
};

xpMultiCurlWrapper::xpMultiCurlWrapper()
    : loop_(std::make_shared<Loop>()), reportClient_(base::newCurl(), curl_easy_cleanup) {}

xpMultiCurlWrapper::~xpMultiCurlWrapper() {
  Stop({});
}

void xpMultiCurlWrapper::MultiFormPostEx(UploadRequest request) {
  uploadInfo("maxConnCount:" + std::to_string(request.maxConnCount));
  loop_->tell([loop = loop_.get(), request = std::move(request)] { loop->start(request); });
}

void xpMultiCurlWrapper::interrupt() {
  loop_->interrupt();
}

void xpMultiCurlWrapper::Stop(const std::string& taskID) {
  uploadInfo("xpMultiCurlWrapper::Stop");
  loop_->tell([loop = loop_.get(), taskID] { loop->stop(taskID); });
}

int xpMultiCurlWrapper::postReport(const std::string& url, const std::string& json) {
  std::lock_guard lock(reportMutex_);
  CURL* const client = reportClient_.get();
  const std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> headers(
      curl_slist_append(curl_slist_append(nullptr, "Content-Type: text/plain"), "Expect;"),
      curl_slist_free_all);
  const auto ignore = +[](char*, size_t one, size_t count, void*) { return one * count; };
  curl_easy_setopt(client, CURLOPT_URL, url.c_str());
  curl_easy_setopt(client, CURLOPT_HTTPHEADER, headers.get());
  curl_easy_setopt(client, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(json.size()));
  curl_easy_setopt(client, CURLOPT_POSTFIELDS, json.c_str());
  curl_easy_setopt(client, CURLOPT_TIMEOUT_MS, kReportTimeoutMs);
  curl_easy_setopt(client, CURLOPT_WRITEFUNCTION, ignore);
  long status = 0;
  if (curl_easy_perform(client) == CURLE_OK) {
    curl_easy_getinfo(client, CURLINFO_RESPONSE_CODE, &status);
  }
  return static_cast<int>(status);
}
