#include <QDirIterator>

#include "app/shared/filelist/ZVBaseTypeViewController.h"
#include "app/shell/ShownPage.h"
#include "app/shell/tests/ShellTest.h"
#include "base/Files.h"
#include "base/testing/Seeds.h"
#include "platform/events/Relaunch.h"
#include "platform/foundation/files/Folders.h"

namespace {

using namespace app::testing;

/// The files of the phone that hold the text, in their path or their content.
std::string filesWith(const Phone& phone, const QByteArray& text) {
  const QString root = QString::fromStdString(phone.folder());
  QStringList found;
  for (QDirIterator each(root, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
       each.hasNext();) {
    QFile file(each.next());
    const QString path = file.fileName().mid(root.size());
    if (path.contains(text) || (file.open(QFile::ReadOnly) && file.readAll().contains(text))) {
      found << path;
    }
  }
  return found.join(' ').toStdString();
}

/// Through the settings, up to the moment at which the program would be replaced.
void reset(World& world, Phone& phone) {
  const auto isRequested = std::make_shared<bool>();
  phone.run([&] {
    base::shared<platform::Observer>()->observe(platform::kRelaunchRequested,
                                                [=](const auto&) { *isRequested = true; });
  });
  for (const char* text : {"我", "设置", "恢复初始设置", "确定"}) {
    phone.driver().wait(3);
    phone.driver().tap(text);
  }
  EXPECT_TRUE(world.machine.runUntil([&] { return *isRequested; }, std::chrono::seconds(30)));
  phone.kill();
}

TEST_F(ShellTest, LinksOpenThePagesOfTheMeTab) {
  const std::pair<const char*, const char*> cases[] = {
      {"favorite", "收藏为空"}, {"recyclebin", "回收站为空"}, {"feedback", "请填写您的意见和建议"}};
  driver().wait(3);
  for (const auto& [host, text] : cases) {
    EXPECT_TRUE(open(QString("zelvar://") + host));
    driver().waitFor(text);
  }
}

TEST_F(ShellTest, AListThatALinkOpensOverTheSearchCanBeLeftAfterEditing) {
  driver().wait(3);
  for (const char* const link : {"zelvar://recyclebin", "zelvar://favorite"}) {
    EXPECT_TRUE(open("zelvar://search"));
    driver().wait(2);
    EXPECT_TRUE(open(link));
    driver().waitFor("关闭");
    phone->run([] {
      auto& list = dynamic_cast<ZVBaseTypeViewController&>(*shell::topViewController());
      list.setEditing(true, false);
      list.setEditing(false, false);
    });
    driver().wait(1);
    driver().tap("关闭");
    driver().wait(2);
  }
}

TEST(Reset, LeavesNothingOfTheUserButThePhotos) {
  base::testing::forSeeds(3, [](uint64_t seed) {
    World world(seed);
    world.addFile("private-plan.txt", "text");
    Phone& phone = world.addPhone(realApp({}, [] {
      platform::photos::PhotoLibrary::shared()->setAuthorization(
          platform::photos::Authorization::denied);
    }));
    const std::string photo = phone.get(platform::photosFolder).toStdString() + "/own.jpg";
    ASSERT_TRUE(base::replaceFile(photo, "an original"));
    phone.driver().wait(5);
    ASSERT_NE(filesWith(phone, "700100"), "");

    reset(world, phone);
    EXPECT_EQ(filesWith(phone, "700100"), "");
    EXPECT_EQ(filesWith(phone, "private-plan"), "");
    EXPECT_EQ(base::readFile(photo), "an original");
    phone.start();
    phone.driver().wait(3);
    EXPECT_FALSE(phone.isSignedIn());
  });
}

}  // namespace
