#include "app/gallery/Scenes.h"

#include "app/gallery/Pages.h"
#include "app/shared/screens/settings/SettingsCells.h"
#include "app/shared/screens/settings/ZVSettingBaseViewController.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/controls/ProgressView.h"
#include "platform/ui/controls/SegmentedControl.h"
#include "platform/ui/controls/Spinner.h"
#include "platform/ui/controls/Switch.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/text/TextField.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Pictures.h"
#include "platform/ui/view/Theme.h"

namespace gallery {
namespace {

using namespace ui;

/// All small controls on one page, placed by constraints.
class ControlsPage final : public ViewController {
 public:
  ControlsPage() { setTitle("控件"); }

  void viewDidLoad() override {
    view()->setBackgroundColor(Theme::groupedBackground);
    View* above = nullptr;
    const auto row = [&](const QString& title, const ViewPtr& control) {
      auto card = view()->add(std::make_shared<View>());
      card->setBackgroundColor(Qt::white);
      card->setCornerRadius(8);
      auto label = card->add(std::make_shared<Label>(title, systemFont(16), Theme::text));
      card->add(control);
      Pin(card).left(12).right(12).height(56);
      above ? Pin(card).below(above, 10) : Pin(card).below(topGuide().get(), 14);
      Pin(label).left(16).centerY();
      Pin(control).right(16).centerY();
      above = card.get();
    };
    auto on = std::make_shared<Switch>();
    on->setOn(true);
    row("自动备份照片", on);
    row("仅在无线网络下上传", std::make_shared<Switch>());
    auto segments = std::make_shared<SegmentedControl>(QStringList{"全部", "照片", "视频"});
    row("显示", segments);
    auto progress = std::make_shared<ProgressView>();
    progress->setProgress(0.62);
    Pin(progress).width(140).height(3);
    row("空间 6.2 GB / 10 GB", progress);
    auto spinner = std::make_shared<Spinner>();
    spinner->start();
    row("正在同步", spinner);
    auto button = std::make_shared<Button>("登录");
    button->setBackgroundImage(Image::named("btn_blue"));
    button->setBackgroundImage(Image::named("btn_blue_pressed"), ButtonState::highlighted);
    button->setTitleColor(Qt::white);
    Pin(button).width(90).height(36);
    row("按钮", button);
    auto field = std::make_shared<TextField>();
    field->setPlaceholder("请输入KX号或手机号");
    Pin(field).width(180).height(30);
    row("帐号", field);
  }
};

/// The client's named pictures on one page.
class PicturesPage final : public ViewController {
 public:
  PicturesPage() { setTitle("图片"); }

  void viewDidLoad() override {
    view()->setBackgroundColor(rgb(0x8FA3BF));
    const auto sheet = view()->add(std::make_shared<ScrollView>(view()->bounds()));
    sheet->setResizing(kFills);
    QPointF at(6, 6);
    for (const QString& name : pictureNames()) {
      const auto image = sheet->add(std::make_shared<ImageView>(Image::named(name)));
      image->setContentMode(image->width() > kCell ? ContentMode::fit : ContentMode::center);
      image->setFrame(QRectF(at, QSizeF(kCell, kCell)));
      at.rx() += kCell + 2;
      if (at.x() + kCell > sheet->width()) at = {6, at.y() + kCell + 2};
    }
    sheet->setContentSize({sheet->width(), at.y() + kCell + 6});
  }

 private:
  static constexpr double kCell = 24;
};

/// One of each plain cell of the settings.
class SettingCellsPage final : public ZVSettingBaseViewController {
 public:
  SettingCellsPage() { setTitle("设置的单元格"); }

  void viewDidLoad() override {
    ZVSettingBaseViewController::viewDidLoad();
    addRow<SettingsTableViewCell>("带箭头")->showArrow();
    addRow<SettingsTableViewCell>("带数值")->valueLabel()->setText("12.5MB");
    addRow<ZVSettingTableViewCell>("按下时")->setHighlighted(true, false);
    addRow<SettingLogOutTableViewCell>("操作");
  }

