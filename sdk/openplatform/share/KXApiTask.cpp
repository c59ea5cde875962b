#include "sdk/openplatform/share/KXApiTask.h"

#include "base/Process.h"
#include "platform/foundation/queues/Timer.h"
#include "platform/ui/Object.h"
#include "platform/ui/view/Drawing.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/http/MarvaneRequest.h"
#include "sdk/openplatform/share/KXApi.h"
#include "sdk/openplatform/share/KXOpenApiUtility.h"

using namespace openplatform;
using platform::HttpRequest;

namespace {

constexpr double kPreviewSeconds = 5;
constexpr double kPresenceSeconds = 60;
constexpr QSize kUploadedPreview{140, 140};

/// The one task that runs.
class Slot : public ui::Object {
 public:
  /// Gets the answer's body; none after a failure or the time limit.
  using Finished = std::function<void(const std::optional<QByteArray>&)>;

  static void post(const HttpRequest& request, double seconds, const Finished& finished) {
    platform::Queue::main().async([=] { base::shared<Slot>()->run(request, seconds, finished); });
  }

 private:
  void run(const HttpRequest& request, double seconds, const Finished& finished) {
    if (finished_) return finished(std::nullopt);
    finished_ = finished;
    timeout_.once(seconds, [this] { finish(std::nullopt); });
    connection_ = MarvaneRequest::connectWithRequest(
        request, weakly([this](const auto& response, const auto& error) {
          finish(error ? std::nullopt : std::optional(response.body));
        }));
  }

  void finish(const std::optional<QByteArray>& body) {
    timeout_.cancel();
    MarvaneRequest::cancel(connection_);
    std::exchange(finished_, {})(body);
  }

  Finished finished_;
  MarvaneRequest::Connection connection_;
  platform::Timer timeout_;
};

void resendShareMessage(KXApiMessage message) {
  message.isAssociatedWithTask = true;
  KXApi::sendMessage(message);
}

}  // namespace

void KXApiTask::downloadPreview(const KXApiMessage& message) {
  const auto link = std::dynamic_pointer_cast<KXApiURLObject>(message.object);
  if (!link || !link->previewImageURL.isValid()) return;
  const MarvaneRequest request{link->previewImageURL.text()};
  Slot::post(request.httpRequest(), kPreviewSeconds, [=](const auto& body) {
    if (body && ui::Image::decoded(*body, kUploadedPreview.width())) link->previewImageData = *body;
    resendShareMessage(message);
  });
}

void KXApiTask::uploadPreview(const KXApiMessage& message) {
  const auto link = std::dynamic_pointer_cast<KXApiURLObject>(message.object);
  if (!link || link->previewImageData.isNull()) return;
  const ui::Image image = ui::Image::decoded(link->previewImageData);
  if (!image) {
    link->previewImageData = {};
    return platform::Queue::main().async([message] { resendShareMessage(message); });
  }
  const QByteArray jpeg =
      ui::jpegFile(ui::Image(scaledToFill(image.pixels(), kUploadedPreview)), 0.8);
  const MarvaneRequest request{
      address(Service::share, "/kxsarvoopen/upload_share_image"), "POST", {{"share_image", jpeg}}};
  Slot::post(request.httpRequest(), kPreviewSeconds, [=](const auto& body) {
    const QVariantMap answer = MarvaneRequest::parseJsonResponse(body.value_or("")).result.toMap();
    const platform::Url uploaded(answer["result"].toMap()["url"].toString());
    if (uploaded.isValid()) link->previewImageURL = uploaded;
    resendShareMessage(message);
  });
}

void KXApiTask::getKXUinOnlineStatues(const QStringList& uins,
                                      std::function<void(const QMap<QString, bool>&)> answered) {
  const HttpRequest request{.url = KXOpenApiUtility::urlStringWithKXUinsArray(uins)};
  Slot::post(request, kPresenceSeconds, [=](const auto& body) {
    if (body) answered(KXOpenApiUtility::dictionaryWithReturnString(*body, uins));
  });
}

QImage KXApiTask::scaledToFill(const QImage& image, QSize size) {
  const QSize kept = image.size().boundedTo(size);
  const QImage scaled =
      kept == size ? image.scaled(size, Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation)
                   : image;
  return scaled.copy((scaled.width() - kept.width()) / 2, (scaled.height() - kept.height()) / 2,
                     kept.width(), kept.height());
}
