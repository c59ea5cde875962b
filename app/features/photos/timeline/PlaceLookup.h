#pragma once

#include <functional>

#include "app/common/items/ListItem.h"
#include "platform/foundation/Error.h"
#include "platform/ui/Object.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Asks the service for the places of a list's sections, one request at a time and from the top,
/// and puts them into the PlaceCache. Main thread.
class PlaceLookup final : public ui::Object {
 public:
  /// `didLearn` is called after each response.
  explicit PlaceLookup(std::function<void()> didLearn) : didLearn_(std::move(didLearn)) {}

  /// Replaces what was still to be asked. A failure ends the run; the next call tries again.
  void lookUp(const ListSections& sections);

 private:
  void askNext();
  void answered(const ZelvarFileList& files, const ZelvarPOIList& places,
                const platform::Error& error);

  const std::function<void()> didLearn_;
  uint64_t lookUp_ = 0;
  ZelvarFileList waiting_;
  bool isAsking_ = false;
  bool hasUnsaved_ = false;
};
