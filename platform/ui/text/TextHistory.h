#pragma once

#include <QString>
#include <vector>

namespace ui {

/// What a person did to a text, to be undone and redone. A typed word with what parts it from the
/// next is one edit, and so is a run of deleting. Main thread.
class TextHistory {
 public:
  struct Edit {
    int start = 0;
    QString removed;
    QString inserted;
    bool wasSelected = false;  // what was removed
  };

  void clear();
  /// An edit of `text` that is about to happen. One that continues the last edit, as the next
  /// proposal of an input method does, always becomes a part of it.
  void add(const QString& text, const Edit& edit, bool continues);
  /// The next edit is one of its own.
  void endEdit() { open_ = false; }

  /// The edit to take back or to do again; null if there is none.
  const Edit* undo();
  const Edit* redo();

 private:
  bool joinsLast(const Edit& edit, bool continues) const;

  std::vector<Edit> edits_;
  size_t done_ = 0;  // those after it were undone
  bool open_ = false;
};

}  // namespace ui
