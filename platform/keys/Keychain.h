#pragma once

#include <QByteArray>
#include <QString>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

namespace platform {

/// Small secrets that must outlive everything, a reset of the app included: tickets, accounts,
/// keys. They lie in one encrypted file outside the app's home, which only this user can read; its
/// key is made at first start. Of both files there is a copy, so damage to one of them costs
/// nothing. Reading costs no disk. Any thread.
class Keychain {
 public:
  enum class State {
    found,
    missing,
    unreadable,  // the disk or the file is at fault: never take it for missing
  };
  struct Item {
    State state = State::missing;
    QByteArray bytes;
  };

  /// The one of this phone.
  static const std::shared_ptr<Keychain>& shared();

  Keychain();
  /// The files "keychain" and "keychain.key" in the folder.
  explicit Keychain(std::filesystem::path folder);

  Item load(const QString& key) const;
  /// On the disk when it returns true; otherwise the old item stands. Nothing is written over a
  /// keychain that cannot be read.
  bool replace(const QString& key, const QByteArray& bytes);
  /// True also when there was none.
  bool remove(const QString& key);

  /// Puts an unreadable keychain aside and begins an empty one. All accounts have to sign in again,
  /// so only a person may decide this.
  bool startOver();

 private:
  using Items = std::map<std::string, std::string, std::less<>>;

  /// All of these are called with the lock held.
  bool refresh() const;
  /// With the key that opens them.
  std::optional<Items> readFiles() const;
  bool writeFiles(const Items& items);
  bool change(const std::function<void(Items&)>& edit);

  const std::filesystem::path file_;
  const std::filesystem::path keyFile_;
  mutable std::mutex mutex_;
  mutable Items items_;
  mutable std::string key_;  // of the file; empty while there is none
  mutable bool isRead_ = false;
  /// Which version of the file the items came from.
  mutable std::string version_;
};

}  // namespace platform
