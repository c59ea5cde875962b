#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <source_location>
#include <string>

#include "sdk/runtime/CXPHttpClient.h"
#include "sdk/runtime/CXPTCPSocket.h"
#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/runtime/CXPTimer.h"
#include "sdk/runtime/XpLog.h"
#include "sdk/runtime/http/CHttpTCPConnector.h"
#include "sdk/runtime/http/HttpRequest.h"
#include "sdk/runtime/http/HttpResponseReader.h"
#include "sdk/runtime/http/HttpSender.h"

namespace runtime {

/// What an exchange has brought so far.
struct HttpResponse {
  HttpResult result = HttpResult::success;
  uint32_t status = 0;
  HttpResponseHead head;
  std::string body;  // unless it went to a file
  std::string url;   // after redirects
};

/// Does the work of one HTTP client on an I/O task of its own, request after request. That task
/// ends when the client has been idle for a while, and starts again with the next request.
class HttpWorker final : public std::enable_shared_from_this<HttpWorker>,
                         private CXPTimer,
                         private CHttpTCPConnectorSink,
                         private CXPITCPSocketSink {
 public:
  /// How the client hears of its request; called on the worker's task.
  struct Events {
    std::function<void(std::function<void(IHttpClientSink& sink, IHttpClient& client)>)> tell;
    /// Answered by followRedirect: the sink may lead elsewhere.
    std::function<void(HttpResponse soFar, std::string url)> redirected;
    std::function<void(HttpResponse response)> completed;
  };
  struct Connection {
    CXPHttpClient::Server named;  // as the address names it
    CXPHttpClient::Server peer;
    int64_t descriptor = -1;
  };

  // Any thread.
  void request(HttpRequest request, Events events);
  /// Completes a request whose address is unusable, on the task.
  void refuse(Events events);
  void followRedirect(std::string url);
  /// Nothing of the running request is told any more. Waiting makes sure that its file is released.
  void cancel(bool andWait);
  /// The client has gone.
  void end();
  Connection connection() const;
  CScopePtr<CXPTaskBase> task() const { return task_; }

 private:
  using Outcome = HttpResponseReader::Outcome;

  void log(XPLogLevel level, const std::string& text,
           std::source_location place = std::source_location::current()) const;
  void post(std::function<void()> call);

  void begin(HttpRequest request, Events events);
  bool openBodies();
  bool canReuseConnection() const;
  void connect();
  void exchange();
  void send();
  void act(Outcome outcome);
  bool mayRepeat() const;
  void retry();
  void startOver();
  void redirect(const std::string& url);
  void complete(HttpResult result);
  void receive(std::string_view bytes);
  void receiveIdle(std::string_view bytes);
  void reportProgress(bool force);
  void closeConnection();
  void forget();
  void show();

  void OnConnected(int64_t descriptor) override;
  void OnRecv(CXPTCPSocket& socket) override;
  void OnSend(CXPTCPSocket& socket) override;
  void OnClose(CXPTCPSocket& socket) override;
  void OnTimer(uint32_t id) override;
  void stopWhenIdle();
  void silenceEnded();

  const CScopePtr<CXPTaskIO> task_ = std::make_shared<CXPTaskIO>("HttpClient");
  mutable std::mutex mutex_;  // for the task's start and stop, and what other threads look at
  int waiting_ = 0;           // calls that were posted and have not begun
  Connection shown_;

  // The rest belongs to the task.
  std::unique_ptr<CHttpTCPConnector> connector_;
  std::unique_ptr<CXPTCPSocket> socket_;
  std::string buffer_;
  /// Of the response before: the end of its coding may still have to arrive.
  std::optional<CHttpChunker> oldCoding_;

  bool running_ = false;
  HttpRequest request_;
  Events events_;
  std::optional<CDataReader> body_;
  std::optional<CDataWriter> writer_;
  bool reused_ = false;
  bool throughProxy_ = false;
  bool startedOver_ = false;
  uint32_t failures_ = 0;
  uint32_t redirects_ = 0;
  int64_t lastMoveMs_ = 0;
  int64_t nextReportMs_ = 0;

  // Of the connection that is being tried.
  std::optional<HttpSender> sender_;
  std::optional<HttpResponseReader> response_;
};

}  // namespace runtime
