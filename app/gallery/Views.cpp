// Scenes of the views that the client's lists share.
#include "app/gallery/Pages.h"
#include "app/gallery/Scenes.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/images/TZImageView.h"
#include "app/shared/screens/cells/ZVReusableSearchHeader.h"
#include "app/shared/screens/cells/ZVVideoTimeView.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "app/shared/views/bars/ZVNavigationItem.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/controls/PaddingTextField.h"
#include "app/shared/views/controls/ScrollViewRefresh.h"
#include "app/shared/views/controls/SegmentedView.h"
#include "app/shared/views/controls/TableCellAccessoryInfo.h"
#include "app/shared/views/controls/ZVSlider.h"
#include "app/shared/views/controls/ZVTitleChouseView.h"
#include "app/shared/views/drawing/ImageBlurGlass.h"
#include "app/shared/views/drawing/ImageColor.h"
#include "app/shared/views/drawing/ViewSugar.h"
#include "app/shared/views/messages/XKActivityIndicatorView.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "platform/ui/lists/TableView.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/ToolBar.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Theme.h"

namespace gallery {
namespace {

using namespace ui;

/// A list with the search field on top, tabs above it and a header to pull. Its title opens a
/// chooser.
class ListPage final : public ViewController, public TableDataSource {
 public:
  explicit ListPage(bool fails = false) : fails_(fails) {
    setTitle("全部文件");
    const auto button = std::make_shared<Button>("全部文件");
    button->setTitleColor(Qt::white);
    button->sizeToFit();
    button->onTap(weakly([this](Control&) { choose(); }));
    navigationItem()->setTitleView(button);
    navigationItem()->setRightItems(
        {uploadBarButtonItemWithTaget({}), editBarButtonItemWithTaget({})});
  }

  void viewDidLoad() override {
    setAdjustsScrollInsets(false);
    const double top = 64;
    tabs_ = view()->add(std::make_shared<SegmentedView>(QRectF(0, top, view()->width(), 44)));
    tabs_->setSectionTitles({"全部", "文档", "照片", "视频", "笔记", "音乐"});
    tabs_->setSelectedIndex(0);
    const QRectF rest(0, top + 44, view()->width(), view()->height() - top - 44);
    table_ = view()->add(std::make_shared<TableView>(TableStyle::plain, rest));
    table_->registerCell("file", [] { return std::make_shared<TableCell>(); });
    table_->setDataSource(this);
    addTopRefreshViewWithDidRefreshBlock(*table_, [this](UWRefreshView& header) {
      fails_ ? header.errorEndRefreshAfterDelay(1) : header.endRefreshAfterDelay(60);
    });
  }

  int numberOfRowsInSection(TableView&, int) override { return 40; }
  CellPtr cellForRowAtIndexPath(TableView& table, IndexPath path) override {
    const auto cell = table.dequeue<TableCell>("file");
    cell->imageView()->setImage(Image::named("ico_folder_small"));
    cell->textLabel()->setText(QString("文件夹 %1").arg(path.item + 1));
    setAccessoryInfo(*cell, QString("%1 个文件").arg(path.item * 7 % 50), 100);
    return cell;
  }

 private:
  void choose() {
    const auto entry = [](const QString& text, int64_t type, bool selected, bool enable = true) {
      return std::make_shared<ZVTCbject>(ZVTCbject{text, type, selected, enable});
    };
    ZVTitleChouseView::showInViewController(
        *this, {{entry("按时间排序", 0, true), entry("按A-Z排序", 1, false)},
                {entry("列表视图", 2, true), entry("缩略图视图", 3, false, false)}});
  }

  const bool fails_;
  std::shared_ptr<SegmentedView> tabs_;
  std::shared_ptr<TableView> table_;
};

/// A page without entries.
class EmptyPage final : public ViewController {
 public:
  explicit EmptyPage(std::function<ViewPtr()> make) : make_(std::move(make)) {
    setTitle("这是一个非常非常长的文件夹名称，显示不下");
  }
  void viewDidLoad() override {
    view()->setBackgroundColor(Qt::white);
    view()->add(make_());
  }

 private:
  const std::function<ViewPtr()> make_;
};

/// Small views, each on a card.
class PiecesPage final : public ViewController {
 public:
  PiecesPage() {
    setTitle("小控件");
    navigationItem()->setLeftItem(checkedAllBarButtonItemWithTaget(
        [](BarItem& item) { item.setSelected(!item.isSelected()); }));
  }

