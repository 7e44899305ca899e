#pragma once

#include <memory>
#include <vector>

#include "engine/host.h"
#include "engine/package/package_solver.h"
#include "engine/package/records.h"

struct eng_s::package_data {
  type_HXL kind = NEANT;
  std::vector<eng_n*> elements;
  std::vector<eng_c*> constraints;

  std::unique_ptr<package_solver> solver;  // from the first constraint on
  int version = -1;                        // see set_version
  bool is_up_to_date = true;
  int n_steps = 0;  // of a sequential package

  std::vector<std::unique_ptr<criteria>> records;  // what was changed to save the present solve
  int n_drag_steps = 0;                            // solves of the present drag

  int largest_number = 0;   // of the elements below
  eng_pl* plane = nullptr;  // kept for the host
};

// The members of a package, without the copy that the host gets.
inline const std::vector<eng_n*>& elements_of(eng_s* package) { return package->as_package->elements; }
inline const std::vector<eng_c*>& constraints_of(eng_s* package) { return package->as_package->constraints; }
