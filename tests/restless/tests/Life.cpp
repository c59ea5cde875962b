#include "tests/restless/tests/Life.h"

#include <QBuffer>

#include "app/services/account/ZVLoginManager.h"
#include "base/Files.h"
#include "companions/GabbloApp.h"
#include "companions/KXApp.h"
#include "platform/foundation/UserDefaults.h"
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
#include "tests/restless/Waiting.h"
#include "tests/restless/tests/InternalBuild.h"
#include "tests/restless/tests/PhoneMemory.h"
#include "tests/restless/tests/PlainBrowser.h"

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

/// The person can wipe all settings. Tells so once.
bool wasReset() {
  const QString mark = "restless";
  const auto& settings = platform::UserDefaults::standard();
  const bool isNew = !settings->boolean(mark);
  if (isNew) settings->set(mark, true);
  return isNew;
}

void expectSame(const QVariantMap& before, const QVariantMap& now) {
  for (const auto& [name, value] : before.asKeyValueRange()) {
    EXPECT_TRUE(now[name] == value)
        << "the setting \"" << name.toStdString() << "\" was " << value.toString().toStdString()
        << " and is " << now[name].toString().toStdString();
  }
}

bool shows(const QImage& picture, QColor colour) {
  constexpr int kTolerance = 10;
  constexpr int kMostByChance = 100;
  const auto isNear = [](int one, int other) { return std::abs(one - other) <= kTolerance; };
  int count = 0;
  for (int y = 0; y < picture.height(); y += 2) {
    const auto* const line = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
    count += static_cast<int>(std::count_if(line, line + picture.width(), [&](QRgb pixel) {
      return isNear(qRed(pixel), colour.red()) && isNear(qGreen(pixel), colour.green()) &&
             isNear(qBlue(pixel), colour.blue());
    }));
  }
  return count > kMostByChance;
}

}  // namespace

Life::Life(uint64_t seed, Trail& trail)
    : trail_(trail), world_(seed), phone_([this]() -> app::testing::Phone& {
        prepareCloud();
        if (draw(6) == 0) useInternalBuild(std::filesystem::temp_directory_path() / "internal");
        const app::testing::PhoneOptions options{
            .user = holder_->number,
            .transferFaults = draw(3) == 0 ? 10U : 0,
            .signsIn = draw(2) == 0,
        };
        return world_.addPhone(app::testing::realApp(options, [this] { preparePhone(); }));
      }()) {
  person_.setName(holder_->name);
  person_.setKnowledge(
      [this](const auto& page, bool isSecret) { return knownText(page, isSecret); });
}

QString Life::knownText(const QString& page, bool isSecret) {
  static const QString newPhone = "13912345678";
  service::LoginServer& server = world_.home.login();
  if (page == "LoginViewController") return isSecret ? world_.home.password() : holder_->phone;
  if (page == "LoginVerifyViewController") return server.lastPictureLetters();
  if (page == "RegisterPhoneNumberViewController") return newPhone;
  if (page == "RegisterVerifyCodeViewController") return server.lastSmsCode(newPhone);
  if (page == "RegisterPasswordViewController") return "Zelvar1234";
  // Where the photos were taken.
  if (page == "SearchController" && draw(2) == 0) return "巴黎";
  return page.contains("SeparatePassword") ? kSeparatePassword : QString();
}

