#pragma once

#include <cstdint>

class HXL3_class_pair_table;
class HXL3_idimension_system;
class HXL3_journal_stream;
class HXL3_timer_registry;
struct HXL3_relation_registries;
struct HXL3_resolution_statistics;

// Ten times the distance from 1 to the next double: below it a determinant or a pivot counts as zero.
inline constexpr double HXL3_singular = 2.220446049250313e-15;

// Every dimension system owns its settings and registries in blocks. No stage passes them down its calls:
// entering a system makes its blocks current, and the accessors at the end of this file answer those.
template <typename Block>
class HXL3_unshared_globals {
 public:
  void make_current() { current_block = static_cast<Block*>(this); }
  static Block& current() { return *current_block; }

 private:
  static inline Block* current_block = nullptr;
};

struct HXL3_hxl_unshared_globals : HXL3_unshared_globals<HXL3_hxl_unshared_globals> {
  std::uint32_t marks_in_use = 0;
};

// The settings of a dimension system.
struct HXL3_g3_unshared_globals : HXL3_unshared_globals<HXL3_g3_unshared_globals> {
  double linear_resolution = 0;            // positions closer than this are equal
  double angular_resolution = 0;           // a sine or cosine below this is zero
  double numeric_length_tolerance = 0;     // to the numerical solver, lengths below this are zero
  HXL3_journal_stream* journal = nullptr;  // set while this system journals
  void* application_handle = nullptr;
  bool undo_enabled = true;     // when off, undoable values keep no copy to go back to

  // Unusable values fall back on 1e-8 in a model of size 1000.
  void set_resolution(double linear, double model_size) {
    const bool usable = linear > 1e-20 && linear < 1e20 && model_size > 1e-10 && model_size < 1e10;
    linear_resolution = usable ? linear : 1e-8;
    angular_resolution = usable ? linear / model_size : 1e-11;
  }
  double model_size() const { return linear_resolution / angular_resolution; }
  void reset_numeric_length_tolerance() { numeric_length_tolerance = 0.2 * HXL3_singular * model_size(); }
};

struct HXL3_hxl3_unshared_globals : HXL3_unshared_globals<HXL3_hxl3_unshared_globals> {
  HXL3_idimension_system* driver = nullptr;
  // While the members of a set are classified: parallel axes count as coinciding.
  bool axial_coincidence = false;
};

// The blocks of the dimension system itself.
struct HXL3_implementation : HXL3_hxl_unshared_globals, HXL3_g3_unshared_globals, HXL3_hxl3_unshared_globals {
  void make_current() {
    HXL3_hxl_unshared_globals::make_current();
    HXL3_g3_unshared_globals::make_current();
    HXL3_hxl3_unshared_globals::make_current();
  }
};

struct HXL3_idimsys_g3_unshared_globals : HXL3_unshared_globals<HXL3_idimsys_g3_unshared_globals> {
  int undo_phase = 0;  // 1 or 2 once there is a driver: which copy of every undoable value counts
  HXL3_class_pair_table* class_pair_table = nullptr;
};

struct HXL3_idimsys_hxl3_unshared_globals : HXL3_unshared_globals<HXL3_idimsys_hxl3_unshared_globals> {
  HXL3_relation_registries* relations = nullptr;  // the classes of related geometry
  HXL3_timer_registry* timer_registry = nullptr;
  HXL3_resolution_statistics* statistics = nullptr;
};

// The blocks that live and die with a driver, which owns what they point to.
struct HXL3_idimsys_implementation : HXL3_idimsys_g3_unshared_globals, HXL3_idimsys_hxl3_unshared_globals {
  void make_current() {
    HXL3_idimsys_g3_unshared_globals::make_current();
    HXL3_idimsys_hxl3_unshared_globals::make_current();
  }
};

// To be asked only while a system is current.
inline HXL3_hxl_unshared_globals& HXL3_current_hxl_globals() { return HXL3_hxl_unshared_globals::current(); }
inline HXL3_g3_unshared_globals& HXL3_current_g3_globals() { return HXL3_g3_unshared_globals::current(); }
inline HXL3_hxl3_unshared_globals& HXL3_current_hxl3_globals() {
  return HXL3_hxl3_unshared_globals::current();
}
inline HXL3_idimsys_g3_unshared_globals& HXL3_current_idimsys_g3_globals() {
  return HXL3_idimsys_g3_unshared_globals::current();
}
inline HXL3_idimsys_hxl3_unshared_globals& HXL3_current_idimsys_hxl3_globals() {
  return HXL3_idimsys_hxl3_unshared_globals::current();
}
