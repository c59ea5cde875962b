#pragma once

#include <functional>
#include <typeindex>

namespace ui {
class ViewController;
}

/// How a screen opens one that lies higher, or in another feature: it fills in a route, a plain
/// struct of arguments, and the feature that owns the screen has registered what to do with it.
/// On the main thread.
///
///   routes::open(*this, route::Folder{.dirkey = key});  // any screen
///   routes::add<route::Folder>(openFolder);             // app/features/files/Routes.cpp
namespace routes {

template <class Route>
using Handler = std::function<void(ui::ViewController& from, const Route& route)>;

namespace detail {
using AnyHandler = std::function<void(ui::ViewController& from, const void* route)>;
void add(std::type_index route, AnyHandler handler);
void open(std::type_index route, ui::ViewController& from, const void* arguments);
bool has(std::type_index route);
}  // namespace detail

/// Replaces an earlier handler, so that a test can record the route instead.
template <class Route>
void add(Handler<Route> handler) {
  detail::add(typeid(Route),
              [handler = std::move(handler)](ui::ViewController& from, const void* route) {
                handler(from, *static_cast<const Route*>(route));
              });
}

/// A route without a handler is a programming error and aborts.
template <class Route>
void open(ui::ViewController& from, const Route& route) {
  detail::open(typeid(Route), from, &route);
}

template <class Route>
bool has() {
  return detail::has(typeid(Route));
}

}  // namespace routes
