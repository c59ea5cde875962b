#include "app/services/tasks/download/ZVDownloadUtil.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/ZVUtil.h"
#include "app/common/files/Coding.h"
#include "app/common/items/CloudItems.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/account/reports/UMLogger.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "base/Process.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/transfer/download/DownloadCache.h"
#include "sdk/transfer/download/DownloadErrors.h"
#include "sdk/transfer/download/DownloadSDK.h"

using platform::Error;

struct ZVDownloadUtil::Request {
  ZelvarFilePtr file;
  std::vector<Progress> progresses;
  std::vector<Completion> completions;
  /// Set while the engine has the request.
  QString key;
  /// The service has told of a newer version than the one that was listed.
  bool isRefreshed = false;

  void tellProgress(uint64_t offset) const {
    if (offset == 0) return;
    for (const Progress& tell : std::vector(progresses))
      tell(offset, std::max(offset, file->size()));
  }
};

/// Of a file whose download has not begun yet.
struct ZVDownloadUtil::Link {
  ZelvarFilePtr file;
  int64_t downloadType = 0;
  int64_t askedMs = 0;
  std::optional<Error> answer;
  /// Of the download that has begun meanwhile.
  std::function<void(const Error&)> arrived;
};

namespace {

constexpr double kProgressIntervalSeconds = 0.1;
/// The service may move a content at any time.
constexpr int64_t kLongestLinkMs = 10'000;
/// Then a new one is asked for while there is time.
constexpr int64_t kOldLinkMs = kLongestLinkMs / 2;

const Error kDiskIsFull{.domain = "download", .code = ZVDownloadUtil::kNoFreeSpace};

/// All but how it ended.
TZNewUploadReportModel reportOf(const ZelvarFile& file) {
  return {.uin = ZVUserManager::sharedInstance()->uin(),
          .size = static_cast<int64_t>(file.size()),
          .url = file.downloadUrl(),
          .fileId = co_hexString(file.pdirkey()) + '/' + file.fid(),
          .name = file.name(),
          .sha = co_hexString(file.sha()),
          .path = ""};
}

}  // namespace

const std::shared_ptr<ZVDownloadUtil>& ZVDownloadUtil::sharedInstance() {
  return base::shared<ZVDownloadUtil>();
}

ZVDownloadUtil::ZVDownloadUtil() : downloadUtilInstance_(std::make_shared<DownloadSDK>(queue_)) {}

void ZVDownloadUtil::downloadFile(const ZelvarFilePtr& file, int64_t downloadType,
                                  Progress progress, Completion completion) {
  if (!completion) completion = [](const QString&, const Error&) {};
  if (!file || file->fid().isEmpty())
    return completion({}, {.domain = "文件id长度异常", .code = -1});
  if (ZVLocalFileManager::hasLocalFile(*file)) {
    return completion(ZVLocalFileManager::localFilePath(*file), {});
  }
  downloadQueue().runHereOrAsync([=, self = sharedInstance()] {
    const bool isFirst = !self->downloadFiles_.contains(file->fid());
    if (isFirst) self->downloadFiles_[file->fid()] = std::make_shared<Request>(Request{file});
    const RequestPtr request = self->downloadFiles_.value(file->fid());
    if (progress) request->progresses.push_back(progress);
    request->completions.push_back(completion);
    if (isFirst) {
      self->fetchLink(request, downloadType);
    } else if (request->key.isNull()) {
      platform::logInfo(kModuleDownload, "有相同的文件id正在获取下载链接中");
    }
  });
}

void ZVDownloadUtil::prepareLink(const ZelvarFilePtr& file, int64_t downloadType) {
  downloadQueue().runHereOrAsync([=, self = sharedInstance()] {
    auto& links = self->nextLinks_;
    const int64_t now = base::clock().monotonicMs();
    std::erase_if(links, [now](const LinkPtr& link) { return now - link->askedMs > kOldLinkMs; });
    const bool isAsked = std::ranges::find(links, file, &Link::file) != links.end();
    if (isAsked || ZVLocalFileManager::hasLocalFile(*file)) return;
    if (links.size() == kLinksAhead) links.pop_front();
    const auto link =
        links.emplace_back(std::make_shared<Link>(Link{file, downloadType, now, {}, {}}));
    checkDownloadFile(file, downloadType, [link](const auto&, const Error& error) {
      link->answer = error;
      if (link->arrived) link->arrived(error);
    });
  });
}

