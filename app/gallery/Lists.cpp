// Scenes made of lists: a table with sections, a photo grid, rows of files.
#include <QDate>
#include <algorithm>
#include <cmath>
#include <map>

#include "app/gallery/Pages.h"
#include "base/Executor.h"
#include "platform/ui/controls/Spinner.h"
#include "platform/ui/controls/Switch.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/lists/TableView.h"
#include "platform/ui/lists/TransitionLayout.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/PageController.h"
#include "platform/ui/touch/TapGesture.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Pictures.h"
#include "platform/ui/view/Theme.h"
#include "samples/Photo.h"

namespace gallery {

using namespace ui;

Image photo(int number, double side) {
  return Image(samples::Photo{number, (QSizeF(side, side) * 2).toSize()}.image(), 2);
}

namespace {

const std::vector<Image>& photos(double side) {
  static std::map<double, std::vector<Image>> all;
  auto& images = all[side];
  for (int i = static_cast<int>(images.size()); i < 42; ++i) images.push_back(photo(i, side));
  return images;
}

class PhotoCell final : public CollectionCell {
 public:
  std::shared_ptr<ImageView> picture = contentView()->add(std::make_shared<ImageView>());
  void layout() override {
    CollectionCell::layout();
    picture->setFrame(contentView()->bounds());
  }
};

class DayHeader final : public CollectionCell {
 public:
  std::shared_ptr<Label> label =
      contentView()->add(std::make_shared<Label>(QString(), mediumFont(14), Theme::text));
  DayHeader() { setBackgroundColor(rgb(0xFFFFFF, 0.94)); }
  void layout() override {
    CollectionCell::layout();
    label->setFrame(contentView()->bounds().adjusted(12, 0, -12, 0));
  }
};

/// One photo that can be made larger with two fingers or two taps.
class PhotoPage final : public ViewController, public ScrollDelegate {
 public:
  explicit PhotoPage(int number) : number(number) {}
  const int number;

  void viewDidLoad() override {
    view()->setBackgroundColor(Qt::black);
    setAdjustsScrollInsets(false);
    scroll_ = view()->add(std::make_shared<ScrollView>());
    scroll_->setDelegate(this);
    scroll_->setZoomRange(1, 4);
    picture_ = scroll_->add(std::make_shared<ImageView>(photo(number, 375)));
    const auto twice = std::make_shared<TapGesture>(2);
    twice->addTarget(weakly([this](Gesture& tap) {
      const QPointF at = tap.location(picture_.get());
      if (scroll_->zoom() > 1) return scroll_->setZoom(1, true);
      scroll_->zoomTo(QRectF(at - QPointF(70, 70), QSizeF(140, 140)), true);
    }));
    scroll_->addGesture(twice);
  }
  void viewDidLayoutSubviews() override {
    if (scroll_->frame() == view()->bounds()) return;
    scroll_->setFrame(view()->bounds());
    scroll_->setZoom(1);
  }
  View* viewForZooming(ScrollView&) override { return picture_.get(); }

 private:
  std::shared_ptr<ScrollView> scroll_;
  std::shared_ptr<ImageView> picture_;
};

class PhotoSource final : public Object, public PageSource {
 public:
  static PagePtr page(int number) {
    return number < 0 ? nullptr : std::make_shared<PhotoPage>(number);
  }
  PagePtr pageBefore(PageController&, ViewController& page) override {
    return PhotoSource::page(static_cast<PhotoPage&>(page).number - 1);
  }
  PagePtr pageAfter(PageController&, ViewController& page) override {
    return PhotoSource::page(static_cast<PhotoPage&>(page).number + 1);
  }
};

/// Photos to turn over, as the preview shows them.
class PreviewPage final : public PageController {
 public:
  explicit PreviewPage(int number)
      : PageController(false, 20), source_(std::make_shared<PhotoSource>()) {
    setTitle("预览");
    setHidesBottomBarWhenPushed(true);
    setSource(source_.get());
    setPage(PhotoSource::page(number));
  }
  void viewDidLoad() override {
    PageController::viewDidLoad();
    view()->setBackgroundColor(Qt::black);
  }

