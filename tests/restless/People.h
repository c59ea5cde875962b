#pragma once

#include <QColor>
#include <deque>

#include "app/testing/World.h"

namespace restless {

struct User {
  uint64_t number;
  QString name;
  /// Signs in with the number and the password too.
  QString phone{};
  /// Of most photos in this user's cloud.
  QColor colour{};
};

/// Who share the phone.
struct People {
  /// Later ones register themselves.
  std::deque<User> users{
      {app::testing::World::kOtherUser, "Adelheid", "13800000001", "#ff00ff"},
      {app::testing::World::kOtherUser + 1, "Benedikt", "13800000002", "#00ffff"}};
  /// Who has the phone in hand, and signs in next.
  const User* holder = &users[0];
  /// The number of whoever is signed in, 0 for nobody.
  uint64_t present = 0;
};

}  // namespace restless
