#include "tests/restless/tests/Life.h"

#include "app/account/ZVLoginManager.h"
#include "companions/GabbloApp.h"
#include "companions/KXApp.h"
#include "platform/foundation/Folders.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"
#include "platform/ui/controls/Spinner.h"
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
#include "tests/restless/tests/PlainBrowser.h"

namespace restless {

using app::testing::World;
using service::AccessFault;

namespace {

/// Turning ones that a person sees.
void addSpinners(const ui::View& view, QStringList& found) {
  if (view.isHidden() || view.alpha() < 0.01) return;
  const auto* const spinner = dynamic_cast<const ui::Spinner*>(&view);
  const QRectF frame = view.convert(view.bounds(), nullptr) & ui::Screen::main().bounds();
  if (spinner && spinner->isTurning() && !frame.isEmpty()) {
    const ui::ViewController* const page = view.nearestController();
    found << QString("%1 at %2,%3")
                 .arg(page ? page->className().c_str() : "a window")
                 .arg(frame.center().x())
                 .arg(frame.center().y());
  }
  for (const ui::ViewPtr& child : view.children()) addSpinners(*child, found);
}

QStringList turningSpinners() {
  QStringList found;
  for (const auto& window : ui::Screen::main().windows()) addSpinners(*window, found);
  return found;
}

}  // namespace

Life::Life(uint64_t seed, Trail& trail)
    : trail_(trail), world_(seed), phone_([this]() -> app::testing::Phone& {
        prepareCloud();
        return world_.addPhone(app::testing::realApp({}, [this] { preparePhone(); }));
      }()) {
  person_.setName(holder_->name);
  person_.setKnowledge(
      [this](const auto& page, bool isSecret) { return knownText(page, isSecret); });
}

QString Life::knownText(const QString& page, bool isSecret) {
  static const QString newPhone = "13912345678";
  service::LoginServer& server = world_.home.login();
  if (page == "LoginViewController") {
    return isSecret ? world_.home.password() : QString(service::SimulatedHome::kPhone);
  }
  if (page == "LoginVerifyViewController") return server.lastPictureLetters();
  if (page == "RegisterPhoneNumberViewController") return newPhone;
  if (page == "RegisterVerifyCodeViewController") return server.lastSmsCode(newPhone);
  return page == "RegisterPasswordViewController" ? "Zelvar1234" : QString();
}

void Life::prepareCloud() {
  for (const User& user : users_) addToCloud(user);
}

void Life::addToCloud(const User& user) {
  const std::string name = user.name.toStdString();
  world_.home.run([&] { world_.home.cloud().addUser(user.number, name); });
  const std::string folder = world_.addFolder(name + " Reisen", {}, user.number);
  world_.addFolder(name + " leer", {}, user.number);
  for (int i = 0; i < 4; ++i) {
    const samples::Photo photo{.number = i, .size = {120, 90}};
    world_.addFile(name + photo.fileName(), photo.jpeg(), i % 2 == 0 ? folder : "", user.number);
  }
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
  const QString pages = phone_.get([] { return shownPages().join(' '); });
  if (std::exchange(pages_, pages) != pages) trail_.add("  on: " + pages.toStdString());
}

void Life::live(int steps) {
  note("start");
  for (int step = 0; step < steps && !::testing::Test::HasFailure(); ++step) {
    if (draw(8) == 0) {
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
      {4, &Life::changeNetwork},      {4, &Life::troubleService}, {1, &Life::restartService},
      {4, &Life::leaveApp},           {2, &Life::restartPhone},   {8, &Life::openLink},
      {2, &Life::receivePush},        {4, &Life::takePhoto},      {4, &Life::signIn},
      {4, &Life::changeOnOtherPhone}, {1, &Life::signOut}};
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

// ---- What happens around the person.

std::string Life::changeNetwork() {
  world_.setOnline(!world_.isOnline());
  return world_.isOnline() ? "THE NETWORK IS BACK" : "THE NETWORK IS GONE";
}

std::string Life::troubleService() {
  using enum AccessFault::Kind;
  constexpr AccessFault::Kind kKinds[] = {late,    never, businessCode, empty,
                                          damaged, twice, close,        closeAfter};
  const AccessFault fault{.kind = kKinds[draw(std::size(kKinds))],
                          .value = static_cast<int64_t>(1000 + draw(9000)),
                          .times = static_cast<int>(1 + draw(5)),
                          .command = "zelvar."};
  world_.home.access().faults().add(fault);
  return "THE SERVICE WILL FAIL " + std::to_string(fault.times) + " times, kind " +
         std::to_string(static_cast<int>(fault.kind));
}

std::string Life::restartService() {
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
  phone_.kill();
  passTime();
  trail_.add("THE APP IS KILLED");
  phone_.start();
  return "THE APP IS STARTED";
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
  const QString link = links[static_cast<int>(draw(links.size()))];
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
  if (draw(2) == 0) {
    world_.addFolder(name, {}, holder_->number);
  } else {
    world_.addFile(name + ".txt", name, {}, holder_->number);
  }
  return "ANOTHER PHONE ADDS " + name;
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

std::string Life::signIn() {
  if (phone_.isSignedIn() ||
      !phone_.get([] { return ZVLoginManager::sharedInstance()->inLoginScene(); })) {
    return "stay";
  }
  handOver(users_[draw(2)]);
  const std::string code = world_.home.authorise(holder_->number);
  phone_.run([&] {
    ZVLoginManager::sharedInstance()->loginWithGabbloCode(QString::fromStdString(code), {});
  });
  return "SIGN IN AS " + holder_->name.toStdString();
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

// ---- What must hold.

/// An earlier attempt to sign in may win over the last one.
void Life::seeWhoIsSignedIn() {
  if (!phone_.isSignedIn()) return;
  const uint64_t number = phone_.get([] { return ZVLoginManager::lastestUid().toULongLong(); });
  auto user = std::ranges::find(users_, number, &User::number);
  if (user == users_.end()) {
    user = users_.insert(user, {number, QString("Neuling%1").arg(users_.size())});
  }
  holder_ = &*user;
  person_.setName(holder_->name);
}

/// Nothing of one user is shown to the other.
void Life::checkScreen() {
  seeWhoIsSignedIn();
  // What lies open in a partner's app is that app's.
  if (!phone_.isSignedIn() || pages_.contains("RequestPage")) return;
  for (const QString& text : driver_.texts()) {
    for (const User& other : users_) {
      EXPECT_FALSE(&other != holder_ && text.contains(other.name))
          << holder_->name.toStdString() << " sees \"" << text.toStdString() << '"';
    }
  }
}

void Life::check() {
  trail_.add("CALM");
  world_.home.access().faults().clear();
  world_.setOnline(true);
  onApp([](Application& app) { app.enterForeground(), app.becomeActive(); });
  world_.machine.runFor(std::chrono::minutes(2));
  note("two minutes later");
  checkSpinners();
  checkWayOut();
  for (int count = 0; count < 3 && !::testing::Test::HasFailure(); ++count) {
    checkTabs();
    if (!signInAgain(holder_ == &users_[0] ? users_[1] : users_[0])) break;
  }
  promises_.checkConfirmed();
  promises_.checkOnce();
  promises_.checkOriginals();
}

void Life::checkSpinners() {
  const QStringList found = phone_.get(turningSpinners);
  EXPECT_TRUE(found.isEmpty()) << "a spinner turns for ever on " << found.join(", ").toStdString();
}

void Life::checkTabs() {
  for (const char* const tab : {"最近", "文件", "照片", "我"}) {
    if (!phone_.isSignedIn() || !driver_.sees(tab)) continue;
    driver_.tap(tab);
    world_.machine.runFor(std::chrono::seconds(20));
    note(std::string("look at the tab ") + tab);
    checkSpinners();
    checkScreen();
  }
}

/// An account may have got a separate password by now, which keeps the next one out.
bool Life::signInAgain(const User& user) {
  if (phone_.isSignedIn()) phone_.signOut();
  handOver(user);
  const std::string code = world_.home.authorise(user.number);
  phone_.run([&] {
    ZVLoginManager::sharedInstance()->loginWithGabbloCode(QString::fromStdString(code), {});
  });
  world_.machine.runUntil([this] { return phone_.isSignedIn(); }, std::chrono::minutes(1));
  world_.machine.runFor(std::chrono::seconds(5));
  note("sign in as " + user.name.toStdString());
  return phone_.isSignedIn();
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
