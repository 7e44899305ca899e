#include <algorithm>
#include <cmath>

#include "foundation/timer.h"
#include "model/class_pair_table.h"
#include "model/measure.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/node_lists.h"
#include "nodes/relation_classes.h"
#include "nodes/set_g_node.h"
#include "preproc/classes/join_geometry.h"
#include "preproc/classes/relation_tidying.h"
#include "preproc/rings/ring_graph.h"
#include "preproc/rings/strip.h"
#include "resolve_single/fixed_constraint_list.h"

// In a diamond, four constraints of one kind join four geometries to a ring. Two lines that share two points
// make one: either the lines are one, or the points are. Four directions, each perpendicular to the next,
// make another: the first and the third are parallel, or the second and the fourth.
//
//   line --- point        x --- y
//    |         |          |     |
//   point --- line        y --- x
//
// So one of the two diagonals closes up. What else is known often rules out one of them; if it doesn't, the
// present geometry tells which of them is meant.

namespace {

using kind = HXL3_g_node_type;

// The corners are in four different relation classes, and each side hangs on members of two of those.
struct diamond {
  std::array<HXL3_g_node*, 4> corners;
  std::array<HXL3_d_node*, 4> sides;  // from each corner to the next

  HXL3_g_node& start(int diagonal) const { return *corners[diagonal]; }
  HXL3_g_node& end(int diagonal) const { return *corners[diagonal + 2]; }
};

enum class prospect {
  impossible,
  unclear,  // it depends on a value that can change
  possible
};

// What must be true for a diagonal to close up is said of the geometry as it is now.
prospect as_it_is(bool holds_now) { return holds_now ? prospect::possible : prospect::impossible; }

class diamond_kind {
 public:
  virtual ~diamond_kind() = default;
  virtual bool makes_side(const HXL3_d_node& d) const = 0;
  virtual int class_of(const HXL3_g_node& node) const = 0;
  // Otherwise any ring closes up on one of its diagonals.
  virtual bool can_close(const diamond&) const { return true; }
  virtual bool is_closed_by_side_across() const = 0;
  virtual prospect prospect_of(HXL3_g_node& a, HXL3_g_node& b) const = 0;
  // How far the ends of a diagonal are from being one, to be compared with the other diagonal.
  virtual double apartness(const diamond& ring, int diagonal) const = 0;
  virtual std::vector<HXL3_d_node*> join(HXL3_g_node& a, HXL3_g_node& b) const = 0;
};

// --- Directions ---

// Without counting the larger one.
bool has_more_members(const HXL3_parallel_class& a, const HXL3_parallel_class& b) {
  auto of_a = a.members.begin(), of_b = b.members.begin();
  for (; of_a != a.members.end() && of_b != b.members.end(); ++of_a) ++of_b;
  return of_a != a.members.end();
}

// A body that has members of both classes.
bool share_body(const HXL3_g_node& a, const HXL3_g_node& b) {
  const HXL3_parallel_class *smaller = a.parallel_class_record(), *other = b.parallel_class_record();
  if (!smaller || !other) return a.same_rigid_set(b);
  if (has_more_members(*smaller, *other)) std::swap(smaller, other);
  for (const HXL3_parallel_node& member : smaller->members)
    if (const HXL3_set_g_node* set = member.g_node().rigid_set())
      for (const HXL3_parallel_class& local : set->local_relations.parallel.classes)
        if (const HXL3_g_node* shown_by = local.representative();
            shown_by && shown_by->parallel_class_record() == other)
          return true;
  return false;
}

// Fixed geometry comes first in its class.
const HXL3_g_node& direction_of(const HXL3_g_node& node) {
  const HXL3_parallel_class* parallels = node.parallel_class_record();
  return parallels ? *parallels->representative() : node;
}

prospect prospect_to_be_parallel(const HXL3_g_node& node1, const HXL3_g_node& node2) {
  const HXL3_g_node &a = direction_of(node1), &b = direction_of(node2);
  if (a.is_parallel(b)) return prospect::possible;
  if (a.is_perpendicular(b)) return prospect::impossible;
  const bool are_now = HXL3_directions_parallel(*a.geometry, *b.geometry);
  const bool are_fixed = a.level() == HXL3_level::fixed && b.level() == HXL3_level::fixed;
  if (are_fixed || share_body(a, b)) return as_it_is(are_now);
  if (!a.is_perpendicular_second(b)) return prospect::possible;
  return are_now ? prospect::unclear : prospect::impossible;
}

class perpendicular_diamonds final : public diamond_kind {
  bool makes_side(const HXL3_d_node& d) const override { return d.is_dimension(HXL3_PERPENDICULAR); }
  int class_of(const HXL3_g_node& node) const override { return node.geometry->parallel_class(); }
  bool is_closed_by_side_across() const override { return false; }
  prospect prospect_of(HXL3_g_node& a, HXL3_g_node& b) const override {
    return prospect_to_be_parallel(a, b);
  }
  double apartness(const diamond& ring, int diagonal) const override {
    return HXL3_direction_sine(*ring.start(diagonal).geometry, *ring.end(diagonal).geometry);
  }
  // The corners carry the perpendicular constraints of their groups, which become one.
  std::vector<HXL3_d_node*> join(HXL3_g_node& a, HXL3_g_node& b) const override {
    HXL3_d_node* made = HXL3_make_parallel(a, b, false);
    const bool a_stays =
        a.level() == HXL3_level::fixed || (b.level() != HXL3_level::fixed && a.h_count >= b.h_count);
    HXL3_move_perpendicular_constraints(a_stays ? b : a, a_stays ? a : b);
    return {made};
  }
};

// --- Places ---

bool is_axis(const HXL3_g_node& node) { return node.geometry->centre_kind() == kind::line; }

// A line that lies in a plane is perpendicular to its normal.
bool are_line_and_plane(const HXL3_g_node& a, const HXL3_g_node& b) {
  return (is_axis(a) && b.geometry->is_plane()) || (is_axis(b) && a.geometry->is_plane());
}

bool lie_together_now(const HXL3_g_node& a, const HXL3_g_node& b) {
  return HXL3_lies_on(*a.geometry, true, *b.geometry, true);
}

prospect prospect_of_directions(const HXL3_g_node& a, const HXL3_g_node& b) {
  if (!a.geometry->has_direction() || !b.geometry->has_direction()) return prospect::possible;
  if (!are_line_and_plane(a, b)) return prospect_to_be_parallel(a, b);
  if (a.is_perpendicular(b)) return prospect::possible;
  return a.is_parallel(b) ? prospect::impossible : prospect::possible;
}

// A distance or an angle keeps the two apart, unless it is 0 for now.
prospect prospect_by_values(const HXL3_g_node& node, const HXL3_g_node& other) {
  if (node.h_count > other.h_count) return prospect_by_values(other, node);
  prospect found = prospect::possible;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) {
    const HXL3_d_node& d = half.d_node();
    const bool is_angle = d.is_dimension(HXL3_ANGLE);
    if ((!is_angle && !d.is_dimension(HXL3_DISTANCE)) ||
        !HXL3_g_node::same_centre(*half.partner()->owner(), other))
      continue;
    double value = 0.0;
    const bool is_stated = !d.variable_link && d.stated_value(value);
    const bool is_zero = is_angle ? HXL3_is_zero_angle(std::sin(value)) : HXL3_is_zero_length(value);
    if (is_stated && !is_zero) return prospect::impossible;
    found = prospect::unclear;
  }
  return found;
}

