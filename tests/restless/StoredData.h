#pragma once

#include <QStringList>
#include <cstdint>
#include <filesystem>
#include <map>
#include <vector>

namespace restless {

/// Reads everything that the app keeps in a phone's folder, and finds what belongs to one user but
/// lies where the app would take it for another's.
class StoredData {
 public:
  struct Owner {
    uint64_t number;
    /// In all that belongs to this user, and in nothing else.
    QString name;
  };

  explicit StoredData(std::filesystem::path phone) : phone_(std::move(phone)) {}

  /// Names in the file or setting of another user, or in one that all share; and what changed since
  /// the last call though its user has been away. `present` is 0 when nobody is signed in.
  QStringList findFaults(const std::vector<Owner>& owners, uint64_t present);
  /// Somebody has come or gone.
  void startAnew() { away_.clear(); }

 private:
  using Places = std::map<std::string, QByteArray>;

  /// Files, and settings one by one.
  Places read() const;

  const std::filesystem::path phone_;
  Places away_;
};

}  // namespace restless
