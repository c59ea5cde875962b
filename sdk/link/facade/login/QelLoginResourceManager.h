#pragma once

#include <QMap>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "sdk/link/facade/login/QelLoginProtocol.h"

/// What must survive a restart of every account that has logged in, by login type and login id.
/// Kept in memory; synchronizeToKeychain() writes all of it into one keychain item. Any thread.
class QelLoginResourceManager {
 public:
  /// A map from the account that the user typed to its login id.
  static constexpr const char* kNameAccount2Uin = "AuthexNameAccount2Uin";

  static const std::shared_ptr<QelLoginResourceManager>& sharedInstance();

  /// By login id.
  QMap<QString, QelLoginDictionary> getUserLoginResource(QelLoginType type);
  /// Empty when there is no such account.
  QelLoginDictionary getUserLoginResource(QelLoginType type, const QString& loginId);
  /// Merges: keys that the resource lacks keep their values.
  void setUserLoginResource(QelLoginType type, const QString& loginId,
                            const QelLoginDictionary& resource);
  void removeUserLoginResource(QelLoginType type, const QString& loginId);

  QVariant objectForKey(const QString& key);
  void setObject(const QVariant& object, const QString& key);
  /// Sets one entry of the map under the key, and keeps the others.
  void setMapEntry(const QString& key, const QString& name, const QVariant& value);

  /// False when the keychain was not written; the next call writes everything again.
  bool synchronizeToKeychain();
  bool clearAllLoginResource();
  /// False while the keychain cannot be read: accounts may then be missing from the answers.
  bool isLoaded();

 private:
  using Edit = std::function<void(QVariantMap&)>;

  void edit(Edit change);
  /// With the lock held.
  bool load();

  std::mutex mutex_;
  /// Login types stand under their number as text.
  QVariantMap content_;
  bool isLoaded_ = false;
  /// Made before the keychain could be read; repeated on what it holds.
  std::vector<Edit> earlyEdits_;
};
