#include <gtest/gtest.h>

#include <QRegularExpression>
#include <chrono>
#include <thread>

#include "app/features/preview/media/PlayerBar.h"
#include "app/features/preview/media/ZVPreviewAudioPlayerViewController.h"
#include "app/features/preview/tests/PreviewTest.h"
#include "platform/events/Application.h"
#include "platform/player/RangeStream.h"
#include "samples/Documents.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFeed.h"

namespace {

using namespace std::chrono_literals;

const ui::Target kStart = ui::picture("player_ic_start");
const ui::Target kPause = ui::picture("player_ic_pause");
const ui::Target kReplay = ui::picture("player_ic_replay");

/// Counts the range requests of a phone, and answers some of them from the file's start.
class RangeSpy final : public platform::HttpTransport {
 public:
  std::shared_ptr<platform::HttpCall> start(const platform::HttpRequest& request,
                                            platform::HttpEvents events,
                                            const platform::Queue& queue) override {
    platform::HttpRequest sent = request;
    for (auto& [name, value] : sent.headers) {
      if (name != "Range") continue;
      ++count;
      if (wrongAnswers-- > 0) {
        value = "bytes=0-" + QByteArray::number(qlonglong{platform::RangeStream::kBlockSize - 1});
      }
    }
    return next_.start(sent, std::move(events), queue);
  }

  int count = 0;
  int wrongAnswers = 0;

 private:
  const platform::HttpClient next_;
};

class MediaPage : public PreviewTest {
 protected:
  static std::string media(const std::string& name) { return contentOf(MEDIA_FILES "/" + name); }
  /// Four minutes; its grey value is the second.
  static std::string longVideo() {
    return qUncompress(QByteArray::fromStdString(contentOf(PREVIEW_FILES "/long.mp4.z")))
        .toStdString();
  }

  RangeSpy* spyOnRanges() {
    return phone.get([] {
      const auto spy = std::make_shared<RangeSpy>();
      platform::HttpClient::setSharedTransport(spy);
      return spy.get();
    });
  }

