#include "sdk/cloud/protocol/archive.pb.h"
#include "service/account/Account.h"
#include "service/account/Archives.h"

namespace service {
namespace {

enum ClientState : uint32_t { unpacking = 1, unpacked = 2 };

void startUnpacking(Account& account, const zelvar::DiskFileDecompressMsgReq& request,
                    zelvar::DiskFileDecompressMsgRsp&) {
  account.archives.begin(account.tree.file(account.user, request.file_id()),
                         account.tree.folder(account.user, request.dst_dirkey()));
}

void queryUnpacking(const View& account, const zelvar::DiskFileDecompressQueryMsgReq& request,
                    zelvar::DiskFileDecompressQueryMsgRsp& reply) {
  const Archives::Progress progress = account.archives.progress(
      account.database, account.tree.file(account.user, request.file_id()));
  // Nothing to tell of an archive that nobody has unpacked.
  if (progress.folder.empty()) return;
  reply.set_dst_dirkey(progress.folder);
  reply.set_state(progress.isDone ? unpacked : unpacking);
}

}  // namespace

std::vector<Command> archiveCommands() {
  return {command(2224, &queryUnpacking), once(command(2626, &startUnpacking))};
}

}  // namespace service
