#include "platform/player/PlayerEngine.h"

#include <vector>

#include "base/Log.h"
#include "platform/player/Mpv.h"
#include "platform/player/RangeStream.h"

namespace platform {
namespace {

constexpr std::pair<const char*, const char*> kOptions[] = {
    // The file is untrusted: no scripts, no playlists, and no other file or address that it names.
    {"config", "no"},
    {"load-scripts", "no"},
    {"load-auto-profiles", "no"},
    {"load-osd-console", "no"},
    {"load-stats-overlay", "no"},
    {"osc", "no"},
    {"ytdl", "no"},
    {"access-references", "no"},
    {"autoload-files", "no"},
    {"demuxer", "lavf"},
    {"demuxer-lavf-o",
     "format_whitelist=[mov,matroska,avi,flv,asf,mpeg,mpegts,rm,ogg,mp3,aac,ac3,wav,flac,ape,aiff,"
     "amr,caf]"},
    // The software renderer cannot turn a frame, and must not wait for its time.
    {"vo", "libmpv"},
    {"video-rotate", "no"},
    {"video-timing-offset", "0"},
    {"keepaspect", "no"},
    {"profile", "sw-fast"},
    {"sid", "no"},
    {"osd-level", "0"},
    {"audio-fallback-to-null", "yes"},
    {"keep-open", "yes"},
    {"keep-open-pause", "no"},
    {"hr-seek", "yes"},
    // How much of a stream is fetched ahead of what is played.
    {"cache-secs", "10"},
    {"demuxer-max-bytes", "32MiB"},
    {"demuxer-max-back-bytes", "16MiB"},
};

struct Reader {
  RangeStream& stream;
  int64_t offset = 0;
};

Reader& readerOf(void* cookie) {
  return *static_cast<Reader*>(cookie);
}

int openStream(void* stream, char*, mpv_stream_cb_info* info) {
  info->cookie = std::make_unique<Reader>(Reader{*static_cast<RangeStream*>(stream)}).release();
  info->close_fn = [](void* cookie) { std::default_delete<Reader>()(&readerOf(cookie)); };
  info->size_fn = [](void* cookie) { return readerOf(cookie).stream.size(); };
  info->seek_fn = [](void* cookie, int64_t offset) {
    return offset < 0 ? int64_t{MPV_ERROR_GENERIC} : readerOf(cookie).offset = offset;
  };
  info->read_fn = [](void* cookie, char* buffer, uint64_t most) {
    Reader& reader = readerOf(cookie);
    const int64_t count = reader.stream.read(reader.offset, buffer, static_cast<int64_t>(most));
    if (count > 0) reader.offset += count;
    return count;
  };
  return 0;
}

}  // namespace

std::shared_ptr<PlayerEngine> PlayerEngine::make(bool withVideo,
                                                 std::shared_ptr<RangeStream> stream) {
  const Mpv* const mpv = Mpv::load();
  if (!mpv) return nullptr;
  auto engine = std::make_shared<PlayerEngine>(*mpv, std::move(stream));
  return engine->start(withVideo) ? engine : nullptr;
}

PlayerEngine::PlayerEngine(const Mpv& mpv, std::shared_ptr<RangeStream> stream)
    : mpv_(mpv), stream_(std::move(stream)), handle_(mpv.create()) {}

PlayerEngine::~PlayerEngine() {
  if (renderer_) mpv_.freeRenderer(renderer_);
  if (handle_) mpv_.destroy(handle_);
}

bool PlayerEngine::start(bool withVideo) {
  if (!handle_) return false;
  for (const auto& [name, value] : kOptions) {
    if (mpv_.setOption(handle_, name, value) >= 0) continue;
    base::logError("player", std::string("option refused: ") + name);
    return false;
  }
  mpv_.setOption(handle_, "vid", withVideo ? "auto" : "no");
  mpv_.setOption(handle_, "cache", stream_ ? "yes" : "no");
  if (mpv_.initialize(handle_) < 0) return false;
  if (stream_ && mpv_.addProtocol(handle_, "range", stream_.get(), openStream) < 0) return false;
  char api[] = MPV_RENDER_API_TYPE_SW;
  mpv_render_param parameters[] = {{MPV_RENDER_PARAM_API_TYPE, api}, {}};
  return !withVideo || mpv_.createRenderer(&renderer_, handle_, parameters) >= 0;
}

void PlayerEngine::command(std::initializer_list<QByteArray> words) {
  std::vector<const char*> arguments;
  for (const QByteArray& word : words) arguments.push_back(word.constData());
  arguments.push_back(nullptr);
  mpv_.command(handle_, 0, arguments.data());
}

void PlayerEngine::ask(const char* property, uint64_t number) {
  mpv_.getProperty(handle_, number, property, MPV_FORMAT_STRING);
}

const mpv_event* PlayerEngine::nextEvent() {
  const mpv_event* const event = mpv_.waitEvent(handle_, 0);
  return event->event_id == MPV_EVENT_NONE ? nullptr : event;
}

bool PlayerEngine::hasNewFrame() {
  return renderer_ && (mpv_.updateRenderer(renderer_) & MPV_RENDER_UPDATE_FRAME);
}

QImage PlayerEngine::renderFrame(QSize size) {
  QImage frame(size, QImage::Format_RGB32);
  if (frame.isNull()) return {};
  int sides[] = {size.width(), size.height()};
  char format[] = "bgra";
  auto stride = static_cast<size_t>(frame.bytesPerLine());
  int waits = 0;
  mpv_render_param parameters[] = {
      {MPV_RENDER_PARAM_SW_SIZE, sides},
      {MPV_RENDER_PARAM_SW_FORMAT, format},
      {MPV_RENDER_PARAM_SW_STRIDE, &stride},
      {MPV_RENDER_PARAM_SW_POINTER, frame.bits()},
      {MPV_RENDER_PARAM_BLOCK_FOR_TARGET_TIME, &waits},
      {},
  };
  return mpv_.render(renderer_, parameters) >= 0 ? frame : QImage();
}

}  // namespace platform
