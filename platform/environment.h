#pragma once

// The present value of an environment variable, or null when it doesn't exist. The pointer stays valid until
// the process ends.
char* HXL3_environment_value(const char* name);
