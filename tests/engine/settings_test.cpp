// CTest runs this program twice: with the usual environment, and with every variable set.

#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/host.h"

namespace {

TEST(settings, are_read_from_the_environment) {
  const struct {
    const char* variable;
    char* setting;
  } table[] = {
      {"SOLVER_TRACE_ON", TRACE_ON},
      {"SOLVER_TRACE_FILE", TRACE_FILE},
      {"SOLVER_TRACE_DIR", TRACE_DIR},
      {"WMK_QTR_OUT", TRACE_QTR_OUT},
      {"QTR_LOG_NAME", TRACE_QTR_OUT1},
      {"SOLVER_OUT_CONC", TRACE_CONCATENE},
      {"SOLVER_CONE_OFF", SHOW_CD_AS_IS},
      {"TRACE_LOG_SOLVER", TRACE_LOG_SOLVER},
      {"SOLVER_HXL_ON", TRACE_HXL},
      {"SOLVER_ONLY_NUMBER", NNF},
      {"NEW_DIAG", NEW_DIAG},
      {"SOLVER_HXL_PLUS_PLUS_OFF", SHPPO},
      {"SOLVER_CYL_AND_SPH_OF_HXL", USE_HXL_CANONICS},
      {"PRECISE_CURVE", PRECISE_CURVE},
      {"ZYROptimized3DSolver", SOLVER_FORCED},
      {"PQV_MIGRATION_OFF", PQV_MIGRATION_OFF},
  };
  // EXPECT_STREQ takes two null pointers as equal but not a null and a string, so a variable that
  // isn't set must leave its setting null, not empty.
  for (const auto& [variable, setting] : table) EXPECT_STREQ(setting, std::getenv(variable)) << variable;
  // QIRA is compared with a fixed path instead of a variable, so it must have this value in both
  // runs.
  EXPECT_STREQ(QIRA, "E:/tmp");
}

}  // namespace
