#include "platform/ui/text/TextHistory.h"

#include <algorithm>

namespace ui {
namespace {

/// Makes one edit of two, the second of which touches what the first inserted. `text` is what the
/// first made.
void join(TextHistory::Edit& first, const TextHistory::Edit& second, const QString& text) {
  const auto insertedEnd = first.start + first.inserted.size();
  const auto secondEnd = second.start + second.removed.size();
  const auto before = std::max<qsizetype>(first.start - second.start, 0);
  const auto after = std::max<qsizetype>(secondEnd - insertedEnd, 0);
  first.removed = text.mid(second.start, before) + first.removed + text.mid(insertedEnd, after);
  first.inserted = first.inserted.left(std::max(second.start - first.start, 0)) + second.inserted +
                   text.mid(secondEnd, std::max<qsizetype>(insertedEnd - secondEnd, 0));
  first.start = std::min(first.start, second.start);
}

}  // namespace

void TextHistory::clear() {
  edits_.clear();
  done_ = 0;
  open_ = false;
}

bool TextHistory::joinsLast(const Edit& edit, bool continues) const {
  if (!open_ || done_ == 0) return false;
  const Edit& last = edits_[done_ - 1];
  const auto lastEnd = last.start + last.inserted.size();
  if (edit.start > lastEnd || edit.start + edit.removed.size() < last.start) return false;
  if (continues) return true;
  if (edit.inserted.isEmpty() || last.inserted.isEmpty()) {
    // Not what is deleted of the typing, nor letters after a selection, which comes back as one.
    return edit.inserted == last.inserted && !last.wasSelected;
  }
  const bool beginsWord = last.inserted.back().isSpace() && !edit.inserted.front().isSpace();
  return edit.removed.isEmpty() && !beginsWord;
}

void TextHistory::add(const QString& text, const Edit& edit, bool continues) {
  edits_.resize(done_);
  if (joinsLast(edit, continues)) {
    join(edits_.back(), edit, text);
    // A proposal that was given up.
    if (edits_.back().removed == edits_.back().inserted) edits_.pop_back();
  } else {
    edits_.push_back(edit);
  }
  done_ = edits_.size();
  open_ = true;
}

const TextHistory::Edit* TextHistory::undo() {
  open_ = false;
  return done_ > 0 ? &edits_[--done_] : nullptr;
}

const TextHistory::Edit* TextHistory::redo() {
  open_ = false;
  return done_ < edits_.size() ? &edits_[done_++] : nullptr;
}

}  // namespace ui
