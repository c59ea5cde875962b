#include "app/features/preview/ZVPreviewFileInfoDetailViewController.h"

#include "app/common/NotificationNames.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/items/CloudItems.h"
#include "app/common/items/PlaceCache.h"
#include "app/common/text/CloudDateFormatUtils.h"
#include "app/common/text/ShortTexts.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/preview/FileChanges.h"
#include "app/routes/Folder.h"
#include "app/routes/PlaceEditor.h"
#include "app/routes/Routes.h"
#include "app/routes/SharedFolders.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/lists/TableCell.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarEXIF.h"
#include "sdk/cloud/model/ZelvarFile.h"

using InfoPage = ZVPreviewFileInfoDetailViewController;

namespace {

const std::string kCell = "detail";

/// A grey title, and beside it a value of as many lines as it takes.
class DetailCell final : public ui::TableCell {
 public:
  static double heightFor(const QString& value, double width) {
    const double text = ui::measure(value, font(), width - kValueLeft - kValueRight).height();
    return std::max(44.0, std::ceil(text) + 24);
  }

  DetailCell() {
    textLabel()->setFont(font());
    textLabel()->setTextColor(colors::detail);
    value->setLines(0);
  }

  void layout() override {
    TableCell::layout();
    value->setFrame(bounds().adjusted(kValueLeft, 0, -kValueRight, 0));
  }

  const std::shared_ptr<ui::Label> value =
      contentView()->add(std::make_shared<ui::Label>(QString(), font(), Qt::black));

 private:
  static constexpr double kValueLeft = 100;
  static constexpr double kValueRight = 36;
  static QFont font() { return ui::systemFont(15); }
};

QString titleFor(const ZelvarFile& file) {
  if (file.type() == ZelvarFile::picture) return "图片信息";
  return file.type() == ZelvarFile::video ? "视频信息" : "文件信息";
}

QString modifiedAt(const ZelvarFile& file) {
  return CloudDateFormatUtils::getDateStringFromTimestamp(static_cast<double>(file.mtime() / 1000),
                                                          "yyyy-MM-dd HH:mm");
}

QString takenAt(const ZelvarEXIF& exif) {
  const QString text = exif.take_time();
  const QDateTime date = CloudDateFormatUtils::getDateFromServerString(text);
  return date.isValid() ? CloudDateFormatUtils::getDateString(date, "yyyy-MM-dd HH:mm:ss") : text;
}

}  // namespace

InfoPage::ZVPreviewFileInfoDetailViewController(ZelvarFilePtr currentFile)
    : TablePage({}, ui::TableStyle::plain, Qt::white), currentFile_(std::move(currentFile)) {}

void InfoPage::viewDidLoad() {
  TablePage::viewDidLoad();
  tableView().registerCell<DetailCell>(kCell);
  if (!currentFile_) return ZVMessageTip::warnning("文件信息异常");
  setTitle(titleFor(*currentFile_));
  observer_.observe(kFileStatusChangedNotification, [this](const auto&) { setFileInfo(); });
  refreshFolders();
  if (!hasPhotoDetails()) return;
  observer_.observe(kCloudNetworkStatusChange, [this](const auto&) {
    if (hasLoadFailed_ && CloudNetworkUtils::isNetworkEnable()) fetchDetails();
  });
  beginLoadData();
}

void InfoPage::viewWillAppear(bool) {
  barLook_.setNavigationBarTheme(navigationController());
  if (!currentFile_) return;
  setFileInfo();  // the place may have been edited
  findFolder();
}

void InfoPage::viewWillDisappear(bool) {
  barLook_.restorePreviousNavigationBarTheme();
  loadingTip_.hide(false);
}

// --- The rows ---

bool InfoPage::hasPhotoDetails() const {
  return currentFile_->type() == ZelvarFile::picture || currentFile_->type() == ZelvarFile::video;
}

/// The cache may be busy.
void InfoPage::findFolder() {
  const auto found = platform::onMain(weakly([this](const QString& path) {
    folder_ = path;
    setFileInfo();
  }));
  platform::Queue::global().async([file = currentFile_, found] {
    found(file->isShare() ? shareAlbumFullPath(*file) : fullPath(*file));
  });
}

