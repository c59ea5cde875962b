#include "app/routes/Routes.h"

#include <cstdio>
#include <cstdlib>
#include <unordered_map>

#include "base/Process.h"

namespace routes::detail {
namespace {

struct Table {
  std::unordered_map<std::type_index, AnyHandler> handlers;
};

auto& handlers() {
  return base::shared<Table>()->handlers;
}

}  // namespace

void add(std::type_index route, AnyHandler handler) {
  handlers().insert_or_assign(route, std::move(handler));
}

void open(std::type_index route, ui::ViewController& from, const void* arguments) {
  if (!has(route)) {
    std::fprintf(stderr, "no handler for the route %s\n", route.name());
    std::abort();
  }
  // A copy, because the handler may replace itself.
  const AnyHandler handler = handlers().at(route);
  handler(from, arguments);
}

bool has(std::type_index route) {
  return handlers().contains(route);
}

}  // namespace routes::detail
