#include "app/features/notes/NoteToolBar.h"

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/actions/ZVUIDeleteFilesAction.h"
#include "app/shared/share/ZVShareManager.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "app/shared/views/transitions/CloudTransition.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Question.h"
#include "sdk/cloud/model/ZelvarNote.h"

using platform::Error;

namespace {

enum Touch { kShareTouch = 35001, kStarTouch = 35003, kDeleteTouch = 35004 };
constexpr double kCloseDelaySeconds = 0.6;

}  // namespace

NoteToolBar::NoteToolBar(std::shared_ptr<ZelvarNoteWrapper> noteWrapper, QString deleteFailureText,
                         base::Block deleted)
    : noteWrapper_(std::move(noteWrapper)),
      deleteFailureText_(std::move(deleteFailureText)),
      deleted_(std::move(deleted)),
      starItem_(favoriteBarButtonItemWithTaget(weakly([this](auto&) { favoriteAction(); }))) {
  setResizing(ui::kFlexibleWidth | ui::kFlexibleTop);
  setItems({shareBarButtonItemWithTaget(weakly([this](auto&) { shareAction(); })),
            flexibleSpaceBarButtonItem(), starItem_, flexibleSpaceBarButtonItem(),
            deleteBarButtonItemWithTaget(weakly([this](auto&) { deleteAction(); }))});
  updateStarState();
}

void NoteToolBar::didMoveToParent() {
  if (parent()) setFrame({0, parent()->height() - kHeight, parent()->width(), kHeight});
}

void NoteToolBar::updateStarState() {
  const ZelvarNotePtr note = noteWrapper_->note();
  starItem_->setSelected(note && note->isStared());
}

void NoteToolBar::shareAction() {
  reportTouch(kShareTouch);
  ZVShareManager::sharedInstance()->showShareViewController({noteWrapper_->note()});
}

void NoteToolBar::favoriteAction() {
  reportTouch(kStarTouch);
  noteWrapper_->startNote(platform::onMain(weakly([this](bool) { updateStarState(); })));
}

void NoteToolBar::deleteAction() {
  reportTouch(kDeleteTouch);
  ui::Question{.title = ZVUIDeleteFilesAction::whetherTheyComeBack({noteWrapper_->note()}),
               .button = "删除笔记",
               .form = ui::Question::warning}
      .ask(weakly([this] { deleteNote(); }), nearestController());
}

void NoteToolBar::deleteNote() {
  ZVMessageTip::loading();
  const ZelvarNotePtr note = noteWrapper_->note();
  const auto ended = [note, failureText = deleteFailureText_,
                      deleted = weakly([this] { didDeleteNote(); })](
                         const ZelvarNoteRetList& results, const Error& error) {
    if (error) return actions::showFailure(error, failureText);
    for (const ZelvarNoteRetPtr& result : results) {
      if (result->retCode() == 0) continue;
      const Error refusal = cloudErrorWithCodeDesc(static_cast<int>(result->retCode()));
      return actions::showFailure(refusal, failureText);
    }
    deleted();  // before others hear of it, among them all editors
    ZVMessageTip::success("笔记删除成功");
    ZVNotification::postNotificationName(kNoteDeleteSuccessNotification, nullptr);
    ZVNotification::postNotificationName(kFileRemovedNotification,
                                         std::make_shared<ZelvarItemList>(ZelvarItemList{note}));
  };
  ZVNoteTaskManager::sharedInstance()->deleteNotes({note}, platform::onMain(ended));
}

void NoteToolBar::didDeleteNote() {
  deleted_();
  ui::ViewController* const page = nearestController();
  if (!page) return;
  page->view()->endEditing();
  page->view()->setTakesTouches(false);
  platform::Queue::main().after(kCloseDelaySeconds, page->weakly([page] {
    if (page->isVisible()) hideViewControllerAnimated(*page, true);
  }));
}
