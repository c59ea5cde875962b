#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>

#include "base/Deployment.h"
#include "sdk/cloud/net/Items.h"
#include "sdk/cloud/net/xpUserInfo.h"
#include "tests/journey/DiskFiles.h"
#include "tests/journey/LinkContext.h"
#include "tests/journey/PhoneMemory.h"

class QelLoginCallback;

namespace journey {

/// A step that cannot succeed, however often it is tried.
struct StepFailed : std::runtime_error {
  StepFailed(const std::string& step, int failure)
      : std::runtime_error(step + " failed with code " + std::to_string(failure)), code(failure) {}
  const int code;
};

/// A whole client without screens: the long connection, the cloud SDK and both transfer engines,
/// each step as one call that returns when it is done. What fails on the way is tried again, as a
/// patient user would. One for a program; its folder holds everything that outlives a kill.
class Phone {
 public:
  Phone(const base::Deployment& deployment, const std::filesystem::path& folder);
  ~Phone();

  /// With the account of an earlier start, or with an authorisation of the chat app.
  void signIn(const std::function<std::string()>& authorise);

  std::shared_ptr<const zelvar::xpUserInfo> account();

  struct Listing {
    cloud::DirList dirs;
    cloud::FileList files;
  };
  Listing list(const cloud::Dirkey& folder);
  /// Visits the folder and all below it; `visited` hears each one.
  void walk(const cloud::Dirkey& folder, const std::function<void(const Listing&)>& visited);
  /// The folder of the name, made when it is missing.
  cloud::Dirkey folder(const cloud::Dirkey& parent, const std::string& name);

  /// True when the content had to be sent, false when the cloud had it already.
  bool upload(const cloud::Dirkey& folder, const std::filesystem::path& file);
  /// The file appears in one step, whole and checked.
  void download(const zelvar::FileItem& file, const std::filesystem::path& to);

 private:
  bool takeUpAccount();
  std::optional<std::filesystem::path> fetch(const std::string& url, const std::string& cookie,
                                             const std::string& name);

  const std::shared_ptr<PhoneMemory> memory_;
  const std::shared_ptr<QelUniversalSDK> link_ = std::make_shared<QelUniversalSDK>();
  const std::shared_ptr<LinkContext> context_;
  const std::shared_ptr<DiskFiles> files_ = std::make_shared<DiskFiles>();
  std::shared_ptr<QelLoginCallback> loginCallback_;
};

}  // namespace journey
