#include "sdk/cloud/net/Logger.h"

#include "sdk/cloud/net/Login.h"
#include "sdk/cloud/net/xpToolkit.h"

namespace cloud {

Logger::Logger(xpZelvarLogLevel level)
    : context_(context()), level_(level), wanted_(context_->wantsLog(level)) {}

Logger& Logger::operator<<(const Dirkey& dirkey) {
  return wanted_ ? *this << xpToolkit::hex(dirkey.bytes) : *this;
}

Logger& Logger::operator<<(std::ostream& (*)(std::ostream&)) {
  if (wanted_) context_->traceLog(line_, level_);
  line_.clear();
  return *this;
}

}  // namespace cloud