ZVDownloadUtil::LinkPtr ZVDownloadUtil::takeLink(const ZelvarFilePtr& file) {
  const auto found = std::ranges::find(nextLinks_, file, &Link::file);
  if (found == nextLinks_.end()) return nullptr;
  const LinkPtr link = *found;
  nextLinks_.erase(found);
  return link;
}

void ZVDownloadUtil::fetchLink(const RequestPtr& request, int64_t downloadType) {
  const auto arrived = [self = shared_from_this(), request](const Error& error) {
    self->linkArrived(request, error);
  };
  const LinkPtr link = takeLink(request->file);
  const bool fits = link && link->downloadType == downloadType &&
                    base::clock().monotonicMs() - link->askedMs < kLongestLinkMs;
  if (fits && !link->answer) {
    link->arrived = arrived;
  } else if (fits && !*link->answer) {
    arrived({});
  } else {
    checkDownloadFile(request->file, downloadType,
                      [arrived](const auto&, const Error& error) { arrived(error); });
  }
}

void ZVDownloadUtil::checkDownloadFile(const ZelvarFilePtr& file, int64_t type, CheckBlock block) {
  const auto answered = [file, block, queue = downloadQueue()](const auto&, const Error& error) {
    if (ZelvarErrorMessage::isGone(error)) base::shared<ZelvarSDK>()->cloudChanged();
    if (block) queue.async([=] { block(file, error); });
  };
  const auto& cloud = base::shared<ZelvarSDK>();
  if (!file->isShare()) return cloud->checkDownloadFile(file, type, answered);
  cloud->downloadShareAlbumFile(file, file->shareCreaterUin(), file->shareRootDirKey(), type,
                                answered);
}

bool ZVDownloadUtil::isValid(const RequestPtr& request) const {
  return downloadFiles_.value(request->file->fid()) == request;
}

void ZVDownloadUtil::linkArrived(const RequestPtr& request, const Error& error) {
  if (!isValid(request)) return;
  if (error) return complete(request, {}, error);
  if (ZVUtil::freeDiskSpace() < missingSize(*request->file)) {
    return complete(request, {}, kDiskIsFull);
  }
  transfer(request);
  watchProgress(request);
}

void ZVDownloadUtil::transfer(const RequestPtr& request) {
  const auto self = shared_from_this();
  // Link and cookie belong together, whoever else checks the same file meanwhile.
  const ZelvarFilePtr file = copyOf(*request->file);
  const auto ended = [=, startMs = base::clock().monotonicMs()](
                         const QVariant& path, const auto&, const Error& error, const QString& ip) {
    self->transferEnded(request, path.toString(), error);
    const int64_t milliseconds = base::clock().monotonicMs() - startMs;
    // Behind the start of the next download.
    self->queue_.async([=, code = error.code] {
      TZNewUploadReportModel report = reportOf(*file);
      report.errCode = code;
      report.serverIp = ip;
      report.milliseconds = milliseconds;
      UMLogger::reportlogV2(report);
    });
  };
  request->key = downloadKey(*file);
  const auto check = std::make_shared<ContentCheckResponseOperation>(
      static_cast<int64_t>(file->size()), file->sha());
  downloadUtilInstance_->requestWithURL(
      {.url = file->downloadUrl(),
       .key = request->key,
       .size = static_cast<int64_t>(file->size()),
       .header = [file] { return downloadRequestHeaders(*file); },
       .operation = std::make_shared<CacheResponseOperation>(check),
       .completion = ended});
}

void ZVDownloadUtil::transferEnded(const RequestPtr& request, const QString& path,
                                   const Error& error) {
  const bool isRefusedByDisk =
      error.domain == kDownloadErrorDomain && error.code == kDownloadNotStored;
  if (isRefusedByDisk) return complete(request, {}, kDiskIsFull);
  const bool isOther = error.details.value(kOtherContentKey).toBool();
  if (!isOther || request->isRefreshed || !isValid(request)) return complete(request, path, error);
  request->key = {};
  askForVersion(request, error);
}

