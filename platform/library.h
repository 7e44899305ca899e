#pragma once

using HXL3_function = void (*)();

// Finds a function in a library that is named without "lib" and ending, or answers null. The library is
// looked for beside this one, then where the application and the system have theirs; it stays loaded.
HXL3_function HXL3_find_function(const char* library, const char* function);
