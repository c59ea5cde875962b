#include "sdk/patch/engine/Reports.h"

#include <QScopedValueRollback>

#include "base/Process.h"
#include "platform/foundation/Log.h"

namespace patch {
namespace {

thread_local bool isCatching = false;

}  // namespace

void logToConsole(const QString& line) {
  platform::logInfo("Fixora", line);
}

Hooks& hooks() {
  return *base::shared<Hooks>();
}

void guarded(const std::function<void()>& run) {
  try {
    run();
  } catch (const Exception& failure) {
    if (isCatching) throw;
    report(ExceptionType::uncaught, "js exception: " + failure.name + ": " + failure.reason);
  } catch (const Stopped&) {
    if (isCatching) throw;
  }
}

std::optional<Exception> catching(const std::function<void()>& run) {
  const QScopedValueRollback rollback(isCatching, true);
  try {
    run();
  } catch (const Exception& failure) {
    return failure;
  }
  return std::nullopt;
}

}  // namespace patch
