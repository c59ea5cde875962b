#pragma once

#include <mpv/client.h>
#include <mpv/render.h>
#include <mpv/stream_cb.h>

namespace platform {

/// The functions of libmpv that the player calls. The library is loaded at the first use: with all
/// that it depends on it would slow every start of the app. Any thread.
struct Mpv {
  /// Null when the library is missing.
  static const Mpv* load();
  /// For tests; it has to outlive all players.
  static void replace(const Mpv& mpv);

  decltype(&mpv_create) create;
  decltype(&mpv_set_option_string) setOption;
  decltype(&mpv_initialize) initialize;
  decltype(&mpv_terminate_destroy) destroy;
  decltype(&mpv_command_async) command;
  decltype(&mpv_get_property_async) getProperty;
  decltype(&mpv_wait_event) waitEvent;
  decltype(&mpv_stream_cb_add_ro) addProtocol;
  decltype(&mpv_render_context_create) createRenderer;
  decltype(&mpv_render_context_update) updateRenderer;
  decltype(&mpv_render_context_render) render;
  decltype(&mpv_render_context_free) freeRenderer;
};

}  // namespace platform
