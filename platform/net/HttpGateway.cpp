#include "platform/net/HttpGateway.h"

#include <curl/curl.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <QUrl>
#include <filesystem>
#include <thread>

#include "base/Process.h"
#include "base/net/CurlSocket.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/records/Settable.h"
#include "platform/net/NetworkFacts.h"
#include "platform/net/TrustedUrl.h"
#include "platform/net/UrlProtocol.h"

namespace platform {
namespace {

constexpr qsizetype kMostFailures = 16;
constexpr long kConnectSeconds = 30;

/// Two lengths make a network error of it. A status would count as the server's response, and after
/// a closed connection browsers send the request again.
constexpr std::string_view kNoResponse =
    "HTTP/1.1 502 Bad Gateway\r\nContent-Length: 0\r\nContent-Length: 1\r\n\r\n";

using Endpoint = std::pair<uint32_t, uint16_t>;

/// `name` is getsockname or getpeername; nullopt for what is no IPv4 socket.
std::optional<Endpoint> endpointOf(int descriptor, decltype(::getsockname)& name) {
  sockaddr_in address{};
  socklen_t size = sizeof address;
  if (name(descriptor, reinterpret_cast<sockaddr*>(&address), &size) != 0) return std::nullopt;
  if (address.sin_family != AF_INET) return std::nullopt;
  return Endpoint(address.sin_addr.s_addr, address.sin_port);
}

/// Whether this program holds the connection's other end, too. The engine's network code runs
/// inside it, so nobody else has any business here.
bool isFromThisProgram(const base::Connection& peer) {
  const auto here = endpointOf(peer.descriptor(), ::getsockname);
  const auto there = endpointOf(peer.descriptor(), ::getpeername);
  if (!here || !there) return false;
  std::error_code error;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd", error)) {
    const int descriptor = base::toNumber<int>(entry.path().filename().string()).value_or(-1);
    if (endpointOf(descriptor, ::getsockname) == there &&
        endpointOf(descriptor, ::getpeername) == here) {
      return true;
    }
  }
  return false;
}

/// Whether the client or a page of the same site asks. The engine itself tells; pages have no say.
bool isOwn(const base::HttpRequest& received) {
  const std::string site = received.header("Sec-Fetch-Site");
  return site == "none" || site == "same-origin";
}

/// Pages from elsewhere are strangers to the cloud, which trusts whatever comes from this program.
/// So nothing that they ask for gets there, except where a person follows a link. Any name can lead
/// to this machine; as the cloud's port is the only one here in reach, that port tells, though a
/// site elsewhere that has the same one is lost with it.
bool isBarred(const base::HttpRequest& received) {
  const QUrl cloud(deploymentText("web.origin"));
  const size_t host = received.target.starts_with("http://") ? 7 : 0;
  const size_t path = std::min(received.target.find('/', host), received.target.size());
  const bool mayBeCloud =
      cloud.host() == "127.0.0.1" &&
      received.target.substr(host, path - host).ends_with(":" + std::to_string(cloud.port()));
  const bool isFollowedLink = received.method == "GET" &&
                              received.header("Sec-Fetch-User") == "?1" &&
                              received.header("Sec-Fetch-Dest") == "document";
  return mayBeCloud && !isOwn(received) && !isFollowedLink;
}

struct SharedLogin : Settable<HttpGateway::Login> {};

/// What the engine sends of its own, and the user's login, unless another site's page is asking.
QByteArray cookiesFor(const base::HttpRequest& received, const QString& url) {
  const bool isSignedIn = isOwn(received) && isTrustedUrl(url);
  const HttpGateway::Login login = isSignedIn ? base::shared<SharedLogin>()->get() : nullptr;
  const QByteArray cookie = login ? login(QUrl(url)) : QByteArray();
  const std::string others = received.header("Cookie");
  return cookie + (cookie.isEmpty() || others.empty() ? "" : "; ") + others.c_str();
}

HttpRequest forwarded(const base::HttpRequest& received) {
  HttpRequest request{.method = QByteArray::fromStdString(received.method),
                      .url = QString::fromStdString(received.target),
                      .body = QByteArray::fromStdString(received.body),
                      .followRedirects = false,
                      .properties = {{kManagesCookies, true}}};
  for (const auto& [name, value] : received.headers) {
    const auto field = QByteArray::fromStdString(name);
    const bool isCookie = field.compare("Cookie", Qt::CaseInsensitive) == 0;
    if (!isCookie && !isHopByHop(field)) {
      request.headers.append({field, QByteArray::fromStdString(value)});
    }
  }
  const QByteArray cookies = cookiesFor(received, request.url);
  if (!cookies.isEmpty()) request.headers.append({"Cookie", cookies});
  return request;
}

/// Writes one response as it arrives. A peer that reads slowly blocks the queue, which pauses the
/// transfer.
class ResponseWriter {
 public:
  ResponseWriter(base::Connection& peer, bool isHead) : peer_(peer), isHead_(isHead) {}

  bool hasBegun() const { return hasBegun_; }

