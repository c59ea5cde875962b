#pragma once

#include <cstdint>
#include <string>

namespace service {

struct Account;
struct View;

/// The newest version of the app, which the cloud offers to all its users.
struct Release {
  /// 0 withdraws the offer.
  uint64_t version = 0;
  std::string name = {};
  std::string news = {};
  /// The client reminds of it at every sign-in.
  bool isForced = false;
};

void storeRelease(Account& account, const Release& release);
Release storedRelease(const View& account);

}  // namespace service
