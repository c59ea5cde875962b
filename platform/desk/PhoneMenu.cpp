#include "platform/desk/PhoneMenu.h"

#include <QActionGroup>
#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QInputDialog>
#include <QJsonDocument>
#include <QJsonObject>
#include <QMainWindow>
#include <QMenuBar>
#include <QMessageBox>

#include "platform/desk/AwayWindow.h"
#include "platform/events/Application.h"
#include "platform/events/FingerprintSensor.h"
#include "platform/events/LocalNotifications.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/net/NetworkFacts.h"
#include "platform/photos/ImagePicker.h"

namespace desk {
namespace {

using platform::Application;
using platform::DeviceFacts;
using platform::FingerprintSensor;
using platform::NetworkFacts;
using platform::photos::Authorization;

/// One without a title is a separator.
struct Entry {
  QString title;
  std::function<void()> run;
};

Application& phone() {
  return *Application::shared();
}

constexpr const char* kAppsMenu = "apps";

void addMenu(QMainWindow& window, const QString& title, const std::vector<Entry>& entries) {
  QMenu* const menu = window.menuBar()->addMenu(title);
  for (const Entry& entry : entries) {
    if (entry.title.isEmpty()) {
      menu->addSeparator();
    } else {
      QObject::connect(menu->addAction(entry.title), &QAction::triggered, &window, entry.run);
    }
  }
}

/// A menu of states, of which the first holds at start.
void addChoice(QMainWindow& window, const QString& title, const std::vector<Entry>& states) {
  addMenu(window, title, states);
  QMenu* const menu = window.menuBar()->actions().last()->menu();
  auto* const group = std::make_unique<QActionGroup>(menu).release();  // the menu deletes it
  for (QAction* const action : menu->actions()) group->addAction(action)->setCheckable(true);
  menu->actions().first()->setChecked(true);
}

/// A right of the app as the phone's own settings show it.
void addRight(QMainWindow& window, const QString& title, const std::function<bool()>& isGiven,
              const std::function<void(bool)>& give) {
  QMenu* const menu = window.menuBar()->actions().last()->menu();
  QAction* const right = menu->addAction(title);
  right->setCheckable(true);
  QObject::connect(menu, &QMenu::aboutToShow, right, [=] { right->setChecked(isGiven()); });
  QObject::connect(right, &QAction::triggered, right, give);
}

/// One that the app asks for, but never twice.
template <class Owner>
void addRight(QMainWindow& window, const QString& title, const std::shared_ptr<Owner>& (*owner)()) {
  addRight(
      window, title, [=] { return owner()->authorization() == Authorization::authorized; },
      [=](bool isAllowed) {
        owner()->setAuthorization(isAllowed ? Authorization::authorized : Authorization::denied);
      });
}

/// Asks for a text first.
Entry asking(QWidget& window, const QString& title, const QString& example,
             const std::function<void(const QString&)>& use) {
  return {title + "…", [=, &window] {
            QInputDialog dialog(&window);
            dialog.setWindowTitle(title);
            dialog.setLabelText(title);
            dialog.setTextValue(example);
            dialog.setOkButtonText("确定");
            dialog.setCancelButtonText("取消");
            dialog.resize(window.width() * 4 / 5, 0);  // links are long
            if (dialog.exec() != QDialog::Accepted) return;
            const QString text = dialog.textValue().trimmed();
            if (!text.isEmpty()) use(text);
          }};
}

Entry push(QWidget& window, const QString& title, void (*receive)(const QVariantMap&)) {
  return asking(window, title, R"({"schema": "zelvar://search"})", [=, &window](const auto& text) {
    const QJsonDocument payload = QJsonDocument::fromJson(text.toUtf8());
    if (payload.isObject()) return receive(payload.object().toVariantMap());
    QMessageBox::warning(&window, title, "推送内容应为 JSON 对象");
  });
}

Entry network(const QString& title, NetworkFacts::Status status, const QString& radio = {}) {
  return {title, [=] {
            NetworkFacts facts = NetworkFacts::current();
            facts.status = status;
            facts.radio = radio;
            NetworkFacts::set(facts);
          }};
}

Entry battery(const QString& title, DeviceFacts::Battery state, double level) {
  return {title, [=] {
            DeviceFacts facts = DeviceFacts::current();
            facts.battery = state;
            facts.batteryLevel = level;
            phone().changeDevice(facts);
          }};
}

Entry finger(const QString& title, FingerprintSensor::Finger finger) {
  return {title, [=] { FingerprintSensor::shared().touch(finger); }};
}

void chooseFile(QWidget& window) {
  QFileDialog dialog(&window, "打开文件");
  dialog.setFileMode(QFileDialog::ExistingFile);
  // Where the program was started, there are no files of the person's.
  if (dialog.directory() == QDir::current()) dialog.setDirectory(QDir::homePath());
  const std::pair<QFileDialog::DialogLabel, const char*> labels[] = {
      {QFileDialog::LookIn, "位置："},   {QFileDialog::FileName, "文件名："},
      {QFileDialog::FileType, "类型："}, {QFileDialog::Accept, "打开"},
      {QFileDialog::Reject, "取消"},
  };
  for (const auto& [label, text] : labels) dialog.setLabelText(label, text);
  // The rest of what Qt would write in English.
  dialog.setNameFilter("所有文件 (*)");
  dialog.setViewMode(QFileDialog::List);
  dialog.setSidebarUrls({QUrl::fromLocalFile(QDir::homePath())});
  if (dialog.exec() == QDialog::Accepted) phone().openFile(dialog.selectedFiles().first());
}

/// Lists the local notifications that wait for the person; hidden while there are none.
void addNotificationMenu(QMainWindow& window) {
  QMenu* const menu = window.menuBar()->addMenu("通知");
  menu->menuAction()->setVisible(false);
  const auto& notifications = platform::LocalNotifications::shared();
  const auto observer = std::make_shared<platform::Observer>();
  observer->observe(platform::kLocalNotificationsChanged, [&, menu](const auto&) {
    const size_t count = notifications->delivered().size();
    menu->setTitle(QString("通知 (%1)").arg(count));
    menu->menuAction()->setVisible(count > 0);
    if (count > 0) QApplication::alert(&window);
  });
  // The connection holds the observer, so that it ends with the menu.
  QObject::connect(menu, &QMenu::aboutToShow, menu, [&, menu, observer] {
    menu->clear();
    for (size_t index = 0; index < notifications->delivered().size(); ++index) {
      menu->addAction(notifications->delivered()[index].alertBody, menu,
                      [&, index] { notifications->open(index); });
    }
    menu->addSeparator();
    menu->addAction("全部清除", menu, [&] {
      while (!notifications->delivered().empty()) notifications->dismiss(0);
    });
  });
}

}  // namespace

