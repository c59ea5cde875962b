#pragma once

#include <QByteArray>
#include <QString>
#include <QVariantMap>
#include <memory>

#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/records/Record.h"

/// One business request on its way into the link, and its answer on the way out. Plain values.

struct NewQelBizRecvData {
  QByteArray data;
  /// What sendBizData() returned.
  int64_t seqno = 0;
  /// The answer comes in pieces, and this is one of them.
  bool isTlvMode = false;
  bool isFirst = true;
  bool isFinish = true;
  int32_t tlvIndex = 0;
};

/// Hears how a request ends, on the queue that sent it. The error information always holds
/// "sdkcode", "sdkdesc", "qelcode", "qeldesc", "bizcode" and "bizdesc".
class NewQelTransferDelegate {
 public:
  virtual ~NewQelTransferDelegate() = default;
  /// Also for an answer that carries a business code.
  virtual void didReceviedData(const NewQelBizRecvData& /*answer*/,
                               const QVariantMap& /*errorInfo*/) {}
  /// A time-out has the "sdkcode" -621 or -622. A refused request has the number 0.
  virtual void didSendDataFail(const QVariantMap& /*errorInfo*/, int32_t /*seqno*/) {}
};

/// Tells the server that the application has sent a request before.
struct NewQelBizRetryInfo final : platform::Record {
  uint8_t flag = 0;
  uint16_t retryCount = 0;
  int64_t pkgId = 0;
  /// Stays on the phone.
  QString detail;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

struct NewQelBizSendData {
  QByteArray data;
  QString command;
  /// In seconds.
  uint64_t timeout = 0;
  /// Kept until the request has ended.
  std::shared_ptr<NewQelTransferDelegate> bizDelegate;
  /// Where the delegate is called.
  platform::Queue queue = platform::Queue::current();
  bool canRecvTLV = false;
  NewQelBizRetryInfo retryInfo;
  /// How often the link may send it again.
  uint64_t retryCnt = 0;
  int32_t priority = 3;
  /// The body is compressed on the way up, or down.
  bool busiBufUpFlag = false;
  bool busiBufDownFlag = false;
};
