#include "app/routes/Routes.h"

#include <gtest/gtest.h>

#include "app/routes/Folder.h"
#include "app/routes/Search.h"
#include "base/Simulation.h"
#include "platform/ui/pages/ViewController.h"

namespace {

TEST(Routes, ReachTheLatestHandlerOfTheirTypeInTheirOwnProgram) {
  base::Simulation machine(1);
  machine.call(machine.start("phone"), [] {
    const auto page = std::make_shared<ui::ViewController>();
    QByteArray opened;
    routes::add<route::Folder>([](auto&, const auto&) { FAIL() << "replaced"; });
    routes::add<route::Folder>([&](ui::ViewController& from, const route::Folder& folder) {
      EXPECT_EQ(&from, page.get());
      opened = folder.dirkey;
    });
    routes::open(*page, route::Folder{.dirkey = "key"});
    EXPECT_EQ(opened, "key");
    EXPECT_FALSE(routes::has<route::Search>());
  });
  machine.call(machine.start("other phone"), [] { EXPECT_FALSE(routes::has<route::Folder>()); });
}

}  // namespace
