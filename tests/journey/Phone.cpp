#include "tests/journey/Phone.h"

#include <algorithm>
#include <array>

#include "base/Digest.h"
#include "base/Process.h"
#include "base/Text.h"
#include "base/Wait.h"
#include "platform/foundation/Files.h"
#include "platform/foundation/Folders.h"
#include "sdk/cloud/account/xpCloudUserBiz.h"
#include "sdk/cloud/files/xpCloudDirBiz.h"
#include "sdk/cloud/files/xpCloudDownloadBiz.h"
#include "sdk/cloud/files/xpCloudUploadBiz.h"
#include "sdk/cloud/protocol/transfer.pb.h"
#include "sdk/link/login/QelLoginManager.h"
#include "sdk/transfer/download/DownloadCache.h"
#include "sdk/transfer/download/DownloadSDK.h"
#include "sdk/transfer/upload/xpRESTfulSDK.h"

namespace journey {
namespace {

using namespace std::chrono_literals;
namespace fs = std::filesystem;

constexpr int kNameTaken = 1051;
/// Trying again does not help against these.
constexpr std::array kFinal = {1019, 1020, 1026, kNameTaken, 1053, 1088, 190013};
constexpr base::Millis kLongestTry = 30min;
constexpr base::Millis kLongestPause = 8s;
/// Nobody answers so late; the request has been lost on the way.
constexpr base::Millis kNoAnswer = 3min;

/// Does a step until it gives 0.
void insist(const std::string& name, const std::function<int()>& step) {
  const int64_t begin = base::clock().monotonicMs();
  base::Millis pause = 250ms;
  while (const int code = step()) {
    const bool tooLong = base::clock().monotonicMs() - begin > kLongestTry.count();
    if (tooLong || std::ranges::find(kFinal, code) != kFinal.end()) throw StepFailed(name, code);
    base::pause(pause);
    pause = std::min(pause * 2, kLongestPause);
  }
}

/// What a callback brings to the one who waits for it. Late calls find nobody and do no harm.
template <class Value>
class Pending {
 public:
  void set(Value value) const {
    *value_ = std::move(value);
    done_.raise();
  }
  /// None when nothing comes.
  std::optional<Value> get() const {
    if (!done_.wait(kNoAnswer)) return std::nullopt;
    return std::move(*value_);
  }

 private:
  const std::shared_ptr<Value> value_ = std::make_shared<Value>();
  const base::Signal done_;
};

constexpr int kLost = -1;

class LoginResult final : public QelLoginCallback {
 public:
  void loginSucceed(QelLoginType, const QelLoginInfo&) override { outcome.set(0); }
  void loginFail(const QelErrorInfos& error, const QelLoginInfo&) override {
    outcome.set(error.qelCode != 0 ? error.qelCode : error.sdkCode);
  }
  void logoutSucceed() override {}
  void logoutFail(const QelErrorInfos&) override {}
  void needReLogin(const std::string&) override {}

