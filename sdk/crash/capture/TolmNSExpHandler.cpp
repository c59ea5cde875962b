#include "sdk/crash/capture/TolmNSExpHandler.h"

#include <cxxabi.h>

#include "sdk/crash/TolmLog.h"
#include "sdk/crash/capture/TolmSigHandler.h"

namespace {

std::atomic<std::terminate_handler> earlierHandler = nullptr;

std::string nameOf(const std::type_info& type) {
  const std::unique_ptr<char, decltype(&std::free)> name(
      abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr), std::free);
  return name ? name.get() : type.name();
}

std::string reasonOf(const std::exception_ptr& exception) {
  try {
    std::rethrow_exception(exception);
  } catch (const std::exception& known) {
    return known.what();
  } catch (...) {
    return {};
  }
}

[[noreturn]] void handleUncaught() {
  if (const std::exception_ptr exception = std::current_exception()) {
    TolmCrashData::expData()->setPendingException(TolmNSExpHandler::captureOf(exception));
  }
  TolmSigHandler::reset();
  if (const std::terminate_handler earlier = earlierHandler) earlier();
  std::abort();
}

}  // namespace

void TolmNSExpHandler::install() {
  const std::terminate_handler earlier = std::set_terminate(handleUncaught);
  if (earlier != handleUncaught) earlierHandler = earlier;
}

void TolmNSExpHandler::uninstall() {
  if (std::get_terminate() == handleUncaught) std::set_terminate(earlierHandler);
}

bool TolmNSExpHandler::checkHandler() {
  if (std::get_terminate() == handleUncaught) return true;
  tolm::logWarning("&&&&&& sdk NSException handler is overwrited");
  return false;
}

TolmCapture TolmNSExpHandler::captureOf(const std::exception_ptr& exception) {
  return {.type = nameOf(*exception.__cxa_exception_type()),
          .error = reasonOf(exception),
          .exception = exception};
}
