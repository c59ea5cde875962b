#include "sdk/login/store/SharedAccountList.h"

#include "base/Bytes.h"
#include "platform/foundation/Pasteboard.h"
#include "platform/foundation/text/Text.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/wire/Primitives.h"

namespace {

const QString kAccountListName = QStringLiteral("com.marvane.authex.acclist");
const QString kAccountListType = QStringLiteral("com.marvane.authex.acclist.data");
/// What the other apps can read.
constexpr qsizetype kLongestText = 1023;

QString readText(base::ByteReader& in) {
  const std::string_view bytes = in.takeCounted<uint16_t>();
  return platform::textFromUtf8(bytesOf(bytes.substr(0, bytes.find('\0'))));
}

void writeText(base::ByteWriter& out, const QString& text) {
  const QByteArray bytes = text.toUtf8();
  out.writeCounted<uint16_t>(bytes.size() <= kLongestText ? viewOf(bytes) : std::string_view());
}

}  // namespace

SharedAccountList::SharedAccountList(QByteArray guid, const TicketKeys& keys)
    : guid_(std::move(guid)), keys_(keys) {}

std::optional<QList<AuthexUserInfo>> SharedAccountList::read() const {
  const auto plain =
      AuthexUlvoDecrypt(platform::Pasteboard(kAccountListName).data(kAccountListType), guid_);
  if (!plain) return std::nullopt;
  base::ByteReader in(viewOf(*plain));
  QList<AuthexUserInfo> users;
  for (int left = in.read<uint16_t>(); left > 0; --left) {
    AuthexUserInfo& user = users.emplace_back();
    user.sFaceUrl = readText(in);
    user.sNickName = readText(in);
    user.quickLoginData = bytesOf(in.takeCounted<uint16_t>());
    if (!in.ok()) return std::nullopt;
  }
  return users;
}

std::optional<SharedAccountList::Users> SharedAccountList::readByNumber() const {
  const auto listed = read();
  if (!listed) return std::nullopt;
  Users users;
  for (const AuthexUserInfo& user : *listed) {
    const QByteArray number = keys_.tryDecrypt(user.quickLoginData).value_or(QByteArray());
    base::ByteReader in(viewOf(number), base::ByteOrder::little);
    const auto uin = in.read<uint32_t>();
    if (in.ok()) {
      users.insert(uin, user);
    } else {
      authexError("decypt error");
    }
  }
  return users;
}

bool SharedAccountList::write(const Users& users) const {
  const QByteArray key = keys_.tgtgtKeyFromKeyChain();
  base::ByteWriter out;
  out.write<uint16_t>(static_cast<uint16_t>(users.size()));
  for (const auto& [uin, user] : users.asKeyValueRange()) {
    writeText(out, user.sFaceUrl);
    writeText(out, user.sNickName);
    base::ByteWriter number(base::ByteOrder::little);
    number.write<uint32_t>(uin);
    out.writeCounted<uint16_t>(viewOf(AuthexUlvoEncrypt(bytesOf(number.bytes()), key)));
  }
  return platform::Pasteboard(kAccountListName)
      .setData(kAccountListType, AuthexUlvoEncrypt(bytesOf(out.bytes()), guid_));
}

bool SharedAccountList::insert(const AuthexUserInfo& user) const {
  Users users = readByNumber().value_or(Users());
  users.insert(user.dwUserUin, user);
  return write(users);
}

bool SharedAccountList::remove(uint32_t uin) const {
  auto users = readByNumber();
  if (!users) return false;
  users->remove(uin);
  return write(*users);
}
