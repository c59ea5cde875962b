#include <fcntl.h>
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>

#include "base/Deployment.h"
#include "base/Files.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "base/net/LoopbackServer.h"
#include "base/testing/TempFolder.h"
#include "journey/ControlClient.h"

namespace journey {
namespace {

using namespace std::chrono_literals;

/// A running program of ours; killed when nobody wants it any more.
class Program {
 public:
  Program(const char* path, const std::vector<std::string>& arguments,
          const std::filesystem::path& log) {
    std::vector<char*> words{const_cast<char*>(path)};
    for (const std::string& each : arguments) words.push_back(const_cast<char*>(each.c_str()));
    words.push_back(nullptr);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, 1, log.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
    posix_spawn_file_actions_adddup2(&files, 1, 2);
    if (::posix_spawn(&id_, path, &files, nullptr, words.data(), environ) != 0) id_ = -1;
    posix_spawn_file_actions_destroy(&files);
  }
  ~Program() { kill(); }
  Program(const Program&) = delete;
  Program& operator=(const Program&) = delete;

  void kill() {
    if (id_ <= 0) return;
    ::kill(id_, SIGKILL);
    ::waitpid(id_, nullptr, 0);
    id_ = -1;
  }
  /// The exit code; none while it runs.
  std::optional<int> end() {
    int status = 0;
    if (id_ <= 0 || ::waitpid(id_, &status, WNOHANG) != id_) return std::nullopt;
    id_ = -1;
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
  /// What it holds of the machine's memory, in megabytes.
  int64_t memory() const {
    std::ifstream facts("/proc/" + std::to_string(id_) + "/statm");
    int64_t pages = 0;
    facts >> pages >> pages;  // the second number
    return pages * ::getpagesize() >> 20;
  }

 private:
  pid_t id_ = -1;
};

/// The cloud and the phone as programs of their own, on folders that outlive them.
class JourneyOverLoopback : public ::testing::Test {
 protected:
  std::unique_ptr<Program> startCloud() {
    return std::make_unique<Program>(
        ZELVAR_CLOUD, std::vector<std::string>{(folder / "cloud").string(), "--empty"},
        folder / "cloud.log");
  }
  std::unique_ptr<Program> startPhone() {
    return std::make_unique<Program>(
        ZELVAR_JOURNEY,
        std::vector<std::string>{(folder / "cloud").string(), (folder / "phone").string()},
        folder / "phone.log");
  }
  /// Until the cloud answers.
  bool isUp() {
    const auto deployment = base::Deployment::load(folder / "cloud" / "deployment");
    if (!deployment || !deployment->has("home.user")) return false;
    base::SocketFolder::use(deployment->text("home.sockets"));
    try {
      askControl(*deployment, "authorise?user=" + deployment->text("home.user"));
      return true;
    } catch (const std::exception&) {
      return false;
    }
  }
  bool hasSamples() {
    std::error_code missing;
    for (const auto& entry : std::filesystem::directory_iterator(folder / "phone", missing)) {
      const bool isDraft = entry.path().filename() == "draft";
      if (!isDraft && std::filesystem::exists(entry.path() / "电影.mp4", missing)) return true;
    }
    return false;
  }
  std::string log(const char* name) { return base::readFile(folder / name).value_or(""); }

  base::testing::TempFolder folder;
};

TEST_F(JourneyOverLoopback, EndsWellHoweverOftenPhoneAndCloudAreKilled) {
  auto cloud = startCloud();
  ASSERT_TRUE(base::wait([&] { return isUp(); }, 120s));
  auto phone = startPhone();
  // The kills are meant for the transfers, not for the painting of sample photos before them.
  ASSERT_TRUE(base::wait([&] { return hasSamples(); }, 240s)) << log("phone.log");
  for (int round = 0; round < 8; ++round) {
    base::pause(base::Millis(30 + base::random().below(400)));
    if (round % 2 == 0) {
      phone->kill();
      phone = startPhone();
    } else {
      cloud->kill();
      cloud = startCloud();
    }
  }
  std::optional<int> result;
  ASSERT_TRUE(base::wait([&] { return (result = phone->end()).has_value(); }, 300s))
      << log("phone.log") << log("cloud.log");
  EXPECT_EQ(result, 0) << log("phone.log") << log("cloud.log");
}

TEST_F(JourneyOverLoopback, ACrowdLeavesNothingInTheMemoryOfTheCloud) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "sanitizers have a memory of their own";
#endif
  const auto cloud = startCloud();
  ASSERT_TRUE(base::wait([&] { return isUp(); }, 120s));
  const int64_t before = cloud->memory();
  const auto deployment = base::Deployment::load(folder / "cloud" / "deployment").value();
  const auto port = static_cast<uint16_t>(deployment.number("upload.port"));
  std::vector<std::unique_ptr<base::Connection>> crowd(70);
  for (auto& each : crowd) each = base::Connection::open("127.0.0.1", port);
  const std::string bytes(4'000'000, 'x');
  for (const auto& each : crowd) {
    each->write("POST /x HTTP/1.1\r\nContent-Length: " + std::to_string(bytes.size()) + "\r\n\r\n");
    each->write(bytes);
    EXPECT_TRUE(each->readUntil("\r\n\r\n"));
  }
  EXPECT_LT(cloud->memory(), before + 100);
}

}  // namespace
}  // namespace journey
