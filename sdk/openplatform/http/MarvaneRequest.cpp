#include "sdk/openplatform/http/MarvaneRequest.h"

#include <QJsonDocument>
#include <QStringDecoder>

#include "platform/foundation/text/Text.h"
#include "platform/ui/view/Drawing.h"
#include "sdk/openplatform/common/URLTools.h"
#include "sdk/openplatform/http/MultipartBody.h"

using namespace openplatform;
using platform::Error;
using platform::HttpRequest;
using platform::HttpResponse;

namespace {

constexpr auto kUploadBoundary = "od2ER5ioefd682HE14eh2n82n9M7rEu2nH85XQY1";
constexpr double kJpegQuality = 0.4;
constexpr auto kErrorDomain = "marvaneErrDomain";
constexpr int kRefused = 10000;

bool isFile(const QVariant& value) {
  return value.typeId() == QMetaType::QByteArray || value.typeId() == QMetaType::QImage;
}

QString queryOf(QVariantMap params) {
  params.removeIf([](QVariantMap::iterator entry) { return isFile(*entry); });
  return joinQuery(fieldsOf(params));
}

MultipartBody generatePostBody(QVariantMap params) {
  QString fileName = params.take("filename").toString();
  if (fileName.isEmpty()) fileName = "picture";
  MultipartBody body(kUploadBoundary);
  for (const auto& [key, value] : params.asKeyValueRange()) {
    if (!isFile(value)) body.addText(key, value.toString());
  }
  for (const auto& [key, value] : params.asKeyValueRange()) {
    if (!isFile(value)) continue;
    const QByteArray bytes = value.typeId() == QMetaType::QImage
                                 ? ui::jpegFile(ui::Image(value.value<QImage>()), kJpegQuality)
                                 : value.toByteArray();
    body.addFile(key, fileName, "image/jpeg", bytes);
  }
  return body;
}

Error refusal(int code, const QVariantMap& details) {
  return {kErrorDomain, code, details.value("error_msg").toString(), details};
}

}  // namespace

HttpRequest MarvaneRequest::httpRequest() const {
  HttpRequest request{.method = method,
                      .url = method == "GET" ? serializeURL(url, params) : url,
                      .headers = {{"User-Agent", "MarvaneSarvo"}}};
  const QString uin = platform::percentEncoded(params.value("uin").toString(), "@*+/=");
  const QString skey = platform::percentEncoded(params.value("skey").toString(), "@*+/=");
  if (!uin.isEmpty() && !skey.isEmpty()) {
    request.headers.append(
        {"Cookie", QString("_uin=%1;_oskey=%2;uin=%1;skey=%2;").arg(uin, skey).toUtf8()});
  }
  if (method != "POST") return request;
  if (std::ranges::any_of(params, isFile)) {
    const MultipartBody body = generatePostBody(params);
    request.headers.append({"Content-Type", body.contentType()});
    request.body = body.closed() + "\r\n";
  } else {
    request.body = queryOf(params).toUtf8();
  }
  return request;
}

MarvaneRequest::Connection MarvaneRequest::connect(const MarvaneRequest& request, Loaded loaded,
                                                   Progress progress) {
  return connectWithRequest(request.httpRequest(), std::move(loaded), std::move(progress));
}

MarvaneRequest::Connection MarvaneRequest::connectWithRequest(const HttpRequest& request,
                                                              Loaded loaded, Progress progress) {
  if (!loaded) loaded = [](const HttpResponse&, const Error&) {};
  if (!progress) return platform::HttpClient().fetch(request, loaded, platform::Queue::main());
  const auto answer = std::make_shared<HttpResponse>();
  return platform::HttpClient().start(
      request,
      {.response = [answer](const HttpResponse& response) { *answer = response; },
       .data = [answer](const QByteArray& piece) { answer->body += piece; },
       .sent = std::move(progress),
       .end = [answer, loaded = std::move(loaded)](const Error& error) { loaded(*answer, error); }},
      platform::Queue::main());
}

void MarvaneRequest::cancel(Connection& connection) {
  if (const Connection running = std::exchange(connection, nullptr)) running->abandon();
}

QString MarvaneRequest::serializeURL(const QString& url, const QVariantMap& params) {
  return url + (url.contains('?') ? '&' : '?') + queryOf(params);
}

MarvaneRequest::Parsed MarvaneRequest::parseJsonResponse(const QByteArray& body) {
  if (body == "true") return {QVariantMap{{"result", "true"}}};
  if (body == "false") {
    return {{}, refusal(kRefused, {{"error_msg", "This operation can not be completed"}})};
  }
  const QVariant result = QJsonDocument::fromJson(textOf(body).toUtf8()).toVariant();
  const QVariantMap object = result.toMap();
  if (object.contains("error")) return {{}, refusal(kRefused, object)};
  if (object.contains("error_code")) return {{}, refusal(object["error_code"].toInt(), object)};
  if (object.contains("error_msg") || object.contains("error_reason")) {
    return {result, refusal(kRefused, object)};
  }
  return {result};
}

QString MarvaneRequest::textOf(const QByteArray& body) {
  const QString text = platform::textFromUtf8(body);
  return text.isNull() ? QString(QStringDecoder("GB18030").decode(body)) : text;
}
