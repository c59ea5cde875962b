#pragma once

#include <filesystem>

#include "base/Deployment.h"
#include "platform/ciphers/SigningKey.h"

namespace service {

/// The hot-patch packages of a cloud: patches/VERSION.zip in its folder. The newest is offered,
/// unless it has been withdrawn. All state is in files, so another program can publish while the
/// cloud runs. Any thread. Failures throw, with a text for the user.
class PatchShelf {
 public:
  explicit PatchShelf(const std::filesystem::path& cloudFolder)
      : folder_(cloudFolder / "patches") {}

  /// Made at the first call.
  platform::SigningKey key() const;
  static void describeKey(base::Deployment& deployment, const platform::SigningKey& key);

  /// Signs the *.js files of the folder as the next version, which it gives. They run in the order
  /// of their names; *.once.js only at the first start with this version.
  int64_t publish(const std::filesystem::path& scripts, const platform::SigningKey& key) const;
  /// Phones remove whatever version they have.
  void withdraw() const;

  /// Both 0 when there is none.
  int64_t newestVersion() const;
  int64_t withdrawnVersion() const;
  std::filesystem::path packagePath(int64_t version) const;

 private:
  int64_t nextVersion() const;

  const std::filesystem::path folder_;
};

}  // namespace service
