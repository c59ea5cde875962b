#pragma once

#include <QHash>
#include <QMap>
#include <QSet>
#include <QStringList>
#include <QVariantMap>
#include <functional>

#include "platform/foundation/Error.h"
#include "platform/foundation/records/Settable.h"
#include "sdk/cloud/facade/ZelvarSDKContext.h"
#include "sdk/cloud/model/ModelTypes.h"
#include "sdk/cloud/model/ZelvarErrorDomain.h"
#include "sdk/cloud/net/CloudLists.h"

/// The phone knows some lists otherwise than before, whoever has changed them. The object is a
/// CloudLists. On the main thread.
inline const QString kListsChangedNotification = QStringLiteral("__kListsChangedNotification__");
/// This phone has changed something in the cloud, or may have: perhaps only the response was lost.
/// Whoever shows a list asks for its news. On the main thread.
inline const QString kCloudChangedNotification = QStringLiteral("__kCloudChangedNotification__");

/// Where a list comes from.
enum class ZelvarDataFrom { memory = 0, database = 1, network = 2 };

/// The category that joins both.
inline constexpr int kPicturesAndVideos = 24;

/// The one object through which the app reaches the cloud: base::shared<ZelvarSDK>(). Any thread.
///
/// A request returns at once, can't be cancelled, and answers through its block:
/// - on the thread that has the result, never hopping to the main queue: the caller's own (before
///   the method returns), the cache's worker or the transport's queue. A slow block delays others.
/// - once, unless the method says otherwise. Lists that come several times come whole each time,
///   and an error is the last call.
/// - with null, empty, 0 and false beside an error, unless the method says otherwise.
/// An error's code is the service's, the transport's, or the SDK's own: -1 the cache failed,
/// -2 nobody is signed in, -4 not encoded, -5 not decoded.
/// With an empty block the request is made all the same, but no model is changed.
///
/// Nobody knows whether a request was done whose response is lost. A person may then try again:
/// where a method takes a `requestName`, the service does equal requests of that name once, and
/// answers the later ones as the first.
class ZelvarSDK {
 public:
  using Error = platform::Error;
  /// The results, then the error.
  template <class... Results>
  using Block = std::function<void(Results..., Error error)>;
  using StatusBlock = Block<>;
  /// First from the phone, then as finished from the service. An error is finished too.
  template <class... Results>
  using SyncBlock = std::function<void(Results..., bool finished, Error error)>;
  /// More: there is more to ask for. Finished: the last call of this request. With an error both
  /// are true; the list from memory, which comes first, has more and is not finished.
  template <class List>
  using PageBlock =
      std::function<void(List list, bool more, bool finished, ZelvarDataFrom source, Error error)>;

  using ContextSlot = platform::Settable<std::weak_ptr<ZelvarSDKContext>>;

  ZelvarSDK();

  /// Held weakly. Until it is set nobody is signed in.
  void setContext(std::weak_ptr<ZelvarSDKContext> context) { context_->set(std::move(context)); }
  std::shared_ptr<ZelvarSDKContext> context() const { return context_->get().lock(); }
  /// At logout: forgets everything of the user.
  void reset();
  static QString newRequestName();

  // ---- Answered directly. The look-ups wait for the cache.

  static QString getThumbURL(const ZelvarFile& file, int64_t size);
  /// Null when the cache does not know it.
  ZelvarDirPtr getDir(const QByteArray& dirkey);
  ZelvarDirPtr getShareAlbumDir(const QByteArray& dirkey);
  /// The ancestors that the cache knows, the farthest first, and then the directory itself.
  ZelvarDirList getDirFullParent(const QByteArray& dirkey);
  ZelvarDirList getShareAlbumDirFullParent(const QByteArray& dirkey);

  // ---- News. A page that shows a list observes the two notifications above.

