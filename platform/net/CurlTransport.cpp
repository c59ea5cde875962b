#include "platform/net/CurlTransport.h"

#include <curl/curl.h>
#include <signal.h>

#include <algorithm>
#include <vector>

#include "base/Files.h"
#include "platform/net/HttpDelivery.h"
#include "platform/net/NetworkFacts.h"

namespace platform {
namespace {

/// A receiver that has so much waiting makes the transfer pause.
constexpr int64_t kMostWaiting = 4 << 20;
/// Pieces are collected up to this size; the library itself hands out 16 KB at a time.
constexpr qsizetype kPiece = 256 << 10;

const Error kCancelled{kHttpErrorDomain, httpCancelled, {}, {}};

HttpError errorOf(CURLcode code) {
  switch (code) {
    case CURLE_UNSUPPORTED_PROTOCOL:
      return httpBadScheme;
    case CURLE_URL_MALFORMAT:
      return httpBadUrl;
    case CURLE_COULDNT_RESOLVE_HOST:
    case CURLE_COULDNT_RESOLVE_PROXY:
      return httpHostNotFound;
    case CURLE_COULDNT_CONNECT:
      return httpRefused;
    case CURLE_OPERATION_TIMEDOUT:
      return httpTimedOut;
    case CURLE_TOO_MANY_REDIRECTS:
      return httpTooManyRedirects;
    case CURLE_PEER_FAILED_VERIFICATION:
    case CURLE_SSL_ISSUER_ERROR:
    case CURLE_SSL_INVALIDCERTSTATUS:
      return httpBadCertificate;
    case CURLE_SSL_CONNECT_ERROR:
    case CURLE_SSL_CIPHER:
    case CURLE_SSL_CACERT_BADFILE:
    case CURLE_USE_SSL_FAILED:
      return httpTlsFailed;
    case CURLE_GOT_NOTHING:
    case CURLE_RECV_ERROR:
    case CURLE_SEND_ERROR:
    case CURLE_PARTIAL_FILE:
    case CURLE_HTTP2:
    case CURLE_HTTP2_STREAM:
      return httpConnectionLost;
    default:
      return httpUnknown;
  }
}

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

/// One running request, on the engine's thread.
class CurlTransport::Transfer {
 public:
  Transfer(const HttpRequest& request, std::shared_ptr<HttpDelivery> delivery, const Options& trust)
      : delivery(std::move(delivery)), request_(request), easy_(curl_easy_init()) {
    setBasics(trust);
    setHeaders();
    setAddress();
    lastMoveMs_ = base::clock().monotonicMs();
  }
  ~Transfer() {
    curl_easy_cleanup(easy_);
    curl_slist_free_all(headers_);
    curl_slist_free_all(connectTo_);
  }
  Transfer(const Transfer&) = delete;
  Transfer& operator=(const Transfer&) = delete;

  CURL* easy() const { return easy_; }
  /// Why it cannot even start.
  const Error& refusal() const { return refusal_; }

  /// Hands out what this turn of the loop has brought.
  void flush() {
    if (!piece_.isEmpty()) delivery->data(std::exchange(piece_, {}));
    if (sentTold_ != sent_) delivery->sent(sentTold_ = sent_, sentTotal_);
  }

  void finish(CURLcode code) {
    if (!answered_) tellResponse();
    flush();
    if (code == CURLE_OK) return delivery->end({});
    const QString text = errorText_[0] ? QString::fromUtf8(errorText_) : QString();
    delivery->end(
        {kHttpErrorDomain, errorOf(code), text.isEmpty() ? curl_easy_strerror(code) : text, {}});
  }

  bool isSilent(int64_t nowMs) {
    if (paused_) lastMoveMs_ = nowMs;
    return nowMs - lastMoveMs_ >= request_.silence.count();
  }
  int64_t silentAtMs() const { return lastMoveMs_ + request_.silence.count(); }

  void resume() {
    paused_ = false;
    curl_easy_pause(easy_, CURLPAUSE_CONT);
  }

  const std::shared_ptr<HttpDelivery> delivery;
  std::function<void()> whenPaused;

 private:
  template <class Value>
  void set(CURLoption option, Value value) {
    curl_easy_setopt(easy_, option, value);
  }
  void moved() { lastMoveMs_ = base::clock().monotonicMs(); }

