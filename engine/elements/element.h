#pragma once

// Private data of elements.
//
// Every reference to an element is listed here, so that the destructor of the element can remove it. The host
// may delete its objects in any order.

#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "engine/host.h"
#include "foundation/transform_3d.h"

class package_solver;

struct eng_n::element_data {
  eng_s* owner = nullptr;
  eng_a* root = nullptr;      // lists it while it is in no package
  eng_a* registry = nullptr;  // lists it when the host has registered it
  int order = 0;              // its step in a sequential package
  int number = 0;
  inline static int made = 0;
  const int creation_number = ++made;
  bool is_specified_fixed = false;  // in the solves of its package
  bool is_absolute = false;         // in the solves of all packages above
  bool has_been_set = false;        // its definition, after its construction
  eng_f* rivet = nullptr;

  std::optional<HXL3_transform_3d> delayed;  // the motion of the present drag step
  std::optional<HXL3_transform_3d> cumul;    // the accumulated motion of a curve or surface

  std::vector<eng_c*> constraints;       // that end on it
  std::vector<eng_d*> hinge_of;          // angles that are measured about it
  std::vector<eng_s*> packages;          // that list it
  std::vector<package_solver*> solvers;  // in which it has a node
  std::map<void*, void*> nodes;          // nodes that the host has recorded
};

inline bool is_package(eng_n* element) { return element->de_type_s() != 0; }
// False for an external element until the host has provided its position.
inline bool is_located(eng_n* element) {
  return element->de_type_extern() == 0 || element->as_element->has_been_set;
}

// Cylinders and spheres: constraints on them end on their axes and centres.
inline bool is_round(ZYR_type_elem kind) { return kind == ZYR_CYLINDER || kind == ZYR_SPHERE; }
inline bool is_round(eng_n* element) { return is_round(element->identify()); }

// The cylinder or sphere to which an axis or centre belongs; otherwise the element itself.
inline eng_n* round_surface_of(eng_n* element) { return element->user(0, nullptr); }

// The composite to which the element belongs; otherwise the element itself.
inline eng_n* composite_of(eng_n* element) { return element->user(1, nullptr); }

// The direct element of the package that is or contains the element; null when the element isn't below the
// package.
eng_n* member_of(eng_s* package, eng_n* element);

// The constraints of its package that join it to earlier steps of the sequence, and the direct elements at
// their other ends.
std::vector<std::pair<eng_c*, eng_n*>> constraints_to_earlier_steps(eng_n* element);

// Releases the host object. To be called by the destructor of the derived class.
void release_host_object(eng_n* element);
// Moves an element; the host is told later.
void move_without_report(eng_n* element, const HXL3_transform_3d& motion);
// Tells the host of a motion. Elements that weren't reported because of an exception move back.
void report_motion(eng_n* element, const HXL3_transform_3d& motion);
// Calls EngineTransform, in a drag step only once for each object.
void transform_object(double (*matrix)[4], void* object);
