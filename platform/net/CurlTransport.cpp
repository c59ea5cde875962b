#include "platform/net/CurlTransport.h"

#include <curl/curl.h>
#include <signal.h>

#include <algorithm>
#include <vector>

#include "platform/net/CurlTransfer.h"
#include "platform/net/NetworkFacts.h"

namespace platform {
namespace {

const Error kCancelled{kHttpErrorDomain, httpCancelled, {}, {}};

CURLM* makeMulti() {
  static const CURLcode prepared = curl_global_init(CURL_GLOBAL_ALL);
  return prepared == CURLE_OK ? curl_multi_init() : nullptr;
}

/// TLS writes to sockets that may be gone; on this thread that is an error and no signal.
void blockBrokenPipes() {
  sigset_t mask;
  sigemptyset(&mask);
  sigaddset(&mask, SIGPIPE);
  pthread_sigmask(SIG_BLOCK, &mask, nullptr);
}

}  // namespace

/// The loop. Others put blocks into its inbox; everything else happens on its own thread.
class CurlTransport::Engine : public std::enable_shared_from_this<Engine> {
 public:
  explicit Engine(const Options& options)
      : options_(options), multi_(makeMulti()), executor_(base::makeExecutor("http")) {}
  ~Engine() {
    transfers_.clear();
    curl_multi_cleanup(multi_);
  }

  void tell(Block block) {
    std::unique_lock lock(mutex_);
    inbox_.push_back(std::move(block));
    const bool isRunning = std::exchange(running_, true);
    lock.unlock();
    isRunning ? void(curl_multi_wakeup(multi_))
              : executor_->post([self = shared_from_this()] { self->run(); });
  }

  void begin(const HttpRequest& request, const std::shared_ptr<HttpDelivery>& delivery) {
    if (delivery->hasEnded()) return;
    auto transfer = std::make_unique<CurlTransfer>(request, delivery, options_.authorities);
    if (transfer->refusal()) return delivery->end(transfer->refusal());
    transfer->whenPaused = [this, id = delivery.get()] { resumeLater(id); };
    curl_multi_add_handle(multi_, transfer->easy());
    transfers_.push_back(std::move(transfer));
  }

  void breakAll(const Error& error) {
    tell([this, error] { drop(nullptr, error); });
  }

  /// The one of this delivery, or all.
  void drop(const HttpDelivery* delivery, const Error& error) {
    std::vector<std::unique_ptr<CurlTransfer>> dropped;
    for (auto& transfer : transfers_) {
      if (delivery && transfer->delivery.get() != delivery) continue;
      curl_multi_remove_handle(multi_, transfer->easy());
      transfer->delivery->end(error);
      dropped.push_back(std::move(transfer));
    }
    std::erase(transfers_, nullptr);
  }

 private:
  void resumeLater(HttpDelivery* id) {
    // Never inline: the library is in the middle of the transfer.
    id->whenTaken([weak = weak_from_this(), id] {
      const auto engine = weak.lock();
      if (!engine) return;
      engine->tell([engine = engine.get(), id] {
        for (const auto& transfer : engine->transfers_) {
          if (transfer->delivery.get() == id) return transfer->resume();
        }
      });
    });
  }

  void run() {
    blockBrokenPipes();
    while (takeInbox()) {
      int running = 0;
      curl_multi_perform(multi_, &running);
      // First, so that a small answer reaches its receiver as a whole.
      takeFinished();
      for (const auto& transfer : transfers_) transfer->flush();
      const int64_t rest = endSilentOnes();
      if (!transfers_.empty()) curl_multi_poll(multi_, nullptr, 0, static_cast<int>(rest), nullptr);
    }
  }

  /// False when there is nothing left to do; then the next tell() starts the loop anew.
  bool takeInbox() {
    std::vector<Block> blocks;
    {
      std::lock_guard lock(mutex_);
      blocks.swap(inbox_);
      if (blocks.empty() && transfers_.empty()) return running_ = false;
    }
    for (const Block& block : blocks) block();
    return true;
  }

  void takeFinished() {
    int left = 0;
    while (const CURLMsg* const message = curl_multi_info_read(multi_, &left)) {
      if (message->msg != CURLMSG_DONE) continue;
      const CURLcode code = message->data.result;
      CURL* const easy = message->easy_handle;
      const auto found = std::find_if(transfers_.begin(), transfers_.end(),
                                      [&](const auto& each) { return each->easy() == easy; });
      const std::unique_ptr<CurlTransfer> transfer = std::move(*found);
      transfers_.erase(found);
      transfer->finish(code);
      curl_multi_remove_handle(multi_, easy);
    }
  }

  /// How long to sleep at most until the next one may be due.
  int64_t endSilentOnes() {
    const int64_t now = base::clock().monotonicMs();
    int64_t next = now + 1000;
    std::vector<const HttpDelivery*> silent;
    for (const auto& transfer : transfers_) {
      if (transfer->silentAtMs() <= now) silent.push_back(transfer->delivery.get());
      next = std::min(next, transfer->silentAtMs());
    }
    for (const HttpDelivery* each : silent) {
      drop(each, {kHttpErrorDomain, httpTimedOut, {}, {}});
    }
    return std::max<int64_t>(next - now, 0);
  }

  const Options options_;
  CURLM* const multi_;
  const base::ExecutorPtr executor_;
  std::vector<std::unique_ptr<CurlTransfer>> transfers_;
  std::mutex mutex_;
  std::vector<Block> inbox_;
  bool running_ = false;
};

class CurlTransport::Call final : public HttpCall {
 public:
  Call(std::weak_ptr<Engine> engine, std::shared_ptr<HttpDelivery> delivery, bool hasSink)
      : engine_(std::move(engine)), delivery_(std::move(delivery)), hasSink_(hasSink) {}

  void cancel() override {
    // A sink may be at work; the end waits for that.
    if (!hasSink_) delivery_->end(kCancelled);
    drop();
  }
  void abandon() override {
    delivery_->abandon();
    drop();
  }

 private:
  void drop() {
    const auto engine = engine_.lock();
    if (!engine) return;
    engine->tell([engine = engine.get(), delivery = delivery_] {
      delivery->end(kCancelled);
      engine->drop(delivery.get(), kCancelled);
    });
  }

  const std::weak_ptr<Engine> engine_;
  const std::shared_ptr<HttpDelivery> delivery_;
  const bool hasSink_;
};

CurlTransport::CurlTransport(const Options& options) : engine_(std::make_shared<Engine>(options)) {
  NetworkFacts::whenLost(engine_, [engine = engine_.get()] {
    engine->breakAll({kHttpErrorDomain, httpConnectionLost, {}, {}});
  });
}

CurlTransport::~CurlTransport() {
  engine_->breakAll(kCancelled);
}

std::shared_ptr<HttpCall> CurlTransport::start(const HttpRequest& request, HttpEvents events,
                                               const Queue& queue) {
  auto delivery = std::make_shared<HttpDelivery>(std::move(events), queue);
  engine_->tell([engine = engine_.get(), request, delivery] { engine->begin(request, delivery); });
  return std::make_shared<Call>(engine_, delivery, request.sink != nullptr);
}

}  // namespace platform
