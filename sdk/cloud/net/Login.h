#pragma once

#include <cstdint>
#include <memory>

#include "sdk/cloud/net/xpZelvarSDKContext.h"

namespace cloud {

/// Who is signed in. The number tells one sign-in from the next one of the same user. Whatever
/// takes time carries the login that it was started for, so that nothing of one user reaches
/// another.
struct Login {
  uint64_t uin = 0;
  uint64_t number = 0;

  bool operator==(const Login&) const = default;
  explicit operator bool() const { return uin != 0; }
  /// Still the one that is signed in.
  bool isCurrent() const;
};

/// Any thread, all of these.
Login currentLogin();
/// At logout: late responses of this sign-in reach nobody any more.
void endLogin();

/// Never null: before the app has registered one, nobody is signed in.
std::shared_ptr<xpZelvarSDKContext> context();
void registerContext(std::shared_ptr<xpZelvarSDKContext> context);

/// Tells the app, unless the login has ended.
void tellChanged(const Login& login, const CloudLists& lists);

/// The group space that the requests of a login are made for; 0 means the user's own.
uint64_t currentGroup(const Login& login);
void setCurrentGroup(const Login& login, uint64_t groupId);

}  // namespace cloud
