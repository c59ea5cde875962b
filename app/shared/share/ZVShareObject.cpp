#include "app/shared/share/ZVShareObject.h"

#include <algorithm>

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/common/items/CloudItems.h"
#include "app/common/text/ShortTexts.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/ZVUserManager.h"
#include "app/shared/images/ItemPictures.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/view/Drawing.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "sdk/patch/runtime/Stubs.h"

namespace {

using platform::Error;
using platform::Queue;

constexpr int kMaxLinkItems = 100;
constexpr int kShortNameLength = 20;
constexpr int kThumbSize = 256;
constexpr double kThumbSeconds = 30;
constexpr int kImageSize = 640;
constexpr double kImageSeconds = 60;

ZelvarFilePtr asFile(const ZelvarItemPtr& item) {
  return std::dynamic_pointer_cast<ZelvarFile>(item);
}

bool allNamed(const ZelvarItemList& items, bool (*isOfKind)(const QString& name)) {
  return std::ranges::all_of(
      items, [&](const ZelvarItemPtr& item) { return asFile(item) && isOfKind(item->name()); });
}

QString shortName(const QString& name) {
  if (name.size() <= kShortNameLength) return name;
  const bool splitsPair = name[kShortNameLength - 1].isHighSurrogate();
  return name.left(kShortNameLength - (splitsPair ? 1 : 0)) + "...";
}

QString detailOf(const ZelvarItemList& items) {
  const QString name = items.first()->name();
  const ZelvarFilePtr file = asFile(items.first());
  if (items.size() == 1) {
    if (!file || isImageFile(*file) || isNote(*file)) return name;
    return name + " \n文件大小: " + formatFileSize(static_cast<int64_t>(file->size()));
  }
  const QString count = QString::number(items.size());
  if (allNamed(items, ZVFileUtils::isImageFile)) {
    const ZelvarUserPtr user = ZVUserManager::sharedInstance()->user();
    return (user ? user->name() : QString()) + "的" + count + "张照片";
  }
  const QString counted = shortName(name) + "等" + count;
  if (allNamed(items, ZVFileUtils::isVideoFile)) return counted + "个视频";
  if (std::ranges::all_of(items, &ZelvarItem::isDir)) return counted + "个文件夹";
  return counted + (file && file->type() == ZelvarFile::note ? "条笔记" : "个文件");
}

ui::Image resizedThumb(const ui::Image& image) {
  const QSize size = image.pixels().size();
  const int side = std::min(size.width(), size.height());
  const ui::Image square =
      clipImage(image, QRect((size.width() - side) / 2, (size.height() - side) / 2, side, side));
  return side <= kThumbSize ? square : changeToSize(square, {kThumbSize, kThumbSize});
}

/// Calls back once on main; with a null image after a failure or when the time is up.
void fetchImage(const ZelvarFile& file, double seconds, int size,
                std::function<void(const ui::Image&)> completion) {
  const auto waiting = std::make_shared<decltype(completion)>(std::move(completion));
  const auto finish = [waiting](const ui::Image& image) {
    if (const auto call = std::exchange(*waiting, nullptr)) call(image);
  };
  thumbWithSize(file, size, platform::onMain(finish));
  Queue::main().after(seconds, [finish] { finish({}); });
}

/// The steps of one fetch, which run side by side and keep it alive.
class Fetch : public std::enable_shared_from_this<Fetch> {
 public:
  Fetch(const ZelvarItemList& items, ZVShareObject::Completion completion)
      : object_{.items = items, .title = "我用Zelvar分享", .detail = detailOf(items)},
        completion_(std::move(completion)) {}

  void start(int parts) {
    if (parts & ZVShareObject::kLink) fillShareLink();
    fillThumbImage();
    if (parts & ZVShareObject::kImageData) fillImageData();
    stepEnded({});
  }

 private:
  void fillShareLink() {
    ++runningSteps_;
    ZVShareObject::fetchShareLink(object_.items,
                                  [self = shared_from_this()](const QString& link, const Error& e) {
                                    self->object_.url = link;
                                    self->stepEnded(e);
                                  });
  }

  void fillThumbImage() {
    const ZelvarFilePtr file = asFile(object_.items.first());
    if (!file) {
      object_.thumb = ui::Image::named("ico_folder_share_large");
    } else if (!isThumbType(*file)) {
      object_.thumb = isNote(*file) ? ZVFileUtils::listIconWithExtension("note", kThumbSize)
                                    : ZVFileUtils::getFileIcon(file->name(), kThumbSize);
    } else {
      ++runningSteps_;
      fetchImage(*file, kThumbSeconds, kThumbSize, [self = shared_from_this()](const auto& image) {
        self->object_.thumb =
            resizedThumb(image ? image : ZVFileUtils::getFileIcon("zelvar.normal", kImageSize));
        self->stepEnded({});
      });
    }
  }

  void fillImageData() {
    const ZelvarFilePtr photo = object_.singlePhoto();
    if (!photo) return;
    ++runningSteps_;
    fetchImage(*photo, kImageSeconds, kImageSize, [self = shared_from_this()](const auto& image) {
      if (!image) return self->stepEnded({"获取图片数据失败", -2, "获取图片数据超时"});
      self->object_.imageData = ui::jpegFile(image, 1.0);
      self->stepEnded({});
    });
  }

  void stepEnded(const Error& error) {
    if (--runningSteps_ > 0 && !error) return;
    if (auto completion = std::exchange(completion_, nullptr)) {
      platform::onMain(std::move(completion))(object_, error);
    }
  }

  ZVShareObject object_;
  ZVShareObject::Completion completion_;
  int runningSteps_ = 1;  // start() counts as one
};

}  // namespace

void ZVShareObject::fetchShareObject(const ZelvarItemList& items, int parts,
                                     Completion completion) {
  PATCHABLE_STATIC(ZVShareObject, fetchShareObject, items, parts, completion);
  if (items.isEmpty()) return completion({}, {"文件列表为空", -1});
  std::make_shared<Fetch>(items, std::move(completion))->start(parts);
}

void ZVShareObject::fetchShareLink(const ZelvarItemList& items, LinkCompletion completion) {
  PATCHABLE_STATIC(ZVShareObject, fetchShareLink, items, completion);
  const auto answer =
      platform::onMain([completion = std::move(completion)](const QString& link, const Error& e) {
        if (completion) completion(link, e);
      });
  if (items.size() > kMaxLinkItems) {
    const QString text = "一次最多只支持分享100个文件(夹)";
    return answer(QString(), Error{text, -1, text});
  }
  ZelvarDirList dirs;
  ZelvarFileList files;
  for (const ZelvarItemPtr& item : items) {
    if (auto dir = std::dynamic_pointer_cast<ZelvarDir>(item)) dirs << dir;
    if (auto file = asFile(item)) files << file;
  }
  base::shared<ZelvarSDK>()->checkShareDir(dirs, files, [answer](QString link, Error error) {
    if (error || link.isEmpty()) {
      platform::logError(kModuleNone,
                         QString("获取分享链接失败：%1 %2").arg(error.domain).arg(error.code));
    }
    if (ZelvarErrorMessage::isGone(error)) base::shared<ZelvarSDK>()->cloudChanged();
    answer(link, error);
  });
}

ZelvarFilePtr ZVShareObject::singlePhoto() const {
  return items.size() == 1 && allNamed(items, ZVFileUtils::isImageFile) ? asFile(items.first())
                                                                        : nullptr;
}

QString shareLinkErrorDesc(const Error& error) {
  return cloudErrorDesc(error, "获取分享链接失败");
}
