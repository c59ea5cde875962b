#include <QApplication>
#include <QDir>
#include <cstdio>

#include "app/gallery/Scenes.h"
#include "platform/desk/PhoneWindow.h"
#include "platform/foundation/MainQueue.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/view/Window.h"
#ifdef ZELVAR_WEB
#include "platform/web/Browser.h"
#endif

namespace {

/// Saves a picture of each scene after it has come to rest.
void save(const QDir& folder, const QStringList& names) {
  const ui::ImageHost host;
  const ui::Driver driver;
  for (const gallery::Scene& scene : gallery::scenes()) {
    if (!names.isEmpty() && !names.contains(scene.name)) continue;
    std::shared_ptr<ui::Window> window;
    driver.run([&] {
      window = std::make_shared<ui::Window>();
      window->setRootController(scene.make());
      window->makeKeyAndVisible();
    });
    driver.settle();
    if (scene.play) scene.play(driver);
    driver.settle();
    const QString path = folder.filePath(scene.name + ".png");
    driver.save(path);  // the first look makes large documents paint their parts
    driver.wait(0.3);
    std::printf("%s %s\n", driver.save(path) ? "saved" : "failed", qPrintable(path));
    driver.run([&] {
      window->setHidden(true);
      window->setRootController(nullptr);
      window.reset();
    });
  }
}

}  // namespace

/// zelvar-gallery [SCENE]: shows it in the phone's window.
/// zelvar-gallery --save FOLDER [SCENE...]: saves pictures, also without a display.
int main(int argc, char** argv) {
#ifdef ZELVAR_WEB
  web::prepare({"zelvar-gallery"});
#endif
  const QApplication application(argc, argv);
  const platform::MainQueue main;
#ifdef ZELVAR_WEB
  web::install();
#endif
  const QStringList arguments = QCoreApplication::arguments().mid(1);
  if (arguments.value(0) == "--save") {
    const QDir folder(arguments.value(1, "."));
    folder.mkpath(".");
    save(folder, arguments.mid(2));
    return 0;
  }
  desk::PhoneWindow window("Zelvar");
  const auto phone = std::make_shared<ui::Window>();
  phone->setRootController(gallery::makeScene(arguments.value(0, "files")));
  phone->makeKeyAndVisible();
  window.show();
  return QApplication::exec();
}
