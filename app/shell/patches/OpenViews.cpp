// Views, pages, and the calls by which they tell what happens.

#include "app/shell/patches/IndexPathBridge.h"
#include "app/shell/patches/OpenClasses.h"
#include "platform/ui/Calls.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/controls/Switch.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/text/TextField.h"
#include "platform/ui/view/Label.h"
#include "sdk/patch/runtime/ClassBuilder.h"

namespace shell {
namespace {

using patch::ClassBuilder;
using ui::View;
using Page = ui::ViewController;

/// Lets the patch of a page's or control's class come between.
class PatchableCalls final : public ui::Calls {
  template <class Receiver, auto method, class Owner>
  static auto send(Owner& owner, auto&&... arguments) {
    // One that is still being made has no owner yet, and is not patched.
    const auto receiver = [&] {
      auto* const object = dynamic_cast<Receiver*>(&owner);
      return object ? patch::ownerOf(*object) : nullptr;
    };
    return patch::send<method>(owner, receiver, std::forward<decltype(arguments)>(arguments)...);
  }

  void didLoad(Page& page) override { send<Page, &Page::viewDidLoad>(page); }
  void willAppear(Page& page, bool animated) override {
    send<Page, &Page::viewWillAppear>(page, animated);
  }
  void didAppear(Page& page, bool animated) override {
    send<Page, &Page::viewDidAppear>(page, animated);
  }
  void willDisappear(Page& page, bool animated) override {
    send<Page, &Page::viewWillDisappear>(page, animated);
  }
  void didDisappear(Page& page, bool animated) override {
    send<Page, &Page::viewDidDisappear>(page, animated);
  }
  ui::CellPtr cellForItem(ui::CollectionDataSource& source, ui::CollectionView& list,
                          ui::IndexPath path) override {
    return send<Page, &ui::CollectionDataSource::cellForItemAtIndexPath>(source, list, path);
  }
  void didSelectItem(ui::CollectionDelegate& delegate, ui::CollectionView& list,
                     ui::IndexPath path) override {
    send<Page, &ui::CollectionDelegate::didSelectItemAtIndexPath>(delegate, list, path);
  }
  ui::CellPtr cellForRow(ui::TableDataSource& source, ui::TableView& table,
                         ui::IndexPath path) override {
    return send<Page, &ui::TableDataSource::cellForRowAtIndexPath>(source, table, path);
  }
  void didSelectRow(ui::TableDelegate& delegate, ui::TableView& table,
                    ui::IndexPath path) override {
    send<Page, &ui::TableDelegate::didSelectRowAtIndexPath>(delegate, table, path);
  }
  void send(ui::Control& control, ui::ControlEvent event) override {
    send<ui::Control, &ui::Control::send>(control, event);
  }
};

/// Screens keep their views in private fields, so a patch finds one by what it shows.
ui::ViewPtr viewWithText(View& view, const QString& text) {
  if (view.shownText() == text) return ui::strong(&view);
  for (const ui::ViewPtr& child : view.children()) {
    if (auto found = viewWithText(*child, text)) return found;
  }
  return nullptr;
}

/// In place of all that the control did when it was tapped.
void setAction(ui::Control& control, const std::function<void()>& action) {
  control.offAll();
  if (action) control.onTap([action](ui::Control&) { action(); });
}

void openControls() {
  using ui::Control;
  ClassBuilder<Control, View>("Control")
      .replaceable<&Control::send>("send:")
      .method("setAction:", &setAction)
      .method("isEnabled", &Control::isEnabled)
      .method("setEnabled:", &Control::setEnabled)
      .method("isSelected", &Control::isSelected)
      .method("setSelected:", &Control::setSelected);
  ClassBuilder<ui::Button, Control>("Button")
      .method("title", &ui::Button::currentTitle)
      .method("setTitle:",
              [](ui::Button& button, const QString& title) { button.setTitle(title); });
  ClassBuilder<ui::Switch, Control>("Switch")
      .method("isOn", &ui::Switch::isOn)
      .method("setOn:", [](ui::Switch& control, bool isOn) { control.setOn(isOn, false); });
  ClassBuilder<ui::TextField, Control>("TextField")
      .method("text", &ui::TextField::text)
      .method("setText:", &ui::TextField::setText);
}

void openPages() {
  using namespace ui;
  ClassBuilder<Page>("ViewController")
      .replaceable<&Page::viewDidLoad>("viewDidLoad")
      .replaceable<&Page::viewWillAppear>("viewWillAppear:")
      .replaceable<&Page::viewDidAppear>("viewDidAppear:")
      .replaceable<&Page::viewWillDisappear>("viewWillDisappear:")
      .replaceable<&Page::viewDidDisappear>("viewDidDisappear:")
      .replaceable<&CollectionDataSource::cellForItemAtIndexPath>(
          "collectionView:cellForItemAtIndexPath:")
      .replaceable<&CollectionDelegate::didSelectItemAtIndexPath>(
          "collectionView:didSelectItemAtIndexPath:")
      .replaceable<&TableDataSource::cellForRowAtIndexPath>("tableView:cellForRowAtIndexPath:")
      .replaceable<&TableDelegate::didSelectRowAtIndexPath>("tableView:didSelectRowAtIndexPath:")
      .method("view", &Page::view)
      .method("title", &Page::title)
      .method("setTitle:", &Page::setTitle)
      .method("presentViewController:animated:",
              [](Page& page, const PagePtr& next, bool animated) { page.present(next, animated); })
      .method("dismiss:", [](Page& page, bool animated) { page.dismiss(animated); })
      .method("push:animated:", [](Page& page, const PagePtr& next, bool animated) {
        if (const auto navigation = page.navigationController()) navigation->push(next, animated);
      });
  ClassBuilder<Alert, Page>("Alert")
      .classMethod(
          "alertWithTitle:message:",
          [](const QString& title, const QString& message) { return Alert::make(title, message); })
      .method("addButton:action:",
              [](Alert& alert, const QString& title, const std::function<void()>& action) {
                alert.addButton(title, AlertButton::normal, action);
              })
      .method("message", &Alert::message)
      .method("show", [](Alert& alert) { alert.show(); });
  Calls::install(std::make_shared<PatchableCalls>());
}

}  // namespace

void openViews() {
  ClassBuilder<View>("View")
      .method("subviews",
              [](const View& view) {
                return std::vector<ui::ViewPtr>(view.children().begin(), view.children().end());
              })
      .method("viewWithText:", &viewWithText)
      .method("addSubview:", [](View& view, View& child) { view.add(ui::strong(&child)); })
      .method("removeFromParent", &View::removeFromParent)
      .method("frame", &View::frame)
      .method("setFrame:", &View::setFrame)
      .method("sizeToFit", &View::sizeToFit)
      .method("isHidden", &View::isHidden)
      .method("setHidden:", &View::setHidden)
      .method("setAlpha:", &View::setAlpha);
  ClassBuilder<ui::Label, View>("Label")
      .method("text", &ui::Label::text)
      .method("setText:", &ui::Label::setText);
  ClassBuilder<ui::CollectionCell, View>("CollectionCell");
  ClassBuilder<ui::CollectionView, View>("CollectionView")
      .method("reload", &ui::CollectionView::reload);
  ClassBuilder<ui::TableView, ui::CollectionView>("TableView");
  openControls();
  openPages();
}

}  // namespace shell
