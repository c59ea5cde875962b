#include "platform/player/Player.h"

#include <mpv/client.h>

#include <QFileInfo>
#include <clocale>

#include "platform/player/PlayerEngine.h"
#include "platform/player/RangeStream.h"

namespace platform {
namespace {

constexpr double kPollSeconds = 0.01;
constexpr double kRestingPollSeconds = 0.25;
/// Some formats only estimate their duration, so a file counts as cut short well before it.
constexpr double kWholeShare = 0.9;
constexpr double kWholeSlackSeconds = 1;

/// Flags are 1 or 0; a property without a value is 0.
double numberOf(const mpv_event_property& property) {
  if (property.format != MPV_FORMAT_STRING) return 0;
  const QByteArray text = *static_cast<char* const*>(property.data);
  return text == "yes" ? 1 : text.toDouble();
}

}  // namespace

const std::vector<std::pair<const char*, double Player::Facts::*>> Player::kProperties = {
    {"eof-reached", &Facts::atEnd},  // first, so that the position is not from before the end
    {"time-pos", &Facts::position},
    {"duration", &Facts::duration},
    {"dwidth", &Facts::width},
    {"dheight", &Facts::height},
    {"current-tracks/video/demux-rotation", &Facts::rotation},
    {"paused-for-cache", &Facts::starved},
    {"current-tracks/video/id", &Facts::videoTrack},
};

// --- Start and end ---

std::shared_ptr<Player> Player::play(Setup setup) {
  std::setlocale(LC_NUMERIC, "C");  // libmpv refuses any other, and Qt has set the user's
  const auto player = std::make_shared<Player>(std::move(setup));
  Queue::global().async([weak = std::weak_ptr(player), stream = player->stream_,
                         withVideo = player->setup_.kind == Kind::video] {
    Queue::main().async([weak, engine = PlayerEngine::make(withVideo, stream)] {
      if (const auto self = weak.lock()) self->open(engine);
    });
  });
  return player;
}

Player::Player(Setup setup) : setup_(std::move(setup)) {
  if (const auto* request = std::get_if<HttpRequest>(&setup_.source)) {
    stream_ = std::make_shared<RangeStream>(*request);
  }
  status_.position = setup_.startAt;
}

Player::~Player() {
  stop();
}

void Player::open(std::shared_ptr<PlayerEngine> engine) {
  engine_ = std::move(engine);
  if (!engine_) {
    status_.failure = Failure::unavailable;
    return report();
  }
  // An absolute path cannot be taken for an address.
  const QByteArray address =
      stream_ ? QByteArray(PlayerEngine::kStreamAddress)
              : QFile::encodeName(QFileInfo(std::get<QString>(setup_.source)).absoluteFilePath());
  engine_->command({"set", "pause", status_.isPaused ? "yes" : "no"});
  engine_->command(
      {"loadfile", address, "replace", "start=" + QByteArray::number(setup_.startAt, 'f')});
  poll();
}

void Player::stop() {
  poll_.cancel();
  if (stream_) stream_->close();
  if (!engine_) return;
  engine_->command({"stop"});
  Queue::global().async([engine = std::move(engine_)]() mutable { engine = nullptr; });
}

// --- Commands ---

void Player::setPaused(bool paused) {
  if (!paused && status_.hasEnded) seek(0);
  status_.isPaused = paused;
  if (!engine_) return;
  engine_->command({"set", "pause", paused ? "yes" : "no"});
  pollIn(kPollSeconds);
}

void Player::seek(double position) {
  status_.position = position;
  status_.hasEnded = false;
  status_.isWaiting = true;
  areFactsSettled_ = false;
  if (std::exchange(isSeeking_, true) || !engine_) {
    nextSeek_ = position;
    return;
  }
  engine_->command({"seek", QByteArray::number(position, 'f'), "absolute"});
  pollIn(kPollSeconds);
}

void Player::seekEnded() {
  isSeeking_ = false;
  if (const auto next = std::exchange(nextSeek_, std::nullopt)) seek(*next);
}

// --- Following the engine ---

void Player::pollIn(double seconds) {
  poll_.once(seconds, [this] { poll(); });
}

void Player::poll() {
  const auto self = shared_from_this();
  if (stream_) stream_->pump();
  while (const mpv_event* const event = engine_->nextEvent()) handle(*event);
  if (stream_ && stream_->hasFailed()) status_.failure = Failure::network;
  if (status_.failure == Failure::none) {
    askForFacts();
    pollIn(status_.isPaused && !status_.isWaiting ? kRestingPollSeconds : kPollSeconds);
    showFrame();
  } else {
    stop();
  }
  report();
}

/// Asked for, not observed: change events may still tell of the time before a seek that has ended.
void Player::askForFacts() {
  if (std::exchange(isAsking_, true)) return;
  areFactsSettled_ = !isSeeking_;
  for (size_t i = 0; i < kProperties.size(); ++i) engine_->ask(kProperties[i].first, i);
}

void Player::handle(const mpv_event& event) {
  switch (event.event_id) {
    case MPV_EVENT_GET_PROPERTY_REPLY:
      facts_.*kProperties.at(event.reply_userdata).second =
          numberOf(*static_cast<const mpv_event_property*>(event.data));
      if (event.reply_userdata + 1 == kProperties.size()) factsArrived();
      return;
    case MPV_EVENT_COMMAND_REPLY:
      if (event.error < 0) seekEnded();  // some files cannot seek
      return;
    case MPV_EVENT_PLAYBACK_RESTART:
      return seekEnded();
    case MPV_EVENT_END_FILE:  // a file that plays stays open at its end
      status_.failure = Failure::unreadable;
      return;
    default:
      return;
  }
}

void Player::factsArrived() {
  isAsking_ = false;
  if (!areFactsSettled_ || status_.failure != Failure::none) return;
  if (setup_.kind == Kind::video && facts_.videoTrack == 0) status_.failure = Failure::unreadable;
  status_.duration = facts_.duration;
  status_.isWaiting = facts_.starved != 0;
  status_.position = std::max(facts_.position, 0.0);
  if (facts_.atEnd == 0) return;
  if (facts_.position < facts_.duration * kWholeShare - kWholeSlackSeconds) {
    status_.failure = Failure::cutShort;
    return;
  }
  status_.position = facts_.duration;
  if (!std::exchange(status_.hasEnded, true)) setPaused(true);
}

void Player::showFrame() {
  if (facts_.width <= 0 || facts_.height <= 0 || !engine_->hasNewFrame()) return;
  const int quarters = qRound(facts_.rotation / 90);
  const QSize limit = quarters % 2 ? setup_.frameLimit.transposed() : setup_.frameLimit;
  const QSize size =
      QSizeF(facts_.width, facts_.height).scaled(limit, Qt::KeepAspectRatio).toSize();
  const QImage frame = engine_->renderFrame(size.expandedTo({1, 1}));
  if (frame.isNull() || !setup_.frameArrived) return;
  setup_.frameArrived(frame.transformed(QTransform().rotate(90 * quarters)));
}

void Player::report() {
  if (std::exchange(reported_, status_) == status_) return;
  if (setup_.statusChanged) setup_.statusChanged(reported_);
}

}  // namespace platform
