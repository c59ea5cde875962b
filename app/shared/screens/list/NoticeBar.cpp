#include "app/shared/screens/list/NoticeBar.h"

#include "app/services/notices/ZVActivityManager.h"
#include "app/services/notices/ZVYellowBarManager.h"
#include "app/shared/screens/list/ZVBaseViewController.h"
#include "app/shared/screens/web/WebViewController.h"
#include "platform/ui/pages/NavigationController.h"
#include "sdk/cloud/model/ZelvarActivity.h"

namespace {

constexpr double kBarHeight = 44;

void queueNewActivity() {
  const auto& manager = ZVActivityManager::sharedManager();
  const ZelvarYellowBarActivityPtr& activity = manager->yellowBarActivity();
  if (!activity || !activity->isNew() || !manager->isYellowBarAnnounced()) return;
  ZVYellowBarManager::share()->addYellowBarObj(
      {.type = ZVYellowBarType::activity, .showText = activity->message(), .userInfo = activity});
}

}  // namespace

NoticeBar::NoticeBar(ZVBaseViewController& screen) : screen_(screen) {
  observer_.observe(kYellowBarActivityDidRefreshNotification,
                    [](const auto&) { queueNewActivity(); });
  observer_.observe(kZVYellowBarDataDidChange, [this](const auto&) { setupYellowBarView(); });
  queueNewActivity();  // it may have been announced before any list was there
}

void NoticeBar::setupYellowBarView() {
  const ZVYellowBarObjPtr notice = ZVYellowBarManager::share()->firstYellowBarObj();
  if (notice && !yellowBar_) {
    yellowBar_ = screen_.view()->add(std::make_shared<ZVYellowBarViewHeader>());
    yellowBar_->setCallBackViewController(this);
    layout();
    makeRoom(kBarHeight);
  } else if (!notice && yellowBar_) {
    std::exchange(yellowBar_, nullptr)->removeFromParent();
    makeRoom(0);
  }
  if (yellowBar_ && yellowBar_->yellowBarObj() != notice) yellowBar_->setYellowBarObj(notice);
}

void NoticeBar::layout() {
  if (!yellowBar_) return;
  yellowBar_->setFrame(QRectF(0, screen_.topGuideLength(), screen_.view()->width(), kBarHeight));
}

void NoticeBar::makeRoom(double height) {
  QRectF frame = screen_.collectionView()->frame();
  frame.setTop(height);
  screen_.collectionView()->setFrame(frame);
  if (TabHost* const host = screen_.tabHost()) host->setNoticeBarHeight(height);
}

void NoticeBar::showActivityPage(const QString& title, const platform::Url& url) {
  ui::NavigationController* const navigation = screen_.navigationController();
  if (!navigation) return;
  const auto page = std::make_shared<WebViewController>();
  page->defaultTitle = title;
  page->setLoadedURL(url);
  navigation->push(page, true);
}
