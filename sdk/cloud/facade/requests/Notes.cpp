// Notes.

#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/requests/Adapters.h"
#include "sdk/cloud/protocol/note.pb.h"

using namespace facade;

namespace {

/// The change time of the text that the phone has seen. What the service has yet to add has a time
/// for lists alone.
uint64_t knownTime(const ZelvarNote& note) {
  return note.ctime() == 0 ? 0 : note.mtime();
}

void describe(const ZelvarNote& note, zelvar::NoteEdit& edit) {
  if (!note.editId().isNull()) edit.set_edit_id(utf8(note.editId()));
  edit.set_save_time(note.saveTime());
  for (const auto& [id, time] : note.earlierEdits().asKeyValueRange()) {
    zelvar::NoteEdit& earlier = *edit.add_earlier();
    earlier.set_edit_id(utf8(id));
    earlier.set_save_time(time.toULongLong());
  }
}

/// What a new note and a changed one send alike. Null for a type that the protocol cannot carry.
template <class Request>
std::unique_ptr<Request> requestWith(const ZelvarNotePtr& note) {
  const int64_t type = note->noteType();
  if (type < zelvar::NoteType_MIN || type > zelvar::NoteType_MAX) return nullptr;
  auto request = std::make_unique<Request>();
  if (!note->fid().isNull()) request->set_note_id(utf8(note->fid()));
  request->set_note_type(static_cast<zelvar::NoteType>(type));
  if (!note->name().isNull()) request->set_title(utf8(note->name()));
  if (!note->noteSummary().isNull()) request->set_summary(utf8(note->noteSummary()));
  if (!note->md5().isNull()) request->set_md5(bytes(note->md5()));
  if (!note->thumbUrl().isNull()) request->set_thumb_url(utf8(note->thumbUrl()));
  request->set_allocated_article(articleMsgWithNote(note).release());
  request->set_allocated_html_text(htmlTextMsgWithHtml(note->htmlText()).release());
  describe(*note, *request->mutable_edit());
  return request;
}

void describe(const ZelvarNotePic& picture, zelvar::PicMsg& item) {
  item.set_pic_type(static_cast<uint32_t>(picture.picType()));
  if (!picture.picMd5().isNull()) item.set_pic_md5(bytes(picture.picMd5()));
  item.set_pic_size(picture.picSize());
  item.set_pic_width(picture.picWidth());
  item.set_pic_height(picture.picHeigth());
  if (!picture.picRawUrl().isNull()) item.set_pic_raw_url(utf8(picture.picRawUrl()));
}

ZelvarNotePtr addedNote(const zelvar::NoteAddMsgRsp& response) {
  auto note = std::make_shared<ZelvarNote>();
  note->setFid(toText(response.note_id()));
  note->setCtime(response.create_time());
  note->setMtime(response.modify_time());
  note->setName(toText(response.title()));
  note->setNoteSummary(toText(response.summary()));
  note->setThumbUrl(toText(response.thumb_url()));
  note->setNoteType(response.note_type());
  return note;
}

ZelvarNoteRetPtr resultOf(const zelvar::RetMsg& item) {
  auto result = std::make_shared<ZelvarNoteRet>();
  result->setNoteID(toText(item.note_id()));
  result->setRetCode(item.ret_code());
  return result;
}

}  // namespace

void ZelvarSDK::checkUploadNote(const ZelvarNotePicList& pictures, Block<ZelvarNotePicList> block) {
  auto request = std::make_unique<zelvar::NotePreUploadMsgReq>();
  for (const ZelvarNotePicPtr& picture : pictures) describe(*picture, *request->add_pics());
  const auto fill = [pictures](const auto& block, const auto& response, int code) {
    // Only the position tells which entry belongs to which picture.
    for (int i = 0; i < response.pics_size() && i < pictures.size(); ++i) {
      pictures[i]->setPicId(toText(response.pics(i).pic_id()));
      pictures[i]->setPicUrl(toText(response.pics(i).pic_url()));
      pictures[i]->setFastFlag(response.pics(i).fast_flag());
    }
    block(pictures, errorOf(code));
  };
  core().checkUploadNote(std::move(request), calling(std::move(block), fill));
}

void ZelvarSDK::addNote(const ZelvarNotePtr& note, Block<ZelvarNotePtr> block) {
  const auto report = changing(converting(std::move(block), addedNote));
  auto request = requestWith<zelvar::NoteAddMsgReq>(note);
  if (!request) return report(zelvar::NoteAddMsgRsp(), cloud::requestNotPacked);
  core().addNote(std::move(request), report);
}

void ZelvarSDK::modifyNote(const ZelvarNotePtr& note, Block<uint64_t, QByteArray> block) {
  const auto report =
      changing(calling(std::move(block), [](const auto& block, const auto& response, int code) {
        if (code != 0) return block(static_cast<uint64_t>(code), {}, errorOf(code));
        block(response.version(), response.has_data() ? toData(response.data()) : QByteArray(), {});
      }));
  auto request = requestWith<zelvar::NoteModifyMsgReq>(note);
  if (!request) return report(zelvar::NoteModifyMsgRsp(), cloud::requestNotPacked);
  request->set_modify_time(knownTime(*note));
  core().modifyNote(std::move(request), report);
}

void ZelvarSDK::deleteNote(const ZelvarNoteList& notes, Block<ZelvarNoteRetList> block) {
  auto request = std::make_unique<zelvar::NoteDeleteMsgReq>();
  for (const ZelvarNotePtr& note : notes) {
    request->add_note_ids(utf8(note->fid()));
    request->add_modify_times(knownTime(*note));
    describe(*note, *request->add_edits());
  }
  core().deleteNote(std::move(request),
                    changing(converting(std::move(block), [](const auto& response) {
                      return modelsOf(response.results(), resultOf);
                    })));
}

void ZelvarSDK::fetchNoteList(SyncBlock<ZelvarNoteList> block) {
  core().fetchNoteList(calling(std::move(block), [](const auto& block, const cloud::NoteList& notes,
                                                    bool finished, auto, int code) {
    block(modelsOf(notes, noteWithNoteItem), finished, errorOf(code));
  }));
}

void ZelvarSDK::fetchNoteDetail(const QString& noteID, Block<ZelvarNotePtr> block) {
  core().fetchNoteDetail(utf8(noteID), converting(std::move(block), [](const auto& response) {
                           return noteWithNoteItem(response.note());
                         }));
}

void ZelvarSDK::fetchListedNote(const QString& noteID, Block<ZelvarNotePtr> block) {
  core().fetchNoteList(
      calling(std::move(block), [id = utf8(noteID)](const auto& block, const cloud::NoteList& notes,
                                                    bool finished, auto, int code) {
        if (!finished) return;
        if (code != 0) return fail(block, code);
        const auto idOf = [](const auto& note) { return note->basic_info().note_id(); };
        const auto found = std::ranges::find(*notes, id, idOf);
        block(found == notes->end() ? nullptr : noteWithNoteItem(**found), {});
      }));
}

void ZelvarSDK::starNote(const QString& noteID, bool star, StatusBlock block) {
  core().starNote(utf8(noteID), star, changing(status(std::move(block))));
}

void ZelvarSDK::fetchStarNoteList(Block<ZelvarNoteList> block) {
  core().fetchStarNoteList(converting(std::move(block), [](const auto& response) {
    return modelsOf(response.notes(), noteWithNoteItem);
  }));
}
