#include "app/features/feed/ZVFeedModel.h"

#include <QTimeZone>

#include "app/common/files/ZVFileUtils.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/cloud/model/ShareAlbumFeed.h"
#include "sdk/cloud/model/ShareAlbumRecentOp.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFeed.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace {

using Style = ZVFeedModel::Style;

constexpr qsizetype kMostAvatars = 4;

ListSection itemsOf(const ZelvarFeed& feed) {
  ListSection items;
  const auto add = [&](const auto& list) { items.insert(items.end(), list.begin(), list.end()); };
  if (const ZelvarFeedDetailPtr detail = feed.feedDetail()) {
    add(detail->dirList());
    add(detail->fileList());
    add(detail->noteList());
  }
  return items;
}

Style styleOf(const ListSection& items) {
  const auto first = items.front().as<ZelvarFile>();
  const bool isMedia =
      first && first->type() != ZelvarFile::note &&
      (ZVFileUtils::isImageFile(first->name()) || ZVFileUtils::isVideoFile(first->name()));
  if (!isMedia) return Style::list;
  if (items.size() == 1) return Style::onePicture;
  return items.size() == 2 || items.size() == 4 ? Style::twoColumns : Style::threeColumns;
}

QStringList avatarsOf(const ZelvarDir& dir) {
  QStringList urls;
  for (const ZelvarUserPtr& member : dir.userList()) {
    const QString url = member->logo();
    if (!url.isEmpty() && !urls.contains(url) && urls.size() < kMostAvatars) urls << url;
  }
  return urls;
}

}  // namespace

ZVFeedModel::Ptr ZVFeedModel::initWithFeed(const ZelvarFeedPtr& feed, const ItemSet& removed) {
  ListSection items = itemsOf(*feed);
  const uint64_t total = std::max<uint64_t>(
      uint64_t{feed->fileTotalNum()} + feed->dirTotalNum() + feed->noteTotalNum(), items.size());
  const size_t gone = std::erase_if(items, std::bind_front(&ItemSet::contains, &removed));
  if (items.empty()) return nullptr;

  const auto model = std::make_shared<ZVFeedModel>();
  model->feed_ = feed;
  model->sectionStyle_ = styleOf(items);
  model->feedDatas_ = std::move(items);
  model->numberOfTotalItems_ = total - gone;
  model->feedTimeMs_ = static_cast<int64_t>(feed->mtime());
  model->sectionDesc_ = feed->desc();
  return model;
}

ZVFeedModel::Ptr ZVFeedModel::initWithShareDirs(const ZelvarDirList& dirs) {
  const auto chosen = std::ranges::find_if(dirs, [](const ZelvarDirPtr& dir) {
    return dir->recentOp() && !dir->recentOp()->feedDesc().isEmpty();
  });
  if (chosen == dirs.end()) return nullptr;
  const ZelvarDirPtr& dir = *chosen;

  const auto summary = std::make_shared<ShareAlbumFeed>();
  summary->setCreateTime(
      QDateTime::fromSecsSinceEpoch(static_cast<int64_t>(dir->recentOp()->time() / 1000)));
  summary->setFeedDesc(dir->recentOp()->feedDesc());
  summary->setDir(dir);
  summary->setOwner(dir->createUser());

  const auto model = std::make_shared<ZVFeedModel>();
  model->sectionStyle_ = Style::share;
  model->feedDatas_ = {summary};
  model->numberOfTotalItems_ = 1;
  model->feedTimeMs_ = summary->createTime().toMSecsSinceEpoch();
  model->sectionDesc_ = "共享";
  model->shareDetail_ = summary->feedDesc();
  model->shareAvatarUrls_ = avatarsOf(*dir);
  return model;
}

QString ZVFeedModel::dateFormattedStringWithDate(const QDateTime& date) {
  if (!date.isValid()) return {};
  const QDateTime now = platform::now();
  const QDate day = date.toTimeZone(now.timeZone()).date();
  if (day == now.date()) return "今天";
  if (day == now.date().addDays(-1)) return "昨天";
  return platform::DateFormat::of(day.year() == now.date().year() ? "M月d日" : "yy年M月d日")
      ->text(date);
}

QString ZVFeedModel::dayText() const {
  return dateFormattedStringWithDate(QDateTime::fromMSecsSinceEpoch(feedTimeMs_, Qt::UTC));
}

QString ZVFeedModel::formatedSectionTitle() const {
  return sectionDesc_.isEmpty() ? dayText() : dayText() + ' ' + sectionDesc_;
}

int ZVFeedModel::columnCount() const {
  if (sectionStyle_ == Style::threeColumns) return 3;
  return sectionStyle_ == Style::twoColumns ? 2 : 1;
}

int ZVFeedModel::thumbSize() const {
  return sectionStyle_ == Style::onePicture || sectionStyle_ == Style::twoColumns ? 640 : 256;
}
