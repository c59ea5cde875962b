#pragma once

#include <QByteArray>
#include <QList>
#include <QString>
#include <functional>
#include <memory>
#include <optional>
#include <utility>

#include "base/Clock.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/queues/Queue.h"

namespace platform {

using HttpHeaders = QList<std::pair<QByteArray, QByteArray>>;

/// The first value of the name, whatever its case; null when missing.
QByteArray headerValue(const HttpHeaders& headers, const QByteArray& name);

class CookieJar;
struct HttpResponse;

/// Takes the body of an answer where it arrives, on the transport's own thread, so that large files
/// are not handed from thread to thread. Must wait for nobody but the disk. Returning false ends
/// the request with httpUnknown.
class HttpSink {
 public:
  virtual ~HttpSink() = default;
  virtual bool begin(const HttpResponse& response) = 0;
  virtual bool take(const char* bytes, size_t size) = 0;
};

struct HttpRequest {
  QByteArray method = "GET";
  QString url;          // sent as it stands
  HttpHeaders headers;  // one without a value is sent, too
  QByteArray body;
  QString bodyFile;                             // instead of the body
  base::Millis silence = base::Millis(60'000);  // ends the request when nothing moves for so long
  bool inflate = false;                         // ask for packed answers and unpack them
  bool followRedirects = true;
  /// Connect to this address, "10.0.0.1" or "10.0.0.1:8080", instead of asking for the host's.
  /// Name, Host and certificate check stay.
  QString connectTo;
  /// Gets the body instead of HttpEvents::data. It is told no more once `end` is.
  std::shared_ptr<HttpSink> sink;
  /// For a UrlProtocol; never sent.
  QVariantMap properties;

  // Set by HttpClient, for transports that follow redirects.
  std::shared_ptr<CookieJar> jar;  // takes the cookies of redirects
  bool sendsJarCookies = false;    // the Cookie header is the jar's, to be chosen anew for each hop
};

struct HttpResponse {
  int status = 0;
  HttpHeaders headers;
  QString url;            // after redirects
  QString serverAddress;  // the peer that answered
  QByteArray body;        // only where a whole answer is asked for
};

/// What a request tells, on the queue that the caller names. Any status is an answer; callers judge
/// it.
struct HttpEvents {
  std::function<void(const HttpResponse&)> response;      // status and headers, before the data
  std::function<void(const QByteArray&)> data;            // a piece; copies share its bytes
  std::function<void(int64_t sent, int64_t total)> sent;  // of the request's body
  std::function<void(const Error&)> end;  // exactly once, the last; no error = complete
};

/// The phone's numbers in the domain kHttpErrorDomain.
inline const QString kHttpErrorDomain = QStringLiteral("HttpErrorDomain");
enum HttpError {
  httpUnknown = -998,
  httpCancelled = -999,
  httpBadUrl = -1000,
  httpTimedOut = -1001,
  httpBadScheme = -1002,
  httpHostNotFound = -1003,
  httpRefused = -1004,
  httpConnectionLost = -1005,
  httpTooManyRedirects = -1007,
  httpOffline = -1009,
  httpTlsFailed = -1200,
  httpBadCertificate = -1202,
};

/// One running request. It goes on when the handle is dropped.
class HttpCall {
 public:
  virtual ~HttpCall() = default;
  /// Ends it; `end` then tells httpCancelled, unless it has already told another end.
  virtual void cancel() = 0;
  /// Ends it without a further word.
  virtual void abandon() = 0;
};

/// How requests travel: libcurl in a real run, the service in the same process in a simulation.
class HttpTransport {
 public:
  virtual ~HttpTransport() = default;
  virtual std::shared_ptr<HttpCall> start(const HttpRequest& request, HttpEvents events,
                                          const Queue& queue) = 0;
};

/// Every HTTP request of the app's side goes through here. Any thread.
class HttpClient {
 public:
  using Completion = std::function<void(const HttpResponse&, const Error&)>;

  /// Over the transport that all of this program share.
  HttpClient();
  explicit HttpClient(std::shared_ptr<HttpTransport> transport);
  /// Over a second one that may wait for the disk, for downloads into files.
  static HttpClient forFiles();
  /// For simulations, before anybody asks. Without it requests travel over libcurl.
  static void setSharedTransport(std::shared_ptr<HttpTransport> transport);

  std::shared_ptr<HttpCall> start(const HttpRequest& request, HttpEvents events,
                                  const Queue& queue = Queue::current()) const;
  /// The whole answer at once, at most `cap` bytes.
  std::shared_ptr<HttpCall> fetch(const HttpRequest& request, Completion completion,
                                  const Queue& queue = Queue::current(),
                                  int64_t cap = 64 << 20) const;
  /// Blocks; only for worker queues.
  std::pair<HttpResponse, Error> fetchAndWait(const HttpRequest& request) const;

 private:
  std::shared_ptr<HttpTransport> transport_;
};

}  // namespace platform
