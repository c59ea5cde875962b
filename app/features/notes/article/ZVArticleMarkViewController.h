#pragma once

#include "app/features/notes/NoteToolBar.h"
#include "app/shared/views/messages/LoadingTip.h"
#include "app/shared/views/transitions/CloudTransition.h"
#include "platform/desk/WebView.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/text/TextView.h"

/// A clipped web article under the user's remark. Main thread.
class ZVArticleMarkViewController final : public ui::ViewController, public desk::WebViewDelegate {
 public:
  explicit ZVArticleMarkViewController(ZelvarNotePtr note);

  void viewDidLoad() override;
  void viewWillDisappear(bool animated) override;
  void viewDidLayoutSubviews() override { reLayoutNoteView(); }

 private:
  void buildRemarkView();
  void reLayoutNoteView();
  void fetchNote();
  void setNoteReady(bool isReady);
  void loadContent();
  void gotoNoteRemarkViewController();
  void noteIsSaved(const ZelvarNotePtr& record);
  void showRemark();
  void backButtonAction() { hideViewControllerAnimated(*this, true); }

  bool shouldStartLoad(desk::WebView&, const QString& url, desk::WebNavigation kind) override;
  void didStartLoad(desk::WebView&) override;
  void didFinishLoad(desk::WebView&) override;
  void didFailLoad(desk::WebView&, const platform::Error& error) override;
  void endLoading();
  void showFailure();
  void offerToReload();

  const std::shared_ptr<ZelvarNoteWrapper> noteWrapper_;
  const std::shared_ptr<desk::WebView> webView_;
  const std::shared_ptr<ui::TextView> remarkTextView_;
  const std::shared_ptr<NoteToolBar> bottomToolBar_;
  const std::shared_ptr<ui::BarItem> remarkItem_;
  ui::ViewPtr remarkView_;
  ui::ViewPtr failure_;
  LoadingTip loadingTip_;
  platform::DelayedCalls calls_;
  platform::Observer observer_{this};
};
