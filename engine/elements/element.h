#pragma once

// What the engine knows about an element besides its geometry.
//
// Whatever refers to an element is listed here, so that nothing dangles when the host deletes it: the
// destructor goes through the lists and takes it out of each.

#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "engine/host.h"
#include "foundation/transform_3d.h"

class package_solver;

struct eng_n::element_data {
  eng_s* owner = nullptr;
  eng_a* root = nullptr;      // that lists it, since it is in no package
  eng_a* registry = nullptr;  // into which the host has entered it
  int order = 0;              // its step in a sequential package
  int number = 0;
  inline static int made = 0;
  const int creation_number = ++made;
  bool is_specified_fixed = false;  // the host wants it to stay in the solves of its package
  bool is_absolute = false;         // and in those of all packages above
  eng_f* rivet = nullptr;

  std::optional<HXL3_transform_3d> delayed;  // motion of the present drag step
  std::optional<HXL3_transform_3d> cumul;    // all motions of a curve or surface since it was made

  std::vector<eng_c*> constraints;       // that end on it, in a package or not
  std::vector<eng_d*> hinge_of;          // angles that turn about it
  std::vector<eng_s*> packages;          // that have it in their tables
  std::vector<package_solver*> solvers;  // in which it has a node
  std::map<void*, void*> nodes;          // in solvers, where the host has recorded them itself
};

inline bool is_package(eng_n* element) { return element->de_type_s() != 0; }

// Cylinders and spheres are joined by their axes and centres.
inline bool is_round(ZYR_type_elem kind) { return kind == ZYR_CYLINDER || kind == ZYR_SPHERE; }
inline bool is_round(eng_n* element) { return is_round(element->identify()); }

// The element by which the solver knows a cylinder or sphere, or its axis or centre: the cylinder or sphere.
inline eng_n* solved_as(eng_n* element) { return element->user(0, nullptr); }

// The composite that the element is a part of, or itself.
inline eng_n* whole(eng_n* element) { return element->user(1, nullptr); }

// What lies right below the package and holds the element, be it the element itself; null when it isn't
// below.
eng_n* member_of(eng_s* package, eng_n* element);

// The constraints of its package that tie it to an earlier step of the sequence, and the member that each
// leads to.
std::vector<std::pair<eng_c*, eng_n*>> constraints_to_earlier_steps(eng_n* element);

// The host's object is let go of while the element still is what it was.
void release_object(eng_n* element);
// An element moves before the host hears of it. What the host then refuses to move goes back.
void move_untold(eng_n* element, const HXL3_transform_3d& motion);
void tell_host(eng_n* element, const HXL3_transform_3d& motion);
// The host moves its object, in a step of a drag only once.
void tell_motion(double (*matrix)[4], void* object);
