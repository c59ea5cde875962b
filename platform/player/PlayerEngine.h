#pragma once

#include <QImage>
#include <initializer_list>
#include <memory>

struct mpv_event;
struct mpv_handle;
struct mpv_render_context;

namespace platform {

struct Mpv;
class RangeStream;

/// One instance of libmpv with its software renderer, set up to open nothing but the media file
/// that it is given. Making and destroying it block, so both belong on a worker; the other calls
/// never wait. One thread at a time.
class PlayerEngine {
 public:
  /// The address that stands for the stream.
  static constexpr const char* kStreamAddress = "range://";

  /// Null when libmpv is missing or refuses. The stream may be null; close it before the engine
  /// goes.
  static std::shared_ptr<PlayerEngine> make(bool withVideo, std::shared_ptr<RangeStream> stream);
  PlayerEngine(const Mpv& mpv, std::shared_ptr<RangeStream> stream);
  ~PlayerEngine();
  PlayerEngine(const PlayerEngine&) = delete;
  PlayerEngine& operator=(const PlayerEngine&) = delete;

  void command(std::initializer_list<QByteArray> words);
  /// The answer is an event with this number and the value as a text. Answers keep their order.
  void ask(const char* property, uint64_t number);
  /// Null when there is none; valid until the next call.
  const mpv_event* nextEvent();
  bool hasNewFrame();
  /// The current frame, as it is stored, stretched to this size.
  QImage renderFrame(QSize size);

 private:
  bool start(bool withVideo);

  const Mpv& mpv_;
  const std::shared_ptr<RangeStream> stream_;
  mpv_handle* const handle_;
  mpv_render_context* renderer_ = nullptr;
};

}  // namespace platform
