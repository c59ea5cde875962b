#include <gtest/gtest.h>

#include <QProcess>
#include <QRegularExpression>

#include "base/Deployment.h"
#include "base/Files.h"
#include "base/testing/TempFolder.h"
#include "samples/Photo.h"
#include "tests/tour/Person.h"

namespace tour {
namespace {

using ui::picture;

const ui::Target kBack = picture("navbar_ic_back");

/// In the list of all files; the first such text is a category above it.
ui::Target folderNamed(const char* name) {
  return ui::Target(name).nth(1);
}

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

/// Dark on white, and no spinner in the middle.
bool isPageOfText(const QImage& screen) {
  const QRect page(screen.width() / 10, screen.height() / 6, screen.width() / 2,
                   screen.height() / 4);
  int dark = 0;
  for (int y = page.top(); y < page.bottom(); ++y) {
    for (int x = page.left(); x < page.right(); ++x) dark += qGray(screen.pixel(x, y)) < 96;
  }
  return dark > 50 && screen.pixelColor(screen.rect().center()) == QColor(Qt::white);
}
/// Photos or a film are in the middle. Just after midnight, the photos of a day fill few rows.
bool isColourful(const QImage& screen) {
  constexpr int kPoints = 10;
  int coloured = 0;
  for (int i = 0; i < kPoints * kPoints; ++i) {
    const QColor color = screen.pixelColor(screen.width() * (1 + i % kPoints) / (kPoints + 2),
                                           screen.height() * (kPoints + i / kPoints) / 30);
    coloured += color.saturation() > 20 && color.value() > 40;
  }
  return coloured > kPoints * kPoints / 10;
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
  void backUp() {
    openSettings();
    tap({"备份设置"});
    person.tapEndOfRow("自动备份照片");
    person.savePicture("backup-settings");
    tap({kBack, kBack, "最近", picture("navbar_ic_upload_default")});
    person.waitFor("自动备份已完成");
    person.savePicture("backup");
    tap({kBack, picture("tab_ic_photo")});
    person.waitUntil(isColourful, "the backed-up photos did not appear");
    person.savePicture("photos");
  }
  void upload() {
    tap({"文件"});
    add("图片");
    person.waitFor("0:03");  // the video is the newest
    tap({picture("checkbox_off").nth(1)});
    person.waitFor("选中1项");
    person.savePicture("picker");
    tap({"上传"});
    person.waitFor("照片备份");  // rows move down when it arrives
    person.waitFor("MOV_5000.MP4");
    person.savePicture("files");
  }
  void openFiles() {
    tap({"照片", "西湖"});
    person.waitFor("IMG_1060.JPG");
    person.savePicture("folder");
    tap({"IMG_1060.JPG"});
    person.waitUntil(shows(samples::trips(30, 1001)[59].image()), "the photo did not appear");
    person.savePicture("photo");

    tap({kBack, kBack, kBack, folderNamed("文档"), "Welcome.pdf"});
    person.waitFor(picture("bottombar_ic_share"));
    person.waitUntil(isPageOfText, "the document did not appear");
    person.savePicture("document");

    tap({kBack, kBack, folderNamed("视频"), "海上日出.mp4"});
    person.waitFor("0:12");
    person.waitUntilGone("0:00");
    person.waitUntil(isColourful, "the video did not appear");
    person.savePicture("video");
    tap({kBack, kBack});
  }
  void search() {
    tap({"搜索"});
    person.type("IMG_103");
    person.waitFor("IMG_1034.JPG");
    person.savePicture("search");
    tap({"取消"});
  }
  void writeNote() {
    add("笔记");
    person.type("Harbour-trip");
    person.waitFor("Harbour-trip");  // the title follows the body, which no test can read
    tap({"保存"});
    person.waitFor("编辑");
    person.waitUntil(isPageOfText, "the note has no text");
    person.savePicture("note");
    tap({kBack});
  }
  void share() {
    tap({"文档"});
    // Until then the rows of all files may stand there.
    person.waitFor(ui::containing("月总结.txt"));
    tap({picture("index_more")});
    person.waitFor("移动到");
    person.savePicture("menu");
    tap({"邮件"});
    person.tapEndOfRow("收件人：");
    person.type("ada@example.org");
    const QString mail = person.read(ui::containing("http://"));
    const QString link = QRegularExpression("http://\\S+").match(mail).captured();
    // The samples of one second stand in any order.
    const QString name = QRegularExpression("\\d+月总结\\.txt").match(mail).captured();
    ASSERT_FALSE(name.isEmpty()) << mail.toStdString();
    tap({"发送"});
    person.waitFor(name);

    QProcess browser;
    browser.start("curl", {"--silent", "--fail", link});
    ASSERT_TRUE(browser.waitForFinished(60'000));
    EXPECT_TRUE(browser.readAll().contains(name.toUtf8())) << mail.toStdString();
  }
  void listShareLinks() {
    tap({"我", "分享链接"});
    person.waitUntil(isPageOfText, "the list of share links did not appear");
    person.savePicture("share-links");
    tap({kBack});
  }
  void lock() {
    openSettings();
    tap({"安全与隐私", "屏幕锁"});
    enterPin();
    person.waitFor("请再次输入密码");
    enterPin();
    tap({"否"});  // no fingerprint
    person.waitFor("已开启");
  }
  void restart() {
    tap({kBack, kBack, "最近"});
    add("笔记");
    person.type("Last-words");
    person.waitFor("Last-words");
    app.terminate();
    ASSERT_TRUE(app.waitForFinished(60'000));
    startApp();
    person.waitFor("请输入屏幕锁密码");
    person.savePicture("lock");
    enterPin();
    tap({"文件", "笔记"});
    person.waitFor("Harbour-trip");
    person.waitFor("Last-words");
    person.savePicture("notes");
  }
  void signOut() {
    openSettings();
    tap({"退出当前账号", "确定"});
    person.waitFor("其它登录方式");
    person.savePicture("signed-out");
  }

  void openSettings() {
    tap({"我"});
    person.waitFor("分享链接");
    person.scrollDown();
    tap({"设置"});
  }
  void add(const char* what) {
    tap({picture("navbar_ic_add")});
    person.waitFor(picture("upload_ic_close"));  // the categories below have the same names
    tap({what});
  }
  void enterPin() { tap({"2", "5", "8", "0"}); }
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
  backUp();
  upload();
  openFiles();
  search();
  writeNote();
  share();
  listShareLinks();
  lock();
  restart();
  signOut();
}

}  // namespace
}  // namespace tour
