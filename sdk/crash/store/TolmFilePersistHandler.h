#pragma once

#include <filesystem>
#include <functional>
#include <memory>

#include "base/FieldList.h"
#include "sdk/crash/CrashSafeMutex.h"
#include "sdk/crash/store/TolmExpObj.h"

/// The index entry of one stored report.
struct TolmCrashMetaData {
  std::string file;
  int64_t time = 0;
  /// Holds occurrences that the server hasn't heard of.
  bool hasNew = true;
  bool uplaoded = false;

  static constexpr auto fields() {
    using S = TolmCrashMetaData;
    return base::fieldList(tolm::required(0, &S::file), tolm::required(1, &S::time),
                           tolm::required(2, &S::hasNew), tolm::required(3, &S::uplaoded));
  }
};

/// What the crash reporter carries from one run to the next: a file for each report, their index,
/// the usage summaries and the server's strategy. Every operation first loads what is there, and
/// every file is replaced in one step. Any thread.
class TolmFilePersistHandler {
 public:
  static const std::shared_ptr<TolmFilePersistHandler>& sharedInstance();
  TolmFilePersistHandler();

  /// Nothing is moved.
  bool changeDbPath(const std::filesystem::path& folder);
  /// After an update of the app it drops the reports and summaries of the old version.
  void loadAllDatas();

  std::optional<tolm::Strategy> loadCommonStrategyFile();
  void saveCommonStrategy(const tolm::Strategy& strategy);

  bool hasCrash();
  /// Takes the place of a report with the same hash.
  bool saveOneCrash(const TolmExpObj& crash);
  /// Rewrites a stored report; without a flag its state of upload stays.
  bool updateOneCrash(const TolmExpObj& crash, std::optional<bool> uplaoded = std::nullopt);
  std::optional<TolmExpObj> getLatestCrash();
  std::optional<TolmExpObj> getCrashWithMd5(const std::string& hash);
  std::vector<TolmExpObj> getAllCrashed(size_t most);
  /// Those never uploaded, and those of earlier days with new occurrences.
  std::vector<TolmExpObj> getCrashesNeedUpload(size_t most);
  /// Those of earlier days without new occurrences.
  std::vector<TolmExpObj> getCrashesNeedDel();
  void deleteCrashes(const std::vector<TolmExpObj>& crashes);
  /// The server has this report: deletes it, or keeps it so that repeats merge into it. A repeat
  /// that has taken its place during the upload stays as it is.
  void crashArrived(TolmExpObj crash, bool keepsForMerging);
  /// Removes report files that the index doesn't name.
  void deleteAllInvalidCrashes();

  /// Kept in memory until persistAllUserInfoDatas().
  void saveOneData(const tolm::SummaryInfo& summary);
  void deleteDatas(const std::vector<tolm::SummaryInfo>& summaries);
  std::vector<tolm::SummaryInfo> getAllDatas();
  void persistAllUserInfoDatas();

 private:
  struct Index {
    std::map<std::string, TolmCrashMetaData> byHash;
    static constexpr auto fields() { return base::fieldList(tolm::required(0, &Index::byHash)); }
  };
  struct Summaries {
    std::vector<tolm::SummaryInfo> list;
    static constexpr auto fields() { return base::fieldList(tolm::required(0, &Summaries::list)); }
  };
  using Choice = std::function<bool(const std::string& hash, const TolmCrashMetaData&)>;

  /// Takes the lock and loads.
  std::unique_lock<tolm::CrashSafeMutex> access();
  /// Entries whose file is damaged are dropped on the way.
  std::vector<TolmExpObj> readCrashes(size_t most, const Choice& isChosen);
  bool writeCrash(const TolmExpObj& crash, const TolmCrashMetaData& entry);
  std::string freeFileName(const TolmExpObj& crash) const;
  void removeEntries(const std::vector<std::string>& hashes);
  void persistAllCrashMetaDatas();

  tolm::CrashSafeMutex mutex_;
  std::filesystem::path folder_;
  bool dataLoaded_ = false;
  bool strategyLoaded_ = false;
  bool summariesChanged_ = false;
  Index index_;
  Summaries summaries_;
  std::optional<tolm::Strategy> strategy_;
};
