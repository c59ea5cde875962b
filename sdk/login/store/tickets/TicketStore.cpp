#include "sdk/login/store/tickets/TicketStore.h"

#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Archive.h"
#include "sdk/login/store/LoginFiles.h"
#include "sdk/login/store/RecordValues.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/wire/Primitives.h"
#include "sdk/login/wire/PrivateFolder.h"

namespace {

using UsersValue = platform::FieldValue<QMap<QString, MemUserAppidSig>>;

QByteArray archived(const QMap<QString, MemUserAppidSig>& users) {
  return platform::Archive::write(UsersValue::toVariant(users));
}

void print(const QMap<QString, MemUserAppidSig>& users) {
  authexInfo("UserCnt:%lu\n", users.size());
  for (const MemUserAppidSig& user : users) {
    authexTrace("********** FOR USER %u  ******", user.userUin());
    authexInfo("%@", user.userInfo.description());
    user.userSigList.printAppidSigAll();
  }
}

}  // namespace

TicketStore::TicketStore(TicketKeys& keys)
    : keys_(keys), sigFilePath_(dataSafeFilePathWithName("authex_login_sig_file")) {
  const auto stored = readLoginFile(sigFilePath_);
  if (!stored) return;
  // The oldest files are not encrypted at all.
  const QByteArray plain = keys_.tryDecrypt(*stored).value_or(*stored);
  users_ = UsersValue::fromVariant(platform::Archive::read<MemUserAppidSig>(plain));
  print(users_);
}

TicketStore::Users TicketStore::users() const {
  const std::lock_guard lock(mutex_);
  return users_;
}

std::optional<MemUserAppidSig> TicketStore::user(uint32_t uin) const {
  const Users all = users();
  const auto found = all.find(QString::number(uin));
  return found == all.end() ? std::nullopt : std::optional(*found);
}

std::optional<MemSig> TicketStore::sigByAppid(uint32_t uin, uint32_t appid,
                                              const QString& name) const {
  const auto found = user(uin);
  return found ? found->sigByAppid(appid, name) : std::nullopt;
}

void TicketStore::change(uint32_t uin, const std::function<void(MemUserAppidSig&)>& edit) {
  const std::lock_guard lock(mutex_);
  MemUserAppidSig& user = users_[QString::number(uin)];
  user.userInfo.dwUserUin = uin;
  edit(user);
}

void TicketStore::removeUser(uint32_t uin) {
  const std::lock_guard lock(mutex_);
  users_.remove(QString::number(uin));
}

bool TicketStore::removeSig(const QString& name, uint32_t uin, uint32_t appid) {
  {
    const std::lock_guard lock(mutex_);
    const auto found = users_.find(QString::number(uin));
    if (found == users_.end() || !found->userSigList.removeMemSigByAppid(appid, name)) return false;
  }
  writeSigDataTofile();
  authexInfo("delete %@ ok uin=%u appid=%u", name, uin, appid);
  return true;
}

bool TicketStore::removeSigs(uint32_t uin, uint32_t appid) {
  authexInfo("clearUserLoginData uin:%@, appid:%d.", uin, appid);
  {
    const std::lock_guard lock(mutex_);
    const auto found = users_.find(QString::number(uin));
    if (found == users_.end()) return true;
    found->userSigList.removeMemSigByAppid(appid);
  }
  return writeSigDataTofile();
}

bool TicketStore::writeSigDataTofile() {
  const std::lock_guard writing(writeMutex_);
  const Users all = users();
  const auto key = keys_.storedKey();
  const QByteArray plain = archived(all);
  if (!key || plain.isNull() ||
      !writeLoginFile(sigFilePath_, AuthexUlvoEncrypt(plain, *key), base::Durable::machine)) {
    authexError("the ticket file cannot be written");
    return false;
  }
  print(all);
  return true;
}

void TicketStore::setExtensionShareGroupsId(const QString& group) {
  const std::lock_guard writing(writeMutex_);
  extensionGroup_ = group;
}

void TicketStore::writeExtensionShareSig() {
  const std::lock_guard writing(writeMutex_);
  if (extensionGroup_.isEmpty()) return;
  const QString folder = platform::rootFolder() + "/groups/";
  if (!makePrivateFolder(folder)) return;
  const Users all = users();
  platform::UserDefaults(folder + platform::files::safeName(extensionGroup_))
      .set("authexSig", archived(all));
  authexInfo("write sig to extension,sig num=%lu", all.size());
}
