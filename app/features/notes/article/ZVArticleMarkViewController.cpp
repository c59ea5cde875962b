#include "app/features/notes/article/ZVArticleMarkViewController.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "app/features/notes/article/ZVNoteRemarkViewController.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/shared/screens/web/WebViewController.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/net/HttpClient.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "sdk/cloud/model/ZelvarNote.h"

using desk::WebNavigation;

namespace {

constexpr double kLoadTimeoutSeconds = 60;
constexpr double kRemarkTextTop = 31;     // its heading's bottom
constexpr double kMostRemarkHeight = 70;  // a line cut in half shows that there are more
/// The web view's code for a navigation that its delegate refused.
constexpr int kLoadInterrupted = 102;
constexpr int kFirstHttpError = 400;

/// The address is untrusted: "file:" would show the phone's own files.
bool isWebAddress(const QString& url) {
  return url.startsWith("http://", Qt::CaseInsensitive) ||
         url.startsWith("https://", Qt::CaseInsensitive);
}

void warnWithoutNetwork() {
  if (!CloudNetworkUtils::isNetworkEnable()) ZVMessageTip::error("网络无连接，加载失败");
}

}  // namespace

ZVArticleMarkViewController::ZVArticleMarkViewController(ZelvarNotePtr note)
    : noteWrapper_(std::make_shared<ZelvarNoteWrapper>(std::move(note))),
      webView_(std::make_shared<desk::WebView>()),
      remarkTextView_(std::make_shared<ui::TextView>()),
      bottomToolBar_(std::make_shared<NoteToolBar>(noteWrapper_, "操作失败!")),
      remarkItem_(
          ui::BarItem::text("备注", weakly([this](auto&) { gotoNoteRemarkViewController(); }))) {
  setHidesBottomBarWhenPushed(true);
  setAdjustsScrollInsets(false);
}

// --- The screen ---

void ZVArticleMarkViewController::viewDidLoad() {
  view()->setBackgroundColor({237, 240, 244});
  navigationItem()->setLeftItem(ui::BarItem::image(ui::Image::named("navbar_ic_back"),
                                                   weakly([this](auto&) { backButtonAction(); })));
  remarkItem_->setEnabled(false);
  navigationItem()->setRightItem(remarkItem_);
  view()->add(webView_)->setDelegate(this);
  buildRemarkView();
  view()->add(bottomToolBar_);
  for (const QString& name : {kNoteIsSavedNotification, kNoteHasChangedNotification}) {
    observer_.observe(name, [this](const platform::Notification& notice) {
      noteIsSaved(notice.object.as<ZelvarNote>());
    });
  }
  fetchNote();
}

void ZVArticleMarkViewController::viewWillDisappear(bool) {
  loadingTip_.hide();
}

void ZVArticleMarkViewController::buildRemarkView() {
  remarkView_ = ZVNoteRemarkViewController::addRemarkBox(*view(), 110);
  const double textWidth = remarkView_->width() - 10;
  remarkView_->add(std::make_shared<ui::Label>("备注：", ui::boldFont(16)))
      ->setFrame({10, 8, textWidth, 23});
  remarkView_->add(remarkTextView_)->setFrame({5, kRemarkTextTop, textWidth, 0});
  remarkTextView_->setBackgroundColor(Qt::transparent);
  remarkTextView_->setFont(ui::systemFont(16));
  remarkTextView_->setTextInsets({5, 1, 5, 5});
  remarkTextView_->setEditable(false);
  const ui::Image clip = ui::Image::named("ico_clip");
  remarkView_->add(std::make_shared<ui::ImageView>(clip))
      ->setFrame({QPointF(remarkView_->width() - 45, -11), clip.size()});
}

void ZVArticleMarkViewController::reLayoutNoteView() {
  const QString& remark = remarkTextView_->text();
  const double textWidth = remarkTextView_->width();
  const double needed = ui::measure(remark, ui::systemFont(16), textWidth - 10).height();
  remarkTextView_->setFrame(
      {5, kRemarkTextTop, textWidth, std::min(needed, kMostRemarkHeight) + 6});
  QRectF box = remarkView_->frame();
  box.setHeight(remarkTextView_->frame().bottom());
  remarkView_->setFrame(box);
  remarkView_->setHidden(remark.isEmpty());

  const double top = remark.isEmpty() ? 64 : box.bottom() + 15;
  webView_->setFrame(view()->bounds().adjusted(0, top, 0, -NoteToolBar::kHeight));
  if (failure_) failure_->setFrame(webView_->frame());
}

