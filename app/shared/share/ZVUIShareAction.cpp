#include "app/shared/share/ZVUIShareAction.h"

#include "app/common/LogModules.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Log.h"
#include "platform/ui/view/Drawing.h"

namespace {

using partners::App;
using partners::Destination;

const QString kShareFailed = QStringLiteral("分享失败");
constexpr int kNoLink = -1;

App appOf(Destination destination) {
  const bool isKX = destination == Destination::kxChat || destination == Destination::tovra;
  return isKX ? App::kx : App::gabblo;
}

/// partners::kSent when the app can take a request, else the reason.
int checkApp(App app) {
  if (!partners::isInstalled(app)) {
    partners::openStorePage(app);
    return partners::kNotInstalled;
  }
  if (!partners::supportsApi(app)) {
    platform::logError(kModuleNone,
                       app == App::kx ? "当前KX版本不支持分享" : "当前Gabblo版本不支持分享");
    return partners::kTooOld;
  }
  return partners::kSent;
}

platform::Error sendObject(Destination destination, const ZVShareObject& object) {
  if (object.url.isEmpty()) return {kShareFailed, kNoLink};
  const App app = appOf(destination);
  int code = checkApp(app);
  if (code == partners::kSent) {
    code = partners::send(destination, ZVUIShareAction::messageFor(destination, object));
  } else if (app == App::gabblo) {
    return {};  // only KX counts a missing or old app as an error
  }
  return code == partners::kSent ? platform::Error{} : platform::Error{kShareFailed, code};
}

}  // namespace

void ZVUIShareAction::shareTo(Destination destination, const ZelvarItemList& items,
                              Completion completion) {
  ZVMessageTip::loading();
  ZVShareObject::fetchShareObject(items, ZVShareObject::kLink | ZVShareObject::kImageData,
                                  [=](const ZVShareObject& object, platform::Error error) {
                                    ZVMessageTip::hide(true);
                                    if (!error) error = sendObject(destination, object);
                                    if (error)
                                      ZVMessageTip::error(cloudErrorDesc(error, kShareFailed));
                                    if (completion) completion(error);
                                  });
}

partners::Message ZVUIShareAction::messageFor(Destination destination,
                                              const ZVShareObject& object) {
  partners::Message message{.thumbData = ui::pngFile(object.thumb)};
  if (destination == Destination::gabbloTimeline) {
    message.title = object.detail;
  } else {
    message.title = object.title;
    message.description = object.detail;
  }
  if (object.singlePhoto() && destination != Destination::tovra) {
    message.imageData = object.imageData;
  } else {
    message.url = object.url;
  }
  return message;
}
