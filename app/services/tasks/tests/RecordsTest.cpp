#include "app/common/NotificationNames.h"
#include "app/services/tasks/tests/TaskPhone.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Archive.h"

namespace {

using platform::Archive;
using Records = TaskTest;

TEST_F(Records, AreStoredWithoutTickets) {
  const auto file = std::make_shared<ZelvarFile>();
  file->setFid("id");
  file->setDownloadUrl("http://host/secret-link");
  file->setCookieValue("secret-cookie");
  file->setCheck_key("secret-key");
  const QByteArray stored = Archive::write(ZVDownloadTaskInfo(file, 5));
  EXPECT_FALSE(stored.contains("secret"));
  EXPECT_EQ(file->cookieValue(), "secret-cookie");

  const auto back = Archive::readRecord<ZVDownloadTaskInfo>(stored);
  EXPECT_EQ(back->taskId(), "id");
  EXPECT_EQ(back->downloadFlag(), 5);
  EXPECT_EQ(back->successTime(), QDateTime::fromMSecsSinceEpoch(0));
}

TEST_F(Records, AnUploadKeepsItsIdAndFollowsTheAppsFolder) {
  phone.run([] {
    ZVUploadTaskInfo task;
    task.setUrl(platform::Url::fromFile("/old/home/Documents/a 100%;b.txt"));
    const auto back = Archive::readRecord<ZVUploadTaskInfo>(Archive::write(task));
    EXPECT_TRUE(back->isEqual(task) && task.copy()->isEqual(task));
    EXPECT_FALSE(task.isEqual(ZVUploadTaskInfo()));
    EXPECT_EQ(back->url().path(), platform::documentsFolder() + "/a 100%;b.txt");
  });
}

TEST_F(Records, MeasureTheSpeedOnceASecondAlsoAfterAStepBack) {
  ZVDownloadTaskInfo task;
  std::vector<double> told;
  phone.run([&] {
    base::shared<platform::Observer>()->observe(
        kCloudTaskProgressChangedNotification,
        [&](auto& n) { told.push_back(n.object.template as<ZVTaskInfo>()->speed()); });
  });
  for (const uint64_t offset : {100, 500, 1000, 200, 300, 600}) {
    phone.run([&] { task.setProgressOffset(offset, 5000); });
    world.machine.runFor(500ms);
  }
  ASSERT_EQ(told.size(), 2);
  EXPECT_NEAR(told[0], 1000, 20);
  EXPECT_NEAR(told[1], 400, 20);
  EXPECT_NEAR(phone.get([&] { return task.weightSpeed(); }), 700, 20);
}

TEST_F(Records, DescribeTheirState) {
  struct Row {
    Status status;
    Network network;
    const char* upload;
    const char* download;
  };
  const Row rows[] = {
      {Status::waiting, Network::wifi, "等待中...", "等待中..."},
      {Status::waiting, Network::cellular, "非WiFi网络下暂停传输", "非WiFi网络下暂停传输"},
      {Status::waiting, Network::none, "等待网络中", "等待网络中"},
      {Status::paused, Network::wifi, "上传已暂停", "已暂停"},
      {Status::failed, Network::wifi, "(77)上传失败", "(77)下载失败"},
      {Status::finished, Network::wifi, "上传到：Zelvar", "下载到：本地"},
      {Status::preparing, Network::wifi, "准备中 30%", ""},
  };
  for (const Row& row : rows) {
    setNetwork(row.network);
    world.machine.runFor(1s);
    ZVUploadTaskInfo upload;
    ZVDownloadTaskInfo download;
    upload.setCompressProgress(0.296);
    for (ZVTaskInfo* task : std::array<ZVTaskInfo*, 2>{&upload, &download}) {
      task->onlySetStatus(row.status);
      task->setErrorCode(77);
    }
    EXPECT_EQ(phone.get([&] { return upload.showInfo(); }).toStdString(), row.upload);
    EXPECT_EQ(phone.get([&] { return download.showInfo(); }).toStdString(), row.download);
  }
}

}  // namespace
