#pragma once

#include "app/features/notes/NoteDraft.h"
#include "app/features/notes/NoteToolBar.h"
#include "app/features/notes/ZVNoteTitleField.h"
#include "app/features/notes/editor/ZVEditorViewController.h"
#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "app/shared/views/messages/LoadingTip.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/foundation/queues/Timer.h"

/// Reads, writes and changes a rich-text note. An existing note can be edited only once its body is
/// in the page, and nothing is saved that the page has not answered. Main thread.
class ZVNoteEditViewController final : public ZVEditorViewController,
                                       public ZVSchemeHandlerDelegate,
                                       public ui::TextFieldDelegate {
 public:
  /// A new note that begins with the link's "preset".
  static std::shared_ptr<ZVNoteEditViewController> viewControllerWithUserInfos(
      const QVariantMap& params);

  /// Null begins a new note.
  explicit ZVNoteEditViewController(ZelvarNotePtr note);
  ~ZVNoteEditViewController() override;

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewDidAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;
  /// While editing, the cancel item asks what is to become of the text.
  bool mayGoBack() override { return !isEditing(); }
  /// Hides the button that edits and saves, and lets nothing be saved. The app does not use it: a
  /// note can be corrected while it is still on its way.
  void setEditLock(bool isLocked);

 private:
  enum class Content { missing, fetching, fetched, enteringPage, inPage };

  void setupSubviews();
  void updateBars();
  void closeNoteEditViewController();

  // Loading
  void fetchContent();
  void readNote();
  void showNote();
  void followOtherDevices(base::Block then = [] {});
  void followLaterNote(const ZelvarNotePtr& later, const base::Block& then);
  void goOnFrom(const ZelvarNotePtr& later);
  void readyForWork() override;
  void loadContent();
  void noteIsSavedElsewhere(const ZelvarNote& record);
  void noteIsDeletedElsewhere();
  bool hasOwnText(const std::optional<EditorBody>& body) const;
  void keepAsNewNote();
  void bodyEntered(bool isInPage);
  void contentDidFail();
  void editorViewDidLosePage(ZVEditorView& editor) override;
  void hideSpinner();

  // Editing
  bool canEdit() const override { return content_ == Content::inPage; }
  void editAction() override;
  void stopEditing() override;
  void editStateChangeTo(bool editing) override;
  void editorViewDidStartEditing(ZVEditorView&) override;
  void editorViewWillStopEditing(ZVEditorView& editor) override;
  void screenUnlocked();
  void editorTextDidChange(ZVEditorView& editor) override;
  void followNewBody(const EditorBody& body);
  void addImage(const QString& placeholder, Picture picture) override;

  // The title
  bool shouldBeginEditing(ui::TextField&) override;
  QString fitting(ui::TextField& field, ui::TextRange range, const QString& replacement) override;
  void didBeginEditing(ui::TextField&) override;
  void didEndEditing(ui::TextField&) override;
  void returnPressed(ui::TextField&) override { startEditing(); }
  void textFieldDidChange();

  // Saving
  bool isContentChanges(const EditorBody& body) const override;
  void readBodyToSave(ZVEditorField::BodyAnswer answer);
  void saveNoteAction();
  void cacelButtonAction();
  void askBeforeLeaving(const std::optional<EditorBody>& body, bool isInTitle);
  QString titleToSave() const;
  /// False when the user has been told why not.
  bool saveNote(const std::optional<EditorBody>& body);
  void writeDraft();
  void keepDraft(const EditorBody& body);
  void saveDraft();
  void leaveWithoutSaving();
  void noteUploadSuccess(const ZelvarNotePtr& note);
  void noteUploadFailure(const ZelvarNotePtr& note);

  const std::shared_ptr<ZelvarNoteWrapper> noteWrapper_;
  const std::shared_ptr<ZVNoteTitleField> titleField_;
  const ui::ViewPtr maskView_;
  const std::shared_ptr<NoteToolBar> bottomToolBar_;
  Content content_;
  /// As it was last loaded or saved.
  QString savedTitle_;
  /// Files of added pictures that no save has handed to the queue.
  QStringList unsavedPictures_;
  /// While a text of others comes into the page.
  bool isFollowing_ = false;
  bool shouldAutoFixTitle_;
  bool hasBody_ = false;
  bool showsFormattingBar_ = false;
  bool hasSaveFailed_ = false;
  bool editLock_ = false;
  NoteDraft draft_;
  platform::DelayedCalls calls_;
  platform::Timer newsTimer_;
  LoadingTip loadingTip_;
  platform::Observer observer_{this};
};
