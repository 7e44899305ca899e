// A test that enters a stand-in hasn't passed: it counts as skipped until the function is built. One that
// fails has failed, so what can't hold before then is only expected unless IsSkipped().

#include <gtest/gtest.h>

#include "stand_in.h"

namespace {

class report : public testing::EmptyTestEventListener {
 public:
  report() {
    tells_every_stand_in = true;
    note_first_stand_in = [](const char* name) { GTEST_SKIP() << "waits for " << name; };
    refuse_stand_in = [](const char* name) {
      throw testing::AssertionException({testing::TestPartResult::kSkip, nullptr, 0, name});  // ends the test
    };
  }

 private:
  void OnTestStart(const testing::TestInfo&) override { entered_stand_ins().clear(); }
};

// Google Test owns the listener.
const bool is_listening = (testing::UnitTest::GetInstance()->listeners().Append(new report), true);

}  // namespace