/// Either a network has answered in the server's place, or somebody has edited the file since it
/// was listed: then its record is brought up to date, and what is in the cloud now is fetched.
void ZVDownloadUtil::askForVersion(const RequestPtr& request, const Error& error) {
  const auto answered = [=, self = shared_from_this()](const ZelvarFilePtr& now) {
    self->queue_.async([=] {
      if (!self->isValid(request)) return;
      const bool isNew = now && !now->sha().isEmpty() && now->sha() != request->file->sha();
      if (!isNew) return self->complete(request, {}, error);
      request->isRefreshed = true;
      request->file->setSha(now->sha());
      request->file->setSize(now->size());
      self->transfer(request);
    });
  };
  const auto& cloud = base::shared<ZelvarSDK>();
  const ZelvarFilePtr& file = request->file;
  if (!file->isShare()) {
    return cloud->fetchFileInfo({file}, [answered](const ZelvarFileList& files, const Error&) {
      answered(files.value(0));
    });
  }
  cloud->fetchShareAlbumFile(
      file->fid(), file->pdirkey(), file->shareCreaterUin(), file->shareRootDirKey(),
      [answered](const ZelvarFilePtr& now, bool, bool finished, const Error&) {
        if (finished) answered(now);
      });
}

/// By the size of the partial file: for reports of its own the engine would copy every piece.
void ZVDownloadUtil::watchProgress(const RequestPtr& request) {
  if (!isValid(request)) return;
  request->tellProgress(tempFileSize(*request->file));
  queue_.after(kProgressIntervalSeconds,
               [self = shared_from_this(), request] { self->watchProgress(request); });
}

void ZVDownloadUtil::complete(const RequestPtr& request, const QString& path, const Error& error) {
  if (isValid(request)) downloadFiles_.remove(request->file->fid());
  if (!error) request->tellProgress(platform::files::size(path));
  request->progresses.clear();
  for (const Completion& completion : std::exchange(request->completions, {})) {
    completion(path, error);
  }
}

QMap<QString, QString> ZVDownloadUtil::downloadRequestHeaders(const ZelvarFile& file) {
  if (file.cookieName().isEmpty() || file.cookieValue().isEmpty()) {
    platform::logError(kModuleNone, "文件cookie数据异常！");
  }
  const QString host = platform::Url(file.downloadUrl()).host();
  return {{"Accept", "*/*"},
          {"User-Agent", CloudDeviceManager::appUserAgent()},
          {"Accept-Language", "zh-CN"},
          {"Referer", platform::deploymentText("web.origin") + '/'},
          {"Charset", "UTF-8"},
          {"Proxy-Connection", "Keep-Alive"},
          {"Content-Length", "0"},
          {"Host", host.isNull() ? "" : host},
          {"Cookie", file.cookieName() + '=' + file.cookieValue()},
          {"Range", QString("bytes=%1-").arg(tempFileSize(file))}};
}

int64_t ZVDownloadUtil::tempFileSize(const ZelvarFile& file) {
  return platform::files::size(DownloadKeyCache::sharedInstance().tempFile(downloadKey(file)));
}

uint64_t ZVDownloadUtil::missingSize(const ZelvarFile& file) {
  return file.size() - std::min(file.size(), static_cast<uint64_t>(tempFileSize(file)));
}

bool ZVDownloadUtil::isDownloading(const ZelvarFile& file) {
  bool found = false;
  downloadQueue().sync([&] { found = sharedInstance()->downloadFiles_.contains(file.fid()); });
  return found;
}

ZelvarFileList ZVDownloadUtil::downloadList() {
  ZelvarFileList files;
  downloadQueue().sync([&] {
    for (const RequestPtr& request : sharedInstance()->downloadFiles_) files << request->file;
  });
  return files;
}

void ZVDownloadUtil::cancel(const ZelvarFile& file) {
  downloadQueue().sync([&] { sharedInstance()->stop(file.fid()); });
}

void ZVDownloadUtil::cancelAllFiles() {
  downloadQueue().sync([] {
    const auto& self = sharedInstance();
    self->nextLinks_.clear();
    for (const QString& fid : self->downloadFiles_.keys()) self->stop(fid);
  });
}

void ZVDownloadUtil::stop(const QString& fid) {
  const RequestPtr request = downloadFiles_.take(fid);
  if (request) downloadUtilInstance_->cancelRequestWithKey(request->key);
}
