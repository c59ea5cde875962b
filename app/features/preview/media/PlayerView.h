#pragma once

#include "platform/foundation/Error.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/player/Player.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

class PlayerBar;
class UWProgressView;

/// Plays one video or song: its picture on black, the controls, and what went wrong. Nothing is
/// opened before play(), which pauses any other view that plays. A call interrupts, and a video
/// pauses when the app leaves the screen. Main thread.
class PlayerView final : public ui::View, public ui::Playable {
 public:
  using Player = platform::Player;
  /// Any thread.
  using SourceBlock = std::function<void(Player::Source source, platform::Error error)>;

  struct Media {
    Player::Kind kind = Player::Kind::video;
    /// Asked at every attempt, since addresses expire.
    std::function<void(const SourceBlock& found)> findSource;
    /// Seconds, until the file itself tells.
    double duration = 0;
    /// Where to begin, in seconds.
    double startAt = 0;
    /// Where it stands whenever it stops; 0 after its end.
    std::function<void(double position)> stoppedAt = {};
    /// The file's content is of no use; the page tells the user so.
    std::function<void()> unreadable;
    std::function<void(bool isPlaying)> playingChanged = {};
  };

  explicit PlayerView(Media media);
  ~PlayerView() override;

  /// Until the first frame; for a song, for good.
  void setPoster(const ui::Image& poster);
  /// Below a song's poster.
  void setCaption(const QString& title, const QString& detail);
  /// The room that the page's bars take.
  void setInsets(const QMarginsF& insets) { relayout(insets_, insets); }
  void setShowsBar(bool shows);

  void play();
  void pause();
  void togglePlaying() override { isPlaying_ ? pause() : play(); }

  void layout() override;

 private:
  bool isVideo() const { return media_.kind == Player::Kind::video; }
  void seek(double position);
  void open(const Player::Source& source);
  void statusChanged(const Player::Status& status);
  void fail(const QString& message);
  void interrupted(bool begins);
  void setPlaying(bool isPlaying);
  void tellPosition() const;
  void update();

  const Media media_;
  const std::shared_ptr<ui::ImageView> picture_;
  const std::shared_ptr<ui::Label> caption_;
  const std::shared_ptr<UWProgressView> ring_;
  const std::shared_ptr<ui::Button> startButton_;
  const std::shared_ptr<ui::Label> message_;
  const std::shared_ptr<PlayerBar> bar_;
  QMarginsF insets_;

  std::shared_ptr<Player> player_;
  Player::Status status_;
  bool isPlaying_ = false;
  bool isInterrupted_ = false;
  bool hasFrame_ = false;
  int attempt_ = 0;
  platform::Observer observer_{this};
};
