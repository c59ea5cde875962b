#pragma once

#include <algorithm>

#include "sdk/cloud/protocol/note.pb.h"

namespace zelvar {

/// A NoteEdit is a version vector. This tells whether a note's text is one that the editor of
/// `edit` has seen: its own, as it was then or earlier, or one that it has begun with.
inline bool goesOnFrom(const NoteEdit& text, const NoteEdit& edit) {
  const auto includes = [&](const NoteEdit& each) {
    return each.edit_id() == text.edit_id() && text.save_time() <= each.save_time();
  };
  return !text.edit_id().empty() &&
         (includes(edit) || std::ranges::any_of(edit.earlier(), includes));
}

}  // namespace zelvar
