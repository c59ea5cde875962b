#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <stdexcept>

#include "base/Deployment.h"
#include "journey/DiskFiles.h"
#include "platform/foundation/Error.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace journey {

/// A step that cannot succeed, however often it is tried.
struct StepFailed : std::runtime_error {
  StepFailed(const std::string& step, int failure)
      : std::runtime_error(step + " failed with code " + std::to_string(failure)), code(failure) {}
  const int code;
};

/// Waits for what the cloud says of a file.
using Answer = std::function<std::tuple<ZelvarFilePtr, platform::Error>()>;

/// A whole client without screens: the account, the cloud SDK and both transfer engines behind the
/// facades that the app uses, each step as one call that returns when it is done. What fails on the
/// way is tried again, as a patient user would. One for a program, on any thread but main; its
/// folder holds everything that outlives a kill.
class Phone {
 public:
  Phone(const base::Deployment& deployment, const std::filesystem::path& folder);

  /// With the account of an earlier start, or with an authorisation of the chat app.
  ZelvarUserPtr signIn(const std::function<std::string()>& authorise);

  struct Listing {
    ZelvarDirList dirs;
    ZelvarFileList files;
  };
  Listing list(const QByteArray& folder);
  /// Visits the folder and all below it; `visited` hears each one.
  void walk(const QByteArray& folder, const std::function<void(const Listing&)>& visited);
  /// The folder of the name, made when it is missing.
  QByteArray folder(const QByteArray& parent, const QString& name);

  /// True when the content had to be sent, false when the cloud had it already. Here and below, the
  /// cloud is asked about the `next` file while this one is on its way.
  bool upload(const QByteArray& folder, const std::filesystem::path& file,
              const std::filesystem::path& next = {});
  /// The file appears in one step, whole and checked.
  void download(const ZelvarFilePtr& file, const std::filesystem::path& to,
                const ZelvarFilePtr& next = nullptr);

 private:
  struct Upload {
    QString path;
    QList<QByteArray> digests;
    ZelvarFilePtr item;
    Answer answer;
  };
  struct Download {
    ZelvarFilePtr file;
    Answer answer;
  };
  static Upload announce(const QByteArray& folder, const std::filesystem::path& file);

  Upload nextUpload_;
  Download nextDownload_;
  const std::shared_ptr<DiskFiles> files_ = std::make_shared<DiskFiles>();
};

}  // namespace journey
