#pragma once

#include <QString>
#include <functional>
#include <vector>

#include "platform/ui/driver/Driver.h"
#include "platform/ui/pages/ViewController.h"

namespace gallery {

/// One screen of the gallery: everything that the view layer can show, in the client's look.
struct Scene {
  QString name;
  std::function<ui::PagePtr()> make;
  /// What a person does before the picture is taken.
  std::function<void(const ui::Driver& driver)> play = {};
};

const std::vector<Scene>& scenes();
std::vector<Scene> sharedViewScenes();
std::vector<Scene> listScreenScenes();
/// Null for an unknown name.
ui::PagePtr makeScene(const QString& name);

}  // namespace gallery
