#include "service/account/Release.h"

#include "service/account/Values.h"

namespace service {
namespace {

/// What holds for everybody is kept under the number that no user has.
template <class Part>
Part everybody(Part account) {
  account.user = 0;
  return account;
}

}  // namespace

void storeRelease(Account& account, const Release& release) {
  Account all = everybody(account);
  setValue(all, "release.version", std::to_string(release.version));
  setValue(all, "release.name", release.name);
  setValue(all, "release.news", release.news);
  setValue(all, "release.forced", release.isForced ? "1" : "0");
}

Release storedRelease(const View& account) {
  const View all = everybody(account);
  return {.version = static_cast<uint64_t>(numberValue(all, "release.version")),
          .name = value(all, "release.name").value_or(""),
          .news = value(all, "release.news").value_or(""),
          .isForced = numberValue(all, "release.forced") != 0};
}

}  // namespace service
