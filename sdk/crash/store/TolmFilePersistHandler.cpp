#include "sdk/crash/store/TolmFilePersistHandler.h"

#include <algorithm>

#include "base/Files.h"
#include "base/Format.h"
#include "base/Log.h"
#include "base/Process.h"
#include "platform/foundation/files/Files.h"
#include "sdk/crash/TolmDeviceUtil.h"
#include "sdk/crash/TolmLog.h"
#include "sdk/crash/TolmModelBase.h"
#include "sdk/tagged/Packing.h"

namespace fs = std::filesystem;

namespace {

const std::string kCrashPrefix = ".crash_";
const std::string kIndexFile = ".crash_meta.data";
const std::string kSummariesFile = ".user_info.data";
const std::string kStrategyFile = ".new_strategy.data";
constexpr size_t kAll = SIZE_MAX;

template <class Package>
std::optional<Package> read(const fs::path& path) {
  const auto bytes = base::readFile(path);
  return bytes ? qelkel::unpack<Package>(*bytes) : std::nullopt;
}

template <class Package>
bool write(const fs::path& path, const Package& package) {
  return base::replaceFile(path, qelkel::pack(package), base::Durable::process);
}

void removeFile(const fs::path& path) {
  std::error_code error;
  fs::remove(path, error);
  if (error) tolm::logError("clean crash file " + path.string() + " failed " + error.message());
}

}  // namespace

const std::shared_ptr<TolmFilePersistHandler>& TolmFilePersistHandler::sharedInstance() {
  return base::shared<TolmFilePersistHandler>();
}

TolmFilePersistHandler::TolmFilePersistHandler()
    : folder_(TolmModelBase::getDefualtAnaModel()->folder) {}

bool TolmFilePersistHandler::changeDbPath(const fs::path& folder) {
  if (folder.empty() || !platform::files::createFolder(QString::fromStdString(folder))) {
    tolm::logError("error reset db path");
    return false;
  }
  tolm::logInfo("**reset default crash data path " + folder.string() + " ");
  std::lock_guard lock(mutex_);
  folder_ = folder;
  dataLoaded_ = false;
  return true;
}

void TolmFilePersistHandler::loadAllDatas() {
  std::lock_guard lock(mutex_);
  if (std::exchange(dataLoaded_, true)) return;
  if (TolmModelBase::getDefualtAnaModel()->isVersionChanged()) {
    tolm::logInfo("clean old version userinfo and crashes");
    removeFile(folder_ / kSummariesFile);
    removeFile(folder_ / kIndexFile);
    index_ = {};
    return deleteAllInvalidCrashes();
  }
  summaries_ = read<Summaries>(folder_ / kSummariesFile).value_or(Summaries());
  index_ = read<Index>(folder_ / kIndexFile).value_or(Index());
  tolm::logInfo(base::format("**TOLM File Persist**LOADED %zu userinfos", summaries_.list.size()));
  tolm::logInfo(base::format("**TOLM File Persist**LOADED %zu crashes", index_.byHash.size()));
}

std::unique_lock<tolm::CrashSafeMutex> TolmFilePersistHandler::access() {
  std::unique_lock lock(mutex_);
  loadAllDatas();
  return lock;
}

std::optional<tolm::Strategy> TolmFilePersistHandler::loadCommonStrategyFile() {
  std::lock_guard lock(mutex_);
  if (std::exchange(strategyLoaded_, true)) return strategy_;
  if (const auto bytes = base::readFile(folder_ / kStrategyFile)) {
    strategy_ = qelkel::unpack<tolm::Strategy>(*bytes);
    if (!strategy_) tolm::logError("load tolm strategy failed");
  }
  return strategy_;
}

void TolmFilePersistHandler::saveCommonStrategy(const tolm::Strategy& strategy) {
  std::lock_guard lock(mutex_);
  strategy_ = strategy;
  strategyLoaded_ = true;
  write(folder_ / kStrategyFile, strategy) ? tolm::logInfo("saved common strategy ")
                                           : tolm::logWarning("fail to save common strategy");
}

bool TolmFilePersistHandler::hasCrash() {
  const auto lock = access();
  return !index_.byHash.empty();
}

bool TolmFilePersistHandler::saveOneCrash(const TolmExpObj& crash) {
  const auto lock = access();
  const auto known = index_.byHash.find(crash.hash);
  const std::string file = known != index_.byHash.end() ? known->second.file : freeFileName(crash);
  return writeCrash(crash, {file, crash.time});
}

bool TolmFilePersistHandler::updateOneCrash(const TolmExpObj& crash, std::optional<bool> uplaoded) {
  const auto lock = access();
  const auto known = index_.byHash.find(crash.hash);
  if (known == index_.byHash.end()) {
    tolm::logError("error update crash for meta is nil");
    return false;
  }
  const bool isUploaded = uplaoded.value_or(known->second.uplaoded);
  // A report that has never been sent is new whatever its count, or tomorrow would delete it.
  const bool hasNew = crash.report.dcount != 0 || !isUploaded;
  return writeCrash(crash, {known->second.file, crash.time, hasNew, isUploaded});
}

bool TolmFilePersistHandler::writeCrash(const TolmExpObj& crash, const TolmCrashMetaData& entry) {
  const fs::path path = folder_ / entry.file;
  if (!write(path, crash)) {
    tolm::logError("**TOLM File Persist**failed sace crash to path " + path.string());
    return false;
  }
  index_.byHash[crash.hash] = entry;
  persistAllCrashMetaDatas();
  tolm::logInfo("**TOLM File Persist**SAVED one crash with uid " + crash.report.expUid +
                " and md5 " + crash.hash + " to path " + path.string());
  return true;
}

