#include "sdk/runtime/XpLog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <mutex>
#include <string>

#include "sdk/runtime/CXPTaskBase.h"

namespace {

std::mutex mutex;
std::string lastLine;
size_t lastStart = 0;

void hook(XPLogLevel, std::string_view tag, int, std::string_view text, size_t start) {
  if (tag != "test") return;
  std::lock_guard lock(mutex);
  lastLine = text;
  lastStart = start;
}

TEST(RuntimeLog, HandsWholeLinesToTheFirstHook) {
  ASSERT_EQ(syslog_hook(hook), 0);
  EXPECT_EQ(syslog_hook(nullptr), 17);

  const auto task = std::make_shared<CXPTaskBase>("main");
  task->Start();
  CXPTaskBase::RunAndWait(task, task,
                          [] { xpsyslog(XPLogLevel::warning, "test", 120, "%d packets", 3); });
  EXPECT_THAT(lastLine,
              testing::MatchesRegex(
                  "\\[[0-9]{4}-[0-9]{2}-[0-9]{2} [0-9]{2}:[0-9]{2}:[0-9]{2}\\]\\[[0-9]+\\]"
                  "\\[warning \\]\\[main:[0-9]+\\]\\[test:120\\]: 3 packets"));
  EXPECT_EQ(lastLine.substr(lastStart), "3 packets");

  // Cut between characters, wherever they fall.
  for (int shift = 0; shift < 4; ++shift) {
    std::string text(static_cast<size_t>(shift), 'x');
    for (int i = 0; i < 4000; ++i) text += "中";
    xpsyslog(XPLogLevel::debug, "test", 1, "%s", text.c_str());
    EXPECT_LE(lastLine.size(), 10'243u);
    EXPECT_GT(lastLine.size(), 10'239u);
    EXPECT_TRUE(lastLine.ends_with("中...")) << shift;
  }
  EXPECT_NE(lastLine.find("[unnamed thread:"), std::string::npos);
}

}  // namespace
