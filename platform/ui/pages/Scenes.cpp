#include "platform/ui/pages/Scenes.h"

#include <map>

#include "base/Log.h"
#include "base/Process.h"
#include "platform/ui/pages/NavigationController.h"

namespace ui::scenes {
namespace {

using Name = std::pair<std::string, std::string>;

struct Registry {
  std::map<Name, Maker> makers;
  std::map<std::string, std::string> first;
  std::map<std::string, Name> ways;
};

Registry& registry() {
  return *base::shared<Registry>();
}

}  // namespace

void add(const std::string& file, const std::string& identifier, Maker maker, bool isFirst) {
  registry().makers[{file, identifier}] = std::move(maker);
  if (isFirst) registry().first[file] = identifier;
}

PagePtr make(const std::string& file, const std::string& identifier) {
  const auto found = registry().makers.find({file, identifier});
  if (found != registry().makers.end()) return found->second();
  base::logWarning("UI", "no scene " + file + "/" + identifier);
  return nullptr;
}

PagePtr makeFirst(const std::string& file) {
  const auto found = registry().first.find(file);
  return found == registry().first.end() ? nullptr : make(file, found->second);
}

void addWay(const std::string& name, const std::string& file, const std::string& identifier) {
  registry().ways[name] = {file, identifier};
}

bool follow(ViewController& from, const std::string& name, const Prepare& prepare) {
  const auto way = registry().ways.find(name);
  const PagePtr page =
      way == registry().ways.end() ? nullptr : make(way->second.first, way->second.second);
  if (!page) return false;
  if (prepare) prepare(from, *page);
  if (auto* navigation = from.navigationController()) {
    navigation->push(page, true);
  } else {
    from.present(page, true);
  }
  return true;
}

}  // namespace ui::scenes
