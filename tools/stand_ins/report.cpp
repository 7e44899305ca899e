// A test that enters a stand-in hasn't passed: it counts as skipped until the function is built. One that
// fails has failed.

#include <gtest/gtest.h>

#include "stand_in.h"

namespace {

class report : public testing::EmptyTestEventListener {
 public:
  report() {
    refuse_stand_in = [](const char* name) {
      throw testing::AssertionException({testing::TestPartResult::kSkip, nullptr, 0, name});  // ends the test
    };
  }

 private:
  void OnTestStart(const testing::TestInfo&) override { entered_stand_ins().clear(); }

  void OnTestEnd(const testing::TestInfo& test) override {
    const stand_in_names& names = entered_stand_ins();
    if (names.empty()) return;
    GTEST_SKIP() << test.test_suite_name() << "." << test.name() << " waits for " << *names.begin()
                 << (names.size() > 1 ? " and others" : "");
  }
};

// Google Test owns the listener.
const bool is_listening = (testing::UnitTest::GetInstance()->listeners().Append(new report), true);

}  // namespace
