#pragma once

#include "platform/foundation/queues/Queue.h"
#include "sdk/login/engine/AuthexTranSdk.h"

/// Base of everything that talks over the side channel: owns one channel and hears its responses.
/// Lives in a shared pointer and may be dropped on any thread; the rest is for the login queue.
class TranClient : public AuthexTranCallbackProtocol,
                   public std::enable_shared_from_this<TranClient> {
 public:
  ~TranClient() override;

 protected:
  TranClient();

  AuthexTranSdk& channel();
  void resetChannel();

  /// True once for each request that failed because the server refuses the key exchange. Repeat it
  /// from inside the failure's callback, or it goes out with the refused key again.
  bool mayRepeatAfter(int code);
  void endRepeats() { hasRepeated_ = false; }
  /// What the host is told: 1 for the network, else 16.
  static int resultOfFailure(int code);

 private:
  const platform::Queue queue_;
  std::shared_ptr<AuthexTranSdk> channel_;
  bool hasRepeated_ = false;
};