class zero_diamonds final : public diamond_kind {
 public:
  explicit zero_diamonds(double extent_of_model) : reach_(0.02 * extent_of_model) {}

 private:
  const double reach_;

  bool makes_side(const HXL3_d_node& d) const override {
    return d.is_concentric() && d.g_node_1()->type != kind::circle && d.g_node_2()->type != kind::circle;
  }
  int class_of(const HXL3_g_node& node) const override {
    return node.geometry->relations().same_centre_class;
  }

  // Two points or planes, and an axis with something that shares them.
  static bool fit(const HXL3_g_node& shared1, const HXL3_g_node& shared2, const HXL3_g_node& a,
                  const HXL3_g_node& b) {
    const kind shared = shared1.geometry->centre_kind();
    if (is_axis(shared1) || shared != shared2.geometry->centre_kind()) return false;
    return is_axis(a) || is_axis(b);
  }
  bool can_close(const diamond& ring) const override {
    const auto& [a, b, c, d] = ring.corners;
    return fit(*a, *c, *b, *d) || fit(*b, *d, *a, *c);
  }
  bool is_closed_by_side_across() const override { return true; }

  prospect prospect_of(HXL3_g_node& a, HXL3_g_node& b) const override {
    if (a.is_rigid_with(b)) return as_it_is(lie_together_now(a, b));
    return std::min(prospect_by_values(a, b), prospect_of_directions(a, b));
  }

