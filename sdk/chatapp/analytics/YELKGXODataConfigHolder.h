#pragma once

#include <QJsonObject>
#include <memory>
#include <mutex>

#include "sdk/chatapp/analytics/Records.h"

/// The online configurations that the report server sends with its responses: the SDK's own, which
/// can change the strategy or switch the analytics off, and the app's. Any thread.
class YELKGXODataConfigHolder {
 public:
  static const std::shared_ptr<YELKGXODataConfigHolder>& getInstance();

  /// Applies one. Damaged content is reported as an error event instead.
  void setConfig(const YELKGXODataConfig& config);
  /// Applies and stores those of a response that are newer than the ones held.
  void updateOnlineConfig(const QJsonObject& response);

  /// Invalid when missing.
  QVariant getAppProperty(const QString& key) const;
  /// Tells the server which versions are held.
  QJsonObject encode() const;

 private:
  void updateConfig(const QJsonObject& serverForm, uint32_t type);

  mutable std::mutex mutex_;
  /// By type.
  QMap<uint32_t, uint32_t> versions_;
  QVariantMap appProperties_;
};
