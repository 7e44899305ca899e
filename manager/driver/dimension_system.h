#pragma once

#include <memory>

#include "foundation/globals.h"

// One model of the constraint manager, as its caller holds it. Everything in it is reached through the
// globals that the two scopes below make current. Made and ended by the interface.
class HXL3_dimension_system {
 public:
  HXL3_dimension_system(void* application, double linear_resolution, double model_size);
  virtual ~HXL3_dimension_system();

  std::unique_ptr<HXL3_implementation> implementation;
};

// Makes the system current for a call of an interface function. When an application callback has made the
// call, the system whose evaluation it interrupts is current again afterwards.
class HXL3_api_entry_scope {
 public:
  explicit HXL3_api_entry_scope(const HXL3_dimension_system& system);
  ~HXL3_api_entry_scope();
  HXL3_api_entry_scope(const HXL3_api_entry_scope&) = delete;
  HXL3_api_entry_scope& operator=(const HXL3_api_entry_scope&) = delete;

 private:
  HXL3_implementation* const interrupted;
};

// Makes the driver current while one of its members runs.
class HXL3_current_system_scope {
 public:
  explicit HXL3_current_system_scope(HXL3_idimension_system* driver);
  ~HXL3_current_system_scope();
  HXL3_current_system_scope(const HXL3_current_system_scope&) = delete;
  HXL3_current_system_scope& operator=(const HXL3_current_system_scope&) = delete;

 private:
  HXL3_idimension_system* const saved_driver;
};
