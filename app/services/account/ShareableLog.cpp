#include "app/services/account/ShareableLog.h"

#include "platform/foundation/files/Files.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

QString account::shareableLogFile() {
  const auto& link = NewQelSdkHelper::sharedInstance();
  link->flushLog();
  const QString log = link->showLogFile();
  if (!log.endsWith(".log")) return log;
  const QString copy = log + ".txt";
  const bool isClear = !platform::files::exists(copy) || platform::files::remove(copy);
  return isClear && platform::files::copy(log, copy) ? copy : log;
}
