#include <gtest/gtest.h>

#include <QProcess>

#include "base/Deployment.h"
#include "base/Files.h"
#include "base/testing/TempFolder.h"
#include "samples/Photo.h"
#include "tests/tour/Person.h"

namespace tour {
namespace {

using ui::picture;

/// Whether the image fills the middle of the screen. Small differences come with the scaling.
auto shows(const QImage& image) {
  return [image](const QImage& screen) {
    const QSize grid(12, 12);
    const QRect middle(QPoint(), image.size().scaled(screen.size(), Qt::KeepAspectRatio));
    const QPoint center = screen.rect().center() - middle.center();
    const auto coarse = [&](const QImage& each) {
      return each.scaled(grid, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    };
    const QImage seen = coarse(screen.copy(middle.translated(center)));
    const QImage wanted = coarse(image);
    for (int i = 0; i < grid.width() * grid.height(); ++i) {
      const QPoint at(i % grid.width(), i / grid.width());
      const QColor a = seen.pixelColor(at), b = wanted.pixelColor(at);
      const int distance = std::abs(a.red() - b.red()) + std::abs(a.green() - b.green()) +
                           std::abs(a.blue() - b.blue());
      if (distance > 60) return false;
    }
    return true;
  };
}

/// The cloud at home and the client, as ./run starts them, and somebody who uses them.
class Tour : public testing::Test {
 protected:
  void SetUp() override {
    cloud.setProcessChannelMode(QProcess::MergedChannels);
    cloud.start(ZELVAR_CLOUD, {path("cloud")});
    QByteArray said;
    while (!said.contains("The cloud listens")) {
      ASSERT_TRUE(cloud.waitForReadyRead(120'000)) << said.toStdString();
      said += cloud.readAll();
    }
    startApp();
  }
  void TearDown() override {
    for (QProcess* const program : {&app, &cloud}) {
      program->terminate();
      program->waitForFinished();
    }
  }

  void startApp() {
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("QT_QPA_PLATFORM", "xcb");
    environment.insert("DISPLAY", display.name());
    environment.remove("WAYLAND_DISPLAY");
    app.setProcessEnvironment(environment);
    app.setProcessChannelMode(QProcess::ForwardedChannels);
    app.start(ZELVAR_APP, {"--settings", path("cloud/deployment"), "--phone", path("phone"),
                           "--sample-photos", "--screen-reader", path("screen")});
  }
  void signIn() {
    const auto settings = base::Deployment::load(folder / "cloud" / "deployment");
    const auto password = base::readFile(folder / "cloud" / "sample-password");
    ASSERT_TRUE(settings && password);
    person.tap("其它登录方式");
    person.waitFor("登录");
    person.type(QString::fromStdString(settings->text("home.user")));
    display.pressKey("Tab");
    person.type(QString::fromStdString(*password).trimmed());
    person.savePicture("password");
    person.tap("登录");
  }
  void tap(std::initializer_list<ui::Target> targets) {
    for (const ui::Target& target : targets) person.tap(target);
  }
  QString path(const char* name) const { return QString::fromStdString(folder / name); }

  base::testing::TempFolder folder;
  Display display;
  Person person{display, path("screen"), TOUR_PICTURES};
  QProcess cloud;
  QProcess app;
};

TEST_F(Tour, FromSignInToSignOut) {
  signIn();
  tap({"好"});  // the app may see the camera roll
  person.waitFor("购物清单");
  person.savePicture("recent");

  tap({"文件", "照片", "西湖"});
  person.waitFor("IMG_1060.JPG");
  person.savePicture("folder");
  tap({"IMG_1060.JPG"});
  person.waitUntil(shows(samples::trips(30, 1001)[59].image()), "the photo did not appear");
  person.savePicture("picture");
  for (int page = 0; page < 3; ++page) tap({picture("navbar_ic_back")});

  tap({"我", "设置", "退出当前账号"});
  person.waitFor("取消");
  person.savePicture("sign-out");
  tap({"确定"});
  person.waitFor("其它登录方式");
}

}  // namespace
}  // namespace tour
