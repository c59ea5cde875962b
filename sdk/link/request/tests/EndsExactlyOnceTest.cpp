#include <algorithm>
#include <memory>

#include "base/Text.h"
#include "base/testing/Seeds.h"
#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/request/testing/SimulatedLink.h"

using namespace std::chrono_literals;
using Fate = TestSessions::Fate;

namespace {

const std::string kCommand = "zelvar.clip_board.13001";

struct Sent {
  std::string data;
  std::shared_ptr<TransferRecorder> recorder;
  int allowedResends = 0;
  bool isCancelled = false;
};

/// A connection and a server on which everything goes wrong at times.
/// `done` counts how often the server has acted on each body.
void makeUnreliable(TestLink& link, base::RandomSource& random, std::map<std::string, int>& done) {
  const auto oneIn = [&random](uint64_t count) { return random.below(count) == 0; };
  link.sessions->reconnectsAfter = 700ms;
  link.sessions->betweenPieces = 400ms;
  link.sessions->fate = [=] {
    return oneIn(10)   ? Fate::writeFails
           : oneIn(20) ? Fate::breaksBeforeWrite
           : oneIn(20) ? Fate::breaksAfterWrite
                       : Fate::written;
  };
  link.sessions->damage = [=, &random](std::string& bytes) {
    // Behind the request's number, which says whose response it is.
    constexpr size_t kHead = 36;
    if (!oneIn(15) || bytes.size() <= kHead) return;
    bytes[kHead + random.below(bytes.size() - kHead)] ^= static_cast<char>(1 + random.below(255));
  };
  link.server.on(kCommand, [=, &random, &done](const TestAccessServer::Request& request,
                                               TestAccessServer::Reply& reply) {
    static constexpr int16_t kCodes[] = {1053, 1054, 1065, 1915, 1920, 1952, 2401, 10000, 3020};
    reply.delay = base::Millis(random.below(oneIn(10) ? 40'000 : 500));
    if (oneIn(8)) reply.response.QelCode = kCodes[random.below(std::size(kCodes))];
    if (reply.response.QelCode == 0) ++done[request.BusiBuff];
    if (oneIn(12)) reply.silent = true;
    if (oneIn(15)) reply.close = true;
    if (oneIn(4) && reply.response.QelCode == 0) {
      for (std::string_view rest = request.BusiBuff; !rest.empty();) {
        const size_t size = oneIn(3) ? rest.size() : 1 + random.below(rest.size());
        reply.pieces.emplace_back(rest.substr(0, size));
        rest.remove_prefix(size);
      }
      reply.response.BusiBuff.clear();
    }
  });
}

}  // namespace

TEST(Requests, EndExactlyOnceWhateverHappens) {
  const base::testing::QuietLog quiet;
  base::testing::forSeeds(20, [](uint64_t seed) {
    SimulatedLink link(seed);
    base::RandomSource& random = link.machine.random();
    link->login->needsKey = seed % 2 == 0;
    link->login->tokenType = 193;
    link->login->info = {{QelLoginInfoType::B2, "ticket"},
                         {QelLoginInfoType::B2Key, "0123456789abcdef"}};
    link->login->renewed = link->login->info;
    link->server.tickets["ticket"] = "0123456789abcdef";
    std::map<std::string, int> done;
    makeUnreliable(*link, random, done);

    std::vector<Sent> all;
    for (int i = 0; i < 60; ++i) {
      Sent sent{"request " + std::to_string(i) + " of this run"};
      int64_t number = 0;
      const bool cancel = random.below(10) == 0;
      link.onTask([&] {
        sent.recorder = link->transfer(kCommand, sent.data, [&](QelRequestData& request) {
          request.timeout = 30s;
          request.canRecvTLV = true;
          request.retryCnt = sent.allowedResends = static_cast<int32_t>(random.below(3));
          number = request.seqNo;
        });
      });
      all.push_back(sent);
      link.pass(base::Millis(random.below(2000)));
      if (cancel) {
        all.back().isCancelled = sent.recorder->successes + sent.recorder->failures == 0;
        link.onTask([&] { link->context.requestManager->cancelRequestBySeq(number); });
      }
      if (random.below(20) == 0) {
        const bool isOff = link->phone->facts["networkstatus"] == "1";
        link->phone->facts["networkstatus"] = isOff ? "5" : "1";
      }
    }
    link.pass(5min);

    for (const Sent& sent : all) {
      const TransferRecorder& end = *sent.recorder;
      EXPECT_EQ(end.successes + end.failures, sent.isCancelled ? 0 : 1) << sent.data;
      EXPECT_LE(done[sent.data], 1 + sent.allowedResends) << sent.data;
      if (end.successes) {
        EXPECT_EQ(end.received, sent.data);
      }
    }
    link.onTask([&] { EXPECT_EQ(link->context.requestManager->requestCount(), 0u); });
  });
}