/// The cache lacks what another phone has just made, or moved.
void InfoPage::refreshFolders() {
  const ZelvarDirPtr root = rootZelvarDir();
  if (!root || currentFile_->isShare()) return;
  const auto showPath = platform::onMain(weakly([this] { findFolder(); }));
  base::shared<ZelvarSDK>()->fetchDirFileListRecursively(
      root->dirkey(), [showPath](const QByteArray&, const ZelvarDirList&, const ZelvarFileList&,
                                 bool finished, ZelvarDataFrom, const platform::Error&) {
        if (finished) showPath();
      });
}

void InfoPage::beginLoadData() {
  loadingTip_.show("加载中...");
  fetchDetails();
}

void InfoPage::fetchDetails() {
  fetchDetailsOf(currentFile_,
                 platform::onMain(weakly(std::bind_front(&InfoPage::detailsArrived, this))));
}

void InfoPage::fetchDetailsOf(const ZelvarFilePtr& file, const Details& arrived) {
  if (!file->isShare()) return base::shared<ZelvarSDK>()->fetchEXIFInfo({file}, arrived);
  base::shared<ZelvarSDK>()->fetchShareAlbumEXIFInfo(
      file->fid(), file->pdirkey(), file->shareCreaterUin(), file->shareRootDirKey(), arrived);
}

void InfoPage::detailsArrived(const ZelvarEXIFList& details, const platform::Error& error) {
  hasLoadFailed_ = static_cast<bool>(error);
  if (!error) currentFile_->setExif(details.value(0));
  setFileInfo();
  if (error && loadingTip_.isShown()) {
    ZVMessageTip::error(cloudErrorDesc(cloudErrorWithCodeDesc(error.code), "加载失败"));
  }
  loadingTip_.hide();
}

void InfoPage::setFileInfo() {
  const ZelvarFile& file = *currentFile_;
  const ZelvarEXIFPtr known = hasPhotoDetails() ? file.exif() : nullptr;
  const ZelvarEXIFPtr exif = known ? known : std::make_shared<ZelvarEXIF>();
  const QString place = known ? PlaceCache::shared()->poiStringWithFile(file) : QString();
  if (!place.isEmpty()) exif->setTake_poi(place);
  rows_ = {
      {"名称", file.name(), &InfoPage::renameAction},
      hasPhotoDetails() ? Row{"拍摄时间", takenAt(*exif)} : Row{"修改时间", modifiedAt(file)},
      {"拍摄地点", exif->take_poi(), &InfoPage::placeAction},
      {"大小", formatFileSize(static_cast<int64_t>(file.size()))},
      {"尺寸", exif->dimension()},
      {"设备", exif->take_device()},
      {"ISO", exif->picture_iso()},
      {"光圈", exif->fnumber()},
      {"焦距", exif->focus_length()},
      {"曝光时间", exif->exposure_time()},
      {"位置", folder_, &InfoPage::pathAction},
  };
  std::erase_if(rows_, [](const Row& row) { return row.value.isEmpty(); });
  tableView().reload();
}

int InfoPage::numberOfRowsInSection(ui::TableView&, int) {
  return static_cast<int>(rows_.size());
}

ui::CellPtr InfoPage::cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) {
  const Row& row = rows_[path.item];
  const auto cell = table.dequeue<DetailCell>(kCell);
  cell->textLabel()->setText(row.title);
  cell->value->setText(row.value);
  cell->setAccessory(row.action ? ui::Accessory::arrow : ui::Accessory::none);
  cell->setShowsSelection(row.action != nullptr);
  return cell;
}

std::optional<double> InfoPage::heightForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) {
  return DetailCell::heightFor(rows_[path.item].value, table.width());
}

// --- Taps ---

void InfoPage::didTapRow(ui::IndexPath path) {
  if (const Action action = rows_[path.item].action) (this->*action)();
}

void InfoPage::renameAction() {
  preview::renameFile(*this, currentFile_);
}

void InfoPage::placeAction() {
  if (currentFile_->isShare()) return ZVMessageTip::warnning("共享文件不允许修改拍摄地点哟");
  routes::open(*this, route::PlaceEditor{{currentFile_}});
}

void InfoPage::pathAction() {
  const ZelvarFile& file = *currentFile_;
  if (!file.isShare()) {
    if (file.pdirkey().isEmpty()) return;
    return routes::open(*this, route::Folder{.dirkey = file.pdirkey(), .name = file.pdirName()});
  }
  routes::open(*this, route::SharedFolderBelow());
}
