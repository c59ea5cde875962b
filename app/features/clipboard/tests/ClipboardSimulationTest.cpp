// Two phones and two users send and fetch texts while phones are killed, answers are lost and the
// users change places. Each text names its user and its phone.

#include <gmock/gmock.h>

#include "app/features/clipboard/tests/ClipboardPhone.h"
#include "base/RandomSource.h"
#include "base/testing/Seeds.h"

namespace clipboard::testing {
namespace {

using Fault = service::AccessFault;

constexpr int kEvents = 50;
constexpr uint64_t kUsers[] = {World::kUser, World::kOtherUser};

class Exchange {
 public:
  explicit Exchange(uint64_t seed) : world_(seed) {}

  void run() {
    for (int count = 0; count < kEvents; ++count) {
      Device& device = devices_[draw(2)];
      happen(device);
      passTime();
      if (draw(4) == 0) expectOnlyOwnTexts(device);
    }
    world_.home.faults().clear();
    world_.machine.runFor(std::chrono::minutes(2));
    for (const uint64_t user : kUsers) expectEachTextOnce(user);
  }

 private:
  struct Device {
    std::string name;
    Phone& phone;
    uint64_t user = World::kUser;
    /// By user: the text that was composed last.
    std::map<uint64_t, std::string> drafts{};
  };

  uint64_t draw(uint64_t count) { return world_.machine.random().below(count); }

  void passTime() {
    if (draw(3) == 0) return world_.machine.runFor(base::Millis(draw(draw(4) == 0 ? 20'000 : 300)));
    const uint64_t end = world_.machine.steps() + draw(40);
    world_.machine.runUntil([&] { return world_.machine.steps() >= end; }, base::Millis(500));
  }

  void happen(Device& device) {
    const base::Block events[] = {
        [&] { send(device); },
        [&] { send(device); },
        [&] { sendAgain(device); },
        [&] { fetch(device); },
        [&] { fetch(device); },
        [&] { addFault(); },
        [&] { device.phone.restart(); },
        [&] { killWhileStoring(device); },
        [&] { changeUser(device, kUsers[draw(2)]); },
    };
    events[draw(std::size(events))]();
  }

  void send(Device& device) {
    const std::string text =
        std::to_string(device.user) + " " + device.name + " " + std::to_string(++sendCount_);
    device.drafts[device.user] = text;
    device.phone.run([&] {
      const auto& clipboard = ZVClipboard::sharedInstance();
      clipboard->setUnsentText(QString::fromStdString(text));
      clipboard->sendText(clipboard->unsentText(), [this, text, user = device.user](bool success) {
        if (success) confirmed_[user].push_back(text);
      });
    });
  }

  /// The person has given up waiting, and comes back later.
  void sendAgain(Device& device) {
    world_.machine.runFor(std::chrono::minutes(2));
    device.phone.run([] {
      const auto& clipboard = ZVClipboard::sharedInstance();
      if (!clipboard->unsentText().isEmpty()) clipboard->sendText(clipboard->unsentText(), {});
    });
  }

  static void fetch(Device& device) {
    device.phone.run([] { ZVClipboard::sharedInstance()->checkToLoadClipboard(); });
  }

  /// Within a few steps of the answer's arrival.
  void killWhileStoring(Device& device) {
    const auto& faults = world_.home.faults();
    const size_t before = faults.count("13002");
    fetch(device);
    world_.machine.runUntil([&] { return faults.count("13002") > before && draw(8) == 0; },
                            base::Millis(2000));
    device.phone.restart();
  }

  void addFault() {
    using Kind = Fault::Kind;
    constexpr Kind kKinds[] = {Kind::late,  Kind::never,      Kind::twice,
                               Kind::close, Kind::closeAfter, Kind::businessCode};
    world_.home.faults().add({.kind = kKinds[draw(std::size(kKinds))],
                              .value = static_cast<int64_t>(1000 + draw(20'000)),
                              .command = draw(2) == 0 ? "13001" : "13002"});
  }

  static void changeUser(Device& device, uint64_t user) {
    device.phone.signOut();
    device.phone.signIn(user);
    device.user = user;
  }

  void expectOnlyOwnTexts(Device& device) {
    EXPECT_THAT(storedTexts(device.phone),
                ::testing::Each(::testing::StartsWith(std::to_string(device.user))));
    const std::string unsent =
        device.phone.get([] { return ZVClipboard::sharedInstance()->unsentText(); }).toStdString();
    const std::string& draft = device.drafts[device.user];
    if (unsent == draft) return;
    EXPECT_EQ(unsent, "");
    EXPECT_THAT(textsAtService(world_, device.user), ::testing::Contains(draft));
  }

  void expectEachTextOnce(uint64_t user) {
    const Texts sent = textsAtService(world_, user);
    EXPECT_THAT(sent, ::testing::IsSupersetOf(confirmed_[user]));
    EXPECT_EQ(std::ranges::adjacent_find(sent), sent.end()) << ::testing::PrintToString(sent);
    for (Device& device : devices_) {
      changeUser(device, user);
      fetch(device);
      world_.machine.runFor(std::chrono::seconds(30));
      Texts expected = sent;
      std::erase_if(expected,
                    [&](const auto& text) { return text.find(device.name) != text.npos; });
      EXPECT_EQ(storedTexts(device.phone), expected);
      expectOnlyOwnTexts(device);
    }
  }

  int sendCount_ = 0;
  std::map<uint64_t, Texts> confirmed_;
  World world_;
  Device devices_[2] = {{"left", world_.addPhone(withClipboard())},
                        {"right", world_.addPhone(withClipboard())}};
};

TEST(ClipboardSimulation, NoTextIsLostDoubledOrShownToAnotherUser) {
  base::testing::forSeeds(4, [](uint64_t seed) { Exchange(seed).run(); });
}

}  // namespace
}  // namespace clipboard::testing
