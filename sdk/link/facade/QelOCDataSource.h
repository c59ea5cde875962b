#pragma once

#include <QString>
#include <memory>

#include "platform/foundation/records/Settable.h"
#include "sdk/link/core/QelLocalSystem.h"

class QelBaseLoginManager;

/// What the link's core asks of the phone: facts, small values in the keychain, the stored logins,
/// and a way to post notifications. Those arrive on main, with a QVariant as their object. Any
/// thread.
class QelOCDataSource final : public QelLocalSystem {
 public:
  static QString getDocumentPath();

  /// Asked for the tickets of a login-SDK account that the store lacks. Held weakly.
  void setLoginManager(const std::shared_ptr<QelBaseLoginManager>& manager) {
    loginManager_.set(manager);
  }

  int get(std::map<std::string, std::string>& values) override;
  /// These three answer -1 when the keychain was not written.
  int save(const std::map<std::string, std::string>& values) override;
  int saveLoginInfo(QelLoginType type, const std::string& account,
                    const QelLoginInfo& info) override;
  int delLoginInfo(QelLoginType type, const std::string& account) override;

  int getLoginInfo(QelLoginType type, const std::string& account, QelLoginInfo& info) override;
  int getLoginInfo(QelLoginType type, std::map<std::string, QelLoginInfo>& accounts) override;

  void postNotification(const std::string& name, const BridgeObject& payload) override;
  void postNotification(const std::string& name,
                        const std::map<std::string, BridgeObject>& payload) override;

 private:
  platform::Settable<std::weak_ptr<QelBaseLoginManager>> loginManager_;
};
