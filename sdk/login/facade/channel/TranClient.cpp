#include "sdk/login/facade/channel/TranClient.h"

#include "sdk/login/facade/AuthexResult.h"
#include "sdk/login/store/LoginQueue.h"

namespace {

constexpr int kEcdhRefused = 180;

}  // namespace

TranClient::TranClient() : queue_(authexRunQueue()) {}

TranClient::~TranClient() {
  // The channel may be inside a callback on its queue just now.
  if (channel_) queue_.async([channel = std::move(channel_)] {});
}

AuthexTranSdk& TranClient::channel() {
  if (!channel_) channel_ = std::make_shared<AuthexTranSdk>(weak_from_this());
  return *channel_;
}

void TranClient::resetChannel() {
  if (channel_) channel_->resetTranProcess();
  endRepeats();
}

bool TranClient::mayRepeatAfter(int code) {
  return code == kEcdhRefused && !std::exchange(hasRepeated_, true);
}

int TranClient::resultOfFailure(int code) {
  const bool isNetwork = code == AuthexResult::networkError || code == AuthexTranSdk::noConnection;
  return isNetwork ? AuthexResult::networkError : AuthexResult::refused;
}
