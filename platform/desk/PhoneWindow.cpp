#include "platform/desk/PhoneWindow.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFileDialog>
#include <QGuiApplication>
#include <QInputDialog>
#include <QMenuBar>
#include <QScreen>

#include "platform/desk/PhoneScreen.h"
#include "platform/events/Application.h"

namespace desk {

using platform::Application;

PhoneWindow::PhoneWindow(const QString& title) {
  const QScreen* display = QGuiApplication::primaryScreen();
  const double room = display ? display->availableGeometry().height() - 90 : 667;
  screen_ = std::make_unique<PhoneScreen>(std::clamp(room / 667, 0.75, 1.5)).release();
  setWindowTitle(title);
  setCentralWidget(screen_);
  fillMenu();
  resize(screen_->sizeHint() + QSize(0, menuBar()->sizeHint().height()));
}

PhoneWindow::~PhoneWindow() = default;

void PhoneWindow::fillMenu() {
  QMenu* phone = menuBar()->addMenu(QStringLiteral("手机"));
  const auto add = [this](QMenu* menu, const QString& title, const std::function<void()>& run) {
    QObject::connect(menu->addAction(title), &QAction::triggered, this, run);
  };
  add(phone, QStringLiteral("回到主屏幕"), [] { Application::shared()->enterBackground(); });
  add(phone, QStringLiteral("重新打开"), [] { Application::shared()->enterForeground(); });
  add(phone, QStringLiteral("来电"), [] { Application::shared()->resignActive(); });
  add(phone, QStringLiteral("挂断"), [] { Application::shared()->becomeActive(); });
  phone->addSeparator();
  add(phone, QStringLiteral("打开链接…"), [this] {
    const QString text =
        QInputDialog::getText(this, QStringLiteral("打开链接"), QStringLiteral("链接"));
    if (!text.isEmpty()) Application::shared()->openUrl(platform::Url(text));
  });
  add(phone, QStringLiteral("用本应用打开文件…"), [this] {
    const QString path = QFileDialog::getOpenFileName(this);
    if (!path.isEmpty()) Application::shared()->openFile(path);
  });
  add(phone, QStringLiteral("收到推送"), [] { Application::shared()->receivePush({}); });
  add(phone, QStringLiteral("后台刷新"), [] { Application::shared()->fetchInBackground(); });
  phone->addSeparator();
  add(phone, QStringLiteral("内存不足"), [] { Application::shared()->warnOfMemory(); });
  phone->addSeparator();
  add(phone, QStringLiteral("退出"), [this] { close(); });
}

void PhoneWindow::changeEvent(QEvent* event) {
  if (event->type() == QEvent::WindowStateChange) {
    const bool before =
        static_cast<QWindowStateChangeEvent*>(event)->oldState() & Qt::WindowMinimized;
    if (isMinimized() && !before) Application::shared()->enterBackground();
    if (!isMinimized() && before) Application::shared()->enterForeground();
  }
  QMainWindow::changeEvent(event);
}

void PhoneWindow::closeEvent(QCloseEvent* event) {
  Application::shared()->terminate();
  event->accept();
  QApplication::quit();
}

}  // namespace desk
