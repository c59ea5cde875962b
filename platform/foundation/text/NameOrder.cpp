#include "platform/foundation/text/NameOrder.h"

#include <unicode/coll.h>

#include <memory>

#include "base/Log.h"

namespace platform {
namespace {

/// Never changed once made, which makes it fit for any thread.
const icu::Collator* collator() {
  static const std::unique_ptr<const icu::Collator> shared = [] {
    UErrorCode status = U_ZERO_ERROR;
    std::unique_ptr<icu::Collator> made(
        icu::Collator::createInstance(icu::Locale("zh", "CN"), status));
    if (made) made->setAttribute(UCOL_NUMERIC_COLLATION, UCOL_ON, status);
    if (U_FAILURE(status)) base::logError("NameOrder", "no collation; names stand in code order");
    return made;
  }();
  return shared.get();
}

}  // namespace

QByteArray nameSortKey(const QString& name) {
  if (!collator()) return name.toUtf8();
  const icu::UnicodeString text(false, reinterpret_cast<const char16_t*>(name.utf16()),
                                static_cast<int32_t>(name.size()));
  QByteArray key(name.size() * 4 + 16, '\0');
  for (;;) {
    const int32_t size = collator()->getSortKey(text, reinterpret_cast<uint8_t*>(key.data()),
                                                static_cast<int32_t>(key.size()));
    const bool fitted = size <= key.size();
    key.resize(size);
    if (fitted) return key;
  }
}

}  // namespace platform