  /// Brings these lists up to date. What the cloud knows otherwise than the phone ends in
  /// kListsChangedNotification. The block is called once for each list that has to be asked for.
  void refresh(const CloudLists& lists, StatusBlock block);
  /// For changes that don't pass through this object: those of the phone's own part of a list, and
  /// those of the cloud, such as a finished upload.
  void listsChanged(const CloudLists& lists);
  void cloudChanged();

  // ---- Directories.

  using ListingBlock = std::function<void(ZelvarDirList dirs, ZelvarFileList files, bool finished,
                                          ZelvarDataFrom source, Error error)>;
  using WalkBlock = std::function<void(QByteArray dirkey, ZelvarDirList dirs, ZelvarFileList files,
                                       bool finished, ZelvarDataFrom source, Error error)>;

  /// At once from memory, then from the cache, after each page of changes, and once as finished.
  void fetchDirFileList(const QByteArray& dirkey, ListingBlock block);
  /// Brings the whole tree up to date and reports each directory. A second walk gets -1.
  void fetchDirFileListRecursively(const QByteArray& dirkey, WalkBlock block);
  /// The new directory comes without its parent's key.
  void createDir(const QByteArray& pdirkey, const QString& name, Block<ZelvarDirPtr> block);
  void deleteDir(const ZelvarDirList& dirs, const ZelvarFileList& files, StatusBlock block);
  void moveDir(const ZelvarDirList& dirs, const ZelvarFileList& files, const QByteArray& fromDir,
               const QByteArray& toDir, StatusBlock block);
  /// Gives the first the name of the second.
  void modifyDir(const ZelvarDirPtr& dir, const ZelvarDirPtr& toDir, StatusBlock block);
  void modifyFile(const ZelvarFilePtr& file, const ZelvarFilePtr& toFile, StatusBlock block);
  /// On success the given models carry the new state.
  void starFile(const ZelvarFileList& files, bool star, StatusBlock block);

  // ---- Files by category (1 to 5, or kPicturesAndVideos), in no order.

  /// One more page; a refresh follows the service's changes instead.
  void fetchFileList(bool refresh, int fileType, PageBlock<ZelvarFileList> block);
  /// All of them. Callers that ask at the same time share one request.
  void fetchFileListRecursively(int fileType, PageBlock<ZelvarFileList> block);
  void fetchStarFileList(PageBlock<ZelvarFileList> block);
  /// "seconds+size" of each picture and video that is new since the last run, page by page. Fails
  /// with kVersionLost when the service has lost some of them; the next run begins anew.
  void fetchPicVideoInfo(std::function<void(QSet<QString> keys, bool finished, Error)> block);
  static const int kVersionLost;
  void fetchFileInfo(const ZelvarFileList& files, Block<ZelvarFileList> block);
  void fetchStarInfo(const ZelvarFileList& files, Block<ZelvarFileList> block);
  void fetchEXIFInfo(const ZelvarFileList& files, Block<ZelvarEXIFList> block);
  /// Directories, then files, then notes of the cache. What was found comes also with an error.
  void searchFromDB(const QString& keyword, uint32_t dirCount, uint32_t fileCount,
                    uint32_t noteCount, Block<ZelvarItemList> block);

  // ---- Before a transfer. The response is written into the given file, which the block gets back.

  /// With an error the block gets the file too, unchanged.
  void checkUploadFile(const ZelvarFilePtr& file, Block<ZelvarFilePtr> block);
  void checkBackupFile(const ZelvarFilePtr& file, bool isAuto, Block<ZelvarFilePtr> block);
  void checkDownloadFile(const ZelvarFilePtr& file, int64_t type, Block<ZelvarFilePtr> block);
  void checkDownloadFile(const ZelvarFilePtr& file, Block<ZelvarFilePtr> block);
  /// The address of a file that somebody shares by a link.
  void checkDownloadShareFile(const ZelvarFilePtr& file, const QString& shareKey,
                              Block<QString> block);
  /// The preview's server: those of "cookie", "ip", "port", "dns", "key" and "sha" that were sent.
  void checkPreviewFile(const ZelvarFilePtr& file, Block<QVariantMap> block);

