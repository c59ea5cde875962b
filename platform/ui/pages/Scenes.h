#pragma once

#include <functional>
#include <string>

#include "platform/ui/pages/ViewController.h"

namespace ui {

/// Makes pages by the names that the client gives them: a file of scenes and an identifier, or the
/// file's first scene. The client registers them at start. Main thread.
namespace scenes {

using Maker = std::function<PagePtr()>;
/// Before a named way from one page to another is taken.
using Prepare = std::function<void(ViewController& from, ViewController& to)>;

void add(const std::string& file, const std::string& identifier, Maker maker, bool isFirst = false);
template <class Page>
void add(const std::string& file, const std::string& identifier, bool isFirst = false) {
  add(
      file, identifier, [] { return std::make_shared<Page>(); }, isFirst);
}
/// None for an unknown name.
PagePtr make(const std::string& file, const std::string& identifier);
PagePtr makeFirst(const std::string& file);

/// A named way (segue): pushes the scene that it leads to after `prepare`.
void addWay(const std::string& name, const std::string& file, const std::string& identifier);
bool follow(ViewController& from, const std::string& name, const Prepare& prepare = {});

}  // namespace scenes
}  // namespace ui
