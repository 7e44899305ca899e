#pragma once

#include <functional>
#include <map>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "foundation/eq_elt.h"
#include "nodes/dimensions/d_node.h"

class HXL3_subdiagram;

// Where two geometries touch, a point or line that lies on both can only be their contact. The residual of
// the tangency has no derivative there, and Newton's method would converge linearly. So the tangency is
// stated by directions at the contact instead.
class HXL3_singular_tangents {
 public:
  explicit HXL3_singular_tangents(std::span<HXL3_v_node* const> constraints) : constraints_(constraints) {}

  // False when there is no such contact. If the distance is stated besides, only a known contact counts:
  // another one would pull both geometries along.
  bool add_tangency(HXL3_subdiagram& system, HXL3_d_node& tangency, bool is_besides = false);
  // The same for a point on a line and a circle, or on two circles, which touch each other already: its
  // second constraint is singular.
  bool add_point(HXL3_subdiagram& system, HXL3_d_node& on_circle);
  // Whether a point on two round geometries lies beside their contact: distances determine it only to half of
  // their digits.
  bool is_beside(const HXL3_d_node& tangency);
  // The point where two tangent cones have to touch each other, since constraints put it on both. It may be a
  // point of one body that coincides with a point of the other. Null if there is none, or for other surfaces.
  // The test tells whether two nodes can't move relative to each other.
  using one_body_test = std::function<bool(HXL3_g_node&, HXL3_g_node&)>;
  HXL3_g_node* find_contact_of_cones(const HXL3_d_node& tangency, const one_body_test& are_one_body);

 private:
  struct contact {
    HXL3_g_node* node;
    HXL3_d_node* by;
  };

  void read();
  struct point : HXL3_eq_elt {
    HXL3_g_node* node = nullptr;
  };
  point& joined(HXL3_g_node& node);
  bool are_together(HXL3_g_node& a, HXL3_g_node& b);
  // Points, or else lines, that lie on the geometry.
  std::vector<contact> on(const HXL3_g_node& geometry, bool are_points) const;
  // The contact, with the constraint by which it lies on the second geometry. First one that lies on both:
  std::optional<contact> find_common(const HXL3_g_node& first, const HXL3_g_node& second, bool is_point);
  // Or else a known point on one, which is known to lie on the other.
  std::optional<contact> find(HXL3_subdiagram& system, HXL3_g_node& first, HXL3_g_node& second,
                              bool is_point);
  // Two cones may touch all along a line. The ordinary equations leave their help points free there, unless
  // a given point on both cones holds them.
  void hold_contact_of_cones(HXL3_subdiagram& system, HXL3_d_node& tangency);

  std::span<HXL3_v_node* const> constraints_;
  bool is_read_ = false;
  std::multimap<const HXL3_g_node*, contact> contacts_;   // by the geometry that they lie on
  std::unordered_map<const HXL3_g_node*, point> points_;  // with those that are coincident
};
