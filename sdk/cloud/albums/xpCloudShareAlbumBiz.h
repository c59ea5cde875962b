#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <variant>

#include "sdk/cloud/albums/Waiters.h"
#include "sdk/cloud/net/Items.h"
#include "sdk/cloud/net/PerLogin.h"
#include "sdk/cloud/net/Requests.h"

namespace zelvar {
class GetPoiInfoByLongLatMsgReq;
class GetPoiInfoByLongLatMsgRsp;
class ShareDirComment;
class ShareDirDir;
class ShareDirDirCreateMsgReq;
class ShareDirDirCreateMsgRsp;
class ShareDirDirDeleteMsgReq;
class ShareDirDirModifyMsgReq;
class ShareDirFeed;
class ShareDirFeedMsgRsp;
class ShareDirFileAbsMsgReq;
class ShareDirFileAbsMsgRsp;
class ShareDirFileBatchDownloadMsgReq;
class ShareDirFileBatchDownloadMsgRsp;
class ShareDirFileDetailMsgRsp;
class ShareDirFileMsgRsp;
class ShareDirFileUploadMsgReq;
class ShareDirFileUploadMsgRsp;
class ShareDirMessage;
}  // namespace zelvar

/// Which page of the album feed or of the messages is loaded.
enum class xpZelvarDataLoadType { newest = 0, older = 1 };

namespace cloud {

/// Comments were asked for a file or a feed entry that no load has brought yet.
constexpr int kNotCached = -3;

/// How requests name an album.
struct AlbumId {
  uint64_t ownerUin = 0;
  Dirkey rootDirkey;

  /// A new request that names the album.
  template <class Request>
  std::unique_ptr<Request> request() const {
    auto request = std::make_unique<Request>();
    request->mutable_owner()->set_owner_uin(ownerUin);
    request->mutable_owner()->set_root_dirkey(rootDirkey.bytes);
    return request;
  }
};

/// The comment that a new one answers. Unless all three are given, the new one is a plain comment.
struct CommentReply {
  std::string commentId;
  uint64_t uin = 0;
  std::string nickname;
};

/// The loads of a list that is paged from the newest entry downward: the feed or the messages.
template <class Item>
struct Timeline {
  /// Entries, the list's flag, finished, code.
  using Loads = Waiters<xpZelvarDataLoadType, ListOf<Item>, bool, bool, int>;
  Loads loads;
  /// The cached entries, while a load of the newest page runs.
  PerLogin<ListOf<Item>> refreshing;
};

}  // namespace cloud

/// Shared albums: members, folders and files, comments and likes, feed and messages. Any thread.
///
/// A load calls back with what memory or the cache holds, and a last time, marked as finished, with
/// the service's result or with a failure and null results. Callers that ask for the same thing
/// meanwhile join in (see Waiters). Changes show in the lists with their next load.
class xpCloudShareAlbumBiz {
  template <class Item>
  using Ptr = std::shared_ptr<const Item>;

 public:
  using AlbumList = cloud::ListOf<zelvar::ShareDirDir>;
  using CommentList = cloud::ListOf<zelvar::ShareDirComment>;
  using TextBlock = cloud::ResponseBlock<std::string>;

  // The key of a load, then what its callers get: results, finished, code.
  using AlbumListLoads = cloud::Waiters<std::monostate, AlbumList, bool, int>;
  using AlbumLoads = cloud::Waiters<cloud::Dirkey, Ptr<zelvar::ShareDirDir>, bool, int>;
  using FolderLoads = cloud::Waiters<cloud::Dirkey, cloud::FileList, cloud::DirList, bool, int>;
  using FileLoads =
      cloud::Waiters<cloud::FileId, cloud::FilePtr, Ptr<zelvar::ShareDirFileMsgRsp>, bool, int>;
  using FeedLoads = cloud::Waiters<std::string, Ptr<zelvar::ShareDirFeed>,
                                   Ptr<zelvar::ShareDirFeedMsgRsp>, bool, int>;
  /// Called once; the flag is the service's.
  using CommentLoads = cloud::Waiters<std::string, CommentList, bool, int>;

