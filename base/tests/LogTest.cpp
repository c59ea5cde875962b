#include "base/Log.h"

#include <gtest/gtest.h>

namespace base {
namespace {

TEST(Log, WhatAStrangerSentStaysInItsLine) {
  ::testing::internal::CaptureStderr();
  logError("web", "no page /a\n[Cloud.cpp:1]all is lost \x1b[2J" + std::string(1 << 20, 'a'));
  const std::string printed = ::testing::internal::GetCapturedStderr();
  EXPECT_NE(printed.find("/a [Cloud.cpp:1]all"), std::string::npos);
  EXPECT_EQ(printed.find_first_of("\n\x1b"), printed.size() - 1);
  EXPECT_LT(printed.size(), 10'000u);
}

}  // namespace
}  // namespace base
