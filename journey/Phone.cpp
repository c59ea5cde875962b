#include "journey/Phone.h"

#include <algorithm>
#include <array>

#include "app/services/account/AccountStartup.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVUserManager.h"
#include "base/Digest.h"
#include "base/Process.h"
#include "base/Wait.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/transfer/download/DownloadCache.h"
#include "sdk/transfer/download/DownloadResponseOperation.h"
#include "sdk/transfer/download/DownloadSDK.h"

namespace journey {
namespace {

using namespace std::chrono_literals;
using platform::Error;
namespace fs = std::filesystem;

constexpr int kLost = -1;
constexpr int kNameTaken = 1051;
constexpr int kBadRequest = 190013;
/// Trying again does not help against these.
constexpr std::array kFinal = {1019, 1020, 1026, kNameTaken, 1053, 1088, kBadRequest};
constexpr base::Millis kLongestTry = 30min;
constexpr base::Millis kLongestPause = 8s;

/// Does a step until it gives 0.
void insist(const QString& name, const std::function<int()>& step) {
  const int64_t begin = base::clock().monotonicMs();
  base::Millis pause = 250ms;
  while (const int code = step()) {
    const bool tooLong = base::clock().monotonicMs() - begin > kLongestTry.count();
    if (tooLong || std::ranges::find(kFinal, code) != kFinal.end()) {
      throw StepFailed(name.toStdString(), code);
    }
    base::pause(pause);
    pause = std::min(pause * 2, kLongestPause);
  }
}

/// Calls `ask` with a callback. What it gives waits for the callback's arguments. Every facade
/// answers, so no answer is a failure of the journey.
template <class... Results, class Ask>
std::function<std::tuple<Results...>()> begin(const Ask& ask) {
  const auto results = std::make_shared<std::tuple<Results...>>();
  const base::Signal done;
  ask([results, done](Results... given) {
    *results = {std::move(given)...};
    done.raise();
  });
  return [results, done] {
    if (!done.wait(kLongestTry)) throw StepFailed("waiting for an answer", kLost);
    return *results;
  };
}

template <class... Results, class Ask>
std::tuple<Results...> await(const Ask& ask) {
  return begin<Results...>(ask)();
}

class UploadObserver final : public ZVUploadTaskDelegate {
 public:
  void uploadFinished(const std::shared_ptr<ZVUploadTask>&, int64_t code, const QString&) override {
    ended(static_cast<int>(code));
  }
  void uploadCancelled(const std::shared_ptr<ZVUploadTask>&) override { ended(kLost); }

