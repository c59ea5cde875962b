#include "base/Text.h"
#include "sdk/cloud/protocol/feed.pb.h"
#include "service/account/Account.h"
#include "service/account/Items.h"
#include "service/account/Notes.h"

namespace service {
namespace {

using Activity = RecentFeed::Activity;
using FeedItemKind = RecentFeed::Kind;

constexpr size_t kRecordsInPage = 10;
constexpr size_t kItemsInPreview = 6;
constexpr size_t kItemsInPage = 100;
constexpr uint32_t kCheckSeconds = 60;

struct Wording {
  const char* type;
  const char* verb;
  const char* unit;
};

Wording wordingOf(Activity activity) {
  // In the order of the activities.
  static constexpr Wording kWordings[] = {
      {"upload", "上传了", "个文件"},   {"create_dir", "新建了", "个文件夹"},
      {"add_note", "新建了", "条笔记"}, {"modify_note", "修改了", "条笔记"},
      {"preview", "查看了", "个文件"},  {"play", "播放了", "个视频"},
      {"download", "下载了", "个文件"},
  };
  return kWordings[static_cast<size_t>(activity)];
}

int64_t idOf(const std::string& text) {
  return base::toNumber<int64_t>(text).value_or(0);
}

void fillItems(const View& account, const std::vector<RecentFeed::Item>& items,
               zelvar::RecentFeedDetail& detail) {
  for (const RecentFeed::Item& item : items) {
    if (item.kind == FeedItemKind::folder) {
      fill(account.tree.folder(account.user, item.key), *detail.add_dirs());
    } else if (item.kind == FeedItemKind::file) {
      fill(account, account.tree.file(account.user, item.key), *detail.add_files());
    } else {
      *detail.add_notes()->mutable_basic_info() = findNote(account, item.key).basic_info();
    }
  }
}

void fillRecord(const View& account, const RecentFeed::Record& record,
                zelvar::RecentFeedItem& item) {
  std::map<FeedItemKind, uint32_t> counts = account.feed.counts(record.id);
  const Wording wording = wordingOf(record.activity);
  item.set_feed_id(std::to_string(record.id));
  item.set_type(wording.type);
  item.set_create_time(static_cast<uint64_t>(record.created));
  item.set_modify_time(static_cast<uint64_t>(record.modified));
  item.set_dir_total_num(counts[FeedItemKind::folder]);
  item.set_file_total_num(counts[FeedItemKind::file]);
  item.set_note_total_num(counts[FeedItemKind::note]);
  const uint32_t total = item.dir_total_num() + item.file_total_num() + item.note_total_num();
  item.set_description(wording.verb + std::to_string(total) + wording.unit);
  ListVersion top;
  fillItems(account, account.feed.items(account.user, record.id, top, kItemsInPreview),
            *item.mutable_preview());
}

/// The list and the items of an entry are paged alike.
template <class Request, class Reply, class FillPage>
void fillFeedPage(const View& account, const Request& request, Reply& reply, FillPage fillPage) {
  checkLogins(account, request.local_version());
  auto version = ListVersion::startOfPage(request.load_type() == 0, request.local_version(),
                                          account.feed.lastChange(account.user));
  reply.set_unchanged(!version);
  if (!version) return;
  fillPage(*version);
  reply.set_finish_flag(version->isFinished());
  reply.set_server_version(version->text() + loginsOf(account));
}

void listFeed(const View& account, const zelvar::PageGetRecentFeedListMsgReq& request,
              zelvar::PageGetRecentFeedListMsgRsp& reply) {
  fillFeedPage(account, request, reply, [&](ListVersion& version) {
    for (const auto& record : account.feed.records(account.user, version, kRecordsInPage)) {
      fillRecord(account, record, *reply.add_feeds());
    }
  });
}

void feedDetail(const View& account, const zelvar::PageGetRecentFeedDetailMsgReq& request,
                zelvar::PageGetRecentFeedDetailMsgRsp& reply) {
  fillFeedPage(account, request, reply, [&](ListVersion& version) {
    fillItems(account,
              account.feed.items(account.user, idOf(request.feed_id()), version, kItemsInPage),
              *reply.mutable_detail());
  });
}

void checkFeed(const View& account, const zelvar::CheckFeedListHasUpdateMsgReq& request,
               zelvar::CheckFeedListHasUpdateMsgRsp& reply) {
  const ListVersion known = ListVersion::parse(request.local_version()).value_or(ListVersion());
  reply.set_nothing_new(!account.feed.hasNewsSince(account.user, known.change));
  reply.set_check_interval(kCheckSeconds);
}

void notifyFeed(Account& account, const zelvar::UserOperateNotifyMsgReq& request,
                zelvar::UserOperateNotifyMsgRsp&) {
  static constexpr Activity kByCode[] = {Activity::viewed, Activity::played, Activity::downloaded,
                                         Activity::downloaded};
  const int code = request.operate_code();
  if (code < 1 || code > std::ssize(kByCode)) throw Refusal{Code::badRequest};
  for (const auto& each : request.files()) {
    // Files of albums and of links are reported too; they have no place in this feed.
    const std::optional<Entry> file = account.tree.find(account.user, each.file_id());
    if (file && !file->isFolder && !file->bin) account.feed.add(kByCode[code - 1], *file);
  }
}

void removeFeeds(Account& account, const zelvar::BatchDelRecentFeedItemMsgReq& request,
                 zelvar::BatchDelRecentFeedItemMsgRsp&) {
  for (const std::string& id : request.feed_ids()) account.feed.remove(account.user, idOf(id));
}

void removeFeedItems(Account& account, const zelvar::DelDirFileInFeedItemMsgReq& request,
                     zelvar::DelDirFileInFeedItemMsgRsp&) {
  const int64_t id = idOf(request.feed_id());
  for (const std::string& key : request.file_ids()) account.feed.removeItem(account.user, id, key);
  for (const std::string& key : request.dirkeys()) account.feed.removeItem(account.user, id, key);
}

}  // namespace

std::vector<Command> feedCommands() {
  return {command(27001, &listFeed),    command(27002, &feedDetail),
          command(27010, &checkFeed),   command(27050, &notifyFeed),
          command(27070, &removeFeeds), command(27072, &removeFeedItems)};
}

}  // namespace service
