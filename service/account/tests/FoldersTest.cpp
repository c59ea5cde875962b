#include <set>

#include "sdk/cloud/protocol/copy.pb.h"
#include "service/account/Refusal.h"
#include "service/account/tests/CloudTest.h"

namespace service {
namespace {

using FoldersTest = CloudTest;

TEST_F(FoldersTest, RefusesWhatCannotBe) {
  steps([this] {
    const std::string root = ada->root();
    const std::string outer = ada->makeFolder(root, "outer");
    const std::string inner = ada->makeFolder(outer, "inner");
    const std::string file = ada->addFile(root, "a.txt", "a");
    const auto move = [&](const std::string& what, const std::string& from, const std::string& to) {
      zelvar::DiskDirFileBatchMoveMsgReq request;
      request.add_dirs()->set_dirkey(what);
      request.set_src_dirkey(from);
      request.set_dst_dirkey(to);
      ada->ask<zelvar::DiskDirFileBatchMoveMsgRsp>(2618, request);
      return ada->code();
    };
    const auto make = [](CloudCaller& caller, const std::string& parent, const std::string& name) {
      caller.makeFolder(parent, name);
      return caller.code();
    };
    const auto announce = [&](zelvar::DiskFileUploadMsgReq request, uint64_t size) {
      request.set_file_size(size);
      ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, request);
      return ada->code();
    };
    const struct {
      const char* what;
      int code;
      int expected;
    } cases[] = {
        {"a name twice", make(*ada, root, "outer"), 1051},
        {"a name with a slash", make(*ada, root, "a/b"), 1088},
        {"no name", make(*ada, root, ""), 1088},
        {"a folder in nothing", make(*ada, "nowhere", "x"), 1026},
        {"a folder in a file", make(*ada, file, "x"), 1026},
        {"a folder of somebody else", make(*bob, root, "x"), 1026},
        {"a folder into itself", move(outer, root, inner), 1057},
        {"a folder that is elsewhere", move(inner, root, outer) + move(inner, root, root), 1019},
        {"throwing away the root", throwAway(*ada, "", root), 190013},
        {"throwing away what has moved", throwAway(*ada, root, inner), 1019},
        {"throwing away what is unknown", throwAway(*ada, root, "", "unknown"), 1020},
        {"more than there is room for", announce(upload(root, "b", "b"), 1ull << 60), 1053},
        {"an unknown command", cloud->answer(1, "zelvar.disk_get.9", "").code, 190013},
        {"a damaged request", cloud->answer(1, "zelvar.disk_get.2222", "\xff\xff").code, 190013},
        {"an unknown user", cloud->answer(3, "zelvar.disk_get.2201", "").code, 190013},
    };
    for (const auto& each : cases) EXPECT_EQ(each.code, each.expected) << each.what;
    EXPECT_EQ(namesIn(*ada, root), (Names{"a.txt", "outer/"}));
  });
}

TEST_F(FoldersTest, ARequestOfTheSameNameAndBodyIsDoneOnceForItsUser) {
  const std::string name = "0A000000-0000-4000-8000-000000000001";
  const auto make = [this](CloudCaller& user, const std::string& requestName, const char* folder,
                           const char* token) {
    zelvar::ExtReqHead head;
    head.set_request_name(requestName);
    head.mutable_token_info()->set_access_token(token);
    zelvar::DiskDirCreateMsgReq request;
    request.set_parent_dirkey(user.root());
    request.set_dir_name(folder);
    const Answer answer = cloud->answer(user.user(), "zelvar.disk_dir.2614",
                                        *zelvar::packRequest(&head, 2614, request));
    zelvar::DiskDirCreateMsgRsp reply;
    zelvar::unpackResponse(answer.body, 2614, reply);
    return reply.dirkey();
  };
  std::string trip;
  steps([&] { trip = make(*ada, name, "trip", "old"); });
  machine.runFor(24h);
  steps([&] {
    EXPECT_EQ(make(*ada, name, "trip", "renewed"), trip);
    EXPECT_NE(make(*ada, name, "plans", "renewed"), trip);
    EXPECT_NE(make(*bob, name, "trip", "old"), trip);
    for (const std::string& other : {std::string(), std::string(36, '/'), name + name}) {
      EXPECT_EQ(make(*ada, other, "trip", "old"), "") << "the name is taken";
    }
    EXPECT_EQ(namesIn(*ada, ada->root()), (Names{"plans/", "trip/"}));
    EXPECT_EQ(namesIn(*bob, bob->root()), Names{"trip/"});
  });
}

TEST_F(FoldersTest, ABatchIsDoneWholeOrNotAtAll) {
  steps([this] {
    const std::string root = ada->root();
    const std::string file = ada->addFile(root, "a.txt", "a");
    zelvar::DiskDirFileBatchDeleteExMsgReq request;
    for (const std::string& id : {file, std::string("unknown")}) {
      request.add_files()->set_file_id(id);
      request.mutable_files(request.files_size() - 1)->set_parent_dirkey(root);
    }
    ada->ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
    EXPECT_EQ(ada->code(), 1020);
    EXPECT_EQ(namesIn(*ada, root), Names{"a.txt"});
  });
}

TEST_F(FoldersTest, ATakenNameOfFullLengthIsShortenedAtACharacter) {
  steps([this] {
    std::string stem;
    for (int i = 0; i < 83; ++i) stem += "字";
    ada->addFile(ada->root(), stem + "字.md", "one");
    ada->addFile(ada->root(), stem + "字.md", "two");
    EXPECT_EQ(namesIn(*ada, ada->root()), (Names{stem + "(1).md", stem + "字.md"}));
  });
}

TEST_F(FoldersTest, AFolderThatChangesWhileItIsLoadedArrivesWhole) {
  steps([&] {
    const std::string root = ada->root();
    const std::string oldest = ada->addFile(root, "a.txt", "a");
    const std::string middle = ada->addFile(root, "b.txt", "b");
    const std::string newest = ada->addFile(root, "c.txt", "c");
    zelvar::DiskDirFileInfoListMsgReq request;
    request.set_dirkey(root);
    request.set_load_type(1);
    request.set_page_size(2);
    std::set<std::string> loaded;
    const auto loadPage = [&] {
      const auto page = ada->ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request);
      for (const auto& file : page.files()) {
        loaded.insert(file.file_id());
        if (file.change_status() == 1) loaded.erase(file.file_id());
      }
      request.set_local_version(page.server_version());
      return page.finish_flag();
    };
    EXPECT_FALSE(loadPage());
    zelvar::DiskFileRenameMsgReq rename;
    rename.set_file_id(oldest);
    rename.set_new_file_name("renamed.txt");
    ada->ask<zelvar::DiskFileRenameMsgRsp>(2605, rename);
    EXPECT_EQ(throwAway(*ada, root, "", newest), 0);
    while (!loadPage()) {
    }
    EXPECT_EQ(loaded, (std::set{oldest, middle}));
  });
}

