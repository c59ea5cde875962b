#include <algorithm>
#include <map>

#include "base/Clock.h"
#include "sdk/cloud/protocol/picgroup.pb.h"
#include "service/account/Account.h"
#include "service/account/Items.h"
#include "service/account/Sql.h"
#include "service/account/Values.h"

namespace service {
namespace {

constexpr const char* kDefaultName = "未分组";

/// The default group is made when it is first needed.
void prepareGroups(Account& account) {
  const bool isThere =
      number(account.database, "SELECT count(*) FROM picture_group WHERE user = ? AND id = ?",
             account.user, kDefaultGroup) != 0;
  if (isThere) return;
  run(account.database, "INSERT INTO picture_group VALUES (?1, ?2, ?3, ?4, ?4, '')", account.user,
      kDefaultGroup, std::string(kDefaultName), account.tree.root(account.user).created);
}

/// Refuses a group that the user does not have.
void touch(Account& account, int64_t group) {
  prepareGroups(account);
  if (run(account.database, "UPDATE picture_group SET modified = ? WHERE user = ? AND id = ?",
          base::clock().wallMs(), account.user, group) == 0) {
    throw Refusal{Code::noFolder};
  }
}

void checkFreeName(Account& account, const std::string& name, int64_t group) {
  checkName(name);
  if (number(account.database,
             "SELECT 1 FROM picture_group WHERE user = ? AND name = ? AND id <> ?", account.user,
             name, group) != 0) {
    throw Refusal{Code::nameTaken};
  }
}

void setGroup(Account& account, const Entry& picture, int32_t group) {
  zelvar::FileExtInfo media = mediaOf(picture);
  media.set_pic_group_id(group);
  account.tree.setMedia(picture, media.SerializeAsString());
}

struct Pictures {
  int64_t count = 0;
  int64_t newest = 0;
};

/// The pictures of each group that has some.
std::map<int32_t, Pictures> countPictures(const View& account) {
  std::map<int32_t, Pictures> groups;
  Pictures others{number(account.database,
                         "SELECT count(*) FROM entry WHERE user = ? AND kind = ? AND bin = 0",
                         account.user, static_cast<int>(FileKind::picture))};
  eachRow(query(account.database,
                "SELECT pic_group, count(*), id, max(change) FROM grouped JOIN entry ON id = entry "
                "WHERE grouped.user = ? AND kind = ? AND bin = 0 GROUP BY pic_group",
                account.user, static_cast<int>(FileKind::picture)),
          [&](Row row) {
            const auto group = static_cast<int32_t>(row.number());
            groups[group] = {row.number(), row.number()};
            others.count -= groups[group].count;
          });
  others.newest = number(account.database,
                         "SELECT id FROM entry WHERE user = ? AND kind = ? AND bin = 0 AND "
                         "NOT EXISTS (SELECT 1 FROM grouped WHERE entry = id) "
                         "ORDER BY change DESC LIMIT 1",
                         account.user, static_cast<int>(FileKind::picture));
  groups[kDefaultGroup] = others;
  return groups;
}

void listGroups(Account& account, const zelvar::LibGetPicGroupMsgReq&,
                zelvar::LibGetPicGroupMsgRsp& reply) {
  prepareGroups(account);
  std::map<int32_t, Pictures> pictures = countPictures(account);
  const auto addGroup = [&](Row row) {
    zelvar::LibPicGroupItem& group = *reply.add_groups();
    group.set_group_id(static_cast<int32_t>(row.number()));
    group.set_group_name(row.text());
    group.set_create_time(row.number());
    group.set_modify_time(row.number());
    const Pictures& inside = pictures[group.group_id()];
    group.set_photo_count(static_cast<int32_t>(inside.count));
    if (inside.count == 0) return;
    std::optional<Entry> cover = account.tree.find(account.user, row.text());
    const bool isInside = cover && !cover->bin && groupOf(mediaOf(*cover)) == group.group_id();
    if (!isInside) cover = account.tree.findById(account.user, inside.newest);
    if (cover) fill(account, *cover, *group.mutable_cover_file());
  };
  eachRow(query(account.database,
                "SELECT id, name, created, modified, cover FROM picture_group WHERE user = ? "
                "ORDER BY id",
                account.user),
          addGroup);
}

void createGroup(Account& account, const zelvar::LibCreatePicGroupMsgReq& request,
                 zelvar::LibCreatePicGroupMsgRsp& reply) {
  prepareGroups(account);
  checkFreeName(account, request.group_name(), 0);
  // An id is never used twice: caches may still file pictures under it.
  const int64_t id = std::max<int64_t>(numberValue(account, "groups.last"), kDefaultGroup) + 1;
  setValue(account, "groups.last", std::to_string(id));
  run(account.database, "INSERT INTO picture_group VALUES (?1, ?2, ?3, ?4, ?4, '')", account.user,
      id, request.group_name(), base::clock().wallMs());
  reply.set_group_id(static_cast<int32_t>(id));
  reply.set_group_name(request.group_name());
}

void renameGroup(Account& account, const zelvar::LibModPicGroupMsgReq& request,
                 zelvar::LibModPicGroupMsgRsp&) {
  if (request.group_id() == kDefaultGroup) throw Refusal{Code::notAllowed};
  touch(account, request.group_id());
  checkFreeName(account, request.new_group_name(), request.group_id());
  run(account.database, "UPDATE picture_group SET name = ? WHERE user = ? AND id = ?",
      request.new_group_name(), account.user, request.group_id());
}

void setGroupCover(Account& account, const zelvar::LibSetCoverMsgReq& request,
                   zelvar::LibSetCoverMsgRsp&) {
  touch(account, request.group_id());
  const Entry picture = account.tree.file(account.user, request.file_id());
  if (groupOf(mediaOf(picture)) != request.group_id()) throw Refusal{Code::noFile};
  run(account.database, "UPDATE picture_group SET cover = ? WHERE user = ? AND id = ?", picture.key,
      account.user, request.group_id());
}

void moveToGroup(Account& account, const zelvar::DiskPicGroupIDMoveMsgReq& request,
                 zelvar::DiskPicGroupIDMoveMsgRsp& reply) {
  touch(account, static_cast<int64_t>(request.dst_group_id()));
  for (const auto& each : request.files()) {
    const std::optional<Entry> picture = account.tree.find(account.user, each.file_id());
    const bool exists = picture && !picture->bin && picture->kind == FileKind::picture;
    if (exists) setGroup(account, *picture, static_cast<int32_t>(request.dst_group_id()));
    zelvar::DiskModFileInfoRsp& result = *reply.add_files();
    result.set_file_id(each.file_id());
    result.set_ret_code(exists ? 0 : static_cast<int>(Code::noFile));
  }
}

void removeGroup(Account& account, const zelvar::DiskPicGroupDeleteReq& request,
                 zelvar::DiskPicGroupDeleteRsp&) {
  if (request.group_id() == kDefaultGroup) throw Refusal{Code::notAllowed};
  // Also those in the bin. The oldest first, so that their order stays.
  const std::vector<int64_t> inside =
      numbers(query(account.database,
                    "SELECT id FROM grouped JOIN entry ON id = entry "
                    "WHERE grouped.user = ? AND pic_group = ? ORDER BY change",
                    account.user, request.group_id()));
  for (const int64_t id : inside) {
    setGroup(account, account.tree.findById(account.user, id).value(), kDefaultGroup);
  }
  run(account.database, "DELETE FROM picture_group WHERE user = ? AND id = ?", account.user,
      request.group_id());
}

}  // namespace

std::vector<Command> groupCommands() {
  return {command(2624, &moveToGroup),
          command(2802, &removeGroup),
          readAll(seldomChange(command(26121, &listGroups))),
          once(command(26122, &createGroup)),
          command(26123, &renameGroup),
          command(26127, &setGroupCover)};
}

}  // namespace service
