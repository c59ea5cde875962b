#pragma once

#include <QHash>
#include <QVariant>
#include <memory>
#include <mutex>

/// Keeps a value for each piece of a running request until somebody takes it. What nobody takes
/// goes when the store is full or has been idle for five minutes. Any thread.
/// The app does not use it yet.
class RequestRuntimeData {
 public:
  static const std::shared_ptr<RequestRuntimeData>& sharedInstance();
  RequestRuntimeData();

  static QString getRequestKey(int64_t seqno, int32_t tlvIndex);
  void putRequestData(int64_t seqno, int32_t tlvIndex, const QVariant& info);
  /// Takes it out; invalid when there is none.
  QVariant getRequestData(int64_t seqno, int32_t tlvIndex);

 private:
  std::mutex mutex_;
  int64_t lastAccessMs_;
  QHash<QString, QVariant> requestInfoDict_;
};
