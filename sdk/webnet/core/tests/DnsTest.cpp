#include <gtest/gtest.h>

#include <QHostAddress>
#include <QNetworkDatagram>
#include <QUdpSocket>
#include <future>

#include "base/testing/TempFolder.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/webnet/core/dns/RXDNSManager.h"

namespace webnet {
namespace {

using namespace std::chrono_literals;

const QByteArray kQuestion =
    QByteArray::fromHex("03777777 076578616d706c65 0474657374 00 0001 0001");

/// Recorded from dnsmasq: an alias, then two addresses that live for two hours.
const QByteArray kResponse = QByteArray::fromHex(
    "ff008580000100030000000003777777076578616d706c6504746573740000010001c00c0005000100001c20001304"
    "686f7374076578616d706c65047465737400c02e0001000100001c200004c0000201c02e0001000100001c200004c0"
    "000202");

QByteArray changed(QByteArray datagram, qsizetype at, char byte) {
  datagram[at] = byte;
  return datagram;
}

struct Reply {
  QByteArray datagram;
  bool isFromStranger = false;
};

/// "address/ttl " for each record, or the error's code.
std::string resolve(const QList<Reply>& replies, base::Millis timeout = 20s) {
  QUdpSocket server;
  EXPECT_TRUE(server.bind(QHostAddress::LocalHost));
  const RXDNSUDPResolver resolver("127.0.0.1", server.localPort(), timeout);
  auto answer = std::async(std::launch::async, [&] { return resolver.query("www.example.test"); });
  EXPECT_TRUE(server.waitForReadyRead());
  const QNetworkDatagram query = server.receiveDatagram();
  EXPECT_EQ(query.data(), QByteArray::fromHex("ff00 0100 0001 0000 0000 0000") + kQuestion);
  QUdpSocket stranger;
  for (const auto& [datagram, isFromStranger] : replies) {
    (isFromStranger ? stranger : server)
        .writeDatagram(datagram, query.senderAddress(), quint16(query.senderPort()));
  }
  const RXDNSManagerItem item = answer.get();
  std::string text;
  for (const auto& each : item.records)
    text += each.value.toStdString() + '/' + std::to_string(each.ttl) + ' ';
  return item.err ? std::to_string(item.err) : text;
}

TEST(WebNetResolver, ReadsAddressesAndNeverMoreThanHasArrived) {
  const QByteArray ipv6 =
      changed(kResponse.left(12), 7, 1) + kQuestion +
      QByteArray::fromHex("c00c 001c 0001 0000003c 0010 20010db8000000000000000000000001");
  const std::pair<QByteArray, std::string> cases[] = {
      {kResponse, "192.0.2.1/3600 192.0.2.2/3600 "},
      {ipv6, "2001:db8::1/60 "},
      {kResponse.chopped(2), "192.0.2.1/3600 "},
      {kResponse.left(40), "-7"},
      {QByteArray::fromHex("ff00 8185 0000 0000 0000 0000"), "-7"},  // refused
      {kResponse.left(7), "-6"},
      {kResponse.left(4), "-5"},
  };
  for (const auto& [datagram, expected] : cases) EXPECT_EQ(resolve({{datagram}}), expected);
  EXPECT_EQ(resolve({}, 100ms), "-4");
}

TEST(WebNetResolver, SkipsForgedDatagramsAndWaitsOn) {
  const QByteArray forged = changed(kResponse, kResponse.size() - 1, 66);
  const QList<Reply> replies{{forged, true},
                             {changed(forged, 1, 1)},     // another identifier
                             {changed(forged, 2, 1)},     // no response flag
                             {changed(forged, 13, 'x')},  // another question
                             {kResponse}};
  EXPECT_EQ(resolve(replies), "192.0.2.1/3600 192.0.2.2/3600 ");
}

TEST(WebNetResolver, IsNotAskedAgainAtOnceWhenTheServerIsDead) {
  const base::testing::TempFolder folder;
  platform::setRootFolder(folder.path().c_str());
  base::Deployment settings;
  settings.setText("webnet.dns.address", "127.0.0.1");
  settings.setNumber("webnet.dns.port", 1);
  platform::setDeployment(settings);
  const auto manager = std::make_shared<RXDNSManager>();
  manager->WhiteListEnabled = false;
  EXPECT_EQ(manager->query("a.test", false).value().err, RXDNSUDPResolver::notReceived);
  EXPECT_FALSE(manager->query("b.test", false));
}

TEST(WebNetResolver, SendsNoInvalidQuestion) {
  const RXDNSUDPResolver resolver("127.0.0.1", 9);
  for (const QString& host : QStringList{"a..test", "a.test.", "网.test", QString(64, 'a'),
                                         QString("abcdefghi.").repeated(13) + "test"}) {
    EXPECT_EQ(resolver.query(host).err, RXDNSUDPResolver::notSent) << host.toStdString();
  }
}

}  // namespace
}  // namespace webnet
