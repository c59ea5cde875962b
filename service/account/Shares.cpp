#include "service/account/Shares.h"

#include <algorithm>

#include "base/Digest.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "service/account/Items.h"
#include "service/account/Notes.h"
#include "service/account/Sql.h"
#include "service/account/Values.h"

namespace service {
namespace {

using ItemKind = SharedView::Item::Kind;

/// Each visitor's page lies in memory until it has been read, and browsers ask for its pictures.
constexpr int kMostOfPage = 1000;

std::string placeOfNote(const zelvar::NoteItem& note) {
  return "note-" + note.basic_info().note_id();
}

/// Whether the link holds one of these entries, or a folder above it.
template <class Value>
bool holdsOne(const View& account, const std::string& key, const std::string& entries,
              const Value& value) {
  return number(account.database,
                "WITH RECURSIVE above(key, parent) AS (SELECT key, parent FROM entry WHERE " +
                    entries +
                    " UNION SELECT entry.key, entry.parent FROM entry, above WHERE "
                    "entry.id = above.parent) "
                    // In this order: the link may hold thousands.
                    "SELECT EXISTS (SELECT 1 FROM above CROSS JOIN shared WHERE link = ?1 AND "
                    "entry = above.key)",
                key, value) != 0;
}

void showNote(const zelvar::NoteItem& note, SharedView& view) {
  const zelvar::HtmlTextMsg& text =
      note.has_article() ? note.article().comment() : note.html_text();
  view.name = note.basic_info().title();
  view.note = {.html = text.html_content(), .sourceUrl = note.article().raw_url()};
}

}  // namespace

std::string Share::create(Account& account, const std::vector<std::string>& entries,
                          const std::vector<std::string>& notes) {
  if (entries.empty() && notes.empty()) throw Refusal{Code::badRequest};
  const std::string key = base::toHex(base::random().bytes(12));
  for (const std::string& entry : entries) {
    run(account.database, "INSERT INTO shared VALUES (?, ?, ?)", key, account.user, Blob{entry});
  }
  for (const std::string& note : notes) {
    run(account.database, "INSERT INTO shared_note VALUES (?, ?, ?)", key, account.user, note);
  }
  return key;
}

std::vector<SharedLink> Share::linksOf(const View& account) {
  std::vector<std::string> keys;
  // Links of things and links of notes are numbered apart, so each kind stands together.
  for (const char* const table : {"shared", "shared_note"}) {
    const std::string sql = std::string("SELECT link FROM ") + table +
                            " WHERE user = ? GROUP BY link ORDER BY max(rowid) DESC";
    eachRow(query(account.database, sql, account.user), [&](Row row) {
      std::string key = row.text();
      if (!std::ranges::count(keys, key)) keys.push_back(std::move(key));
    });
  }
  std::vector<SharedLink> links;
  for (const std::string& key : keys) {
    try {
      const Share share(account, key);
      SharedLink& link = links.emplace_back(SharedLink{key, account.links.share(key)});
      for (const Entry& entry : share.entries()) link.names.push_back(entry.name);
      for (const zelvar::NoteItem& note : share.notes()) {
        link.names.push_back(note.basic_info().title());
      }
    } catch (const Refusal&) {
      // All that it showed has been deleted.
    }
  }
  return links;
}

void Share::end(Account& account, const std::string& key) {
  run(account.database, "DELETE FROM shared WHERE link = ? AND user = ?", key, account.user);
  run(account.database, "DELETE FROM shared_note WHERE link = ? AND user = ?", key, account.user);
}

bool Share::holds(const View& account, const std::string& key, const std::string& sha) {
  return holdsOne(account, key,
                  "sha = ?2 AND user = (SELECT user FROM shared WHERE link = ?1) AND bin = 0",
                  Blob{sha});
}

Share::Share(const View& account, std::string key) : owner_(account), key_(std::move(key)) {
  const int64_t showsSomething =
      number(account.database,
             "SELECT EXISTS (SELECT 1 FROM shared JOIN entry ON entry.key = shared.entry AND "
             "entry.user = shared.user WHERE link = ?1 AND bin = 0) "
             "OR EXISTS (SELECT 1 FROM shared_note JOIN note ON note.id = shared_note.note AND "
             "note.user = shared_note.user WHERE link = ?1 AND deleted = 0)",
             key_);
  if (showsSomething == 0) throw Refusal{Code::noFile};
  owner_.user = static_cast<uint64_t>(
      number(account.database,
             "SELECT user FROM shared WHERE link = ?1 UNION ALL SELECT user FROM shared_note "
             "WHERE link = ?1 LIMIT 1",
             key_));
}

std::vector<Entry> Share::entries() const {
  std::vector<Entry> entries;
  eachRow(query(owner_.database, "SELECT entry FROM shared WHERE link = ? ORDER BY rowid", key_),
          [&](Row row) {
            auto found = owner_.tree.find(owner_.user, row.text());
            if (found && !found->bin) entries.push_back(std::move(*found));
          });
  return entries;
}

std::vector<zelvar::NoteItem> Share::notes() const {
  std::vector<zelvar::NoteItem> notes;
  eachRow(
      query(owner_.database, "SELECT note FROM shared_note WHERE link = ? ORDER BY rowid", key_),
      [&](Row row) {
        if (auto note = lookUpNote(owner_, row.text())) notes.push_back(std::move(*note));
      });
  return notes;
}

Entry Share::entry(std::string_view key) const {
  const std::optional<Entry> found = owner_.tree.find(owner_.user, key);
  if (!found || found->bin || !holdsOne(owner_, key_, "id = ?2", found->id)) {
    throw Refusal{Code::noFile};
  }
  return *found;
}

SharedView Share::view(std::string_view place, int from) const {
  SharedView view{.ownerName = nicknameOf(owner_, owner_.user),
                  .ownerPictureUrl = owner_.links.avatar(owner_.user)};
  const std::vector<zelvar::NoteItem> notes = this->notes();
  if (place.empty()) {
    list(entries(), view);
    for (const zelvar::NoteItem& note : notes) {
      view.items.push_back(
          {ItemKind::note, note.basic_info().title(), 0, urlOf(placeOfNote(note))});
    }
  } else if (const auto note = std::ranges::find(notes, place, placeOfNote); note != notes.end()) {
    showNote(*note, view);
  } else {
    const Entry folder = entry(base::fromHex(place).value_or(""));
    if (!folder.isFolder) throw Refusal{Code::noFolder};
    view.name = folder.name;
    std::vector<Entry> children = owner_.tree.childrenByName(folder, from, kMostOfPage + 1);
    if (std::ssize(children) > kMostOfPage) {
      children.pop_back();
      view.next = from + kMostOfPage;
    }
    list(children, view);
  }
  return view;
}

std::string Share::addressOf(const Entry& file) const {
  return owner_.links.open(file.sha, file.size, file.name, {.shareKey = key_});
}

std::string Share::pictureOf(const Entry& file) const {
  const bool isFilm = file.kind == FileKind::film;
  if (!isFilm && file.kind != FileKind::picture) return {};
  return owner_.links.thumbnail(file.sha, isFilm, {.shareKey = key_}) +
         (isFilm ? "/1024" : "&size=1024");
}

std::string Share::urlOf(std::string_view place) const {
  return owner_.links.share(key_).append("/").append(place);
}

void Share::list(const std::vector<Entry>& entries, SharedView& view) const {
  for (const Entry& entry : entries) {
    if (entry.isFolder) {
      view.items.push_back({ItemKind::folder, entry.name, 0, urlOf(base::toHex(entry.key))});
    } else {
      const zelvar::FileExtInfo media = mediaOf(entry);
      view.items.push_back({ItemKind::file, entry.name, entry.size, addressOf(entry),
                            entry.kind == FileKind::film ? entry.key : std::string(),
                            pictureOf(entry), media.width(), media.height()});
    }
  }
}

}  // namespace service
