// Comments and likes, of files and of feed entries. The app does not use them yet.

#include "sdk/cloud/albums/AlbumRequests.h"
#include "sdk/cloud/net/ListChanges.h"
#include "sdk/cloud/protocol/albumfeed.pb.h"
#include "sdk/cloud/protocol/albumfile.pb.h"

namespace {

using cloud::CommentReply;
using cloud::Dirkey;
using cloud::FileId;
using cloud::ResultBlock;
using namespace cloud::albums;
using namespace zelvar;

constexpr auto kFileComments = command<ShareDirFileMsgReq, ShareDirFileMsgRsp>(245223);
constexpr auto kAddFileComment =
    command<ShareDirFileAddCommentMsgReq, ShareDirFileAddCommentMsgRsp>(245224);
constexpr auto kDeleteFileComment =
    command<ShareDirFileDeleteCommentMsgReq, ShareDirFileDeleteCommentMsgRsp>(245225);
constexpr auto kLikeFile = command<ShareDirFileLikeMsgReq, ShareDirFileLikeMsgRsp>(245226);
constexpr auto kFeedComments = command<ShareDirFeedMsgReq, ShareDirFeedMsgRsp>(245241);
constexpr auto kAddFeedComment =
    command<ShareDirFeedAddCommentMsgReq, ShareDirFeedAddCommentMsgRsp>(245242);
constexpr auto kDeleteFeedComment =
    command<ShareDirFeedDeleteCommentMsgReq, ShareDirFeedDeleteCommentMsgRsp>(245243);
constexpr auto kLikeFeed = command<ShareDirFeedLikeMsgReq, ShareDirFeedLikeMsgRsp>(245244);

constexpr int kCommentsQuery = 1;

const ShareDirFileMsgRsp& commented(const ShareDirFileMsgRsp& response) {
  return response;
}
const ShareDirFeed& commented(const ShareDirFeedMsgRsp& response) {
  return response.feed();
}

template <class Request, class Response>
void requestComments(const cloud::Command<Request, Response>& comments,
                     std::unique_ptr<Request> request,
                     const xpCloudShareAlbumBiz::CommentLoads::Load& load, const char* step,
                     const char* label) {
  logStep(step) << label << load.key << std::endl;
  const auto onResponse = [=](int code, const auto& response) {
    if (code != 0) return load.finish(nullptr, false, code);
    const auto& subject = commented(*response);
    logStep(step) << label << load.key << ",list_count:" << subject.comments_size() << std::endl;
    load.finish(cloud::listIn(response, subject.comments()), subject.comment_flag(), 0);
  };
  xpNetService::sendRecv(comments, std::move(request), onResponse, load.login);
}

template <class Request, class Response>
void addComment(const cloud::Command<Request, Response>& add, std::unique_ptr<Request> request,
                const std::string& content, const CommentReply& reply,
                xpCloudShareAlbumBiz::TextBlock block) {
  request->set_content(content);
  if (!reply.commentId.empty() && reply.uin != 0 && !reply.nickname.empty()) {
    request->mutable_reply()->set_comment_id(reply.commentId);
    request->mutable_reply()->mutable_user()->set_uin(reply.uin);
    request->mutable_reply()->mutable_user()->set_nickname(reply.nickname);
  }
  cloud::sendForResponse(
      add, std::move(request),
      [block = std::move(block)](const auto& response, int code) { block(response.text(), code); });
}

template <class Request>
std::unique_ptr<Request> requestForFile(const FileId& id, const Dirkey& parent, uint64_t ownerUin) {
  auto request = std::make_unique<Request>();
  request->set_file_id(id.text);
  request->set_parent_dirkey(parent.bytes);
  request->set_owner_uin(ownerUin);
  return request;
}

template <class Request>
std::unique_ptr<Request> requestForFeed(const std::string& feedId) {
  auto request = std::make_unique<Request>();
  request->set_feed_id(feedId);
  return request;
}

}  // namespace

