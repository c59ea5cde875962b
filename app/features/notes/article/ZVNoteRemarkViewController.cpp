#include "app/features/notes/article/ZVNoteRemarkViewController.h"

#include "app/features/notes/SaveQuestion.h"
#include "platform/events/Application.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"
#include "sdk/cloud/model/ZelvarNote.h"

namespace {

constexpr double kRemarkDraftSeconds = 1;

QString trimmed(QStringView text) {
  const auto isBlank = [](QChar each) {
    return each.isSpace() || each.category() == QChar::Other_Control;
  };
  while (!text.isEmpty() && isBlank(text.front())) text = text.sliced(1);
  while (!text.isEmpty() && isBlank(text.back())) text.chop(1);
  return text.toString();
}

}  // namespace

ZVNoteRemarkViewController::ZVNoteRemarkViewController(std::shared_ptr<ZelvarNoteWrapper> article)
    : article_(std::move(article)), content_(std::make_shared<ui::TextView>()) {
  setAdjustsScrollInsets(false);
}

ui::ViewPtr ZVNoteRemarkViewController::addRemarkBox(ui::View& page, double height) {
  const auto box = page.add(std::make_shared<ui::View>(QRectF(15, 79, page.width() - 30, height)));
  box->setBackgroundColor(Qt::white);
  box->setBorder(ui::Screen::main().pixel(), {180, 194, 201});
  return box;
}

void ZVNoteRemarkViewController::viewDidLoad() {
  view()->setBackgroundColor(Qt::white);
  setTitle(article_->noteRemarks().isEmpty() ? "添加备注" : "修改备注");
  navigationItem()->setRightItem(
      ui::BarItem::text("完成", weakly([this](auto&) { dismiss(true); })));
  navigationItem()->setLeftItem(ui::BarItem::text("取消", weakly([this](auto&) { cancel(); })));

  const ui::ViewPtr box = addRemarkBox(*view(), 150);
  box->add(content_)->setFrame(box->bounds().adjusted(5, 0, -5, 0));
  content_->setBackgroundColor(Qt::transparent);
  content_->setFont(ui::systemFont(16));
  content_->setPlaceholder("填写备注");
  content_->setTextDelegate(this);
  observer_.observe(platform::kApplicationWillTerminate, [this](const auto&) {
    if (isVisible()) viewWillDisappear(false);  // another page may have gone on from this text
  });
}

/// A link may have opened the article once more, over this page. What was typed there went on from
/// what had been typed here.
void ZVNoteRemarkViewController::viewWillAppear(bool) {
  content_->setText(article_->noteRemarks());
  content_->becomeFocus();
}

void ZVNoteRemarkViewController::cancel() {
  content_->resignFocus();  // ends a composition
  if (trimmed(content_->text()) == article_->noteRemarks()) return dismiss(true);
  askWhetherToSave(*this, "是否保存该备注", weakly([this](std::optional<bool> saves) {
    if (!saves) return void(content_->becomeFocus());
    isCancelled_ = !*saves;
    dismiss(true);
  }));
}

/// The app may be killed at any moment.
void ZVNoteRemarkViewController::didChange(ui::TextView&) {
  if (!calls_.isPlanned("draft"))
    calls_.later("draft", kRemarkDraftSeconds, [this] { keepDraft(); });
}

void ZVNoteRemarkViewController::keepDraft() {
  const QString remark = trimmed(content_->text());
  remark == article_->noteRemarks() ? article_->dropDraft() : article_->keepDraftWithMark(remark);
}

/// A link may be closing the page, or somebody the window.
void ZVNoteRemarkViewController::viewWillDisappear(bool) {
  content_->resignFocus();  // ends a composition
  calls_.cancelAll();
  const QString remark = trimmed(content_->text());
  if (isCancelled_ || remark == article_->noteRemarks()) return article_->dropDraft();
  article_->saveArticleWithMark(remark, article_->note()->name());
}
