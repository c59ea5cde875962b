// Scenes of the base screens: photos from a server and files in rows, with all that lists can do.
#include <QDate>
#include <QTemporaryDir>

#include "app/common/items/CloudItems.h"
#include "app/gallery/Pages.h"
#include "app/gallery/Scenes.h"
#include "app/routes/Routes.h"
#include "app/routes/Search.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/images/testing/PictureServer.h"
#include "app/shared/screens/LinearProgressView.h"
#include "app/shared/screens/LoadingTitleView.h"
#include "app/shared/screens/ThemeConstant.h"
#include "app/shared/screens/cells/ZVBaseDirGridCollectionCell.h"
#include "app/shared/screens/cells/ZVBaseListCollectionViewCell.h"
#include "app/shared/screens/list/ZVCollectionViewController.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Executor.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Drawing.h"
#include "sdk/cloud/model/ZelvarNote.h"

namespace gallery {
namespace {

using namespace ui;

constexpr int kPhotos = 5000;

/// The pictures of this run, and where they are kept meanwhile.
struct Cloud {
  Cloud() { platform::setRootFolder(folder.path()); }
  QTemporaryDir folder;
  PictureServer server{[](int number) { return jpegFile(photo(number, 160)); }};
};

const QString kNoteName = QStringLiteral("笔记");

/// A folder, a note or a file, as the name says; pictures and videos have a thumbnail.
ZelvarItemPtr itemNamed(const QString& name, int number) {
  static const auto cloud = std::make_shared<Cloud>();
  const QByteArray key = QByteArray::number(number);
  if (name != kNoteName && !name.contains('.')) {
    const auto dir = std::make_shared<ZelvarDir>();
    dir->setDirkey(key);
    dir->setName(name);
    return dir;
  }
  const auto file =
      name == kNoteName ? std::make_shared<ZelvarNote>() : std::make_shared<ZelvarFile>();
  file->setFid(key);
  file->setSha(key);
  file->setName(name);
  file->setMtime(1'798'250'000'000 - number * 7'654'321LL);
  file->setSize(12'345 + number * 765'432LL);
  file->setDuration(1000 * (7 + number * 31 % 400));
  if (isThumbType(*file)) file->setThumbUrl(cloud->server.url(number) + '?');
  return file;
}

void prepareLists() {
  static const bool once = [] {
    TZImageConfig::config();
    return true;
  }();
  static_cast<void>(once);
  applyAppearance();
  routes::add<route::Search>([](auto&, auto&) {});  // there is no cloud to search
}

BarItems toolBarItems() {
  return {shareBarButtonItemWithTaget({}),    flexibleSpaceBarButtonItem(),
          downloadBarButtonItemWithTaget({}), flexibleSpaceBarButtonItem(),
          favoriteBarButtonItemWithTaget({}), flexibleSpaceBarButtonItem(),
          deleteBarButtonItemWithTaget({}),   flexibleSpaceBarButtonItem(),
          moreBarButtonItemWithTaget({})};
}

/// 5,000 photos by day. Some come late, some never.
class PhotoScreen final : public ZVCollectionViewController {
 public:
  PhotoScreen() {
    setTitle("照片");
    shouldUseSlideSelect = true;
    shouldUseSearchHeader = true;
    longPressToEditingEnabled = true;
    navigationItem()->setRightItem(defaultEditButtonItem());
  }