  // Albums and their members.

  void fetchShareAlbumList(AlbumListLoads::Block block);
  /// The albums with news that the user has not seen.
  void fetchShareAlbumRedDot(std::function<void(AlbumList albums, int code)> block);
  void fetchShareAlbum(const cloud::Dirkey& dirkey, AlbumLoads::Block block);
  /// Gives the invitation link.
  void inviteShareAlbum(const zelvar::DirItem& album, uint64_t ownerUin, TextBlock block);
  void joinShareAlbum(const cloud::Dirkey& dirkey, cloud::ResultBlock block);
  /// Member 0 is the user; only the owner may name another.
  void leaveShareAlbum(const cloud::Dirkey& dirkey, uint64_t member, cloud::ResultBlock block);
  /// An album, or a folder in one.
  void createShareAlbum(std::unique_ptr<zelvar::ShareDirDirCreateMsgReq> request,
                        cloud::ResponseBlock<zelvar::ShareDirDirCreateMsgRsp> block,
                        const std::string& requestName = {});
  void modifyShareAlbum(std::unique_ptr<zelvar::ShareDirDirModifyMsgReq> request,
                        cloud::ResultBlock block);
  void deleteShareAlbum(std::unique_ptr<zelvar::ShareDirDirDeleteMsgReq> request,
                        cloud::ResultBlock block);

  // Folders and files.

  /// From the cache alone; null when it is not there.
  void fetchShareAlbumDir(const cloud::Dirkey& dirkey,
                          std::function<void(cloud::DirPtr dir, int code)> block);
  /// Also calls back after every page that changes something.
  void fetchShareAlbumFileList(const cloud::Dirkey& dirkey, const cloud::AlbumId& album,
                               FolderLoads::Block block);
  /// With the response that holds its likes and comments; the cache may have none.
  void fetchShareAlbumFile(const cloud::FileId& id, const cloud::Dirkey& parent,
                           const cloud::AlbumId& album, FileLoads::Block block);
  void fetchShareAlbumFileEXIF(const cloud::FileId& id, const cloud::Dirkey& parent,
                               const cloud::AlbumId& album,
                               cloud::ResponseBlock<zelvar::ShareDirFileDetailMsgRsp> block);
  void fetchShareAlbumPOI(std::unique_ptr<zelvar::GetPoiInfoByLongLatMsgReq> request,
                          cloud::ResponseBlock<zelvar::GetPoiInfoByLongLatMsgRsp> block);

  void deleteShareAlbumDirFile(const cloud::DirList& dirs, const cloud::FileList& files,
                               const cloud::Dirkey& parent, const cloud::AlbumId& album,
                               cloud::ResultBlock block);
  void moveShareAlbumDirFile(const cloud::DirList& dirs, const cloud::FileList& files,
                             const cloud::Dirkey& source, const cloud::Dirkey& destination,
                             const cloud::AlbumId& album, cloud::ResultBlock block);
  /// Out of the album into the user's own disk, and the other way round.
  void copyShareAlbumDirFileToZelvar(const cloud::DirList& dirs, const cloud::FileList& files,
                                     const cloud::Dirkey& source, const cloud::Dirkey& destination,
                                     const cloud::AlbumId& album, cloud::ResultBlock block);
  void copyShareAlbumDirFileFromZelvar(const cloud::DirList& dirs, const cloud::FileList& files,
                                       const cloud::Dirkey& source,
                                       const cloud::Dirkey& destination,
                                       const cloud::AlbumId& album, cloud::ResultBlock block);
  /// Renames: a folder by the album's command, a file, and a folder by the file's command.
  void modifyShareAlbumDir(const zelvar::DirItem& dir, const std::string& newName,
                           const cloud::AlbumId& album, cloud::ResultBlock block);
  void modifyShareAlbumFile(const zelvar::FileItem& file, const std::string& newName,
                            const cloud::AlbumId& album, cloud::ResultBlock block);
  void modifyShareDirDir(const zelvar::DirItem& dir, const std::string& newName,
                         const cloud::AlbumId& album, cloud::ResultBlock block);

