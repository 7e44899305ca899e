/*
 * Checks how sets are drawn to others by minimum distances, which are solved where possible and
 * otherwise made small or left out. One fixture looks at the order in which a chain of sets is to
 * be resolved, the other places a free set and compares the outcome of each distance. In both, a
 * distance has to be put on the minimum lists and attached to its sets before the sets sort their
 * dimensions.
 */
#include <gtest/gtest.h>

#include <ostream>
#include <vector>

#include "nodes/dimensions/minimum_d_node.h"
#include "support/graph.h"

namespace {

using statuses = std::vector<HXL3_min_d_status>;

// The three lists run in parallel: distance i draws from[i] to to[i] and ends as came_of_it[i], so
// they need the same length.
struct pull {
  const char* what;
  std::vector<HXL3_vec_3d> from;  // members of a free set
  std::vector<HXL3_vec_3d> to;    // members of another one
  statuses came_of_it;
};

// GoogleTest finds this by its name and uses it to show the parameter in messages.
void PrintTo(const pull& p, std::ostream* out) { *out << p.what; }

class minimum_distances : public testing::TestWithParam<pull>, protected graph {};

constexpr HXL3_min_d_status solved = HXL3_MIN_D_SOLVED, minimised = HXL3_MIN_D_MINIMISED,
                            ignored = HXL3_MIN_D_IGNORED;

class drawn_sets : public testing::Test, protected graph {
 protected:
  void draw(HXL3_set_g_node& one, HXL3_set_g_node& other) {
    HXL3_g_node &own = point({0, 0, 0}), &target = point({1, 0, 0});
    one.add_member(own);
    other.add_member(target);
    auto* d = new HXL3_minimum_d_node(HXL3_int_dim_tv(HXL3_DISTANCE), own, target, lists.minimum_d_nodes);
    d->to_minimum_lists();
    d->attach_to_sets();
    for (HXL3_set_g_node* set : {&one, &other}) set->resort_dimensions();
  }
};

TEST_F(drawn_sets, wait_for_those_that_they_are_drawn_to) {
  HXL3_set_g_node &last = rigid_set(), &middle = rigid_set(), &base = rigid_set();
  base.toggle_fixed();
  draw(last, middle);
  draw(middle, base);
  for (HXL3_set_g_node* set : {&last, &middle, &base})
    EXPECT_EQ(set->mark_resolved(false), HXL3_resolvability::after_others);
  // The set at the end of the chain has the greatest measure and the fixed base the least.
  EXPECT_GT(last.measure, middle.measure);
  EXPECT_GT(middle.measure, base.measure);
}

TEST_P(minimum_distances, draw_a_set_to_another) {
  const auto& [_, from, to, came_of_it] = GetParam();
  HXL3_set_g_node &free = rigid_set(), &other = rigid_set();
  std::vector<HXL3_minimum_d_node*> distances;
  for (std::size_t i = 0; i < from.size(); ++i) {
    HXL3_g_node &own = point(from[i]), &target = point(to[i]);
    free.add_member(own);
    other.add_member(target);
    auto* d = new HXL3_minimum_d_node(HXL3_int_dim_tv(HXL3_DISTANCE), own, target, lists.minimum_d_nodes);
    // Priorities fall from 0 to -1, -2 and so on, so the earlier distances of a case come first.
    d->priority = -static_cast<double>(i);
    d->to_minimum_lists();
    d->attach_to_sets();
    distances.push_back(d);
  }
  free.resort_dimensions();

  HXL3_set_phase(1);
  ASSERT_EQ(free.compute_position(true, true), HXL3_placement::placed);
  free.rebase_free_members();
  for (std::size_t i = 0; i < distances.size(); ++i) {
    EXPECT_EQ(distances[i]->min_status(), came_of_it[i]) << "distance " << i;
    const double left = distance(distances[i]->g_node_1()->geometry->position(), to[i]);
    // The gap has to vanish only for distances that are reported as solved; for others it may be
    // of any size.
    EXPECT_TRUE(came_of_it[i] != solved || left < 1e-9) << "distance " << i;
  }
  // The other set must stay where it is, which also lets the targets be compared with their first
  // places.
  EXPECT_TRUE(other.geometry->current_transform().is_identity(HXL3_strict));
  HXL3_set_phase(0);
}

// What can be solved follows from the shapes. Two points 1 apart can't both reach targets that are
// 3 apart, so the second distance is minimised. The triangle fits after a quarter turn about z and
// a shift by 5 along x. That leaves the fourth point at (-4, 9, 9), far from its target at the
// origin, and its distance is ignored.
INSTANTIATE_TEST_SUITE_P(
    cases, minimum_distances,
    testing::Values(
        pull{"one point", {{0, 0, 0}}, {{5, 5, 0}}, {solved}},
        pull{"two that are as far apart", {{0, 0, 0}, {1, 0, 0}}, {{5, 5, 0}, {5, 5, 1}}, {solved, solved}},
        pull{"two that aren't", {{0, 0, 0}, {1, 0, 0}}, {{5, 5, 0}, {5, 5, 3}}, {solved, minimised}},
        pull{"a triangle",
             {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}},
             {{5, 0, 0}, {5, 1, 0}, {4, 0, 0}},
             {solved, solved, solved}},
        pull{"four points",
             {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {9, 9, 9}},
             {{5, 0, 0}, {5, 1, 0}, {4, 0, 0}, {0, 0, 0}},
             {solved, solved, solved, ignored}}));

}  // namespace
