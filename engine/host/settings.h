#pragma once

// Settings that only the library itself reads; host.h has the others. They come from the environment while
// the library is loaded, but the host may overwrite them later: read them where they are needed.

#include "engine/host.h"

// Some settings only count when they aren't empty, or say "yes".
inline bool has_text(const char* setting) { return setting != nullptr && *setting != '\0'; }
bool says_yes(const char* setting);
