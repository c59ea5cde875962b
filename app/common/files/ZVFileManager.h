#pragma once

#include <QSet>
#include <QString>
#include <QVariantMap>
#include <optional>

#include "platform/foundation/records/Archive.h"

/// Knows where the app keeps its own files, and loads and stores the small objects that lie one per
/// file. Files of a user carry the number of whoever is signed in at the time of the call. Nothing
/// here raises: what cannot be read is null, what cannot be written is false, and logged. Any
/// thread; the calls touch the disk.
class ZVFileManager {
 public:
  /// Ends with a slash.
  static QString pathOfCacheRoot();
  static QString creatpathIfNotExist(const QString& path);
  static QString lazyGetPathWithName(const QString& folder);
  static QString pathOfStorageObjectWithFolderName(const QString& folder, const QString& file,
                                                   bool associationUin);

  /// Records are only made of the classes named.
  template <class... Records>
  static QVariant loadObjectFromObjectPath(const QString& path) {
    const auto bytes = readArchive(path);
    return bytes ? platform::Archive::read<Records...>(*bytes) : QVariant();
  }
  static bool storageObject(const QVariant& object, const QString& path);
  static bool removeObjectAtPath(const QString& path);
  /// Also takes the text of a file link.
  static bool removeFileWithPath(const QString& path);
  static bool cleanAllStorageData();
  static int64_t totalCacheSize();

  /// Place names by key.
  template <class Place>
  static QVariantMap poiLocalStorageDictionary() {
    return load<Place>(kPlaces).toMap();
  }
  static bool storagePOICache(const QVariantMap& places) { return store(places, kPlaces); }
  static bool removePOICache() { return removeObjectAtPath(pathOf(kPlaces)); }

  /// What the backup knows to be in the cloud. None when never stored. It names the user, since it
  /// also writes with a delay.
  using TextSet = std::optional<QSet<QString>>;
  static TextSet fastFiltersLocalStorage(int64_t uin) { return loadSet(pathOf(kFastFilters, uin)); }
  /// An empty set needs no room, so that a full disk cannot bring back what has to be forgotten.
  static bool storagefastFilters(const QSet<QString>& filters, int64_t uin);
  static TextSet assetsIdsLocalStorage(int64_t uin) { return loadSet(pathOf(kAssetIds, uin)); }
  static bool storageAssetsIds(const TextSet& ids, int64_t uin) {
    return storeSet(ids, pathOf(kAssetIds, uin));
  }
  static TextSet assetIdsAndSizeLocalStorage(int64_t uin) {
    return loadSet(pathOf(kAssetIdsAndSizes, uin));
  }
  static bool storageAssetIdsAndSize(const TextSet& ids, int64_t uin) {
    return storeSet(ids, pathOf(kAssetIdsAndSizes, uin));
  }
  template <class Asset>
  static QList<std::shared_ptr<Asset>> successAssetItemsLocalStorage(int64_t uin) {
    return loadList<Asset>(pathOf(kBackedUpAssets, uin));
  }
  template <class Asset>
  static bool storageSuccessAssetItems(const QList<std::shared_ptr<Asset>>& items, int64_t uin) {
    return storeList(items, pathOf(kBackedUpAssets, uin));
  }
  /// Those that came after the whole list was stored.
  template <class Asset>
  static QList<std::shared_ptr<Asset>> newSuccessAssetItemsLocalStorage(int64_t uin) {
    return loadList<Asset>(pathOf(kNewBackedUpAssets, uin));
  }
  template <class Asset>
  static bool storageNewSuccessAssetItems(const QList<std::shared_ptr<Asset>>& items, int64_t uin) {
    return storeList(items, pathOf(kNewBackedUpAssets, uin));
  }

  /// Users who have signed in on this phone, the newest first.
  template <class User>
  static QList<std::shared_ptr<User>> loginHistory() {
    return loadList<User>(pathOf(kLoginHistory));
  }
  template <class User>
  static bool storageLoginHistory(const QList<std::shared_ptr<User>>& users) {
    return storeList(users, pathOf(kLoginHistory));
  }

  /// Cloud folders chosen for files from other apps.
  template <class Folder>
  static QList<std::shared_ptr<Folder>> openInFileDirs() {
    return loadList<Folder>(pathOf(kOpenInFolders));
  }
  template <class Folder>
  static bool storageOpenInFileDirs(const QList<std::shared_ptr<Folder>>& folders) {
    return storeList(folders, pathOf(kOpenInFolders));
  }

  template <class Policy>
  static std::shared_ptr<Policy> splashPolicyObjectLocalStorage() {
    return loadRecord<Policy>(kSplashPolicy);
  }
  static bool storageSplashPolicyObject(const platform::RecordPtr& policy) {
    return storeRecord(policy, kSplashPolicy);
  }
  /// The splash pictures beside it go as well.
  static bool removeSplashPolicyCache();

