// No list says that there is nothing before the service has told so.

#include <gtest/gtest.h>

#include "app/shell/testing/RealAppTest.h"
#include "platform/photos/PhotoLibrary.h"
#include "tests/failures/tests/Steps.h"

namespace failures {
namespace {

using ui::picture;
using enum service::AccessFault::Kind;

TEST(EmptyLists, SayNothingBeforeAnAnswer) {
  const ui::Target files = picture("tab_ic_file");
  const struct {
    const char* command;
    Steps way;
    const char* nothing;
  } lists[] = {
      {"27001", {}, "最近没有动态"},
      {"2222", {files, "全部"}, "点击右上角加号添加文件"},
      {"26113", {files, "图片"}, "图片列表为空"},
      {"14030", {files, "笔记"}, "笔记列表为空"},
      {"26113", {"我", "收藏夹"}, "收藏为空"},
      {"2702", {"我", "回收站"}, "回收站为空"},
      {"245205", {"我", "共享"}, "暂时没有共享目录"},
      {"13002", {"我", "剪贴板", "收到的消息"}, "还没有收到其它设备的消息"},
  };
  for (const auto& list : lists) {
    for (const auto kind : {late, never, businessCode}) {
      SCOPED_TRACE(std::string(list.nothing) + ", " + std::to_string(static_cast<int>(kind)));
      app::testing::World world;
      world.home.faults().add({.kind = kind,
                               .value = kind == late ? 20'000 : 1013,
                               .times = 99,
                               .command = '.' + std::string(list.command)});
      const auto& phone = world.addPhone(app::testing::realApp({}, [] {
        platform::photos::PhotoLibrary::shared()->setAuthorization(
            platform::photos::Authorization::denied);
      }));
      const ui::Driver& driver = phone.driver();
      take(driver, list.way);
      for (int glance = 0; glance < 7; ++glance) {
        EXPECT_FALSE(driver.sees(list.nothing)) << "after " << glance << " s";
        driver.wait(1);
      }
      world.home.faults().clear();
      if (kind == late) driver.waitFor(list.nothing, 30);
    }
  }
}

}  // namespace
}  // namespace failures
