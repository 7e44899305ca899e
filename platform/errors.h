#pragma once

#include "api.h"

// The base class of the library's exceptions. A host may derive its own from it.
class HXL3_API ZYRError {
 public:
  ZYRError() = default;
  ZYRError(const ZYRError&) = default;
  ZYRError& operator=(const ZYRError&) = default;
  virtual ~ZYRError();

  static const char* ClassName();
  // 1 for the names of the class and of its base classes.
  virtual int IsAKindOf(const char* class_name) const;
};

// An invalid argument or state.
class HXL3_API ZYRInputError : public ZYRError {
 public:
  static const char* ClassName();
  int IsAKindOf(const char* class_name) const override;
};
