#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/Account.h"

namespace service {

/// Notes and their pictures, for whoever has an Account.

/// The note in a database row, with its pictures at the cloud's current address.
zelvar::NoteItem storedNote(const View& account, const std::string& message);
/// For a note that is missing or deleted, the first gives nullopt and the second refuses.
std::optional<zelvar::NoteItem> lookUpNote(const View& account, const std::string& id);
zelvar::NoteItem findNote(const View& account, const std::string& id);
/// The edit that a deletion has given up; an empty one for a note that nobody has deleted.
zelvar::NoteEdit lastEditOfDeleted(const View& account, const std::string& id);
/// A deleted note is kept as a tombstone, so that every device hears of it. Each change gives the
/// note the next number, which is the version of the list.
void keepNote(Account& account, const zelvar::NoteItem& note);
/// Notes a text that a device has had, by its change time. False when this cloud has had it too;
/// else it was lost, since an older copy of the cloud was put back.
bool rememberLostText(Account& account, const std::string& note, uint64_t time);
/// Keeps the note as a new one, without a star, and writes its id and times into it. Without an id
/// it gets one.
void addNote(Account& account, zelvar::NoteItem& note, const std::string& id = {});

/// A picture is announced first. Its id cannot be guessed and is the right to bring and to fetch
/// it.
void expectNotePicture(Account& account, zelvar::PicMsg& picture);
/// Whether a content is the one that was announced.
bool isNotePicture(const View& account, const std::string& id, const Entry& content);
/// The content has just come to the store. False when nobody waits for it any more, or it is gone
/// again.
bool acceptNotePicture(Account& account, const std::string& id, const Entry& content);
/// Notes which pictures those notes show that an older program has written. Lets go of all others.
void noteShownPictures(Account& account);
/// The picture at a path "/note_pic/<id>/<longer side, or 0 for the picture itself>".
std::optional<Download> notePictureAt(const View& account, std::string_view path);

}  // namespace service
