#pragma once

#include <QByteArray>
#include <QMap>
#include <QStringList>

/// What the application hears from the link beside the answers to its requests. The link keeps
/// these delegates alive.

/// The configuration that the server sends.
class QelConfigDelegate {
 public:
  virtual ~QelConfigDelegate() = default;
  /// On main: the sections as they came, then the decoded ones.
  virtual void didGetConfigSuccess(const QMap<QString, QByteArray>& /*config*/) {}
  virtual void didGetConfigDataSuccess(const QMap<QString, QMap<QString, QString>>& /*data*/) {}
  /// On the link's task, so without waiting: the sections to decode (all when empty), and which
  /// keys of each.
  virtual QStringList extendDataKeys() { return {}; }
  virtual QStringList extendDataSubKeysForKey(const QString& /*key*/) { return {}; }
};

class QelPushDelegate {
 public:
  virtual ~QelPushDelegate() = default;
  /// On main, once for each message.
  virtual void didPushArrived(const QByteArray& data) = 0;
};

class QelDeviceTokenDelegate {
 public:
  virtual ~QelDeviceTokenDelegate() = default;
  /// On the queue that registered the token.
  virtual void didSetDeviceToken(bool success) = 0;
};
