#include "sdk/link/core/QelLoginTypes.h"

#include <iterator>

const char* ToString(QelLoginType type) {
  static constexpr const char* kNames[] = {"Nonlogin",  "Authex", "Gabblo",  "KX",
                                           "Anonymous", "WID",    "Ctlogin", "Extension"};
  const auto number = static_cast<size_t>(type);
  return number < std::size(kNames) ? kNames[number] : "unknown";
}

const char* ToString(QelLoginState state) {
  static constexpr const char* kNames[] = {"OffLine", "Online", "Logining", "Logouting"};
  const auto number = static_cast<size_t>(state);
  return number < std::size(kNames) ? kNames[number] : "";
}
