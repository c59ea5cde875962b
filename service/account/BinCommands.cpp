#include <algorithm>

#include "base/Clock.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "service/account/Account.h"
#include "service/account/BinTime.h"
#include "service/account/Items.h"

namespace service {
namespace {

constexpr int64_t kSoonMs = 6LL * 24 * 3600 * 1000;
constexpr int kMostErased = 100;  // at once, beside the question that was asked

/// What has been there for a month goes whenever somebody looks. Nobody is shown what is left for
/// the next time.
void eraseOverdue(Account& account, int64_t now) {
  const int64_t limit = passBinTime(account, now);
  for (int count = 0; count < kMostErased; ++count) {
    const std::optional<Entry> entry = account.tree.overdue(account.user, limit);
    if (!entry) return;
    account.tree.erase(*entry);
  }
}

template <class Item>
void fillTimes(const Entry& entry, Item& item) {
  item.set_delete_time(static_cast<uint64_t>(entry.binned));
  // The client takes this for the moment at which the entry goes for good.
  item.set_time_left(static_cast<uint64_t>(entry.keptUntil));
}

void listBin(Account& account, const zelvar::DiskRecycleListMsgReq& request,
             zelvar::DiskRecycleListMsgRsp& reply) {
  const int64_t now = base::clock().wallMs();
  eraseOverdue(account, now);
  const int count = static_cast<int>(std::clamp(request.count(), 1u, 1000u));
  std::vector<Entry> entries = account.tree.bin(
      account.user, now, static_cast<int>(request.start()), count + 1, request.reverse_order());
  reply.set_finish_flag(entries.size() <= static_cast<size_t>(count));
  if (!reply.finish_flag()) entries.pop_back();
  for (const Entry& entry : entries) {
    if (entry.isFolder) {
      auto& item = *reply.add_dirs();
      item.set_dirkey(entry.key);
      item.set_dir_name(entry.name);
      fillTimes(entry, item);
      continue;
    }
    zelvar::FileItem file;
    fill(account, entry, file);
    auto& item = *reply.add_files();
    item.set_file_id(entry.key);
    item.set_file_name(entry.name);
    item.set_file_size(static_cast<uint64_t>(entry.size));
    item.set_sha(entry.sha);
    item.set_md5(entry.md5);
    item.set_thumb_url(file.ext_info().thumb_url());
    item.set_duration(static_cast<uint32_t>(file.ext_info().duration()));
    fillTimes(entry, item);
  }
}

/// The entry as the bin shows it; none when it is not there.
std::optional<Entry> binned(Account& account, const std::string& key) {
  std::optional<Entry> entry = account.tree.find(account.user, key);
  if (!entry || entry->bin != entry->id) return std::nullopt;
  return entry;
}

void restoreFromBin(Account& account, const zelvar::DiskRecycleDirFileBatchRestoreMsgReq& request,
                    zelvar::DiskRecycleDirFileBatchRestoreMsgRsp& reply) {
  const auto restoreOne = [&](const std::string& key, Code missing) {
    const std::optional<Entry> entry = account.tree.find(account.user, key);
    // An earlier request has brought it back already, and its response was lost.
    if (entry && !entry->bin) return 0;
    if (!entry || entry->bin != entry->id) return static_cast<int>(missing);
    account.tree.restore(*entry);
    return 0;
  };
  for (const auto& each : request.dirs()) {
    auto& result = *reply.add_dirs();
    result.set_dirkey(each.dirkey());
    result.set_ret_code(restoreOne(each.dirkey(), Code::noFolder));
  }
  for (const auto& each : request.files()) {
    auto& result = *reply.add_files();
    result.set_file_id(each.file_id());
    result.set_ret_code(restoreOne(each.file_id(), Code::noFile));
  }
}

void countBin(Account& account, const zelvar::DiskRecycleOverdueDirFileNumGetMsgReq&,
              zelvar::DiskRecycleOverdueDirFileNumGetMsgRsp& reply) {
  const int64_t now = base::clock().wallMs();
  eraseOverdue(account, now);
  const auto leavingUntil = [&](int64_t time) {
    return static_cast<uint64_t>(account.tree.binCount(account.user, now, time));
  };
  reply.set_overdue_num_1(leavingUntil(now + kSoonMs));
  reply.set_total_num_4(leavingUntil(now + kKeptInBinMs));
}

void clearBin(Account& account, const zelvar::DiskRecycleDirFileClearMsgReq& request,
              zelvar::DiskRecycleDirFileClearMsgRsp& reply) {
  // What is gone already is what was asked for.
  const auto eraseOne = [&](const std::string& key) {
    if (const auto entry = binned(account, key)) account.tree.erase(*entry);
  };
  for (const auto& each : request.dirs()) {
    eraseOne(each.dirkey());
    auto& result = *reply.add_dirs();
    result.set_dirkey(each.dirkey());
    result.set_ret_code(0);
  }
  for (const auto& each : request.files()) {
    eraseOne(each.file_id());
    auto& result = *reply.add_files();
    result.set_file_id(each.file_id());
    result.set_ret_code(0);
  }
}

}  // namespace

std::vector<Command> binCommands() {
  return {seldomChange(command(2702, &listBin)), command(2708, &restoreFromBin),
          seldomChange(command(2709, &countBin)),
          withReserve(DiskReserve::Use::erase, command(2710, &clearBin))};
}

}  // namespace service
