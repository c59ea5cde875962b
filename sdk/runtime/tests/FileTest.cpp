#include "sdk/runtime/XpFile.h"

#include <gtest/gtest.h>

#include "base/Files.h"
#include "base/testing/TempFolder.h"

using xp::io::CDirectory;
using xp::io::CFile;
using xp::io::eSeekWhence;

namespace {

TEST(RuntimeFile, WritesSeeksAndCuts) {
  const base::testing::TempFolder folder;
  const std::string path = folder / "log.txt";
  CFile file;
  EXPECT_EQ(file.Write("x"), -1) << "not open";
  EXPECT_EQ(file.GetSize(), -1);
  EXPECT_FALSE(file.Open(path, "rb"));
  ASSERT_TRUE(file.Open(path, "wb+"));
  EXPECT_FALSE(file.Open(path, "wb+")) << "one file at a time";
  EXPECT_EQ(file.Write(std::string(5000, 'a') + "end"), 5003);
  EXPECT_EQ(file.GetSize(), 5003);
  EXPECT_EQ(file.GetPos(), 5003);
  EXPECT_TRUE(file.SetSize(5001));
  EXPECT_TRUE(file.Seek(-2, eSeekWhence::end));
  std::string text = "read: ";
  EXPECT_EQ(file.Read(text, 4000), 2);
  EXPECT_EQ(text, "read: ae");
  EXPECT_TRUE(file.Seek(0, eSeekWhence::start));
  EXPECT_EQ(file.Read(text, 4000), 4000);
  EXPECT_EQ(file.GetFolderName(), folder.path());
  EXPECT_TRUE(file.Close());
  EXPECT_EQ(CFile::GetFileName("dir/sub\\name.txt"), "name.txt");
  EXPECT_TRUE(CFile::Remove(path));
  EXPECT_FALSE(CFile::IsExisted(path));
}

TEST(RuntimeFolder, IsMadeWithItsParentsAndListed) {
  const base::testing::TempFolder folder;
  const std::string root = folder.path();
  EXPECT_TRUE(CDirectory::Create(root + "/a/b/c/"));
  EXPECT_FALSE(CDirectory::Create(root + "/a/b")) << "it exists";
  for (const char* name : {"x.log", ".hidden", "a/deep.log", "a/b/c/deeper.log"}) {
    ASSERT_TRUE(base::replaceFile(root + "/" + name, "text"));
  }
  std::filesystem::create_directory_symlink(root + "/a", root + "/link");

  const auto list = [&](int depth, int kinds) {
    std::vector<std::string> names;
    EXPECT_TRUE(CDirectory::List(root, names, depth, kinds));
    for (auto& name : names) name.erase(0, root.size() + 1);
    return names;
  };
  using Names = std::vector<std::string>;
  EXPECT_EQ(list(1, CDirectory::kFiles), (Names{"link", "x.log"}));
  EXPECT_EQ(list(1, CDirectory::kFiles | CDirectory::kHidden), (Names{".hidden", "link", "x.log"}));
  EXPECT_EQ(list(2, CDirectory::kFolders), (Names{"a", "a/b"}));
  EXPECT_EQ(list(0, CDirectory::kFiles),
            (Names{"a/b/c/deeper.log", "a/deep.log", "link", "x.log"}));
  Names none;
  EXPECT_FALSE(CDirectory::List(root + "/missing", none, 0, CDirectory::kFiles));
  EXPECT_FALSE(CDirectory::IsDir(root + "/x.log"));
}

}  // namespace
