#include <algorithm>
#include <ctime>

#include "base/Clock.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "sdk/cloud/protocol/account.pb.h"
#include "sdk/cloud/protocol/activity.pb.h"
#include "sdk/cloud/protocol/clipboard.pb.h"
#include "sdk/cloud/protocol/config.pb.h"
#include "sdk/cloud/protocol/office.pb.h"
#include "sdk/cloud/protocol/statistics.pb.h"
#include "service/account/Account.h"
#include "service/account/Items.h"
#include "service/account/Release.h"
#include "service/account/Sql.h"
#include "service/account/Values.h"

namespace service {
namespace {

constexpr uint32_t kMostInBatch = 100;
constexpr int64_t kDayFlow = 20LL << 30;
constexpr int kMostClips = 100;
constexpr int kMostReports = 10'000;
constexpr size_t kLongestAnswer = 1 << 20;  // clients accept no more

void accountInfo(const View& account, const zelvar::DiskUserInfoGetMsgReq&,
                 zelvar::DiskUserInfoGetMsgRsp& reply) {
  const Entry root = account.tree.root(account.user);
  const int64_t used = account.tree.usedSpace(account.user);
  const int64_t room = std::min(kTotalSpace - used, account.contents.room());
  reply.set_uin(account.user);
  reply.set_nickname(nicknameOf(account, account.user));
  reply.set_root_dirkey(root.key);
  reply.set_main_dirkey(root.key);
  reply.set_total_space(used + room);
  reply.set_used_space(static_cast<uint64_t>(used));
  reply.set_pwd_open(value(account, "password").has_value());
  reply.set_server_time(base::clock().wallMs());
  reply.set_filename_max_len(kLongestName);
  reply.set_filepath_max_len(4096);
  reply.set_dir_level_max(64);
  reply.set_max_batch_dir_delete_number(kMostInBatch);
  reply.set_max_batch_file_delete_number(kMostInBatch);
  reply.set_max_batch_dir_move_number(kMostInBatch);
  reply.set_max_batch_file_move_number(kMostInBatch);
  reply.set_max_batch_dir_restore_number(kMostInBatch);
  reply.set_max_batch_file_restore_number(kMostInBatch);
  reply.set_max_batch_dir_clear_number(kMostInBatch);
  reply.set_max_batch_file_clear_number(kMostInBatch);
}

// Settings.

void clientConfig(const View& account, const zelvar::DiskConfigGetMsgReq&,
                  zelvar::DiskConfigGetMsgRsp& reply) {
  static constexpr std::pair<const char*, const char*> kValues[] = {
      {"VideoPreview_support_ext", "mp4|mov|m4v|3gp|avi|mkv|flv|wmv"},
      {"CloudDecompress_support_ext", "zip,100|rar,100|7z,100"},
      {"ClientParam_office_edit_support_ext", "doc|docx|xls|xlsx|csv|ppt|pptx"},
      {"CloudPic_aggregate_distance", "1000"},
      {"Upload_flow_per_day", "20|20"},
      {"Push_baked", "60"},
      {"ClientParam_use_huv", "1"},
  };
  reply.mutable_share_path()->set_share_to_kx(true);
  reply.mutable_share_path()->set_share_to_gx(true);
  reply.mutable_share_path()->set_share_to_other(true);
  reply.mutable_client_param_flag()->set_app_store_grade_open(true);
  const auto add = [&](const std::string& key, const std::string& value) {
    auto& item = *reply.mutable_key_value_info()->add_items();
    item.set_key(key);
    item.set_value(value);
  };
  for (const auto& [key, value] : kValues) add(key, value);
  const std::string previewed = "doc|docx|xls|xlsx|csv|ppt|pptx|pdf|txt|zip|rar|7z";
  add("FilePreview_support_ext", previewed);
  for (const std::string_view each : base::split(previewed, '|')) {
    add("FilePreview_ext_" + std::string(each), std::string(each) + "|preview.html");
  }
  const std::string origin = account.links.server();
  add("ClientParam_errcode_tip", "{1053|网盘空间不足，|查看解决办法|" + origin + "/tips/space|" +
                                     origin + "/pictures/full.png}");
  add("ClientParam_activity_url", origin + "/activity");
  add("ClientParam_cookie_domain", account.links.address().host);
  add("ClientParam_advertise", "0|" + origin + "/share-links/|{玩转Zelvar}" + origin +
                                   "/activity|{常见问题解答}" + origin + "/help");
}

/// When the day has begun here, where the user is at home.
int64_t midnight() {
  const std::time_t now = base::clock().wallMs() / 1000;
  std::tm day{};
  ::localtime_r(&now, &day);
  day.tm_hour = day.tm_min = day.tm_sec = 0;
  day.tm_isdst = -1;
  return int64_t{std::mktime(&day)} * 1000;
}

void userConfig(const View& account, const zelvar::DiskUserConfigGetMsgReq& request,
                zelvar::DiskUserConfigGetMsgRsp& reply) {
  if (request.get_group_10()) reply.mutable_group_10();
  if (request.get_sync_disk_info()) reply.mutable_sync_disk_info()->set_sync_enable(false);
  if (request.get_group_30()) reply.mutable_group_30();
  if (request.get_day_flow_info()) {
    reply.mutable_day_flow_info()->set_max_upload_flow_per_day(kDayFlow);
    reply.mutable_day_flow_info()->set_uploaded_flow_today(
        account.tree.addedSince(account.user, midnight()));
  }
  if (request.get_group_50()) reply.mutable_group_50();
  if (request.get_group_60()) reply.mutable_group_60();
}

void readValues(const View& account, const zelvar::CloudConfigGetMsgReq& request,
                zelvar::CloudConfigGetMsgRsp& reply) {
  size_t bytes = 0;
  for (const auto& each : request.items()) {
    const auto kept = value(account, "client." + each.key());
    if (!kept) continue;
    bytes += kept->size();
    if (bytes > kLongestAnswer) throw Refusal{Code::badRequest};
    auto& item = *reply.add_items();
    item.set_key(each.key());
    item.set_value(*kept);
  }
}

void writeValues(Account& account, const zelvar::CloudConfigSetMsgReq& request,
                 zelvar::CloudConfigSetMsgRsp& reply) {
  account.contents.expectRoom(request.ByteSizeLong());
  for (const auto& each : request.items()) {
    setValue(account, "client." + each.key(), each.value());
    auto& item = *reply.add_items();
    item.set_key(each.key());
    item.set_ret_code(0);
  }
}

void newestVersion(const View& account, const zelvar::AutoUpdateGetUpdateVersionReqMsg&,
                   zelvar::AutoUpdateGetUpdateVersionRspMsg& reply) {
  const Release release = storedRelease(account);
  const bool isOffered = release.version != 0;
  reply.set_update_type(isOffered ? (release.isForced ? 2 : 1) : 0);
  reply.set_show_dialog(isOffered);
  reply.set_latest_version(release.version);
  reply.set_version_name(release.name);
  reply.set_version_desc(release.news);
}

// The clipboard. A version is the number of the last message.

void addClip(Account& account, const zelvar::ClipBoardUploadMsgReq& request,
             zelvar::ClipBoardUploadMsgRsp& reply) {
  zelvar::ClipBoardMsgInfo clip = request.msg();
  if (clip.create_time() == 0) clip.set_create_time(base::clock().wallMs());
  account.contents.expectRoom(clip.ByteSizeLong());
  run(account.database, "INSERT INTO clip (user, message) VALUES (?, ?)", account.user,
      Blob{clip.SerializeAsString()});
  reply.set_server_version(account.database.handle().getLastInsertRowid());
  run(account.database,
      "DELETE FROM clip WHERE user = ?1 AND id <= (SELECT id FROM clip WHERE user = ?1 "
      "ORDER BY id DESC LIMIT 1 OFFSET ?2)",
      account.user, kMostClips);
}

/// What finds no room comes with the next answer.
void fetchClips(const View& account, const zelvar::ClipBoardDownloadMsgReq& request,
                zelvar::ClipBoardDownloadMsgRsp& reply) {
  int64_t version = request.local_version();
  SQLite::Statement& rows =
      query(account.database, "SELECT id, message FROM clip WHERE user = ? AND id > ? ORDER BY id",
            account.user, version);
  size_t bytes = 0;
  while (rows.executeStep()) {
    const std::string message = rows.getColumn(1).getString();
    bytes += message.size();
    if (bytes > kLongestAnswer && reply.msgs_size() > 0) break;
    version = rows.getColumn(0).getInt64();
    reply.add_msgs()->ParseFromString(message);
  }
  rows.reset();
  reply.set_server_version(version);
}

// Activities and what users report.

void report(Account& account, const char* kind, const std::string& text) {
  account.contents.expectRoom(std::ssize(text));
  run(account.database, "INSERT INTO report (user, kind, time, text) VALUES (?, ?, ?, ?)",
      account.user, std::string(kind), base::clock().wallMs(), Blob{text});
  run(account.database, "DELETE FROM report WHERE id <= ?",
      account.database.handle().getLastInsertRowid() - kMostReports);
}

void activities(const View& account, const zelvar::ZelvarActGetActivityMsgReq&,
                zelvar::ZelvarActGetActivityMsgRsp& reply) {
  auto& bar = *reply.add_yellow_bars();
  bar.set_act_id(1);
  bar.set_bar_title("Zelvar");
  bar.set_message("欢迎使用Zelvar");
  bar.set_url(account.links.server() + "/activity");
  bar.set_image_url(account.links.server() + "/pictures/welcome.png");
  bar.set_start_time(0);
  bar.set_end_time(base::clock().wallMs() + 365LL * 24 * 3600 * 1000);
  auto& activity = *reply.add_activities();
  activity.set_act_id(bar.act_id());
  activity.set_url(bar.url());
  activity.set_start_time(bar.start_time());
  activity.set_end_time(bar.end_time());
}

void feedback(Account& account, const zelvar::ZelvarActFeedBackMsgReq& request,
              zelvar::ZelvarActFeedBackMsgRsp& reply) {
  report(account, "feedback", request.SerializeAsString());
  reply.set_text("感谢您的反馈");
}

void redDot(const View& account, const zelvar::ZelvarActGetRedDotMsgReq&,
            zelvar::ZelvarActGetRedDotMsgRsp& reply) {
  reply.set_red_dot(!value(account, "activity.seen"));
}

void clearRedDot(Account& account, const zelvar::ZelvarActSetRedDotMsgReq&,
                 zelvar::ZelvarActSetRedDotMsgRsp&) {
  setValue(account, "activity.seen", "1");
}

void statistics(Account& account, const zelvar::KzxProxyClientReq& request,
                zelvar::KzxProxyClientRsp&) {
  const std::string text = request.SerializeAsString();
  // On a full disk they are dropped: phones would send all of them again every minute.
  if (std::ssize(text) <= account.contents.room()) report(account, "statistics", text);
}

// Tickets for web pages.

void chatTicket(const View&, const zelvar::GxLoginTicketGetMsgReq&,
                zelvar::GxLoginTicketGetMsgRsp& reply) {
  reply.set_ticket(base::random().bytes(32));
  reply.set_key_type(1);
}

void officeCode(const View&, const zelvar::WopiGrantAuthCodeMsgReq&,
                zelvar::WopiGrantAuthCodeMsgRsp& reply) {
  reply.set_auth_code(base::random().uuid());
}

void officeFile(const View& account, const zelvar::WopiGetUpdateInfoMsgReq& request,
                zelvar::WopiGetUpdateInfoMsgRsp& reply) {
  fill(account, account.tree.file(account.user, request.file_id()), *reply.mutable_file());
  reply.set_updated(true);
}

}  // namespace

std::vector<Command> serviceCommands() {
  return {
      command(2201, &accountInfo),
      command(2225, &userConfig),
      once(shortOnly(command(13001, &addClip))),
      command(13002, &fetchClips),
      shortOnly(command(15012, &statistics)),
      command(17001, &activities),
      once(command(17003, &feedback)),
      command(17010, &redDot),
      command(17011, &clearRedDot),
      command(203002, &newestVersion),
      command(207000, &clientConfig),
      command(207001, &readValues),
      command(207002, &writeValues),
      command(218001, &officeCode),
      command(218047, &officeFile),
      command(243102, &chatTicket),
  };
}

}  // namespace service
