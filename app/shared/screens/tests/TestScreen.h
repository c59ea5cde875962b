#pragma once

#include "app/routes/Routes.h"
#include "app/routes/Search.h"
#include "app/shared/screens/cells/ZVBaseListCollectionViewCell.h"
#include "app/shared/screens/list/ZVCollectionViewController.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/touch/TouchRouter.h"
#include "sdk/cloud/model/ZelvarFile.h"

/// A file whose name is its id.
inline ListItem entry(const QString& name) {
  const auto file = std::make_shared<ZelvarFile>();
  file->setFid(name);
  file->setName(name);
  return file;
}

/// Items named "section/item", in tiles or rows.
inline ListSections sectionsOf(const std::vector<int>& counts) {
  ListSections sections;
  for (size_t section = 0; section < counts.size(); ++section) {
    ListSection& items = sections.emplace_back();
    for (int item = 0; item < counts[section]; ++item) {
      items.push_back(entry(QString("%1/%2").arg(section).arg(item)));
    }
  }
  return sections;
}

class Rows final : public ZVCollectionViewFlowLayout {
 public:
  Rows() {
    autoSpace = false;
    setItemSpacing(0);
    setLineSpacing(0);
    setColumnCount(1);
    setItemSize({375, 55});
  }
};

/// A list screen whose switches a test may set, and which writes down what it is asked to load.
class TestScreen final : public ZVCollectionViewController, public ZVListActionViewDelegate {
 public:
  using ZVCollectionViewController::isBottomRefreshing;
  explicit TestScreen(std::vector<int> counts) : counts(std::move(counts)) { setTitle("全部"); }

  using ZVCollectionViewController::indicatorSliderStyle;
  using ZVCollectionViewController::longPressToEditingEnabled;
  using ZVCollectionViewController::refreshType;
  using ZVCollectionViewController::selectedUseCheckButton;
  using ZVCollectionViewController::shouldUseLoadingTitleView;
  using ZVCollectionViewController::shouldUseSearchHeader;
  using ZVCollectionViewController::shouldUseSlideSelect;
  using ZVCollectionViewController::shouldUseZoomPinch;
  using ZVCollectionViewController::topEmptySectionCount;
  using ZVCollectionViewController::topIndent;

  void viewDidLoad() override {
    ZVCollectionViewController::viewDidLoad();
    strip->setDelegate(this);
    if (!counts.empty()) show(sectionsOf(counts));
  }
  void show(const ListSections& sections) {
    std::vector<ListHeader> headers;
    for (size_t i = 0; i < sections.size(); ++i) headers.push_back(QString("第%1组").arg(i));
    setSectionArray(sections);
    setHeadersArray(headers);
    reloadThumbData();
  }
  ListViewClass cellClass() const override {
    return hasRows ? ListViewClass::of<ZVBaseListCollectionViewCell>()
                   : ListViewClass::of<ZVCollectionViewCell>();
  }
  std::shared_ptr<ZVCollectionViewFlowLayout> makeLayout() const override {
    if (hasRows) return std::make_shared<Rows>();
    return std::make_shared<ZVCollectionViewFlowLayout>();
  }
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override {
    auto cell = ZVCollectionViewController::cellForItemAtIndexPath(list, path);
    if (auto* row = dynamic_cast<ZVBaseListCollectionViewCell*>(cell.get())) {
      row->setActionView(strip);
    }
    return cell;
  }
  void beginLoadData(bool refresh) override {
    ZVCollectionViewController::beginLoadData(refresh);
    loads += refresh ? "all " : "more ";
  }
  bool shouldPushToContainerViewController() const override {
    return previews && ZVCollectionViewController::shouldPushToContainerViewController();
  }
  bool isScrolledFast() const override {
    return fast || ZVCollectionViewController::isScrolledFast();
  }
  void resetSlider(ZVSlider&, const ListItem& item) override {
    sliderTexts << item.as<ZelvarFile>()->name();
  }
  void didPressedListActionView(ZVBaseListActionView& view, int64_t menu) override {
    const auto item = itemAt(view.indexPath()).as<ZelvarFile>();
    pressed = QString("%1 %2").arg(menu).arg(item ? item->name() : "nothing");
  }

  /// What is selected, in the order of the list.
  QStringList selected() {
    QStringList names;
    for (const ListItem& item : itemArray()) {
      if (selectedSet().contains(item)) names << item.as<ZelvarFile>()->name();
    }
    return names;
  }

  std::vector<int> counts;
  bool hasRows = false;
  bool fast = false;
  bool previews = false;
  std::string loads;
  QString pressed;
  QStringList sliderTexts;
  const std::shared_ptr<ZVBaseListActionView> strip =
      std::make_shared<ZVBaseListActionView>(kListActionRename | kListActionDelete);
};

/// A phone that shows one.
class OnScreen {
 public:
  ~OnScreen() {
    phone.run([this] { screen.reset(); });
  }

  void show(const std::vector<int>& counts, const std::function<void(TestScreen&)>& setUp = {}) {
    phone.show([&] {
      routes::add<route::Search>([](auto&, auto&) {});
      screen = std::make_shared<TestScreen>(counts);
      screen->navigationItem()->setRightItem(screen->defaultEditButtonItem());
      if (setUp) setUp(*screen);
      return std::make_shared<ui::NavigationController>(screen);
    });
  }
  void edit() {
    phone.run([&] { screen->setEditing(true); });
    phone.driver.settle();
  }
  QStringList selected() {
    QStringList names;
    phone.run([&] { names = screen->selected(); });
    return names;
  }
  QPointF middleOf(ui::IndexPath path) {
    QPointF middle;
    phone.run([&] {
      const auto& list = screen->collectionView();
      middle = list->convert(list->frameOf(path).center(), nullptr);
    });
    return middle;
  }
  double offset() {
    double y = 0;
    phone.run([&] { y = screen->collectionView()->offset().y(); });
    return y;
  }

  // A finger that stays down.
  void touch(QPointF at) {
    phone.run([&] { ui::Screen::main().touches().down(0, at); });
  }
  void slideTo(QPointF at) {
    phone.driver.wait(0.05);
    phone.run([&] { ui::Screen::main().touches().move(0, at); });
  }
  void lift(QPointF at) {
    phone.run([&] { ui::Screen::main().touches().up(0, at); });
    phone.driver.settle();
  }

  ui::testing::Phone phone;
  std::shared_ptr<TestScreen> screen;
};