  void viewDidLoad() override {
    ZVCollectionViewController::viewDidLoad();
    ListSections days;
    std::vector<ListHeader> titles;
    for (int number = 0; number < kPhotos;) {
      const int end = std::min(number + 7 + static_cast<int>(days.size()) * 13 % 40, kPhotos);
      ListSection day;
      for (; number < end; ++number) {
        const bool isFilm = number % 9 == 4;
        day.push_back(itemNamed(isFilm ? "video.mov" : "photo.jpg", number));
      }
      titles.push_back(QDate(2026, 12, 26)
                           .addDays(-3 * static_cast<int>(days.size()))
                           .toString(QStringLiteral("yyyy年M月d日")));
      days.push_back(std::move(day));
    }
    setSectionArray(days);
    setHeadersArray(titles);
    endLoadData(false, {});
  }
  void makeToolBarItems() override { setBottomToolBarItems(toolBarItems()); }
};

class Rows final : public ZVCollectionViewFlowLayout {
 public:
  Rows() {
    autoSpace = false;
    setItemSpacing(0);
    setLineSpacing(0);
    setColumnCount(1);
    setItemSize({headerSize().width(), 55});
  }
};

/// Files in rows, or in tiles; more come when the list is at its end.
class FileScreen final : public ZVCollectionViewController,
                         public ZVListActionViewDelegate,
                         public ZVTypeListDropDownMenuDelegate {
 public:
  explicit FileScreen(bool answers = true) : answers_(answers) {
    setTitle("全部文件");
    shouldUseLoadingTitleView = true;
    shouldUseSlideSelect = true;
    refreshType = kRefreshTop | kRefreshBottom;
    navigationItem()->setRightItem(defaultEditButtonItem());
  }

  ListViewClass cellClass() const override {
    return ListViewClass::of<ZVBaseListCollectionViewCell>();
  }
  std::shared_ptr<ZVCollectionViewFlowLayout> makeLayout() const override {
    return std::make_shared<Rows>();
  }

  void viewDidLoad() override {
    ZVCollectionViewController::viewDidLoad();
    strip_->setDelegate(this);
    addPage();
    endLoadData(true, {});
  }
  void beginLoadData(bool refresh) override {
    ZVCollectionViewController::beginLoadData(refresh);
    if (!answers_) return;
    base::mainExecutor()->postAfter(base::Millis(1200), weakly([this, refresh] {
                                      if (refresh) files_.clear();
                                      addPage();
                                      endLoadData(files_.size() < 120, {});
                                    }));
  }
  CellPtr cellForItemAtIndexPath(CollectionView& list, IndexPath path) override {
    const auto cell = std::static_pointer_cast<ZVBaseListCollectionViewCell>(
        ZVCollectionViewController::cellForItemAtIndexPath(list, path));
    cell->setActionView(strip_);
    cell->setMenuDelegate(this);
    return cell;
  }
  void makeToolBarItems() override { setBottomToolBarItems(toolBarItems()); }

  void didPressedListActionView(ZVBaseListActionView& strip, int64_t menu) override {
    const ListItem file = itemAt(strip.indexPath());
    if (const auto row = strip.cell()) row->setActionViewVisible(false, true);
    if (menu != kListActionDelete) return ZVMessageTip::tip("这里只是样子");
    ItemSet gone;
    gone.add(file);
    std::erase(files_, file);
    deleteItemInSet(gone, true);
    ZVMessageTip::success("删除成功");
  }
  void didClickedDropDownButton(ZVBaseListCollectionViewCell& cell, Button&) override {
    cell.setActionViewVisible(true, true);
  }

 private:
  void addPage() {
    const char* names[] = {"工作资料",
                           "旅行照片",
                           "2026年度总结.docx",
                           "预算表.xlsx",
                           "产品介绍.pptx",
                           "合同扫描件.pdf",
                           "一个名字特别长、一行放不下的会议记录和附件说明文档.docx",
                           "生日聚会.mov",
                           "海边日落.jpg",
                           "项目备份.zip",
                           "读书笔记.txt",
                           "早晨的海.mp3"};
    for (int i = 0; i < 30; ++i) {
      const int number = static_cast<int>(files_.size());
      files_.push_back(itemNamed(names[number % 12], number));
    }
    setSectionArray({files_});
  }

  const bool answers_;
  const std::shared_ptr<ZVBaseListActionView> strip_ = std::make_shared<ZVBaseListActionView>(
      kListActionRename | kListActionShare | kListActionDelete);
  ListSection files_;
};

/// The tiles of folders and files, and some small views.
class TileScreen final : public ViewController {
 public:
  TileScreen() { setTitle("缩略图"); }

