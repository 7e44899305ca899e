#pragma once

// Helpers for the settings of host.h. The host may overwrite a setting after the library was loaded, so they
// are read where they are needed.

#include "engine/host.h"

// Some settings are on when they aren't empty, others when they are "yes".
inline bool has_text(const char* setting) { return setting != nullptr && *setting != '\0'; }
bool says_yes(const char* setting);
