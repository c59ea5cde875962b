#include "app/shell/patches/OpenClasses.h"

#include "app/services/account/CloudSettingManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/PageLifeCycle.h"
#include "platform/ui/view/Label.h"
#include "sdk/patch/runtime/ClassBuilder.h"

namespace shell {
namespace {

using patch::ClassBuilder;
using ui::View;
using Page = ui::ViewController;

class PatchableLifeCycle final : public ui::PageLifeCycle {
  template <auto method>
  static void send(Page& page, auto... arguments) {
    // A page that is still being constructed has no owner, and is not patched.
    const auto owner = [&] { return std::static_pointer_cast<Page>(page.weak_from_this().lock()); };
    patch::send<method>(page, owner, arguments...);
  }

  void didLoad(Page& page) override { send<&Page::viewDidLoad>(page); }
  void willAppear(Page& page, bool animated) override {
    send<&Page::viewWillAppear>(page, animated);
  }
  void didAppear(Page& page, bool animated) override { send<&Page::viewDidAppear>(page, animated); }
  void willDisappear(Page& page, bool animated) override {
    send<&Page::viewWillDisappear>(page, animated);
  }
  void didDisappear(Page& page, bool animated) override {
    send<&Page::viewDidDisappear>(page, animated);
  }
};

QVariantList subviews(const View& view) {
  QVariantList list;
  for (const ui::ViewPtr& child : view.children()) list.append(patch::wrap(child));
  return list;
}

/// Screens keep their views in private fields, so a patch finds one by what it shows.
ui::ViewPtr viewWithText(View& view, const QString& text) {
  if (view.shownText() == text) return ui::strong(&view);
  for (const ui::ViewPtr& child : view.children()) {
    if (auto found = viewWithText(*child, text)) return found;
  }
  return nullptr;
}

void openViews() {
  ClassBuilder<View>("View")
      .method("subviews", &subviews)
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
  ClassBuilder<ui::Button, View>("Button")
      .method("title", &ui::Button::currentTitle)
      .method("setTitle:",
              [](ui::Button& button, const QString& title) { button.setTitle(title); });
}

void openPages() {
  ClassBuilder<Page>("ViewController")
      .replaceable<&Page::viewDidLoad>("viewDidLoad")
      .replaceable<&Page::viewWillAppear>("viewWillAppear:")
      .replaceable<&Page::viewDidAppear>("viewDidAppear:")
      .replaceable<&Page::viewWillDisappear>("viewWillDisappear:")
      .replaceable<&Page::viewDidDisappear>("viewDidDisappear:")
      .method("view", &Page::view)
      .method("title", &Page::title)
      .method("setTitle:", &Page::setTitle);
  ui::PageLifeCycle::install(std::make_shared<PatchableLifeCycle>());
}

void openToasts() {
  ClassBuilder<ZVMessageTip>("ZVMessageTip")
      .replaceable<&ZVMessageTip::success>("success:")
      .replaceable<&ZVMessageTip::error>("error:")
      .replaceable<&ZVMessageTip::warnning>("warnning:")
      .replaceable<&ZVMessageTip::tip>("tip:");
}

void openDefaults() {
  using platform::UserDefaults;
  ClassBuilder<UserDefaults>("UserDefaults")
      .classMethod("standard", &UserDefaults::standard)
      .method("objectForKey:", &UserDefaults::value)
      .method("integerForKey:", &UserDefaults::integer)
      .method("boolForKey:", &UserDefaults::boolean)
      .method("removeObjectForKey:", &UserDefaults::remove)
      .method("setObject:forKey:", [](UserDefaults& defaults, const QVariant& value,
                                      const QString& key) { return defaults.set(key, value); });
}

void openServices() {
  using Settings = CloudSettingManager;
  ClassBuilder<ZVServiceProtocol>("ZVServiceProtocol")
      .replaceable<&ZVServiceProtocol::willLogin>("willLogin")
      .replaceable<&ZVServiceProtocol::willLogout>("willLogout");
  ClassBuilder<Settings, ZVServiceProtocol>("CloudSettingManager")
      .classMethod("sharedManager", &Settings::sharedManager)
      .replaceable<&Settings::backupAssetType>("backupAssetType")
      .replaceable<&Settings::autoBackupAllNet>("autoBackupAllNet")
      .replaceable<&Settings::compressVideoBackup>("compressVideoBackup")
      .replaceable<&Settings::intelligentFilter>("intelligentFilter")
      .replaceable<&Settings::backupEnableWhenLowBattery>("backupEnableWhenLowBattery")
      .method("setBackupAssetType:", &Settings::setBackupAssetType)
      .method("setAutoBackupAllNet:", &Settings::setAutoBackupAllNet)
      .method("setCompressVideoBackup:", &Settings::setCompressVideoBackup)
      .method("setIntelligentFilter:", &Settings::setIntelligentFilter)
      .method("setBackupEnableWhenLowBattery:", &Settings::setBackupEnableWhenLowBattery)
      .method("clearFileCache", &Settings::clearFileCache);
}

}  // namespace

void openClassesToPatches() {
  openViews();
  openPages();
  openToasts();
  openDefaults();
  openServices();
}

}  // namespace shell
