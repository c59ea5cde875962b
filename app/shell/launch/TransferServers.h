#pragma once

#include "sdk/link/facade/QelDelegates.h"

namespace shell {

/// Takes the upload and download servers out of the link's configuration and hands them to the two
/// engines. Has no state.
class TransferServers final : public QelConfigDelegate {
 public:
  QStringList extendDataKeys() override;
  QStringList extendDataSubKeysForKey(const QString& key) override;
  void didGetConfigSuccess(const QMap<QString, QByteArray>& config) override;
  void didGetConfigDataSuccess(const QMap<QString, QMap<QString, QString>>& data) override;
};

}  // namespace shell