void addPhoneMenus(QMainWindow& window) {
  addMenu(window, "手机",
          {
              {"回到主屏幕", [] { phone().enterBackground(); }},
              {"重新打开", [] { phone().enterForeground(); }},
              {"来电", [] { setInCall(true); }},
              {"挂断", [] { setInCall(false); }},
              {},
              finger("正确的指纹", FingerprintSensor::Finger::enrolled),
              finger("错误的指纹", FingerprintSensor::Finger::unknown),
              {},
              {"后台刷新", [] { phone().fetchInBackground(); }},
              {"内存不足", [] { phone().warnOfMemory(); }},
              {},
              {"退出", [&] { window.close(); }},
          });
  addMenu(
      window, "打开",
      {
          asking(window, "链接", "zelvar://",
                 [](const QString& text) { phone().openUrl(platform::Url(text)); }),
          asking(window, "快捷操作", "zelvar://search",
                 [](const QString& type) { phone().performShortcut(type); }),
          {"文件…", [&] { chooseFile(window); }},
          {},
          push(window, "推送", [](const auto& payload) { phone().receivePush(payload); }),
          push(window, "静默推送", [](const auto& payload) { phone().receiveSilentPush(payload); }),
      });
  addChoice(window, "网络",
            {
                network("Wi-Fi", NetworkFacts::wifi),
                network("蜂窝网络", NetworkFacts::cellular, "LTE"),
                network("无网络", NetworkFacts::none),
            });
  addChoice(window, "电池",
            {
                battery("电量充足", DeviceFacts::Battery::unplugged, 1),
                battery("电量不足", DeviceFacts::Battery::unplugged, 0.1),
                battery("正在充电", DeviceFacts::Battery::charging, 0.5),
            });
  addMenu(window, "权限", {});
  addRight(window, "允许访问照片", platform::photos::PhotoLibrary::shared);
  addRight(window, "允许使用相机", platform::photos::Camera::shared);
  addRight(
      window, "允许后台刷新", [] { return phone().isBackgroundRefreshAvailable(); },
      [](bool isAllowed) { phone().setBackgroundRefreshAvailable(isAllowed); });
  addNotificationMenu(window);
}

void addOtherApp(QMainWindow& window, const QString& name,
                 const std::function<void(bool isInstalled)>& changed) {
  auto* menu = window.menuBar()->findChild<QMenu*>(kAppsMenu);
  if (!menu) {
    menu = window.menuBar()->addMenu("应用");
    menu->setObjectName(kAppsMenu);
  }
  QAction* const app = menu->addAction(name);
  app->setCheckable(true);
  app->setChecked(true);
  QObject::connect(app, &QAction::toggled, &window, changed);
}

}  // namespace desk