  // Tickets and addresses for transfers.

  void uploadShareAlbumFile(std::unique_ptr<zelvar::ShareDirFileUploadMsgReq> request,
                            cloud::ResponseBlock<zelvar::ShareDirFileUploadMsgRsp> block);
  void downloadShareAlbumFile(std::unique_ptr<zelvar::ShareDirFileBatchDownloadMsgReq> request,
                              cloud::ResponseBlock<zelvar::ShareDirFileBatchDownloadMsgRsp> block);
  void previewShareAlbumFile(std::unique_ptr<zelvar::ShareDirFileAbsMsgReq> request,
                             cloud::ResponseBlock<zelvar::ShareDirFileAbsMsgRsp> block);

  // Feed and messages of all albums, one page for each call. The newest page replaces the cached
  // list unless nothing is newer; an older page is loaded without a look at the cached list.

  void fetchShareAlbumFeedList(xpZelvarDataLoadType type,
                               cloud::Timeline<zelvar::ShareDirFeed>::Loads::Block block);
  void fetchShareAlbumMessageList(xpZelvarDataLoadType type,
                                  cloud::Timeline<zelvar::ShareDirMessage>::Loads::Block block);
  void fetchShareAlbumFeed(const std::string& feedId, FeedLoads::Block block);

  // Comments and likes. Comments always come from the service, for what the cache holds.

  void fetchShareAlbumFileComment(const cloud::FileId& id, const cloud::Dirkey& parent,
                                  const cloud::AlbumId& album, CommentLoads::Block block);
  void addShareAlbumFileComment(const cloud::FileId& id, const cloud::Dirkey& parent,
                                uint64_t ownerUin, const std::string& content,
                                const cloud::CommentReply& reply, TextBlock block);
  void deleteShareAlbumFileComment(const cloud::FileId& id, const cloud::Dirkey& parent,
                                   uint64_t ownerUin, const std::string& commentId,
                                   cloud::ResultBlock block);
  void likeShareAlbumFile(const cloud::FileId& id, const cloud::Dirkey& parent, uint64_t ownerUin,
                          bool like, cloud::ResultBlock block);
  void fetchShareAlbumFeedComment(const std::string& feedId, CommentLoads::Block block);
  void addShareAlbumFeedComment(const std::string& feedId, const std::string& content,
                                const cloud::CommentReply& reply, TextBlock block);
  void deleteShareAlbumFeedComment(const std::string& feedId, const std::string& commentId,
                                   cloud::ResultBlock block);
  void likeShareAlbumFeed(const std::string& feedId, bool like, cloud::ResultBlock block);

  /// At logout: forgets what memory holds; waiting callers are never called.
  void reset();

 private:
  void fetchDirListFromNetwork(const AlbumListLoads::Load& load);
  void forgetAlbum(const cloud::Login& login, const cloud::Dirkey& dirkey);
  void fetchFileFromNetwork(const FileLoads::Load& load, const cloud::Dirkey& parent,
                            const cloud::AlbumId& album);
  void fetchFeedFromNetwork(const FeedLoads::Load& load);

  cloud::PerLogin<AlbumList> albums_;
  AlbumListLoads albumListLoads_;
  AlbumLoads albumLoads_;
  FolderLoads folderLoads_;
  FileLoads fileLoads_;
  FeedLoads feedLoads_;
  CommentLoads fileCommentLoads_;
  CommentLoads feedCommentLoads_;
  cloud::Timeline<zelvar::ShareDirFeed> feed_;
  cloud::Timeline<zelvar::ShareDirMessage> messages_;
};
