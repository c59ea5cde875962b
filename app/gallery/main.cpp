#include <QApplication>
#include <QCommandLineParser>
#include <QDir>
#include <QMenuBar>
#include <cstdio>

#include "app/gallery/Scenes.h"
#include "platform/desk/PhoneWindow.h"
#include "platform/foundation/queues/MainQueue.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/view/Window.h"
#include "platform/web/Browser.h"

namespace {

/// Saves a picture of each scene after it has come to rest.
void save(const QDir& folder, const QStringList& names, double scale) {
  folder.mkpath(".");
  const ui::ImageHost host({375, 667}, scale);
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
    driver.save(path, scale);  // the first look makes large documents paint their parts
    driver.wait(0.3);
    std::printf("%s %s\n", driver.save(path, scale) ? "saved" : "failed", qPrintable(path));
    driver.run([&] {
      window->setHidden(true);
      window->setRootController(nullptr);
      window.reset();
    });
  }
}

int show(const QString& first) {
  desk::PhoneWindow window("Zelvar gallery");
  const auto phone = std::make_shared<ui::Window>();
  QMenu* const menu = window.menuBar()->addMenu(QStringLiteral("场景"));
  for (const gallery::Scene& scene : gallery::scenes()) {
    QObject::connect(menu->addAction(scene.name), &QAction::triggered,
                     [&] { phone->setRootController(scene.make()); });
  }
  phone->setRootController(gallery::makeScene(first));
  phone->makeKeyAndVisible();
  window.show();
  return QApplication::exec();
}

QStringList sceneNames() {
  QStringList names;
  for (const gallery::Scene& scene : gallery::scenes()) names << scene.name;
  return names;
}

}  // namespace

int main(int argc, char** argv) {
  web::prepare({"zelvar-gallery"});
  const QApplication application(argc, argv);
  const platform::MainQueue main;
  web::install();
  const QString known = "Scenes: " + sceneNames().join(' ');
  QCommandLineParser parser;
  parser.setApplicationDescription("Shows the view layer to developers.\n" + known);
  parser.addHelpOption();
  parser.addOption(
      {"save", "Saves pictures of the scenes, or of all, instead of opening a window.", "folder"});
  parser.addOption({"scale", "Pixels to a point in saved pictures.", "scale",
                    QString::number(ui::Driver::kWindowScale)});
  parser.addPositionalArgument("scenes", "The scenes to show or save.", "[scene...]");
  parser.process(application);

  const QStringList names = parser.positionalArguments();
  for (const QString& name : names) {
    if (sceneNames().contains(name)) continue;
    std::fprintf(stderr, "No scene is named %s.\n%s\n", qPrintable(name), qPrintable(known));
    return 2;
  }
  if (!parser.isSet("save")) return show(names.value(0, "screen-files"));
  const double scale = parser.value("scale").toDouble();
  if (scale < 0.25 || scale > 8) parser.showHelp(2);
  save(QDir(parser.value("save")), names, scale);
  return 0;
}
