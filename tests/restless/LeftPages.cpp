#include "tests/restless/LeftPages.h"

#include <set>

#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"

namespace restless {
namespace {

using Pages = std::set<ui::ViewController*>;

void add(ui::ViewController* page, Pages& pages) {
  if (!page || !pages.insert(page).second) return;
  for (const ui::PagePtr& child : page->children()) add(child.get(), pages);
  add(page->presented(), pages);
}

Pages pagesInWindows() {
  Pages pages;
  for (const auto& window : ui::Screen::main().windows()) {
    add(window->rootController().get(), pages);
  }
  return pages;
}

}  // namespace

void LeftPages::look() {
  for (ui::ViewController* const page : pagesInWindows()) seen_[page] = page->weak_from_this();
}

QStringList LeftPages::alive() {
  const Pages present = pagesInWindows();
  QStringList names;
  for (const auto& [page, life] : seen_) {
    const auto kept = life.lock();
    if (kept && !present.contains(page)) names << QString::fromStdString(kept->className());
  }
  return names;
}

}  // namespace restless