TEST_F(FoldersTest, ATakenNameStopsNoMove) {
  steps([this] {
    const std::string from = ada->makeFolder(ada->root(), "from");
    const std::string to = ada->makeFolder(ada->root(), "to");
    ada->addFile(to, "b.txt", "old");
    zelvar::DiskDirFileBatchMoveMsgReq request;
    for (const char* name : {"a.txt", "b.txt", "c.txt"}) {
      request.add_files()->set_file_id(ada->addFile(from, name, name));
    }
    request.set_src_dirkey(from);
    request.set_dst_dirkey(to);
    ada->ask<zelvar::DiskDirFileBatchMoveMsgRsp>(2618, request);
    EXPECT_EQ(ada->code(), 0);
    EXPECT_EQ(namesIn(*ada, to), (Names{"a.txt", "b(1).txt", "b.txt", "c.txt"}));
  });
}

TEST_F(FoldersTest, NobodyReplacesWhatAnotherUserKeepsInOtherAreas) {
  steps([this] {
    const auto copyOut = [](CloudCaller& caller, const std::string& content) {
      zelvar::DiskFileCopyToOtherBidMsgReq request;
      request.set_file_id(caller.addFile(caller.root(), content, content));
      request.set_dst_appid(5);
      request.set_dst_uin(1);
      request.set_dst_key("letter");
      caller.ask<zelvar::DiskFileCopyToOtherBidMsgRsp>(2611, request);
      return caller.code();
    };
    EXPECT_EQ(copyOut(*ada, "old"), 0);
    EXPECT_EQ(copyOut(*ada, "mine"), 0);
    EXPECT_EQ(copyOut(*bob, "other"), static_cast<int>(Code::notAllowed));
    zelvar::DiskFileCopyFromOtherBidMsgReq request;
    request.set_src_bid(5);
    request.set_src_key("letter");
    request.set_dst_dirkey(ada->makeFolder(ada->root(), "back"));
    ada->ask<zelvar::DiskFileCopyFromOtherBidMsgRsp>(2609, request);
    EXPECT_EQ(namesIn(*ada, request.dst_dirkey()), Names{"mine"});
  });
}

}  // namespace
}  // namespace service
