#include "tests/restless/Checks.h"

#include <gtest/gtest.h>

#include "app/services/account/ZVLoginManager.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/view/Screen.h"
#include "tests/restless/Waiting.h"

namespace restless {
namespace {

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

/// 0 when nobody is.
uint64_t Checks::signedInUser() {
  if (!phone_.isSignedIn()) return 0;
  return phone_.get([] { return ZVLoginManager::lastestUid().toULongLong(); });
}

/// An earlier attempt to sign in may win over the last one.
void Checks::seeWhoIsSignedIn() {
  const uint64_t number = signedInUser();
  if (std::exchange(people_.present, number) != number) stored_.startAnew();
  if (number == 0) return;
  auto user = std::ranges::find(people_.users, number, &User::number);
  if (user == people_.users.end()) {
    user = people_.users.insert(user, {number, QString("Neuling%1").arg(people_.users.size())});
  }
  people_.holder = &*user;
}

/// What somebody has saved to the album is the phone's: whoever is signed in sees it there, and
/// backs it up.
bool Checks::namesSavedPhotoOf(const User& user, const QString& text) {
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
void Checks::screen(const QString& pages) {
  seeWhoIsSignedIn();
  choices();
  // What lies open in a partner's app is that app's.
  if (!phone_.isSignedIn() || pages.contains("RequestPage")) return;
  for (const QString& text : phone_.driver().texts()) {
    // An empty account is told who else has signed in here.
    if (text.startsWith("内容为空,切换账号")) continue;
    for (const User& other : people_.users) {
      EXPECT_FALSE(&other != people_.holder && text.contains(other.name) &&
                   !namesSavedPhotoOf(other, text))
          << people_.holder->name.toStdString() << " sees \"" << text.toStdString() << '"';
    }
  }
}

/// What was there before a kill is there after it.
void Checks::memory(const PhoneMemory& before) {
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
void Checks::choices() {
  if (people_.present == 0) return;
  const QVariantMap now = phone_.get(PhoneMemory::read).choices;
  if (phone_.get(wasReset)) choices_.clear();
  if (std::exchange(chooser_, people_.present) != people_.present &&
      choices_.contains(people_.present)) {
    expectSame(choices_[people_.present], now);
  }
  choices_[people_.present] = now;
}

/// Each folder shows what the service has in it.
void Checks::folders() {
  seeWhoIsSignedIn();
  if (people_.present == 0) return;
  const CloudContents cloud(world_, people_.present);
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
bool Checks::hasSavedPhotos() const {
  return promises_.hasOtherPhotos(phone_.folder() / "photos");
}

void Checks::pictures() {
  if (hasSavedPhotos()) return;
  const QImage picture = phone_.get([] { return ui::Screen::main().picture(); });
  for (const User& other : people_.users) {
    EXPECT_FALSE(&other != people_.holder && other.colour.isValid() && shows(picture, other.colour))
        << people_.holder->name.toStdString() << " sees a photo of " << other.name.toStdString();
  }
}

void Checks::waiting() {
  // What has just ended may still be sliding away.
  if (!phone_.get(signsOfWaiting).isEmpty()) world_.machine.runFor(std::chrono::seconds(10));
  const QStringList found = phone_.get(signsOfWaiting);
  EXPECT_TRUE(found.isEmpty()) << "it waits for ever: " << found.join(", ").toStdString();
}

void Checks::storage() {
  seeWhoIsSignedIn();
  if (hasSavedPhotos()) return;
  std::vector<StoredData::Owner> owners;
  for (const User& user : people_.users) owners.push_back({user.number, user.name});
  const QStringList found = stored_.findFaults(owners, people_.present);
  EXPECT_TRUE(found.isEmpty()) << "in a wrong place: " << found.join(", ").toStdString();
}

}  // namespace restless
