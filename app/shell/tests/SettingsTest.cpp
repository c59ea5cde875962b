#include <QDirIterator>

#include "app/account/CloudSettingManager.h"
#include "app/settings/me/ToolBoxTableViewController.h"
#include "app/shell/tests/ShellTest.h"
#include "platform/events/Relaunch.h"
#include "platform/foundation/Folders.h"

namespace {

using namespace app::testing;

class Settings : public ShellTest {
 protected:
  void amend(shell::Features& features) override {
    features.tabs[shell::Tab::me] = [] { return std::make_shared<ToolBoxTableViewController>(); };
  }
  void tap(const char* text) {
    driver().waitFor(text);
    driver().tap(text);
    driver().wait(1);
  }
  /// The files of the phone that hold the text, in their path or their content.
  QStringList filesWith(const QByteArray& text) {
    const QString root = QString::fromStdString(phone->folder());
    QStringList found;
    for (QDirIterator each(root, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
         each.hasNext();) {
      QFile file(each.next());
      const QString path = file.fileName().mid(root.size());
      if (path.contains(text) || (file.open(QFile::ReadOnly) && file.readAll().contains(text))) {
        found << path;
      }
    }
    return found;
  }
};

TEST_F(Settings, LinksOpenTheirPages) {
  const std::pair<const char*, const char*> cases[] = {
      {"favorite", "收藏为空"}, {"recyclebin", "回收站为空"}, {"feedback", "请填写您的意见和建议"}};
  driver().wait(3);
  for (const auto& [host, text] : cases) {
    EXPECT_TRUE(open(QString("zelvar://") + host));
    driver().waitFor(text);
  }
}

TEST_F(Settings, TheResetLeavesOnlyThePhotosAndThenAsksForARelaunch) {
  const QString photo = phone->get(platform::photosFolder) + "/own.jpg";
  ASSERT_TRUE(base::replaceFile(photo.toStdString(), "an original"));
  bool isRequested = false;
  phone->run([&] {
    base::shared<platform::Observer>()->observe(platform::kRelaunchRequested,
                                                [&](const auto&) { isRequested = true; });
    CloudSettingManager::sharedManager()->setIntelligentFilter(true);
  });
  driver().wait(3);
  for (const char* text : {"我", "设置", "恢复初始设置"}) tap(text);
  ASSERT_FALSE(filesWith("700100").isEmpty());
  driver().tap("确定");
  ASSERT_TRUE(world.machine.runUntil([&] { return isRequested; }, std::chrono::seconds(30)));
  phone->kill();

  EXPECT_EQ(filesWith("700100").join(' ').toStdString(), "");
  EXPECT_EQ(filesWith("an original").size(), 1);
  phone->start();
  driver().wait(3);
  EXPECT_FALSE(phone->isSignedIn());
}

}  // namespace
