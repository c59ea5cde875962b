#include "sdk/login/wire/TicketTlvs.h"

namespace {

struct Address {
  enum Type : uint8_t { bin = 1, http = 2 };
  uint8_t type = 0;
  QString host;
  uint16_t port = 0;
  void fields(Fields& f) { f(type, host, port); }
};

struct DomainKeys {
  QString domain;
  QByteArray pskey;
  QByteArray pt4token;
  void fields(Fields& f) { f(domain, pskey, pt4token); }
};

}  // namespace

void AuthexTlv_0x173::fields(Fields& f) {
  std::vector<Address> addresses = {{Address::bin, sBinHost, wBinPort},
                                    {Address::http, sHttpHost, wHttpPort}};
  std::erase_if(addresses, [](const Address& address) { return address.host.isEmpty(); });
  f(field::constant<uint8_t>(), field::list<int8_t>(addresses));
  if (!f.reads()) return;
  *this = {};
  for (const auto& [type, host, port] : addresses) {
    if (type == Address::bin) std::tie(sBinHost, wBinPort) = std::tie(host, port);
    if (type == Address::http) std::tie(sHttpHost, wHttpPort) = std::tie(host, port);
  }
}

void AuthexTlv_0x512::fields(Fields& f) {
  QMap<QString, QByteArray> either = pskeyDict;
  either.insert(pt4tokenDict);
  std::vector<DomainKeys> entries;
  for (const QString& domain : either.keys()) {
    entries.push_back({domain, pskeyDict.value(domain), pt4tokenDict.value(domain)});
  }
  f(field::list<uint16_t>(entries));
  if (!f.reads()) return;
  *this = {};
  for (const auto& [domain, pskey, pt4token] : entries) {
    if (!pskey.isEmpty()) pskeyDict.insert(domain, pskey);
    if (!pt4token.isEmpty()) pt4tokenDict.insert(domain, pt4token);
  }
}