 private:
  std::shared_ptr<PhotoSource> source_;
};

/// A grid of photos by day that a pinch or the button makes denser.
class PhotosPage final : public ViewController,
                         public CollectionDataSource,
                         public CollectionDelegate {
 public:
  explicit PhotosPage(int columns) : columns_(columns) {
    setTitle("网格");
    tabBarItem()->setImage(Image::named("tab_ic_photo"));
    tabBarItem()->setSelectedImage(Image::named("tab_ic_photo_selected"));
    navigationItem()->setRightItem(
        BarItem::text("密度", weakly([this](BarItem&) {
                        columns_ = columns_ == 4 ? 7 : columns_ == 7 ? 10 : 4;
                        list_->setLayout(layout(columns_), true);
                      })));
  }

  static std::shared_ptr<FlowLayout> layout(int columns) {
    auto grid = std::make_shared<FlowLayout>();
    const double gap = columns == 4 ? 1 : columns == 7 ? 3 : 5;
    const double width = Screen::main().size().width();
    const double side = std::floor((width - gap * (columns - 1)) / columns);
    grid->setItemSize({side, side});
    grid->setItemSpacing(gap);
    grid->setLineSpacing(gap);
    grid->setHeaderSize({0, 36});
    grid->setPinsHeaders(true);
    return grid;
  }

  void viewDidLoad() override {
    list_ = view()->add(std::make_shared<CollectionView>(layout(columns_), view()->bounds()));
    list_->setResizing(kFills);
    list_->registerCell<PhotoCell>("photo");
    list_->registerCell<DayHeader>("day");
    list_->setDataSource(this);
    list_->setDelegate(this);
    auto pinch = std::make_shared<PinchGesture>();
    pinch->addTarget(
        weakly([this](Gesture& gesture) { pinched(static_cast<PinchGesture&>(gesture)); }));
    list_->addGesture(pinch);
  }

  int numberOfSections(CollectionView&) override { return 400; }
  int numberOfItemsInSection(CollectionView&, int section) override {
    return 7 + section * 13 % 40;
  }
  CellPtr cellForItemAtIndexPath(CollectionView& list, IndexPath path) override {
    const auto cell = list.dequeue<PhotoCell>("photo");
    cell->picture->setImage(photos(93)[numberOf(path)]);
    return cell;
  }
  static int numberOf(IndexPath path) { return (path.section * 7 + path.item * 5) % 42; }
  void didSelectItemAtIndexPath(CollectionView&, IndexPath path) override {
    navigationController()->push(std::make_shared<PreviewPage>(numberOf(path)), true);
  }
  CellPtr viewForElement(CollectionView& list, ElementKind, IndexPath path) override {
    const auto header = list.dequeue<DayHeader>("day");
    const QDate day = QDate(2026, 12, 26).addDays(-path.section * 3);
    header->label->setText(path.section == 0 ? QStringLiteral("今天")
                                             : day.toString(QStringLiteral("yyyy年M月d日")));
    return header;
  }

 private:
  void pinched(PinchGesture& pinch) {
    if (pinch.state() == GestureState::changed && !transition_) {
      const int to = pinch.scale() < 1 ? (columns_ == 4 ? 7 : 10) : (columns_ == 10 ? 7 : 4);
      if (to == columns_) return;
      const int from = std::exchange(columns_, to);
      transition_ = list_->startTransition(layout(to), weakly([this, from](bool finished) {
                                             transition_ = nullptr;
                                             if (!finished) columns_ = from;
                                           }));
    }
    if (!transition_) return;
    const double progress = std::min(std::abs(std::log2(pinch.scale())), 1.0);
    if (pinch.isRunning()) return transition_->setProgress(progress);
    progress > 0.4 ? list_->finishTransition() : list_->cancelTransition();
  }

  std::shared_ptr<CollectionView> list_;
  std::shared_ptr<TransitionLayout> transition_;
  int columns_;
};

/// Shows the push and the swipe back.
class PushedPage final : public ViewController {
 public:
  explicit PushedPage(const QString& title) {
    setTitle(title);
    setHidesBottomBarWhenPushed(true);
  }
  void viewDidLoad() override {
    auto text = view()->add(
        std::make_shared<Label>("从左边缘向右滑动即可返回", systemFont(15), Theme::hintText));
    Pin(text).center();
  }
};

/// A grouped table with each kind of accessory.
class GroupedPage final : public ViewController, public TableDataSource, public TableDelegate {
 public:
  GroupedPage() {
    setTitle("分组表格");
    tabBarItem()->setImage(Image::named("tab_ic_my"));
    tabBarItem()->setSelectedImage(Image::named("tab_ic_my_selected"));
  }

