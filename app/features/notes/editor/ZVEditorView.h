#pragma once

#include "app/features/notes/editor/ZVEditorField.h"
#include "app/features/notes/editor/ZVEditorViewDelegate.h"
#include "platform/foundation/queues/DelayedCalls.h"

// clang-format off
enum class ZVEditCommand {
  justifyLeft, justifyCenter, justifyRight, justifyFull, bold, blockquote, italic, subscript,
  underline, superscript, strikeThrough, unorderedList, orderedList, horizontalRule, indent,
  outdent, removeFormatting, h1, h2, h3, h4, h5, h6,
};
// clang-format on

/// The rich-text editing surface: a web view with the editor's page. Commands are sent to the page
/// in order and not waited for; what is read comes later. All HTML is cleaned on its way in. Main
/// thread.
class ZVEditorView final : public ui::View,
                           public desk::WebViewDelegate,
                           public ui::GestureDelegate {
 public:
  ZVEditorView();

  void setDelegate(ui::Weak<ZVEditorViewDelegate> delegate) { delegate_ = delegate; }
  desk::WebView& webView() const { return *webView_; }
  /// Null until the page has announced it.
  ZVEditorField* contentField() const { return contentField_.get(); }
  /// Shown along the bottom edge while the body has the keyboard.
  void setAccessoryView(ui::ViewPtr view);
  /// False when the scheme is no callback.
  bool handleWebViewCallbackURL(const QString& url);

  // Content and focus
  /// Needs the page's document. Of the files that the HTML names, only `localPictures` stay.
  void setContents(const QString& html, const QStringList& localPictures = {});
  void followContents(const QString& known, const QString& html,
                      ZVEditorField::FollowAnswer answer) const;
  void readBody(ZVEditorField::BodyAnswer answer) const;
  bool isEditable() const { return editable_; }
  void setEditable(bool editable);
  void becomeFirstResponder();
  /// Also before the page has loaded, which then gets them late.
  void takeKeys();
  void resignFirstResponder();
  void setTitleFieldHidden(bool hidden) const;

  // The selection
  void saveSelection() const { page_.send("ZVEditor.backupRange();"); }
  void restoreSelection() const { page_.send("ZVEditor.restoreRange();"); }
  void selectedText(EditorPage::Answer answer) const;
  /// Null where the selection has none.
  struct Selected {
    QString linkURL;
    QString linkTitle;
    QString imageURL;
    QString imageAlt;
  };
  const Selected& selected() const { return selected_; }
  bool isSelectionALink() const { return !selected_.linkURL.isNull(); }

  /// The line of the caret, in the page's coordinates; none where something is selected. The app
  /// does not use it: the page scrolls there by itself.
  struct Caret {
    float yOffset = 0;
    float height = 0;
  };
  const std::optional<Caret>& caret() const { return caret_; }

  // Editing
  void undo() { change("ZVEditor.undo();"); }
  void redo() { change("ZVEditor.redo();"); }
  void execEditCommand(ZVEditCommand command);
  /// Tag 1 is the text's colour, 2 the background's.
  void setSelectedColor(const QColor& color, int tag);
  void insertHTML(const QString& html) const;
  void insertCheckbox(bool checked);
  void insertLink(const QString& url, const QString& title);
  void updateLink(const QString& url, const QString& title);
  void removeLink() const { page_.send("ZVEditor.unlink();"); }
  void quickLink() const { page_.send("ZVEditor.quickLink();"); }
  static QString normalizeURL(const QString& url);

  // Pictures and videos
  static QString uniqueIdOf(const QString& path);
  /// Of the one that insertImagePlaceholder() makes. Pasted pictures have others.
  static const QString kPlaceholderId;
  /// A body that is read says that it lacks one.
  void insertImagePlaceholder() const;
  void removeImagePlaceholder(const QString& id = kPlaceholderId) const;
  void replaceImagePlaceholderWithLocalImage(const QString& path,
                                             const QString& id = kPlaceholderId) const;
  void insertLocalImage(const QString& path) const;
  void insertImage(const QString& url, const QString& alt) const;
  void replaceLocalImageWithRemoteImage(const QString& url, const QString& uniqueId) const;
  void updateImage(const QString& url, const QString& alt) const;
  void markImage(const QString& uniqueId, const QString& failedUploadMessage) const;
  void unmarkImageFailedUpload(const QString& uniqueId) const;
  void removeImage(const QString& uniqueId) const;
  void refreshImages() const { page_.send("ZVEditor.refreshImages()"); }
  void insertVideo(const QString& url, const QString& posterImage, const QString& alt) const;
  void removeVideo(const QString& videoId) const;
  void pauseAllVideos() const { page_.send("ZVEditor.pauseAllVideos();"); }

  void layout() override;
  void didMoveToWindow() override;

 private:
  class Callback;

  bool shouldStartLoad(desk::WebView&, const QString& url, desk::WebNavigation kind) override;
  void didFinishLoad(desk::WebView&) override;
  void didFailLoad(desk::WebView&, const platform::Error& error) override;
  void didReceiveMessage(desk::WebView&, const QString& handler, const QVariant& url) override;
  void didTakeKeyboard(desk::WebView&) override;
  bool worksWith(ui::Gesture&, ui::Gesture&) override { return true; }

  void handleDOMLoadedCallback(const Callback&);
  void handleTextUsedCallback(const Callback&);
  void handleInputCallback(const Callback& callback);
  void handleSelectionChangedCallback(const Callback& callback);
  void handleSelectionStyleCallback(const Callback& callback);
  void handleNewFieldCallback(const Callback& callback);
  void handleLinkTappedCallback(const Callback& callback);
  void handleImageTappedCallback(const Callback& callback);
  void handleVideoTappedCallback(const Callback& callback);
  void handleVideoFullScreenStartedCallback(const Callback&);
  void handleVideoFullScreenEndedCallback(const Callback&) { restoreSelection(); }
  void handleImagePastedCallback(const Callback& callback);
  void handleImageReplacedCallback(const Callback& callback);
  void handleMediaRemovedCallback(const Callback& callback);
  void handlePasteRefusedCallback(const Callback&);

  void loadPage(double delaySeconds);
  void setupPage() const;
  void addPictureFile(const QString& path) const;
  void setAccessoryShown(bool shown);
  void refreshVisibleViewportAndContentSize();

  /// Sends an expression that changes the text, and says so.
  template <class... Texts>
  void change(const QString& expression, const Texts&... arguments) {
    page_.send(expression, arguments...);
    tell(&ZVEditorViewDelegate::editorTextDidChange);
  }
  template <class Event, class... Arguments>
  void tell(Event event, Arguments&&... arguments) {
    if (const auto delegate = delegate_.lock()) std::invoke(event, *delegate, *this, arguments...);
  }

  const std::shared_ptr<desk::WebView> webView_;
  const EditorPage page_;
  ui::Weak<ZVEditorViewDelegate> delegate_;
  std::unique_ptr<ZVEditorField> contentField_;
  ui::ViewPtr accessoryView_;
  Selected selected_;
  std::optional<Caret> caret_;
  bool editable_ = false;
  bool wantsKeys_ = false;
  bool isPageRequested_ = false;
  std::optional<int64_t> pageLostAtMs_;
  platform::DelayedCalls calls_;
};
