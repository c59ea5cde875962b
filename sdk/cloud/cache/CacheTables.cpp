#include "sdk/cloud/cache/CacheTables.h"

#include <type_traits>

namespace cloud {
namespace {

using zelvar::DirItem;
using zelvar::FileExtInfo;
using zelvar::FileItem;

void writeText(SQLite::Statement& statement, int place, const std::string& text) {
  statement.bindNoCopy(place, text);
}
void writeBlob(SQLite::Statement& statement, int place, const std::string& bytes) {
  statement.bindNoCopy(place, bytes.data(), static_cast<int>(bytes.size()));
}
std::string bytesOf(const SQLite::Column& value) {
  const void* const bytes = value.getBlob();
  return {static_cast<const char*>(bytes), static_cast<size_t>(value.getBytes())};
}

// Where a field lies: in the item itself, or in its details.
struct Itself {
  template <class Item>
  static Item& of(Item& item) {
    return item;
  }
};
struct Details {
  static const FileExtInfo& of(const FileItem& file) { return file.ext_info(); }
  static FileExtInfo& of(FileItem& file) { return *file.mutable_ext_info(); }
};

/// Texts and bytes. SQLite tells the two apart: a key is always bytes, an id always text.
template <class Item, class Where, auto has, auto get, auto change,
          void (*write)(SQLite::Statement&, int, const std::string&)>
constexpr Column<Item> bytesColumn(const char* name) {
  return {name, [](const Item& item) { return (Where::of(item).*has)(); },
          [](SQLite::Statement& statement, int place, const Item& item) {
            write(statement, place, (Where::of(item).*get)());
          },
          [](const SQLite::Column& value, Item& item) {
            (Where::of(item).*change)()->assign(static_cast<const char*>(value.getBlob()),
                                                static_cast<size_t>(value.getBytes()));
          }};
}

template <class Item, class Where, auto has, auto get, auto set>
constexpr Column<Item> numberColumn(const char* name) {
  return {name, [](const Item& item) { return (Where::of(item).*has)(); },
          [](SQLite::Statement& statement, int place, const Item& item) {
            const auto number = (Where::of(item).*get)();
            if constexpr (std::is_floating_point_v<decltype(number)>) {
              statement.bind(place, number);
            } else {
              statement.bind(place, static_cast<int64_t>(number));
            }
          },
          [](const SQLite::Column& value, Item& item) {
            using Number = decltype((Where::of(item).*get)());
            if constexpr (std::is_floating_point_v<Number>) {
              (Where::of(item).*set)(value.getDouble());
            } else {
              (Where::of(item).*set)(static_cast<Number>(value.getInt64()));
            }
          }};
}

// clang-format off
template <auto has, auto get, auto change>
constexpr auto fileText = bytesColumn<FileItem, Itself, has, get, change, writeText>;
template <auto has, auto get, auto change>
constexpr auto fileBytes = bytesColumn<FileItem, Itself, has, get, change, writeBlob>;
template <auto has, auto get, auto set>
constexpr auto fileNumber = numberColumn<FileItem, Itself, has, get, set>;
template <auto has, auto get, auto change>
constexpr auto detailText = bytesColumn<FileItem, Details, has, get, change, writeText>;
template <auto has, auto get, auto change>
constexpr auto detailBytes = bytesColumn<FileItem, Details, has, get, change, writeBlob>;
template <auto has, auto get, auto set>
constexpr auto detailNumber = numberColumn<FileItem, Details, has, get, set>;

using F = FileItem;
using E = FileExtInfo;

constexpr Column<FileItem> kCategoryColumn{
    "type", [](const FileItem& file) { return categoryOf(file) != 0; },
    [](SQLite::Statement& statement, int place, const FileItem& file) {
      statement.bind(place, categoryOf(file));
    },
    [](const SQLite::Column& value, FileItem& file) { file.set_file_type(value.getInt()); }};

constexpr Column<FileItem> kGroupColumn{
    "group_id", [](const FileItem& file) { return file.ext_info().pic_group_id() > 0; },
    [](SQLite::Statement& statement, int place, const FileItem& file) {
      statement.bind(place, file.ext_info().pic_group_id());
    },
    [](const SQLite::Column& value, FileItem& file) {
      file.mutable_ext_info()->set_pic_group_id(value.getInt());
    }};

constexpr Column<FileItem> kMusicColumn{
    "music_info", [](const FileItem& file) { return file.ext_info().has_music_info(); },
    [](SQLite::Statement& statement, int place, const FileItem& file) {
      const std::string bytes = file.ext_info().music_info().SerializeAsString();
      statement.bind(place, bytes.data(), static_cast<int>(bytes.size()));
    },
    [](const SQLite::Column& value, FileItem& file) {
      zelvar::FileExtInfo& details = *file.mutable_ext_info();
if (!details.mutable_music_info()->ParseFromString(bytesOf(value))) details.clear_music_info();
    }};

constexpr Column<FileItem> kFileColumns[] = {
    fileText<&F::has_file_id, &F::file_id, &F::mutable_file_id>("id"),
    fileText<&F::has_file_name, &F::file_name, &F::mutable_file_name>("name"),
    fileNumber<&F::has_file_size, &F::file_size, &F::set_file_size>("size"),
    fileBytes<&F::has_parent_dirkey, &F::parent_dirkey, &F::mutable_parent_dirkey>("pdirkey"),
    fileBytes<&F::has_sha, &F::sha, &F::mutable_sha>("sha"),
    fileBytes<&F::has_md5, &F::md5, &F::mutable_md5>("md5"),
    fileNumber<&F::has_create_time, &F::create_time, &F::set_create_time>("ctime"),
    fileNumber<&F::has_modify_time, &F::modify_time, &F::set_modify_time>("mtime"),
    kCategoryColumn,
    detailNumber<&E::has_taken_time, &E::taken_time, &E::set_taken_time>("ttime"),
    detailNumber<&E::has_duration, &E::duration, &E::set_duration>("duration"),
    detailText<&E::has_thumb_url, &E::thumb_url, &E::mutable_thumb_url>("url"),
    detailNumber<&E::has_latitude, &E::latitude, &E::set_latitude>("latitude"),
    detailNumber<&E::has_longitude, &E::longitude, &E::set_longitude>("longitude"),
    kGroupColumn,
    detailNumber<&E::has_orig_size, &E::orig_size, &E::set_orig_size>("orig_size"),
    detailBytes<&E::has_orig_sha, &E::orig_sha, &E::mutable_orig_sha>("orig_sha"),
    detailText<&E::has_event_id, &E::event_id, &E::mutable_event_id>("event_id"),
    kMusicColumn,
    fileText<&F::has_parent_dir_name, &F::parent_dir_name, &F::mutable_parent_dir_name>("pdir_name"),
    fileNumber<&F::has_star_flag, &F::star_flag, &F::set_star_flag>("star_flag"),
};

using D = DirItem;

constexpr Column<DirItem> kindColumn{
    "kind", [](const DirItem& dir) { return dir.ext_info().has_album_flag(); },
    [](SQLite::Statement& statement, int place, const DirItem& dir) {
      statement.bind(place, dir.ext_info().album_flag());
    },
    [](const SQLite::Column& value, DirItem& dir) {
      dir.mutable_ext_info()->set_album_flag(value.getUInt());
    }};

constexpr Column<DirItem> kDirColumns[] = {
    bytesColumn<D, Itself, &D::has_dirkey, &D::dirkey, &D::mutable_dirkey, writeBlob>("dirkey"),
    bytesColumn<D, Itself, &D::has_parent_dirkey, &D::parent_dirkey, &D::mutable_parent_dirkey,
                writeBlob>("pdirkey"),
    bytesColumn<D, Itself, &D::has_dir_name, &D::dir_name, &D::mutable_dir_name, writeText>("name"),
    numberColumn<D, Itself, &D::has_create_time, &D::create_time, &D::set_create_time>("ctime"),
    numberColumn<D, Itself, &D::has_modify_time, &D::modify_time, &D::set_modify_time>("mtime"),
    kindColumn,
    bytesColumn<D, Itself, &D::has_parent_dir_name, &D::parent_dir_name,
                &D::mutable_parent_dir_name, writeText>("pdir_name"),
};
// clang-format on

}  // namespace

CacheTables::CacheTables() : dirs("table_dir", kDirColumns), files("table_file", kFileColumns) {}

void CacheTables::create(base::Database& database) const {
  dirs.create(database);
  files.create(database);
  database.execute(R"(
    CREATE INDEX IF NOT EXISTS dir_by_parent ON table_dir (pdirkey);
    CREATE INDEX IF NOT EXISTS file_by_parent ON table_file (pdirkey);
    DROP INDEX IF EXISTS file_by_category;  -- of older caches, which held less
    DROP INDEX IF EXISTS file_in_category;
    CREATE INDEX IF NOT EXISTS file_of_category ON table_file (type, mtime, id, written);
    CREATE INDEX IF NOT EXISTS file_by_group ON table_file (group_id) WHERE group_id IS NOT NULL;
    CREATE TABLE IF NOT EXISTS table_dir_version (dirkey PRIMARY KEY NOT NULL, version, load_since);
    CREATE TABLE IF NOT EXISTS table_dirkey (dirkey PRIMARY KEY NOT NULL);
    CREATE TABLE IF NOT EXISTS table_file_version (
      type INTEGER PRIMARY KEY, version, finish_flag, load_since);
    CREATE TABLE IF NOT EXISTS table_clock (id INTEGER PRIMARY KEY, now INTEGER NOT NULL);
    INSERT OR IGNORE INTO table_clock VALUES (1, 1);
  )");
}

int64_t CacheTables::now(base::Database& database) {
  SQLite::Statement& clock = database.statement("SELECT now FROM table_clock");
  clock.executeStep();
  return clock.getColumn(0).getInt64();
}

int64_t CacheTables::tick(base::Database& database) {
  database.statement("UPDATE table_clock SET now = now + 1").exec();
  return now(database);
}

}  // namespace cloud