  static double distance_between(const diamond& ring, int diagonal) {
    double apart = 0.0;
    HXL3_distance_between(*ring.start(diagonal).geometry, *ring.end(diagonal).geometry, apart);
    return apart;
  }
  // A length: directions are as far apart as their ends are beyond the other two corners.
  double apartness(const diamond& ring, int diagonal) const override {
    const HXL3_g_node &a = ring.start(diagonal), &b = ring.end(diagonal);
    if (lie_together_now(a, b)) return 0.0;
    const double apart = distance_between(ring, diagonal);
    if (!a.geometry->has_direction() || !b.geometry->has_direction()) return apart;
    const double sine = HXL3_direction_sine(*a.geometry, *b.geometry);
    const double leaning = are_line_and_plane(a, b) ? std::sqrt(std::max(0.0, 1.0 - sine * sine)) : sine;
    return std::max(apart, leaning * (distance_between(ring, 1 - diagonal) + reach_));
  }

  std::vector<HXL3_d_node*> join(HXL3_g_node& a, HXL3_g_node& b) const override {
    if (a.geometry->centre_kind() == b.geometry->centre_kind()) return HXL3_make_same_centre(a, b, true);
    HXL3_node_list& dimensions = HXL3_current_graph().d_nodes;
    std::vector made{&HXL3_make_d_node(a, b, HXL3_CONCENTRIC, dimensions)};
    if (are_line_and_plane(a, b) && !a.is_perpendicular(b)) {
      HXL3_g_node *key_a = HXL3_find_key_parallel_node(a), *key_b = HXL3_find_key_parallel_node(b);
      made.push_back(
          &HXL3_make_d_node(key_a ? *key_a : a, key_b ? *key_b : b, HXL3_PERPENDICULAR, dimensions));
      HXL3_current_globals().class_pair_table->mark(a.geometry->parallel_class(),
                                                    b.geometry->parallel_class());
    }
    return made;
  }
};

// --- Closing them up ---

class closing {
  static constexpr double clearly_nearer = 0.5;  // else the ring is left open

 public:
  closing(const diamond_kind& kind_of_diamond, const HXL3_node_lists& lists) : kind_(kind_of_diamond) {
    for (const auto* list : {&lists.d_nodes, &lists.extra_d_nodes})
      for (HXL3_d_node& d : *list)
        if (!d.is_set_aside() && d.h_node_1().is_open() && d.h_node_2().is_open() && kind_.makes_side(d))
          add_side(d);
  }

