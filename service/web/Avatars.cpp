#include <QGuiApplication>
#include <QPainter>
#include <algorithm>

#include "sdk/cloud/protocol/account.pb.h"
#include "service/account/CloudCaller.h"
#include "service/account/Links.h"
#include "service/web/Responses.h"
#include "service/web/Services.h"

namespace service {
namespace {

constexpr int kAvatarSide = 240;

/// Light enough for white letters to stand out, and another one for each neighbouring number.
QColor avatarColor(uint64_t user) {
  constexpr uint64_t kHueStep = 137;
  return QColor::fromHsl(static_cast<int>(user * kHueStep % 360), 120, 130);
}

/// The first letter; of a phone number, whose beginning many share, the last two digits.
QString avatarText(const QString& name) {
  if (std::ranges::none_of(name, [](QChar each) { return each.isLetter(); })) return name.right(2);
  return name.left(name.front().isHighSurrogate() ? 2 : 1).toUpper();
}

QImage drawAvatar(uint64_t user, const QString& name) {
  QImage image(kAvatarSide, kAvatarSide, QImage::Format_RGB32);
  image.fill(avatarColor(user));
  // Qt keeps the fonts with the application, which tests of single servers do without.
  if (qGuiApp && !name.isEmpty()) {
    QPainter painter(&image);
    QFont font;
    font.setPixelSize(kAvatarSide / 2);
    painter.setFont(font);
    painter.setPen(Qt::white);
    painter.drawText(image.rect(), Qt::AlignCenter, avatarText(name));
  }
  return image;
}

base::HttpResponse sendAvatar(Cloud& cloud, const base::HttpRequest& request) {
  const auto user = cloud.avatarOwner(request.path());
  if (!user || !cloud.hasUser(*user)) return {.status = 404};
  const auto account =
      CloudCaller(cloud, *user)
          .ask<zelvar::DiskUserInfoGetMsgRsp>(2201, zelvar::DiskUserInfoGetMsgReq());
  return png(drawAvatar(*user, QString::fromStdString(account.nickname())));
}

void addAvatars(Web& web) {
  web.addForBrowsers(std::string(Links::kAvatars),
                     std::bind_front(sendAvatar, std::ref(web.context().cloud)));
}

}  // namespace

const WebService kAvatars{nullptr, addAvatars};

}  // namespace service
