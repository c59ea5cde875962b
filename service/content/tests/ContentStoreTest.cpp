#include "service/content/ContentStore.h"

#include <gtest/gtest.h>

#include "base/Digest.h"
#include "base/RandomSource.h"
#include "base/testing/TempFolder.h"

namespace service {
namespace {

TEST(ContentStore, BringsSmallContentsBackAfterAPowerCut) {
  const base::testing::TempFolder folder;
  // More than the journal holds, so that it has begun anew.
  std::vector<std::string> contents;
  for (int i = 0; i < 70; ++i) contents.push_back(base::random().bytes(500'000 + i));
  {
    ContentStore store(folder.path());
    for (const std::string& each : contents) ASSERT_TRUE(store.add(base::sha1(each), each));
    store.remove(base::sha1(contents[69]));
    // What the system has not brought to the disk yet.
    std::filesystem::resize_file(store.path(base::sha1(contents[67])), 0);
    std::filesystem::remove(store.path(base::sha1(contents[68])));
  }
  const ContentStore store(folder.path());
  for (const std::string& each : contents) {
    const auto kept = base::readFile(store.path(base::sha1(each)));
    EXPECT_TRUE(&each == &contents[69] ? !kept : kept == each);
  }
}

}  // namespace
}  // namespace service
