// links: app_feed platform_ui platform_foundation
//
// The Recent tab with 1,000 entries of all layouts: a reload of the list, and the frames of a flick
// through all of them.
#include <cstdio>

#include "app/features/feed/ZVFeedListViewController.h"
#include "app/shared/images/TZImageLoader.h"
#include "bench/Frames.h"
#include "bench/ScreenProgram.h"
#include "sdk/cloud/model/ZelvarFeed.h"

namespace {

constexpr int kEntries = 1'000;
constexpr double kPointsPerFrame = 100;  // 6,000 a second, a hard flick

/// One to six items, of which every third entry has documents and the others pictures.
ZelvarFeedPtr makeEntry(int number) {
  ZelvarFileList files;
  for (int i = 0; i <= number / 3 % 6; ++i) {
    const int id = number * 6 + i;
    const auto file = std::make_shared<ZelvarFile>();
    file->setFid(QString::number(id));
    file->setName(QString("文件%1.%2").arg(id).arg(number % 3 ? "jpg" : "docx"));
    file->setPdirName("工作");
    if (number % 3) setThumbnail(*file, id);
    files << file;
  }
  const auto entry = std::make_shared<ZelvarFeed>();
  entry->setFeedID(QString::number(number));
  entry->setMtime(base::clock().wallMs() - int64_t{number} * 36'000'000);
  entry->setFileTotalNum(files.size() == 6 ? 20 : files.size());
  entry->setDesc(QString("上传了%1个文件").arg(entry->fileTotalNum()));
  entry->setFeedDetail(std::make_shared<ZelvarFeedDetail>());
  entry->feedDetail()->setFileList(files);
  return entry;
}

void flick(FrameTimer& display, ui::CollectionView& list) {
  std::vector<double> frames;
  while (list.offset().y() < list.largestOffset().y()) {
    frames.push_back(
        display.frame([&] { list.setOffset(list.offset() + QPointF(0, kPointsPerFrame)); }));
  }
  std::ranges::sort(frames);
  std::printf("flick, %zu frames: median %.1f ms, 99%% under %.1f, worst %.1f, %td over 8 ms\n",
              frames.size(), frames[frames.size() / 2], frames[frames.size() * 99 / 100],
              frames.back(), frames.end() - std::ranges::upper_bound(frames, 8.0));
}

}  // namespace

int main(int argc, char** argv) {
  const ScreenProgram program(argc, argv);
  TZImageConfig::config();
  writeThumbnails(640);

  ZelvarFeedList entries;
  for (int number = 0; number < kEntries; ++number) entries << makeEntry(number);
  const auto page = std::make_shared<ZVFeedListViewController>(
      FeedLaunch{.takePreloaded = [&] { return entries; }});
  FrameTimer display(page);
  // Nobody is signed in, so the page's own request fails; its toast has to go first.
  for (int frame = 0; frame < 300; ++frame) display.frame();

  std::printf("laying out %d entries anew: %.1f ms\n", kEntries,
              display.frame([&] { page->reloadThumbData(); }));
  flick(display, *page->collectionView());
}
