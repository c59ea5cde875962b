#include "sdk/cloud/protocol/archive.pb.h"
#include "service/account/Account.h"
#include "service/account/Archives.h"

namespace service {
namespace {

enum State : uint32_t { running = 1, finished = 2 };

void unpack(Account& account, const zelvar::DiskFileDecompressMsgReq& request,
            zelvar::DiskFileDecompressMsgRsp&) {
  account.archives.begin(account.tree.file(account.user, request.file_id()),
                         account.tree.folder(account.user, request.dst_dirkey()));
}

void query(Account& account, const zelvar::DiskFileDecompressQueryMsgReq& request,
           zelvar::DiskFileDecompressQueryMsgRsp& reply) {
  const Archives::Progress progress =
      account.archives.progress(account.tree.file(account.user, request.file_id()));
  // Nothing to tell of an archive that nobody has unpacked.
  if (progress.folder.empty()) return;
  reply.set_dst_dirkey(progress.folder);
  reply.set_state(progress.isDone ? finished : running);
}

}  // namespace

std::vector<Command> archiveCommands() {
  return {command(2224, &query), once(command(2626, &unpack))};
}

}  // namespace service
