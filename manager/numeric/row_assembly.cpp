#include "numeric/row_assembly.h"

#include <algorithm>
#include <vector>

#include "model/dimension_help_points.h"
#include "nodes/e_node.h"
#include "nodes/r_node.h"
#include "nodes/renormalise_d_node.h"
#include "nodes/star_nodes.h"
#include "numeric/equation_system.h"
#include "numeric/rows/number_rows.h"
#include "numeric/rows/ordinary_row.h"
#include "numeric/rows/ring_row.h"
#include "numeric/rows/symmetry_row.h"

void HXL3_add_rows(HXL3_equation_system& system, std::span<HXL3_v_node* const> constraints) {
  std::vector<const HXL3_star_node*> stars;  // that have a row, all arms in one
  std::vector<const HXL3_d_node*> rings;     // the same for both members of a ring
  // The other member, when both are solved for.
  const auto other_member = [constraints](HXL3_d_node& d) -> HXL3_renormalise_d_node* {
    HXL3_renormalise_d_node* next = d.is_logical() ? nullptr : d.next_renormalised();
    return next == &d || std::ranges::find(constraints, next) == constraints.end() ? nullptr : next;
  };
  for (HXL3_v_node* constraint : constraints) {
    if (HXL3_e_node* e = constraint->as_e_node()) {
      system.add_row<HXL3_equation_row>(*e);
    } else if (HXL3_r_node* r = constraint->as_r_node()) {
      system.add_row<HXL3_radius_row>(*r);
    } else if (HXL3_d_node& d = *constraint->as_d_node(); d.is_star()) {
      if (std::ranges::find(stars, d.star_node()) != stars.end()) continue;
      stars.push_back(d.star_node());
      system.add_row<HXL3_symmetry_row>(static_cast<HXL3_star_d_node&>(d));
    } else if (HXL3_renormalise_d_node* other = other_member(d)) {
      if (std::ranges::find(rings, &d) != rings.end()) continue;
      rings.push_back(other);
      system.add_row<HXL3_ring_row>(*other);
    } else {
      if (HXL3_dimension_data* data = d.dimension_data(); data && d.depends_on_help_points())
        HXL3_initialise_help_points(*data, *d.g_node_1()->geometry, *d.g_node_2()->geometry);
      HXL3_add_ordinary_row(system, d);
    }
  }
}
