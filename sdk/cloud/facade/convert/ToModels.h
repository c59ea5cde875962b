#pragma once

#include <QVariantMap>
#include <type_traits>

#include "sdk/cloud/facade/convert/Values.h"
#include "sdk/cloud/model/ZelvarSDKModel.h"

namespace zelvar {
class AddrMsg;
class ClipBoardMsgInfo;
class DirItem;
class DiskConfigGetMsgRsp;
class FileItem;
class HtmlTextMsg;
class LibPicGroupItem;
class NoteItem;
class PictureDetailItem;
class RecentFeedDetail;
class RecentFeedItem;
class ShareDirComment;
class ShareDirDir;
class ShareDirFeed;
class ShareDirMessage;
class ShareDirUser;
struct xpGroupInfo;
struct xpUserInfo;
}  // namespace zelvar

/// New models from the messages of the service. None fails: what a message lacks becomes zero or
/// empty, a text that is no UTF-8 null. Any thread.
namespace facade {

ZelvarFilePtr fileWithFileItem(const zelvar::FileItem& item);
ZelvarDirPtr dirWithDirItem(const zelvar::DirItem& item);
ZelvarEXIFPtr exifWithItem(const zelvar::PictureDetailItem& item);
ZelvarPOIPtr poiWithAddr(const zelvar::AddrMsg& address);
ZelvarGroupPtr groupWithPicGroup(const zelvar::LibPicGroupItem& item);

ZelvarUserPtr userWithUserInfo(const zelvar::xpUserInfo& info);
ZelvarOrganizationPtr orgaWithGroupInfo(const zelvar::xpGroupInfo& info);
ZelvarCloudConfigPtr configWithConfigGetRsp(const zelvar::DiskConfigGetMsgRsp& response);
ZelvarClipBoardMsgPtr ClipBoardMsgFromCppStruct(const zelvar::ClipBoardMsgInfo& info);

ZelvarHtmlPtr htmlWithHtmlText(const zelvar::HtmlTextMsg& text);
ZelvarNotePtr noteWithNoteItem(const zelvar::NoteItem& item);
ZelvarFeedDetailPtr detailWithFeedDetail(const zelvar::RecentFeedDetail& detail);
ZelvarFeedPtr feedWithFeedItem(const zelvar::RecentFeedItem& item);

ZelvarUserPtr userWithShareAlbumUser(const zelvar::ShareDirUser& member);
ZelvarDirPtr dirWithShareAlbumDir(const zelvar::ShareDirDir& album);
ShareAlbumCommentPtr commentWithShareAlbumComment(const zelvar::ShareDirComment& item);
ShareAlbumFeedPtr feedWithShareAlbumFeed(const zelvar::ShareDirFeed& item);
ShareAlbumMessagePtr messageWithShareAlbumMessage(const zelvar::ShareDirMessage& item);

/// What a pointer points to, or the value itself.
template <class Value>
const auto& pointee(const Value& value) {
  if constexpr (requires { *value; }) {
    return *value;
  } else {
    return value;
  }
}

/// The models of a repeated field, or of one of the core's lists; a null list is an empty one.
template <class Items, class Convert>
auto modelsOf(const Items& items, Convert convert) {
  QList<decltype(convert(pointee(*pointee(items).begin())))> models;
  if constexpr (requires { *items; }) {
    if (!items) return models;
  }
  models.reserve(static_cast<qsizetype>(pointee(items).size()));
  for (const auto& item : pointee(items)) models.append(convert(pointee(item)));
  return models;
}

/// The same for the core's lists of files, which may be very long: those are shared out among
/// several threads. Hold no lock meanwhile.
ZelvarFileList filesOf(
    const std::shared_ptr<const std::vector<std::shared_ptr<const zelvar::FileItem>>>& items);

// The user's own disk and the shared albums answer the checks before a transfer alike, each in
// messages of its own.

/// All but the file's id.
template <class Response>
void setUploadServer(ZelvarFile& file, const Response& response) {
  file.setFile_exist(response.file_exist());
  file.setCheck_key(toData(response.check_key()));
  file.setServer_name(toText(response.server_name()));
  file.setServer_ip(toText(response.server_ip()));
  file.setServer_port(response.server_port());
  file.setChannel_count(response.channel_count());
  file.setType(response.file_type());
}

template <class Item>
void setDownloadAddresses(ZelvarFile& file, const Item& item) {
  file.setDownloadUrl(toText(item.download_url()));
  file.setVideoUrl(toText(item.video_url()));
  file.setCookieName(toText(item.cookie_name()));
  file.setCookieValue(toText(item.cookie_value()));
}

template <class Response>
QVariantMap previewServerOf(const Response& response) {
  QVariantMap server;
  const auto addText = [&](const char* key, bool sent, std::string_view value) {
    if (const QString text = toText(value); sent && !text.isNull()) server[key] = text;
  };
  addText("cookie", response.has_cookie(), response.cookie());
  addText("ip", response.has_ip(), response.ip());
  addText("dns", response.has_dns(), response.dns());
  if (response.has_port()) server["port"] = response.port();
  if (response.has_key()) server["key"] = toData(response.key());
  if (response.has_sha()) server["sha"] = toData(response.sha());
  return server;
}

}  // namespace facade
