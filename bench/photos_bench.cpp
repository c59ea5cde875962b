// links: app_photos app_pager sdk_cloud_facade_testing platform_media samples
//
// The Photos tab over a cache of 100,000 pictures, and a picture of 12 megapixels beside its
// decoding alone. Run it with `taskset -c 0` for the figures of one core.

#include "app/features/photos/timeline/JXRBackupedCollectionViewController.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/pager/CloudPictureView.h"
#include "base/Files.h"
#include "bench/Frames.h"
#include "bench/Measure.h"
#include "bench/ReadyService.h"
#include "bench/ScreenProgram.h"
#include "platform/ui/touch/TouchRouter.h"
#include "samples/Photo.h"
#include "sdk/cloud/facade/testing/SdkPhone.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "sdk/cloud/protocol/place.pb.h"

namespace {

using Timeline = JXRBackupedCollectionViewController;

constexpr size_t kPhotos = 100'000;

/// The ready service's pictures, 24 a day and with thumbnails on disk, and a name for every place.
class PhotoService final : public xpZelvarSDKContext {
 public:
  std::string getCachePath() const override { return lists_.getCachePath(); }
  uint64_t getUin() const override { return lists_.getUin(); }
  void traceLog(const std::string&, xpZelvarLogLevel) override {}
  void sendRequest(const std::string& command, std::string request,
                   Completion completion) override {
    if (command.ends_with(".243600")) return completion(0, placesFor(request));
    lists_.sendRequest(command, std::move(request), [completion](int code, const auto& page) {
      completion(code, spreadOverYears(page));
    });
  }

 private:
  static std::string spreadOverYears(std::string_view response) {
    zelvar::LibInfoListGetMsgRsp page;
    zelvar::unpackResponse(response, 26113, page);
    for (zelvar::FileItem& file : *page.mutable_files()) {
      const int number = std::stoi(file.file_name().substr(4));
      file.mutable_ext_info()->set_taken_time(1'700'000'000'000 - number * 3'600'000LL);
      file.mutable_ext_info()->set_thumb_url("file://" + thumbnailPath(number).toStdString() + "?");
    }
    return zelvar::packResponse(26113, page);
  }

  static std::string placesFor(const std::string& request) {
    zelvar::GetPoiInfoByLongLatMsgReq positions;
    zelvar::unpackRequest(request, 243600, nullptr, positions);
    zelvar::GetPoiInfoByLongLatMsgRsp places;
    while (places.pois_size() < positions.positions_size()) {
      places.add_pois()->add_addrs()->set_name("罗马");
    }
    return zelvar::packResponse(243600, places);
  }

  ReadyService lists_;
};

bool showsThumbnails(const Timeline& tab) {
  const auto cells = tab.collectionView()->visibleCells();
  return !cells.empty() && std::ranges::all_of(cells, [](const ui::CellPtr& cell) {
    return bool(static_cast<ZVCollectionViewCell&>(*cell).imageView()->image());
  });
}

void flick(FrameTimer& display) {
  ui::TouchRouter& fingers = ui::Screen::main().touches();
  std::vector<double> frames;
  for (int round = 0; round < 4; ++round) {
    QPointF finger(180, 600);
    fingers.down(0, finger);
    for (int i = 0; i < 8; ++i) display.frame([&] { fingers.move(0, finger -= QPointF(0, 50)); });
    fingers.up(0, finger);
    for (int i = 0; i < 75; ++i) frames.push_back(display.frame());
  }
  std::ranges::sort(frames);
  std::printf("flick                      median frame %.1f ms, 95%% under %.1f, worst %.1f\n",
              frames[frames.size() / 2], frames[frames.size() * 95 / 100], frames.back());
}

void openTab(const char* what, bool flicks) {
  const int64_t beginUs = base::clock().monotonicUs();
  const auto sinceBegin = [&] { return (base::clock().monotonicUs() - beginUs) / 1000; };
  const auto tab = Timeline::make();
  std::optional<FrameTimer> display;
  double longest = milliseconds([&] { display.emplace(tab); });
  const auto runUntil = [&](const auto& condition) {
    while (!condition()) longest = std::max(longest, display->frame());
    return static_cast<long>(sinceBegin());
  };
  const long thumbnails = runUntil([&] { return showsThumbnails(*tab); });
  const long whole = runUntil([&] { return tab->itemCount() == kPhotos && !tab->hasMore(); });
  int rest = 100;
  runUntil([&] { return --rest == 0; });
  std::printf("%-26s first thumbnails %ld ms, whole list %ld ms, longest main block %.0f ms\n",
              what, thumbnails, whole, longest);
  if (flicks) flick(*display);
}

void openPicture() {
  const auto file = std::make_shared<ZelvarFile>();
  const std::string jpeg = samples::Photo{.size = {4000, 3000}}.jpeg();
  file->setFid("large");
  file->setName("large.jpg");
  file->setSha("large");
  file->setSize(jpeg.size());
  const QString path = platform::rootFolder() + "/large.jpg";
  if (!base::replaceFile(path.toStdString(), jpeg)) std::abort();
  ZVLocalFileManager::saveLink(*file, platform::Url("file://" + path));

  const auto page = std::make_shared<ui::ViewController>();
  const auto picture =
      page->view()->add(std::make_shared<CloudPictureView>(page->view()->bounds()));
  FrameTimer display(page);
  double longest = 0;
  const auto show = [&] {
    picture->setFile(file, std::abort);
    while (picture->zoomImageView()->image().pixels().width() < 4000) {
      longest = std::max(longest, display.frame());
    }
  };
  compare("12 megapixels on screen", "decoding alone", show, [&] { QImage(path).bits(); });
  std::printf("%-26s longest main block %.0f ms\n", "", longest);
}

}  // namespace

int main(int argc, char** argv) {
  const ScreenProgram program(argc, argv);
  TZImageConfig::config();
  writeThumbnails(256);
  const auto context = facade::testing::appContextOver(std::make_shared<PhotoService>());
  base::shared<ZelvarSDK>()->setContext(context);

  openTab("first sync", false);
  base::shared<ZelvarSDK>()->reset();
  openTab("from the cache on disk", false);
  openTab("from the SDK's memory", true);
  openPicture();
}