  Pending<int> outcome;
};

AppInfo appInfo() {
  AppInfo app;
  app.appId = 1000;
  app.appType = 1;
  app.appName = "ZV";
  app.appVersion = "1.0";
  app.puv = QEL_SDK_PUV(QelPlatform::Phone, "A");
  app.deviceInfo = "journey";
  return app;
}

}  // namespace

Phone::Phone(const base::Deployment& deployment, const std::filesystem::path& folder)
    : memory_(std::make_shared<PhoneMemory>(folder)),
      context_(std::make_shared<LinkContext>(link_, (folder / "cache").string())) {
  std::filesystem::create_directories(folder / "cache");
  platform::setRootFolder(QString::fromStdString(folder.string()));
  cloud::registerContext(context_);
  xpRESTfulSDK::init({.localPath = folder.string()}, files_);
  xpRESTfulSDK::setHosts(
      deployment.text("upload.host") + ":" + deployment.text("upload.port"),
      deployment.text("statistics.host") + ":" + deployment.text("statistics.port"));
  link_->init(appInfo(), memory_, deployment);
  link_->setLoginType(QelLoginType::Gabblo);
  link_->connect();
}

Phone::~Phone() = default;

// Signing in.

void Phone::signIn(const std::function<std::string()>& authorise) {
  if (takeUpAccount()) return;
  insist("signing in", [&] {
    const auto result = std::make_shared<LoginResult>();
    loginCallback_ = result;
    const int refused = link_->getLoginManager()->login(
        QelLoginInfo{{QelLoginInfoType::OAuthCode, authorise()}}, result);
    return refused ? refused : result->outcome.get().value_or(kLost);
  });
  context_->setUin(base::toNumber<uint64_t>(link_->getLoginManager()->getUid()).value_or(0));
}

bool Phone::takeUpAccount() {
  const std::string account = memory_->lastAccount(QelLoginType::Gabblo);
  const auto login = link_->getLoginManager();
  if (account.empty() || login->getUserLoginState(account) != QelLoginState::Online) return false;
  loginCallback_ = std::make_shared<LoginResult>();
  if (login->login(account, loginCallback_) != 0) return false;
  context_->setUin(base::toNumber<uint64_t>(account).value_or(0));
  return true;
}

std::shared_ptr<const zelvar::xpUserInfo> Phone::account() {
  std::shared_ptr<const zelvar::xpUserInfo> account;
  insist("reading the account", [&] {
    const Pending<std::pair<std::shared_ptr<const zelvar::xpUserInfo>, int>> answer;
    base::shared<xpCloudUserBiz>()->fetchUserInfo([answer](auto user, xpZelvarDataFrom, int code) {
      answer.set({user, code});
    });
    const auto got = answer.get();
    if (got) account = got->first;
    return got ? got->second : kLost;
  });
  return account;
}

// Folders.

Phone::Listing Phone::list(const cloud::Dirkey& folder) {
  Listing listing;
  insist("listing a folder", [&] {
    const Pending<std::pair<Listing, int>> answer;
    base::shared<xpCloudDirBiz>()->fetchDirFileList(
        folder, [answer](auto dirs, auto files, bool finished, xpZelvarDataFrom, int code) {
          if (finished) answer.set({{dirs, files}, code});
        });
    const auto got = answer.get();
    if (got) listing = got->first;
    return got ? got->second : kLost;
  });
  return listing;
}

void Phone::walk(const cloud::Dirkey& folder, const std::function<void(const Listing&)>& visited) {
  const Listing listing = list(folder);
  visited(listing);
  for (const cloud::DirPtr& dir : *listing.dirs) walk(cloud::keyOf(*dir), visited);
}

cloud::Dirkey Phone::folder(const cloud::Dirkey& parent, const std::string& name) {
  const auto find = [&]() -> std::optional<cloud::Dirkey> {
    const Listing listing = list(parent);
    for (const cloud::DirPtr& dir : *listing.dirs) {
      if (dir->dir_name() == name) return cloud::keyOf(*dir);
    }
    return std::nullopt;
  };
  if (const auto known = find()) return *known;
  cloud::Dirkey made;
  insist("making the folder " + name, [&] {
    const Pending<std::pair<cloud::DirPtr, int>> answer;
    base::shared<xpCloudDirBiz>()->createDir(parent, name, [answer](cloud::DirPtr dir, int code) {
      answer.set({dir, code});
    });
    const auto got = answer.get();
    if (!got) return kLost;
    if (got->second == 0) made = cloud::keyOf(*got->first);
    // An earlier try has made it, and its answer was lost.
    if (got->second == kNameTaken) {
      if (const auto known = find()) {
        made = *known;
        return 0;
      }
    }
    return got->second;
  });
  return made;
}

// Files.

bool Phone::upload(const cloud::Dirkey& folder, const std::filesystem::path& file) {
  std::vector<std::string> digests;
  for (const std::string& each : xpRESTfulSDK::calcSHA(file.string())) {
    digests.push_back(base::toHex(each));
  }
  // The engine has no digest for a file without content.
  if (digests.empty()) digests.push_back(base::toHex(base::sha1("")));

  zelvar::FileItem item;
  item.set_file_name(file.filename().string());
  item.set_file_size(static_cast<int64_t>(std::filesystem::file_size(file)));
  item.set_sha(*base::fromHex(digests.back()));
  item.set_parent_dirkey(folder.bytes);
  bool hasSent = false;
  insist("uploading " + item.file_name(), [&] {
    const Pending<std::pair<zelvar::DiskFileUploadMsgRsp, int>> answer;
    base::shared<xpCloudUploadBiz>()->checkUploadFile(item, [answer](const auto& permit, int code) {
      answer.set({permit, code});
    });
    const auto got = answer.get();
    if (!got || got->second != 0) return got ? got->second : kLost;
    const zelvar::DiskFileUploadMsgRsp& permit = got->first;
    if (permit.file_exist()) return 0;
    hasSent = true;
    const std::string task =
        xpRESTfulSDK::createXpUploadTask({.uin = static_cast<int64_t>(context_->getUin()),
                                          .descriptor = file.string(),
                                          .checkKey = base::toHex(permit.check_key()),
                                          .sha = digests,
                                          .serverName = permit.server_name(),
                                          .serverIP = permit.server_ip(),
                                          .serverPort = static_cast<int32_t>(permit.server_port()),
                                          .newVlt = permit.channel_count() > 0});
    xpRESTfulSDK::startTask(task);
    return files_->waitFor(task);
  });
  return hasSent;
}

void Phone::download(const zelvar::FileItem& file, const std::filesystem::path& to) {
  insist("downloading " + file.file_name(), [&] {
    const Pending<std::pair<zelvar::DiskFileDownloadRspItem, int>> answer;
    base::shared<xpCloudDownloadBiz>()->checkDownloadFile(0, file,
                                                          [answer](const auto& item, int code) {
                                                            answer.set({item, code});
                                                          });
    const auto got = answer.get();
    if (!got || got->second != 0) return got ? got->second : kLost;
    const zelvar::DiskFileDownloadRspItem& item = got->first;
    const std::optional<fs::path> fetched =
        fetch(item.download_url(), item.cookie_name() + "=" + item.cookie_value(),
              base::toHex(file.sha()));
    if (!fetched) return kLost;
    std::error_code failure;
    const auto digests = base::digestFile(*fetched);
    if (digests && digests->sha1 == file.sha()) {
      fs::rename(*fetched, to, failure);
      return failure ? kLost : 0;
    }
    fs::remove(*fetched, failure);
    return kLost;
  });
}

/// Named after its content, so that half a file of an earlier start is gone on with.
std::optional<fs::path> Phone::fetch(const std::string& url, const std::string& cookie,
                                     const std::string& name) {
  const QString key = QString::fromStdString(name);
  const auto header = [key, cookie = QString::fromStdString(cookie)] {
    const int64_t have = platform::files::size(DownloadKeyCache::sharedInstance().tempFile(key));
    return QMap<QString, QString>{{"Range", QStringLiteral("bytes=%1-").arg(have)},
                                  {"Cookie", cookie}};
  };
  const Pending<std::optional<fs::path>> answer;
  DownloadSDK::sharedInstance()->requestWithURL(
      QString::fromStdString(url), key, header, nullptr,
      [answer](const QVariant& path, const QString&, const platform::Error& error, const QString&) {
        answer.set(error ? std::nullopt : std::optional(fs::path(path.toString().toStdString())));
      });
  return answer.get().value_or(std::nullopt);
}

}  // namespace journey
