#include "sdk/cloud/facade/convert/ToMessages.h"

#include "sdk/cloud/protocol/clipboard.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/place.pb.h"

namespace facade {
namespace {

zelvar::FileItem attachmentOf(const ZelvarFile& file) {
  zelvar::FileItem item = fileItemOf(file);
  item.set_file_size(static_cast<int64_t>(file.size()));
  if (!file.sha().isNull()) item.set_sha(bytes(file.sha()));
  if (!file.md5().isNull()) item.set_md5(bytes(file.md5()));
  item.set_create_time(static_cast<int64_t>(file.ctime()));
  item.set_modify_time(static_cast<int64_t>(file.mtime()));
  item.set_star_flag(file.isStared());
  *item.mutable_ext_info() = mediaOf(file);
  return item;
}

}  // namespace

zelvar::FileItem fileItemOf(const ZelvarFile& file) {
  zelvar::FileItem item;
  if (!file.fid().isNull()) item.set_file_id(utf8(file.fid()));
  if (!file.name().isNull()) item.set_file_name(utf8(file.name()));
  if (!file.pdirkey().isNull()) item.set_parent_dirkey(bytes(file.pdirkey()));
  return item;
}

zelvar::DirItem dirItemOf(const ZelvarDir& dir) {
  zelvar::DirItem item;
  if (!dir.dirkey().isNull()) item.set_dirkey(bytes(dir.dirkey()));
  if (!dir.name().isNull()) item.set_dir_name(utf8(dir.name()));
  if (!dir.pdirkey().isNull()) item.set_parent_dirkey(bytes(dir.pdirkey()));
  return item;
}

zelvar::FileExtInfo mediaOf(const ZelvarFile& file) {
  const ZelvarGPSPtr position = file.gps();
  zelvar::FileExtInfo media;
  media.set_duration(static_cast<int64_t>(file.duration()));
  media.set_taken_time(static_cast<int64_t>(file.ttime()));
  media.set_longitude(position ? position->longitude() : 0);
  media.set_latitude(position ? position->latitude() : 0);
  return media;
}

std::unique_ptr<zelvar::GetPoiInfoByLongLatMsgReq> placeRequestOf(const ZelvarGPSList& positions) {
  auto request = std::make_unique<zelvar::GetPoiInfoByLongLatMsgReq>();
  for (const ZelvarGPSPtr& position : positions) {
    zelvar::LongLatMsg& entry = *request->add_positions();
    entry.set_longitude(position->longitude());
    entry.set_latitude(position->latitude());
    if (!position->poi_id().isNull()) entry.set_poi_id(utf8(position->poi_id()));
  }
  return request;
}

std::unique_ptr<zelvar::HtmlTextMsg> htmlTextMsgWithHtml(const ZelvarHtmlPtr& html) {
  if (!html) return nullptr;
  auto text = std::make_unique<zelvar::HtmlTextMsg>();
  if (!html->noteHtmlContent().isNull()) text->set_html_content(utf8(html->noteHtmlContent()));
  for (const ZelvarNotePicPtr& picture : html->notePics()) {
    if (!picture->picUrl().isNull()) text->add_pic_urls(utf8(picture->picUrl()));
  }
  for (const ZelvarFilePtr& file : html->noteFiles()) *text->add_files() = attachmentOf(*file);
  return text;
}

std::unique_ptr<zelvar::ArticleMsg> articleMsgWithNote(const ZelvarNotePtr& note) {
  if (!note || note->noteRawUrl().isNull()) return nullptr;
  using Article = zelvar::ArticleMsg;
  const std::pair<QString, std::string* (Article::*)()> texts[] = {
      {note->noteRawUrl(), &Article::mutable_raw_url},
      {note->noteArtcileTitle(), &Article::mutable_title},
      {note->noteArtcileUrl(), &Article::mutable_article_url},
      {note->notePicStoreUrl(), &Article::mutable_pic_store_url},
      {note->noteThumbId(), &Article::mutable_thumb_id},
      {note->noteTextContent(), &Article::mutable_text_content}};
  auto article = std::make_unique<Article>();
  for (const auto& [text, field] : texts) {
    if (!text.isNull()) *std::invoke(field, article) = utf8(text);
  }
  article->set_allocated_comment(htmlTextMsgWithHtml(note->noteArtcileComment()).release());
  return article;
}

std::unique_ptr<zelvar::ClipBoardMsgInfo> convertToCppStruct(const ZelvarClipBoardMsg& message) {
  auto info = std::make_unique<zelvar::ClipBoardMsgInfo>();
  info->set_create_time(message.ctime());
  if (!message.deviceID().isNull()) info->set_device_id(utf8(message.deviceID()));
  if (!message.desc().isNull()) info->set_description(utf8(message.desc()));
  for (const ZelvarClipBoardItemPtr& clip : message.items()) {
    zelvar::ClipBoardItem& item = *info->add_items();
    item.set_type(clip->type());
    if (!clip->content().isNull()) item.set_content(utf8(clip->content()));
  }
  return info;
}

}  // namespace facade
