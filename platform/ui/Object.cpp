#include "platform/ui/Object.h"

#include <cxxabi.h>

#include <cstdlib>

namespace ui {

std::string Object::className() const {
  int status = 0;
  const std::unique_ptr<char, decltype(&std::free)> full(
      abi::__cxa_demangle(typeid(*this).name(), nullptr, nullptr, &status), &std::free);
  const std::string name = full ? full.get() : typeid(*this).name();
  const size_t colon = name.rfind("::");
  return colon == std::string::npos ? name : name.substr(colon + 2);
}

}  // namespace ui
