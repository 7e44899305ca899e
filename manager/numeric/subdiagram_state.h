#pragma once

#include <array>
#include <vector>

#include "numeric/body.h"
#include "numeric/scalar_unknown.h"
#include "values/contact.h"

class HXL3_basic_g_node;
class HXL3_d_node;
class HXL3_g_node;

// The values of all unknowns of a subdiagram.
struct HXL3_subdiagram_state {
  struct mover {
    HXL3_basic_g_node* node;
    HXL3_body_place body;
    double start_number, number;  // the radius, or the value of a variable
  };
  // The help point of a dimension on a curve or surface.
  struct help_place {
    HXL3_d_node* dimension;
    HXL3_g_node* end;
    std::array<HXL3_scalar_unknown, 2> parameters;
  };
  std::vector<mover> movers;
  std::vector<help_place> help_places;
  std::vector<HXL3_contact> contacts;  // that rows follow from step to step

  // Moves the nodes there.
  void commit() const;
  // Takes help points on curves and sweeps beyond the next corner, upwards or downwards. False when there are
  // no corners.
  bool pass_corners(bool upwards);
  // Takes help points at a corner to its other side, along the first or second parameter. False when there
  // are none.
  bool turn_corners(int parameter);
};
