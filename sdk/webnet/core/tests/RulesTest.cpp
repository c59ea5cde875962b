#include <gtest/gtest.h>

#include "base/Simulation.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/webnet/core/dns/RXDNSCache.h"
#include "sdk/webnet/core/envelope/RXWhiteList.h"
#include "sdk/webnet/core/load/RXResponseCache.h"
#include "sdk/webnet/core/proxy/ResourceType.h"

namespace webnet {
namespace {

void onNewPhone(const base::Block& test) {
  const base::testing::TempFolder folder;
  base::Simulation machine(1);
  machine.setWallMs(1'700'000'000'000);
  machine.call(machine.start("phone"), [&] {
    platform::setRootFolder(folder.path().c_str());
    test();
  });
}

TEST(WebNetRules, HostPatternsMatchTheWholeName) {
  onNewPhone([] {
    RXWhiteList list("list");
    list.setWhiteList({"*.a.test", "b.test", "img?.*.c*", "*a*a*a*a*a*a*a*a*b"}, true);
    list.addHost("added.test");
    const std::pair<QString, bool> hosts[] = {
        {"x.a.test", true},   {"y.x.a.test", true}, {"a.test", false},
        {"xa.test", false},   {"b.test", true},     {"B.test", false},
        {"x.b.test", false},  {"img1.x.y.c", true}, {"img.x.com", false},
        {"added.test", true}, {"", false},          {QString(200, 'a'), false}};
    for (const auto& [host, isListed] : hosts) {
      EXPECT_EQ(list.isInWhiteList(host), isListed) << host.toStdString();
    }
    list.clean();
    EXPECT_FALSE(list.isInWhiteList("added.test"));
    EXPECT_TRUE(list.isInWhiteList("b.test"));
  });
}

TEST(WebNetRules, TheDnsCacheDropsTheLeastRecentlyUsedHostAcrossRestarts) {
  onNewPhone([] {
    RXDNSCache cache;
    for (size_t i = 0; i < RXDNSCache::kMostHosts; ++i) {
      cache.setObject(QString::number(i), {{{"10.0.0.1", 60, 5}}, RXDNSManagerItem::useSecond});
    }
    cache.objectForKey("0");
    cache.store();
    RXDNSCache restarted;
    restarted.setObject("new", {});
    EXPECT_FALSE(restarted.objectForKey("1"));
    const RXDNSManagerItem kept = restarted.objectForKey("0").value();
    EXPECT_EQ(kept.status, RXDNSManagerItem::useSecond);
    EXPECT_EQ(kept.records.value(0).value, "10.0.0.1");
    EXPECT_TRUE(kept.records.value(0).expired());
  });
}

TEST(WebNetRules, AResponseIsFreshWhileAMinuteOfItsLifeIsLeft) {
  onNewPhone([] {
    const QByteArray now = "Tue, 14 Nov 2023 22:13:20 GMT";
    const std::pair<platform::HttpHeaders, bool> cases[] = {
        {{{"Date", now}, {"Cache-Control", "max-age=60"}}, false},
        {{{"Date", now}, {"Cache-Control", "max-age=59"}}, true},
        {{{"Date", now}, {"Cache-Control", "max-age=600"}, {"Age", "550"}}, true},
        {{{"Date", now}, {"Cache-Control", "no-store, max-age=600"}}, true},
        {{{"Cache-Control", "max-age=3600"}}, true},
        {{{"Expires", "Tue, 14 Nov 2023 23:00:00 GMT"}}, false},
        {{{"Last-Modified", "Tue, 14 Nov 2023 22:00:00 GMT"}}, false},
        {{{"Last-Modified", "Tue, 14 Nov 2023 22:10:00 GMT"}}, true}};
    for (const auto& [headers, isExpired] : cases) {
      EXPECT_EQ(RXResponseCache::isExpired({.status = 200, .headers = headers, .body = "x"}),
                isExpired)
          << headers.last().second.toStdString();
    }
  });
}

TEST(WebNetRules, TheEndOfAUrlTellsTheResourceType) {
  using enum ResourceType;
  const std::pair<const char*, ResourceType> paths[] = {{"/long/path/ajax?a=1", script},
                                                        {"/a.PNG", image},
                                                        {"/a.js?version=1234567890", script},
                                                        {"/a.css?v=1", styleSheet},
                                                        {"/no/extension", other},
                                                        {"/a.php", serverPage}};
  for (const auto& [path, type] : paths) {
    EXPECT_EQ(subResourceTypeForRequest({.url = QString("http://a.test") + path}), type) << path;
  }
}

}  // namespace
}  // namespace webnet
