#include "app/shared/actions/ActionSupport.h"

#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Log.h"

void actions::showFailure(const platform::Error& error, const QString& fallback) {
  ZVMessageTip::error(cloudErrorDesc(error, fallback));
}

void actions::logFailure(const QString& text, const platform::Error& error, const QString& module) {
  platform::logError(module,
                     text + error.domain + " " + QString::number(error.code) + " " + error.text);
}