  // ---- Links and other clouds.

  /// Makes a link. Notes may be among the files.
  void checkShareDir(const ZelvarDirList& dirs, const ZelvarFileList& files, Block<QString> block);
  void saveShareData(const QString& shareKey, const QByteArray& dstDirkey, StatusBlock block);
  void copyFromOtherCloud(uint32_t appid, uint64_t fromUin, const QByteArray& fromSrc,
                          const ZelvarFilePtr& file, const QByteArray& toDir, StatusBlock block);
  void copyToOtherCloud(const ZelvarFilePtr& file, uint32_t toAppid, uint64_t toUin,
                        const QByteArray& toDst, StatusBlock block);

  // ---- Account, settings, office documents, activities.

  /// The groups of fetchUserConfig, to be joined with |.
  enum UserConfigGroup { syncSwitch = 0x2, dailyTraffic = 0x8 };
  using Texts = QMap<QString, QString>;

  void fetchUserInfo(Block<ZelvarUserPtr, ZelvarDataFrom> block);
  /// From now on every request is made for this organisation; 0 leads back.
  void fetchGroupInfo(int64_t groupId, Block<ZelvarOrganizationPtr, ZelvarDataFrom> block);
  void fetchCloudConfig(Block<ZelvarCloudConfigPtr> block);
  void fetchUserConfig(int64_t groups, Block<ZelvarUserConfigPtr> block);
  /// Small texts that the service keeps for the user. The second hands back what it was given.
  void fetchCloudStorage(const QStringList& keys, Block<Texts> block);
  void setCloudStorage(const Texts& values, Block<Texts> block);
  void fetchOfficeAuthCode(const QString& text, Block<QString> block);
  /// The delay is in milliseconds, until the preview should be loaded again.
  void fetchNewOfficeFileInfo(
      const ZelvarFilePtr& file, const QString& appid,
      std::function<void(ZelvarFilePtr file, bool updated, uint32_t delay, Error)> block);
  void fetchGxLoginTicketWithOpenID(
      const QString& openID, uint64_t uin,
      std::function<void(QByteArray ticket, int64_t keyType, Error)> block);
  void userFeedBack(const QString& text, Block<QString> block);
  /// Either is null when there is none.
  void fetchActivity(Block<ZelvarActivityPtr, ZelvarYellowBarActivityPtr> block);
  void fetchActivityRedDot(Block<bool> block);
  void setActivityRedDot(StatusBlock block);

  // ---- The separate access password: digests go in, a signature comes out.

  void queryPassword(Block<bool> block);
  void addPassword(const QByteArray& digest, Block<QByteArray> block);
  void deletePassword(const QByteArray& digest, bool force, StatusBlock block);
  void modifyPassword(const QByteArray& digest, const QByteArray& newDigest,
                      Block<QByteArray> block);
  void verifyPassword(const QByteArray& digest, const QByteArray& signature,
                      Block<QByteArray> block);

  // ---- Places, tags and the search for pictures.

  /// One place for each position, an empty one where none is known.
  void fetchPOI(const ZelvarGPSList& positions, Block<ZelvarPOIList> block);
  void fetchNearbyPOI(const ZelvarGPSPtr& position, Block<ZelvarPOIList> block);
  void searchPOI(const QString& text, Block<ZelvarPOIList> block);
  void modifyPOI(const ZelvarPOIPtr& place, const ZelvarFileList& files, StatusBlock block);
  void fetchTagList(Block<ZelvarTagList, uint32_t> block);
  void searchImageByFeature(
      const QString& feature, int pageNum,
      std::function<void(ZelvarFileList files, bool finished, uint32_t count, Error)> block);

  // ---- The recycle bin.

