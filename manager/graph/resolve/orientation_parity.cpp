/*
 * Sets the lowest bit of a node's freedom code, which tells two possible places apart, from the
 * sense of an angle about an axis. angular_pair collects the angular constraints;
 * set_orientation_parity finds the angle and its required value, makes a parity of the sign, and
 * flips it for each reversed order or direction. The code stays as it is if the pair is
 * incomplete, the code is negative, or an axis or value is lacking.
 */
#include <numbers>

#include "closed_forms/fixed_constraint_list.h"
#include "foundation/parameter.h"
#include "model/class_pair_table.h"
#include "nodes/dimensions/d_node.h"

namespace {

// A geometry that is perpendicular to two others, or perpendicular to one and at an angle to another, has two
// places. Where the angle turns about an axis, its sense tells them apart.
struct angular_pair {
  HXL3_h_node* perpendicular[2] = {};
  HXL3_h_node* angle = nullptr;
  int n_perpendicular = 0;
  bool angle_is_first = false;
  bool has_more_angles = false;

  explicit angular_pair(const HXL3_g_node& node) {
    for (HXL3_h_node& half : HXL3_open_h_nodes(node)) {
      if (half.d_node().is_dimension(HXL3_PERPENDICULAR)) {
        if (n_perpendicular < 2) perpendicular[n_perpendicular] = &half;
        // A third one isn't stored but still counted, which makes the pair incomplete.
        ++n_perpendicular;
      } else if (half.d_node().is_dimension(HXL3_ANGLE)) {
        has_more_angles = angle != nullptr;
        angle_is_first = n_perpendicular == 0;
        angle = &half;
      }
    }
  }
  // Admits two perpendiculars, or one and a single angle, so perpendicular[0] is set whenever this
  // holds.
  bool is_complete() const { return !has_more_angles && n_perpendicular + (angle != nullptr) == 2; }
};

bool marks_differ(const HXL3_g_node& a, const HXL3_g_node& b) {
  return a.geometry->geometry_mark() != b.geometry->geometry_mark();
}

}  // namespace

void HXL3_g_node::set_orientation_parity() {
  const angular_pair pair(*this);
  if (!pair.is_complete() || freedom_status.code < 0) return;

  const HXL3_g_node& square = *pair.perpendicular[0]->partner()->owner();
  const HXL3_g_node& other = *(pair.angle ? pair.angle : pair.perpendicular[1])->partner()->owner();
  HXL3_d_node* angle = nullptr;
  // An angle constraint serves only if its other end is perpendicular to the square one. Without
  // one, the angle between the two neighbours is looked up by their parallel classes.
  if (pair.angle)
    angle = square.is_perpendicular(other) ? &pair.angle->d_node() : nullptr;
  else
    angle = HXL3_current_globals().class_pair_table->attached(square.geometry->parallel_class(),
                                                              other.geometry->parallel_class());
  const HXL3_g_node* axis = angle ? angle->angle_axis() : nullptr;
  double value = 0.0;
  if (!axis || !angle->required_value(value, false)) return;

  const double resolution = HXL3_angular_resolution();
  constexpr double half_turn = std::numbers::pi;
  // 30 degrees gives true and 330, wrapped to -30, false; zero counts as positive within the
  // resolution.
  bool parity = HXL3_wrap_periodic(value, -half_turn, half_turn, resolution) > -resolution;
  const HXL3_g_node *end_1 = angle->g_node_1(), *end_2 = angle->g_node_2();
  if (pair.angle) {
    HXL3_h_node *first = pair.angle, *second = pair.perpendicular[0];
    if (!pair.angle_is_first) std::swap(first, second);
    parity ^= !pair.angle_is_first;
    parity ^= HXL3_resolver_goes_first(*this, *first, *second);
    parity ^= !is_parallel(*end_1);
    parity ^= marks_differ(*axis, square);
  } else {
    // Exchanging the ends reverses the sense of the angle, so the parity turns with them.
    if (!end_1->is_parallel(square)) {
      std::swap(end_1, end_2);
      parity = !parity;
    }
    parity ^= HXL3_resolver_goes_first(*this, *pair.perpendicular[0], *pair.perpendicular[1]);
    parity ^= marks_differ(*end_1, square);
    parity ^= marks_differ(*end_2, other);
    parity ^= marks_differ(*axis, *this);
  }
  // Code 6 stays 6 if the parity is true and becomes 7 if it is false.
  freedom_status.code = (freedom_status.code & ~1) | !parity;
}