  void viewDidLoad() override {
    view()->setBackgroundColor(Theme::groupedBackground);
    auto search = view()->add(std::make_shared<ZVReusableSearchHeader>());
    search->setFrame(QRectF(0, 64, view()->width(), 44));
    search->setEditing(false);

    auto photo = view()->add(std::make_shared<TZImageView>(QRectF(20, 130, 100, 100)));
    photo->setUrl("logo");
    auto time = photo->add(std::make_shared<ZVVideoTimeView>(QRectF(0, 80, 100, 20)));
    time->textLabel()->setText("12:34");

    const Image icon = Image::named("logo");
    view()->add(std::make_shared<ImageView>(imgWithBlur(icon)))->setCenter({180, 180});
    view()
        ->add(std::make_shared<ImageView>(changeColor(icon, Theme::destructive)))
        ->setCenter({280, 180});

    auto card = view()->add(std::make_shared<View>(QRectF(20, 260, 335, 60)));
    views::addMVShadowEffect(*card);
    auto spinner = card->add(std::make_shared<XKActivityIndicatorView>(QRectF(10, 11, 38, 38)));
    spinner->setImageName("ic_loading");
    spinner->startAnimating();
    auto field = card->add(std::make_shared<PaddingTextField>());
    field->setFrame(QRectF(60, 10, 260, 40));
    field->setBackgroundColor(Theme::groupedBackground);
    field->leftPadding = 16;
    field->setText("密码左边有空");

    auto bar = view()->add(std::make_shared<ToolBar>());
    bar->setFrame(QRectF(0, view()->height() - 44, view()->width(), 44));
    bar->setItems({shareBarButtonItemWithTaget({}), flexibleSpaceBarButtonItem(),
                   downloadBarButtonItemWithTaget({}), flexibleSpaceBarButtonItem(),
                   favoriteBarButtonItemWithTaget({}), flexibleSpaceBarButtonItem(),
                   deleteBarButtonItemWithTaget({}), flexibleSpaceBarButtonItem(),
                   moreBarButtonItemWithTaget({})});

    slider_ =
        view()->add(std::make_shared<ZVSlider>(QRectF(view()->width() - 176, 340, 176, 260), true));
    slider_->monthLabel0()->setText("1");
    slider_->monthLabel1()->setText("2");
    slider_->dayAndYearLabel()->setText("26日\n2026");
    slider_->showContentView();
  }

 private:
  std::shared_ptr<ZVSlider> slider_;
};

void prepareViews() {
  static const bool once = [] {
    TZImageConfig::config();
    return true;
  }();
  static_cast<void>(once);
  ZVNavigationItem::install();
}

template <class Page, class... Values>
std::function<PagePtr()> viewPage(Values... values) {
  return [=] {
    prepareViews();
    return inNavigation(std::make_shared<Page>(values...));
  };
}

std::function<PagePtr()> empty(std::function<ViewPtr()> make) {
  return viewPage<EmptyPage>(std::move(make));
}

}  // namespace

std::vector<Scene> sharedViewScenes() {
  return {
      {"list-tabs", viewPage<ListPage>()},
      {"list-pulled", viewPage<ListPage>(),
       [](const Driver& driver) {
         driver.drag({200, 200}, {200, 380}, 0.3, true);
       }},
      {"list-refreshing", viewPage<ListPage>(),
       [](const Driver& driver) {
         driver.drag({200, 200}, {200, 420}, 0.3);
         driver.wait(0.6);
       }},
      {"list-failed", viewPage<ListPage>(true),
       [](const Driver& driver) {
         driver.drag({200, 200}, {200, 420}, 0.3);
         driver.wait(1.1);
       }},
      {"title-chooser", viewPage<ListPage>(), [](const Driver& driver) { driver.tap("全部文件"); }},
      {"empty", empty([] {
         return ZVEmptyView::initWithEmptyImage(Image::named("img_empty_photo"), "没有照片",
                                                "打开自动备份，照片不再丢失");
       })},
      {"empty-link", empty([] {
         return ZVEmptyView::initWithFullText("已有 12 个文件，查看文件",
                                              Image::named("img_empty_doc"), "查看文件", [] {});
       })},
      {"pieces", viewPage<PiecesPage>()},
      {"slider-held", viewPage<PiecesPage>(),
       [](const Driver& driver) {
         driver.tap("全选");
         driver.drag({355, 358}, {355, 420}, 0.3, true);
       }},
  };
}

}  // namespace gallery
