#include "sdk/login/facade/quick/QuickLoginPackage.h"

#include "sdk/login/wire/Fields.h"

namespace {

enum ItemType : uint16_t { accountItem = 1, guidItem = 2 };

struct Item {
  uint16_t type = 0;
  QByteArray body;
  void fields(Fields& f) { f(type, body); }
};

}  // namespace

QByteArray QuickLoginPackage::encode() const {
  std::vector<Item> items;
  for (Account account : accounts) {
    items.push_back({accountItem, Fields::write(account.uin, account.appid, account.tickets)});
  }
  items.push_back({guidItem, Fields::write(QByteArray(guid))});
  return Fields::write(field::list<uint16_t>(items));
}

std::optional<QuickLoginPackage> QuickLoginPackage::decode(const QByteArray& bytes) {
  std::vector<Item> items;
  if (!Fields::read(bytes, field::list<uint16_t>(items))) return std::nullopt;
  QuickLoginPackage package;
  for (const Item& item : items) {
    if (item.type == guidItem && !Fields::read(item.body, package.guid)) return std::nullopt;
    if (item.type != accountItem) continue;
    Account& account = package.accounts.emplace_back();
    if (!Fields::read(item.body, account.uin, account.appid, account.tickets)) return std::nullopt;
  }
  return package;
}
