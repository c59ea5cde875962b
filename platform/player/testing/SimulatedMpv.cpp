#include "platform/player/testing/SimulatedMpv.h"

#include <QByteArray>
#include <deque>
#include <map>
#include <memory>

#include "base/Clock.h"
#include "platform/player/Mpv.h"

namespace platform::testing {
namespace {

constexpr double kDuration = 8;

struct Engine {
  double position() const {
    const double passed = isPaused ? 0 : static_cast<double>(now() - since) / 1e6;
    return std::min(kDuration, at + passed);
  }
  void moveTo(double seconds) {
    at = seconds;
    since = now();
  }
  static int64_t now() { return base::clock().monotonicUs(); }

  QByteArray valueOf(const QByteArray& property) const {
    if (!isLoaded) return "";
    if (property == "time-pos") return QByteArray::number(position());
    if (property == "duration") return QByteArray::number(kDuration);
    if (property == "eof-reached") return position() >= kDuration ? "yes" : "no";
    if (property == "dwidth") return "64";
    if (property == "dheight") return "36";
    return property == "current-tracks/video/id" ? "1" : "0";
  }

  struct Event {
    mpv_event_id id;
    uint64_t number = 0;
    QByteArray text = {};
  };
  std::deque<Event> events;
  bool isLoaded = false;
  bool isPaused = false;
  double at = 0;
  int64_t since = 0;
  // What the last event points to.
  Event last;
  char* text = nullptr;
  mpv_event_property property = {};
  mpv_event event = {};
};

Engine& engineOf(mpv_handle* handle) {
  return *reinterpret_cast<Engine*>(handle);
}

mpv_handle* create() {
  return reinterpret_cast<mpv_handle*>(std::make_unique<Engine>().release());
}

void destroy(mpv_handle* handle) {
  std::default_delete<Engine>()(&engineOf(handle));
}

int command(mpv_handle* handle, uint64_t, const char** words) {
  Engine& engine = engineOf(handle);
  const QByteArray name = words[0];
  if (name == "set") {
    engine.moveTo(engine.position());
    engine.isPaused = QByteArray(words[2]) == "yes";
  } else if (name == "loadfile") {
    engine.isLoaded = true;
    engine.moveTo(QByteArray(words[3]).mid(6).toDouble());
    engine.events.push_back({MPV_EVENT_PLAYBACK_RESTART});
  } else if (name == "seek") {
    engine.moveTo(QByteArray(words[1]).toDouble());
    engine.events.push_back({MPV_EVENT_PLAYBACK_RESTART});
  }
  return 0;
}

int getProperty(mpv_handle* handle, uint64_t number, const char* name, mpv_format) {
  Engine& engine = engineOf(handle);
  engine.events.push_back({MPV_EVENT_GET_PROPERTY_REPLY, number, engine.valueOf(name)});
  return 0;
}

mpv_event* waitEvent(mpv_handle* handle, double) {
  Engine& engine = engineOf(handle);
  engine.event = {};
  if (engine.events.empty()) return &engine.event;
  engine.last = engine.events.front();
  engine.events.pop_front();
  engine.text = engine.last.text.data();
  engine.property = {"", MPV_FORMAT_STRING, &engine.text};
  engine.event.event_id = engine.last.id;
  engine.event.reply_userdata = engine.last.number;
  engine.event.data = &engine.property;
  return &engine.event;
}

const Mpv kMpv = {
    .create = create,
    .setOption = [](mpv_handle*, const char*, const char*) { return 0; },
    .initialize = [](mpv_handle*) { return 0; },
    .destroy = destroy,
    .command = command,
    .getProperty = getProperty,
    .waitEvent = waitEvent,
    .addProtocol = [](mpv_handle*, const char*, void*, mpv_stream_cb_open_ro_fn) { return 0; },
    .createRenderer = [](mpv_render_context**, mpv_handle*, mpv_render_param*) { return 0; },
    .updateRenderer = [](mpv_render_context*) { return uint64_t{0}; },
    .render = [](mpv_render_context*, mpv_render_param*) { return 0; },
    .freeRenderer = [](mpv_render_context*) {},
};

}  // namespace

void useSimulatedMpv() {
  Mpv::replace(kMpv);
}

}  // namespace platform::testing
