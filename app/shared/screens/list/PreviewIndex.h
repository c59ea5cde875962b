#pragma once

#include <functional>

#include "app/common/items/ListItem.h"
#include "platform/ui/lists/IndexPath.h"

/// Maps between a list's index paths and the flat indexes of its previewable items. Built once for
/// each state of the sections, so that a page turn costs the same in a list of any length.
class PreviewIndex {
 public:
  PreviewIndex(const ListSections& sections, uint64_t version,
               const std::function<bool(const ListItem&)>& canPreview);

  uint64_t version() const { return version_; }
  int count() const { return static_cast<int>(paths_.size()); }
  /// Invalid beyond the ends.
  ui::IndexPath pathAt(int index) const;
  /// The number of previewable items before the path.
  int indexOf(ui::IndexPath path) const;

 private:
  uint64_t version_;
  std::vector<ui::IndexPath> paths_;
};