// --- The remark ---

void ZVArticleMarkViewController::gotoNoteRemarkViewController() {
  const auto page = std::make_shared<ZVNoteRemarkViewController>(noteWrapper_);
  displayViewController(*this, page, CloudTransitionStyle::present, true);
}

/// By the page above, or by a link that has opened the article once more, over this one.
void ZVArticleMarkViewController::noteIsSaved(const ZelvarNotePtr& record) {
  if (record == noteWrapper_->note()) return showRemark();
  if (!noteWrapper_->isOfThisNote(record)) return;
  noteWrapper_->fetchNoteContentIfNeeded(platform::onMain(weakly([this](bool isReady) {
    if (isReady) showRemark();
  })));
}

void ZVArticleMarkViewController::showRemark() {
  remarkTextView_->setText(noteWrapper_->noteRemarks());
  reLayoutNoteView();
}

// --- The article ---

void ZVArticleMarkViewController::fetchNote() {
  if (const auto shown = std::exchange(failure_, nullptr)) shown->removeFromParent();
  setTitle(noteWrapper_->noteTitle());  // until the page has told its own
  noteWrapper_->fetchNoteContentIfNeeded(
      platform::onMain(weakly([this](bool isReady) { setNoteReady(isReady); })));
}

void ZVArticleMarkViewController::setNoteReady(bool isReady) {
  remarkItem_->setEnabled(isReady);
  if (!isReady) {
    offerToReload();
    return ZVMessageTip::error("获取笔记内容失败");
  }
  bottomToolBar_->updateStarState();
  showRemark();
  loadContent();
}

void ZVArticleMarkViewController::loadContent() {
  const QString url = noteWrapper_->note()->noteRawUrl();
  if (!isWebAddress(url)) return showFailure();
  warnWithoutNetwork();
  webView_->load({.url = url, .usesCache = true});
}

bool ZVArticleMarkViewController::shouldStartLoad(desk::WebView&, const QString& url,
                                                  WebNavigation kind) {
  using enum WebNavigation;
  if (!isWebAddress(url)) return false;
  if (kind != linkClicked && kind != formSubmitted && kind != formResubmitted) return true;
  if (const auto page = WebViewController::viewControllerWithUserInfos({{"url", url}})) {
    displayViewController(*this, page, CloudTransitionStyle::push, true);
  }
  return false;
}

void ZVArticleMarkViewController::didStartLoad(desk::WebView&) {
  if (navigationController() && navigationController()->visiblePage() == this) loadingTip_.show();
  calls_.cancelAll();
  calls_.later("timeout", kLoadTimeoutSeconds, [this] {
    webView_->stop();
    showFailure();
    offerToReload();
  });
}

void ZVArticleMarkViewController::didFinishLoad(desk::WebView&) {
  endLoading();
  webView_->evaluate("document.title", weakly([this](const QVariant& title) {
                       if (title.isValid()) setTitle(title.toString());
                     }));
}

void ZVArticleMarkViewController::didFailLoad(desk::WebView& view, const platform::Error& error) {
  // The server's own page tells what is wrong, such as that the article is gone.
  if (error.code >= kFirstHttpError) return didFinishLoad(view);
  const bool isOwnDoing = error.code == kLoadInterrupted || error.code == platform::httpCancelled;
  if (isOwnDoing) return endLoading();
  showFailure();
  offerToReload();
}

void ZVArticleMarkViewController::endLoading() {
  calls_.cancelAll();
  loadingTip_.hide();
}

void ZVArticleMarkViewController::showFailure() {
  endLoading();
  setTitle("加载失败");
  warnWithoutNetwork();
}

/// It also covers what the web engine says of the failure, in English.
void ZVArticleMarkViewController::offerToReload() {
  if (failure_) return;
  failure_ =
      ZVEmptyView::initWithFullText("请检查网络后重新加载", ui::Image::named("img_qrcode_wifi"),
                                    "重新加载", weakly([this] { fetchNote(); }));
  failure_->setBackgroundColor(Qt::white);
  failure_->setFrame(webView_->frame());
  view()->insertAbove(failure_, webView_.get());
}
