// Each action of the app's screens, while the service or the network fails it. The person is told
// why, waits for nothing, sees what there is, and can try again.

#include <gtest/gtest.h>

#include "tests/failures/tests/Attempt.h"

namespace failures {
namespace {

using enum service::AccessFault::Kind;

const Trouble kTroubles[] = {
    {.name = "refused", .fault = businessCode, .value = 1013, .reason = "繁忙，请稍后"},
    {.name = "no network", .fault = {}, .reason = "网络"},
    {.name = "cut off before", .fault = close, .reason = "失败|繁忙"},
    {.name = "silent, though it was done", .fault = never, .reason = "网络"},
    {.name = "cut off, though it was done", .fault = closeAfter, .reason = "失败|繁忙"},
    {.name = "empty answer", .fault = empty, .reason = "失败|繁忙"},
    {.name = "damaged answer", .fault = damaged, .reason = "网络"},
    {.name = "late, and the page is left", .fault = late, .value = 6000, .leaves = true},
};

class FailedAction : public ::testing::TestWithParam<Action> {};

TEST_P(FailedAction, TellsTheReasonShowsWhatThereIsAndCanBeTriedAgain) {
  for (const Trouble& trouble : kTroubles) {
    SCOPED_TRACE(trouble.name);
    try {
      Attempt(GetParam(), trouble).check();
    } catch (const std::exception& error) {
      ADD_FAILURE() << error.what();
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Each, FailedAction, ::testing::ValuesIn(allActions()),
                         [](const auto& info) { return info.param.name; });

}  // namespace
}  // namespace failures
