/*
 * Drives HXL3_timer with a clock that the tests set by hand and a report function that collects
 * the lines. The fixture connects its registry to the settings, where the timers find it, and
 * clears the reports, which outlive a single test.
 */
#include "foundation/timer.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "support/current_system.h"

namespace {

int now = 0;  // in milliseconds
std::vector<std::string> reports;

// Delivers the time in two parts: 10900 becomes 10 seconds and 900 milliseconds.
void clock(int* seconds, int* milliseconds) {
  *seconds = now / 1000;
  *milliseconds = now % 1000;
}
void report(const char* text, int milliseconds) {
  reports.push_back(text + (" " + std::to_string(milliseconds)));
}

class timer : public testing::Test, protected current_system {
 protected:
  timer() {
    settings.timer_registry = &registry;
    reports.clear();
  }
  HXL3_timer_registry registry;
};

}  // namespace

TEST_F(timer, reports_a_scope_with_its_enclosing_scopes) {
  registry.clock = clock;
  registry.report = report;
  // Adding 1200 leads to 12 seconds and 100 milliseconds. The second part gets smaller, so a
  // correct difference needs both.
  now = 10900;
  {
    HXL3_timer prepare("driver::prepare");
    {
      HXL3_timer sort("lists::sort");
      now += 1200;
    }
    HXL3_timer mark("lists::mark");
  }
  // Inner scopes end first and are reported first, each followed by the scope around it.
  EXPECT_EQ(reports, (std::vector<std::string>{"HXL3_timer <lists::sort - driver::prepare 1200",
                                               "HXL3_timer <lists::mark - driver::prepare 0",
                                               "HXL3_timer <driver::prepare 1200"}));
}

TEST_F(timer, records_nothing_without_a_clock_and_a_report) {
  { HXL3_timer without_callbacks("a"); }
  registry.report = report;
  { HXL3_timer without_clock("b"); }
  registry.clock = clock;
  EXPECT_TRUE(reports.empty());
  {
    HXL3_timer cut_short("d");
    // The timer started with a clock but has none at its end, so it must drop its measurement.
    registry.clock = nullptr;
  }
  EXPECT_TRUE(reports.empty());
  registry.clock = clock;
  { HXL3_timer recorded("e"); }
  EXPECT_EQ(reports, std::vector<std::string>{"HXL3_timer <e 0"});
}