  /// What came of each item, by file id and by directory key, in the domain "ZelvarSDK". An item
  /// that went well is listed too, with the code 0: test the code, not the error.
  using RecycleBlock = Block<QHash<QString, Error>, QHash<QByteArray, Error>>;

  void fetchRecycleList(uint32_t start, uint32_t count, bool reverseOrder,
                        std::function<void(ZelvarRecycleFileList files, ZelvarRecycleDirList dirs,
                                           bool finished, Error)>
                            block);
  void restoreRecycleFile(const ZelvarFileList& files, const ZelvarDirList& dirs,
                          RecycleBlock block);
  void clearRecycleFile(const ZelvarFileList& files, const ZelvarDirList& dirs, RecycleBlock block);
  /// Two counts of the items that are about to expire, then two of all items.
  void fetchRecycleNum(Block<uint64_t, uint64_t, uint64_t, uint64_t> block);

  // ---- Archives, updates, statistics, the shared clipboard.

  void decompressFile(const ZelvarFilePtr& archive, const ZelvarDirPtr& destDir, StatusBlock block,
                      const QString& requestName = {});
  /// The last number is the state: 1 or 3 running, 2 finished.
  void queryDecompress(const ZelvarFilePtr& archive,
                       Block<QByteArray, uint32_t, uint32_t, uint32_t, uint32_t> block);
  void checkUpdate(bool flag, bool jailBreak, const QString& systemVersion,
                   Block<ZelvarUpdateInfoPtr> block);
  /// Models that are no report rows are left out.
  void statisticsReport(const ZelvarModelList& rows, StatusBlock block);
  /// The messages that are newer than the version, and the service's version.
  void fetchClipBoard(int64_t version, Block<ZelvarClipBoardMsgList, int64_t> block);
  void addClipBoard(const ZelvarClipBoardMsgPtr& message, Block<int64_t> block,
                    const QString& requestName = {});

  // ---- Recent activity.

  /// Seconds: until the next check. With an error the flag is true.
  void checkFeedList(std::function<void(bool nothingNew, uint32_t seconds, Error)> block);
  void fetchFeedList(bool refresh, PageBlock<ZelvarFeedList> block);
  /// Directories, files and notes.
  void fetchFeedDetail(const QString& feedID, bool refresh, PageBlock<ZelvarItemList> block);
  /// The block gets what remains: of the feed, and of the entry's items.
  void deleteFeedList(const QStringList& feedIDs, Block<ZelvarFeedList> block);
  void deleteItemInFeed(const QString& feedID, const ZelvarFileList& files,
                        const ZelvarDirList& dirs, Block<ZelvarFeedList, ZelvarItemList> block);
  void notifyUserOperate(int operation, const ZelvarFileList& files, StatusBlock block);

  // ---- Notes.

  /// Writes id, address and fastFlag into the pictures. With an error they come back unchanged.
  void checkUploadNote(const ZelvarNotePicList& pictures, Block<ZelvarNotePicList> block);
  /// Under its id, or another if the service chooses ids itself. May be repeated. The new note
  /// comes without its body.
  void addNote(const ZelvarNotePtr& note, Block<ZelvarNotePtr> block);
  /// With an error the number is its code.
  void modifyNote(const ZelvarNotePtr& note, Block<uint64_t, QByteArray> block);
  /// One that has changed since its record was read stays, and says so in its result.
  void deleteNote(const ZelvarNoteList& notes, Block<ZelvarNoteRetList> block);
  void fetchNoteList(SyncBlock<ZelvarNoteList> block);
  void fetchNoteDetail(const QString& noteID, Block<ZelvarNotePtr> block);
  /// Of the list, once that is up to date: only what has changed since is transferred. Null when
  /// there is no such note any more.
  void fetchListedNote(const QString& noteID, Block<ZelvarNotePtr> block);
  void starNote(const QString& noteID, bool star, StatusBlock block);
  void fetchStarNoteList(Block<ZelvarNoteList> block);

