#pragma once

#include <cstdint>
#include <string>

#include "sdk/link/request/QelRequest.h"

/// The commands that connect this device to the server's pushes.

/// How an application wants to be pushed to.
struct QelPushInfo {
  uint32_t scene = 0;
  std::string deviceToken;
  /// Passed on as it is.
  std::string pushTemplate;
  bool enablePush = true;
  bool disableDetail = false;
};

class QelPushCallback : public QelRequestCallback {
 public:
  /// For every pushed message.
  virtual void didReceviedData(const std::string& tag, const std::string& data) = 0;
  virtual void didRegisterSuccess() = 0;
  virtual void didRegisterFail(const QelErrorInfos& info) = 0;
};

/// Tells the server the device's token and the options. Token and switches come from the
/// configuration, where the application's wishes are kept.
class QelPushRegisterRequest final : public QelRequest {
 public:
  QelPushRegisterRequest(int64_t seqNo, QelContext* context, QelPushInfo info);

 protected:
  void buildBusiData() override;
  void handleResponse(Response& response) override;
  void dispatchSuccess() override;
  void dispatchError() override;
  void dispatchTimeout() override { dispatchError(); }

 private:
  const QelPushInfo info_;
};

/// Acknowledges a batch of pushes. Nothing comes back.
class QelPushResponse final : public QelRequest {
 public:
  QelPushResponse(int64_t seqNo, QelContext* context, uint32_t pushTime, std::string echo);

 protected:
  void buildBusiData() override;

 private:
  const uint32_t pushTime_;
  const std::string echo_;
};
