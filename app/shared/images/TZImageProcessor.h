#pragma once

#include "app/shared/images/TZImageOperation.h"
#include "platform/foundation/queues/Queue.h"

/// Runs pictures through lists of operations, one at a time on a queue of its own, so that drawing
/// never takes more than one core from the screens. Any thread.
class TZImageProcessor {
 public:
  using Complete = std::function<void(const TZImageResult&)>;

  static TZImageProcessor& shareInstance();

  /// Without operations the completion runs at once, here.
  void processImage(const ui::Image& image, const TZImageOperations& operationList,
                    Complete complete) const;

  /// Tells lists of operations apart in cache keys.
  static QString keyForOperationList(const TZImageOperations& operationList);

 private:
  const platform::Queue operationQueue_{QStringLiteral("TZImageProcessor")};
};
