#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/wire/QelData.h"
#include "sdk/link/wire/QelPacketUtil.h"
#include "sdk/link/wire/ZmfPacket.h"

class QelContext;
class QelRequest;

/// Hears of every request that is started.
class QelRequestProcessor {
 public:
  virtual ~QelRequestProcessor() = default;
  virtual void handleRequestBeforeSend(const std::shared_ptr<QelRequest>& request) = 0;
};

/// The one queue of living requests. Numbers them, starts them, matches what the sessions report to
/// them, and releases each once it has ended. Any thread may call; the work is done on the SDK
/// task.
class QelRequestManager : public Observer, public std::enable_shared_from_this<QelRequestManager> {
 public:
  explicit QelRequestManager(QelContext* context);
  ~QelRequestManager() override;

  /// Observes what lets waiting requests go.
  void init();
  void setRequestProcessor(std::shared_ptr<QelRequestProcessor> processor);

  /// The next number, from 1.
  int64_t generateSeqNo() { return ++seqCounter_; }
  void send(std::shared_ptr<QelRequest> request);
  void cancelRequestBySeq(int64_t seqNo);
  /// Nobody hears of them any more.
  void cancelAllRequest();
  /// The login ends or changes: all that do not outlive it fail as cancelled, since those who wait
  /// did not ask for it.
  void failAllRequests();
  /// The account has ended: what would run in the next one fails as cancelled.
  void failRequestsOfAccount();
  void removeRequest(int64_t seqNo);

  // On the SDK task only.
  std::shared_ptr<QelRequest> findRequestBySeqNo(int64_t seqNo) const;
  size_t requestCount() const { return requests_.size(); }
  /// Somebody waits for the end of a request, as nobody does for a ping or a heartbeat.
  bool hasAwaitedRequest() const;
  /// Names the living requests, for logs.
  std::string pendingRequest() const;

  // What the sessions report.
  void requestSendSuccess(QelDataPtr data);
  void requestSendFail(QelDataPtr data);
  /// A response, or something the server sends by itself.
  void responseReceived(QelDataPtr data);
  /// A piece of a response in pieces.
  void receivedTLV(QelDataPtr data);
  void NotifySessionBrokenAll();
  /// The session that carried the frame broke; -1 means all.
  void NotifySessionBroken(int64_t seqNo);
  void NotifyOpenSessionError();

  void notify(const std::string& name, const std::any& payload) override;
  const char* observerName() const override { return "QelRequestManager"; }

 private:
  using Response = NEWZMF_PROTOCAL::ZmfDownstream;

  void run(std::function<void()> step);
  void requestTimedOut(int64_t seqNo);
  void startRequest(const std::shared_ptr<QelRequest>& request);
  void startWaitingRequests();
  void dropIfFinished(const std::shared_ptr<QelRequest>& request);
  /// Over a copy: what the step does may change the queue.
  void forEach(const std::function<void(QelRequest&)>& step);
  void failAsCancelled(QelRequest& request);
  void handleResponse(const QelDataPtr& data);
  void handlePiece(const QelDataPtr& data);
  /// The request is null when the packet answers none.
  bool isFromServer(const QelRequest* request, const Response& response,
                    const QelPacketWrapper& wrapper) const;
  void handleUnmatched(const QelData& data, const Response& response, uint32_t flags);
  void handleLogUpRsp(const Response& response);

  QelContext* const context_;
  std::atomic<int64_t> seqCounter_ = 0;
  std::vector<std::shared_ptr<QelRequest>> requests_;
  std::vector<std::shared_ptr<QelRequestProcessor>> processors_;
  bool shouldUseSessionHash_ = false;
};
