#include "app/services/notices/ZVYellowBarViewHeader.h"

#include "app/services/notices/ZVActivityManager.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/touch/TapGesture.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "sdk/cloud/model/ZelvarActivity.h"

namespace {

constexpr double kEdge = 15;
constexpr double kTextGap = 10;
const QColor kTextColor(122, 70, 33);

std::shared_ptr<ZelvarYellowBarActivity> activityOf(const ZVYellowBarObjPtr& notice) {
  return notice ? std::dynamic_pointer_cast<ZelvarYellowBarActivity>(notice->userInfo) : nullptr;
}

/// The page that a tap opens; empty for none.
QString pageOf(const ZVYellowBarObjPtr& notice) {
  const auto activity = activityOf(notice);
  return activity && notice->type == ZVYellowBarType::activity ? activity->urlStr() : QString();
}

}  // namespace

ZVYellowBarViewHeader::ZVYellowBarViewHeader(const QRectF& frame)
    : View(frame),
      ybImageView_(add(std::make_shared<ui::ImageView>())),
      contentLabel_(add(std::make_shared<ui::Label>(QString(), ui::systemFont(14), kTextColor))),
      iconImageView_(add(std::make_shared<ui::ImageView>(ui::Image::named("ico_uploadwarning")))),
      arrowView_(
          add(std::make_shared<ui::ImageView>(ui::Image::named("index_right").tinted(kTextColor)))),
      deleteButton_(add(std::make_shared<ui::Button>(ui::Image::named("ico_login_delete"),
                                                     weakly([this](ui::Control&) { close(); })))) {
  setBackgroundColor(QColor(255, 245, 202));
  contentLabel_->setLines(2);
  const auto tap = std::make_shared<ui::TapGesture>();
  tap->addTarget(weakly([this](ui::Gesture&) { tapGestureAction(); }));
  addGesture(tap);
  setYellowBarObj(nullptr);
}

void ZVYellowBarViewHeader::setYellowBarObj(ZVYellowBarObjPtr notice) {
  yellowBarObj_ = std::move(notice);
  const bool isPlain = yellowBarObj_ && yellowBarObj_->type == ZVYellowBarType::notice;
  const bool isBanner = yellowBarObj_ && !isPlain;
  contentLabel_->setText(yellowBarObj_ ? yellowBarObj_->showText : QString());
  iconImageView_->setHidden(!isPlain);
  arrowView_->setHidden(pageOf(yellowBarObj_).isEmpty());
  ybImageView_->setImage(isBanner ? ZVActivityManager::sharedManager()->yellowBarPicture()
                                  : ui::Image());
  setNeedsLayout();
}

void ZVYellowBarViewHeader::layout() {
  const double iconWidth = iconImageView_->image().size().width();
  const double closeWidth = deleteButton_->currentImage().size().width();
  ybImageView_->setFrame(bounds());
  iconImageView_->setCenter({kEdge + iconWidth / 2, height() / 2});
  deleteButton_->setFrame({0, 0, height() + 30, height()});
  deleteButton_->setCenter({width() - kEdge - closeWidth / 2, height() / 2});

  const double left = kTextGap + (iconImageView_->isHidden() ? 0 : kEdge + iconWidth);
  const double right = kTextGap + kEdge + closeWidth;
  const double arrowWidth = arrowView_->isHidden() ? 0 : arrowView_->image().size().width();
  contentLabel_->setFrame(bounds().adjusted(left, 0, -right - arrowWidth, 0));
  // Right after the text.
  const double textWidth =
      std::min(contentLabel_->sizeThatFits({}).width(), contentLabel_->width());
  arrowView_->setCenter({left + textWidth + arrowWidth / 2, height() / 2});
}

void ZVYellowBarViewHeader::tapGestureAction() {
  const ZVYellowBarObjPtr notice = yellowBarObj_;
  if (!notice) return;
  if (notice->didSelectedBlock) notice->didSelectedBlock(*this, *notice);

  const auto host = host_.lock();
  const auto activity = activityOf(notice);
  if (!host || !activity) return;
  const QString page = pageOf(notice);
  if (!page.isEmpty()) host->showActivityPage(activity->barTitle(), platform::Url(page));
  close();
}

/// An activity that was closed does not come back.
void ZVYellowBarViewHeader::close() {
  if (activityOf(yellowBarObj_)) ZVActivityManager::sharedManager()->viewedYellowBarActivity();
  if (yellowBarObj_) ZVYellowBarManager::share()->removeObject(*yellowBarObj_);
  if (const auto host = host_.lock()) host->unSetupYellowBar();
}
