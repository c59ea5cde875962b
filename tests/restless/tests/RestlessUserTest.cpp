// A restless user tries the whole app. Each seed is a process of its own, so that a crash or an
// endless loop is a failure like any other, and tells what the user did.

#include <gtest/gtest.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstring>
#include <map>
#include <regex>
#include <set>
#include <sstream>

#include "base/Files.h"
#include "base/testing/QuietLog.h"
#include "base/testing/Seeds.h"
#include "base/testing/TempFolder.h"
#include "platform/player/testing/SimulatedMpv.h"
#include "service/common/testing/SmallDisk.h"
#include "tests/restless/Life.h"

namespace restless {
namespace {

int setting(const char* name, int usual) {
  const char* const value = std::getenv(name);
  return value ? std::atoi(value) : usual;
}

// In seconds. Of real time a busy machine may take many.
constexpr int kLongest = 1200;
constexpr int kMostWork = 200;

constexpr uint64_t kRoom = 4ULL << 30;

[[noreturn]] void liveOneLife(uint64_t seed, const std::filesystem::path& folder) {
  ::setenv("TMPDIR", folder.c_str(), 1);
  ::alarm(kLongest);
  const itimerval work{.it_interval = {}, .it_value = {.tv_sec = kMostWork, .tv_usec = 0}};
  ::setitimer(ITIMER_PROF, &work, nullptr);
  Trail trail((folder / "trail").string());
  try {
    const base::testing::QuietLog quiet;
    if (!std::getenv("ZELVAR_LOUD")) qInstallMessageHandler([](auto, auto&, auto&) {});
    platform::testing::useSimulatedMpv();
    // What others write to this machine's disk would change what the cloud answers.
    const service::SmallDisk disk(kRoom);
    Life life(seed, trail);
    life.live(setting("ZELVAR_STEPS", 300));
    if (!::testing::Test::HasFailure()) life.check();
  } catch (const std::exception& error) {
    ADD_FAILURE() << error.what();
  }
  std::fflush(nullptr);
  std::_Exit(::testing::Test::HasFailure() ? 1 : 0);
}

std::string endOf(int status) {
  const int signal = WIFSIGNALED(status) ? WTERMSIG(status) : 0;
  if (signal == SIGALRM || signal == SIGPROF) return "it never ends";
  if (signal) return std::string("it crashes: ") + ::strsignal(signal);
  return WEXITSTATUS(status) == 0 ? "" : "a promise is broken";
}

/// In how many lives each page, or command of the service, was reached.
using Reached = std::map<std::string, int>;

void addReached(const std::string& trail, const std::string& start, Reached& reached) {
  std::set<std::string> found;
  std::istringstream lines(trail);
  for (std::string line; std::getline(lines, line);) {
    if (!line.starts_with(start)) continue;
    std::istringstream names(line.substr(start.size()));
    for (std::string name; names >> name;) found.insert(name);
  }
  for (const std::string& name : found) ++reached[name];
}

void print(const char* what, const Reached& reached) {
  std::printf("%zu %s were reached:", reached.size(), what);
  for (const auto& [name, count] : reached) std::printf(" %s (%d)", name.c_str(), count);
  std::printf("\n");
}

/// Sanitizers take several times as long.
#ifdef __SANITIZE_ADDRESS__
constexpr int kUsualSeeds = 8;
#else
constexpr int kUsualSeeds = 32;
#endif

/// The seeds are dealt out to these, so that several cores can take part.
constexpr int kShares = 8;

struct Result {
  /// Empty when all went well.
  std::string end;
  std::string trail;
};

Result liveInOwnProcess(uint64_t seed) {
  // Most of the time would go into waiting for a disk.
  if (::access("/dev/shm", W_OK) == 0) ::setenv("TMPDIR", "/dev/shm", 1);
  const base::testing::TempFolder folder;
  std::fflush(nullptr);
  const pid_t child = ::fork();
  if (child == 0) liveOneLife(seed, folder.path());
  int status = 0;
  if (child < 0 || ::waitpid(child, &status, 0) != child) return {"it does not start", ""};
  static const std::regex folderName("zelvar-[A-Za-z0-9]{6}");  // another one each time
  const std::string trail = base::readFile(folder.path() / "trail").value_or("");
  return {endOf(status), std::regex_replace(trail, folderName, "FOLDER")};
}

class RestlessUser : public ::testing::TestWithParam<int> {};

TEST_P(RestlessUser, FindsNoFault) {
  Reached pages;
  Reached commands;
  std::string failed;
  const bool isOnly = base::testing::seeds(kUsualSeeds) == 1;
  base::testing::forSeeds(kUsualSeeds, {GetParam(), kShares}, [&](uint64_t seed) {
    const auto [end, trail] = liveInOwnProcess(seed);
    addReached(trail, "  on: ", pages);
    addReached(trail, "  asked: ", commands);
    if (isOnly) std::printf("%s\n", trail.c_str());
    if (end.empty()) return;
    // Not a failure of this process yet: the next ones would inherit it.
    failed += ' ' + std::to_string(seed);
    std::printf("seed %lu: %s, after the user did this:\n%s\n", seed, end.c_str(),
                isOnly ? "(see above)" : trail.c_str());
  });
  print("pages", pages);
  print("commands", commands);
  EXPECT_EQ(failed, "") << "ZELVAR_FIRST_SEED=N ZELVAR_SEEDS=1 repeats one";
}

INSTANTIATE_TEST_SUITE_P(Share, RestlessUser, ::testing::Range(0, kShares));

/// Else no failure could be looked into.
TEST(RestlessSeed, RepeatsItself) {
  for (const uint64_t seed : {1001, 1002}) {
    EXPECT_EQ(liveInOwnProcess(seed).trail, liveInOwnProcess(seed).trail);
  }
}

}  // namespace
}  // namespace restless
