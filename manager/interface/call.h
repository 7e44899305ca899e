#pragma once

#include <functional>
#include <tuple>
#include <type_traits>

#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "foundation/journal.h"

template <class Part, class Function>
Part& HXL3_part_with(Function Part::*, HXL3_idimension_system& driver) {
  return std::get<Part&>(std::tie(driver.building, driver.evaluation, driver.chirality, driver.enquiries));
}

// Runs a function of hxl3.h: makes the system current and calls `work` with its driver. The journal gets a
// line with the arguments before the call, and one with the results after it. `work` is either a member
// function of a part of the driver, which is called with the arguments, or a lambda that takes the driver.
template <class Work, class... Arguments>
auto HXL3_call(const char* name, const HXL3_dimension_system* system, const Work& work,
               const Arguments&... arguments) {
  const HXL3_api_entry_scope entry(*system);
  const auto run = [&] {
    HXL3_idimension_system& driver = *HXL3_current_globals().driver;
    if constexpr (std::is_member_function_pointer_v<Work>)
      return std::invoke(work, HXL3_part_with(work, driver), arguments...);
    else
      return work(driver);
  };
  return HXL3_journalled(name, system, run, arguments...);
}

// The same for an evaluation, which first queries the application for changes.
template <class Work, class... Arguments>
auto HXL3_call_refreshed(const char* name, const HXL3_dimension_system* system, const Work& work,
                         const Arguments&... arguments) {
  const auto refreshed = [&work](HXL3_idimension_system& driver) {
    driver.building.update_cache();
    return work(driver);
  };
  return HXL3_call(name, system, refreshed, arguments...);
}

// Empty if the array is null or the count isn't positive.
inline HXL3_g_node_span HXL3_span_of(int n, HXL3_g_node* const* list) {
  return n > 0 && list ? HXL3_g_node_span(list, n) : HXL3_g_node_span();
}
