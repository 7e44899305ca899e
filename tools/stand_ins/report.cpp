// A test that enters a stand-in hasn't passed: it counts as skipped until the function is built. A failure stays
// a failure.

#include <gtest/gtest.h>

#include "stand_in.h"

namespace {

class report : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override { entered_stand_ins().clear(); }

  void OnTestEnd(const testing::TestInfo& test) override {
    const stand_in_names& names = entered_stand_ins();
    if (names.empty()) return;
    GTEST_SKIP() << test.test_suite_name() << "." << test.name() << " went through " << names.size()
                 << " unbuilt functions, " << *names.begin() << " among them";
  }
};

// Google Test owns the listener.
const bool is_listening = (testing::UnitTest::GetInstance()->listeners().Append(new report), true);

}  // namespace
