#pragma once

#include <array>
#include <vector>

#include "numeric/body.h"
#include "numeric/solved_number.h"

// Where everything is that a group is solved for.
struct HXL3_group_places {
  struct mover {
    HXL3_body body;
    HXL3_solved_number number;
  };
  std::vector<mover> movers;
  std::vector<std::array<HXL3_solved_number, 2>> parameters;
};
