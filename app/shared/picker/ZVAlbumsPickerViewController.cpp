#include "app/shared/picker/ZVAlbumsPickerViewController.h"

#include "app/common/NotificationNames.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/shared/picker/ZVImagePickerViewController.h"
#include "app/shared/views/Colors.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/lists/TableCell.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

namespace {

constexpr char kAlbumCell[] = "_ZVAlbumsPickerViewCell";
constexpr double kRowHeight = 100;
constexpr double kCoverSide = 80;
constexpr double kMargin = 20;

class ZVAlbumsPickerViewCell final : public ui::TableCell {
 public:
  ZVAlbumsPickerViewCell() : TableCell(ui::TableCellStyle::subtitle) {
    detailLabel()->setTextColor(colors::lightGrey);
    imageView()->setContentMode(ui::ContentMode::fill);
    imageView()->setClips(true);
    setAccessory(ui::Accessory::arrow);
    setSeparatorInset(0);
  }

  void setAlbum(const ZVAssetsGroupInfoPtr& album) {
    album_ = album;
    textLabel()->setText(album->name());
    detailLabel()->setText(QString::number(album->collection()->assets.size()));
    imageView()->setImage({});
    const auto show = platform::onMain(weakly([this, album](const ui::Image& cover) {
      if (album == album_) imageView()->setImage(cover);
    }));
    platform::Queue::global().async([album, show] { show(album->thumbImage()); });
  }

  void layout() override {
    TableCell::layout();
    imageView()->setFrame({kMargin, (height() - kCoverSide) / 2, kCoverSide, kCoverSide});
    for (const auto& label : {textLabel(), detailLabel()}) {
      const double left = kCoverSide + 2 * kMargin;
      label->setFrame({left, label->frame().y(), width() - left - 2 * kMargin, label->height()});
    }
  }

 private:
  ZVAssetsGroupInfoPtr album_;
};

}  // namespace

ZVAlbumsPickerViewController::ZVAlbumsPickerViewController(ZelvarDirPtr selectedDir)
    : TablePage("相簿", ui::TableStyle::plain, Qt::white), selectedDir_(std::move(selectedDir)) {
  navigationItem()->setBackTitle(title());
}

void ZVAlbumsPickerViewController::viewDidLoad() {
  TablePage::viewDidLoad();
  navigationItem()->setRightItem(
      ui::BarItem::text("取消", weakly([this](ui::BarItem&) { dismiss(true); })));
  tableView().setRowHeight(kRowHeight);
  tableView().registerCell(kAlbumCell, [] { return std::make_shared<ZVAlbumsPickerViewCell>(); });
  observer_.observe(kZVLoadPhotoAssetsFinishNotification, [this](const auto&) { loadData(); });
  loadData();
}

void ZVAlbumsPickerViewController::loadData() {
  albumsArray_ = ZVAlbumsManager::sharedInstance()->groups();
  std::erase_if(albumsArray_,
                [](const auto& album) { return album->collection()->assets.empty(); });
  tableView().reload();
}

int ZVAlbumsPickerViewController::numberOfRowsInSection(ui::TableView&, int) {
  return static_cast<int>(albumsArray_.size());
}

ui::CellPtr ZVAlbumsPickerViewController::cellForRowAtIndexPath(ui::TableView& table,
                                                                ui::IndexPath path) {
  const auto cell = table.dequeue<ZVAlbumsPickerViewCell>(kAlbumCell);
  cell->setAlbum(albumsArray_.at(path.item));
  return cell;
}

void ZVAlbumsPickerViewController::didTapRow(ui::IndexPath path) {
  navigationController()->push(
      std::make_shared<ZVImagePickerViewController>(ZVImagePickerViewController::Options{
          .selectedDir = selectedDir_, .selectedGroup = albumsArray_.at(path.item)}),
      true);
}
