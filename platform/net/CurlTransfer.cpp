#include "platform/net/CurlTransfer.h"

#include <algorithm>

#include "base/net/CurlSocket.h"
#include "platform/net/CookieJar.h"

namespace platform {
namespace {

/// A receiver that has so much waiting makes the transfer pause.
constexpr int64_t kMostWaiting = 4 << 20;
/// Pieces are collected up to this size; the library itself hands out 16 KB at a time.
constexpr qsizetype kPiece = 256 << 10;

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

/// Callers show an error's text to people, so the library's words stand beside it.
Error error(HttpError code, const QString& reason) {
  return {kHttpErrorDomain, code, {}, {{QStringLiteral("reason"), reason}}};
}

}  // namespace

CurlTransfer::CurlTransfer(const HttpRequest& request, std::shared_ptr<HttpDelivery> receiver,
                           const QString& authorities)
    : delivery(std::move(receiver)), request_(request), easy_(base::newCurl()) {
  setBasics(authorities);
  setHeaders();
  setAddress();
  moved();
}

CurlTransfer::~CurlTransfer() {
  curl_easy_cleanup(easy_);
  curl_slist_free_all(headers_);
  curl_slist_free_all(connectTo_);
}

void CurlTransfer::flush() {
  if (std::exchange(isResponseNew_, false)) delivery->response(response_);
  if (!piece_.isEmpty()) delivery->data(std::exchange(piece_, {}));
  if (sentTold_ != sent_) delivery->sent(sentTold_ = sent_, sentTotal_);
}

void CurlTransfer::finish(CURLcode code) {
  if (!answered_) tellResponse();
  flush();
  if (code == CURLE_OK) return delivery->end({});
  const char* const reason = errorText_[0] ? errorText_ : curl_easy_strerror(code);
  delivery->end(error(errorOf(code), QString::fromUtf8(reason)));
}

void CurlTransfer::resume() {
  paused_ = false;
  curl_easy_pause(easy_, CURLPAUSE_CONT);
}

void CurlTransfer::setBasics(const QString& authorities) {
  set(CURLOPT_ERRORBUFFER, errorText_);
  set(CURLOPT_PROTOCOLS_STR, "http,https");
  set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
  set(CURLOPT_PATH_AS_IS, 1L);
  set(CURLOPT_BUFFERSIZE, static_cast<long>(kPiece));
  set(CURLOPT_FOLLOWLOCATION, request_.followRedirects ? 1L : 0L);
  set(CURLOPT_MAXREDIRS, 20L);
  if (request_.inflate) set(CURLOPT_ACCEPT_ENCODING, "gzip, deflate");
  if (!authorities.isEmpty()) {
    set(CURLOPT_CAINFO, authorities.toUtf8().constData());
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

void CurlTransfer::setMethod() {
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

void CurlTransfer::openBody() {
  body_ = base::File::open(request_.bodyFile.toStdString(), base::FileMode::read);
  if (!body_) return refuse("the body's file cannot be read");
  set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body_->size()));
  set(CURLOPT_READFUNCTION, &onRead);
  set(CURLOPT_READDATA, this);
  set(CURLOPT_SEEKFUNCTION, &onSeek);
  set(CURLOPT_SEEKDATA, this);
}

void CurlTransfer::setHeaders() {
  const auto add = [&](const QByteArray& line) {
    headers_ = curl_slist_append(headers_, line.constData());
  };
  add("Expect:");
  for (const auto& [name, value] : request_.headers) {
    if ((name + value).contains('\r') || (name + value).contains('\n') ||
        (name + value).contains('\0') || name.isEmpty()) {
      return refuse("a header holds a line end");
    }
    if (request_.sendsJarCookies && name == "Cookie") {
      set(CURLOPT_COOKIE, value.constData());
      continue;
    }
    add(value.isEmpty() ? name + ";" : name + ": " + value);
  }
  set(CURLOPT_HTTPHEADER, headers_);
}

/// Name, Host and certificate check stay the URL's; only the connection goes elsewhere.
void CurlTransfer::setAddress() {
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

void CurlTransfer::takeHeader(QByteArray line) {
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
  if (goesOn && request_.jar) passCookiesOn();
  if (response_.status >= 200 && !goesOn && !answered_) tellResponse();
}

/// At the end of a redirect's head: takes its cookies and chooses those of the next hop.
void CurlTransfer::passCookiesOn() {
  char* text = nullptr;
  curl_easy_getinfo(easy_, CURLINFO_EFFECTIVE_URL, &text);
  const QUrl from(QString::fromUtf8(text));
  request_.jar->take(response_.headers, from);
  if (!request_.sendsJarCookies) return;
  const QUrl to =
      from.resolved(QUrl(QString::fromUtf8(headerValue(response_.headers, "Location"))));
  const QByteArray cookies = request_.jar->headerFor(to);
  const bool isSafe = !cookies.isEmpty() && !cookies.contains('\r') && !cookies.contains('\n');
  set(CURLOPT_COOKIE, isSafe ? cookies.constData() : nullptr);
}

void CurlTransfer::tellResponse() {
  if (response_.status == 0) return;  // no answer came
  answered_ = true;
  char* text = nullptr;
  if (curl_easy_getinfo(easy_, CURLINFO_EFFECTIVE_URL, &text) == CURLE_OK && text) {
    response_.url = QString::fromUtf8(text);
  }
  if (curl_easy_getinfo(easy_, CURLINFO_PRIMARY_IP, &text) == CURLE_OK && text) {
    response_.serverAddress = QString::fromUtf8(text);
  }
  isResponseNew_ = true;
  isRefused_ = request_.sink && !request_.sink->begin(response_);
}

size_t CurlTransfer::onHeader(char* bytes, size_t one, size_t count, void* self) {
  auto& transfer = *static_cast<CurlTransfer*>(self);
  transfer.moved();
  transfer.takeHeader(QByteArray(bytes, static_cast<qsizetype>(one * count)));
  return transfer.isRefused_ ? 0 : one * count;
}

size_t CurlTransfer::onData(char* bytes, size_t one, size_t count, void* self) {
  auto& transfer = *static_cast<CurlTransfer*>(self);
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

int CurlTransfer::onProgress(void* self, curl_off_t, curl_off_t received, curl_off_t total,
                             curl_off_t sent) {
  auto& transfer = *static_cast<CurlTransfer*>(self);
  if (sent != transfer.sent_ || received != transfer.received_) transfer.moved();
  transfer.received_ = received;
  transfer.sent_ = sent;
  transfer.sentTotal_ = total;
  return 0;
}

size_t CurlTransfer::onRead(char* to, size_t one, size_t count, void* self) {
  const auto read = static_cast<CurlTransfer*>(self)->body_->read(to, one * count);
  return read ? *read : static_cast<size_t>(CURL_READFUNC_ABORT);
}

int CurlTransfer::onSeek(void* self, curl_off_t offset, int origin) {
  const bool done = origin == SEEK_SET && static_cast<CurlTransfer*>(self)->body_->seek(offset);
  return done ? CURL_SEEKFUNC_OK : CURL_SEEKFUNC_FAIL;
}

int64_t CurlTransfer::silentAtMs() const {
  // One that waits for its receiver is not silent.
  const int64_t since = paused_ ? base::clock().monotonicMs() : lastMoveMs_;
  return since + request_.silence.count();
}

void CurlTransfer::moved() {
  lastMoveMs_ = base::clock().monotonicMs();
}

void CurlTransfer::refuse(const char* reason) {
  refusal_ = error(httpUnknown, QLatin1String(reason));
}

}  // namespace platform