  // ---- Groups of pictures.

  void fetchGroupList(Block<ZelvarGroupList> block);
  /// From the cache alone, the newest first.
  void fetchGroupImage(int64_t groupId, Block<ZelvarFileList> block);
  void createGroup(const QString& name,
                   std::function<void(int64_t groupId, QString name, Error)> block);
  void modifyGroup(int64_t groupId, const QString& srcName, const QString& dstName,
                   StatusBlock block);
  void setGroupCover(int64_t groupId, const QString& fileID, const QByteArray& pdirkey,
                     StatusBlock block);
  void movePicToGroup(const ZelvarFileList& pictures, uint64_t srcGroupID, uint64_t dstGroupID,
                      StatusBlock block);
  void deleteGroup(int64_t groupId, const QString& name, StatusBlock block);

  // ---- Shared albums. An album is named by its creator's number and the key of its root.

  /// Makes an invitation link.
  void inviteShareAlbum(const ZelvarDirPtr& album, uint64_t ownerUin, Block<QString> block);
  void joinShareAlbum(const QByteArray& dirkey, StatusBlock block);
  void leaveShareAlbum(const QByteArray& dirkey, StatusBlock block);
  void kickoffShareAlbum(const QByteArray& dirkey, uint64_t uin, StatusBlock block);
  void createShareAlbum(const QString& name, const QString& desc, int64_t type,
                        Block<ZelvarDirPtr> block, const QString& requestName = {});
  /// What is left empty stays as it is.
  void modifyShareAlbum(const QByteArray& dirkey, const QString& name, const QString& desc,
                        StatusBlock block);
  void deleteShareAlbum(const ZelvarDirPtr& album, uint64_t ownerUin, const QByteArray& rootDirkey,
                        StatusBlock block);
  void fetchShareAlbumList(SyncBlock<ZelvarDirList> block);
  /// The albums with news.
  void fetchShareAlbumRedDot(Block<ZelvarDirList> block);
  void fetchShareAlbum(const QByteArray& dirkey, uint64_t ownerUin, const QByteArray& rootDirkey,
                       SyncBlock<ZelvarDirPtr> block);

  // ---- What a shared album holds.

  void fetchShareAlbumFileList(const QByteArray& dirkey, uint64_t ownerUin,
                               const QByteArray& rootDirkey,
                               SyncBlock<ZelvarFileList, ZelvarDirList> block);
  /// With its likes and comments. The flag is the service's, as with the comments below.
  void fetchShareAlbumFile(const QString& fileID, const QByteArray& dirkey, uint64_t ownerUin,
                           const QByteArray& rootDirkey, SyncBlock<ZelvarFilePtr, bool> block);
  void fetchShareAlbumEXIFInfo(const QString& fileID, const QByteArray& dirkey, uint64_t ownerUin,
                               const QByteArray& rootDirkey, Block<ZelvarEXIFList> block);
  void createShareAlbumDir(const QString& name, const QByteArray& dirkey, uint64_t ownerUin,
                           const QByteArray& rootDirkey, Block<ZelvarDirPtr> block);
  void deleteShareAlbumDir(const ZelvarDirList& dirs, const ZelvarFileList& files,
                           const QByteArray& dirkey, uint64_t ownerUin,
                           const QByteArray& rootDirkey, StatusBlock block);
  void moveShareAlbumDir(const ZelvarDirList& dirs, const ZelvarFileList& files,
                         const QByteArray& fromDir, const QByteArray& toDir, uint64_t ownerUin,
                         const QByteArray& rootDirkey, StatusBlock block);
  /// These three give the first the name of the second.
  void modifyShareAlbumDir(const ZelvarDirPtr& dir, const ZelvarDirPtr& toDir, uint64_t ownerUin,
                           const QByteArray& rootDirkey, StatusBlock block);
  void renameShareDirFile(const ZelvarFilePtr& file, const ZelvarFilePtr& toFile, uint64_t ownerUin,
                          const QByteArray& rootDirkey, StatusBlock block);
  void renameShareDirDir(const ZelvarDirPtr& dir, const ZelvarDirPtr& toDir, uint64_t ownerUin,
                         const QByteArray& rootDirkey, StatusBlock block);

