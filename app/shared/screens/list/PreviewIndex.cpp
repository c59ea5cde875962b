#include "app/shared/screens/list/PreviewIndex.h"

PreviewIndex::PreviewIndex(const ListSections& sections, uint64_t version,
                           const std::function<bool(const ListItem&)>& canPreview)
    : version_(version) {
  for (int section = 0; section < std::ssize(sections); ++section) {
    for (int item = 0; item < std::ssize(sections[section]); ++item) {
      if (canPreview(sections[section][item])) paths_.push_back({section, item});
    }
  }
}

ui::IndexPath PreviewIndex::pathAt(int index) const {
  return index >= 0 && index < count() ? paths_[index] : ui::IndexPath();
}

int PreviewIndex::indexOf(ui::IndexPath path) const {
  return static_cast<int>(std::ranges::lower_bound(paths_, path) - paths_.begin());
}
