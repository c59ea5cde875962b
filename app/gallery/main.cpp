#include <QDir>
#include <QGuiApplication>
#include <cstdio>

#include "app/gallery/Scenes.h"
#include "platform/foundation/MainQueue.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/view/Window.h"

/// zelvar-gallery FOLDER [SCENE...]: saves pictures of the scenes.
int main(int argc, char** argv) {
  const QGuiApplication application(argc, argv);
  const platform::MainQueue main;
  const ui::ImageHost host;
  const QStringList arguments = QCoreApplication::arguments().mid(1);
  const QDir folder(arguments.value(0, "."));
  folder.mkpath(".");
  for (const gallery::Scene& scene : gallery::scenes()) {
    if (arguments.size() > 1 && !arguments.mid(1).contains(scene.name)) continue;
    const auto window = std::make_shared<ui::Window>();
    window->setRootController(scene.make());
    window->makeKeyAndVisible();
    for (int i = 0; i < 50; ++i) QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    const QString path = folder.filePath(scene.name + ".png");
    std::printf("%s %s\n", host.save(path) ? "saved" : "failed", qPrintable(path));
    window->setHidden(true);
  }
}
