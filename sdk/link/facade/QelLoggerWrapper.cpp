#include "sdk/link/facade/QelLoggerWrapper.h"

#include "base/Process.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/link/facade/phone/QelFile.h"
#include "sdk/link/log/QelLogger.h"

const std::shared_ptr<QelLoggerWrapper>& QelLoggerWrapper::sharedInstance() {
  const auto& wrapper = base::shared<QelLoggerWrapper>();
  // Not in the constructor: opening waits for the log's task, and creation holds a lock.
  if (!wrapper->isOpen_.exchange(true)) {
    wrapper->logger_->setLogPath(platform::cachesFolder().toStdString() + "/qellog/");
  }
  return wrapper;
}

QelLoggerWrapper::QelLoggerWrapper() : logger_(QelLogger::getInstance()) {}

void QelLoggerWrapper::log(int level, const QString& module, const QVariantMap& extraFields,
                           const QString& message, std::source_location place) const {
  if (level > logger_->getLogLevel()) return;
  QString line =
      QStringLiteral("[%1:%2]").arg(QelFile::getPathFileName(place.file_name())).arg(place.line());
  if (!module.isNull()) line += "[M:" + module + ']';
  line += outputExtDict(extraFields) + message + '\n';
  logger_->log(level, line.toStdString());
}

QString QelLoggerWrapper::outputExtDict(const QVariantMap& extraFields) {
  QString text;
  for (auto field = extraFields.begin(); field != extraFields.end(); ++field) {
    text += '[' + field.key() + ':' + field->toString() + ']';
  }
  return text;
}
