#include "platform/environment.h"

#include <cstdlib>
#include <deque>
#include <string>

char* HXL3_environment_value(const char* name) {
  const char* const value = std::getenv(name);
  if (value == nullptr) return nullptr;
  // Never destroyed: destructors of other static objects may read a setting.
  static auto& values = *new std::deque<std::string>;
  return values.emplace_back(value).data();
}
