#pragma once

#include "api.h"

// What the library throws, and what a host's own errors may derive from.
class HXL3_API ZYRError {
 public:
  ZYRError() = default;
  ZYRError(const ZYRError&) = default;
  ZYRError& operator=(const ZYRError&) = default;
  virtual ~ZYRError();

  static const char* ClassName();
  // 1 for the name of the error's own class, and for those that it derives from.
  virtual int IsAKindOf(const char* class_name) const;
};

// Something was asked for that can't be had.
class HXL3_API ZYRInputError : public ZYRError {
 public:
  static const char* ClassName();
  int IsAKindOf(const char* class_name) const override;
};
