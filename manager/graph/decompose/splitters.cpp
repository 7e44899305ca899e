#include "graph/decompose/splitters.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <ranges>

#include "graph/resolve/node_tests.h"
#include "model/dimension_type.h"
#include "model/relations.h"
#include "nodes/dimensions/renormalise_d_node.h"
#include "nodes/set_g_node.h"
#include "search/reached_nodes.h"

namespace {

using kind = HXL3_g_node_type;

bool has_axis(const HXL3_g_node& g) { return g.geometry->has_axis(); }
bool has_direction(const HXL3_g_node& g) { return g.geometry->has_direction(); }
int direction_number(const HXL3_g_node& g) { return std::abs(g.geometry->parallel_class()); }
bool is_plane(const HXL3_g_node& g) { return g.type == kind::plane; }
bool is_line_like(const HXL3_g_node& g) { return g.type == kind::line || g.type == kind::cylinder; }
bool is_point_like(const HXL3_g_node& g) { return g.type == kind::point || g.type == kind::sphere; }
bool can_be_end(const HXL3_g_node& g) { return is_point_like(g) || is_line_like(g) || is_plane(g); }
bool are_known(const HXL3_g_node& a, const HXL3_g_node& b) { return a.level_not_0() && b.level_not_0(); }
bool stands_for_direction(HXL3_g_node& g) { return g.angular_source() != nullptr; }

bool can_be_cut_between(HXL3_g_node& a, HXL3_g_node& b) {
  if (a.n_parameters() > 0 || b.n_parameters() > 0) return false;
  return a.split_candidate() && b.split_candidate();
}

// To cut along one set of geometry takes a walk over all of the graph. So that a large one doesn't take more
// for each node than a small one, only the largest sets count.
constexpr std::size_t most_references = 30;

// For each class of geometry that has enough members one of them, a known one if there is. The number of the
// class is 0 for what doesn't count.
template <typename ClassNumber>
std::vector<HXL3_g_node*> largest_classes(const std::vector<HXL3_g_node*>& nodes, int enough,
                                          ClassNumber class_number) {
  struct members {
    HXL3_g_node* reference = nullptr;
    int count = 0;
  };
  std::vector<members> classes;
  for (HXL3_g_node* g : nodes) {
    const std::size_t number = class_number(*g);
    if (number == 0) continue;
    if (classes.size() <= number) classes.resize(number + 1);
    members& joined = classes[number];
    if (!joined.reference || !joined.reference->level_not_0()) joined.reference = g;
    ++joined.count;
  }
  std::erase_if(classes, [enough](const members& each) { return each.count < enough; });
  std::ranges::stable_sort(classes, std::greater{}, &members::count);
  std::vector<HXL3_g_node*> references;
  for (const members& each : classes | std::views::take(most_references))
    references.push_back(each.reference);
  return references;
}

}  // namespace

// --- All of them ---

// What is parallel stays so on either side of the cut. Pieces that are only shifted keep all their
// directions.
std::vector<HXL3_pair_tie> HXL3_split::ties_between(HXL3_g_node& a, HXL3_g_node& b) const {
  std::vector<HXL3_pair_tie> ties =
      HXL3_ties_to_find_between(a, b, stands_for_direction(a) || stands_for_direction(b));
  std::erase_if(ties, [this](const HXL3_pair_tie& tie) {
    return tie.type == HXL3_PARALLEL || (only_translates() && tie.type != HXL3_DISTANCE);
  });
  return ties;
}

// --- With angles ---

bool HXL3_split::splittable_g_node(HXL3_g_node& g) const {
  return g.split_candidate() && !g.has_type(HXL3_kind_bit(kind::none) | HXL3_kind_bit(kind::star));
}

bool HXL3_split::compatible_pair(HXL3_g_node& a, HXL3_g_node& b) const {
  return !a.is_parallel(b) && can_be_cut_between(a, b);
}

// --- In one plane ---

// The one with the most in it first.
HXL3_split::references HXL3_split_drawing::find_references(const references& nodes) const {
  references planes;
  std::ranges::copy_if(nodes, std::back_inserter(planes),
                       [](const HXL3_g_node* g) { return is_plane(*g) && g->level_not_0(); });
  std::ranges::stable_sort(planes, std::greater{}, &HXL3_g_node::h_count);
  if (planes.size() > most_references) planes.resize(most_references);
  return planes;
}

bool HXL3_split_drawing::accepts_g_node(HXL3_g_node& g) const {
  return reference_ && is_plane(g) && g.level_not_0() && (&g == reference_ || g.is_parallel(*reference_));
}

// Points and lines in the plane, or at a distance, and what stands upright on it: they can only be shifted in
// two directions, or in one and turned. So a distance or an angle says all about two of them.
bool HXL3_split_drawing::is_drawn(const HXL3_g_node& g) {
  int freedoms = g.geometry->n_dof();
  for (const HXL3_h_node* half : g.split_vertex->to_ground) freedoms -= half->d_node().dof();
  return freedoms == 2;
}

bool HXL3_split_drawing::splittable_g_node(HXL3_g_node& g) const {
  return is_drawn(g) && HXL3_split::splittable_g_node(g);
}

bool HXL3_split_drawing::compatible_pair(HXL3_g_node& a, HXL3_g_node& b) const {
  return is_drawn(a) && is_drawn(b) && HXL3_split::compatible_pair(a, b);
}

// --- Without ---

bool HXL3_split_without_angles::accepts_dimension(const HXL3_d_node& d) const {
  return !d.is_purely_angular() || d.is_within_set();
}

