#include "app/features/settings/debug/ServerSettings.h"

#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "platform/foundation/Deployment.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/text/TextField.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

using Defaults = CloudUserDefaultsUtils;

namespace {

const QString kTitleKey = "ServerIPv1";
const QString kAddressKey = "QelIPv2";
const QString kTypedAddressKey = "TestQelIP";
const QString kCustomTitle = "自定义环境";
constexpr auto kStagingSetting = "debug.access_staging";

struct Server {
  QString title;
  QString address;
};

/// From names and their deployment settings; those that are not set are left out.
std::vector<Server> servers(std::initializer_list<std::pair<const char*, const char*>> known) {
  std::vector<Server> found;
  for (const auto& [name, setting] : known) {
    const QString address = platform::deploymentText(setting);
    if (!address.isEmpty()) found.push_back({QString("%1(%2)").arg(name, address), address});
  }
  return found;
}

void switchTo(const Server& server) {
  Defaults::setObject(server.title, kTitleKey);
  NewQelSdkHelper::sharedInstance()->setDebugIP(server.address, 0);
  Defaults::setObject(server.address, kAddressKey);
}

}  // namespace

auto TZServerSettingViewController::menus() -> std::vector<Entry> {
  const bool isCustom = Defaults::objectForKey(kTitleKey).toString() == kCustomTitle;
  const QString current = Defaults::objectForKey(kAddressKey).toString();
  std::vector<Entry> entries;
  for (const Server& server : servers({{"外网环境", "access.domain.1"},
                                       {"体验环境", kStagingSetting},
                                       {"测试环境", "debug.access_test"},
                                       {"开发环境", "debug.access_development"}})) {
    const auto choose = [this, server] {
      switchTo(server);
      goBack();
    };
    entries.push_back({server.title, choose, !isCustom && server.address == current});
  }
  entries.push_back(
      {kCustomTitle, [this] { ui::push<TZServerCustomViewController>(*this); }, isCustom});
  return entries;
}

void TZServerCustomViewController::viewDidLoad() {
  setTitle(kCustomTitle);
  view()->setBackgroundColor(Qt::white);
  textField_ = view()->add(std::make_shared<ui::TextField>());
  textField_->setBorder(1, Qt::gray);
  textField_->setInsets({8, 0, 8, 0});
  textField_->setClearButton(ui::Showing::whileEditing);
  const QVariant typed = Defaults::objectForKey(kTypedAddressKey);
  textField_->setText(typed.isValid() ? typed.toString()
                                      : platform::deploymentText(kStagingSetting));
  textField_->becomeFocus();
  navigationItem()->setRightItem(
      ui::BarItem::text("确定", weakly([this](ui::BarItem&) { selectionAction(); })));
}

void TZServerCustomViewController::viewDidLayoutSubviews() {
  textField_->setFrame({20, topGuideLength() + 20, view()->width() - 40, 40});
}

void TZServerCustomViewController::selectionAction() {
  const QString address = textField_->text();
  if (!address.isEmpty()) {
    switchTo({kCustomTitle, address});
    Defaults::setObject(address, kTypedAddressKey);
  }
  navigationController()->pop(true);
}

auto TZUploadSdkSettingViewController::menus() -> std::vector<Entry> {
  std::vector<Entry> entries;
  for (const Server& server :
       servers({{"正式环境", "debug.upload"}, {"测试环境", "debug.upload_test"}})) {
    entries.push_back({server.title, [this] { goBack(); }});
  }
  return entries;
}
