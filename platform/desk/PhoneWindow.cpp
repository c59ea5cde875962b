#include "platform/desk/PhoneWindow.h"

#include <QApplication>
#include <QCloseEvent>
#include <QGuiApplication>
#include <QMenuBar>
#include <QMimeData>
#include <QProxyStyle>
#include <QScreen>
#include <algorithm>

#include "platform/desk/PhoneMenu.h"
#include "platform/desk/PhoneScreen.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Files.h"
#include "platform/ui/view/Screen.h"

namespace desk {

using platform::Application;

namespace {

/// The phone takes files and links, and leaves folders that come with them.
bool canOpen(const QUrl& url) {
  return !url.isLocalFile() || platform::files::isFile(url.toLocalFile());
}

/// Never a move: the source would delete its file. It may go by the answer to the drag or to the
/// drop.
void acceptCopy(QDropEvent& event) {
  event.setDropAction(Qt::CopyAction);
  event.setAccepted(event.dropAction() != Qt::MoveAction);
}

/// Alt pressed alone, or a menu that is given up, would take the keyboard from a text to the menu
/// bar, and what is typed then would be lost.
struct MenuBarStyle final : QProxyStyle {
  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* data) const override {
    if (hint == SH_MenuBar_AltKeyNavigation && ui::Screen::main().focus()) return 0;
    return QProxyStyle::styleHint(hint, option, widget, data);
  }
};

}  // namespace

PhoneWindow::PhoneWindow(const QString& title) {
  const QScreen* display = QGuiApplication::primaryScreen();
  const double room = display ? display->availableGeometry().height() - 90 : 667;
  screen_ = std::make_unique<PhoneScreen>(std::clamp(room / 667, 0.75, 1.5)).release();
  setWindowTitle(title);
  setCentralWidget(screen_);
  setAcceptDrops(true);
  addPhoneMenus(*this);
  auto style = std::make_unique<MenuBarStyle>();
  style->setParent(menuBar());
  menuBar()->setStyle(style.release());
  resize(screen_->sizeHint() + QSize(0, menuBar()->sizeHint().height()));
}

PhoneWindow::~PhoneWindow() = default;

void PhoneWindow::dragEnterEvent(QDragEnterEvent* event) {
  const QList<QUrl> urls = event->mimeData()->urls();
  if (std::ranges::any_of(urls, canOpen)) acceptCopy(*event);
}

void PhoneWindow::dropEvent(QDropEvent* event) {
  for (const QUrl& url : event->mimeData()->urls()) {
    if (url.isLocalFile()) {
      Application::shared()->openFile(url.toLocalFile());
    } else {
      Application::shared()->openUrl(platform::Url(url.toString(QUrl::FullyEncoded)));
    }
  }
  acceptCopy(*event);
}

void PhoneWindow::changeEvent(QEvent* event) {
  if (event->type() == QEvent::WindowStateChange) {
    const bool before =
        static_cast<QWindowStateChangeEvent*>(event)->oldState() & Qt::WindowMinimized;
    if (isMinimized() && !before) Application::shared()->enterBackground();
    if (!isMinimized() && before) Application::shared()->enterForeground();
  }
  if (event->type() == QEvent::ActivationChange && isActiveWindow()) {
    Application::shared()->checkTimeZone();
  }
  QMainWindow::changeEvent(event);
}

void PhoneWindow::closeEvent(QCloseEvent* event) {
  Application::shared()->terminate();
  event->accept();
  QApplication::quit();
}

}  // namespace desk
