#pragma once

#include "app/features/notes/editor/EditorPage.h"

/// What a field holds at one moment, as it is stored.
struct EditorBody {
  QString html;
  bool hasContent = false;
  /// Web addresses and local paths; no check box and no placeholder.
  QStringList imageUrls;
  /// It lacks a picture whose file is yet to be made.
  bool isAddingPictures = false;
};

/// One editable field of the editor's page. It holds what is set before the page's document is
/// ready. Main thread.
class ZVEditorField {
 public:
  /// None when the page has not answered: never take that for an empty field.
  using BodyAnswer = std::function<void(const std::optional<EditorBody>&)>;

  ZVEditorField(QString nodeId, EditorPage page);

  const QString& nodeId() const { return nodeId_; }
  bool domLoaded() const { return domLoaded_; }
  void handleDOMLoaded();

  void readBody(BodyAnswer answer) const;
  void strippedHtml(EditorPage::Answer answer) const;
  /// The HTML has to be clean.
  void setHtml(const QString& html);
  /// Puts in what others have made of the `known` HTML, beside what has been written here since.
  /// `theirs` is their text as the page writes it. Changes nothing, and has no body to tell, where
  /// both have changed the same words.
  using FollowAnswer =
      std::function<void(const std::optional<EditorBody>& body, const QString& theirs)>;
  void followHtml(const QString& known, const QString& html, FollowAnswer answer) const;
  void setText(const QString& text);
  void setPlaceholderText(const QString& text);
  void setPlaceholderColor(const QColor& color);

  void becomeFirstResponder() const { page_.send(call("focus()")); }
  void resignFirstResponder() const { page_.send(call("blur()")); }
  void setEditable(bool editable) const;
  void isMultiline(EditorPage::Answer answer) const;
  void setMultiline(bool multiline) const;
  void isRightToLeftTextEnabled(EditorPage::Answer answer) const;
  void setRightToLeftTextEnabled(bool enabled) const;

  /// "#rrggbb", each component truncated.
  static QString colorText(const QColor& color);

 private:
  QString wrappedNodeJavascriptAccessor() const;
  QString call(const QString& method) const;

  const QString nodeId_;
  const EditorPage page_;
  bool domLoaded_ = false;
  QString preloadedHTML_;
  QString preloadedPlaceholderText_;
  QColor preloadedPlaceholderColor_;
};