  void viewDidLoad() override {
    table_ = view()->add(std::make_shared<TableView>(TableStyle::grouped, view()->bounds()));
    table_->setResizing(kFills);
    table_->registerCell("row", [] { return std::make_shared<TableCell>(TableCellStyle::value); });
    table_->setRowHeight(50);
    table_->setDataSource(this);
    table_->setDelegate(this);
  }

  struct Row {
    const char* icon;
    const char* title;
    const char* detail;
    bool hasSwitch = false;
  };
  static const std::vector<std::vector<Row>>& rows() {
    static const std::vector<std::vector<Row>> all = {
        {{"ic_mobile", "开关", "", true}, {"ic_star", "数值", "128"}, {"ic_recycle", "箭头", ""}},
        {{"ic_clipboard_toolbox", "第一行", "说明文字"}, {"ic_contacts", "第二行", "说明文字"}},
        {{"ic_setting", "单独一行", ""}}};
    return all;
  }

  int numberOfSections(TableView&) override { return static_cast<int>(rows().size()); }
  int numberOfRowsInSection(TableView&, int section) override {
    return static_cast<int>(rows()[section].size());
  }
  QString titleForHeaderInSection(TableView&, int section) override {
    return section == 1 ? QStringLiteral("分组标题") : QString();
  }
  QString titleForFooterInSection(TableView&, int section) override {
    return section == 0 ? QStringLiteral("分组下方的说明文字。") : QString();
  }
  CellPtr cellForRowAtIndexPath(TableView& table, IndexPath path) override {
    const auto cell = table.dequeue<TableCell>("row");
    const Row& row = rows()[path.section][path.item];
    cell->imageView()->setImage(Image::named(row.icon));
    cell->textLabel()->setText(row.title);
    cell->detailLabel()->setText(row.detail);
    cell->setSeparatorInset(57);
    if (row.hasSwitch) {
      auto control = std::make_shared<Switch>();
      control->setOn(true);
      cell->setAccessoryView(control);
    } else {
      cell->setAccessory(Accessory::arrow);
    }
    return cell;
  }
  void didSelectRowAtIndexPath(TableView& table, IndexPath path) override {
    table.deselect(true);
    const Row& row = rows()[path.section][path.item];
    navigationController()->push(std::make_shared<PushedPage>(row.title), true);
  }

 private:
  std::shared_ptr<TableView> table_;
};

/// Files with name and date; pull for new ones, swipe one away, tap for its actions.
class TablePage final : public ViewController, public TableDataSource, public TableDelegate {
 public:
  TablePage() {
    setTitle("表格");
    tabBarItem()->setImage(Image::named("tab_ic_file"));
    tabBarItem()->setSelectedImage(Image::named("tab_ic_file_selected"));
    const char* names[] = {"工作资料",      "旅行照片",       "2026年度总结.docx", "预算表.xlsx",
                           "产品介绍.pptx", "合同扫描件.pdf", "早晨的海.mp3",      "生日聚会.mov",
                           "海边日落.jpg",  "项目备份.zip",   "读书笔记.txt",      "课程视频.mp4"};
    for (int i = 0; i < 60; ++i) files_.push_back(QString::fromUtf8(names[i % 12]));
  }

