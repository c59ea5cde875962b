#include "platform/player/Mpv.h"

#include <QLibrary>
#include <atomic>
#include <optional>

#include "base/Log.h"

namespace platform {
namespace {

std::optional<Mpv> resolve() {
  QLibrary library("mpv", static_cast<int>(MPV_CLIENT_API_VERSION >> 16));
  Mpv mpv{};
  const auto find = [&]<class Function>(Function& function, const char* name) {
    function = reinterpret_cast<Function>(library.resolve(name));
    return function != nullptr;
  };
  const bool isComplete =
      find(mpv.create, "mpv_create") && find(mpv.setOption, "mpv_set_option_string") &&
      find(mpv.initialize, "mpv_initialize") && find(mpv.destroy, "mpv_terminate_destroy") &&
      find(mpv.command, "mpv_command_async") && find(mpv.getProperty, "mpv_get_property_async") &&
      find(mpv.waitEvent, "mpv_wait_event") && find(mpv.addProtocol, "mpv_stream_cb_add_ro") &&
      find(mpv.createRenderer, "mpv_render_context_create") &&
      find(mpv.updateRenderer, "mpv_render_context_update") &&
      find(mpv.render, "mpv_render_context_render") &&
      find(mpv.freeRenderer, "mpv_render_context_free");
  if (isComplete) return mpv;
  base::logError("player", library.errorString().toStdString());
  return std::nullopt;
}

std::atomic<const Mpv*> replacement = nullptr;

}  // namespace

const Mpv* Mpv::load() {
  if (const Mpv* const given = replacement) return given;
  static const std::optional<Mpv> mpv = resolve();
  return mpv ? &*mpv : nullptr;
}

void Mpv::replace(const Mpv& mpv) {
  replacement = &mpv;
}

}  // namespace platform
