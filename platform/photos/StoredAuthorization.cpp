#include "platform/photos/StoredAuthorization.h"

#include "base/Files.h"
#include "base/Log.h"
#include "base/Text.h"
#include "platform/foundation/files/Folders.h"

namespace platform::photos {

StoredAuthorization::StoredAuthorization(const std::string& fileName)
    : path_(rootFolder().toStdString() + '/' + fileName) {
  const int stored = base::toNumber<int>(base::readFile(path_).value_or("")).value_or(0);
  if (stored >= 0 && stored <= 3) value_ = Authorization(stored);
}

bool StoredAuthorization::set(Authorization value) {
  if (value_.exchange(value) == value) return false;
  if (!base::replaceFile(path_, std::to_string(static_cast<int>(value)), base::Durable::process)) {
    base::logWarning("photos", "cannot store the access right; it will be asked for again");
  }
  return true;
}

}  // namespace platform::photos
