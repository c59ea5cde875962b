#include <algorithm>

#include "base/Text.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "service/account/Account.h"
#include "service/account/Items.h"
#include "service/account/ListVersion.h"

namespace service {
namespace {

constexpr int kPicturesAndFilms = 24;
constexpr int kStarred = 101;
constexpr int kMostFilesInPage = 1000;
/// Packed, twice as many are more than clients accept.
constexpr size_t kStarredInPage = 4000;

int pageSize(int asked) {
  return asked > 0 ? std::min(asked, kMostFilesInPage) : kMostFilesInPage;
}

/// A version is the star and the id of the last file that the client has.
void listStarred(const View& account, const zelvar::LibInfoListGetMsgReq& request,
                 zelvar::LibInfoListGetMsgRsp& reply) {
  const ListVersion from = ListVersion::parse(request.local_version())
                               .value_or(ListVersion{.change = ListVersion::kTop});
  std::vector<Entry> files =
      account.tree.starredFiles(account.user, from.change, from.place, kStarredInPage + 1);
  const bool isLast = files.size() <= kStarredInPage;
  if (!isLast) files.pop_back();
  for (const Entry& file : files) fill(account, file, *reply.add_files());
  reply.set_finish_flag(isLast ? 1 : 0);
  reply.set_server_version(files.empty()
                               ? request.local_version()
                               : ListVersion{files.back().starred, files.back().id}.text());
}

void listCategory(const View& account, const zelvar::LibInfoListGetMsgReq& request,
                  zelvar::LibInfoListGetMsgRsp& reply) {
  if (request.file_type() == kStarred) return listStarred(account, request, reply);
  std::vector<FileKind> kinds = {FileKind::picture, FileKind::film};
  if (request.file_type() != kPicturesAndFilms) {
    if (request.file_type() < 1 || request.file_type() > 5) throw Refusal{Code::badRequest};
    kinds = {static_cast<FileKind>(request.file_type())};
  }
  const Page page = account.tree.listFiles(account.user, kinds, request.load_type() == 1,
                                           request.local_version(), pageSize(request.page_size()));
  checkLogins(account, request.local_version());
  for (const Entry& file : page.entries) {
    if (isListed(account, file)) fill(account, file, *reply.add_files());
  }
  for (const Page::Gone& gone : page.gone) {
    auto& item = *reply.add_files();
    item.set_file_id(gone.key);
    item.set_change_status(1);
  }
  reply.set_finish_flag(page.finished ? 1 : 0);
  reply.set_server_version(page.version + loginsOf(account));
}

void listTimes(const View& account, const zelvar::LibPicVideoInfoListGetMsgReq& request,
               zelvar::LibPicVideoInfoListGetMsgRsp& reply) {
  const int limit = pageSize(request.page_size());
  const int64_t newest = account.tree.lastChange(account.user);
  const ListVersion from = ListVersion::ofChanges(request.local_version(), newest);
  if (!account.tree.knowsChange(account.user, from.change)) throw Refusal{Code::versionLost};
  std::vector<Entry> files;
  const auto add = [&](std::vector<Entry> found) {
    std::ranges::move(found, std::back_inserter(files));
  };
  for (const FileKind kind : {FileKind::picture, FileKind::film}) {
    add(account.tree.filesSince(account.user, kind, from.place, limit + 1));
    // A phone that has never heard of a photo would take its deletion for a loss, and send it
    // again.
    add(account.tree.binnedSince(account.user, kind, std::max(from.change, from.place), limit + 1));
  }
  std::ranges::sort(files, {}, &Entry::change);
  const bool finished = files.size() <= static_cast<size_t>(limit);
  if (!finished) files.resize(static_cast<size_t>(limit));
  for (const Entry& file : files) {
    if (!isListed(account, file)) continue;
    auto& item = *reply.add_items();
    const auto media = mediaOf(file);
    item.set_taken_time(media.taken_time());
    // Phones look for their originals here, also for those that were compressed on the way.
    item.set_file_size(media.orig_size() != 0 ? media.orig_size()
                                              : static_cast<uint64_t>(file.size));
  }
  reply.set_finish_flag(finished ? 1 : 0);
  reply.set_server_version(finished ? std::to_string(newest)
                                    : ListVersion{from.change, files.back().change}.text());
}

void queryFiles(Account& account, const zelvar::DiskFileBatchQueryMsgReq& request,
                zelvar::DiskFileBatchQueryMsgRsp& reply) {
  for (const auto& each : request.files()) {
    // Those that are gone are left out, or nobody would hear of the others.
    const std::optional<Entry> file = account.tree.find(account.user, each.file_id());
    if (!file || file->isFolder || file->bin || !account.contents.has(*file)) continue;
    zelvar::FileItem& item = *reply.add_files();
    fill(account, *file, item);
    account.promised.push_back(*file);
    // Phones delete their originals by the digests that this names. Once a long film has been read,
    // the next answer has its own.
    if (account.contents.takesLongToRead(*file)) item.clear_sha();
  }
}

void queryStars(const View& account, const zelvar::LibBatchQueryGroupStarMsgReq& request,
                zelvar::LibBatchQueryGroupStarMsgRsp& reply) {
  for (const auto& each : request.files()) {
    fill(account, account.tree.file(account.user, each.file_id()), *reply.add_files());
  }
}

void queryDetails(const View& account, const zelvar::FileDetailPictureMsgReq& request,
                  zelvar::FileDetailPictureMsgRsp& reply) {
  for (const auto& each : request.files()) {
    fill(account, account.tree.file(account.user, each.file_id()), *reply.add_details());
  }
}

}  // namespace

std::vector<Command> libraryCommands() {
  return {seldomChange(command(2206, &queryFiles)), command(26113, &listCategory),
          command(26114, &listTimes), command(26251, &queryStars), command(245810, &queryDetails)};
}

}  // namespace service
