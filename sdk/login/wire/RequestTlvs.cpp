#include "sdk/login/wire/RequestTlvs.h"

#include <QStringList>

namespace {

constexpr qsizetype kLongestSsid = 32;

struct Domain {
  uint8_t flag = 0;
  QString name;
  void fields(Fields& f) { f(flag, name); }
};

}  // namespace

void AuthexTlv_0x168::fields(Fields& f) {
  QList<QByteArray> whole = f.reads() ? QList<QByteArray>() : guidArray;
  whole.removeIf([](const QByteArray& guid) { return guid.size() != kAuthexKeySize; });
  const size_t count = f.count<uint16_t>(static_cast<size_t>(whole.size()));
  f(field::constant<uint16_t>(kAuthexKeySize));
  for (size_t i = 0; i < count && f.ok(); ++i) {
    f(field::fixed(f.reads() ? whole.emplace_back() : whole[static_cast<qsizetype>(i)]));
  }
  if (f.reads()) guidArray = whole;
}

QString AuthexTlv_0x202::standardFormateMAC(const QString& bssid) {
  QStringList parts = QString(bssid).replace('-', ':').split(':');
  for (QString& part : parts) {
    if (part.size() == 1) part.prepend('0');
  }
  return parts.join(':').toLower();
}

void AuthexTlv_0x202::fields(Fields& f) {
  f(AuthexMd5HashBuffer(standardFormateMAC(sBssid).toUtf8()), field::cut(sSsid, kLongestSsid));
}

void AuthexTlv_0x511::fields(Fields& f) {
  std::vector<Domain> domains;
  for (const auto& [name, flag] : domainDict.toStdMap()) domains.push_back({flag, name});
  f(field::list<uint16_t>(domains));
  if (!f.reads()) return;
  domainDict.clear();
  for (const Domain& domain : domains) domainDict.insert(domain.name, domain.flag);
}
