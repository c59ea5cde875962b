// The feed of the shared albums, their messages, comments, likes and places.
// The app does not use them yet.

#include "sdk/cloud/facade/requests/AlbumAdapters.h"
#include "sdk/cloud/protocol/albumfeed.pb.h"
#include "sdk/cloud/protocol/place.pb.h"

using namespace facade;

namespace {

xpZelvarDataLoadType loadTypeOf(bool refresh) {
  return refresh ? xpZelvarDataLoadType::newest : xpZelvarDataLoadType::older;
}

template <class Block, class Convert>
auto page(Block block, Convert convert) {
  return calling(std::move(block), [convert](const auto& block, const auto& items, bool flag,
                                             bool finished, int code) {
    block(modelsOf(items, convert), flag, finished, errorOf(code));
  });
}

auto comments(ZelvarSDK::Block<ShareAlbumCommentList, bool> block) {
  return calling(std::move(block), [](const auto& block, const auto& items, bool flag, int code) {
    block(modelsOf(items, commentWithShareAlbumComment), flag, errorOf(code));
  });
}

cloud::CommentReply replyTo(const QString& commentID, const ZelvarUserPtr& author) {
  if (!author) return {};
  return {utf8(commentID), static_cast<uint64_t>(author->uin()), utf8(author->name())};
}

}  // namespace

void ZelvarSDK::fetchShareAlbumFeedList(bool refresh, SyncBlock<ShareAlbumFeedList, bool> block) {
  core().fetchShareAlbumFeedList(loadTypeOf(refresh),
                                 page(std::move(block), feedWithShareAlbumFeed));
}

void ZelvarSDK::fetchShareAlbumMessageList(bool refresh,
                                           SyncBlock<ShareAlbumMessageList, bool> block) {
  core().fetchShareAlbumMessageList(loadTypeOf(refresh),
                                    page(std::move(block), messageWithShareAlbumMessage));
}

void ZelvarSDK::fetchShareAlbumFeed(const QString& feedID,
                                    SyncBlock<ShareAlbumFeedPtr, bool> block) {
  const auto report = [](const auto& block, const auto& feed, const auto& response, bool finished,
                         int code) {
    block(feed ? feedWithShareAlbumFeed(*feed) : nullptr,
          response && response->feed().comment_flag(), finished, errorOf(code));
  };
  core().fetchShareAlbumFeed(utf8(feedID), calling(std::move(block), report));
}

void ZelvarSDK::fetchShareAlbumPOI(const ZelvarGPSList& positions, Block<ZelvarPOIList> block) {
  const auto firstAddresses = [](const zelvar::GetPoiInfoByLongLatMsgRsp& response) {
    ZelvarPOIList places;
    for (const zelvar::PoiInfoMsg& each : response.pois()) {
      if (!each.addrs().empty()) places << poiWithAddr(each.addrs(0));
    }
    return places;
  };
  core().fetchShareAlbumPOI(placeRequestOf(positions),
                            converting(std::move(block), firstAddresses));
}

// Comments and likes.

void ZelvarSDK::fetchShareAlbumFileComment(const QString& fileID, const QByteArray& dirkey,
                                           uint64_t ownerUin, const QByteArray& rootDirkey,
                                           Block<ShareAlbumCommentList, bool> block) {
  core().fetchShareAlbumFileComment({utf8(fileID)}, {bytes(dirkey)}, albumId(ownerUin, rootDirkey),
                                    comments(std::move(block)));
}

void ZelvarSDK::addShareAlbumFileComment(const QString& fileID, const QByteArray& dirkey,
                                         uint64_t ownerUin, const QString& content,
                                         const QString& replyComment,
                                         const ZelvarUserPtr& replyUser, Block<QString> block) {
  core().addShareAlbumFileComment({utf8(fileID)}, {bytes(dirkey)}, ownerUin, utf8(content),
                                  replyTo(replyComment, replyUser),
                                  converting(std::move(block), toText));
}

void ZelvarSDK::deleteShareAlbumFileComment(const QString& fileID, const QByteArray& dirkey,
                                            uint64_t ownerUin, const QString& commentID,
                                            StatusBlock block) {
  core().deleteShareAlbumFileComment({utf8(fileID)}, {bytes(dirkey)}, ownerUin, utf8(commentID),
                                     status(std::move(block)));
}

void ZelvarSDK::likeShareAlbumFile(const QString& fileID, const QByteArray& dirkey,
                                   uint64_t ownerUin, bool isLike, StatusBlock block) {
  core().likeShareAlbumFile({utf8(fileID)}, {bytes(dirkey)}, ownerUin, isLike,
                            status(std::move(block)));
}

void ZelvarSDK::fetchShareAlbumFeedComment(const QString& feedID,
                                           Block<ShareAlbumCommentList, bool> block) {
  core().fetchShareAlbumFeedComment(utf8(feedID), comments(std::move(block)));
}

void ZelvarSDK::addShareAlbumFeedComment(const QString& feedID, const QString& content,
                                         const QString& replyComment,
                                         const ZelvarUserPtr& replyUser, Block<QString> block) {
  core().addShareAlbumFeedComment(utf8(feedID), utf8(content), replyTo(replyComment, replyUser),
                                  converting(std::move(block), toText));
}

void ZelvarSDK::deleteShareAlbumFeedComment(const QString& feedID, const QString& commentID,
                                            StatusBlock block) {
  core().deleteShareAlbumFeedComment(utf8(feedID), utf8(commentID), status(std::move(block)));
}

void ZelvarSDK::likeShareAlbumFeed(const QString& feedID, bool isLike, StatusBlock block) {
  core().likeShareAlbumFeed(utf8(feedID), isLike, status(std::move(block)));
}
