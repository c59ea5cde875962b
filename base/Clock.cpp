#include "base/Clock.h"

#include "base/Process.h"

namespace base {

const Clock& clock() {
  return Process::current().world().clock();
}

}  // namespace base
