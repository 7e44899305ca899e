/*
 * Loads the settings from the environment into global pointers while the library is being
 * initialised, and gives the other shared globals their starting values. A pointer and its
 * variable can have different names: SHOW_CD_AS_IS holds SOLVER_CONE_OFF, so search for the quoted
 * name as well. Initialisers in other source files may run earlier and then still see null here.
 */
#include "engine/host/settings.h"

#include <cstring>

#include "platform/environment.h"

char* PQV_MIGRATION_OFF = HXL3_environment_value("PQV_MIGRATION_OFF");
char* TRACE_ON = HXL3_environment_value("SOLVER_TRACE_ON");
char* TRACE_FILE = HXL3_environment_value("SOLVER_TRACE_FILE");
char* TRACE_DIR = HXL3_environment_value("SOLVER_TRACE_DIR");
char* SHPPO = HXL3_environment_value("SOLVER_HXL_PLUS_PLUS_OFF");
char* TRACE_HXL = HXL3_environment_value("SOLVER_HXL_ON");
char* TRACE_CONCATENE = HXL3_environment_value("SOLVER_OUT_CONC");
char* SHOW_CD_AS_IS = HXL3_environment_value("SOLVER_CONE_OFF");
char* USE_HXL_CANONICS = HXL3_environment_value("SOLVER_CYL_AND_SPH_OF_HXL");
char* NEW_DIAG = HXL3_environment_value("NEW_DIAG");
char* TRACE_QTR_OUT = HXL3_environment_value("WMK_QTR_OUT");
char* TRACE_QTR_OUT1 = HXL3_environment_value("QTR_LOG_NAME");
char* PRECISE_CURVE = HXL3_environment_value("PRECISE_CURVE");
char* TRACE_LOG_SOLVER = HXL3_environment_value("TRACE_LOG_SOLVER");
char* SOLVER_FORCED = HXL3_environment_value("ZYROptimized3DSolver");
char* NNF = HXL3_environment_value("SOLVER_ONLY_NUMBER");

double PI = 3.141592653589793;
const char* QIRA = "E:/tmp";
eng_s* SET_A_LOGGER = nullptr;
int USE_CYL_AND_SPH_OF_HXL = 0;

// The comparison is exact: "YES" or "yes " counts as no, and so does null.
bool says_yes(const char* setting) { return setting != nullptr && std::strcmp(setting, "yes") == 0; }
