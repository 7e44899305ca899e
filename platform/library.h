#pragma once

using HXL3_function = void (*)();

// Finds a function in a library, or returns null. The name of the library has no prefix "lib" and no
// extension. The library is searched next to this one, then in the folders of the application and the system.
// It stays loaded.
HXL3_function HXL3_find_function(const char* library, const char* function);
