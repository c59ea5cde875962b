#include "sdk/analytics/TallyoBaseInterface.h"

#include "base/Clock.h"
#include "base/Inflate.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "platform/events/Application.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/net/HttpClient.h"
#include "platform/net/TrustedUrl.h"
#include "sdk/analytics/TallyoEventStore.h"
#include "sdk/tagged/Packing.h"

namespace {

constexpr int kBatchSize = 50;
constexpr double kUploadDelaySeconds = 60;

/// All of it but the queue itself belongs to the queue.
struct Analytics {
  static void run(std::function<void(Analytics&)> work, double afterSeconds = 0) {
    base::shared<Analytics>()->queue.after(
        afterSeconds, [work = std::move(work)] { work(*base::shared<Analytics>()); });
  }

  void enable() {
    isEnabled = true;
    observer.observe(platform::kApplicationDidEnterBackground,
                     [](const platform::Notification&) { run(&Analytics::upload); });
    planUpload();
  }

  /// No timer runs while there is nothing to send.
  void planUpload() {
    if (std::exchange(isPlanned, true)) return;
    run(
        [](Analytics& self) {
          self.isPlanned = false;
          self.upload();
        },
        kUploadDelaySeconds);
  }

  void upload() {
    const QString url = platform::deploymentText("analytics.url");
    if (isUploading || !platform::isTrustedUrl(url)) return;
    const TallyoEventStore::Page page = store.oldest(kBatchSize);
    if (page.lastRow == 0) return;
    const tallyo::Batch batch{
        appKey, channelId,
        platform::Bundle::main()->text("CFBundleShortVersionString").toStdString(),
        platform::deviceIdentifier().toStdString(), page.events};
    const std::string body = base::deflate(qelkel::pack(batch), base::Packing::gzip);
    isUploading = true;
    platform::HttpClient().fetch(
        {.method = "POST",
         .url = url,
         .body = QByteArray::fromStdString(body),
         .followRedirects = false,
         .connectTo = gatewayIP},
        [page](const platform::HttpResponse& response, const platform::Error& error) {
          Analytics& self = *base::shared<Analytics>();
          self.isUploading = false;
          const bool arrived = !error && response.status == 200;
          const bool isDone = arrived && self.store.remove(page);
          isDone ? self.upload() : self.planUpload();
        },
        queue);
  }

  const platform::Queue queue{QStringLiteral("tallyo")};
  TallyoEventStore store;
  std::string appKey;
  std::string channelId;
  std::string userId;
  QString gatewayIP;
  bool isEnabled = false;
  bool isPlanned = false;
  bool isUploading = false;
  platform::Observer observer;
};

}  // namespace

void TallyoBaseInterface::setAppKey(const QString& appKey) {
  Analytics::run([appKey](Analytics& self) { self.appKey = appKey.toStdString(); });
}

void TallyoBaseInterface::setChannelId(const QString& channelId) {
  Analytics::run([channelId](Analytics& self) { self.channelId = channelId.toStdString(); });
}

void TallyoBaseInterface::setUserId(const QString& userId) {
  Analytics::run([userId](Analytics& self) { self.userId = userId.toStdString(); });
}

void TallyoBaseInterface::enableAnalytics(const QString& userId, const QString& gatewayIP) {
  Analytics::run([userId, gatewayIP](Analytics& self) {
    if (self.isEnabled) return;
    self.userId = userId.toStdString();
    self.gatewayIP = gatewayIP;
    self.enable();
  });
}

void TallyoBaseInterface::onUserAction(const QString& name, bool isSucceed, int64_t elapse,
                                       int64_t size, const QVariantMap& params) {
  Analytics::run([=, time = base::clock().wallMs()](Analytics& self) {
    if (!self.isEnabled || name.isEmpty()) return;
    tallyo::Event event{
        base::random().uuid(), time, self.userId, name.toStdString(), isSucceed, elapse, size};
    for (const auto& [key, value] : params.asKeyValueRange()) {
      event.params[key.toStdString()] = value.toString().toStdString();
    }
    self.store.add(event);
    self.planUpload();
  });
}