  void begin(const HttpResponse& response) {
    hasBegun_ = true;
    const bool hasBody = !isHead_ && response.status != 204 && response.status != 304;
    isChunked_ = hasBody && (headerValue(response.headers, "Content-Length").isNull() ||
                             !headerValue(response.headers, "Transfer-Encoding").isNull());
    QByteArray head = "HTTP/1.1 " + QByteArray::number(response.status) + " \r\n";
    for (const auto& [name, value] : response.headers) {
      const bool isLength = name.compare("Content-Length", Qt::CaseInsensitive) == 0;
      if (!isHopByHop(name) && !(isLength && isChunked_)) head += name + ": " + value + "\r\n";
    }
    write(head + (isChunked_ ? "Transfer-Encoding: chunked\r\n\r\n" : "\r\n"));
  }

  void add(const QByteArray& piece) {
    if (piece.isEmpty()) return;
    write(isChunked_ ? QByteArray::number(piece.size(), 16) + "\r\n" + piece + "\r\n" : piece);
  }

  void end(const Error& error) {
    if (!error && isChunked_) write("0\r\n\r\n");
    if (!hasBegun_) peer_.write(kNoResponse);
    if (error) peer_.shutdown();
  }

 private:
  void write(const QByteArray& bytes) { peer_.write({bytes.constData(), size_t(bytes.size())}); }

  base::Connection& peer_;
  const bool isHead_;
  bool hasBegun_ = false;
  bool isChunked_ = false;
};

/// Null when nobody answers there.
std::unique_ptr<base::Connection> connectTo(const std::string& authority) {
  const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> line(base::newCurl(),
                                                                 &curl_easy_cleanup);
  const auto set = [&](CURLoption option, auto value) {
    curl_easy_setopt(line.get(), option, value);
  };
  set(CURLOPT_URL, ("http://" + authority).c_str());
  set(CURLOPT_CONNECT_ONLY, 1L);
  set(CURLOPT_CONNECTTIMEOUT, kConnectSeconds);
  curl_socket_t socket = CURL_SOCKET_BAD;
  if (curl_easy_perform(line.get()) != CURLE_OK) return nullptr;
  curl_easy_getinfo(line.get(), CURLINFO_ACTIVESOCKET, &socket);
  ::fcntl(socket, F_SETFL, 0);  // may block
  return std::make_unique<base::Connection>(::fcntl(socket, F_DUPFD_CLOEXEC, 0));
}

/// Until one of them ends it.
void carry(base::Connection& from, base::Connection& to) {
  for (std::string bytes = from.readSome(); !bytes.empty() && to.write(bytes);) {
    bytes = from.readSome();
  }
  from.shutdown();
  to.shutdown();
}

/// For what the engine encrypts itself, and for web sockets.
void tunnel(base::Connection& peer, const std::string& authority) {
  const auto isOnline = [] { return NetworkFacts::current().status != NetworkFacts::none; };
  const std::shared_ptr<base::Connection> other = isOnline() ? connectTo(authority) : nullptr;
  if (other) NetworkFacts::whenLost(other, std::bind_front(&base::Connection::shutdown, &*other));
  if (!other || !isOnline()) return void(peer.write(kNoResponse));
  peer.write("HTTP/1.1 200 \r\n\r\n");
  const std::jthread back([&] { carry(*other, peer); });
  carry(peer, *other);
}

}  // namespace

void HttpGateway::setLogin(Login login) {
  base::shared<SharedLogin>()->set(std::move(login));
}

HttpGateway::HttpGateway() : server_([this](base::Connection& peer) { serve(peer); }) {}

/// Reading on while the response is written is how a peer that gives up is noticed.
void HttpGateway::serve(base::Connection& peer) {
  if (!isFromThisProgram(peer)) return;  // without a word: a flood would fill the log
  const Queue queue(QStringLiteral("http gateway"));
  const auto isOpen = std::make_shared<bool>(true);
  std::shared_ptr<HttpCall> call;
  while (const auto received = base::readHttpRequest(peer)) {
    if (isBarred(*received)) {
      peer.write(kNoResponse);
      break;
    }
    if (received->method == "CONNECT") return tunnel(peer, received->target);
    // A page that addresses this port itself sends a bare path.
    if (!received->target.starts_with("http://")) break;
    const HttpRequest request = forwarded(*received);
    const auto writer = std::make_shared<ResponseWriter>(peer, request.method == "HEAD");
    HttpEvents events;
    events.response = [=](const HttpResponse& response) {
      if (*isOpen) writer->begin(response);
    };
    events.data = [=](const QByteArray& piece) {
      if (*isOpen) writer->add(piece);
    };
    events.end = [this, isOpen, writer, url = request.url](const Error& error) {
      if (!*isOpen) return;
      if (!writer->hasBegun()) noteFailure(url, error);
      writer->end(error);
    };
    call = HttpClient().start(request, std::move(events), queue);
  }
  peer.shutdown();
  queue.sync([&] { *isOpen = false; });
  if (call) call->abandon();
}

void HttpGateway::noteFailure(const QString& url, const Error& error) {
  const std::lock_guard lock(mutex_);
  failures_.prepend({url, error});
  if (failures_.size() > kMostFailures) failures_.removeLast();
}

Error HttpGateway::takeFailure(const QString& url) {
  const std::lock_guard lock(mutex_);
  for (qsizetype i = 0; i < failures_.size(); ++i) {
    if (failures_[i].first == url) return failures_.takeAt(i).second;
  }
  return {};
}

}  // namespace platform
