#pragma once

#include "base/net/StreamTransport.h"
#include "platform/net/HttpDelivery.h"
#include "sdk/webnet/wire/Http2Connection.h"

namespace webnet {

/// One request on its way to the acceleration proxy. Lives on the network queue.
struct SPDYStream {
  platform::HttpRequest request;
  int priority = 0;  // 0 is the highest
  std::shared_ptr<platform::HttpDelivery> delivery;

  bool hasResponse = false;
  int refusals = 0;
  size_t unconsumedBytes = 0;
  int64_t lastEventMs = 0;
};
using SPDYStreamPtr = std::shared_ptr<SPDYStream>;

class SPDYSession;

class SPDYSessionDelegate {
 public:
  virtual ~SPDYSessionDelegate() = default;
  /// Also when the session has just been established.
  virtual void capacityIncreased() = 0;
  /// The server has not looked at it, so it may be sent again.
  virtual void refusedStream(const SPDYStreamPtr& stream) = 0;
  /// Its streams have failed with the same error.
  virtual void sessionClosed(const SPDYSession& session, const platform::Error& error) = 0;
};

/// One connection to the proxy, which carries many streams at once. It speaks HTTP/2, the successor
/// of SPDY. Lives on the network queue; the delegate outlives it.
class SPDYSession : public std::enable_shared_from_this<SPDYSession> {
 public:
  SPDYSession(SPDYSessionDelegate& delegate, platform::Queue queue);

  /// "host:port".
  void connect(const QString& server);
  bool isEstablished() const { return http_.isEstablished(); }
  /// False once the server has said that it goes away.
  bool isUsable() const { return http_.acceptsRequests(); }
  /// How many more streams it can open.
  size_t capacity() const;
  void openStream(const SPDYStreamPtr& stream);
  void cancelStream(const SPDYStreamPtr& stream);
  /// Its streams end with the error.
  void close(platform::HttpError code);

 private:
  /// A callable for any thread that runs the step on the queue, unless the session has closed.
  template <class Step>
  auto later(Step step);
  Http2Connection::Events httpEvents();
  SPDYStreamPtr touch(int id);

  void receive(const std::string& bytes);
  void flush();
  void didReceiveHeaders(int id, const platform::HttpHeaders& headers);
  void didReceiveData(int id, const QByteArray& piece);
  void didClose(int id, Http2Connection::Closing how);
  void watchSilence(int id);

  SPDYSessionDelegate& delegate_;
  const platform::Queue queue_;
  Http2Connection http_;
  std::unique_ptr<base::Stream> socket_;
  std::map<int, SPDYStreamPtr> streams_;
};

}  // namespace webnet
