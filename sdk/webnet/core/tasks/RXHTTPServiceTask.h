#pragma once

#include <QJsonObject>
#include <memory>

#include "platform/foundation/queues/Timer.h"

namespace webnet {

/// Asks the configuration service for one thing, again and again at the interval that it names. The
/// last good response is stored and applied at every start. Main thread.
class RXHTTPServiceTask : public std::enable_shared_from_this<RXHTTPServiceTask> {
 public:
  virtual ~RXHTTPServiceTask() = default;

  /// Applies the stored response, and runs when its interval is over.
  void start();

 protected:
  /// `goodResult` is the "RET" of a response that counts.
  RXHTTPServiceTask(QString fileName, int goodResult)
      : fileName_(std::move(fileName)), goodResult_(goodResult) {}

  virtual void addToForm(QJsonObject& form, const QVariantMap& stored) const = 0;
  virtual void apply(const QVariantMap& response) const = 0;

 private:
  void run();
  void handleResponse(const QByteArray& body);
  bool isGood(const QVariantMap& response) const;
  void adopt(const QVariantMap& response);
  void retryTimer(bool failed);
  void startUpdateTimer(double seconds);

  const QString fileName_;
  const int goodResult_;
  QVariantMap stored_;
  double retryTime_ = 86'400;
  bool hadRetry_ = false;
  platform::Timer timer_;
};

/// Whether the library's own DNS is used. Shared.
class RXHTTPConfigTask final : public RXHTTPServiceTask {
 public:
  RXHTTPConfigTask() : RXHTTPServiceTask("RXHTTPConfig", 0) {}

 private:
  void addToForm(QJsonObject& form, const QVariantMap& stored) const override;
  void apply(const QVariantMap& response) const override;
};

/// The hosts that it resolves. Shared.
class RXHTTPWhiteListTask final : public RXHTTPServiceTask {
 public:
  RXHTTPWhiteListTask() : RXHTTPServiceTask("RXHTTPWhiteList", 1) {}

 private:
  void addToForm(QJsonObject& form, const QVariantMap& stored) const override;
  void apply(const QVariantMap& response) const override;
};

}  // namespace webnet