  void viewDidLoad() override {
    table_ = view()->add(std::make_shared<TableView>(TableStyle::plain, view()->bounds()));
    table_->setResizing(kFills);
    table_->registerCell("file",
                         [] { return std::make_shared<TableCell>(TableCellStyle::subtitle); });
    table_->setRowHeight(55);
    table_->setDataSource(this);
    table_->setDelegate(this);
    spinner_ = table_->add(std::make_shared<Spinner>());
    hint_ = table_->add(std::make_shared<Label>("下拉刷新", systemFont(13), Theme::hintText));
    hint_->setAlignment(Qt::AlignHCenter);
    hint_->setFrame(QRectF(0, -50, view()->width(), 50));
    spinner_->setFrame(QRectF(view()->width() / 2 - 60, -35, 20, 20));
  }

  int numberOfRowsInSection(TableView&, int) override { return static_cast<int>(files_.size()); }
  CellPtr cellForRowAtIndexPath(TableView& table, IndexPath path) override {
    const auto cell = table.dequeue<TableCell>("file");
    const QString& name = files_[path.item];
    const QString end = name.section('.', -1);
    const QString kind = !name.contains('.')            ? "folder"
                         : end == "docx"                ? "doc"
                         : end == "xlsx"                ? "xls"
                         : end == "pptx"                ? "ppt"
                         : end == "jpg"                 ? "bmp"
                         : end == "mov" || end == "mp4" ? "mov"
                                                        : end;
    cell->imageView()->setImage(Image::named("ico_" + kind + "_small"));
    cell->textLabel()->setText(name);
    cell->detailLabel()->setText(QString("2026-12-%1 09:%2    %3 MB")
                                     .arg(26 - path.item % 20)
                                     .arg(10 + path.item % 49)
                                     .arg(1.2 + path.item * 0.7, 0, 'f', 1));
    cell->setSeparatorInset(67);
    return cell;
  }
  std::optional<QString> actionTitleForRowAtIndexPath(TableView&, IndexPath) override {
    return QStringLiteral("删除");
  }
  void commitDeleteForRowAtIndexPath(TableView& table, IndexPath path) override {
    files_.removeAt(path.item);
    table.deleteRow(path);
  }
  void didSelectRowAtIndexPath(TableView& table, IndexPath path) override {
    table.deselect(true);
    const auto sheet = Alert::make(files_[path.item], {}, AlertStyle::sheet);
    sheet->addButton("分享");
    sheet->addButton("下载到手机");
    sheet->addButton("删除", AlertButton::destructive, weakly([this, path] {
                       const auto alert = Alert::make("删除文件？", "删除后可在回收站保留 30 天。");
                       alert->addCancel("取消");
                       alert->addButton("删除", AlertButton::destructive, weakly([this, path] {
                                          commitDeleteForRowAtIndexPath(*table_, path);
                                        }));
                       alert->show(this);
                     }));
    sheet->addCancel("取消");
    sheet->show(this);
  }

  void didScroll(ScrollView& list) override {
    if (refreshing_) return;
    const double pulled = -list.offset().y() - list.inset().top();
    hint_->setText(pulled > 60 ? QStringLiteral("松开刷新") : QStringLiteral("下拉刷新"));
  }
  void didEndDragging(ScrollView& list, bool) override {
    if (refreshing_ || -list.offset().y() - list.inset().top() < 60) return;
    refreshing_ = true;
    hint_->setText(QStringLiteral("正在刷新"));
    spinner_->start();
    animate(0.25, [&] { list.addToInset({0, 50, 0, 0}); });
    base::mainExecutor()->postAfter(base::Millis(1500), weakly([this] {
                                      refreshing_ = false;
                                      spinner_->stop();
                                      files_.prepend(QStringLiteral("新上传的照片.jpg"));
                                      table_->reload();
                                      animate(0.25, [this] { table_->addToInset({0, -50, 0, 0}); });
                                    }));
  }

 private:
  std::shared_ptr<TableView> table_;
  std::shared_ptr<Spinner> spinner_;
  std::shared_ptr<Label> hint_;
  QStringList files_;
  bool refreshing_ = false;
};

}  // namespace

PagePtr photosPage(int columns) {
  return std::make_shared<PhotosPage>(columns);
}
PagePtr groupedPage() {
  return std::make_shared<GroupedPage>();
}
PagePtr tablePage() {
  return std::make_shared<TablePage>();
}

}  // namespace gallery
