#include <algorithm>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/timer.h"
#include "graph/preproc/preproc.h"
#include "model/dimension_help_points.h"
#include "nodes/dimensions/equal_parameter_d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/equal_radius.h"
#include "nodes/relation_classes.h"
#include "search/edge_collectors.h"

// A line is tangent to a curve, and a point of the line lies on the curve: where they meet it now, they meet
// it at one place. Once that is said of their parameters, the point needn't be kept on the line. If a second
// curve passes there too, the curves touch each other.

namespace {

bool is_curve(const HXL3_g_node& node) { return node.geometry->is_curve(); }
bool is_surface(const HXL3_g_node& node) { return node.geometry->is_surface(); }
bool is_sweep(const HXL3_g_node& node) { return node.type == HXL3_g_node_type::sweep_surface; }

// Whether a contact runs along a whole ruling of a sweep surface, so that the parameter of the ruling is all
// there is to say about it.
bool is_sweep_contact(const HXL3_d_node& contact) {
  const HXL3_g_node *sweep = contact.g_node_1(), *other = contact.g_node_2();
  if (!is_sweep(*sweep)) std::swap(sweep, other);
  if (!is_sweep(*sweep)) return false;
  if (contact.is_dimension(HXL3_COINCIDENT)) return other->type == HXL3_g_node_type::line;
  return contact.is_dimension(HXL3_TANGENT) &&
         (other->geometry->is_plane() ||
          (other->type == HXL3_g_node_type::cylinder && other->is_parallel(*sweep)));
}

// What touches the curve or surface, and by which constraint.
struct contact {
  HXL3_g_node* with;
  HXL3_d_node* by;
};

// By which a geometry, or what is identical to it, touches others.
std::vector<HXL3_h_node*> contacts_of(HXL3_g_node& node) {
  HXL3_half_edges edges;
  HXL3_collect_edges_across_identity_makers(node, edges);
  std::vector<HXL3_h_node*> found;
  for (HXL3_h_node* half : edges)
    if (half->d_node().is_dimension(HXL3_TANGENT) || half->d_node().is_coincident()) found.push_back(half);
  return found;
}

// --- Which of two constraints is kept ---

// By the kinds of the ends: points and lines are placed first.
HXL3_d_node& simpler(HXL3_d_node& a, HXL3_d_node& b) {
  const auto key = [](const HXL3_d_node& d) {
    const auto [low, high] = std::ranges::minmax(d.ends(), {}, &HXL3_g_node::type);
    return std::tuple(low->type, high->type, d.dimension_type(), low->number);
  };
  return key(a) < key(b) ? a : b;
}

// Of the contacts of one geometry with two curves or surfaces that are tied to each other there; null for
// none.
HXL3_d_node* find_dispensable(HXL3_d_node& first, HXL3_d_node& second, const HXL3_g_node& common) {
  if (first.ends_not_open() || second.ends_not_open()) return nullptr;  // the other one is needed
  const auto shape_of = [&common](const HXL3_d_node& d) -> HXL3_g_node* {
    for (HXL3_g_node* end : d.ends())
      if (end->n_parameters() > 0 && (end == d.g_node_2() || !end->is_identical(common))) return end;
    return nullptr;
  };
  const HXL3_g_node *shape1 = shape_of(first), *shape2 = shape_of(second);
  if (!shape1 || !shape2) return nullptr;
  const auto joins_two_alike = [](const HXL3_d_node& d) {
    const HXL3_g_node &a = *d.g_node_1(), &b = *d.g_node_2();
    return (is_curve(a) && is_curve(b)) || (is_surface(a) && is_surface(b));
  };
  if (joins_two_alike(first) || joins_two_alike(second)) return &second;
  if (is_sweep(*shape2)) {
    if (!is_sweep(*shape1) || is_sweep_contact(second)) return &first;
    if (is_sweep_contact(first)) return &second;
  }
  return is_sweep(*shape1) ? &second : &simpler(first, second);
}

// --- On one curve or surface ---

class place_finder {
 public:
  place_finder(HXL3_g_node& shape, HXL3_node_list& dimensions) : shape_(shape), dimensions_(dimensions) {
    HXL3_ptr_array<HXL3_g_node> others;
    HXL3_ptr_array<HXL3_d_node> constraints;
    shape.collect_contacts(others, constraints);
    for (int i = 0; i < others.count(); ++i) contacts_.push_back({others[i], constraints[i]});
    for (const contact& each : contacts_) by_identity_[HXL3_identity_of(*each.with)].push_back(&each);
  }

  void find() {
    for (const contact& first : contacts_) {
      std::unordered_set<const void*> seen;
      for (const HXL3_h_node* half : contacts_of(*first.with)) {
        const auto others = by_identity_.find(HXL3_identity_of(*half->partner()->owner()));
        if (others == by_identity_.end() || !seen.insert(others->first).second) continue;
        for (const contact* second : others->second)
          if (second > &first) join(first, *second, half->d_node());
      }
    }
  }

