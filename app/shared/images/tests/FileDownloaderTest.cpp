#include "app/shared/images/ZVTask.h"
#include "app/shared/images/ZVURLSessionDownloader.h"
#include "app/testing/AppTest.h"
#include "platform/events/Application.h"
#include "platform/events/LocalNotifications.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "service/web/Web.h"

namespace {

namespace files = platform::files;

class FileDownloader : public app::testing::AppTest {
 protected:
  FileDownloader() {
    world.home.web().add("/files/", [](const base::HttpRequest& request) {
      base::HttpResponse response;
      response.status = request.path().ends_with("missing") ? 404 : 200;
      response.body = "content";
      return response;
    });
  }

  bool download(const QString& path, const QString& name = {}, const QString& directory = {}) {
    return std::get<0>(phone.await<bool>([&](auto done) {
      ZVURLSessionDownloader::sharedManager()->downloadFileWithURL(kOrigin + path, name, directory,
                                                                   {.completion = done});
    }));
  }
  QStringList stored() {
    return phone.get([] { return files::list(platform::cachesFolder() + "/skins"); });
  }

  const QString kOrigin = "https://cloud.test/files/";
};

TEST_F(FileDownloader, KeepsOnlyWholeFilesAndOnlyInTheCachesFolder) {
  EXPECT_TRUE(download("a.zip", {}, "skins"));
  EXPECT_FALSE(download("missing", {}, "skins"));
  for (const char* name : {"", ".", "..", "../b.zip"}) EXPECT_FALSE(download("b", name, "skins"));
  EXPECT_FALSE(download("..", {}, "skins"));
  EXPECT_FALSE(download("b", {}, "skins/../.."));
  phone.run([] {
    EXPECT_EQ(files::read(platform::cachesFolder() + "/skins/a.zip"), "content");
    for (const char* name : {"", ".", "..", "skins/.."}) {
      EXPECT_FALSE(ZVURLSessionDownloader::deleteFileWithName(name));
    }
  });
  EXPECT_EQ(stored(), QStringList("a.zip"));
}

TEST_F(FileDownloader, ASecondRequestIsIgnoredAndACancelledOneEndsOnce) {
  std::string ends;
  phone.run([&] {
    const auto& downloader = ZVURLSessionDownloader::sharedManager();
    for (const std::string name : {"first", "second"}) {
      downloader->downloadFileWithURL(kOrigin + "a.zip", {}, "skins",
                                      {.completion = [&ends, name](bool success) {
                                        ends += name + (success ? " done" : " failed");
                                      }});
    }
    downloader->cancelAllDownloads();
  });
  driver.wait(5);
  EXPECT_EQ(ends, "first failed");
  EXPECT_EQ(stored(), QStringList());
}

TEST_F(FileDownloader, TellsOnceThatAllHasArrivedInTheBackground) {
  int calls = 0;
  const auto noticesAfter = [&](const QStringList& paths) {
    qsizetype notices = 0;
    phone.run([&] {
      const auto& downloader = ZVURLSessionDownloader::sharedManager();
      downloader->setBackgroundTransferCompletionHandler([&] { ++calls; });
      for (const QString& path : paths) {
        downloader->downloadFileWithURL(kOrigin + path, {}, "skins", {}, true);
      }
    });
    driver.wait(5);
    phone.run([&] { notices = std::ssize(platform::LocalNotifications::shared()->delivered()); });
    return notices;
  };
  phone.run([] { platform::Application::shared()->enterBackground(); });
  EXPECT_EQ(noticesAfter({"a.zip", "b.zip"}), 1);
  EXPECT_EQ(noticesAfter({"missing", "c.zip"}), 1);
  EXPECT_EQ(calls, 2);
}

TEST(TaskQueue, ASequenceWaitsForEachStepAndAParallelRunForAll) {
  for (const bool isParallel : {false, true}) {
    std::vector<std::function<void()>> running;
    const std::vector<ZVTask> tasks(2, [&](auto finish) { running.push_back(finish); });
    int completions = 0;
    isParallel ? ZVTaskQueue::parallerOperations(tasks, [&] { ++completions; })
               : ZVTaskQueue::sequenceOperations(tasks, [&] { ++completions; });
    EXPECT_EQ(running.size(), isParallel ? 2u : 1u);
    const auto first = running[0];
    first();
    first();
    ASSERT_EQ(running.size(), 2u);
    EXPECT_EQ(completions, 0);
    running[1]();
    EXPECT_EQ(completions, 1);
  }
}

}  // namespace