  void viewDidLoad() override {
    view()->setBackgroundColor(Qt::white);
    const char* names[] = {"旅行照片",     "一个名字特别长的工作资料文件夹",
                           "合同.pdf",     "海边.jpg",
                           "生日聚会.mov", "笔记"};
    for (int i = 0; i < 6; ++i) {
      if (i < 2) {
        addTile<ZVBaseDirGridCollectionCell>({10 + 180.0 * i, 80, 172, 60}, i, names[i]);
      } else {
        addTile<ZVBaseFileGridCollectionCell>({10 + 90.0 * (i - 2), 160, 84, 102}, i, names[i]);
      }
    }
    auto bar = view()->add(std::make_shared<LinearProgressView>());
    bar->setFrame(QRectF(20, 290, 335, 20));
    bar->setBgImage(Image::named("btn_gray"));
    bar->setPgressImage(Image::named("btn_blue"));
    bar->setShowCenterText(true);
    bar->setProgress(0.425);
    auto thumb = view()->add(std::make_shared<ZVThumbImageView>(QRectF(20, 330, 120, 120)));
    thumb->setImage(photo(3, 120));
    thumb->setMaskImage(Image::named("search_mask"));
    thumb->clouded = thumb->stared = true;
    thumb->timeString = "0:42";
    thumb->leftText = true;
    thumb->reloadView();
  }

 private:
  template <class Cell>
  void addTile(const QRectF& frame, int number, const QString& name) {
    auto cell = view()->add(std::make_shared<Cell>());
    cell->setFrame(frame);
    cell->setCurrentCellItem(itemNamed(name, number));
    cell->setEditing(number % 2 == 1);
    cell->setChecked(true);
    cell->willDisplay();
  }
};

template <class Page, class... Values>
std::function<PagePtr()> listPage(Values... values) {
  return [=] {
    prepareLists();
    return inNavigation(std::make_shared<Page>(values...));
  };
}

void editPhotos(const Driver& driver) {
  driver.tap(QPointF(350, 42));
}

std::function<void(const Driver&)> tip(void (*show)()) {
  return [show](const Driver& driver) {
    driver.run(show);
    driver.wait(0.5);
  };
}

}  // namespace

std::vector<Scene> listScreenScenes() {
  return {
      {"screen-photos", listPage<PhotoScreen>(), [](const Driver& driver) { driver.wait(1); }},
      {"screen-photos-search", listPage<PhotoScreen>(),
       [](const Driver& driver) {
         driver.drag({200, 200}, {200, 300});
         driver.wait(1);
       }},
      {"screen-photos-slide", listPage<PhotoScreen>(),
       [](const Driver& driver) {
         editPhotos(driver);
         driver.drag({140, 140}, {180, 140}, 0.2, true);
         driver.run([] { Screen::main().touches().move(0, {250, 480}); });
         driver.wait(0.5);
       }},
      {"screen-files", listPage<FileScreen>()},
      {"screen-files-open", listPage<FileScreen>(),
       [](const Driver& driver) {
         driver.drag({250, 200}, {60, 204});
       }},
      {"screen-files-edit", listPage<FileScreen>(),
       [](const Driver& driver) {
         editPhotos(driver);
         driver.tap("预算表.xlsx");
         driver.tap("产品介绍.pptx");
       }},
      {"screen-files-refresh", listPage<FileScreen>(false),
       [](const Driver& driver) {
         driver.drag({200, 200}, {200, 420}, 0.3);
         driver.wait(0.6);
       }},
      {"screen-files-more", listPage<FileScreen>(false),
       [](const Driver& driver) {
         for (int i = 0; i < 4; ++i) driver.drag({200, 600}, {200, 100}, 0.1);
         driver.wait(0.5);
       }},
      {"screen-tiles", listPage<TileScreen>(), [](const Driver& driver) { driver.wait(0.5); }},
      {"tip-success", listPage<FileScreen>(), tip([] { ZVMessageTip::success("删除成功"); })},
      {"tip-error", listPage<FileScreen>(),
       tip([] { ZVMessageTip::error("网络连接失败，请检查网络设置后再试一次"); })},
      {"tip-loading", listPage<FileScreen>(), tip([] { ZVMessageTip::loading("正在加载"); })},
  };
}

}  // namespace gallery
