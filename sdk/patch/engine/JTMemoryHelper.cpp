#include "sdk/patch/engine/JTMemoryHelper.h"

#include "base/Process.h"
#include "sdk/patch/engine/Reports.h"
#include "sdk/patch/engine/ScriptContext.h"
#include "sdk/patch/runtime/Runtime.h"

namespace patch {
namespace {

constexpr double kDelaySeconds = 1;

void startClearMemory() {
  logToConsole("startClearJSMemory");
  ScriptContext::shared().collectGarbage();
  // Behind the release of the collected objects.
  base::postToMain([] {
    Runtime::shared().sweep();
    logToConsole("clearMemoryOK");
  });
}

}  // namespace

void JTMemoryHelper::wantToClearMemory() {
  base::postToMain(
      [] { base::shared<JTMemoryHelper>()->timer_.once(kDelaySeconds, startClearMemory); });
}

}  // namespace patch
