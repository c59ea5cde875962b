#pragma once

#include "app/features/notes/editor/ZVEditorView.h"
#include "app/features/notes/toolbar/ZVRichTextViewToolbar.h"
#include "platform/ui/pages/ViewController.h"

/// The base of screens that edit a rich-text body: switches between reading and editing, applies
/// the formatting toolbar, picks pictures, and knows whether the body has changed. It saves
/// nothing. Main thread.
class ZVEditorViewController : public ui::ViewController,
                               public ZVEditorViewDelegate,
                               public ZVRichTextViewToolbarDelegate {
 public:
  ZVEditorViewController();

  /// Untrusted HTML that becomes the body as soon as the page is ready.
  QString presetContent;

  /// Once the view has loaded.
  ZVEditorView& editorView() const { return *editorView_; }
  bool isEditing() const { return editing_; }

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewDidAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;

 protected:
  // The body
  bool didFinishLoadingEditor() const { return didFinishLoadingEditor_; }
  /// Replaces it, and makes it the one that changes are measured by. Needs the page. When that is
  /// lost meanwhile, the completion comes late.
  void setBodyText(const QString& html, const QStringList& localPictures,
                   std::function<void(bool isInPage)> completion);
  /// Puts in what others have made of the `known` text, beside what has been written here since,
  /// and measures changes by theirs. Not where both have changed the same words.
  void followBodyText(const QString& known, const QString& html,
                      std::function<void(bool isInPage)> completion);
  /// The one to save, with all pictures that are just being added, which the user may take long to
  /// choose. Of a page that was lost, it is what that has answered last; none when there is a page
  /// that does not answer: it may hold more.
  void readBody(ZVEditorField::BodyAnswer answer);
  /// As it is now.
  void readUnfinishedBody(ZVEditorField::BodyAnswer answer);
  void updateContentBak(const EditorBody& body) { htmlContentBak_ = body.html; }
  virtual bool isContentChanges(const EditorBody& body) const;
  /// Whether the body is this HTML. Each may name a picture by its file or by its address.
  bool isSameText(const EditorBody& body, const QString& html) const {
    return withAddresses(body.html) == withAddresses(html);
  }
  static bool isBodyTextEmpty(const EditorBody& body);
  /// The page's document is ready.
  virtual void readyForWork();

  // Editing
  /// For a subclass to place.
  ui::Button& editButton() const { return *editButton_; }
  virtual bool canEdit() const { return true; }
  virtual void editAction() { editing_ ? stopEditing() : startEditing(); }
  /// Gives the body the keyboard.
  void startEditing();
  virtual void stopEditing();
  /// Changes the mode alone.
  virtual void editStateChangeTo(bool editing);

  // Pictures
  /// Makes a JPEG file, null when it cannot. It may take a while, on any thread.
  using Picture = std::function<QByteArray()>;
  /// Stores it, and ends with endAddingImage().
  virtual void addImage(const QString& placeholder, Picture picture) = 0;
  /// Puts the file in the placeholder's place; a null path only removes the placeholder.
  void endAddingImage(const QString& placeholder, const QString& path);
  /// From now on the body names the picture by its address. That is no change.
  void imageDidUpload(const QString& path, const QString& url);

  void editorTextDidChange(ZVEditorView&) override;
  void editorViewDidTouched(ZVEditorView&) override { startEditing(); }
  void editorViewDidLosePage(ZVEditorView&) override { didFinishLoadingEditor_ = false; }
  void editorViewWillStopEditing(ZVEditorView&) override { toolbar_->resignEditingstatus(); }

 private:
  void editorTextIsUsed(ZVEditorView&) override { toolbar_->resignEditingstatus(); }
  void editorViewDidFinishLoadingDOM(ZVEditorView&) override;
  void fieldCreated(ZVEditorView&, ZVEditorField& field) override;
  void stylesForCurrentSelection(ZVEditorView&, const QStringList& styles) override;
  void imagePasted(ZVEditorView&, const QString& id, const QByteArray& bytes, int number) override;
  void didSelectItem(ZVRichTextViewToolbar&, ZVEditorItemType type) override;

  void ifAllowsAddImage(std::function<void()> next);
  void addChosenImage(const QImage& image);
  void showPhotoPicker();
  void showCamera();
  void readWaiting();
  QString withAddresses(QString html) const;

  std::shared_ptr<ZVEditorView> editorView_;
  const std::shared_ptr<ZVRichTextViewToolbar> toolbar_;
  const std::shared_ptr<ui::Button> editButton_;
  std::optional<QString> htmlContentBak_;
  /// What the page has answered last.
  EditorBody lastBody_;
  /// Of uploaded pictures, by path.
  QMap<QString, QString> addresses_;
  /// Reads that wait for pictures on their way into the page.
  std::vector<ZVEditorField::BodyAnswer> readsAfterImages_;
  bool editorTextDidChange_ = false;
  bool didFinishLoadingEditor_ = false;
  bool isFirstSetupComplete_ = false;
  bool editing_ = false;
};
