// Models of notes and of the recent activity.

#include "sdk/cloud/facade/convert/ToModels.h"
#include "sdk/cloud/protocol/feed.pb.h"
#include "sdk/cloud/protocol/note.pb.h"

namespace facade {
namespace {

ZelvarNotePicPtr pictureAt(const std::string& url) {
  auto picture = std::make_shared<ZelvarNotePic>();
  picture->setPicUrl(toText(url));
  return picture;
}

void setArticle(const ZelvarNotePtr& note, const zelvar::ArticleMsg& article) {
  note->setNoteRawUrl(toText(article.raw_url()));
  note->setNoteArtcileTitle(toText(article.title()));
  note->setNoteArtcileUrl(toText(article.article_url()));
  note->setNotePicStoreUrl(toText(article.pic_store_url()));
  note->setNoteThumbId(toText(article.thumb_id()));
  note->setNoteTextContent(toText(article.text_content()));
  if (article.has_comment()) note->setNoteArtcileComment(htmlWithHtmlText(article.comment()));
}

}  // namespace

ZelvarHtmlPtr htmlWithHtmlText(const zelvar::HtmlTextMsg& text) {
  auto html = std::make_shared<ZelvarHtml>();
  html->setNoteHtmlContent(toText(text.html_content()));
  html->setNotePics(modelsOf(text.pic_urls(), pictureAt));
  html->setNoteFiles(modelsOf(text.files(), fileWithFileItem));
  return html;
}

ZelvarNotePtr noteWithNoteItem(const zelvar::NoteItem& item) {
  auto note = std::make_shared<ZelvarNote>();
  const zelvar::ItemBasicInfo& basic = item.basic_info();
  note->setFid(toText(basic.note_id()));
  note->setNoteType(basic.note_type());
  note->setName(toText(basic.title()));
  note->setNoteSummary(toText(basic.summary()));
  note->setCtime(basic.create_time());
  note->setMtime(basic.modify_time());
  note->setMd5(toData(basic.md5()));
  note->setThumbUrl(toText(basic.thumb_url()));
  note->setStarTime(basic.star_time());
  note->setIsStared(basic.star() == 1);
  note->setDeleted(basic.deleted() == 1);
  note->setSaveTime(basic.edit().save_time());
  if (item.has_article()) setArticle(note, item.article());
  if (item.has_html_text()) note->setHtmlText(htmlWithHtmlText(item.html_text()));
  return note;
}

ZelvarFeedDetailPtr detailWithFeedDetail(const zelvar::RecentFeedDetail& detail) {
  auto items = std::make_shared<ZelvarFeedDetail>();
  items->setDirList(modelsOf(detail.dirs(), dirWithDirItem));
  items->setFileList(modelsOf(detail.files(), fileWithFileItem));
  items->setNoteList(modelsOf(detail.notes(), noteWithNoteItem));
  return items;
}

ZelvarFeedPtr feedWithFeedItem(const zelvar::RecentFeedItem& item) {
  auto feed = std::make_shared<ZelvarFeed>();
  feed->setFeedID(toText(item.feed_id()));
  feed->setType(toText(item.type()));
  feed->setCtime(item.create_time());
  feed->setMtime(item.modify_time());
  feed->setSource(toText(item.source()));
  feed->setDesc(toText(item.description()));
  feed->setFileTotalNum(item.file_total_num());
  feed->setDirTotalNum(item.dir_total_num());
  feed->setNoteTotalNum(item.note_total_num());
  feed->setFeedDetail(detailWithFeedDetail(item.preview()));
  return feed;
}

}  // namespace facade
