#pragma once

#include <QImage>
#include <variant>

#include "platform/foundation/queues/Timer.h"
#include "platform/net/HttpClient.h"

struct mpv_event;

namespace platform {

class PlayerEngine;
class RangeStream;

/// Plays one video or sound file, from the disk or streamed. It polls its engine by a timer, so
/// nothing calls back from the engine's threads. Times are seconds. Main thread.
class Player : public std::enable_shared_from_this<Player> {
 public:
  enum class Kind { audio, video };
  /// A path, or the request for a file on a server that answers ranges.
  using Source = std::variant<QString, HttpRequest>;
  enum class Failure {
    none,
    unavailable,  // this phone has no player
    unreadable,   // not a file of this kind, or damaged
    cutShort,     // it ended long before its duration
    network,
  };
  struct Status {
    bool isPaused = false;
    /// It opens, seeks or waits for data.
    bool isWaiting = true;
    bool hasEnded = false;
    /// Final: another attempt takes another player.
    Failure failure = Failure::none;
    double position = 0;
    double duration = 0;

    bool operator==(const Status&) const = default;
  };
  struct Setup {
    Kind kind = Kind::video;
    Source source;
    double startAt = 0;
    /// Frames come upright, and fitted into so many pixels.
    QSize frameLimit = {};
    std::function<void(const Status& status)> statusChanged = {};
    std::function<void(const QImage& frame)> frameArrived = {};
  };

  /// Starts to play. The callbacks come later, and may drop the player.
  static std::shared_ptr<Player> play(Setup setup);
  explicit Player(Setup setup);
  ~Player();

  /// Playing on after the end starts anew.
  void setPaused(bool paused);
  void seek(double position);

 private:
  /// What the engine has last said.
  struct Facts {
    double position = 0;
    double duration = 0;
    double width = 0;
    double height = 0;
    double rotation = 0;
    double atEnd = 0;
    double starved = 0;
    double videoTrack = 0;
  };
  static const std::vector<std::pair<const char*, double Facts::*>> kProperties;

  void open(std::shared_ptr<PlayerEngine> engine);
  void pollIn(double seconds);
  void poll();
  void askForFacts();
  void seekEnded();
  void handle(const mpv_event& event);
  void showFrame();
  void factsArrived();
  void report();
  void stop();

  const Setup setup_;
  std::shared_ptr<RangeStream> stream_;
  std::shared_ptr<PlayerEngine> engine_;
  Facts facts_;
  Status status_;
  Status reported_;
  bool isAsking_ = false;
  bool areFactsSettled_ = false;  // no seek has run since they were asked for
  bool isSeeking_ = true;
  std::optional<double> nextSeek_;  // asked for while another one runs
  Timer poll_;
};

}  // namespace platform
