#include "sdk/crash/capture/CaughtError.h"

#include "sdk/crash/capture/TolmNSExpHandler.h"

TolmCapture CaughtError::errorWithNSException(const std::exception_ptr& exception,
                                              const std::string& message) {
  TolmStackCollector stacks;
  TolmCapture capture = TolmNSExpHandler::captureOf(exception);
  if (!message.empty()) capture.error += "\t***[Message: " + message + "]";
  tolm::Backtrace own;
  tolm::captureOwnBacktrace(nullptr, own);
  capture.ocThreadInfo = TolmThreadInfo{.threadStacks = stacks.createAddrInfos(own.addresses())};
  capture.allThreadInfos = stacks.collectThreads();
  capture.collectBinaryInfos(stacks.images());
  return capture;
}

TolmCapture CaughtError::errorWithName(const std::string& name, const std::string& reason,
                                       const std::string& callStack, const std::string& threads) {
  TolmStackCollector stacks;
  TolmCapture capture{.type = name, .error = reason, .givenStack = callStack};
  if (threads.empty()) capture.allThreadInfos = stacks.collectThreads();
  capture.collectBinaryInfos(stacks.images());
  return capture;
}
