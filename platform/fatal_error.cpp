/*
 * Prints the text, then aborts, which runs no destructors or exit handlers.
 */
#include "platform/fatal_error.h"

#include <cstdio>
#include <cstdlib>

void HXL3_fatal_error(const char* text) {
  std::fprintf(stderr, "%s\n", text);
  std::abort();
}
