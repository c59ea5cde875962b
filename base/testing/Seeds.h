#pragma once

#include <cstdlib>

namespace base::testing {

/// How many seeds a simulation tries: the usual number, or what ZELVAR_SEEDS asks for.
inline int seeds(int usual) {
  const char* const asked = std::getenv("ZELVAR_SEEDS");
  return asked ? std::atoi(asked) : usual;
}

}  // namespace base::testing
