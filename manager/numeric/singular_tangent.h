#pragma once

#include <map>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "foundation/eq_elt.h"
#include "nodes/dimensions/d_node.h"

class HXL3_subdiagram;

// Where two geometries touch, and another constraint has a point or line on both of them, that can only be
// the place of contact. The tangency is singular then: it says nothing new to first order, and the iteration
// would only creep towards it. So it is stated at the contact instead: true and new.
class HXL3_singular_tangents {
 public:
  explicit HXL3_singular_tangents(std::span<HXL3_v_node* const> constraints) : constraints_(constraints) {}

  // False when there is no such contact. Besides an equation for the distance, only one that can't move
  // counts: wherever else it is, it would draw the two along.
  bool add_tangency(HXL3_subdiagram& system, HXL3_d_node& tangency, bool is_besides = false);
  // The same for a point that shall lie on a line and a circle, or two circles, which already touch each
  // other. The second one by which it lies there says nothing new.
  bool add_point(HXL3_subdiagram& system, HXL3_d_node& on_circle);
  // Whether a point that lies on two round geometries is beside the place where they touch. Distances tell
  // that place only to half of its digits.
  bool is_beside(const HXL3_d_node& tangency);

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
  // Points, or else lines, that lie on the geometry or on others in its place.
  std::vector<contact> on(const HXL3_g_node& geometry, bool are_points) const;
  // The place where both touch, with the constraint by which it lies on the second one. One that lies on
  // both:
  std::optional<contact> find_common(const HXL3_g_node& first, const HXL3_g_node& second, bool is_point);
  // Or else a known one.
  std::optional<contact> find(HXL3_subdiagram& system, HXL3_g_node& first, HXL3_g_node& second,
                              bool is_point);

  std::span<HXL3_v_node* const> constraints_;
  bool is_read_ = false;
  std::multimap<const HXL3_g_node*, contact> contacts_;   // by what they lie on
  std::unordered_map<const HXL3_g_node*, point> points_;  // by which others they join
};
