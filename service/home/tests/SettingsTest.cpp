// The client has no address or key built in: what it asks its deployment for, a cloud must write.
#include <gtest/gtest.h>

#include <regex>
#include <set>

#include "base/Files.h"
#include "base/testing/TempFolder.h"
#include "service/home/HomeCloud.h"
#include "service/home/SampleContent.h"

namespace service {
namespace {

/// Names of settings that code reads, with one file for each.
std::map<std::string, std::string> settingsReadBelow(const std::filesystem::path& folder) {
  static const std::regex reading(
      R"re((?:deploymentText|\bsetting|(?:->|\.)(?:text|number|bytes))\(\s*"([a-z]+\.[\w.-]*\w)")re");
  std::map<std::string, std::string> names;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
    const std::string path = entry.path().string();
    const bool isTest = path.find("/tests/") != path.npos || path.find("/testing/") != path.npos;
    if (isTest || !(path.ends_with(".cpp") || path.ends_with(".h"))) continue;
    const std::string code = base::readFile(path).value();
    for (std::sregex_iterator found(code.begin(), code.end(), reading), end; found != end; ++found)
      names.emplace((*found)[1], path);
  }
  return names;
}

TEST(Settings, TheCloudWritesAllThatItsClientsRead) {
  const base::testing::TempFolder folder;
  HomeCloud home(folder.path());
  addSampleContent(home, Samples::none);
  const std::set<std::string> optional{
      "web.app_store_host",                     // links to it leave the app
      "login.testAccount", "login.images.url",  // pictures for apps that offer a quick login
  };
  size_t count = 0;
  for (const char* const part : {"app", "companions", "platform", "sdk"}) {
    for (const auto& [name, file] : settingsReadBelow(std::filesystem::path(ZELVAR_ROOT) / part)) {
      const bool isWritten = home.deployment().has(name) || home.deployment().has("webnet." + name);
      EXPECT_TRUE(isWritten || optional.contains(name)) << name << " in " << file;
      ++count;
    }
  }
  EXPECT_GT(count, 40u) << "the pattern no longer finds them";
}

}  // namespace
}  // namespace service
