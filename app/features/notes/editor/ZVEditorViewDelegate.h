#pragma once

#include <QStringList>

#include "platform/foundation/text/Url.h"

class ZVEditorField;
class ZVEditorView;

/// What the editor view tells its owner. Main thread.
class ZVEditorViewDelegate {
 public:
  virtual ~ZVEditorViewDelegate() = default;

  virtual void editorTextDidChange(ZVEditorView&) {}
  virtual void editorViewDidTouched(ZVEditorView&) {}
  /// By a key or the mouse, not by a command.
  virtual void editorTextIsUsed(ZVEditorView&) {}
  /// The keyboard has come to the body, or is about to leave it.
  virtual void editorViewDidStartEditing(ZVEditorView&) {}
  virtual void editorViewWillStopEditing(ZVEditorView&) {}
  virtual void editorViewDidFinishLoadingDOM(ZVEditorView&) {}
  virtual void editorViewDidFinishLoading(ZVEditorView&) {}
  /// With all that was in it. It loads again.
  virtual void editorViewDidLosePage(ZVEditorView&) {}
  virtual void fieldCreated(ZVEditorView&, ZVEditorField&) {}
  virtual void stylesForCurrentSelection(ZVEditorView&, const QStringList& /*styles*/) {}

  // An address that does not parse comes as an invalid one.
  virtual void linkTapped(ZVEditorView&, const platform::Url&, const QString& /*title*/) {}
  virtual void imageTapped(ZVEditorView&, const QString& /*id*/, const platform::Url&,
                           const QString& /*meta*/) {}
  virtual void videoTapped(ZVEditorView&, const QString& /*id*/, const platform::Url&) {}
  /// The page waits for a file of it, in the place of `id`. In a text that was pasted with it, it
  /// has no number; else it is the note's n-th.
  virtual void imagePasted(ZVEditorView&, const QString& /*id*/, const QByteArray& /*bytes*/,
                           int /*number*/) {}
  virtual void imageReplaced(ZVEditorView&, const QString& /*id*/) {}
  virtual void mediaRemoved(ZVEditorView&, const QString& /*id*/) {}
};