  std::function<void(int)> ended;
};

ZelvarSDK& cloud() {
  return *base::shared<ZelvarSDK>();
}

/// Gives what waits for the end and tells its code.
std::function<int()> send(const ZelvarFile& permit, const QString& path,
                          const QList<QByteArray>& digests) {
  const auto end = std::make_shared<UploadObserver>();
  const auto ended = begin<int>([&](auto done) {
    end->ended = done;
    RESTfulSDK::sharedInstance()
        ->createUploadTask(static_cast<uint64_t>(ZVUserManager::sharedInstance()->uin()), path, 0,
                           permit.check_key().toHex(), digests, permit.server_name(),
                           permit.server_ip(), static_cast<uint64_t>(permit.server_port()),
                           permit.channel_count() > 0, end)
        ->start();
  });
  return [end, ended] { return std::get<0>(ended()); };
}

/// Named after its content, so that half a file of an earlier start is gone on with. What waits for
/// the end gives the path, or nothing unless the content is the right one.
std::function<std::optional<fs::path>()> fetch(const ZelvarFile& link) {
  const QString key = link.sha().toHex();
  const auto header = [key, cookie = QString(link.cookieName() + '=' + link.cookieValue())] {
    const int64_t have = platform::files::size(DownloadKeyCache::sharedInstance().tempFile(key));
    return QMap<QString, QString>{{"Range", QStringLiteral("bytes=%1-").arg(have)},
                                  {"Cookie", cookie}};
  };
  const auto size = static_cast<int64_t>(link.size());
  const auto check = std::make_shared<ContentCheckResponseOperation>(size, link.sha());
  const auto ended = begin<QVariant, QString, Error, QString>([&](auto done) {
    DownloadSDK::sharedInstance()->requestWithURL(
        {.url = link.downloadUrl(),
         .key = key,
         .size = size,
         .header = header,
         .operation = std::make_shared<CacheResponseOperation>(check),
         .completion = done});
  });
  return [ended]() -> std::optional<fs::path> {
    const auto [path, url, error, server] = ended();
    if (error) return std::nullopt;
    return path.toString().toStdString();
  };
}

Answer askToUpload(const ZelvarFile& item) {
  return begin<ZelvarFilePtr, Error>(
      [&](auto done) { cloud().checkUploadFile(copyOf(item), done); });
}

Answer askToDownload(const ZelvarFilePtr& file) {
  return begin<ZelvarFilePtr, Error>([&](auto done) { cloud().checkDownloadFile(file, done); });
}

}  // namespace

Phone::Phone(const base::Deployment& deployment, const fs::path& folder) {
  platform::setRootFolder(QString::fromStdString(folder.string()));
  platform::setDeployment(deployment);
  RESTfulSDK::sharedInstance()->registContext(platform::cachesFolder(), {}, {}, {}, {}, files_);
  await<>([](auto done) {
    base::postToMain([done] {
      account::startCloudAccess();
      done();
    });
  });
}

ZelvarUserPtr Phone::signIn(const std::function<std::string()>& authorise) {
  const auto& login = ZVLoginManager::sharedInstance();
  // There is no window for an alert.
  login->setInLoginScene(true);
  await<bool>([&](auto done) { login->autoLogin(done); });
  if (login->loginState() != ZVLoginState::loggedIn) {
    login->cancelLogin();
    insist("signing in", [&] {
      const QString code = QString::fromStdString(authorise());
      const auto [success, error, info] = await<bool, Error, QelLoginDictionary>(
          [&](auto done) { login->loginWithGabbloCode(code, done); });
      return success ? 0 : error ? error.code : kLost;
    });
  }
  return ZVUserManager::sharedInstance()->user();
}

// Folders.

Phone::Listing Phone::list(const QByteArray& folder) {
  Listing listing;
  insist("listing a folder", [&] {
    Error error;
    std::tie(listing, error) = await<Listing, Error>([&](auto done) {
      cloud().fetchDirFileList(folder,
                               [done](auto dirs, auto files, bool finished, auto, Error why) {
                                 if (finished) done({dirs, files}, why);
                               });
    });
    return error.code;
  });
  return listing;
}

void Phone::walk(const QByteArray& folder, const std::function<void(const Listing&)>& visited) {
  const Listing listing = list(folder);
  visited(listing);
  for (const ZelvarDirPtr& dir : listing.dirs) walk(dir->dirkey(), visited);
}

QByteArray Phone::folder(const QByteArray& parent, const QString& name) {
  QByteArray key;
  insist("making the folder " + name, [&] {
    // An earlier try may have made it, and its answer was lost.
    for (const ZelvarDirPtr& dir : list(parent).dirs) {
      if (dir->name() == name) key = dir->dirkey();
    }
    if (!key.isNull()) return 0;
    const auto [dir, error] =
        await<ZelvarDirPtr, Error>([&](auto done) { cloud().createDir(parent, name, done); });
    if (dir) key = dir->dirkey();
    return error.code == kNameTaken ? kLost : error.code;
  });
  return key;
}

// Files.

Phone::Upload Phone::announce(const QByteArray& folder, const fs::path& file) {
  const QString path = QString::fromStdString(file.string());
  QList<QByteArray> digests = RESTfulSDK::sharedInstance()->calcSHA(path, 0);
  // The engine has no digest for a file without content.
  if (digests.isEmpty()) digests << QByteArray::fromStdString(base::sha1(""));
  const auto item = std::make_shared<ZelvarFile>();
  item->setName(QString::fromStdString(file.filename().string()));
  item->setSize(fs::file_size(file));
  item->setSha(digests.last());
  item->setPdirkey(folder);
  return {path, digests, item, askToUpload(*item)};
}

bool Phone::upload(const QByteArray& folder, const fs::path& file, const fs::path& next) {
  Upload upload = std::exchange(nextUpload_, {});
  const bool isAnnounced = upload.item && upload.item->pdirkey() == folder &&
                           upload.path == QString::fromStdString(file.string());
  if (!isAnnounced) upload = announce(folder, file);

  bool hasSent = false;
  insist("uploading " + upload.item->name(), [&] {
    const Answer answer = std::exchange(upload.answer, nullptr);
    const auto [permit, error] = answer ? answer() : askToUpload(*upload.item)();
    if (error || permit->file_exist()) return error.code;
    hasSent = true;
    const auto ended = send(*permit, upload.path, upload.digests);
    if (!next.empty() && !nextUpload_.item) nextUpload_ = announce(folder, next);
    const int code = ended();
    // The content server also refuses a block that it has asked for by mistake. The next
    // announcement starts its channels anew.
    return code == kBadRequest ? kLost : code;
  });
  return hasSent;
}

void Phone::download(const ZelvarFilePtr& file, const fs::path& to, const ZelvarFilePtr& next) {
  Download ahead = std::exchange(nextDownload_, {});
  if (ahead.file != file) ahead.answer = nullptr;
  insist("downloading " + file->name(), [&] {
    const Answer answer = std::exchange(ahead.answer, nullptr);
    const auto [link, error] = answer ? answer() : askToDownload(file)();
    if (error) return error.code;
    const auto ended = fetch(*link);
    if (next && !nextDownload_.file) nextDownload_ = {next, askToDownload(next)};
    const std::optional<fs::path> fetched = ended();
    if (!fetched) return kLost;
    std::error_code failure;
    fs::rename(*fetched, to, failure);
    return failure ? kLost : 0;
  });
}

}  // namespace journey
