#pragma once

#include "interface/enumerations.h"

class HXL3_idimension_system;
class HXL3_journal_stream;
class HXL3_timer_registry;
struct HXL3_node_lists;
struct HXL3_resolution_statistics;

// Ten times the machine epsilon. A determinant or pivot below it counts as zero.
inline constexpr double HXL3_singular = 2.220446049250313e-15;

// The settings and registries of one dimension system. Each function of the interface makes those of its
// system current (HXL3_api_entry_scope), so they aren't passed as arguments.
struct HXL3_globals {
  double linear_resolution = 0;         // positions closer than this are equal
  double angular_resolution = 0;        // a sine or cosine below this is zero
  double model_size = 0;                // the largest coordinate to expect
  double numeric_length_tolerance = 0;  // lengths below this are zero to the numerical solver

  HXL3_journal_stream* journal = nullptr;  // set while this system journals
  void* application_handle = nullptr;

  // Owned by the driver of the system. Null without one.
  HXL3_idimension_system* driver = nullptr;
  HXL3_node_lists* graph = nullptr;
  HXL3_timer_registry* timer_registry = nullptr;
  HXL3_resolution_statistics* statistics = nullptr;

  HXL3_option op_status_option = HXL3_OP_STATUS_260;  // the set of statuses that are distinguished

  int undo_phase = 1;  // see HXL3_phase_scope

  // Invalid values are replaced by the default, 1e-8 in a model of size 1000.
  void set_resolution(double linear, double size) {
    const bool usable = linear > 1e-20 && linear < 1e20 && size > 1e-10 && size < 1e10;
    linear_resolution = usable ? linear : 1e-8;
    model_size = usable ? size : 1000;
    angular_resolution = linear_resolution / model_size;
  }
  // Twice the machine epsilon of the largest coordinate.
  void reset_numeric_length_tolerance() { numeric_length_tolerance = 0.2 * HXL3_singular * model_size; }

  void make_current() { current = this; }
  static inline HXL3_globals* current = nullptr;
};

// Valid only while a system is current.
inline HXL3_globals& HXL3_current_globals() { return *HXL3_globals::current; }
inline double HXL3_linear_resolution() { return HXL3_current_globals().linear_resolution; }
inline double HXL3_angular_resolution() { return HXL3_current_globals().angular_resolution; }
