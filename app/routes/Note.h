#pragma once

#include <memory>

class ZelvarNote;

namespace route {

/// Opens a note: a clipped article in its page, any other in the editor.
struct Note {
  /// Null begins a new note.
  std::shared_ptr<ZelvarNote> note;
};

}  // namespace route
