#include "platform/photos/ImagePicker.h"

#include "base/Process.h"
#include "platform/photos/Consent.h"
#include "platform/ui/lists/CollectionView.h"
#include "platform/ui/lists/FlowLayout.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Theme.h"

namespace platform::photos {
namespace {

constexpr char kCell[] = "picture";
constexpr int kColumns = 4;
constexpr double kGap = 2;

class PictureCell final : public ui::CollectionCell {
 public:
  PictureCell() {
    picture_->setContentMode(ui::ContentMode::fill);
    picture_->setBackgroundColor({222, 226, 233});
    picture_->setClips(true);
  }

  void setAsset(const AssetPtr& asset, QSizeF size) {
    request_.cancel();
    asset_ = asset;
    picture_->setImage({});
    const auto show = onMain(weakly([this, asset](const QImage& image) {
      if (asset == asset_) picture_->setImage(ui::Image(image));
    }));
    request_ = PhotoLibrary::shared()->requestImage(
        asset->localIdentifier, {(size * ui::Screen::main().scale()).toSize(), true}, show);
  }

  void layout() override {
    CollectionCell::layout();
    picture_->setFrame(bounds());
    mark_->setCenter({width() - mark_->width() / 2 - 4, mark_->height() / 2 + 4});
    lookChanged(false);
  }

 private:
  void lookChanged(bool) override { mark_->setHidden(!isSelected()); }

  const std::shared_ptr<ui::ImageView> picture_ =
      contentView()->add(std::make_shared<ui::ImageView>());
  const ui::ViewPtr mark_ =
      contentView()->add(std::make_shared<ui::ImageView>(ui::Image::named("checkbox_on")));
  AssetPtr asset_;
  OperationQueue::Handle request_;
};

/// The library's pictures, the newest first; one of them can be chosen.
class PictureGrid final : public ui::ViewController,
                          public ui::CollectionDataSource,
                          public ui::CollectionDelegate {
 public:
  PictureGrid(const QString& title, const QString& doneTitle, std::function<void(AssetPtr)> done)
      : done_(std::move(done)),
        doneItem_(ui::BarItem::text(doneTitle, weakly([this](ui::BarItem&) { close(chosen_); }))) {
    setTitle(title);
    doneItem_->setEnabled(false);
    navigationItem()->setRightItem(doneItem_);
    navigationItem()->setLeftItem(
        ui::BarItem::text("取消", weakly([this](ui::BarItem&) { close(nullptr); })));
  }

  void viewDidLoad() override {
    const double side = std::floor(2 * (view()->width() + kGap) / kColumns) / 2 - kGap;
    layout_->setItemSize({side, side});
    layout_->setItemSpacing(kGap);
    layout_->setLineSpacing(kGap);
    grid_ = view()->add(std::make_shared<ui::CollectionView>(layout_, view()->bounds()));
    grid_->setResizing(ui::kFills);
    grid_->registerCell(kCell, [] { return std::make_shared<PictureCell>(); });
    grid_->setDataSource(this);
    grid_->setDelegate(this);
    const auto show = onMain(weakly([this](const Assets& all) { showPictures(all); }));
    Queue::global().async([show] {
      const SnapshotPtr library = PhotoLibrary::shared()->snapshot();  // may wait for a scan
      show(library->cameraRoll()->assets);
    });
  }

 private:
  void showPictures(const Assets& all) {
    std::copy_if(all.rbegin(), all.rend(), std::back_inserter(pictures_),
                 [](const AssetPtr& asset) { return asset->mediaType == MediaType::image; });
    grid_->reload();
    if (!pictures_.empty()) return;
    const auto hint = view()->add(
        std::make_shared<ui::Label>("没有照片", ui::systemFont(17), ui::Theme::hintText));
    hint->sizeToFit();
    hint->setCenter(view()->bounds().center());
  }

  /// First the answer: what is typed while this slides away belongs behind the picture.
  void close(const AssetPtr& asset) {
    const auto done = std::exchange(done_, nullptr);
    if (!done) return;
    done(asset);
    dismiss(true);
  }

  int numberOfItemsInSection(ui::CollectionView&, int) override {
    return static_cast<int>(pictures_.size());
  }

  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& grid, ui::IndexPath path) override {
    const auto cell = grid.dequeue<PictureCell>(kCell);
    cell->setAsset(pictures_.at(path.item), layout_->itemSize());
    return cell;
  }

  void didSelectItemAtIndexPath(ui::CollectionView&, ui::IndexPath path) override {
    chosen_ = pictures_.at(path.item);
    doneItem_->setEnabled(true);
  }

  std::function<void(AssetPtr)> done_;
  const std::shared_ptr<ui::BarItem> doneItem_;
  const std::shared_ptr<ui::FlowLayout> layout_ = std::make_shared<ui::FlowLayout>();
  std::shared_ptr<ui::CollectionView> grid_;
  Assets pictures_;
  AssetPtr chosen_;
};

void presentGrid(ui::ViewController& over, const QString& title, const QString& doneTitle,
                 std::function<void(AssetPtr)> done) {
  over.present(std::make_shared<ui::NavigationController>(
                   std::make_shared<PictureGrid>(title, doneTitle, std::move(done))),
               true);
}

}  // namespace

void pickFromLibrary(ui::ViewController& over, std::function<void(AssetPtr)> done) {
  presentGrid(over, "相册", "完成", std::move(done));
}

const std::shared_ptr<Camera>& Camera::shared() {
  return base::shared<Camera>();
}

void Camera::takePicture(ui::ViewController& over, std::function<void(const QImage&)> done) {
  if (authorization() == Authorization::notDetermined) {
    return askForCamera(over.weakly([this, &over, done](bool granted) {
      setAuthorization(granted ? Authorization::authorized : Authorization::denied);
      takePicture(over, done);
    }));
  }
  if (authorization() != Authorization::authorized) return done({});
  presentGrid(over, "相机", "使用照片", [done](const AssetPtr& shot) {
    if (!shot) return done({});
    PhotoLibrary::shared()->requestImage(shot->localIdentifier, {}, onMain(done));
  });
}

}  // namespace platform::photos
