// Linked into every test program. The client's workers are never joined, so a program that has used
// real threads must end as the app does: without destructors of static objects, which would run
// under those threads.

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

namespace {

class QuickExit final : public ::testing::EmptyTestEventListener {
  void OnTestProgramEnd(const ::testing::UnitTest& tests) override {
    std::fflush(nullptr);
#ifdef __SANITIZE_ADDRESS__
    __lsan_do_leak_check();
#endif
    std::quick_exit(tests.Passed() ? EXIT_SUCCESS : EXIT_FAILURE);
  }
};

const bool isInstalled = [] {
  ::testing::UnitTest::GetInstance()->listeners().Append(new QuickExit);  // which owns it
  return true;
}();

}  // namespace
