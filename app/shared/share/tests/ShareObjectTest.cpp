#include "app/services/account/ZVUserManager.h"
#include "app/shared/share/ZVUIShareAction.h"
#include "app/shared/share/tests/ShareTest.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace {

class ShareObjectTest : public ShareTest {
 protected:
  /// Waits long enough for every step to end, and expects one answer.
  std::pair<ZVShareObject, Error> fetch(const ZelvarItemList& items, int parts) {
    std::vector<std::pair<ZVShareObject, Error>> answers;
    phone.run([&] {
      ZVShareObject::fetchShareObject(items, parts, [&](const auto& object, const Error& e) {
        answers.emplace_back(object, e);
      });
    });
    driver.wait(61);
    EXPECT_EQ(answers.size(), 1u);
    return answers.at(0);
  }
};

TEST_F(ShareObjectTest, DescribesTheItems) {
  const auto document = made("plan.doc");
  document->setSize(1536);
  const auto photo = made("a.jpg");
  const auto folder = made<ZelvarDir>("trip");
  const auto note = made<ZelvarNote>("ideas");
  const QString user = phone.get([] { return ZVUserManager::sharedInstance()->user()->name(); });
  const QString x19(19, 'x');
  const std::pair<ZelvarItemList, QString> cases[] = {
      {{document}, "plan.doc \n文件大小: 1.5KB"},
      {{photo}, "a.jpg"},
      {{note}, "ideas"},
      {{folder}, "trip"},
      {{photo, photo}, user + "的2张照片"},
      {{made("a.mp4"), made("b.mov")}, "a.mp4等2个视频"},
      {{folder, folder}, "trip等2个文件夹"},
      {{made<ZelvarDir>("b.jpg"), photo}, "b.jpg等2个文件"},
      {{note, document}, "ideas等2条笔记"},
      {{made(x19 + "y.docx"), photo, folder}, x19 + "y...等3个文件"},
      {{made(x19 + "😀.doc"), photo}, x19 + "...等2个文件"},
  };
  for (const auto& [items, detail] : cases) {
    const auto [object, error] = fetch(items, 0);
    EXPECT_FALSE(error);
    EXPECT_EQ(object.detail.toStdString(), detail.toStdString());
    EXPECT_TRUE(object.thumb) << detail.toStdString();
  }
}

TEST_F(ShareObjectTest, APhotoGoesAsAPictureAndSeveralAsALink) {
  using partners::Destination;
  const ZelvarItemPtr photo = addPhoto("lake.jpg");
  const auto [one, error] = fetch({photo}, ZVShareObject::kLink | ZVShareObject::kImageData);
  ASSERT_FALSE(error);
  EXPECT_EQ(one.thumb.pixels().size(), QSize(192, 192));
  EXPECT_EQ(QImage::fromData(one.imageData).size(), QSize(640, 480));
  EXPECT_TRUE(pageAt(one.url).contains("lake.jpg"));

  for (const auto to :
       {Destination::kxChat, Destination::gabbloChat, Destination::gabbloTimeline}) {
    EXPECT_EQ(ZVUIShareAction::messageFor(to, one).imageData, one.imageData);
  }
  EXPECT_EQ(ZVUIShareAction::messageFor(Destination::tovra, one).url, one.url);
  const ZVShareObject two = fetch({photo, addPhoto("hill.jpg")}, 3).first;
  const auto card = ZVUIShareAction::messageFor(Destination::gabbloTimeline, two);
  EXPECT_TRUE(card.imageData.isEmpty());
  EXPECT_EQ(card.title, two.detail);
  EXPECT_TRUE(pageAt(card.url).contains("hill.jpg"));
}

TEST_F(ShareObjectTest, EndsOnceWithTheFirstError) {
  EXPECT_EQ(fetch({}, 3).second.domain, "文件列表为空");

  const ZelvarItemPtr file = addFile("plan.txt");
  EXPECT_EQ(fetch(ZelvarItemList(101, file), 1).second.text, "一次最多只支持分享100个文件(夹)");
  EXPECT_EQ(faults().count("12100"), 0u);
  EXPECT_FALSE(fetch(ZelvarItemList(100, file), 1).second);

  const ZelvarItemPtr broken = addFile("broken.jpg", "no picture");
  EXPECT_TRUE(fetch({broken}, ZVShareObject::kLink).first.thumb);
  EXPECT_EQ(fetch({broken}, 3).second.text, "获取图片数据超时");
  refuseNextLink();
  EXPECT_EQ(fetch({addPhoto("lake.jpg")}, 3).second.code, 987654);
}

}  // namespace
