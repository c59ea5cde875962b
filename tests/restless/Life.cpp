#include "tests/restless/Life.h"

#include <gtest/gtest.h>

#include <QBuffer>

#include "app/services/account/ZVLoginManager.h"
#include "app/shell/splash/LaunchPage.h"
#include "base/Files.h"
#include "companions/GabbloApp.h"
#include "companions/KXApp.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/pages/TopPage.h"
#include "samples/Documents.h"
#include "samples/Photo.h"
#include "sdk/cloud/protocol/clipboard.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/AlbumCaller.h"
#include "service/login/LoginServer.h"
#include "tests/restless/InternalBuild.h"
#include "tests/restless/PlainBrowser.h"

namespace restless {

using app::testing::World;
using service::AccessFault;

namespace {

const QString kSeparatePassword = QStringLiteral("Zelvar12");

/// A photo of one colour, unlike any other's.
std::string plainPhoto(QColor colour, int number) {
  QImage image(120, 90, QImage::Format_RGB32);
  image.fill(colour);
  image.setText("number", QString::number(number));
  QByteArray bytes;
  QBuffer buffer(&bytes);
  if (!buffer.open(QIODevice::WriteOnly) || !image.save(&buffer, "JPEG")) return {};
  return bytes.toStdString();
}

}  // namespace

Life::Life(uint64_t seed, Trail& trail)
    : trail_(trail), world_(seed), phone_([this]() -> app::testing::Phone& {
        prepareCloud();
        if (draw(6) == 0) useInternalBuild(std::filesystem::temp_directory_path() / "internal");
        const app::testing::PhoneOptions options{
            .user = people_.holder->number,
            .transferFaults = draw(3) == 0 ? 10U : 0,
            .signsIn = draw(2) == 0,
        };
        return world_.addPhone(app::testing::realApp(options, [this] { preparePhone(); }));
      }()) {
  person_.setKnowledge(
      [this](const auto& page, bool isSecret) { return knownText(page, isSecret); });
}

QString Life::knownText(const QString& page, bool isSecret) {
  static const QString newPhone = "13912345678";
  service::LoginServer& server = world_.home.login();
  if (page == "LoginViewController")
    return isSecret ? world_.home.password() : people_.holder->phone;
  if (page == "LoginVerifyViewController") return server.lastPictureLetters();
  if (page == "RegisterPhoneNumberViewController") return newPhone;
  if (page == "RegisterVerifyCodeViewController") return server.lastSmsCode(newPhone);
  if (page == "RegisterPasswordViewController") return "Zelvar1234";
  // Where the photos were taken.
  if (page == "SearchController" && draw(2) == 0) return "巴黎";
  return page.contains("SeparatePassword") ? kSeparatePassword : QString();
}

void Life::prepareCloud() {
  for (const User& user : people_.users) {
    addToCloud(user);
    promises_.addCloudFiles(user.number);
    inviteFromFriend(user);
  }
  if (draw(2) == 0) addCampaign();
}

/// To a shared folder of somebody who never has this phone. Each user gets another one.
void Life::inviteFromFriend(const User& user) {
  constexpr uint64_t kFriend = World::kOtherUser + 50;
  world_.home.run([&] {
    service::AlbumCaller caller(world_.home.cloud(), kFriend);
    const std::string album = caller.makeAlbum("Ausflug");
    caller.post(album, service::AlbumCaller::fileNamed("Karte.txt"));
    invitations_[user.number] = QString::fromStdString(caller.invite(album));
  });
}

/// Its picture covers the app's next start.
void Life::addCampaign() {
  const std::filesystem::path folder = world_.home.folder() / "operations";
  std::filesystem::create_directories(folder);
  const std::string picture = samples::Photo{.number = 1, .size = {375, 667}}.jpeg();
  const std::string facts =
      R"({"id": "spring", "picture": "spring.jpg", "link": "https://cloud.test/spring"})";
  if (!base::replaceFile(folder / "spring.jpg", picture) ||
      !base::replaceFile(folder / "splash.json", facts)) {
    throw std::runtime_error("cannot write the campaign");
  }
}

void Life::addToCloud(const User& user) {
  const std::string name = user.name.toStdString();
  world_.home.run([&] {
    world_.home.login().addAccount(
        {.uin = static_cast<uint32_t>(user.number), .phone = user.phone, .nickname = user.name},
        world_.home.password());
  });
  const std::string folder = world_.addFolder(name + " Reisen", {}, user.number);
  world_.addFolder(name + " leer", {}, user.number);
  const auto addPhotos = [&](service::CloudCaller& cloud) {
    zelvar::FileExtInfo paris;
    paris.set_taken_time(1'600'000'000'000);
    paris.set_longitude(2.294);
    paris.set_latitude(48.858);
    for (int i = 0; i < 6; ++i) {
      const samples::Photo photo{.number = i, .size = {120, 90}};
      const std::string content = i < 2 ? photo.jpeg() : plainPhoto(user.colour, i);
      world_.home.content().add(content);
      cloud.addFile(i % 2 == 0 ? folder : cloud.root(), name + photo.fileName(), content, paris);
    }
  };
  world_.inCloud(addPhotos, user.number);
  const std::pair<const char*, std::string> files[] = {
      {" Brief.txt", "Text von " + name},
      {" Plan.pdf", samples::pdf(name)},
      {" Buch.docx", "no office file"},
      {" Paket.zip", "no archive"},
      {" Daten.bin", "0"},
      {" Lied.mp3", "a song"},
      {" Film.mp4", "a film"},
  };
  for (const auto& [suffix, content] : files) {
    world_.addFile(name + suffix, content, {}, user.number);
  }
  const auto addOthers = [&](service::CloudCaller& cloud) {
    zelvar::ClipBoardUploadMsgReq text;
    text.mutable_msg()->set_device_id("another phone");
    zelvar::ClipBoardItem& item = *text.mutable_msg()->add_items();
    item.set_type(1);
    item.set_content(name + " kopiert");
    cloud.ask<zelvar::ClipBoardUploadMsgRsp>(13001, text);
    for (const char* const address : {"", "https://cloud.test/article"}) {
      zelvar::NoteAddMsgReq note;
      note.set_title(name + " notiert");
      note.set_note_type(*address ? zelvar::NOTE_TYPE_ARTICLE : zelvar::NOTE_TYPE_2);
      if (*address) {
        note.mutable_article()->set_raw_url(address);
      } else {
        note.mutable_html_text()->set_html_content(name);
      }
      cloud.ask<zelvar::NoteAddMsgRsp>(14001, note);
    }
  };
  world_.inCloud(addOthers, user.number);
}

void Life::preparePhone() {
  PlainBrowser::install();
  using platform::photos::Authorization;
  const auto& library = platform::photos::PhotoLibrary::shared();
  if (allowsPhotos_) library->setAuthorization(Authorization::authorized);
  promises_.listen([] { return ZVLoginManager::lastestUid().toULongLong(); });
  companions::CompanionApp::install<companions::KXApp>([this](auto done) {
    platform::Queue::main().async([this, done] {
      const uint64_t user = people_.holder->number;
      const auto number = static_cast<uint32_t>(user);
      done(user, QByteArray::fromStdString(world_.home.login().handedOver(number)));
    });
  });
  companions::CompanionApp::install<companions::GabbloApp>([this](auto done) {
    platform::Queue::main().async([this, done] {
      done(QString::fromStdString(world_.home.authorise(people_.holder->number)));
    });
  });
}

void Life::note(const std::string& line) {
  trail_.add(line);
  if (!phone_.isRunning()) return;
  const QString pages = phone_.get([this] {
    leftPages_.look();
    return shownPages().join(' ');
  });
  if (std::exchange(pages_, pages) != pages) trail_.add("  on: " + pages.toStdString());
}

void Life::live(int steps) {
  note("start");
  if (!phone_.isSignedIn()) note(signIn());
  for (int step = 0; step < steps && !::testing::Test::HasFailure(); ++step) {
    if (isTroubled_ && draw(12) == 0) {
      note(rest());
    } else if (draw(8) == 0) {
      happen();
    } else {
      note(person_.act());
    }
    const std::string time = passTime();
    note(time);
    checks_.screen(pages_);
    promises_.checkConfirmed();
  }
}

std::string Life::passTime() {
  if (draw(4) == 0) {
    const uint64_t end = world_.machine.steps() + draw(50);
    world_.machine.runUntil([&] { return world_.machine.steps() >= end; }, base::Millis(400));
    return "  wait a moment";
  }
  const size_t ms = draw(4) == 0 ? draw(8000) : draw(700);
  world_.machine.runFor(base::Millis(ms));
  return "  wait " + std::to_string(ms) + " ms";
}

void Life::happen() {
  static constexpr std::pair<int, std::string (Life::*)()> kEvents[] = {
      {4, &Life::changeNetwork},   {4, &Life::troubleService},     {1, &Life::restartService},
      {4, &Life::leaveApp},        {2, &Life::restartPhone},       {8, &Life::openLink},
      {2, &Life::interruptUpload}, {2, &Life::receivePush},        {4, &Life::takePhoto},
      {4, &Life::signIn},          {4, &Life::changeOnOtherPhone}, {1, &Life::signOut},
      {1, &Life::guessPassword},   {6, &Life::runErrand},          {2, &Life::rest},
      {1, &Life::setClock}};
  int total = 0;
  for (const auto& each : kEvents) total += each.first;
  auto lot = static_cast<int>(draw(total));
  for (const auto& [weight, event] : kEvents) {
    if (lot < weight) return note((this->*event)());
    lot -= weight;
  }
}

void Life::onApp(const std::function<void(Application&)>& event) {
  phone_.run([&] { event(*Application::shared()); });
}

/// To places that chance seldom finds, and through what it seldom ends.
std::string Life::runErrand() {
  static const QString name = Person::kTypeName;
  static const QString pin = Person::kTypePin;
  static const std::vector<QStringList> errands{
      {"我", "设置", "安全与隐私", "独立密码", "修改独立密码"},
      {"我", "设置", "安全与隐私", "独立密码", "关闭独立密码"},
      {"我", "设置", "安全与隐私", "屏幕锁", "设置屏幕锁", pin, pin},
      {"我", "设置", "备份设置", "a switch"},
      {"我", "设置", "调试", "QEL服务器设置", "自定义环境"},
      {"我", "回收站", "index_more", "还原", "还原"},
      {"我", "回收站", "index_more", "永久删除", "永久删除"},
      {"文件", "图片", "分组照片", "未分组", "navbar_ic_check", "全选", "移动"},
      {"文件", "navbar_ic_add", "图片", "checkbox_off", "上传"},
      {"文件", "navbar_ic_add", "文件夹", name, "确定"},
      {"文件", "navbar_ic_add", "笔记", name, "保存"},
      {"文件", "index_more", "删除", "删除1"},
      {"文件", "index_more", "重命名", name, "确定"},
      {"文件", "index_more", "移动到", "ico_folder_small", "移动"},
      {"文件", "index_more", "Gabblo"},
      {"文件", "搜索", name, Person::kPressReturn},
      {"文件", "全部", "笔记", "checkbox_off"},
      {"最近", "navbar_ic_upload", "自动备份"},
      {"最近", "navbar_ic_upload", "网盘空间不足"},
  };
  // A registration may sign in on the way, and that user types another name.
  return person_.runErrand(errands[draw(errands.size())], [this] { checks_.seeWhoIsSignedIn(); });
}

// ---- What happens around the person.

std::string Life::changeNetwork() {
  isTroubled_ = true;
  world_.setOnline(!world_.isOnline());
  return world_.isOnline() ? "THE NETWORK IS BACK" : "THE NETWORK IS GONE";
}

std::string Life::troubleService() {
  isTroubled_ = true;
  using enum AccessFault::Kind;
  constexpr AccessFault::Kind kKinds[] = {late,    never, businessCode, empty,
                                          damaged, twice, close,        closeAfter};
  if (draw(4) == 0) {
    constexpr int64_t kNoSpace = 1053;
    for (const char* const upload : {".2301", ".2803"}) {
      world_.home.faults().add(
          {.kind = businessCode, .value = kNoSpace, .times = 20, .command = upload});
    }
    return "THE CLOUD IS FULL";
  }
  const AccessFault fault{.kind = kKinds[draw(std::size(kKinds))],
                          .value = static_cast<int64_t>(1000 + draw(9000)),
                          .times = static_cast<int>(1 + draw(20)),
                          .command = "zelvar."};
  world_.home.faults().add(fault);
  return "THE SERVICE WILL FAIL " + std::to_string(fault.times) + " times, kind " +
         std::to_string(static_cast<int>(fault.kind));
}

std::string Life::restartService() {
  promises_.countRequests();
  world_.home.kill();
  passTime();
  world_.home.start();
  return "THE SERVICE RESTARTED";
}

std::string Life::leaveApp() {
  switch (draw(4)) {
    case 0:
      onApp([](Application& app) { app.resignActive(), app.becomeActive(); });
      return "A CALL";
    case 1:
      onApp([](Application& app) { app.warnOfMemory(); });
      return "LOW MEMORY";
    default:
      onApp([](Application& app) { app.enterBackground(); });
  }
  const std::string time = passTime();
  onApp([](Application& app) { app.enterForeground(), app.becomeActive(); });
  return "THE APP WAS IN THE BACKGROUND" + time;
}

std::string Life::restartPhone() {
  const uint64_t before = checks_.signedInUser();
  const PhoneMemory memory = before ? phone_.get(PhoneMemory::read) : PhoneMemory();
  // Or has just done so, and the app is about to hear of it.
  const bool wasSigningIn = phone_.get(
      [] { return ZVLoginManager::sharedInstance()->loginState() != ZVLoginState::loggedOut; });
  phone_.kill();
  leftPages_ = {};
  passTime();
  trail_.add("THE APP IS KILLED");
  phone_.start();
  const uint64_t now = checks_.signedInUser();
  EXPECT_TRUE(now == 0 || now == before || (before == 0 && wasSigningIn))
      << now << " is signed in by a start, and was " << before << " before";
  if (now != 0 && now == before) checks_.memory(memory);
  return "THE APP IS STARTED";
}

std::string Life::interruptUpload() {
  for (int count = 0; count < 3; ++count) note(takePhoto());
  note(person_.runErrand({"文件", "navbar_ic_add", "图片", "checkbox_off", "上传"}));
  world_.machine.runFor(base::Millis(draw(300)));
  return restartPhone();
}

std::string Life::openLink() {
  static const QStringList links{
      "zelvar://noteeditor",
      "zelvar://share_group",
      "zelvar://save",
      "zelvar://backup",
      "zelvar://backupfilter",
      "zelvar://photocleaner",
      "zelvar://favorite",
      "zelvar://feedback",
      "zelvar://recyclebin",
      "zelvar://search",
      "zelvar://web?url=https://cloud.test/x",
      "zelvar://action?type=1",
      "zelvar://outlink_video?share_key=1&file_id=2&file_name=a.mp4&file_size=1&pdir_key=",
      "zelvaroauth:client_id=7&app=word&action=x",
      "https://cloud.test/news",
  };
  QString link = links[static_cast<int>(draw(links.size()))];
  const uint64_t user = checks_.signedInUser();
  if (draw(8) == 0 && invitations_.contains(user)) link = invitations_[user];
  if (draw(3) == 0) {  // as from the home screen
    link += (link.contains('?') ? "&" : "?") + QString("vc_animation=2");
  }
  onApp([&](Application& app) { app.openUrl(platform::Url(link)); });
  return "LINK " + link.toStdString();
}

std::string Life::receivePush() {
  const QVariantMap payload{{"msgtype", std::array{101, 120, 2}[draw(3)]},
                            {"schema", draw(2) == 0 ? "zelvar://recyclebin" : ""}};
  const bool isSilent = draw(2) == 0;
  onApp([&](Application& app) {
    isSilent ? app.receiveSilentPush(payload) : app.receivePush(payload);
  });
  return "PUSH " + payload["msgtype"].toString().toStdString();
}

std::string Life::changeOnOtherPhone() {
  const std::string name = people_.holder->name.toStdString() + " neu " + std::to_string(++made_);
  switch (draw(4)) {
    case 0:
      world_.addFolder(name, {}, people_.holder->number);
      return "ANOTHER PHONE MAKES THE FOLDER " + name;
    case 1:
      return "ANOTHER PHONE DELETES " +
             CloudContents(world_, people_.holder->number).deleteOne(draw(20));
    default:
      world_.addFile(name + ".txt", name, {}, people_.holder->number);
      return "ANOTHER PHONE ADDS " + name;
  }
}

std::string Life::takePhoto() {
  phone_.run([&] {
    const QString path = platform::photosFolder() + QString("/IMG_%1.jpg").arg(++made_);
    platform::photos::testing::writePhoto(path, made_);
    promises_.addOriginal(path.toStdString());
    platform::photos::PhotoLibrary::shared()->rescan();
  });
  return "A PHOTO IS TAKEN";
}

/// That of phone and service: as the battery was empty, or the network has told the time.
std::string Life::setClock() {
  const int64_t hours = std::array{-24 * 365, -24, -1, 1, 24, 24 * 365}[draw(6)];
  world_.machine.setWallMs(world_.machine.clock().wallMs() + hours * 3'600'000);
  return "THE CLOCK IS SET BY HOURS: " + std::to_string(hours);
}

/// As often as makes the service ask for more than a password.
std::string Life::guessPassword() {
  world_.home.run([&] {
    service::LoginServer& server = world_.home.login();
    auto account = server.account(static_cast<uint32_t>(people_.holder->number));
    if (!account) return;
    account->wrongPasswords = 3;
    server.updateAccount(*account);
  });
  return "SOMEBODY GUESSES THE PASSWORD OF " + people_.holder->name.toStdString();
}

std::string Life::signIn() {
  if (phone_.isSignedIn() ||
      !phone_.get([] { return ZVLoginManager::sharedInstance()->inLoginScene(); })) {
    return "stay";
  }
  handOver(people_.users[draw(2)]);
  const std::string name = people_.holder->name.toStdString();
  if (draw(2) == 0) {
    useGabbloCode();
    return "SIGN IN AS " + name;
  }
  phone_.run([&] {
    ZVLoginManager::sharedInstance()->loginWithAccount(people_.holder->phone,
                                                       world_.home.password());
  });
  return "SIGN IN BY PASSWORD AS " + name;
}

void Life::useGabbloCode() {
  const QString code = QString::fromStdString(world_.home.authorise(people_.holder->number));
  phone_.run([&] { ZVLoginManager::sharedInstance()->loginWithGabbloCode(code, {}); });
}

/// What lies on the phone's pasteboard is for whoever has the phone: it is taken along.
void Life::handOver(const User& user) {
  people_.holder = &user;
  phone_.run([] { ui::Screen::main().host()->setClipboardText({}); });
}

std::string Life::signOut() {
  phone_.run([] { ZVLoginManager::sharedInstance()->logoutWithTips(); });
  return "SIGN OUT";
}

std::string Life::rest() {
  trail_.add("EVERYTHING WORKS AGAIN");
  calmDown();
  checks_.waiting();
  checks_.storage();
  return "two minutes later";
}

void Life::calmDown() {
  isTroubled_ = false;
  phone_.run(leaveTestServer);
  promises_.countRequests();
  world_.setOnline(true);
  onApp([](Application& app) { app.enterForeground(), app.becomeActive(); });
  world_.machine.runFor(std::chrono::minutes(2));
}

// ---- What must hold.

void Life::check() {
  note(rest());
  promises_.countRequests();
  promises_.checkNotes();
  checkWayOut();
  phone_.run(leaveTestServer);  // on that way
  for (int count = 0; count < 3 && !::testing::Test::HasFailure(); ++count) {
    checkTabs();
    checks_.folders();
    checks_.storage();
    if (!signInAgain(people_.holder == &people_.users[0] ? people_.users[1] : people_.users[0]))
      break;
  }
  checks_.storage();
  checkLeftPages();
  promises_.checkConfirmed();
  promises_.countRequests();
  promises_.checkOnce();
  promises_.checkOriginals();
  promises_.checkNothingLost();
  std::string commands = "  asked:";
  for (const auto& [command, count] : promises_.requests()) commands += ' ' + command;
  trail_.add(commands);
}

/// An app that is never restarted would keep each of them for ever.
void Life::checkLeftPages() {
  if (!phone_.isRunning()) return;
  const QStringList found = phone_.get([this] { return leftPages_.alive(); });
  EXPECT_TRUE(found.isEmpty()) << "left, and still in memory: " << found.join(", ").toStdString();
}

void Life::checkTabs() {
  for (const char* const tab : {"最近", "文件", "照片", "我"}) {
    if (!phone_.isSignedIn() || !driver_.sees(tab)) continue;
    driver_.tap(tab);
    world_.machine.runFor(std::chrono::seconds(20));
    note(std::string("look at the tab ") + tab);
    checks_.waiting();
    checks_.screen(pages_);
    checks_.pictures();
  }
}

bool Life::signInAgain(const User& user) {
  if (phone_.isSignedIn()) phone_.signOut();
  handOver(user);
  useGabbloCode();
  const auto isDone = [this] { return phone_.isSignedIn(); };
  world_.machine.runUntil(isDone, std::chrono::minutes(1));
  note("sign in as " + user.name.toStdString());
  if (!isDone() && pages_.contains("LoginSeparatePasswordViewController")) {
    driver_.commit(kSeparatePassword);
    driver_.tap("确定");
    world_.machine.runUntil(isDone, std::chrono::minutes(1));
  }
  world_.machine.runFor(std::chrono::seconds(5));
  EXPECT_TRUE(isDone()) << user.name.toStdString() << " cannot sign in any more";
  return isDone();
}

bool Life::isAtHome() {
  return phone_.get([this] {
    const auto root = phone_.window().rootController();
    if (!root || !ui::Alert::open().empty()) return false;
    const ui::ViewController& page = ui::innermostPage(*root);
    const auto* const stack = page.navigationController();
    if (dynamic_cast<const LaunchPage*>(&page)) return false;  // the app may still be reset
    return !ui::presentedOver(page) && (!stack || stack->pages().size() == 1) &&
           ui::Screen::main().viewAt({187, 333}) != nullptr &&
           ui::Screen::main().viewAt({187, 333})->window() == &phone_.window();
  });
}

void Life::checkWayOut() {
  constexpr int kTries = 120;
  for (int tries = 0; !isAtHome(); ++tries) {
    if (tries == kTries) {
      ADD_FAILURE() << "no way leads out of " << pages_.toStdString();
      return;
    }
    note(person_.leave());
    world_.machine.runFor(base::Millis(800));
  }
}

}  // namespace restless
