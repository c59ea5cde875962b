#include "sdk/runtime/http/HttpWorker.h"

#include <algorithm>

#include "base/Format.h"
#include "base/Wait.h"
#include "sdk/runtime/XpNetHelp.h"
#include "sdk/runtime/XpSystem.h"
#include "sdk/runtime/http/HttpLog.h"

namespace runtime {
namespace {

using namespace std::chrono_literals;

constexpr uint32_t kSilence = 100;
constexpr uint32_t kIdle = 200;
constexpr base::Millis kIdleAfterFailure = 2s;
constexpr base::Millis kIdleAfterSuccess = 120s;
constexpr uint32_t kMostRedirects = 5;
constexpr size_t kReadAtOnce = 262'144;
/// Reads or writes in one turn, before others on the task get theirs.
constexpr int kMostMoves = 16;

}  // namespace

void HttpWorker::log(XPLogLevel level, const std::string& text, std::source_location place) const {
  httpLog(request_.logId, level, text, place);
}

/// Under the lock: an idle task that is about to stop sees the waiting call, or the call its start.
void HttpWorker::post(std::function<void()> call) {
  ++waiting_;
  CXPTaskBase::PushTask(task_, CScopeCall(weak_from_this(), [this, call = std::move(call)] {
                          {
                            std::lock_guard lock(mutex_);
                            --waiting_;
                          }
                          call();
                        }));
  if (!task_->IsStarted()) task_->Start();
}

void HttpWorker::request(HttpRequest request, Events events) {
  std::lock_guard lock(mutex_);
  post([this, request = std::move(request), events = std::move(events)]() mutable {
    begin(std::move(request), std::move(events));
  });
}

void HttpWorker::refuse(Events events) {
  std::lock_guard lock(mutex_);
  post([this, events = std::move(events)]() mutable {
    events_ = std::move(events);
    complete(HttpResult::badRequest);
  });
}

void HttpWorker::followRedirect(std::string url) {
  std::lock_guard lock(mutex_);
  post([this, url = std::move(url)] {
    if (running_) redirect(url);
  });
}

void HttpWorker::cancel(bool andWait) {
  if (task_->IsCurrent()) return forget();
  const base::Signal over;
  {
    std::lock_guard lock(mutex_);
    if (!task_->IsStarted()) return;
    post([this, over] {
      forget();
      over.raise();
    });
  }
  if (andWait) over.wait();
}

void HttpWorker::end() {
  std::lock_guard lock(mutex_);
  if (!task_->IsStarted()) return;
  // The last reference goes on the task, where the sockets belong.
  post([self = shared_from_this()] {
    self->forget();
    self->task_->Stop();
  });
}

HttpWorker::Connection HttpWorker::connection() const {
  std::lock_guard lock(mutex_);
  return shown_;
}

/// Lets other threads see where the connection goes.
void HttpWorker::show() {
  const XPAddress peer = xpsocket_getpeername6(socket_ ? socket_->NativeSocket() : -1);
  std::lock_guard lock(mutex_);
  shown_.named = {request_.url.host, request_.url.port};
  shown_.descriptor = socket_ ? socket_->NativeSocket() : -1;
  const bool direct = socket_ && !throughProxy_ && !peer.empty();
  shown_.peer = direct ? CXPHttpClient::Server{xpnet_iptostr6(peer), peer.port()} : shown_.named;
}

void HttpWorker::begin(HttpRequest request, Events events) {
  KillTimer(kIdle);
  request_ = std::move(request);
  events_ = std::move(events);
  running_ = true;
  startedOver_ = false;
  failures_ = redirects_ = 0;
  nextReportMs_ = 0;
  log(XPLogLevel::debug, base::format("Request [%s]....", request_.url.text.c_str()));
  log(XPLogLevel::notice, "CrackUrl [" + request_.url.text + "]");
  if (std::ranges::any_of(request_.url.text, [](char c) { return (c & 0x80) != 0; })) {
    log(XPLogLevel::warning, "HttpDownload IsWithUnsafeChar URL[" + request_.url.text + "]");
  }
  if (!openBodies()) return;

  if (request_.events & CXPHttpClient::kConnecting) {
    log(XPLogLevel::notice, "notify OnConnecting");
    events_.tell([host = request_.url.host](IHttpClientSink& sink, IHttpClient& client) {
      sink.OnConnecting(client, host);
    });
  }
  reused_ = canReuseConnection();
  if (!reused_)
    log(XPLogLevel::debug,
        socket_ ? "m_strsockIP[" + shown_.named.ip + "] is not in request list, can NOT reuse tcp"
                : "m_pSocket is NUll, can NOT reuse tcp");
  reused_ ? exchange() : connect();
}

bool HttpWorker::openBodies() {
  body_.reset();
  writer_ = request_.download.empty() ? CDataWriter(request_.largestBuffer)
                                      : CDataWriter::OpenFile(request_.download);
  if (!writer_ || (!request_.resume && writer_->GetLength() > 0 && !writer_->SetLength0())) {
    log(XPLogLevel::error,
        writer_ ? "Error DataWriter SetLength0 fail" : "Error DataWriter open file fail");
    complete(HttpResult::storage);
    return false;
  }
  if (writer_->IsFile())
    log(XPLogLevel::debug, "HttpResponseDataWriter Open File [" + request_.download.string() + "]");
  if (!request_.upload.empty()) {
    body_ = CDataReader::OpenFile(request_.upload);
    if (!body_ || request_.uploadOffset >= body_->GetLength()) {
      log(XPLogLevel::error,
          body_ ? "Error DataReader Length = 0" : "Error DataReader File Open fail");
      complete(HttpResult::badRequest);
      return false;
    }
    body_->Reset(request_.uploadOffset);
  } else if (!request_.body.empty()) {
    body_.emplace(std::move(request_.body));
  }
  return true;
}

bool HttpWorker::canReuseConnection() const {
  if (!socket_ || !xpsocket_isvalid(socket_->NativeSocket())) return false;
  const auto& hosts = request_.url.hosts;
  return shown_.named.port == request_.url.port &&
         std::find(hosts.begin(), hosts.end(), shown_.named.ip) != hosts.end();
}

/// The server of a new connection has nothing of the request yet.
void HttpWorker::connect() {
  closeConnection();
  if (body_) body_->Reset(request_.uploadOffset);
  throughProxy_ = request_.useProxy && XPGetGlobalProxyInfo().type != XPProxyType::none;
  connector_ = std::make_unique<CHttpTCPConnector>(static_cast<CHttpTCPConnectorSink*>(this),
                                                   request_.logId, throughProxy_);
  connector_->SetIpAndPort2Bind(request_.bindAddress, request_.bindPort);
  connector_->SetMaxSegment(request_.maxSegment);
  show();
  if (!connector_->Connect(request_.url.hosts, request_.url.port, request_.connectTimeout)) {
    OnConnected(-1);
  }
}

void HttpWorker::OnConnected(int64_t descriptor) {
  if (!running_) return;
  if (!xpsocket_isvalid(descriptor)) {
    log(XPLogLevel::error, base::format("Connect Fail [%s]", request_.url.host.c_str()));
    if (!throughProxy_) return retry();
    log(XPLogLevel::notice, "RetryConnect had used proxy, try no proxy");
    request_.useProxy = false;
    return connect();
  }
  log(XPLogLevel::notice, base::format("Connect [%s] socket[%d] <<<<>>>> Success ",
                                       request_.url.host.c_str(), static_cast<int>(descriptor)));
  socket_ = std::make_unique<CXPTCPSocket>(static_cast<CXPITCPSocketSink*>(this));
  if (!socket_->Attach(descriptor)) return retry();
  if (const auto limit = request_.acknowledgeTimeout; limit > 0ms) {
    xpsocket_setacktimeout(descriptor, static_cast<int>(limit.count()));
  }
  exchange();
}

/// Sends the request on the open connection and waits for the response.
void HttpWorker::exchange() {
  show();
  if (request_.events & CXPHttpClient::kConnected) {
    log(XPLogLevel::notice, "notify NotifyOnConnected");
    events_.tell([](IHttpClientSink& sink, IHttpClient& client) { sink.OnConnected(client); });
  }
  if (request_.post && body_ && (request_.events & CXPHttpClient::kDownloadStart)) {
    log(XPLogLevel::notice, "notify OnDownloadStart");
    events_.tell([sent = body_->GetSentLen(), length = body_->GetLength()](IHttpClientSink& sink,
                                                                           IHttpClient& client) {
      sink.OnDownloadStart(client, sent, length);
    });
  }
  // Of a retry: what is held came with the response before.
  const std::string version = response_ ? response_->version() : "";
  response_.emplace(request_.logId, *writer_, version, request_.post, request_.gbk);
  sender_.emplace(request_, body_ ? &*body_ : nullptr, writer_->GetLength());
  lastMoveMs_ = xp_gettickcount();
  SetTimer(request_.receiveTimeout, kSilence, Mode::once);
  send();
}

void HttpWorker::send() {
  for (int moves = 0; moves < kMostMoves && !sender_->isAllSent(); ++moves) {
    const std::string_view piece = sender_->next();
    if (piece.empty()) return complete(HttpResult::failed);
    const size_t sent = socket_->Send(piece).bytes;
    if (sent == 0) return;  // an event tells when to go on, or what went wrong
    sender_->moved(sent);
    lastMoveMs_ = xp_gettickcount();
    if (request_.post && body_) reportProgress(sender_->isAllSent());
  }
}

void HttpWorker::OnSend(CXPTCPSocket&) {
  if (running_ && sender_) send();
}

void HttpWorker::OnRecv(CXPTCPSocket& socket) {
  if (buffer_.empty()) buffer_.resize(kReadAtOnce);
  for (int reads = 0; reads < kMostMoves && socket_.get() == &socket; ++reads) {
    const size_t got = socket.Recv(buffer_.data(), buffer_.size()).bytes;
    if (got == 0) return;
    const std::string_view bytes(buffer_.data(), got);
    if (running_ && response_) {
      receive(bytes);
    } else {
      receiveIdle(bytes);
    }
    if (got < buffer_.size()) return;
  }
}

/// The end of a chunked response may follow it; anything else here was never asked for.
void HttpWorker::receiveIdle(std::string_view bytes) {
  CDataWriter nowhere;
  const bool expected = oldCoding_ && oldCoding_->CheckBuffer(bytes, nowhere);
  if (!expected || !bytes.empty()) closeConnection();
}

void HttpWorker::receive(std::string_view bytes) {
  lastMoveMs_ = xp_gettickcount();
  if (oldCoding_ && !oldCoding_->IsAtEnd()) {
    CDataWriter nowhere;
    oldCoding_->CheckBuffer(bytes, nowhere);
    if (bytes.empty()) return;
  }
  const bool hadHead = response_->hasHead();
  const Outcome outcome = response_->take(bytes);
  if (!hadHead && response_->hasHead()) {
    log(XPLogLevel::debug,
        base::format("AnalyseResp strRqHead[%s]", response_->head().forLog().c_str()));
    if (!request_.post && (request_.events & CXPHttpClient::kDownloadStart)) {
      log(XPLogLevel::notice, "notify OnDownloadStart");
      events_.tell([held = response_->held(), total = response_->total()](IHttpClientSink& sink,
                                                                          IHttpClient& client) {
        sink.OnDownloadStart(client, held, total);
      });
    }
  }
  if (!request_.post) reportProgress(outcome == Outcome::complete);
  const bool more = !bytes.empty();
  act(outcome);
  // Behind the response there is something that was never asked for.
  if (more && !running_) closeConnection();
}

void HttpWorker::act(Outcome outcome) {
  switch (outcome) {
    case Outcome::more:
      return;
    case Outcome::complete:
      return complete(response_->result());
    case Outcome::again:
      return retry();
    case Outcome::startOver:
      return startOver();
    case Outcome::redirect: {
      const std::string url = resolveUrl(request_.url.text, response_->location());
      log(XPLogLevel::notice, "Redirection URL[" + request_.url.text + "]-->URL[" + url + "]");
      if (url == request_.url.text) {
        log(XPLogLevel::error,
            base::format("the redirect leads back to the same URL[%s]", url.c_str()));
        return complete(HttpResult::notFound);
      }
      KillTimer(kSilence);
      HttpResponse soFar{.status = response_->status(), .head = response_->head(), .url = url};
      closeConnection();
      log(XPLogLevel::notice, "notify OnRedirected...");
      return events_.redirected(std::move(soFar), url);
    }
  }
}

void HttpWorker::redirect(const std::string& url) {
  auto target = HttpUrl::parse(url);
  if (++redirects_ > kMostRedirects || !target) {
    log(XPLogLevel::notice, target ? base::format("m_oRequestInfo.m_nRedirTimes[%u] > [%u],FAIL",
                                                  redirects_, kMostRedirects)
                                   : "CrackUrl[" + url + "] Fail");
    return complete(HttpResult::failed);
  }
  log(XPLogLevel::notice,
      base::format("ReConnect,m_nRetryTimes[%u] URL[%s]", failures_, url.c_str()));
  request_.url = std::move(*target);
  failures_ = 0;
  connect();
}

bool HttpWorker::mayRepeat() const {
  return request_.mayRepeat || !sender_ || !sender_->isAllSent();
}

void HttpWorker::retry() {
  KillTimer(kSilence);
  closeConnection();
  ++failures_;
  // The server is there; only this response is lost.
  if (!mayRepeat() && response_ && response_->hasHead()) return complete(HttpResult::failed);
  if (failures_ >= request_.tries || !mayRepeat()) {
    log(XPLogLevel::notice,
        base::format("m_oRequestInfo.m_nRetryTimes[%u] <= [%u],FAIL", failures_, request_.tries));
    return complete(HttpResult::noConnection);
  }
  log(XPLogLevel::notice, base::format("RetryConnect URL[%s]", request_.url.text.c_str()));
  connect();
}

/// What was held did not fit the server's file; one fresh attempt fetches it all.
void HttpWorker::startOver() {
  if (std::exchange(startedOver_, true)) return complete(HttpResult::failed);
  KillTimer(kSilence);
  connect();
}

void HttpWorker::OnClose(CXPTCPSocket&) {
  closeConnection();
  if (!running_ || !response_) return;
  log(XPLogLevel::notice, base::format("OnClose dwTmpRecvCurPos[%llu]",
                                       static_cast<unsigned long long>(writer_->GetLength())));
  // A kept connection may have been closed while the request was on its way.
  if (std::exchange(reused_, false) && response_->isUntouched() && mayRepeat()) return connect();
  act(response_->ended());
}

void HttpWorker::OnTimer(uint32_t id) {
  // The client may let go of an idle worker while that stops.
  const auto self = weak_from_this().lock();
  id == kSilence ? silenceEnded() : stopWhenIdle();
}

void HttpWorker::silenceEnded() {
  if (!running_ || !response_) return;
  // Bytes that moved only note the time; the timer catches up here.
  const base::Millis left = request_.receiveTimeout - base::Millis(xp_gettickcount() - lastMoveMs_);
  if (left > 0ms) return SetTimer(left, kSilence, Mode::once);
  log(XPLogLevel::warning, base::format("Data Receive Time Out [%lld]s!",
                                        static_cast<long long>(request_.receiveTimeout.count())));
  response_->isOpenEnded() ? complete(HttpResult::success) : retry();
}

void HttpWorker::stopWhenIdle() {
  std::lock_guard lock(mutex_);
  if (waiting_ > 0 || running_) return;
  log(XPLogLevel::debug, base::format("Timer of stop task timeout[%u]", kIdle));
  socket_ = nullptr;
  shown_.descriptor = -1;
  task_->Stop();
}

void HttpWorker::complete(HttpResult result) {
  KillTimer(kSilence);
  if (writer_ && !writer_->Flush()) result = HttpResult::storage;
  // A response may come before the whole request has gone; then nothing else can follow that.
  const bool reusable = response_ && !response_->isOpenEnded() && sender_->isAllSent();
  const bool ok = result == HttpResult::success || result == HttpResult::notModified;
  const int code = static_cast<int>(result);
  if (ok) {
    log(XPLogLevel::debug,
        base::format("Success NotifyComplete nRetCode[%d] Connection bClose[0]", code));
  } else {
    log(XPLogLevel::error,
        base::format("$$$$$$$$$$$$$$$$$$$$$$ Fail NotifyComplete nError[%d]", code));
  }

  HttpResponse response{.result = result, .url = request_.url.text};
  if (response_) {
    response.status = response_->status();
    response.head = response_->head();
    oldCoding_ = std::move(response_->coding());
  }
  if (writer_) response.body = writer_->TakeBuffer();
  running_ = false;
  response_.reset();
  sender_.reset();
  body_.reset();
  writer_.reset();
  connector_ = nullptr;
  if (!ok || !reusable) closeConnection();
  SetTimer(ok ? kIdleAfterSuccess : kIdleAfterFailure, kIdle, Mode::once);
  // The client may ask for the next request at once.
  std::exchange(events_, {}).completed(std::move(response));
}

void HttpWorker::reportProgress(bool force) {
  if (!(request_.events & CXPHttpClient::kProgress)) return;
  const int64_t now = xp_gettickcount();
  if (!force && now < nextReportMs_) return;
  nextReportMs_ = now + 1000;
  const auto speed = request_.post ? body_->GetSpeed() : writer_->GetSpeed();
  const uint64_t done = request_.post ? body_->GetSentLen() : writer_->GetLength();
  const uint64_t total = request_.post ? body_->GetLength() : response_->total();
  events_.tell([=](IHttpClientSink& sink, IHttpClient& client) {
    sink.OnProgress(client, done, total, speed.bytesPerSecond, speed.sinceLast);
  });
}

void HttpWorker::closeConnection() {
  socket_ = nullptr;
  oldCoding_.reset();
  std::lock_guard lock(mutex_);
  shown_.descriptor = -1;
}

/// Drops the running request and its connection.
void HttpWorker::forget() {
  KillTimer(kAll);
  running_ = false;
  connector_ = nullptr;
  closeConnection();
  sender_.reset();
  response_.reset();
  body_.reset();
  if (writer_) writer_->Flush();
  writer_.reset();
  events_ = {};
  SetTimer(kIdleAfterFailure, kIdle, Mode::once);
}

}  // namespace runtime