void xpCloudShareAlbumBiz::fetchShareAlbumFileComment(const FileId& id, const Dirkey& parent,
                                                      const cloud::AlbumId& album,
                                                      CommentLoads::Block block) {
  logStep("fetchShareAlbumFileComment") << "fileID:" << id << std::endl;
  const auto load = fileCommentLoads_.join(id.text, std::move(block));
  if (!load) return;
  cache().fetchFile(load->login, id, [=](const auto& file, const auto& stored, int code) {
    if (code != 0 || !file) return load->finish(nullptr, false, code ? code : cloud::kNotCached);
    auto request = album.request<ShareDirFileMsgReq>();
    request->set_file_id(id.text);
    request->set_parent_dirkey(parent.bytes);
    if (stored) request->set_comment_context(stored->comment_context());
    request->set_query_type(kCommentsQuery);
    requestComments(kFileComments, std::move(request), *load,
                    "fetchShareAlbumFileCommentFromNetwork", "fileID:");
  });
}

void xpCloudShareAlbumBiz::addShareAlbumFileComment(const FileId& id, const Dirkey& parent,
                                                    uint64_t ownerUin, const std::string& content,
                                                    const CommentReply& reply, TextBlock block) {
  addComment(kAddFileComment, requestForFile<ShareDirFileAddCommentMsgReq>(id, parent, ownerUin),
             content, reply, std::move(block));
}

void xpCloudShareAlbumBiz::deleteShareAlbumFileComment(const FileId& id, const Dirkey& parent,
                                                       uint64_t ownerUin,
                                                       const std::string& commentId,
                                                       ResultBlock block) {
  auto request = requestForFile<ShareDirFileDeleteCommentMsgReq>(id, parent, ownerUin);
  request->set_comment_id(commentId);
  cloud::sendForCode(kDeleteFileComment, std::move(request), std::move(block));
}

void xpCloudShareAlbumBiz::likeShareAlbumFile(const FileId& id, const Dirkey& parent,
                                              uint64_t ownerUin, bool like, ResultBlock block) {
  auto request = requestForFile<ShareDirFileLikeMsgReq>(id, parent, ownerUin);
  request->set_like(like);
  cloud::sendForCode(kLikeFile, std::move(request), std::move(block));
}

void xpCloudShareAlbumBiz::fetchShareAlbumFeedComment(const std::string& feedId,
                                                      CommentLoads::Block block) {
  logStep("fetchShareAlbumFeedComment") << "feedID:" << feedId << std::endl;
  const auto load = feedCommentLoads_.join(feedId, std::move(block));
  if (!load) return;
  cache().fetchFeed(load->login, feedId, [=](const auto& feed, const auto&, int code) {
    if (code != 0 || !feed) return load->finish(nullptr, false, code ? code : cloud::kNotCached);
    requestComments(kFeedComments, requestForFeed<ShareDirFeedMsgReq>(feedId), *load,
                    "fetchShareAlbumFeedCommentFromNetwork", "feedID:");
  });
}

void xpCloudShareAlbumBiz::addShareAlbumFeedComment(const std::string& feedId,
                                                    const std::string& content,
                                                    const CommentReply& reply, TextBlock block) {
  addComment(kAddFeedComment, requestForFeed<ShareDirFeedAddCommentMsgReq>(feedId), content, reply,
             std::move(block));
}

void xpCloudShareAlbumBiz::deleteShareAlbumFeedComment(const std::string& feedId,
                                                       const std::string& commentId,
                                                       ResultBlock block) {
  auto request = requestForFeed<ShareDirFeedDeleteCommentMsgReq>(feedId);
  request->set_comment_id(commentId);
  cloud::sendForCode(kDeleteFeedComment, std::move(request), std::move(block));
}

void xpCloudShareAlbumBiz::likeShareAlbumFeed(const std::string& feedId, bool like,
                                              ResultBlock block) {
  auto request = requestForFeed<ShareDirFeedLikeMsgReq>(feedId);
  request->set_like(like);
  cloud::sendForCode(kLikeFeed, std::move(request), std::move(block));
}
