#include "app/services/tasks/notes/NotePictures.h"

#include <QJsonDocument>

#include "app/common/LogModules.h"
#include "app/common/files/Coding.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/common/text/Links.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/ZVLoginManager.h"
#include "base/Process.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/net/TrustedUrl.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

using platform::deploymentText;
using platform::Error;
using platform::HttpResponse;

namespace {

constexpr base::Millis kTimeout{10'000};
constexpr int kBadResponse = -1011;

Error noAddress() {
  return {.domain = "notePic数据异常，url可能为空!", .code = -11};
}

/// Null when there is none that the session's ticket may be sent to.
QString uploadAddress(const QString& host, const QString& picId) {
  const QString scheme = deploymentText("notes.picture_scheme");
  const QString address = QString("%1://%2/pic_uploader.fcg?pid=%3")
                              .arg(scheme.isEmpty() ? "https" : scheme, host, urlEncode(picId));
  if (!host.isEmpty() && platform::isTrustedUrl(address)) return address;
  platform::logError(
      kModuleNone,
      QString("笔记url转换出错! host:%1 picId:%2 sUploadURL:%3").arg(host, picId, address));
  return {};
}

Error errorOf(const HttpResponse& response, const Error& transport) {
  const bool isJson = response.body.isEmpty() || !QJsonDocument::fromJson(response.body).isNull();
  if (!transport && response.status / 100 == 2 && isJson) return {};
  const Error error =
      transport ? transport : Error{.domain = platform::kHttpErrorDomain, .code = kBadResponse};
  platform::logError(kModuleNone, QString("Error: %1 ***** %2")
                                      .arg(QString::fromUtf8(response.body.left(200)),
                                           QString::number(error.code)));
  return error;
}

void readFacts(ZelvarNotePic& picture) {
  const QSizeF size = ZVFileUtils::sizeOfImagePath(picture.localPath());
  const ZVFileUtils::Md5 content = ZVFileUtils::getMd5(picture.localPath());
  picture.setPicWidth(static_cast<uint32_t>(size.width()));
  picture.setPicHeigth(static_cast<uint32_t>(size.height()));
  picture.setPicSize(static_cast<uint32_t>(content.fileSize));
  if (!content.md5.isNull()) picture.setPicMd5(hexStringToBinary(content.md5));
}

}  // namespace

ZelvarNotePicList NotePictures::localPicturesOf(const ZelvarNote& note) {
  ZelvarNotePicList pictures = note.htmlText() ? note.htmlText()->notePics() : ZelvarNotePicList();
  pictures.removeIf([](const ZelvarNotePicPtr& each) { return each->localPath().isEmpty(); });
  return pictures;
}

bool NotePictures::isLocalPicture(const QString& path) {
  return path == ZVFileUtils::noteImageCachePathWithName(ZVFileUtils::nameOfImagePath(path));
}

NotePictures::~NotePictures() {
  for (const auto& call : calls_) call->abandon();
}

QString NotePictures::cookieHeader(const QString& host) {
  const auto& login = ZVLoginManager::sharedInstance();
  const bool isChatApp = login->loginType() == ZVLoginType::gabblo;
  const QByteArray ticket = isChatApp ? login->gabbloTicket() : login->skeyData();
  if (host.isEmpty() || (isChatApp && ticket.isNull())) return {};
  if (ticket.isNull()) platform::logError(kModuleNone, "skey is nil now!");
  return QString("vt=%1; vi=%2; uin=%3; appid=%4")
      .arg(isChatApp ? "1002" : "1", isChatApp ? co_hexString(ticket) : QString::fromUtf8(ticket),
           login->uid(), QString::number(platform::deployment()->number("notes.appid")));
}

void NotePictures::uploadPhotos(const ZelvarNotePicList& pictures, Completion completion) {
  completion_ = std::move(completion);
  for (const ZelvarNotePicPtr& picture : pictures) {
    const QString path = picture->localPath();
    if (!platform::files::isFile(path) || platform::files::size(path) == 0) continue;
    readFacts(*picture);
    lastPics_ << picture;
  }
  if (lastPics_.isEmpty()) return end({});
  // After any other error the pictures have no address, which fails them.
  base::shared<ZelvarSDK>()->checkUploadNote(
      lastPics_, [weak = weak_from_this(), queue = queue_](const auto&, const Error& error) {
        queue.async([weak, error] {
          const auto self = weak.lock();
          if (!self) return;
          error.code == ZelvarErrorCode::cloudIsFull ? self->end(error) : self->checked();
        });
      });
}

void NotePictures::checked() {
  lastPics_.removeIf([](const ZelvarNotePicPtr& picture) { return picture->fastFlag() != 0; });
  if (lastPics_.isEmpty()) return end({});
  for (const ZelvarNotePicPtr& picture : lastPics_) {
    if (const Error error = uploadPhoto(picture)) return end(error);
  }
}

Error NotePictures::uploadPhoto(const ZelvarNotePicPtr& picture) {
  if (picture->picUrl().isEmpty()) {
    platform::logInfo(kModuleNone, QString("上传笔记图片出现数据异常！notePic:%1 url:%2")
                                       .arg(picture->localPath(), picture->picUrl()));
    return noAddress();
  }
  const QString host = deploymentText("notes.picture_host");
  const QString address = uploadAddress(host, picture->picId());
  if (address.isNull()) return noAddress();
  const auto bytes = platform::files::read(picture->localPath());
  if (!bytes || bytes->isEmpty()) return {.domain = "获取本地图片数据失败!", .code = -10};

  platform::HttpRequest request{.method = "POST",
                                .url = address,
                                .headers = {{"Content-Type", "image/jpeg"}},
                                .body = *bytes,
                                .silence = kTimeout,
                                .followRedirects = false};
  if (const QString cookie = cookieHeader(host); !cookie.isNull()) {
    request.headers.append({"Cookie", cookie.toUtf8()});
  }
  calls_.push_back(platform::HttpClient().fetch(
      request,
      [weak = weak_from_this(), picture](const HttpResponse& response, const Error& error) {
        if (const auto self = weak.lock()) self->photoEnded(picture, errorOf(response, error));
      },
      queue_));
  return {};
}

void NotePictures::photoEnded(const ZelvarNotePicPtr& picture, const Error& error) {
  lastPics_.removeOne(picture);
  if (error || lastPics_.isEmpty()) end(error);
}

void NotePictures::end(const Error& error) {
  if (const Completion completion = std::exchange(completion_, nullptr)) completion(error);
}
