#pragma once

#include <memory>

#include "foundation/globals.h"

// One model of the constraint manager, as its caller holds it. Made and ended by the interface.
class HXL3_dimension_system {
 public:
  HXL3_dimension_system(void* application, double linear_resolution, double model_size);
  virtual ~HXL3_dimension_system();

  const std::unique_ptr<HXL3_globals> globals;  // lead to everything in it
};

// Makes the system current for a call of an interface function. When an application callback has made the
// call, the system whose evaluation it interrupts is current again afterwards. After the outermost call its
// system stays current.
class HXL3_api_entry_scope {
 public:
  explicit HXL3_api_entry_scope(const HXL3_dimension_system& system);
  ~HXL3_api_entry_scope();
  HXL3_api_entry_scope(const HXL3_api_entry_scope&) = delete;
  HXL3_api_entry_scope& operator=(const HXL3_api_entry_scope&) = delete;

 private:
  HXL3_globals* const interrupted;
};