void Life::prepareCloud() {
  for (const User& user : users_) {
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
  companions::CompanionApp::install<companions::KXApp>();
  companions::CompanionApp::install<companions::GabbloApp>([this](auto done) {
    platform::Queue::main().async(
        [this, done] { done(QString::fromStdString(world_.home.authorise(holder_->number))); });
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
    checkScreen();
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
  return person_.runErrand(errands[draw(errands.size())], [this] { seeWhoIsSignedIn(); });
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
      world_.home.access().faults().add(
          {.kind = businessCode, .value = kNoSpace, .times = 20, .command = upload});
    }
    return "THE CLOUD IS FULL";
  }
  const AccessFault fault{.kind = kKinds[draw(std::size(kKinds))],
                          .value = static_cast<int64_t>(1000 + draw(9000)),
                          .times = static_cast<int>(1 + draw(20)),
                          .command = "zelvar."};
  world_.home.access().faults().add(fault);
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
  const uint64_t before = signedInUser();
  const PhoneMemory memory = before ? phone_.get(PhoneMemory::read) : PhoneMemory();
  // Or has just done so, and the app is about to hear of it.
  const bool wasSigningIn = phone_.get(
      [] { return ZVLoginManager::sharedInstance()->loginState() != ZVLoginState::loggedOut; });
  phone_.kill();
  leftPages_ = {};
  passTime();
  trail_.add("THE APP IS KILLED");
  phone_.start();
  const uint64_t now = signedInUser();
  EXPECT_TRUE(now == 0 || now == before || (before == 0 && wasSigningIn))
      << now << " is signed in by a start, and was " << before << " before";
  if (now != 0 && now == before) checkMemory(memory);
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
  const uint64_t user = signedInUser();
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
  const std::string name = holder_->name.toStdString() + " neu " + std::to_string(++made_);
  switch (draw(4)) {
    case 0:
      world_.addFolder(name, {}, holder_->number);
      return "ANOTHER PHONE MAKES THE FOLDER " + name;
    case 1:
      return "ANOTHER PHONE DELETES " + CloudContents(world_, holder_->number).deleteOne(draw(20));
    default:
      world_.addFile(name + ".txt", name, {}, holder_->number);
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
    auto account = server.account(static_cast<uint32_t>(holder_->number));
    if (!account) return;
    account->wrongPasswords = 3;
    server.updateAccount(*account);
  });
  return "SOMEBODY GUESSES THE PASSWORD OF " + holder_->name.toStdString();
}

std::string Life::signIn() {
  if (phone_.isSignedIn() ||
      !phone_.get([] { return ZVLoginManager::sharedInstance()->inLoginScene(); })) {
    return "stay";
  }
  handOver(users_[draw(2)]);
  const std::string name = holder_->name.toStdString();
  if (draw(2) == 0) {
    useGabbloCode();
    return "SIGN IN AS " + name;
  }
  phone_.run([&] {
    ZVLoginManager::sharedInstance()->loginWithAccount(holder_->phone, world_.home.password());
  });
  return "SIGN IN BY PASSWORD AS " + name;
}

void Life::useGabbloCode() {
  const QString code = QString::fromStdString(world_.home.authorise(holder_->number));
  phone_.run([&] { ZVLoginManager::sharedInstance()->loginWithGabbloCode(code, {}); });
}

/// What lies on the phone's pasteboard is for whoever has the phone: it is taken along.
void Life::handOver(const User& user) {
  holder_ = &user;
  phone_.run([] { ui::Screen::main().host()->setClipboardText({}); });
}

std::string Life::signOut() {
  phone_.run([] { ZVLoginManager::sharedInstance()->logoutWithTips(); });
  return "SIGN OUT";
}