bool HXL3_split_without_angles::splittable_g_node(HXL3_g_node& g) const {
  return can_be_end(g) && !stands_for_direction(g) && g.split_candidate();
}

// Two points, or parallel lines, would have to tell the piece how to turn.
bool HXL3_split_without_angles::compatible_pair(HXL3_g_node& a, HXL3_g_node& b) const {
  const bool are_skew = is_line_like(a) && is_line_like(b) && !a.is_parallel(b);
  const bool are_at_plane = is_plane(a) != is_plane(b) && can_be_end(a) && can_be_end(b);
  return (are_skew || are_at_plane) && !(stands_for_direction(a) && stands_for_direction(b)) &&
         can_be_cut_between(a, b);
}

bool HXL3_split_without_angles::keeps_direction(const HXL3_g_node& g) const { return has_direction(g); }

// --- Along a direction ---

bool HXL3_split_direction_set::accepts_dimension(const HXL3_d_node& d) const {
  if (!reference_ || !d.is_purely_angular() || d.is_within_set()) return true;
  return !d.g_node_1()->is_parallel(*reference_) && !d.g_node_2()->is_parallel(*reference_);
}

HXL3_split::references HXL3_split_direction_set::find_references(const references& nodes) const {
  return largest_classes(nodes, 2, direction_number);
}

bool HXL3_split_direction_set::splittable_g_node(HXL3_g_node& g) const {
  return g.split_candidate() && !stands_for_direction(g) && g.is_parallel(*reference_);
}

bool HXL3_split_direction_set::compatible_pair(HXL3_g_node& a, HXL3_g_node& b) const {
  const bool along_a = a.is_parallel(*reference_), along_b = b.is_parallel(*reference_);
  if (!along_a && !along_b) return false;
  return (!(along_a && along_b) || (has_axis(a) && has_axis(b))) && can_be_cut_between(a, b);
}

bool HXL3_split_direction_set::keeps_direction(const HXL3_g_node& g) const {
  return g.is_parallel(*reference_);
}

// --- Between parallel lines ---

HXL3_split::references HXL3_split_line_set::find_references(const references& nodes) const {
  return largest_classes(nodes, 2,
                         [](const HXL3_g_node& g) { return is_line_like(g) ? direction_number(g) : 0; });
}

bool HXL3_split_line_set::accepts_g_node(HXL3_g_node& g) const {
  return reference_ && ((is_line_like(g) && g.is_parallel(*reference_)) ||
                        (is_plane(g) && g.is_perpendicular(*reference_)));
}

// --- About an axis ---

HXL3_split::references HXL3_split_axial_set::find_references(const references& nodes) const {
  if (std::ranges::none_of(nodes, [](const HXL3_g_node* g) { return is_point_like(*g); })) return {};
  return largest_classes(nodes, 1, [](const HXL3_g_node& g) {
    return has_axis(g) ? g.geometry->relations().same_centre_class : 0;
  });
}

bool HXL3_split_axial_set::take_reference(HXL3_g_node& reference, const references& nodes) {
  reference_ = &reference;
  plane_ = nullptr;
  on_axis_.clear();
  for (HXL3_g_node* g : nodes) {
    if (!plane_ && is_plane(*g) && g->is_parallel(reference)) plane_ = g;
    if (are_known(*g, reference) && is_point_like(*g) &&
        HXL3_lies_on(*g->geometry, true, *reference.geometry, true))
      on_axis_.push_back(g);
  }
  const auto joins = [](const HXL3_h_node& half) { return half.d_node().makes_identical_free(); };
  for (const HXL3_g_node& axis : HXL3_reached_nodes(reference, joins, HXL3_h_state::open))
    for (const HXL3_h_node& half : HXL3_open_h_nodes(axis))
      if (HXL3_g_node& other = *half.partner()->owner();
          is_point_like(other) && half.d_node().is_concentric())
        on_axis_.push_back(&other);
  return plane_ || !on_axis_.empty();
}

bool HXL3_split_axial_set::accepts_g_node(HXL3_g_node& g) const {
  if (!reference_) return false;
  if (is_point_like(g))
    return std::ranges::any_of(on_axis_,
                               [&](const HXL3_g_node* on) { return HXL3_g_node::same_centre(g, *on); });
  return is_plane(g) ? g.is_parallel(*reference_) : HXL3_same_identity(g, *reference_);
}

bool HXL3_split_axial_set::compatible_pair(HXL3_g_node& a, HXL3_g_node& b) const {
  return is_point_like(&a == reference_ ? b : a) && !stands_for_direction(*reference_) &&
         can_be_cut_between(a, b);
}

// A point turns about the axis at its distance from that, and from whatever stays in place along it.
void HXL3_split_axial_set::tie_ends(HXL3_split_marker_g_node& marker, HXL3_split_component& piece) {
  const HXL3_split_end& end = marker.ends[marker.ends[0].is_split ? 0 : 1];
  bool from_axis = false, from_plane = false, from_point = false;
  for (const HXL3_d_node* d : repeat_constraints(piece)) {
    const HXL3_g_node& held = d->g_node_1()->split_vertex->is_reference ? *d->g_node_1() : *d->g_node_2();
    if (has_axis(held))
      from_axis = true;
    else if (is_plane(held))
      from_plane = true;
    else
      from_point = true;
  }
  if (!from_axis && !(from_plane && from_point))
    find_between(end, {reference_, false}, HXL3_DISTANCE, marker, piece);
  if (!from_plane && !from_point)
    find_between(end, {plane_ ? plane_ : on_axis_.back(), false}, HXL3_DISTANCE, marker, piece);
}