std::string TolmFilePersistHandler::freeFileName(const TolmExpObj& crash) const {
  const std::string stem =
      kCrashPrefix + TolmDeviceUtil::getFullTimeFileStrBy(crash.report.cashTime);
  std::string name = stem + ".data";
  std::error_code error;
  for (int number = 2; fs::exists(folder_ / name, error); ++number) {
    name = stem + "_" + std::to_string(number) + ".data";
  }
  return name;
}

void TolmFilePersistHandler::persistAllCrashMetaDatas() {
  if (!write(folder_ / kIndexFile, index_)) return tolm::logError("cannot write the crash index");
  tolm::logInfo(base::format("persistcrash meta data with count %zu", index_.byHash.size()));
}

std::vector<TolmExpObj> TolmFilePersistHandler::readCrashes(size_t most, const Choice& isChosen) {
  const auto lock = access();
  std::vector<TolmExpObj> crashes;
  std::vector<std::string> damaged;
  for (const auto& [hash, entry] : index_.byHash) {
    if (crashes.size() >= most) break;
    if (!isChosen(hash, entry)) continue;
    const auto bytes = base::readFile(folder_ / entry.file);
    if (!bytes) continue;
    if (auto crash = qelkel::unpack<TolmExpObj>(*bytes)) {
      crash->encLen = bytes->size();
      crashes.push_back(std::move(*crash));
    } else {
      damaged.push_back(hash);
    }
  }
  removeEntries(damaged);
  return crashes;
}

std::optional<TolmExpObj> TolmFilePersistHandler::getLatestCrash() {
  const auto lock = access();
  const auto latest = std::ranges::max_element(index_.byHash, {},
                                               [](const auto& entry) { return entry.second.time; });
  return latest == index_.byHash.end() ? std::nullopt : getCrashWithMd5(std::string(latest->first));
}

std::optional<TolmExpObj> TolmFilePersistHandler::getCrashWithMd5(const std::string& hash) {
  auto found = readCrashes(1, [&](const std::string& each, const auto&) { return each == hash; });
  return found.empty() ? std::nullopt : std::optional(std::move(found.front()));
}

std::vector<TolmExpObj> TolmFilePersistHandler::getAllCrashed(size_t most) {
  return readCrashes(most, [](const auto&, const auto&) { return true; });
}

std::vector<TolmExpObj> TolmFilePersistHandler::getCrashesNeedUpload(size_t most) {
  const int64_t today = TolmDeviceUtil::getTimeOfTodayStart();
  return readCrashes(most, [today](const auto&, const TolmCrashMetaData& entry) {
    return !entry.uplaoded || (entry.time < today && entry.hasNew);
  });
}

std::vector<TolmExpObj> TolmFilePersistHandler::getCrashesNeedDel() {
  const int64_t today = TolmDeviceUtil::getTimeOfTodayStart();
  return readCrashes(kAll, [today](const auto&, const TolmCrashMetaData& entry) {
    return !entry.hasNew && entry.time < today;
  });
}

void TolmFilePersistHandler::deleteCrashes(const std::vector<TolmExpObj>& crashes) {
  std::vector<std::string> hashes;
  for (const TolmExpObj& crash : crashes) hashes.push_back(crash.hash);
  const auto lock = access();
  removeEntries(hashes);
}

void TolmFilePersistHandler::crashArrived(TolmExpObj crash, bool keepsForMerging) {
  const auto lock = access();
  const auto stored = getCrashWithMd5(crash.hash);
  if (!stored || stored->report.expUid != crash.report.expUid) return;
  if (!keepsForMerging) return removeEntries({crash.hash});
  crash.report.dcount = 0;
  updateOneCrash(crash, true);
}

void TolmFilePersistHandler::removeEntries(const std::vector<std::string>& hashes) {
  for (const std::string& hash : hashes) {
    tolm::logInfo("deleta one crash " + hash);
    if (const auto entry = index_.byHash.extract(hash)) {
      removeFile(folder_ / entry.mapped().file);
    } else {
      tolm::logError("faield delete crash with hash " + hash);
    }
  }
  if (!hashes.empty()) persistAllCrashMetaDatas();
}

void TolmFilePersistHandler::deleteAllInvalidCrashes() {
  const auto lock = access();
  for (const QString& listed : platform::files::list(QString::fromStdString(folder_))) {
    const std::string name = listed.toStdString();
    const auto isNamed = [&](const auto& entry) { return entry.second.file == name; };
    if (!name.starts_with(kCrashPrefix) || name == kIndexFile) continue;
    if (std::ranges::any_of(index_.byHash, isNamed)) continue;
    tolm::logInfo("delete invalid crash file " + name);
    removeFile(folder_ / name);
  }
}

void TolmFilePersistHandler::saveOneData(const tolm::SummaryInfo& summary) {
  const auto lock = access();
  summaries_.list.push_back(summary);
  summariesChanged_ = true;
}

void TolmFilePersistHandler::deleteDatas(const std::vector<tolm::SummaryInfo>& summaries) {
  const auto lock = access();
  for (const tolm::SummaryInfo& summary : summaries) std::erase(summaries_.list, summary);
  summariesChanged_ = true;
  persistAllUserInfoDatas();
}

std::vector<tolm::SummaryInfo> TolmFilePersistHandler::getAllDatas() {
  const auto lock = access();
  return summaries_.list;
}

void TolmFilePersistHandler::persistAllUserInfoDatas() {
  const auto lock = access();
  if (!summariesChanged_ || !write(folder_ / kSummariesFile, summaries_)) return;
  summariesChanged_ = false;
  tolm::logInfo(base::format("persist userinfo data with count %zu", summaries_.list.size()));
}
