#pragma once

#include "sdk/login/engine/AuthexTranSdk.h"

/// A client of the side channel that writes down how its requests have ended.
struct ChannelClient : AuthexTranCallbackProtocol {
  /// 0 for a success.
  std::vector<int> results;
  QByteArray payload;
  QString message;
  /// Runs inside the failure callback.
  std::function<void(int)> onFailure;

  void tranSuccessWithData(const QByteArray& data) override {
    payload = data;
    results.push_back(0);
  }
  void tranFailed(int result, const QString& text) override {
    message = text;
    results.push_back(result);
    if (onFailure) onFailure(result);
  }
};