std::string Life::rest() {
  trail_.add("EVERYTHING WORKS AGAIN");
  calmDown();
  checkWaiting();
  checkStorage();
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

/// 0 when nobody is.
uint64_t Life::signedInUser() {
  if (!phone_.isSignedIn()) return 0;
  return phone_.get([] { return ZVLoginManager::lastestUid().toULongLong(); });
}

/// An earlier attempt to sign in may win over the last one.
void Life::seeWhoIsSignedIn() {
  const uint64_t number = signedInUser();
  if (std::exchange(present_, number) != number) stored_.startAnew();
  if (number == 0) return;
  auto user = std::ranges::find(users_, number, &User::number);
  if (user == users_.end()) {
    user = users_.insert(user, {number, QString("Neuling%1").arg(users_.size())});
  }
  holder_ = &*user;
  person_.setName(holder_->name);
}

/// What somebody has saved to the album is the phone's: whoever is signed in sees it there, and
/// backs it up.
bool Life::namesSavedPhotoOf(const User& user, const QString& text) {
  return phone_.get([&] {
    const QString album = platform::photosFolder();
    const QStringList photos =
        platform::files::list(album) + platform::files::list(album + "/.trash");
    return std::ranges::any_of(photos, [&](const QString& photo) {
      return photo.contains(user.name) && text.contains(photo.section('.', 0, -2));
    });
  });
}

/// Nothing of one user is shown to the other.
void Life::checkScreen() {
  seeWhoIsSignedIn();
  checkChoices();
  // What lies open in a partner's app is that app's.
  if (!phone_.isSignedIn() || pages_.contains("RequestPage")) return;
  for (const QString& text : driver_.texts()) {
    // An empty account is told who else has signed in here.
    if (text.startsWith("内容为空,切换账号")) continue;
    for (const User& other : users_) {
      EXPECT_FALSE(&other != holder_ && text.contains(other.name) &&
                   !namesSavedPhotoOf(other, text))
          << holder_->name.toStdString() << " sees \"" << text.toStdString() << '"';
    }
  }
}

/// What was there before a kill is there after it.
void Life::checkMemory(const PhoneMemory& before) {
  // Lists of transfers are loaded a little later than the first page.
  world_.machine.runFor(std::chrono::seconds(5));
  if (!phone_.isSignedIn()) return;
  const PhoneMemory now = phone_.get(PhoneMemory::read);
  for (const auto& [id, name] : before.transfers.asKeyValueRange()) {
    EXPECT_TRUE(now.transfers.contains(id)) << "a kill lost the transfer of " << name.toStdString();
  }
  expectSame(before.choices, now.choices);
}

/// The choices of whoever has come back are as they were.
void Life::checkChoices() {
  if (present_ == 0) return;
  const QVariantMap now = phone_.get(PhoneMemory::read).choices;
  if (phone_.get(wasReset)) choices_.clear();
  if (std::exchange(chooser_, present_) != present_ && choices_.contains(present_)) {
    expectSame(choices_[present_], now);
  }
  choices_[present_] = now;
}

/// Each folder shows what the service has in it.
void Life::checkFolders() {
  seeWhoIsSignedIn();
  if (present_ == 0) return;
  const CloudContents cloud(world_, present_);
  CloudContents::Folders shown;
  // Something may arrive meanwhile.
  for (int tries = 0; tries < 3 && shown != cloud.folders(); ++tries) {
    shown = foldersOn(phone_, cloud.root());
  }
  if (!phone_.isSignedIn()) return;
  for (const auto& [key, names] : cloud.folders()) {
    EXPECT_EQ(shown[key], names) << "what a folder shows is not what the service has";
  }
}

/// What one has saved among the phone's photos is there for the other, who may upload it too.
bool Life::hasSavedPhotos() const {
  return promises_.hasOtherPhotos(phone_.folder() / "photos");
}

void Life::checkPictures() {
  if (hasSavedPhotos()) return;
  const QImage picture = phone_.get([] { return ui::Screen::main().picture(); });
  for (const User& other : users_) {
    EXPECT_FALSE(&other != holder_ && other.colour.isValid() && shows(picture, other.colour))
        << holder_->name.toStdString() << " sees a photo of " << other.name.toStdString();
  }
}

void Life::check() {
  note(rest());
  promises_.countRequests();
  promises_.checkNotes();
  checkWayOut();
  phone_.run(leaveTestServer);  // on that way
  for (int count = 0; count < 3 && !::testing::Test::HasFailure(); ++count) {
    checkTabs();
    checkFolders();
    checkStorage();
    if (!signInAgain(holder_ == &users_[0] ? users_[1] : users_[0])) break;
  }
  checkStorage();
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

void Life::checkWaiting() {
  // What has just ended may still be sliding away.
  if (!phone_.get(signsOfWaiting).isEmpty()) world_.machine.runFor(std::chrono::seconds(10));
  const QStringList found = phone_.get(signsOfWaiting);
  EXPECT_TRUE(found.isEmpty()) << "it waits for ever: " << found.join(", ").toStdString();
}

/// An app that is never restarted would keep each of them for ever.
void Life::checkLeftPages() {
  if (!phone_.isRunning()) return;
  const QStringList found = phone_.get([this] { return leftPages_.alive(); });
  EXPECT_TRUE(found.isEmpty()) << "left, and still in memory: " << found.join(", ").toStdString();
}

void Life::checkStorage() {
  seeWhoIsSignedIn();
  if (hasSavedPhotos()) return;
  std::vector<StoredData::Owner> owners;
  for (const User& user : users_) owners.push_back({user.number, user.name});
  const QStringList found = stored_.findFaults(owners, present_);
  EXPECT_TRUE(found.isEmpty()) << "in a wrong place: " << found.join(", ").toStdString();
}

void Life::checkTabs() {
  for (const char* const tab : {"最近", "文件", "照片", "我"}) {
    if (!phone_.isSignedIn() || !driver_.sees(tab)) continue;
    driver_.tap(tab);
    world_.machine.runFor(std::chrono::seconds(20));
    note(std::string("look at the tab ") + tab);
    checkWaiting();
    checkScreen();
    checkPictures();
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
