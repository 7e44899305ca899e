#pragma once

// The value that an environment variable has now, or null when it doesn't exist. It stays valid until the
// process ends.
char* HXL3_environment_value(const char* name);