  template <class Policy>
  static std::shared_ptr<Policy> ratingPolicy() {
    return loadRecord<Policy>(kRatingPolicy);
  }
  static bool storageRatingPolicy(const platform::RecordPtr& policy) {
    return storeRecord(policy, kRatingPolicy);
  }
  static bool removeRatingPolicyCache() { return removeObjectAtPath(pathOf(kRatingPolicy)); }

  /// Seconds by video.
  static QVariantMap playbackTimePlistLocalStoreage() { return load<>(kPlaybackTimes).toMap(); }
  static bool storagePlaybackTimeDict(const QVariantMap& times) {
    return store(times, kPlaybackTimes);
  }

  template <class Folder>
  static QVariantMap shareDocReadGroupsDict() {
    return load<Folder>(kUnreadGroups).toMap();
  }
  static bool storageShareDocReaderGroupsDict(const QVariantMap& groups) {
    return store(groups, kUnreadGroups);
  }

  template <class Config>
  static std::shared_ptr<Config> cloudConfig() {
    return loadRecord<Config>(kCloudConfig);
  }
  static bool storageCloudConfig(const platform::RecordPtr& config) {
    return storeRecord(config, kCloudConfig);
  }

  /// Folders, made on demand.
  static QString openInCacheDir() { return lazyGetPathWithName("OpenIn"); }
  /// Deletes the copy that was made of another app's file; any other path stays.
  static void removeOpenInCopy(const QString& path);
  static QString splashScreenPath() { return lazyGetPathWithName("SplashScreen"); }
  static QString compressCachePath() { return lazyGetPathWithName("Compress"); }
  static platform::Url outputUrlWithFileId(const QString& fileId);
  static QString registContextLocalPath() { return pathOfCacheRoot(); }

  /// Names of key-value stores.
  static QString uploadTaskDBName();
  static QStringList uploadTaskDBNamesOfAllUsers();
  static QString downloadTaskDBName();
  static QString noteTaskDBName();
  static QStringList noteTaskDBNamesOfAllUsers();
  static QString backupDBName(int64_t uin) { return QString("taskdb/%1/backup.db").arg(uin); }
  static QString uploadLinkDBName() { return "taskdb/all/uploadlink.db"; }
  static QString previewFileDBName();
  static QString universalDBName();

 private:
  struct Place {
    const char* folder;
    const char* file;
    bool ofUser;
  };
  static constexpr Place kPlaces{nullptr, "poi.data", false};
  static constexpr Place kFastFilters{"Filter", "filterBinaryList.bin", true};
  static constexpr Place kAssetIds{"Filter", "IdsBinaryName.bin", true};
  static constexpr Place kAssetIdsAndSizes{"Filter", "IdsAndSizeBinaryName.bin", true};
  static constexpr Place kBackedUpAssets{"Backup", "BackupSuccess.bin", true};
  static constexpr Place kNewBackedUpAssets{"Backup", "BackupSuccessNew.bin", true};
  static constexpr Place kLoginHistory{"Pelvorn", "Pelvorn.tmp", false};
  static constexpr Place kOpenInFolders{"OpenIn", "OpenInHistoryName.bin", true};
  static constexpr Place kSplashPolicy{"SplashScreen", "SplashScreenPolicy_v5.0.policy", false};
  static constexpr Place kRatingPolicy{"RatingFolderName", "RatingFileName_5.0", false};
  static constexpr Place kPlaybackTimes{"PlayBack", "PlaybackTime.Plist", true};
  static constexpr Place kUnreadGroups{"ShareDoc", "UnReaderGroups.Dict", true};
  static constexpr Place kCloudConfig{nullptr, "ConfigBinaray.data", false};

  static QString pathOf(const Place& place) {
    return pathOfStorageObjectWithFolderName(place.folder, place.file, place.ofUser);
  }
  static QString pathOf(const Place& place, int64_t uin);
  static std::optional<QByteArray> readArchive(const QString& path);

  template <class... Records>
  static QVariant load(const Place& place) {
    return loadObjectFromObjectPath<Records...>(pathOf(place));
  }
  static bool store(const QVariant& object, const Place& place) {
    return storageObject(object, pathOf(place));
  }
  static TextSet loadSet(const QString& path);
  static bool storeSet(const TextSet& set, const QString& path);

  template <class T>
  static std::shared_ptr<T> loadRecord(const Place& place) {
    return platform::FieldValue<std::shared_ptr<T>>::fromVariant(load<T>(place));
  }
  static bool storeRecord(const platform::RecordPtr& record, const Place& place) {
    return store(record ? QVariant::fromValue(record) : QVariant(), place);
  }
  template <class T>
  static QList<std::shared_ptr<T>> loadList(const QString& path) {
    return platform::FieldValue<QList<std::shared_ptr<T>>>::fromVariant(
        loadObjectFromObjectPath<T>(path));
  }
  template <class T>
  static bool storeList(const QList<std::shared_ptr<T>>& records, const QString& path) {
    QVariantList list;
    for (const auto& record : records) list << QVariant::fromValue<platform::RecordPtr>(record);
    return storageObject(list, path);
  }
};
