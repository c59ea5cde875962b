#include "app/features/preview/media/PlayerView.h"

#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/preview/media/PlayerBar.h"
#include "app/features/preview/media/UWProgressView.h"
#include "app/shared/views/Colors.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Theme.h"

using Failure = platform::Player::Failure;

namespace {

constexpr double kCoverSide = 160;
constexpr double kButtonSide = 64;
constexpr double kMargin = 24;
constexpr const char* kTryAgain = "加载失败，请重试";

/// A song plays on below other pages, and must not sound together with what is started there.
struct NowPlaying {
  ui::Weak<PlayerView> view;
};

std::shared_ptr<ui::Label> makeLabel() {
  const auto label = std::make_shared<ui::Label>(QString(), ui::systemFont(14), Qt::white);
  label->setAlignment(Qt::AlignHCenter);
  label->setLines(3);
  return label;
}

QString messageFor(Failure failure) {
  if (failure == Failure::unavailable) return "播放器不可用";
  if (failure == Failure::cutShort) return "文件不完整，无法继续播放";
  return CloudNetworkUtils::isNetworkEnable() ? kTryAgain
                                              : CloudNetworkUtils::noNetworkErrorDescription();
}

}  // namespace

PlayerView::PlayerView(Media media)
    : media_(std::move(media)),
      picture_(add(std::make_shared<ui::ImageView>())),
      caption_(add(makeLabel())),
      ring_(add(std::make_shared<UWProgressView>())),
      startButton_(add(std::make_shared<ui::Button>(ui::Image::named("player_ic_start"),
                                                    [this](ui::Control&) { play(); }))),
      message_(add(makeLabel())),
      bar_(add(std::make_shared<PlayerBar>([this] { togglePlaying(); },
                                           [this](double position) { seek(position); }))) {
  setBackgroundColor(isVideo() ? QColor(Qt::black) : ui::Theme::text);
  picture_->setContentMode(ui::ContentMode::fit);
  startButton_->setImage(ui::Image::named("player_ic_replay"), ui::ButtonState::selected);
  message_->setBackgroundColor(colors::veil);
  message_->setCornerRadius(6);
  message_->setInsets({12, 6, 12, 6});
  status_.position = media_.startAt;
  status_.duration = media_.duration;
  observer_.observe(platform::kAudioInterruption, [this](const platform::Notification& note) {
    interrupted(note.value("type").toInt() == 1);
  });
  observer_.observe(kCloudNetworkStatusChange, [this](const auto&) {
    const bool asksForNetwork = message_->text() == CloudNetworkUtils::noNetworkErrorDescription();
    if (!asksForNetwork || !CloudNetworkUtils::isNetworkEnable()) return;
    message_->setText({});
    update();
  });
  if (isVideo()) {
    observer_.observe(platform::kApplicationDidEnterBackground, [this](const auto&) { pause(); });
  }
  update();
}

PlayerView::~PlayerView() {
  setPlaying(false);
}

// --- The look ---

void PlayerView::setPoster(const ui::Image& poster) {
  if (poster && !hasFrame_) picture_->setImage(poster);
}

void PlayerView::setCaption(const QString& title, const QString& detail) {
  caption_->setRuns({{title, ui::mediumFont(17), Qt::white},
                     {"\n" + detail, ui::systemFont(14), ui::Theme::placeholder}});
}

void PlayerView::setShowsBar(bool shows) {
  bar_->setHidden(!shows);
}

void PlayerView::layout() {
  const QPointF middle = bounds().center();
  const auto square = [&](double side) {
    return QRectF(middle - QPointF(side, side) / 2, QSizeF(side, side));
  };
  picture_->setFrame(isVideo() ? bounds() : square(kCoverSide));
  caption_->setFrame({kMargin, middle.y() + kCoverSide / 2 + 8, width() - 2 * kMargin, 72});
  ring_->setCenter(middle);
  startButton_->setFrame(square(kButtonSide));
  const QSizeF text = message_->sizeThatFits({width() - 2 * kMargin, 0});
  message_->setFrame({{middle.x() - text.width() / 2, middle.y() + kButtonSide * 0.75}, text});
  bar_->setFrame(
      {0, height() - insets_.bottom() - PlayerBar::kHeight, width(), PlayerBar::kHeight});
}

void PlayerView::update() {
  isPlaying_ && (!player_ || status_.isWaiting) ? ring_->start() : ring_->stop();
  startButton_->setHidden(isPlaying_);
  startButton_->setSelected(status_.hasEnded);
  message_->setHidden(message_->text().isEmpty());
  bar_->show(isPlaying_, status_.position, status_.duration);
}

// --- Playing ---

void PlayerView::play() {
  if (isPlaying_) return;
  const auto before = std::exchange(base::shared<NowPlaying>()->view, this).lock();
  if (before && before->isPlaying_) before->pause();
  setPlaying(true);
  message_->setText({});
  if (std::exchange(status_.hasEnded, false)) status_.position = 0;
  update();
  if (player_) return player_->setPaused(false);
  media_.findSource(platform::onMain(weakly(
      [this, attempt = ++attempt_](const Player::Source& source, const platform::Error& error) {
        if (attempt != attempt_ || !isPlaying_) return;
        if (!error) return open(source);
        fail(CloudNetworkUtils::isNetworkEnable()
                 ? cloudErrorDesc(cloudErrorWithCodeDesc(error.code), kTryAgain)
                 : CloudNetworkUtils::noNetworkErrorDescription());
      })));
}

void PlayerView::pause() {
  isInterrupted_ = false;
  if (player_) player_->setPaused(true);
  setPlaying(false);
  update();
}

/// What a call has stopped goes on after it.
void PlayerView::interrupted(bool begins) {
  if (begins && isPlaying_) {
    pause();
    isInterrupted_ = true;
  } else if (!begins && std::exchange(isInterrupted_, false)) {
    play();
  }
}

void PlayerView::seek(double position) {
  if (player_) player_->seek(position);
  status_.position = position;
  status_.hasEnded = false;
  if (!isPlaying_) tellPosition();
  update();
}

void PlayerView::open(const Player::Source& source) {
  const double scale = 1 / ui::Screen::main().pixel();
  player_ = Player::play({
      .kind = media_.kind,
      .source = source,
      .startAt = status_.position,
      .frameLimit = (size() * scale).toSize(),
      .statusChanged = weakly(std::bind_front(&PlayerView::statusChanged, this)),
      .frameArrived = weakly([this, scale](const QImage& frame) {
        hasFrame_ = true;
        picture_->setImage(ui::Image(frame, scale));
      }),
  });
}

void PlayerView::statusChanged(const Player::Status& status) {
  const double knownDuration = status_.duration;
  status_ = status;
  if (status.duration <= 0) status_.duration = knownDuration;
  if (status.failure == Failure::unreadable) {
    fail({});
    return media_.unreadable();
  }
  if (status.failure != Failure::none) return fail(messageFor(status.failure));
  setPlaying(!status.isPaused);
  update();
}

/// The position stays, for the next attempt.
void PlayerView::fail(const QString& message) {
  player_ = nullptr;
  message_->setText(message);
  setNeedsLayout();
  pause();
}

void PlayerView::setPlaying(bool isPlaying) {
  if (std::exchange(isPlaying_, isPlaying) == isPlaying) return;
  if (media_.playingChanged) media_.playingChanged(isPlaying);
  if (!isPlaying) tellPosition();
}

void PlayerView::tellPosition() const {
  if (media_.stoppedAt) media_.stoppedAt(status_.hasEnded ? 0 : status_.position);
}
