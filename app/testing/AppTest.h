#pragma once

#include <gtest/gtest.h>

#include "app/testing/World.h"

namespace app::testing {

/// The fixture of tests of screens: one phone, signed in, and the service in one simulation.
///
///   TEST_F(AppTest, RenamesAFile) {
///     world.addFile("plan.txt", "text");
///     phone.show<FilesPage>();
///     driver.waitFor("plan.txt");
///     driver.tap(ui::picture("index_more"));
///     driver.tap("重命名");  // a miss ends the test and prints what is on the screen
///     phone.screenshot("rename");
///   }
class AppTest : public ::testing::Test {
 protected:
  explicit AppTest(PhoneOptions options = {}) : phone(world.addPhone(std::move(options))) {}

  World world;
  Phone& phone;
  const ui::Driver& driver = phone.driver();
};

}  // namespace app::testing
