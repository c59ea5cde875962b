#include "app/features/preview/pdf/PreviewPDFReaderViewController.h"

#include "app/shared/views/Colors.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/motion/Animate.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/text/TextField.h"
#include "platform/ui/view/Fonts.h"

using Reader = PreviewPDFReaderViewController;

namespace {

/// On either side of a page, and outside of the view while the page rests.
constexpr double kPageMargin = 10;
constexpr int kPageViews = 5;
constexpr int kPasswordAlertTag = 191234;

}  // namespace

Reader::PreviewPDFReaderViewController(const QString& path, std::function<void()> broken)
    : pdfReader_(std::make_shared<PDFReader>(path)),
      broken_(std::move(broken)),
      saveContentOffsetUtils_(std::make_shared<SaveContentOffsetUtils>(path)),
      toast_(std::make_shared<ui::Label>(QString(), ui::systemFont(12), Qt::white)) {
  setAdjustsScrollInsets(false);
}

void Reader::viewDidLoad() {
  view()->setClips(true);
  view()->setBackgroundColor(colors::lightGrey);
  pageScrollView_->setFrame(view()->bounds().adjusted(-kPageMargin, 0, kPageMargin, 0));
  pageScrollView_->setResizing(ui::kFills);
  pageScrollView_->setPaging(true);
  pageScrollView_->setShowsIndicators(false);
  pageScrollView_->setDelegate(this);
  view()->add(pageScrollView_);
  saveContentOffsetUtils_->scrollView = pageScrollView_;
  saveContentOffsetUtils_->delegate = this;

  toast_->setBackgroundColor(colors::veil);
  toast_->setCornerRadius(1);
  toast_->setTakesTouches(true);
  toast_->setInsets({6, 2, 6, 2});
  toast_->setAlpha(0);
  view()->add(toast_);
}

// --- Opening ---

void Reader::reloadContents(const QString& password) {
  pdfReader_->parsePDFFile(password, weakly(std::bind_front(&Reader::parsed, this)));
}

void Reader::parsed(PDFReader::State state, int pageCount) {
  isQuestionGone_ = false;
  if (state == PDFReader::State::broken) return broken_();
  if (state == PDFReader::State::locked) return showInputPDFPasswordAlert();
  pageCount_ = pageCount;
  pageScrollView_->setContentSize(
      {pageScrollView_->width() * pageCount, pageScrollView_->height()});
  loadLastContentHistory();
}

void Reader::showInputPDFPasswordAlert() {
  const auto alert =
      ui::Alert::make("该PDF文档已被加密", hasTriedPassword_ ? "密码错误，请重新输入" : QString());
  alert->setTag(kPasswordAlertTag);
  const auto field = alert->addTextField("请输入密码进行解密", true);
  alert->addCancel("取消", weakly([this] {
                     if (ui::NavigationController* stack = navigationController()) stack->pop(true);
                   }));
  alert->addButton("确定", ui::AlertButton::normal, weakly([this, field] {
                     hasTriedPassword_ = true;
                     reloadContents(field->text());
                   }));
  alert->setGone(weakly([this](int) { isQuestionGone_ = true; }));
  alert->show(this);
}

/// A link that opens a page over this one closes all alerts first.
void Reader::viewDidAppear(bool) {
  if (std::exchange(isQuestionGone_, false)) showInputPDFPasswordAlert();
}

void Reader::loadLastContentHistory() {
  if (saveContentOffsetUtils_->queryContentOffset()) {
    saveContentOffsetUtils_->startRestoreContentOffset(true);
  }
  loadContentPages();
  showPageNumber();
}

void Reader::scrollViewDidRestoreContentOffset(ui::ScrollView*, bool success) {
  if (success && currentPageIndex_ > 0) ZVMessageTip::success("已完成定位");
}

// --- Pages ---

void Reader::didScroll(ui::ScrollView& pages) {
  const auto index = static_cast<int>(std::lround(pages.offset().x() / pages.width()));
  if (index == currentPageIndex_ || index < 0 || index >= pageCount_) return;
  currentPageIndex_ = index;
  loadContentPages();
  showPageNumber();
}

void Reader::didEndDragging(ui::ScrollView& view, bool decelerates) {
  saveContentOffsetUtils_->didEndDragging(view, decelerates);
}

void Reader::didEndDecelerating(ui::ScrollView& view) {
  saveContentOffsetUtils_->didEndDecelerating(view);
}

QRectF Reader::pageFrameAtIndex(int index) const {
  const QSizeF size = pageScrollView_->size();
  return QRectF({index * size.width(), 0}, size).adjusted(kPageMargin, 0, -kPageMargin, 0);
}

void Reader::loadContentPages() {
  const int first = std::max(currentPageIndex_ - kPageViews / 2, 0);
  const int end = std::min(first + kPageViews, pageCount_);
  std::vector<std::shared_ptr<PDFContentView>> spare;
  for (const auto& [index, page] : std::exchange(contentPageViews_, {})) {
    page->resetPageLayout();
    if (index >= first && index < end) {
      contentPageViews_[index] = page;
    } else {
      spare.push_back(page);
    }
  }
  const auto load = [&](int index) {
    if (contentPageViews_.contains(index)) return;
    if (spare.empty())
      spare.push_back(pageScrollView_->add(std::make_shared<PDFContentView>(pdfReader_)));
    const auto& page = contentPageViews_[index] = spare.back();
    spare.pop_back();
    page->setFrame(pageFrameAtIndex(index));
    page->reloadPDFAtPageIndex(index);
  };
  load(currentPageIndex_);  // its thumbnail is rendered first
  for (int index = first; index < end; ++index) load(index);
  for (const auto& page : spare) page->removeFromParent();
}

void Reader::switchCurrentPageZoom() {
  const auto page = contentPageViews_.find(currentPageIndex_);
  if (page != contentPageViews_.end()) page->second->switchZoom();
}

bool Reader::turnToEnd(bool first) {
  if (pageCount_ == 0) return false;
  pageScrollView_->setOffset({first ? 0 : (pageCount_ - 1) * pageScrollView_->width(), 0});
  saveContentOffsetUtils_->saveContentOffset();
  return true;
}

void Reader::showPageNumber() {
  toast_->setText(QString("%1/%2").arg(currentPageIndex_ + 1).arg(pageCount_));
  toast_->sizeToFit();
  toast_->setCenter({view()->width() / 2, view()->height() - 50 - toast_->height() / 2});
  toast_->setAlpha(1);
  calls_.later("hide", 1, [this] { ui::animate(0.5, [this] { toast_->setAlpha(0); }); });
}
