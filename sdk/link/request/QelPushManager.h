#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/ZmfPacket.h"

class QelContext;
class QelPushCallback;

/// Hears every pushed message.
class QelPushListener {
 public:
  virtual ~QelPushListener() = default;
  virtual void pushArrived(const std::string& data) = 0;
  /// The same receiver behind another object.
  virtual bool operator==(const QelPushListener& other) const { return this == &other; }
};

/// Acknowledges the server's batches of pushes and hands each new message on, once and in order. On
/// the SDK task.
class QelPushManager {
 public:
  explicit QelPushManager(QelContext* context) : context_(context) {}

  void addListener(const std::shared_ptr<QelPushListener>& listener);
  void removeListener(const std::shared_ptr<QelPushListener>& listener);
  void setPushCallback(std::shared_ptr<QelPushCallback> callback) {
    callback_ = std::move(callback);
  }

  /// A packet whose business data is a batch.
  void handlePushRsp(const NEWZMF_PROTOCAL::ZmfDownstream& packet);

 private:
  void responsePush(const NEWPUSHAPI::Push& batch);
  void dispatchPushData(const std::string& data, const std::string& tag);
  void handleLogUpReq(const std::string& data);

  QelContext* const context_;
  std::shared_ptr<QelPushCallback> callback_;
  std::vector<std::shared_ptr<QelPushListener>> listeners_;
};
