#pragma once

#include <QByteArray>
#include <functional>
#include <memory>

#include "platform/foundation/Error.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/link/config/ConfigHandler.h"
#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/link/facade/QelDelegates.h"
#include "sdk/link/facade/transport/NewQelBizData.h"
#include "sdk/link/request/PushRequests.h"
#include "sdk/link/request/QelPushManager.h"
#include "sdk/link/request/QelTransferRequest.h"

/// The adapters through which the core calls back into the facade. The core calls them on its task;
/// each says where it passes the call on.

/// No error for the code 0.
platform::Error BuildQELError(int code, const std::string& text);

/// On its queue, never inline.
class QelTransferCallbackForBlock final : public QelTransferCallback {
 public:
  using Answered = std::function<void(const NewQelBizRecvData&, const QelErrorInfos&)>;
  using Failed = std::function<void(int64_t seqNo, const QelErrorInfos&)>;

  QelTransferCallbackForBlock(Answered answered, Failed failed,
                              platform::Queue queue = platform::Queue::current())
      : answered_(std::move(answered)), failed_(std::move(failed)), queue_(std::move(queue)) {}

  void didReceviedData(const QelDataPtr& data, const QelErrorInfos& info) override;
  void didSendDataFail(int64_t seqNo, const QelErrorInfos& info) override;

 private:
  const Answered answered_;
  const Failed failed_;
  const platform::Queue queue_;
};

/// Messages at once; the end of a registration on the queue that made it.
class QelPushCallbackForBlock final : public QelPushCallback {
 public:
  using Received = std::function<void(const QString& tag, const QByteArray& data)>;
  /// Null after a success.
  using Registered = std::function<void(const QelErrorInfos* failure)>;

  QelPushCallbackForBlock(Received received, Registered registered)
      : received_(std::move(received)), registered_(std::move(registered)) {}

  void didReceviedData(const std::string& tag, const std::string& data) override;
  void didRegisterSuccess() override;
  void didRegisterFail(const QelErrorInfos& info) override;

 private:
  const Received received_;
  const Registered registered_;
  const platform::Queue queue_ = platform::Queue::current();
};

/// On main.
class QelPushListenerForDelegate final : public QelPushListener {
 public:
  explicit QelPushListenerForDelegate(std::shared_ptr<QelPushDelegate> receiver)
      : receiver_(std::move(receiver)) {}

  void pushArrived(const std::string& data) override;
  bool operator==(const QelPushListener& other) const override;

 private:
  const std::shared_ptr<QelPushDelegate> receiver_;
};

/// Queries are answered at once, results go to the main queue.
class QelGetConfigCallbackForDelegate final : public QelGetConfigCallback {
 public:
  explicit QelGetConfigCallbackForDelegate(std::shared_ptr<QelConfigDelegate> delegate)
      : delegate_(std::move(delegate)) {}

  std::vector<std::string> extendDataKeys() override;
  std::vector<std::string> extendDataSubKeysForKey(const std::string& section) override;
  void getConfigSuccess(const std::map<std::string, qelkel::Bytes>& config) override;
  void didGetConfigDataSuccess(const std::map<std::string, Section>& data) override;

 private:
  const std::shared_ptr<QelConfigDelegate> delegate_;
};
