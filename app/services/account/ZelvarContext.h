#pragma once

#include <memory>
#include <mutex>
#include <unordered_map>

#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/facade/ZelvarSDKContext.h"
#include "sdk/link/facade/transport/NewQelBizData.h"

/// The domain of the errors that requests end in.
inline const QString QelErrorDomain = QStringLiteral("QelErrorDomain");

/// Carries the cloud SDK's requests over the long connection and tells it about the device. Any
/// thread; each request is answered exactly once, on the context's own serial queue.
class ZelvarContext final : public ZelvarSDKContext,
                            public NewQelTransferDelegate,
                            public std::enable_shared_from_this<ZelvarContext> {
 public:
  /// The code of a request that a change of user has ended.
  static constexpr int kCancelled = -809;

  static const std::shared_ptr<ZelvarContext>& sharedInstance();

  /// The link sends a waiting request as whoever signs in next. So a login begins by closing the
  /// context, which fails all requests, and opens it when the account is known. Neither waits for
  /// the queue, where an answer may be waiting for the caller.
  void close();
  void open();

  QString getDeviceId() const override;
  QString getDeviceName() const override;
  QString getDeviceInfo() const override;
  QSizeF getScreenSize() const override;
  /// The last user whose login succeeded: the first request of a login precedes the user record.
  int64_t getUin() const override;
  void traceLog(const QString& line, ZelvarLogLevel level) override;
  void sendRequest(const QByteArray& request, const QString& cmd, Response response) override;

  void didReceviedData(const NewQelBizRecvData& answer, const QVariantMap& errorInfo) override;
  void didSendDataFail(const QVariantMap& errorInfo, int32_t seqno) override;

 private:
  /// Empty when nobody waits under the number.
  Response take(int64_t seqno);

  const platform::Queue ioQueue_{"com.zelvar.network"};
  std::mutex mutex_;
  std::unordered_map<int64_t, Response> waiting_;
  bool isOpen_ = true;
};