  void setBasics(const Options& trust) {
    set(CURLOPT_ERRORBUFFER, errorText_);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_PROXY, "");  // the environment's is for other programs
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    set(CURLOPT_PATH_AS_IS, 1L);
    set(CURLOPT_BUFFERSIZE, static_cast<long>(kPiece));
    set(CURLOPT_FOLLOWLOCATION, request_.followRedirects ? 1L : 0L);
    set(CURLOPT_MAXREDIRS, 20L);
    if (request_.inflate) set(CURLOPT_ACCEPT_ENCODING, "gzip, deflate");
    if (!trust.authorities.isEmpty()) {
      set(CURLOPT_CAINFO, trust.authorities.toUtf8().constData());
      set(CURLOPT_CAPATH, nullptr);
    }
    set(CURLOPT_HEADERFUNCTION, &onHeader);
    set(CURLOPT_HEADERDATA, this);
    set(CURLOPT_WRITEFUNCTION, &onData);
    set(CURLOPT_WRITEDATA, this);
    set(CURLOPT_NOPROGRESS, 0L);
    set(CURLOPT_XFERINFOFUNCTION, &onProgress);
    set(CURLOPT_XFERINFODATA, this);
    setMethod();
  }

  void setMethod() {
    const bool fromFile = !request_.bodyFile.isEmpty();
    const bool withBody = fromFile || !request_.body.isEmpty() || request_.method == "POST";
    if (withBody) {
      set(CURLOPT_POST, 1L);
      if (fromFile) {
        openBody();
      } else {
        set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request_.body.size()));
        set(CURLOPT_POSTFIELDS, request_.body.constData());
      }
    }
    // Named methods stay through redirects, so the usual ones are left to the library.
    if (request_.method == "HEAD") set(CURLOPT_NOBODY, 1L);
    const bool usual = request_.method == (withBody ? "POST" : "GET") || request_.method == "HEAD";
    if (!usual) set(CURLOPT_CUSTOMREQUEST, request_.method.constData());
  }

  void openBody() {
    body_ = base::File::open(request_.bodyFile.toStdString(), base::FileMode::read);
    if (!body_) return refuse(httpUnknown, QStringLiteral("the body's file cannot be read"));
    set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body_->size()));
    set(CURLOPT_READFUNCTION, &onRead);
    set(CURLOPT_READDATA, this);
    set(CURLOPT_SEEKFUNCTION, &onSeek);
    set(CURLOPT_SEEKDATA, this);
  }

  void setHeaders() {
    const auto add = [&](const QByteArray& line) {
      headers_ = curl_slist_append(headers_, line.constData());
    };
    add("Expect:");
    for (const auto& [name, value] : request_.headers) {
      if ((name + value).contains('\r') || (name + value).contains('\n') ||
          (name + value).contains('\0') || name.isEmpty()) {
        return refuse(httpUnknown, QStringLiteral("a header holds a line end"));
      }
      add(value.isEmpty() ? name + ";" : name + ": " + value);
    }
    set(CURLOPT_HTTPHEADER, headers_);
  }

  /// Name, Host and certificate check stay the URL's; only the connection goes elsewhere.
  void setAddress() {
    const QByteArray url = request_.url.toUtf8();
    set(CURLOPT_URL, url.constData());
    if (request_.connectTo.isEmpty()) return;
    const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> parts(curl_url(), curl_url_cleanup);
    char* host = nullptr;
    char* port = nullptr;
    if (curl_url_set(parts.get(), CURLUPART_URL, url.constData(), 0) == CURLUE_OK &&
        curl_url_get(parts.get(), CURLUPART_HOST, &host, 0) == CURLUE_OK &&
        curl_url_get(parts.get(), CURLUPART_PORT, &port, CURLU_DEFAULT_PORT) == CURLUE_OK) {
      const QByteArray to = request_.connectTo.toUtf8();
      const bool hasPort = to.contains(':') && !to.endsWith(']');
      const QByteArray rule =
          QByteArray(host) + ":" + port + ":" + to + (hasPort ? QByteArray() : QByteArray(":"));
      connectTo_ = curl_slist_append(nullptr, rule.constData());
      set(CURLOPT_CONNECT_TO, connectTo_);
    }
    curl_free(host);
    curl_free(port);
  }

  void refuse(HttpError code, const QString& text) {
    refusal_ = {kHttpErrorDomain, code, text, {}};
  }

  void takeHeader(QByteArray line) {
    if (line.startsWith("HTTP/")) {
      response_ = {};
      response_.status = line.mid(line.indexOf(' ') + 1, 3).toInt();
      return;
    }
    line = line.trimmed();
    const qsizetype colon = line.indexOf(':');
    if (colon > 0) {
      response_.headers.append({line.left(colon).trimmed(), line.mid(colon + 1).trimmed()});
      return;
    }
    if (!line.isEmpty()) return;
    const bool goesOn = request_.followRedirects && response_.status / 100 == 3 &&
                        !headerValue(response_.headers, "Location").isNull();
    if (response_.status >= 200 && !goesOn && !answered_) tellResponse();
  }

  void tellResponse() {
    if (response_.status == 0) return;  // no answer came
    answered_ = true;
    char* text = nullptr;
    if (curl_easy_getinfo(easy_, CURLINFO_EFFECTIVE_URL, &text) == CURLE_OK && text) {
      response_.url = QString::fromUtf8(text);
    }
    if (curl_easy_getinfo(easy_, CURLINFO_PRIMARY_IP, &text) == CURLE_OK && text) {
      response_.serverAddress = QString::fromUtf8(text);
    }
    delivery->response(response_);
    isRefused_ = request_.sink && !request_.sink->begin(response_);
  }

  static size_t onHeader(char* bytes, size_t one, size_t count, void* self) {
    auto& transfer = *static_cast<Transfer*>(self);
    transfer.moved();
    transfer.takeHeader(QByteArray(bytes, static_cast<qsizetype>(one * count)));
    return transfer.isRefused_ ? 0 : one * count;
  }

  static size_t onData(char* bytes, size_t one, size_t count, void* self) {
    auto& transfer = *static_cast<Transfer*>(self);
    transfer.moved();
    if (HttpSink* const sink = transfer.request_.sink.get()) {
      return sink->take(bytes, one * count) ? one * count : 0;
    }
    if (transfer.delivery->waitingBytes() >= kMostWaiting) {
      transfer.paused_ = true;
      transfer.whenPaused();
      return CURL_WRITEFUNC_PAUSE;
    }
    QByteArray& piece = transfer.piece_;
    if (piece.isEmpty()) piece.reserve(kPiece);
    piece.append(bytes, static_cast<qsizetype>(one * count));
    if (piece.size() > kPiece - CURL_MAX_WRITE_SIZE) transfer.flush();
    return one * count;
  }

  static int onProgress(void* self, curl_off_t, curl_off_t received, curl_off_t total,
                        curl_off_t sent) {
    auto& transfer = *static_cast<Transfer*>(self);
    if (sent != transfer.sent_ || received != transfer.received_) transfer.moved();
    transfer.received_ = received;
    transfer.sent_ = sent;
    transfer.sentTotal_ = total;
    return 0;
  }

  static size_t onRead(char* to, size_t one, size_t count, void* self) {
    const auto read = static_cast<Transfer*>(self)->body_->read(to, one * count);
    return read ? *read : static_cast<size_t>(CURL_READFUNC_ABORT);
  }

  static int onSeek(void* self, curl_off_t offset, int origin) {
    const bool done = origin == SEEK_SET && static_cast<Transfer*>(self)->body_->seek(offset);
    return done ? CURL_SEEKFUNC_OK : CURL_SEEKFUNC_FAIL;
  }

  const HttpRequest request_;
  CURL* const easy_;
  curl_slist* headers_ = nullptr;
  curl_slist* connectTo_ = nullptr;
  std::optional<base::File> body_;
  char errorText_[CURL_ERROR_SIZE] = {};
  Error refusal_;
  HttpResponse response_;
  bool answered_ = false;
  bool isRefused_ = false;  // by the sink
  bool paused_ = false;
  QByteArray piece_;
  int64_t received_ = 0;
  int64_t sent_ = 0;
  int64_t sentTotal_ = 0;
  int64_t sentTold_ = 0;
  int64_t lastMoveMs_ = 0;
};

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
    std::lock_guard lock(mutex_);
    inbox_.push_back(std::move(block));
    curl_multi_wakeup(multi_);
    if (std::exchange(running_, true)) return;
    executor_->post([self = shared_from_this()] { self->run(); });
  }

  void begin(const HttpRequest& request, const std::shared_ptr<HttpDelivery>& delivery) {
    if (delivery->hasEnded()) return;
    auto transfer = std::make_unique<Transfer>(request, delivery, options_);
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
    std::vector<std::unique_ptr<Transfer>> dropped;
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
      for (const auto& transfer : transfers_) transfer->flush();
      takeFinished();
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
      const std::unique_ptr<Transfer> transfer = std::move(*found);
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
      if (transfer->isSilent(now)) silent.push_back(transfer->delivery.get());
      next = std::min(next, transfer->silentAtMs());
    }
    for (const HttpDelivery* each : silent) {
      drop(each,
           {kHttpErrorDomain, httpTimedOut, QStringLiteral("nothing moved for too long"), {}});
    }
    return std::max<int64_t>(next - now, 0);
  }

  const Options options_;
  CURLM* const multi_;
  const base::ExecutorPtr executor_;
  std::vector<std::unique_ptr<Transfer>> transfers_;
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
