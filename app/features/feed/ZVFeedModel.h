#pragma once

#include <QDateTime>
#include <QStringList>

#include "app/common/items/ItemSet.h"
#include "sdk/cloud/model/ModelTypes.h"

/// One section of the Recent tab: an entry of the feed with the items that it shows, or the summary
/// of the shared folders. Immutable; any thread.
class ZVFeedModel final : public platform::Model {
 public:
  using Ptr = std::shared_ptr<ZVFeedModel>;
  enum class Style { list = 0, share = 2, onePicture = 10, twoColumns = 11, threeColumns = 12 };

  /// The entry's folders, files and notes, without the `removed` ones. Null when none is left.
  static Ptr initWithFeed(const ZelvarFeedPtr& feed, const ItemSet& removed = {});
  /// Of the first folder that has an operation to report; null when there is none.
  static Ptr initWithShareDirs(const ZelvarDirList& dirs);
  /// "今天", "昨天", "7月15日" or "15年7月15日"; null for an invalid date.
  static QString dateFormattedStringWithDate(const QDateTime& date);

  /// Null for the shared folders.
  const ZelvarFeedPtr& feed() const { return feed_; }
  const ListSection& feedDatas() const { return feedDatas_; }
  uint64_t numberOfTotalItems() const { return numberOfTotalItems_; }
  /// Those of the entry that the section does not carry.
  uint64_t numberOfMoreItems() const { return numberOfTotalItems_ - feedDatas_.size(); }
  bool showMoreItemNum() const { return numberOfMoreItems() > 0; }
  bool isNewThanFeed(const ZVFeedModel& other) const { return feedTimeMs_ > other.feedTimeMs_; }

  /// Worked out at each call, so that it follows the clock past midnight.
  QString dayText() const;
  const QString& sectionDesc() const { return sectionDesc_; }
  /// The day and the description.
  QString formatedSectionTitle() const;

  Style sectionStyle() const { return sectionStyle_; }
  bool isListStyle() const { return sectionStyle_ == Style::list || sectionStyle_ == Style::share; }
  int columnCount() const;
  /// In pixels.
  int thumbSize() const;

  // The shared folders only
  static QString shareTitle() { return "好友共享的动态"; }
  const QString& shareDetail() const { return shareDetail_; }
  /// Up to four, all different.
  const QStringList& shareAvatarUrls() const { return shareAvatarUrls_; }

 private:
  ZelvarFeedPtr feed_;
  ListSection feedDatas_;
  uint64_t numberOfTotalItems_ = 0;
  int64_t feedTimeMs_ = 0;
  QString sectionDesc_;
  Style sectionStyle_ = Style::list;
  QString shareDetail_;
  QStringList shareAvatarUrls_;
};
