#pragma once

#include <map>
#include <typeindex>

#include "app/shared/pager/ZVPreviewBaseViewController.h"

using PreviewPagePtr = std::shared_ptr<ZVPreviewBaseViewController>;

/// A viewer class: which items it takes, and how one is made.
struct PreviewAbility {
  std::type_index type;
  bool (*canPreviewItem)(const ListItem& item);
  PreviewPagePtr (*make)();

  template <class Viewer>
  static PreviewAbility of() {
    return {typeid(Viewer), &Viewer::canPreviewItem,
            []() -> PreviewPagePtr { return std::make_shared<Viewer>(); }};
  }
};

/// The first one that takes an item shows it.
using PreviewAbilityList = std::vector<PreviewAbility>;

/// Finds the viewer for an item, and keeps one unused page of each class. Main thread.
class PreviewViewers {
 public:
  explicit PreviewViewers(PreviewAbilityList abilityList) : abilityList_(std::move(abilityList)) {}

  /// Null when no class takes the item.
  PreviewPagePtr viewControllerWithItem(const ListItem& item);
  void recycle(PreviewPagePtr page);
  void dropUnused() { unused_.clear(); }

 private:
  const PreviewAbilityList abilityList_;
  std::map<std::type_index, PreviewPagePtr> unused_;
};
