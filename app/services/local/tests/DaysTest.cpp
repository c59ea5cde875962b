#include <gtest/gtest.h>

#include "app/services/local/ZVAlbumFileListHandleForIPhone.h"
#include "platform/foundation/text/Dates.h"

namespace {

ZVAssetInfoPtr asset(const QString& taken, ZVAssetInfo::Type type = ZVAssetInfo::Type::image) {
  auto facts = std::make_shared<platform::photos::Asset>();
  facts->mediaType = type;
  facts->creationDate = QDateTime::fromString(taken, Qt::ISODate);
  facts->modificationDate = platform::now();  // copied today
  return ZVAssetInfo::assetInfoWithPHAsset(facts);
}

TEST(Days, BeginAtThePhonesMidnightAndNameOnlyOtherYears) {
  const QString year = QString::number(platform::now().date().year());
  const ZVAssetInfoPtr before = asset("2015-03-07T23:59:59");
  const ZVAssetInfoPtr midnight = asset("2015-03-08T00:00:00");
  const ZVAssetInfoPtr noon = asset("2015-03-08T12:00:00");
  const ZVAssetInfoPtr video = asset("2016-01-01T08:00:00", ZVAssetInfo::Type::video);
  const ZVAssetInfoPtr recent = asset(year + "-01-02T08:00:00");
  const ZVAssetInfoPtr undated = asset({});
  const ZVAssetInfoList all{midnight, undated, video, before, recent, noon};

  const auto days = ZVAlbumFileListHandleForIPhone(all, ZVAssetFilterType::images).fileList();
  EXPECT_EQ(days.titles, (QStringList{"01月02日", "2015年03月08日", "2015年03月07日", " "}));
  EXPECT_EQ(days.sections,
            (std::vector<ZVAssetInfoList>{{recent}, {noon, midnight}, {before}, {undated}}));
  EXPECT_EQ(ZVAlbumFileListHandleForIPhone(all, ZVAssetFilterType::videos).fileList().sections,
            std::vector<ZVAssetInfoList>{{video}});
}

}  // namespace