  // ---- Into and out of a shared album; the last three are like the checks before a transfer.

  void copyShareAlbumDirFileToZelvar(const ZelvarDirList& dirs, const ZelvarFileList& files,
                                     const QByteArray& fromDir, const QByteArray& toDir,
                                     uint64_t ownerUin, const QByteArray& rootDirkey,
                                     StatusBlock block);
  void copyShareAlbumDirFileFromZelvar(const ZelvarDirList& dirs, const ZelvarFileList& files,
                                       const QByteArray& fromDir, const QByteArray& toDir,
                                       uint64_t ownerUin, const QByteArray& rootDirkey,
                                       StatusBlock block);
  void uploadShareAlbumFile(const ZelvarFilePtr& file, const QString& batch,
                            const QString& descText, int64_t total, int64_t index,
                            uint64_t ownerUin, const QByteArray& rootDirkey,
                            Block<ZelvarFilePtr> block);
  void downloadShareAlbumFile(const ZelvarFilePtr& file, uint64_t ownerUin,
                              const QByteArray& rootDirkey, int64_t downloadType,
                              Block<ZelvarFilePtr> block);
  void previewShareAlbumFile(const ZelvarFilePtr& file, uint64_t ownerUin,
                             const QByteArray& rootDirkey, Block<QVariantMap> block);

  // ---- Comments and likes. Comments are fetched only for what the cache holds, else -3.
  // The app does not use these and the next section yet.

  void fetchShareAlbumFileComment(const QString& fileID, const QByteArray& dirkey,
                                  uint64_t ownerUin, const QByteArray& rootDirkey,
                                  Block<ShareAlbumCommentList, bool> block);
  /// A reply needs both the comment's id and its author; else both may be null.
  void addShareAlbumFileComment(const QString& fileID, const QByteArray& dirkey, uint64_t ownerUin,
                                const QString& content, const QString& replyComment,
                                const ZelvarUserPtr& replyUser, Block<QString> block);
  void deleteShareAlbumFileComment(const QString& fileID, const QByteArray& dirkey,
                                   uint64_t ownerUin, const QString& commentID, StatusBlock block);
  void likeShareAlbumFile(const QString& fileID, const QByteArray& dirkey, uint64_t ownerUin,
                          bool isLike, StatusBlock block);
  void fetchShareAlbumFeedComment(const QString& feedID, Block<ShareAlbumCommentList, bool> block);
  void addShareAlbumFeedComment(const QString& feedID, const QString& content,
                                const QString& replyComment, const ZelvarUserPtr& replyUser,
                                Block<QString> block);
  void deleteShareAlbumFeedComment(const QString& feedID, const QString& commentID,
                                   StatusBlock block);
  void likeShareAlbumFeed(const QString& feedID, bool isLike, StatusBlock block);

  // ---- Feeds, messages and places of shared albums. Without refresh: the next older page.

  void fetchShareAlbumFeedList(bool refresh, SyncBlock<ShareAlbumFeedList, bool> block);
  void fetchShareAlbumFeed(const QString& feedID, SyncBlock<ShareAlbumFeedPtr, bool> block);
  void fetchShareAlbumMessageList(bool refresh, SyncBlock<ShareAlbumMessageList, bool> block);
  /// Positions without a place are left out.
  void fetchShareAlbumPOI(const ZelvarGPSList& positions, Block<ZelvarPOIList> block);

 private:
  const std::shared_ptr<ContextSlot> context_ = std::make_shared<ContextSlot>();
};
