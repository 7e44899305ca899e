/*
 * Measures a dimension from the tangent plane at a help point and makes the two help points face
 * each other. The constructor picks the end that gives the normal and fixes the number of
 * equations, the side and the sense of the normals. evaluate() then fills the equations in a fixed
 * order: the distance, the directions, and offsets for what remains. direction_count() separates
 * the last two groups and also tells is_angle() which residuals are angles, so the order and that
 * count have to change together.
 */
#include "numeric/rows/surface_row.h"

#include "nodes/dimensions/d_node.h"
#include "numeric/rows/lean.h"

using extent = HXL3_row_place::extent;
using vector = HXL3_located_place::vector;

namespace {

// The end whose normal is used: a plane, if there is one.
HXL3_g_node& surface_end(const HXL3_d_node& d) {
  // A plane comes first, then a second end that is a surface with parameters, and otherwise the
  // first end. The constructor calls this several times and relies on the same answer.
  HXL3_g_node &end1 = *d.g_node_1(), &end2 = *d.g_node_2();
  if (end1.geometry->is_plane()) return end1;
  return end2.geometry->is_plane() || (end2.n_parameters() > 0 && end2.geometry->is_surface()) ? end2 : end1;
}

// In which the help point slides without a parameter.
const vector& free_direction(const HXL3_row_place& place, const HXL3_located_place& now) {
  return now.tangents[place.kind == extent::sweep ? 1 : 0];
}

bool slide_alike(const HXL3_row_place& a, const HXL3_row_place& b) {
  const auto has_one_way = [](const HXL3_row_place& p) {
    return p.kind == extent::line || p.kind == extent::sweep;
  };
  return has_one_way(a) && has_one_way(b) && parallel(a.end->direction, b.end->direction);
}

}  // namespace

HXL3_surface_row::HXL3_surface_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_matrix_row(
          system, d,
          1 + HXL3_place_parameter_count(d, *d.g_node_1()) + HXL3_place_parameter_count(d, *d.g_node_2())),
      surface_(place(d, surface_end(d))),
      other_(place(d, *d.other_end(&surface_end(d)))),
      target_(target_distance(d, true)),
      side_(d.side_of_other_end(surface_end(d))),
      slide_alike_(slide_alike(surface_, other_)),
      sense_(d.alignment_code().relative_sign()) {
  // Without a stated alignment, the normals as drawn decide, once. Normals at 120° have a negative
  // product and are held opposite from then on.
  if (sense_ != 0.0) return;
  const bool is_opposite =
      dot(HXL3_located_place(surface_).normal.now, HXL3_located_place(other_).normal.now) < 0.0;
  sense_ = is_opposite ? -1.0 : 1.0;
}

// With two parameters on each of two surfaces there are 1 + 4 = 5 equations: the distance, two
// directions and two offsets. Ends that slide along parallel lines need one direction less, since
// that one holds already.
int HXL3_surface_row::direction_count() const {
  if (other_.kind == extent::point) return 0;
  if (!other_.is_surface()) return slide_alike_ ? 0 : 1;
  // A plane is always parallel to the rulings of a sweep at a distance.
  return slide_alike_ || (other_.kind == extent::sweep && surface_.kind == extent::plane) ? 1 : 2;
}

bool HXL3_surface_row::evaluate(HXL3_equation* equations) const {
  HXL3_located_place surface(surface_), other(other_);
  if (!surface.is_defined() || !other.is_defined()) return false;
  // This comes before the distance because HXL3_state_edge() gets `other` as a mutable reference,
  // and the later equations have to use the same state of it.
  state_directions(equations + 1, surface, other);
  HXL3_state_offset(equations[0], surface, other, {surface, surface.normal}, side_);
  equations[0].residual -= target_.value();
  target_.change(equations[0], -1.0);
  state_offsets(equations + 1 + direction_count(), surface, other);
  return true;
}

void HXL3_surface_row::state_directions(HXL3_equation* equations, const HXL3_located_place& surface,
                                        HXL3_located_place& other) const {
  if (direction_count() == 0) return;
  if (!other_.is_surface()) {
    // With side_ 1 and a tangent that leans against the normal by -0.2, the pull is 0.2: moving
    // along the tangent closes the gap. If the edge equation is stated, it takes the place of the
    // perpendicularity, so the number of equations stays the same.
    const double pull = -side_ * dot(surface.normal.now, other.tangents[0].now);
    const bool is_at_end = surface_.kind == extent::plane &&
                           constraint().as_d_node()->is_dimension(HXL3_DISTANCE) &&
                           HXL3_state_edge(equations[0], other_, other, 0, pull);
    if (is_at_end) return;
    return HXL3_state_cosine(equations[0], {surface, surface.normal}, {other, other.tangents[0]});
  }

  const HXL3_lean leaning(HXL3_dir_3d(sense_ * surface.normal.now), HXL3_dir_3d(other.normal.now));
  for (int i = 0; i < direction_count(); ++i) {
    const HXL3_lean::part lean = leaning.towards(HXL3_dir_3d(other.tangents[i].now));
    equations[i].residual = lean.angle;
    // The lean was measured from the normal times sense_, so its derivative needs that factor
    // again.
    surface.turn(equations[i], surface.normal, sense_ * lean.by_direction);
    other.turn(equations[i], other.normal, lean.by_axis);
    other.turn(equations[i], other.tangents[i], lean.by_towards);
  }
}

void HXL3_surface_row::state_offsets(HXL3_equation* equations, const HXL3_located_place& surface,
                                     const HXL3_located_place& other) const {
  // Whatever the distance and the directions leave of the equation count goes to offsets, possibly
  // none.
  const int count = equation_count() - 1 - direction_count();
  if (count == 2) {
    for (int i : {0, 1}) HXL3_state_offset(equations[i], surface, other, {surface, surface.tangents[i]});
  } else if (count == 1) {
    // One offset is left where an end slides freely. It is taken across the sliding direction and
    // the normal, since along the sliding direction the help points can always be brought level.
    const bool is_own = surface_.kind == extent::sweep;
    const HXL3_located_place& sliding = is_own ? surface : other;
    HXL3_state_offset_across(equations[0], surface, other,
                             {sliding, free_direction(is_own ? surface_ : other_, sliding)},
                             {surface, surface.normal});
  }
}
