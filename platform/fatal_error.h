#pragma once

// Reports a state from which the manager cannot go on, and ends the process.
[[noreturn]] void HXL3_fatal_error(const char* text);