  /// The engine plays in real time, beside the simulation.
  [[nodiscard]] bool eventually(const std::function<bool()>& condition) {
    const auto limit = std::chrono::steady_clock::now() + 60s;
    while (!condition()) {
      if (std::chrono::steady_clock::now() > limit) return false;
      std::this_thread::sleep_for(10ms);
      driver.wait(0.02);
    }
    return true;
  }
  [[nodiscard]] bool shows(const ui::Target& target) {
    return eventually([&] { return driver.sees(target); });
  }
  /// Whole seconds, as the bar shows them.
  int position() {
    const QStringList times = driver.texts().filter(QRegularExpression(R"(^\d+:\d\d$)"));
    return times.isEmpty() ? -1
                           : times[0].section(':', 0, 0).toInt() * 60 + times[0].right(2).toInt();
  }
  /// A drag along the track, which must not turn the page.
  void seekTo(double share) {
    const double y = 667 - 44 - PlayerBar::kHeight / 2;
    driver.drag({200, y}, {99 + share * 217, y});
  }
};

TEST_F(MediaPage, PlaysEachFormatUprightToItsEndStreamedAndFromTheLocalCopy) {
  for (const char* name : {"upright.mp4", "turned.mov"}) {
    SCOPED_TRACE(name);
    world.addFile(name, media(name));
    for (const bool isLocal : {false, true}) {
      if (isLocal) download(name);
      world.setOnline(!isLocal);
      open(name);
      ASSERT_TRUE(shows(kReplay));
      EXPECT_EQ(position(), 2);
      EXPECT_GT(colorAt({40, 240}).red(), 200);
      EXPECT_GT(colorAt({330, 240}).blue(), 200);
      EXPECT_GT(colorAt({40, 430}).blue(), 200);
      close();
    }
    world.setOnline(true);
  }
}

TEST_F(MediaPage, SeeksWhilePausedAndPlaysAgainAfterTheEnd) {
  world.addFile("long.mp4", longVideo());
  open("long.mp4");
  ASSERT_TRUE(eventually([&] { return position() >= 1; }));
  driver.tap(kPause);
  seekTo(0.5);
  ASSERT_TRUE(eventually([&] { return std::abs(colorAt({187, 260}).red() - 120) < 5; }));
  driver.tap(kStart);
  seekTo(1);
  ASSERT_TRUE(shows(kReplay));
  phone.screenshot("video-ended");
  driver.tap(kReplay);
  EXPECT_TRUE(eventually([&] { return position() >= 1 && position() < 100; }));
}

TEST_F(MediaPage, AVideoGoesOnWhereItWasLeftAndBeginsAnewAfterItsEnd) {
  world.addFile("long.mp4", longVideo());
  open("long.mp4");
  ASSERT_TRUE(eventually([&] { return position() >= 1; }));
  seekTo(0.5);
  const int left = position();
  ASSERT_GT(left, 100);
  ASSERT_TRUE(eventually([&] { return position() > left; }));
  close();
  open("long.mp4");
  ASSERT_TRUE(eventually([&] { return std::abs(colorAt({187, 260}).red() - left) < 10; }));
  EXPECT_NEAR(position(), left, 10);

  seekTo(1);
  ASSERT_TRUE(shows(kReplay));
  close();
  open("long.mp4");
  EXPECT_TRUE(eventually([&] { return position() >= 1 && position() < 20; }));
}

TEST_F(MediaPage, AStreamedVideoSeeksWithoutBeingDownloadedWhole) {
  const std::string video = longVideo();
  const auto blocks = std::ssize(video) / platform::RangeStream::kBlockSize;
  ASSERT_GE(blocks, 20);
  world.addFile("long.mp4", video);
  world.addFile("next.mp4", media("upright.mp4"));
  RangeSpy* const ranges = spyOnRanges();
  open("long.mp4");
  ASSERT_TRUE(eventually([&] { return position() >= 1; }));
  seekTo(0.75);
  const int sought = position();
  EXPECT_NEAR(sought, 180, 20);
  ASSERT_TRUE(eventually([&] { return position() > sought; }));
  EXPECT_NEAR(colorAt({187, 333}).red(), sought, 20);
  phone.screenshot("video");
  EXPECT_GT(ranges->count, 0);
  EXPECT_LT(ranges->count, blocks / 2);

  driver.drag({340, 150}, {20, 150});
  driver.waitFor("next.mp4");
  driver.settle();
  EXPECT_TRUE(driver.sees(kStart));
  phone.screenshot("video-waiting");
}

TEST_F(MediaPage, OnlyAVideoThatHasPlayedCountsAsPlayedInTheRecentActivity) {
  world.addFile("a.mp4", media("upright.mp4"));
  world.addFile("b.mp4", media("upright.mp4"));
  open("a.mp4");
  ASSERT_TRUE(shows(kReplay));
  driver.tap(kReplay);
  ASSERT_TRUE(shows(kReplay));
  driver.drag({340, 150}, {20, 150});
  driver.waitFor("b.mp4");
  driver.wait(2);

  QStringList feeds;
  phone.run([&] {
    base::shared<ZelvarSDK>()->fetchFeedList(true, [&](const ZelvarFeedList& list, auto&&...) {
      feeds.clear();
      for (const ZelvarFeedPtr& feed : list) feeds << feed->desc();
    });
  });
  driver.wait(2);
  EXPECT_EQ(feeds.join(',').toStdString(), "播放了1个视频,上传了2个文件");
}

TEST_F(MediaPage, SaysWhatIsWrongWithAFile) {
  const char* const unreadable = "无法预览此文件";
  const char* const cutShort = "文件不完整，无法继续播放";
  const std::string other = MEDIA_FILES "/upright.mp4";
  const std::string clip = media("clip.mov");
  const std::tuple<const char*, std::string, const char*> files[] = {
      {"empty.mp4", "", unreadable},
      {"empty.mp3", "", unreadable},
      {"no-index.mp4", media("upright.mp4").substr(0, 600), unreadable},
      {"cut.mov", clip.substr(0, clip.size() / 3), cutShort},
      {"cut.mp3", media("tone.mp3").substr(0, 100), unreadable},
      {"picture.mp4", media("orientation1.jpg"), unreadable},
      {"sound.mov", media("tone.mp3"), unreadable},
      {"silent-video.mp3", media("upright.mp4"), unreadable},
      // Each of these would play another file of the phone.
      {"m3u.mp4", "#EXTM3U\n" + other + "\n", unreadable},
      {"edl.mp4", "# mpv EDL v0\n" + other + "\n", unreadable},
      {"hls.mp4",
       "#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\nfile://" + other + "\n#EXT-X-ENDLIST\n",
       unreadable},
  };
  for (const auto& [name, content, message] : files) {
    world.addFile(name, content);
    for (const bool isLocal : {false, true}) {
      if (isLocal) download(name);
      open(name);
      ASSERT_TRUE(shows(message)) << name << (isLocal ? ", local" : ", streamed");
      phone.screenshot(message == cutShort ? "video-cut" : "video-unreadable");
      close();
    }
  }
}

TEST_F(MediaPage, ARefusalWithoutATextOfItsOwnIsTold) {
  world.addFile("clip.mov", media("clip.mov"));
  world.refuse("2402", 9'999);
  open("clip.mov");
  EXPECT_TRUE(shows("加载失败，请重试"));
}

TEST_F(MediaPage, AsksForANetworkOnlyUntilThereIsOne) {
  const char* const message = "网络未连接，请检查网络后再试";
  world.addFile("clip.mov", media("clip.mov"));
  fileNamed("clip.mov");  // now the phone knows it
  world.setOnline(false);
  open("clip.mov");
  ASSERT_TRUE(shows(message));
  world.setOnline(true);
  EXPECT_TRUE(eventually([&] { return !driver.sees(message); }));
}

TEST_F(MediaPage, ADamagedFileIsNoBlankPageOnceThereIsANetwork) {
  world.addFile("picture.mp4", media("orientation1.jpg"));
  download("picture.mp4");
  world.setOnline(false);
  open("picture.mp4");
  ASSERT_TRUE(shows("无法预览此文件"));
  world.setOnline(true);
  EXPECT_TRUE(shows(kStart));
}

TEST_F(MediaPage, AStreamThatFailsCanBeTriedAgain) {
  world.addFile("long.mp4", longVideo());
  RangeSpy* const ranges = spyOnRanges();
  open("long.mp4");
  ASSERT_TRUE(eventually([&] { return position() >= 1; }));
  // Bytes from another offset must never be played.
  ranges->wrongAnswers = 100;
  seekTo(0.75);
  ASSERT_TRUE(shows("加载失败，请重试"));

  ranges->wrongAnswers = 1;  // a single one is asked for again
  const int stoppedAt = position();
  EXPECT_NEAR(stoppedAt, 180, 2);
  driver.tap(kStart);
  EXPECT_TRUE(eventually([&] { return position() > stoppedAt; }));
}

TEST_F(MediaPage, InTheBackgroundAVideoPausesAndASongPlaysOn) {
  world.addFile("long.mp4", longVideo());
  world.addFile("song.wav", samples::song(1, 90));
  for (const auto& [name, playsOn] : {std::pair{"long.mp4", false}, {"song.wav", true}}) {
    open(name);
    ASSERT_TRUE(eventually([&] { return position() >= 1; }));
    phone.run([] { platform::Application::shared()->enterBackground(); });
    driver.wait(1);
    phone.run([] { platform::Application::shared()->enterForeground(); });
    driver.wait(1);
    EXPECT_EQ(driver.sees(kPause), playsOn) << name;
    close();
  }
}

TEST_F(MediaPage, PausesForACallAndGoesOnAfterIt) {
  world.addFile("long.mp4", longVideo());
  world.addFile("song.wav", samples::song(1, 90));
  const auto call = [&](bool begins) {
    phone.run([=] { platform::Application::shared()->interruptAudio(begins); });
    driver.wait(1);
    return driver.sees(kPause);
  };
  for (const char* name : {"long.mp4", "song.wav"}) {
    SCOPED_TRACE(name);
    open(name);
    ASSERT_TRUE(eventually([&] { return position() >= 1; }));
    EXPECT_FALSE(call(true));
    EXPECT_TRUE(call(false));
    driver.tap(kPause);
    EXPECT_FALSE(call(true) || call(false)) << "the user had paused it";
    close();
  }
}

TEST_F(MediaPage, AVideoThatStartsOverTheSongsPagePausesTheSong) {
  world.addFile("long.mp4", longVideo());
  world.addFile("song.wav", samples::song(1, 90));
  open("song.wav");
  ASSERT_TRUE(eventually([&] { return position() >= 1; }));
  openOver("long.mp4");
  ASSERT_TRUE(eventually([&] { return position() >= 1; }));
  close();
  EXPECT_TRUE(driver.sees("song.wav") && driver.sees(kStart));
}

TEST_F(MediaPage, ASongTellsWhenItPlaysAndStopsWithItsPage) {
  world.addFile("tone.mp3", media("tone.mp3"));
  world.addFile("春天.wav", samples::song(1, 90));
  std::string events;
  auto observer = phone.get([] { return std::make_unique<platform::Observer>(); });
  observer->observe(kMusicDidStartNotification, [&](const auto&) { events += '>'; });
  observer->observe(kMusicDidStopNotification, [&](const auto&) { events += '|'; });

  open("tone.mp3");
  ASSERT_TRUE(shows(kReplay));
  EXPECT_EQ(events, ">|");
  close();
  open("春天.wav");
  ASSERT_TRUE(eventually([&] { return position() >= 1; }));
  phone.screenshot("audio");
  close();
  EXPECT_EQ(events, ">|>|");
}

}  // namespace