  // First the diamonds that leave no choice, since what they say may decide others.
  bool run() {
    std::vector<diamond> undecided;
    for (const auto& ring : sides_.find_rings()) {
      diamond found{{}, ring.sides};
      if (is_left_open(found)) undecided.push_back(found);
    }
    std::vector<choice> choices;
    for (diamond& ring : undecided) {
      if (!is_open(ring)) continue;
      const double first = kind_.apartness(ring, 0), second = kind_.apartness(ring, 1);
      const auto [nearer, farther] = std::minmax(first, second);
      if (nearer <= clearly_nearer * farther) choices.push_back({&ring, first <= second ? 0 : 1, nearer});
    }
    std::ranges::stable_sort(choices, {}, &choice::apartness);
    for (const choice& each : choices)
      if (is_left_open(*each.ring)) close_up(*each.ring, each.diagonal);
    return is_changed_;
  }

 private:
  using graph = HXL3_ring_graph<HXL3_d_node*>;
  struct choice {
    diamond* ring;
    int diagonal;
    double apartness;
  };

  graph::corner corner_of(const HXL3_g_node& node) const {
    return {node.component_number(), kind_.class_of(node)};
  }
  void add_side(HXL3_d_node& d) { sides_.connect(corner_of(*d.g_node_1()), corner_of(*d.g_node_2()), &d); }

  // Each diamond that closes up unites classes, and moves constraints from one member to another.
  bool is_open(diamond& ring) const {
    std::array<graph::corner, 4> corners;
    for (int i = 0; i < 4; ++i) {
      const auto [end1, end2] = ring.sides[i]->ends();
      const auto [before1, before2] = ring.sides[(i + 3) % 4]->ends();
      const graph::corner first = corner_of(*end1);
      const bool starts_at_first = first == corner_of(*before1) || first == corner_of(*before2);
      ring.corners[i] = starts_at_first ? end1 : end2;
      corners[i] = corner_of(*ring.corners[i]);
    }
    const auto& [a, b, c, d] = corners;
    if (a == c || b == d || a == b || b == c || c == d || d == a) return false;
    if (kind_.is_closed_by_side_across() && (sides_.are_connected(a, c) || sides_.are_connected(b, d)))
      return false;
    return kind_.can_close(ring);
  }

  // Closes it up, unless both diagonals are possible.
  bool is_left_open(diamond& ring) {
    if (!is_open(ring)) return false;
    const prospect of_first = kind_.prospect_of(ring.start(0), ring.end(0)),
                   of_second = kind_.prospect_of(ring.start(1), ring.end(1));
    if (of_first == prospect::possible && of_second == prospect::impossible) close_up(ring, 0);
    if (of_second == prospect::possible && of_first == prospect::impossible) close_up(ring, 1);
    return of_first == prospect::possible && of_second == prospect::possible;
  }

  void close_up(const diamond& ring, int diagonal) {
    HXL3_g_node &start = ring.start(diagonal), &end = ring.end(diagonal);
    const graph::corner first = corner_of(start), second = corner_of(end);
    const std::vector<HXL3_d_node*> said = kind_.join(start, end);
    // Two classes may have become one, under either number or a new one.
    if (const graph::corner united = corner_of(start); united == corner_of(end))
      for (const graph::corner& former : {first, second}) sides_.unite(former, united);
    for (HXL3_d_node* made : said) {
      if (kind_.makes_side(*made)) add_side(*made);
      is_changed_ = true;
    }
  }

  const diamond_kind& kind_;
  graph sides_;
  bool is_changed_ = false;
};

}  // namespace

bool HXL3_strip::strip_zero_diamonds() {
  const HXL3_timer timer("HXL3_strip::strip_zero_diamonds");
  const double extent = HXL3_current_graph().bounding_box.largest_extent();
  return closing(zero_diamonds(extent), lists).run();
}

bool HXL3_strip::strip_perpendicular_diamonds() {
  const HXL3_timer timer("HXL3_strip::strip_perpendicular_diamonds");
  return closing(perpendicular_diamonds(), lists).run();
}
