#pragma once

#include "app/shell/testing/RealAppTest.h"
#include "base/RandomSource.h"
#include "platform/events/Application.h"
#include "tests/restless/Checks.h"
#include "tests/restless/LeftPages.h"
#include "tests/restless/Person.h"
#include "tests/restless/Trail.h"

namespace restless {

/// One phone that two people share, with the whole app on it, while the network, the service, a
/// second phone and the system do what they like. Drive it from the test's thread.
class Life {
 public:
  Life(uint64_t seed, Trail& trail);

  void live(int steps);
  /// Once everything is calm again.
  void check();

 private:
  using Application = platform::Application;

  size_t draw(size_t limit) { return world_.machine.random().below(limit); }
  void prepareCloud();
  void addCampaign();
  void inviteFromFriend(const User& user);
  /// In each new process of the phone, before the app starts.
  void preparePhone();
  QString knownText(const QString& page, bool isSecret);
  void addToCloud(const User& user);

  void happen();
  std::string passTime();
  /// The line says what was done; the new pages follow.
  void note(const std::string& line);
  void onApp(const std::function<void(Application&)>& event);

  std::string changeNetwork();
  std::string troubleService();
  std::string restartService();
  std::string leaveApp();
  std::string restartPhone();
  std::string interruptUpload();
  std::string openLink();
  std::string receivePush();
  std::string changeOnOtherPhone();
  std::string takePhoto();
  std::string runErrand();
  std::string guessPassword();
  std::string setClock();
  std::string signIn();
  std::string signOut();
  std::string rest();

  void calmDown();
  void checkLeftPages();
  void checkWayOut();
  /// Both people look at all tabs. False when somebody can't sign in any more.
  void checkTabs();
  bool signInAgain(const User& user);
  void handOver(const User& user);
  void useGabbloCode();
  bool isAtHome();

  Trail& trail_;
  app::testing::World world_;
  People people_;
  /// The links, by user.
  std::map<uint64_t, QString> invitations_;
  Promises promises_{world_};
  /// The network or the service is out of order.
  bool isTroubled_ = false;
  QString pages_;
  int made_ = 0;
  /// Others are asked by the app.
  const bool allowsPhotos_ = draw(2) == 0;
  app::testing::Phone& phone_;
  const ui::Driver& driver_ = phone_.driver();
  Checks checks_{world_, phone_, people_, promises_};
  LeftPages leftPages_;
  Person person_{driver_, [this](size_t limit) { return draw(limit); },
                 [this] { return people_.holder->name; }};
};

}  // namespace restless
