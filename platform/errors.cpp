/*
 * Tells by name what an exception is: ZYRInputError compares its own name, then asks its base, so
 * it also answers to "ZYRError".
 */
#include "platform/errors.h"

#include <cstring>

ZYRError::~ZYRError() = default;

const char* ZYRError::ClassName() { return "ZYRError"; }

int ZYRError::IsAKindOf(const char* class_name) const { return std::strcmp(class_name, ClassName()) == 0; }

const char* ZYRInputError::ClassName() { return "ZYRInputError"; }

int ZYRInputError::IsAKindOf(const char* class_name) const {
  return std::strcmp(class_name, ClassName()) == 0 || ZYRError::IsAKindOf(class_name);
}