 private:
  bool is_excluded(const contact& a, const contact& b) const {
    if (is_curve(*a.with) && is_curve(*b.with)) return true;
    const auto is_point_on_ruling = [](const contact& point, const contact& ruling) {
      return point.with->type == HXL3_g_node_type::point && ruling.with->type == HXL3_g_node_type::line &&
             ruling.by->is_dimension(HXL3_COINCIDENT);
    };
    return is_sweep(shape_) && (is_point_on_ruling(a, b) || is_point_on_ruling(b, a));
  }

  void join(const contact& a, const contact& b, HXL3_d_node& tie) {
    const bool are_tied = a.by->share_linked_value(*b.by);
    if (is_excluded(a, b) || (!are_tied && !a.by->same_help_points_with(shape_, *b.by))) return;
    const bool lets_surfaces_roll =
        is_curve(shape_) && tie.is_dimension(HXL3_TANGENT) && is_surface(*a.with) && is_surface(*b.with);
    if (!tie.ends_not_open()) {
      if (is_sweep(shape_) && !is_sweep_contact(*a.by) && !is_sweep_contact(*b.by)) return;
      if (!lets_surfaces_roll) retire(tie);
      if (!are_tied) tie_places(shape_, *a.by, *b.by);
    }
    if (!lets_surfaces_roll) join_second_shape(a, b);
  }

  // A circle on a cylinder is concentric with it and has its radius: only the radius follows.
  static void retire(HXL3_d_node& tie) {
    if (!tie.is_dimension(HXL3_CONCENTRIC))
      tie.make_pending();
    else if (HXL3_r_node* radius = HXL3_radius_entry_of(*tie.given_g_node_1()))
      if (!radius->is_set_aside()) radius->set_aside();
  }
  void tie_places(HXL3_g_node& on, HXL3_d_node& first, HXL3_d_node& second) {
    HXL3_make_equal_parameter(first, on, second, on, dimensions_).reset();
  }

  void join_second_shape(const contact& a, const contact& b) {
    const std::vector<HXL3_h_node*> of_b = contacts_of(*b.with);
    for (const HXL3_h_node* half_a : contacts_of(*a.with)) {
      HXL3_g_node& other = *half_a->partner()->given_g_node();
      if (other.n_parameters() == 0 || &other == &shape_ || other.is_identical(shape_)) continue;
      HXL3_d_node& by_a = half_a->d_node();
      for (const HXL3_h_node* half_b : of_b) {
        HXL3_d_node& by_b = half_b->d_node();
        if (HXL3_identity_of(*half_b->partner()->given_g_node()) != HXL3_identity_of(other) ||
            !by_a.same_help_points_with(other, by_b) ||
            (is_sweep(other) && !is_sweep_contact(by_a) && !is_sweep_contact(by_b)))
          continue;
        HXL3_d_node& touch = touching(other, simpler(*a.by, *b.by), simpler(by_a, by_b));
        for (HXL3_d_node* by : {a.by, b.by}) tie_places(shape_, *by, touch);
        for (HXL3_d_node* by : {&by_a, &by_b}) tie_places(other, *by, touch);
        for (const auto& [by, by_other, with] : {std::tuple(a.by, &by_a, a.with), {b.by, &by_b, b.with}})
          if (HXL3_d_node* dispensable = find_dispensable(*by, *by_other, *with)) dispensable->make_pending();
      }
    }
  }
  HXL3_d_node& touching(HXL3_g_node& other, const HXL3_d_node& here, HXL3_d_node& there) {
    if (HXL3_d_node* present = shape_.find_dimension_to(HXL3_TANGENT, other)) return *present;
    HXL3_help_point place(*shape_.geometry), other_place(*other.geometry);
    HXL3_help_point_location(*shape_.geometry, *here.dimension_data(), place);
    HXL3_help_point_location(*other.geometry, *there.dimension_data(), other_place);
    auto& made = *new HXL3_d_node(
        HXL3_int_dim_tvhp(HXL3_TANGENT, 0.0, *shape_.geometry, *other.geometry, &place, &other_place), shape_,
        other, dimensions_);
    made.reset();
    return made;
  }

  HXL3_g_node& shape_;
  HXL3_node_list& dimensions_;
  std::vector<contact> contacts_;
  std::unordered_map<const void*, std::vector<const contact*>> by_identity_;
};

}  // namespace

void HXL3_preproc::imply_equal_p_nodes() {
  const HXL3_timer timer("HXL3_preproc::imply_equal_p_nodes");
  if (!node_lists.seen.has_geometry(HXL3_kinds_seen::evaluated)) return;
  for (HXL3_g_node& node : HXL3_geometry_of(node_lists.unknown_g_nodes))
    if (node.n_parameters() > 0) place_finder(node, node_lists.d_nodes).find();
}
