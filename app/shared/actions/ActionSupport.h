#pragma once

#include "app/common/LogModules.h"
#include "platform/foundation/Error.h"
#include "sdk/cloud/model/ZelvarItem.h"

/// What the actions on cloud items share. Any thread.
namespace actions {

/// Called on the main thread; the error tests false after a success.
using Completion = std::function<void(const platform::Error& error)>;

/// Those of this class, in their order. Notes are files too.
template <class T>
QList<std::shared_ptr<T>> itemsOf(const ZelvarItemList& items) {
  QList<std::shared_ptr<T>> found;
  for (const ZelvarItemPtr& item : items) {
    if (auto typed = std::dynamic_pointer_cast<T>(item)) found << std::move(typed);
  }
  return found;
}

/// Tells why an action has failed.
void showFailure(const platform::Error& error, const QString& fallback);

void logFailure(const QString& text, const platform::Error& error,
                const QString& module = kModuleNone);

}  // namespace actions
