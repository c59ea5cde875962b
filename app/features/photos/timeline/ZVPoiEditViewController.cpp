#include "app/features/photos/timeline/ZVPoiEditViewController.h"

#include "app/common/items/PlaceCache.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/actions/BatchedRun.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/lists/TableCell.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Theme.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "sdk/cloud/model/ZelvarPOI.h"

using platform::Error;
using Page = ZVPoiEditViewController;

namespace {

constexpr double kSearchBarHeight = 44;
constexpr double kRowHeight = 56;
constexpr double kTypingPauseSeconds = 0.3;
const std::string kCell = "place";

class PlaceCell final : public ui::TableCell {
 public:
  PlaceCell() : TableCell(ui::TableCellStyle::subtitle) {
    imageView()->setImage(ui::Image::named("photo_ic_place"));
    detailLabel()->setTextColor(ui::Theme::hintText);
  }
};

ZelvarGPSPtr firstPositionOf(const ZelvarFileList& files) {
  for (const ZelvarFilePtr& file : files) {
    const ZelvarGPSPtr gps = file->gps();
    if (gps && (gps->longitude() != 0 || gps->latitude() != 0)) return gps;
  }
  return nullptr;
}

/// The service has stored the place: the files' models and the cache follow.
void notePlace(const ZelvarFileList& files, const ZelvarPOIPtr& place) {
  for (const ZelvarFilePtr& file : files) {
    const ZelvarGPSPtr gps = file->gps() ? copyOf(*file->gps()) : std::make_shared<ZelvarGPS>();
    gps->setPoi_id(place->poi_id());
    file->setGps(gps);
    PlaceCache::shared()->setPlaceOf(*file, place);
  }
}

void modifyPlace(const ZelvarFileList& files, const ZelvarPOIPtr& place, BatchedRun::Done done) {
  base::shared<ZelvarSDK>()->modifyPOI(place, files, [=](const Error& error) {
    if (!error) notePlace(files, place);
    done(error);
  });
}

}  // namespace

Page::ZVPoiEditViewController(ZelvarFileList itemArray) : itemArray_(std::move(itemArray)) {
  setHidesBottomBarWhenPushed(true);
  setAdjustsScrollInsets(false);
  setTitle("修改地点");
}

void Page::viewDidLoad() {
  view()->setBackgroundColor(Qt::white);
  tableView_->registerCell<PlaceCell>(kCell);
  tableView_->setFooterView(std::make_shared<ui::View>());
  tableView_->setDataSource(this);
  tableView_->setDelegate(this);
  view()->add(tableView_);
  searchBar_->setPlaceholder("搜索地点");
  searchBar_->setChanged(weakly([this] { textChanged(); }));
  view()->add(searchBar_);
  hintLabel_ = tableView_->add(
      std::make_shared<ui::Label>(QString(), ui::systemFont(15), ui::Theme::hintText));
  hintLabel_->setAlignment(Qt::AlignHCenter);
  loadPlaces();
}

void Page::viewDidLayoutSubviews() {
  const QRectF bar(0, topGuideLength(), view()->width(), kSearchBarHeight);
  searchBar_->setFrame(bar);
  tableView_->setFrame(view()->bounds().adjusted(0, bar.bottom(), 0, 0));
  hintLabel_->setFrame({0, kRowHeight, bar.width(), kRowHeight});
}

// --- Finding places ---

void Page::textChanged() {
  ++newestRequest_;
  typingPause_.once(kTypingPauseSeconds, [this] { loadPlaces(); });
}

void Page::loadPlaces() {
  const QString text = searchBar_->text().trimmed();
  const auto show = [this, text, request = ++newestRequest_](const ZelvarPOIList& places,
                                                             const Error& error) {
    if (request != newestRequest_) return;
    if (error) {
      return showPlaces({}, cloudErrorDesc(cloudErrorWithCodeDesc(error.code), "加载失败"));
    }
    showPlaces(places, text.isEmpty() ? "输入名称，搜索拍摄地点" : "没有找到相关地点");
  };
  if (places_.isEmpty()) hintLabel_->setText("加载中...");
  const PlacesBlock arrived = platform::onMain(weakly(show));
  if (text.isEmpty()) return loadNearbyPlaces(arrived);
  base::shared<ZelvarSDK>()->searchPOI(text, arrived);
}

void Page::loadNearbyPlaces(const PlacesBlock& arrived) {
  const auto askNear = [arrived](const ZelvarFileList& files, const Error& error) {
    const ZelvarGPSPtr position = firstPositionOf(files);
    if (!position) return arrived({}, error);
    base::shared<ZelvarSDK>()->fetchNearbyPOI(position, arrived);
  };
  if (firstPositionOf(itemArray_)) return askNear(itemArray_, {});
  // The files of a folder's listing come without their positions.
  base::shared<ZelvarSDK>()->fetchFileInfo(itemArray_.mid(0, 1), platform::onMain(askNear));
}

void Page::showPlaces(const ZelvarPOIList& places, const QString& hintWhenEmpty) {
  places_ = places;
  hintLabel_->setText(places.isEmpty() ? hintWhenEmpty : QString());
  tableView_->reload();
}

int Page::numberOfRowsInSection(ui::TableView&, int) {
  return static_cast<int>(places_.size());
}

ui::CellPtr Page::cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) {
  const ZelvarPOI& place = *places_[path.item];
  const auto cell = table.dequeue<PlaceCell>(kCell);
  cell->textLabel()->setText(place.name());
  cell->detailLabel()->setText(place.addr());
  return cell;
}

std::optional<double> Page::heightForRowAtIndexPath(ui::TableView&, ui::IndexPath) {
  return kRowHeight;
}

// --- Saving ---

void Page::didSelectRowAtIndexPath(ui::TableView& table, ui::IndexPath path) {
  table.deselect(true);
  view()->endEditing();
  if (!std::exchange(isSaving_, true)) save(places_[path.item]);
}

void Page::save(const ZelvarPOIPtr& place) {
  ZVMessageTip::loading("正在修改...");
  const auto ended = weakly([this](bool success) {
    isSaving_ = false;
    ui::NavigationController* const stack = navigationController();
    if (success && stack && stack->topPage() == this) stack->pop(true);
  });
  const auto finished = [ended](const BatchedRun::Result& result) {
    PlaceCache::shared()->save();
    base::shared<ZelvarSDK>()->listsChanged({.kinds = CloudLists::pictures | CloudLists::videos});
    if (result.firstError) {
      ZVMessageTip::error(result.failureText("修改地点失败", "部分照片修改地点失败"));
    } else {
      ZVMessageTip::success("修改成功");
    }
    ended(!result.firstError);
  };
  std::vector<BatchedRun::Request> requests;
  for (const auto& batch : BatchedRun::split({itemArray_.begin(), itemArray_.end()}, 0)) {
    requests.push_back(std::bind_front(modifyPlace, actions::itemsOf<ZelvarFile>(batch), place));
  }
  BatchedRun::start(std::move(requests), "修改地点失败：", finished);
}
