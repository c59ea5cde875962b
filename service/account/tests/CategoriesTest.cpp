#include <set>

#include "sdk/cloud/protocol/picgroup.pb.h"
#include "sdk/cloud/protocol/place.pb.h"
#include "service/account/tests/CloudTest.h"

namespace service {
namespace {

using CategoriesTest = CloudTest;

TEST_F(CategoriesTest, WhatThePhoneBacksUpStandsAmongPhotosAndFilms) {
  const std::pair<const char*, FileKind> cases[] = {
      {"a.HEIC", FileKind::picture}, {"a.avif", FileKind::picture}, {"a.dng", FileKind::picture},
      {"a.MTS", FileKind::film},     {"a.3g2", FileKind::film},     {"a.csv", FileKind::document},
      {"a.mp3", FileKind::audio},    {"avif", FileKind::other},
  };
  for (const auto& [name, kind] : cases) EXPECT_EQ(fileKind(name), kind) << name;
}

TEST_F(CategoriesTest, ACategoryTellsTheNewNameOfAFolder) {
  steps([this] {
    const std::string root = ada->root();
    const std::string trip = ada->makeFolder(root, "trip");
    ada->addFile(trip, "a.jpg", "a");
    ada->addFile(trip, "b.jpg", "b");
    zelvar::LibInfoListGetMsgReq request;
    request.set_file_type(static_cast<int>(FileKind::picture));
    const auto newNames = [&] {
      const auto changes = ada->ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
      request.set_local_version(changes.server_version());
      Names names;
      for (const auto& file : changes.files()) names.push_back(file.parent_dir_name());
      return names;
    };
    newNames();
    zelvar::DiskDirAttrModifyMsgReq rename;
    rename.set_dirkey(trip);
    rename.set_new_dir_name("voyage");
    ada->ask<zelvar::DiskDirAttrModifyMsgRsp>(2615, rename);
    EXPECT_EQ(newNames(), (Names{"voyage", "voyage"}));

    zelvar::DiskDirFileBatchMoveMsgReq move;
    move.set_src_dirkey(root);
    move.set_dst_dirkey(ada->makeFolder(root, "years"));
    ada->makeFolder(move.dst_dirkey(), "voyage");
    move.add_dirs()->set_dirkey(trip);
    ada->ask<zelvar::DiskDirFileBatchMoveMsgRsp>(2618, move);
    EXPECT_EQ(newNames(), (Names{"voyage(1)", "voyage(1)"})) << "the name was taken there";
  });
}

/// As when a phone was lost. SyncSimulation tells that phones get others.
TEST_F(CategoriesTest, ANewPasswordEndsTheAddressesOfPictures) {
  steps([this] {
    ada->addFile(ada->root(), "a.jpg", "a");
    zelvar::LibInfoListGetMsgReq request;
    request.set_file_type(static_cast<int>(FileKind::picture));
    request.set_load_type(1);
    const auto page = ada->ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
    const std::string known = page.files(0).ext_info().thumb_url();
    const auto opens = [&](const std::string& url) {
      return cloud->download(url.substr(url.find('/', 8)) + "&size=64*64", "").has_value();
    };
    EXPECT_TRUE(opens(known));
    cloud->endLogins(1);
    EXPECT_FALSE(opens(known));
  });
}

/// Phones ask for page after page until the last one.
TEST_F(CategoriesTest, TheTimesOfPhotosAreToldToTheirEndAfterOlderChangesWereForgotten) {
  steps([this] {
    for (const char* const name : {"a.jpg", "b.mp4", "c.jpg", "lost.txt"})
      ada->addFile(ada->root(), name, name);
    cloud->setStore({.has = [](const std::string&, int64_t) { return false; }});
    ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, upload(ada->root(), "lost.txt", "lost.txt"));
    cloud->setStore({});
    zelvar::LibPicVideoInfoListGetMsgReq request;
    request.set_page_size(1);
    const auto nextPage = [&] {
      const auto page = ada->ask<zelvar::LibPicVideoInfoListGetMsgRsp>(26114, request);
      request.set_local_version(page.server_version());
      return std::pair(page.items_size(), page.finish_flag() != 0);
    };
    EXPECT_EQ(nextPage(), std::pair(1, false));
    EXPECT_EQ(nextPage(), std::pair(1, false));
    EXPECT_EQ(nextPage(), std::pair(1, true));
    EXPECT_EQ(nextPage(), std::pair(0, true));
    ada->addFile(ada->root(), "d.jpg", "d");
    EXPECT_EQ(nextPage(), std::pair(1, true));
  });
}

/// Phones don't send again what has been in the cloud, but a loss is not told.
TEST_F(CategoriesTest, TheTimesOfAPhotoAreToldThoughItHasBeenDeletedSince) {
  steps([this] {
    const std::string trip = ada->makeFolder(ada->root(), "trip");
    throwAway(*ada, ada->root(), "", ada->addFile(ada->root(), "old.jpg", "old"));
    zelvar::LibPicVideoInfoListGetMsgReq request;
    request.set_page_size(1);
    const auto countItems = [&] {
      for (int count = 0;;) {
        const auto page = ada->ask<zelvar::LibPicVideoInfoListGetMsgRsp>(26114, request);
        request.set_local_version(page.server_version());
        count += page.items_size();
        if (page.finish_flag() != 0) return count;
      }
    };
    EXPECT_EQ(countItems(), 0);
    ada->addFile(ada->root(), "a.jpg", "a");
    throwAway(*ada, ada->root(), "", ada->addFile(ada->root(), "b.jpg", "b"));
    ada->addFile(trip, "c.mp4", "c");
    throwAway(*ada, ada->root(), trip);
    EXPECT_EQ(countItems(), 3);
    EXPECT_EQ(countItems(), 0);
    request.clear_local_version();
    EXPECT_EQ(countItems(), 1);
  });
}

/// The whole list would be longer than a client accepts.
TEST_F(CategoriesTest, ThousandsOfStarredFilesComeInPages) {
  steps([this] {
    constexpr int kFiles = 4500;
    zelvar::DiskFileStarSetMsgReq star;
    star.set_star(true);
    const std::string root = ada->root();
    for (int i = 0; i < kFiles; ++i)
      star.add_files()->set_file_id(ada->addFile(root, std::to_string(i), "x"));
    ada->ask<zelvar::DiskFileStarSetMsgRsp>(2625, star);
    zelvar::LibInfoListGetMsgReq request;
    request.set_file_type(101);
    std::set<std::string> ids;
    int pages = 0;
    for (bool isLast = false; !isLast; ++pages) {
      const auto page = ada->ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
      ASSERT_GT(page.files_size(), 0);
      for (const auto& file : page.files()) EXPECT_TRUE(ids.insert(file.file_id()).second);
      request.set_local_version(page.server_version());
      isLast = page.finish_flag() != 0;
    }
    EXPECT_EQ(pages, 2);
    EXPECT_EQ(ids.size(), kFiles);
  });
}

TEST_F(CategoriesTest, StarredFilesComeAllAtOnce) {
  steps([this] {
    zelvar::DiskFileStarSetMsgReq star;
    star.set_star(true);
    for (const char* name : {"a.txt", "b.txt"}) {
      star.add_files()->set_file_id(ada->addFile(ada->root(), name, name));
    }
    ada->ask<zelvar::DiskFileStarSetMsgRsp>(2625, star);
    zelvar::LibInfoListGetMsgReq request;
    request.set_file_type(101);
    request.set_page_size(1);
    EXPECT_EQ(ada->ask<zelvar::LibInfoListGetMsgRsp>(26113, request).files_size(), 2);
  });
}

TEST_F(CategoriesTest, TheDefaultGroupHasThePicturesOfARemovedOne) {
  steps([this] {
    const std::string root = ada->root();
    zelvar::LibCreatePicGroupMsgReq create;
    create.set_group_name("cats");
    const auto cats =
        static_cast<uint32_t>(ada->ask<zelvar::LibCreatePicGroupMsgRsp>(26122, create).group_id());
    zelvar::DiskPicGroupIDMoveMsgReq move;
    move.set_dst_group_id(cats);
    for (const char* const name : {"tom.jpg", "kitty.jpg", "lion.jpg"}) {
      const std::string id = ada->addFile(root, name, name);
      if (name != std::string("lion.jpg")) move.add_files()->set_file_id(id);
    }
    ada->ask<zelvar::DiskPicGroupIDMoveMsgRsp>(2624, move);
    const std::string& tom = move.files(0).file_id();
    throwAway(*ada, root, "", tom);
    const auto groups = [&] {
      Names all;
      const auto list =
          ada->ask<zelvar::LibGetPicGroupMsgRsp>(26121, zelvar::LibGetPicGroupMsgReq());
      for (const auto& group : list.groups())
        all.push_back(std::to_string(group.photo_count()) + ' ' + group.cover_file().file_name());
      return all;
    };
    EXPECT_EQ(groups(), (Names{"1 lion.jpg", "1 kitty.jpg"}));
    zelvar::DiskPicGroupDeleteReq remove;
    remove.set_group_id(cats);
    ada->ask<zelvar::DiskPicGroupDeleteRsp>(2802, remove);
    zelvar::DiskRecycleDirFileBatchRestoreMsgReq restore;
    restore.add_files()->set_file_id(tom);
    ada->ask<zelvar::DiskRecycleDirFileBatchRestoreMsgRsp>(2708, restore);
    EXPECT_EQ(groups(), Names{"3 tom.jpg"});
  });
}

TEST_F(CategoriesTest, PicturesHaveThePlaceWhereTheyWereTaken) {
  steps([this] {
    const struct {
      const char* where;
      double longitude;
      double latitude;
      const char* city;
    } kShots[] = {
        {"a suburb of Zurich", 8.50, 47.42, "苏黎世"},
        {"Paris, nearer to the middle of a suburb", 2.27, 48.85, "巴黎"},
        {"Monza, a city beside Milan", 9.27, 45.58, "蒙扎"},
        {"a village in the Alps", 10.05, 46.60, ""},
        {"the Atlantic", -40, 30, ""},
    };
    for (const auto& [where, longitude, latitude, city] : kShots) {
      zelvar::GetPoiInfoByLongLatMsgReq request;
      request.set_poi_count(1);
      auto& position = *request.add_positions();
      position.set_longitude(longitude);
      position.set_latitude(latitude);
      const auto places = ada->ask<zelvar::GetPoiInfoByLongLatMsgRsp>(243600, request).pois(0);
      EXPECT_EQ(places.addrs().empty() ? "" : places.addrs(0).name(), city) << where;
    }
  });
}

TEST_F(CategoriesTest, ASearchGoesOnInTheListWithWhichItBegan) {
  steps([this] {
    const std::string root = ada->root();
    for (const char* name : {"sea 1.jpg", "sea 2.jpg", "sea 3.jpg"}) ada->addFile(root, name, name);
    const auto found = [&](int page) {
      zelvar::SearchMsgReq search;
      search.set_text("sea");
      search.set_page_num(page);
      search.set_page_size(2);
      Names names;
      const auto reply = ada->ask<zelvar::SearchMsgRsp>(243430, search);
      for (const auto& picture : reply.pictures()) names.push_back(picture.file_name());
      return names;
    };
    EXPECT_EQ(found(0), (Names{"sea 3.jpg", "sea 2.jpg"}));
    ada->addFile(root, "sea 4.jpg", "new");
    EXPECT_EQ(found(1), Names{"sea 1.jpg"});
    EXPECT_EQ(found(0), (Names{"sea 4.jpg", "sea 3.jpg"}));
  });
}

TEST_F(CategoriesTest, PicturesAreFoundByPlace) {
  steps([this] {
    zelvar::FileExtInfo media;
    media.set_longitude(2.3);
    media.set_latitude(48.86);
    media.set_taken_time(1'750'000'000'000);
    const std::string id = ada->addFile(ada->root(), "tower.jpg", "tower", media);
    zelvar::SearchMsgReq search;
    search.set_text("巴黎");
    search.set_page_size(40);
    EXPECT_EQ(ada->ask<zelvar::SearchMsgRsp>(243430, search).pictures_size(), 1);

    zelvar::LibBatchModEventIDMsgReq place;
    place.set_event_id("p10");
    place.add_files()->set_file_id(id);
    ada->ask<zelvar::LibBatchModEventIDMsgRsp>(26500, place);
    EXPECT_EQ(ada->ask<zelvar::SearchMsgRsp>(243430, search).pictures_size(), 0);
    zelvar::FileDetailPictureMsgReq details;
    details.add_files()->set_file_id(id);
    const auto detail = ada->ask<zelvar::FileDetailPictureMsgRsp>(245810, details).details(0);
    EXPECT_EQ(detail.take_poi(), "大本钟");
    EXPECT_EQ(detail.take_time(), "2025-06-15 23:06:40");
  });
}

}  // namespace
}  // namespace service
