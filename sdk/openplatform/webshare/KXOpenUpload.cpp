#include "sdk/openplatform/webshare/KXOpenUpload.h"

#include <QJsonDocument>

#include "platform/net/TrustedUrl.h"
#include "platform/ui/view/Drawing.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/common/MwApiTool.h"
#include "sdk/openplatform/config/MWDataReport.h"
#include "sdk/openplatform/http/MultipartBody.h"
#include "sdk/openplatform/objects/KXApiDatastore.h"

using namespace openplatform;

namespace {

constexpr auto kShareBoundary = "cC1122iAaB0xlJc";
constexpr double kDefaultQuality = 0.4;
constexpr int kDefaultSeconds = 90;
constexpr int kUploadReport = 24;

}  // namespace

void KXOpenUpload::postUploadImage(const Fields& options, Completion completion) {
  MarvaneRequest::cancel(connection_);
  options_ = options;
  completion_ = std::move(completion);
  if (!uploadImageData.isEmpty() || !uploadImageUrl.isValid()) return httpPost();
  connection_ = MarvaneRequest::connectWithRequest(
      {.url = uploadImageUrl.text()}, weakly([this](const auto& response, const auto& error) {
        if (!error && response.status == 200) uploadImageData = response.body;
        httpPost();
      }));
}

void KXOpenUpload::cancelUpload() {
  MarvaneRequest::cancel(connection_);
  completion_ = {};
  uploadImageData = {};
  uploadImageUrl = {};
}

void KXOpenUpload::httpPost() {
  if (uploadImageData.isEmpty()) return fail(-8001, "upload data empty", 200);
  connection_ = MarvaneRequest::connectWithRequest(
      requestFor(compressImage()), weakly(std::bind_front(&KXOpenUpload::loaded, this)));
}

QByteArray KXOpenUpload::compressImage() const {
  if (uploadImageData.startsWith("GIF")) return uploadImageData;
  const ui::Image image = ui::Image::decoded(uploadImageData);
  if (!image) return uploadImageData;
  const double quality = options_.value("quality").toDouble();
  return ui::jpegFile(image, quality > 0 && quality <= 1 ? quality : kDefaultQuality);
}

platform::HttpRequest KXOpenUpload::requestFor(const QByteArray& image) const {
  Fields fields = MwApiTool::SDKInfo();
  fields.insert({{"appid", KXApiDatastore::instance().appId},
                 {"openid", options_["openid"]},
                 {"accesstoken", options_["access_token"]}});
  if (options_.contains("upload_opts")) fields["upload_opts"] = options_["upload_opts"];
  MultipartBody body(kShareBoundary);
  for (const auto& [name, value] : fields.asKeyValueRange()) body.addText(name, value);
  const QString fileName = options_["openid"] + QString("_%1_image.jpg.jpg").arg(nextUploadId_);
  body.addFile("share_image", fileName, "image/jpg", image);

  const QString wished = platform::percentDecoded(options_["url"]);
  const int seconds = options_["timeout"].toInt();
  return {
      .method = "POST",
      .url = platform::isTrustedUrl(wished)
                 ? wished
                 : address(Service::share, "/cgi-bin/mwconn_share/upload_share_image"),
      .headers = {{"Content-Type", body.contentType()}},
      .body = body.closed(),
      .silence = std::chrono::seconds(seconds >= 30 && seconds <= 300 ? seconds : kDefaultSeconds)};
}

void KXOpenUpload::loaded(const platform::HttpResponse& response, const platform::Error& error) {
  if (error) {
    const QString reason =
        error.text.isEmpty() ? QString("%1 %2").arg(error.domain).arg(error.code) : error.text;
    return fail(error.code, reason, response.status == 0 ? 200 : response.status);
  }
  if (response.body.isEmpty()) return fail(-8002, "upload error response", response.status);
  const QVariant answer = QJsonDocument::fromJson(response.body).toVariant();
  if (!answer.isValid()) return fail(-8003, "upload error json", response.status);
  finish(answer, answer.toMap().value("retcode").toString() == "0");
}

void KXOpenUpload::fail(int code, const QString& message, int httpCode) {
  finish(QVariantMap{{"retcode", QString::number(code)},
                     {"msg", message},
                     {"httpcode", QString::number(httpCode)}},
         false);
}

void KXOpenUpload::finish(const QVariant& data, bool succeeded) {
  connection_ = nullptr;
  QVariantMap result{{"data", data}};
  if (options_.contains("context")) result["context"] = options_["context"];
  MWDataReport::cgiStatisticReport(succeeded ? 0 : 1, kUploadReport);
  std::exchange(completion_, {})(result);
}
