#include "service/account/Notes.h"

#include <set>

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "service/account/Sql.h"

namespace service {
namespace {

constexpr int64_t kUnusedLifeMs = 30LL * 24 * 3600 * 1000;

/// Notes keep their pictures' addresses, but the cloud takes another port when its own is in use.
std::string withPort(std::string_view text, const ContentAddress& address) {
  const std::string host = "http://" + address.host + ":";
  std::string result;
  for (size_t at = text.find(host); at != text.npos; at = text.find(host)) {
    result += text.substr(0, at + host.size());
    text.remove_prefix(at + host.size());
    const size_t path = text.find_first_not_of("0123456789");
    if (path == text.npos || !text.substr(path).starts_with(Links::kNotePictures)) continue;
    result += std::to_string(address.downloadPort);
    text.remove_prefix(path);
  }
  return result.append(text);
}

using Ids = std::set<std::string, std::less<>>;

/// The ids of the pictures that a stored note shows.
Ids picturesIn(std::string_view message) {
  Ids ids;
  for (size_t at = message.find(Links::kNotePictures); at != message.npos;
       at = message.find(Links::kNotePictures)) {
    message.remove_prefix(at + Links::kNotePictures.size());
    ids.emplace(message.substr(0, message.find('/')));
  }
  return ids;
}

void showPicture(Account& account, uint64_t user, const std::string& note, const std::string& id) {
  run(account.database,
      "INSERT OR IGNORE INTO shown_picture SELECT id, ?, ? FROM note_picture WHERE id = ?", user,
      note, id);
}

/// Unless a note shows it.
void noteUnused(Account& account, const std::string& id) {
  run(account.database,
      "INSERT OR IGNORE INTO unused_picture SELECT id, ? FROM note_picture WHERE id = ? "
      "AND id NOT IN (SELECT id FROM shown_picture WHERE id = ?)",
      base::clock().wallMs(), id, id);
}

/// Nobody gets a picture that is no longer shown. It stays for a while, since a device that has not
/// heard of the change may still bring a text with it. Other users' notes count too: a note that
/// was shared is copied with its pictures' addresses.
void changePictures(Account& account, const std::string& note, const Ids& before, const Ids& now) {
  const int64_t time = base::clock().wallMs();
  for (const std::string& id : now) {
    showPicture(account, account.user, note, id);
    run(account.database, "DELETE FROM unused_picture WHERE id = ?", id);
  }
  for (const std::string& id : before) {
    if (now.contains(id)) continue;
    run(account.database, "DELETE FROM shown_picture WHERE id = ? AND user = ? AND note = ?", id,
        account.user, note);
    noteUnused(account, id);
  }
  eachRow(query(account.database,
                "DELETE FROM note_picture WHERE id IN "
                "(SELECT id FROM unused_picture WHERE since < ?) RETURNING sha",
                time - kUnusedLifeMs),
          [&](Row row) {
            // A picture that never came has no digest.
            if (const std::string sha = row.text(); !sha.empty()) account.contents.release(sha);
          });
  run(account.database, "DELETE FROM unused_picture WHERE since < ?", time - kUnusedLifeMs);
}

/// False when this text was already recorded.
bool rememberText(Account& account, const std::string& note, uint64_t time, bool isLost) {
  return run(account.database, "INSERT OR IGNORE INTO past_text VALUES (?, ?, ?, ?)", account.user,
             note, time, isLost) != 0;
}

}  // namespace

zelvar::NoteItem storedNote(const View& account, const std::string& message) {
  zelvar::NoteItem note;
  note.ParseFromString(message);
  const auto renew = [&](std::string* text) { *text = withPort(*text, account.links.address()); };
  if (note.basic_info().has_thumb_url()) renew(note.mutable_basic_info()->mutable_thumb_url());
  if (note.html_text().has_html_content()) {
    zelvar::HtmlTextMsg& text = *note.mutable_html_text();
    renew(text.mutable_html_content());
    for (std::string& url : *text.mutable_pic_urls()) renew(&url);
  }
  return note;
}

std::optional<zelvar::NoteItem> lookUpNote(const View& account, const std::string& id) {
  std::optional<zelvar::NoteItem> note;
  eachRow(
      query(account.database, "SELECT message FROM note WHERE user = ? AND id = ? AND deleted = 0",
            account.user, id),
      [&](Row row) { note = storedNote(account, row.text()); });
  return note;
}

zelvar::NoteEdit lastEditOfDeleted(const View& account, const std::string& id) {
  zelvar::NoteItem note;
  eachRow(
      query(account.database, "SELECT message FROM note WHERE user = ? AND id = ? AND deleted = 1",
            account.user, id),
      [&](Row row) { note.ParseFromString(row.text()); });
  return note.basic_info().edit();
}

zelvar::NoteItem findNote(const View& account, const std::string& id) {
  std::optional<zelvar::NoteItem> note = lookUpNote(account, id);
  if (!note) throw Refusal{Code::noNote};
  return std::move(*note);
}

void keepNote(Account& account, const zelvar::NoteItem& note) {
  const int64_t change = account.tree.nextChange(account.user);
  const zelvar::ItemBasicInfo& info = note.basic_info();
  Ids before;
  eachRow(query(account.database, "SELECT message FROM note WHERE user = ? AND id = ?",
                account.user, info.note_id()),
          [&](Row row) {
            const std::string replaced = row.text();
            before = picturesIn(replaced);
            rememberText(account, info.note_id(),
                         storedNote(account, replaced).basic_info().modify_time(), false);
          });
  const std::string message = note.SerializeAsString();
  run(account.database, "INSERT OR REPLACE INTO note VALUES (?, ?, ?, ?, ?, ?)", account.user,
      info.note_id(), change, info.star() == 1 ? info.star_time() : 0, info.deleted(),
      Blob{message});
  changePictures(account, info.note_id(), before, picturesIn(message));
}

bool rememberLostText(Account& account, const std::string& note, uint64_t time) {
  return rememberText(account, note, time, true);
}

void addNote(Account& account, zelvar::NoteItem& note, const std::string& id) {
  zelvar::ItemBasicInfo& info = *note.mutable_basic_info();
  info.set_note_id(id.empty() ? base::random().uuid() : id);
  info.set_create_time(static_cast<uint64_t>(base::clock().wallMs()));
  info.set_modify_time(info.create_time());
  info.clear_star();
  info.clear_star_time();
  account.contents.expectRoom(note.ByteSizeLong());
  keepNote(account, note);
  account.feed.addNote(account.user, RecentFeed::Activity::wroteNote, info.note_id());
}

void expectNotePicture(Account& account, zelvar::PicMsg& picture) {
  picture.clear_pic_id();
  picture.set_fast_flag(0);
  const auto use = [&](Row row) {
    picture.set_pic_id(row.text());
    Entry content;
    content.size = row.number();
    content.sha = row.text();  // none if it never came
    const bool isThere = !content.sha.empty() && account.contents.has(content);
    picture.set_fast_flag(isThere ? 1 : 0);
  };
  if (!picture.pic_md5().empty()) {
    eachRow(
        query(account.database, "SELECT id, size, sha FROM note_picture WHERE user = ? AND md5 = ?",
              account.user, Blob{picture.pic_md5()}),
        use);
  }
  if (!picture.has_pic_id()) {
    picture.set_pic_id(base::toHex(base::random().bytes(16)));
    run(account.database, "INSERT INTO note_picture (id, user, md5) VALUES (?, ?, ?)",
        picture.pic_id(), account.user, Blob{picture.pic_md5()});
  }
  // Its bytes never go into the database.
  const bool hasRoom = picture.fast_flag() != 0 || picture.pic_size() <= account.contents.room();
  if (!hasRoom) throw Refusal{Code::noSpace};
  run(account.database, "DELETE FROM unused_picture WHERE id = ?", picture.pic_id());
  if (picture.fast_flag() == 0) noteUnused(account, picture.pic_id());  // it may never come
  picture.set_pic_url(account.links.notePicture(picture.pic_id()));
}

bool isNotePicture(const View& account, const std::string& id, const Entry& content) {
  return number(
             account.database,
             "SELECT 1 FROM note_picture WHERE id = ? AND md5 IN (x'', ?) AND ifnull(sha = ?, 1)",
             id, Blob{content.md5}, Blob{content.sha}) != 0;
}

bool acceptNotePicture(Account& account, const std::string& id, const Entry& content) {
  account.contents.add(content.sha, {});
  // Nobody has named it yet: it may have been freed since it came.
  const bool isAccepted = isNotePicture(account, id, content) && account.contents.has(content);
  if (isAccepted) {
    run(account.database, "UPDATE note_picture SET sha = ?, size = ? WHERE id = ?",
        Blob{content.sha}, content.size, id);
    run(account.database, "DELETE FROM unused_picture WHERE id = ?", id);
  } else {
    account.contents.release(content.sha);
  }
  return isAccepted;
}

void noteShownPictures(Account& account) {
  eachRow(query(account.database, "SELECT user, id, message FROM note WHERE deleted = 0"),
          [&](Row row) {
            const uint64_t user = row.user();
            const std::string note = row.text();
            for (const std::string& id : picturesIn(row.text())) {
              showPicture(account, user, note, id);
            }
          });
  run(account.database,
      "INSERT OR IGNORE INTO unused_picture SELECT id, ? FROM note_picture "
      "WHERE id NOT IN (SELECT id FROM shown_picture)",
      base::clock().wallMs());
}

std::optional<Download> notePictureAt(const View& account, std::string_view path) {
  const std::vector<std::string_view> parts = base::split(path, '/');
  if (parts.size() != 4) return std::nullopt;
  std::optional<Download> picture;
  eachRow(query(account.database,
                "SELECT sha, size FROM note_picture WHERE id = ? AND sha IS NOT NULL "
                "AND id NOT IN (SELECT id FROM unused_picture)",
                std::string(parts[2])),
          [&](Row row) {
            picture = {.sha = row.text(),
                       .size = row.number(),
                       .thumbnailSize = base::toNumber<int>(parts[3]).value_or(0)};
          });
  return picture;
}

}  // namespace service