 private:
  template <class Cell>
  std::shared_ptr<Cell> addRow(const QString& title) {
    const auto cell = std::make_shared<Cell>();
    cell->textLabel()->setText(title);
    cell->setFrame(QRectF(0, 80 + 50.0 * view()->children().size(), view()->width(), 50));
    return view()->add(cell);
  }
};

/// Three tabs, each with its own stack.
PagePtr tabs(int selected) {
  auto controller = std::make_shared<TabBarController>();
  controller->setPages(
      {inNavigation(tablePage()), inNavigation(photosPage(4)), inNavigation(groupedPage())});
  for (const auto& page : controller->pages()) {
    auto& root = *static_cast<NavigationController&>(*page).pages().front();
    page->tabBarItem()->setTitle(root.title());
    page->tabBarItem()->setImage(root.tabBarItem()->image());
    page->tabBarItem()->setSelectedImage(root.tabBarItem()->selectedImage());
  }
  controller->setSelectedIndex(selected);
  controller->setDot(2, true);
  return controller;
}

std::vector<Scene> basicScenes() {
  return {
      {"controls", [] { return inNavigation(std::make_shared<ControlsPage>()); }},
      {"table", [] { return tabs(0); }},
      {"pull-to-refresh", [] { return tabs(0); },
       [](const Driver& driver) {
         driver.drag({200, 200}, {200, 420}, 0.3, true);
       }},
      {"swipe-row", [] { return tabs(0); },
       [](const Driver& driver) {
         driver.drag({300, 200}, {180, 200}, 0.3);
       }},
      {"sheet", [] { return tabs(0); }, [](const Driver& driver) { driver.tap("预算表.xlsx"); }},
      {"alert", [] { return tabs(0); },
       [](const Driver& driver) {
         driver.tap("预算表.xlsx");
         driver.settle();
         driver.tap("删除");
       }},
      {"sheet-over-alert", [] { return tabs(0); },
       [](const Driver& driver) {
         const auto show = [&](AlertStyle style, const QString& title, const QString& choice) {
           driver.run([&] {
             const auto alert = Alert::make(title, {}, style);
             alert->addButton(choice);
             alert->addCancel("取消");
             alert->show();
           });
           driver.settle();
         };
         show(AlertStyle::alert, "网络已断开，上传已暂停", "设置");
         show(AlertStyle::sheet, "用移动网络继续上传？", "继续上传");
       }},
      {"photos", [] { return tabs(1); }},
      {"photos-scrolled", [] { return tabs(1); },
       [](const Driver& driver) {
         driver.drag({200, 500}, {200, 150}, 0.1);
       }},
      {"photos7", [] { return inNavigation(photosPage(7)); }},
      {"photos10", [] { return inNavigation(photosPage(10)); }},
      {"pinch", [] { return tabs(1); },
       [](const Driver& driver) {
         driver.pinch({187, 330}, 300, 100);
       }},
      {"preview", [] { return tabs(1); },
       [](const Driver& driver) { driver.tap(QPointF(140, 250)); }},
      {"preview-zoomed", [] { return tabs(1); },
       [](const Driver& driver) {
         driver.tap(QPointF(140, 250));
         driver.settle();
         driver.tap(QPointF(200, 350), 2);
       }},
      {"between-photos", [] { return tabs(1); },
       [](const Driver& driver) {
         driver.tap(QPointF(140, 250));
         driver.settle();
         driver.drag({300, 350}, {140, 350}, 0.2, true);
       }},
      {"grouped", [] { return tabs(2); }},
      {"pushed", [] { return tabs(2); }, [](const Driver& driver) { driver.tap("箭头"); }},
      {"half-way-back", [] { return tabs(2); },
       [](const Driver& driver) {
         driver.tap("箭头");
         driver.settle();
         driver.drag({5, 300}, {160, 300}, 0.3, true);
       }},
      {"typing", [] { return inNavigation(feedbackPage()); },
       [](const Driver& driver) {
         driver.tap("请写下您遇到的问题或建议");
         driver.type("照片备份很方便，希望可以按人物分类。");
         driver.compose("xie'xie");
       }},
      {"toast", [] { return inNavigation(feedbackPage()); },
       [](const Driver& driver) {
         driver.tap("请写下您遇到的问题或建议");
         driver.type("很好");
         driver.tap("提交");
         driver.wait(0.5);
       }},
      {"article", [] { return inNavigation(articlePage()); },
       [](const Driver& driver) { driver.wait(2.5); }},
      {"pdf", [] { return inNavigation(pdfPage()); }, [](const Driver& driver) { driver.wait(1); }},
      {"setting-cells", [] { return inNavigation(std::make_shared<SettingCellsPage>()); }},
      {"pictures", [] { return inNavigation(std::make_shared<PicturesPage>()); }},
  };
}

}  // namespace

PagePtr inNavigation(PagePtr page) {
  return std::make_shared<NavigationController>(std::move(page));
}

const std::vector<Scene>& scenes() {
  static const std::vector<Scene> all = [] {
    auto scenes = basicScenes();
    for (Scene& scene : sharedViewScenes()) scenes.push_back(std::move(scene));
    for (Scene& scene : listScreenScenes()) scenes.push_back(std::move(scene));
    return scenes;
  }();
  return all;
}

PagePtr makeScene(const QString& name) {
  for (const Scene& scene : scenes()) {
    if (scene.name == name) return scene.make();
  }
  return nullptr;
}

}  // namespace gallery
