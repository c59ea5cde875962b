#pragma once

#include "tests/restless/People.h"
#include "tests/restless/PhoneMemory.h"
#include "tests/restless/Promises.h"
#include "tests/restless/StoredData.h"

namespace restless {

/// What must hold on a phone that several people share, whatever they do and whatever happens
/// around them. Drive it from the test's thread.
class Checks {
 public:
  Checks(app::testing::World& world, app::testing::Phone& phone, People& people, Promises& promises)
      : world_(world), phone_(phone), people_(people), promises_(promises) {}

  uint64_t signedInUser();
  /// Notes it for all.
  void seeWhoIsSignedIn();

  void screen(const QString& pages);
  void pictures();
  void folders();
  /// Nothing of one user lies where the app would take it for another's.
  void storage();
  void memory(const PhoneMemory& before);
  void waiting();

 private:
  void choices();
  bool namesSavedPhotoOf(const User& user, const QString& text);
  bool hasSavedPhotos() const;

  app::testing::World& world_;
  app::testing::Phone& phone_;
  People& people_;
  Promises& promises_;
  StoredData stored_{phone_.folder()};
  /// What each user has chosen, and whose choices were seen last.
  std::map<uint64_t, QVariantMap> choices_;
  uint64_t chooser_ = 0;
};

}  // namespace restless
