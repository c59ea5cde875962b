#pragma once

#include <QString>
#include <QVariantMap>
#include <atomic>
#include <memory>
#include <source_location>

class QelLogger;

/// The entry point of the one daily log. From its first use on, the lines of every layer, those of
/// platform::log() included, go into the folder "qellog" of the caches. Any thread; a line is
/// formatted by its caller and written later.
class QelLoggerWrapper {
 public:
  static const std::shared_ptr<QelLoggerWrapper>& sharedInstance();
  QelLoggerWrapper();

  /// "[file:line][M:module][key:value]message"; a null module leaves its part out. Levels run from
  /// 0 (errors) to 3 (details).
  void log(int level, const QString& module, const QVariantMap& extraFields, const QString& message,
           std::source_location place = std::source_location::current()) const;
  /// The SDK's own form, without module and fields.
  void log(int level, const QString& message,
           std::source_location place = std::source_location::current()) const {
    log(level, {}, {}, message, place);
  }

  static QString outputExtDict(const QVariantMap& extraFields);

 private:
  const std::shared_ptr<QelLogger> logger_;
  std::atomic<bool> isOpen_ = false;
};
