#include "platform/environment.h"

#include <cstdlib>
#include <deque>
#include <string>

char* HXL3_environment_value(const char* name) {
  const char* const value = std::getenv(name);
  if (value == nullptr) return nullptr;
  // Never destroyed: what ends with the process may still ask for a setting.
  static auto& values = *new std::deque<std::string>;
  return values.emplace_back(value).data();
}
