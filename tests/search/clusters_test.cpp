/*
 * Checks how far searches spread over constraints that match a mask, and which constraints they
 * report where they stop. The clusters fixture draws one small graph of lines, in which the
 * coincidences a=d=e=b make a chain and the other constraints leave it. The later tests pin down
 * which constraint types match which mask, and how planes are found through the geometry that lies
 * in them.
 */
#include "search/clusters.h"

#include <gtest/gtest.h>

#include "search/coincident_planes.h"
#include "search/drawn_graph.h"

namespace {

using kind = HXL3_g_node_type;

class clusters : public testing::Test, protected drawn_graph {
 protected:
  clusters() : drawn_graph("a|c c|b a=d d=e e=b b-x") {}
};

TEST_F(clusters, end_at_their_edges) {
  between('a', 'c').make_pending();
  HXL3_ptr_array<HXL3_h_node> open, pending, all;
  // The walk crosses a=d, d=e and e=b, which leaves b's constraints to c and x as open edges,
  // while the one from a to c is sorted out as pending.
  HXL3_collect_cluster_edges((*this)['a'], HXL3_search_mask::line, open, &pending);
  EXPECT_EQ(names(open), "bc bx");
  EXPECT_EQ(names(pending), "ac");
  // A coincidence doesn't match the direction mask, so a=d is a boundary here as well.
  HXL3_collect_cluster_boundary((*this)['a'], HXL3_search_mask::direction, all);
  EXPECT_EQ(names(all), "ad ac");  // the parallel in use isn't crossed
  EXPECT_FALSE(has_marks());
}

TEST_F(clusters, end_at_what_is_only_checked_on_one_side) {
  // Only the half on a is pending, so the walk from a stops there, whereas the one from d still
  // crosses to a and reports a's constraint to c.
  half('a', 'd').set_pending();
  HXL3_ptr_array<HXL3_h_node> all;
  HXL3_collect_cluster_boundary((*this)['a'], HXL3_search_mask::line, all);
  EXPECT_EQ(names(all), "ac ad");
  all.clear();
  HXL3_collect_cluster_boundary((*this)['d'], HXL3_search_mask::line, all);
  EXPECT_EQ(names(all), "ac bc bx");
}

TEST(search_masks, say_which_constraints_make_one_of_two) {
  graph g;
  HXL3_g_node &line = g.line(), &other_line = g.line(), &circle = g.circle(), &other_circle = g.circle();
  struct {
    HXL3_d_node& dimension;
    std::string matched;  // by the masks below
  } const cases[] = {
      {g.dimension(HXL3_PARALLEL, line, other_line), "d"},
      {g.dimension(HXL3_COINCIDENT, line, other_line), "lcC"},
      {g.dimension(HXL3_CONCENTRIC, circle, other_circle), "l"},
      {g.dimension(HXL3_DISTANCE, line, other_line), ""},
  };
  const std::pair<char, HXL3_search_mask> masks[] = {{'d', HXL3_search_mask::direction},
                                                     {'l', HXL3_search_mask_of_type(kind::line)},
                                                     {'c', HXL3_search_mask_of_type(kind::cylinder)},
                                                     {'C', HXL3_search_mask_of_type(kind::circle)},
                                                     {'-', HXL3_search_mask::circle_in_plane}};
  for (const auto& [dimension, expected] : cases) {
    std::string matched;
    // Letters are added in the order of the masks, so the expected strings must keep to it.
    for (const auto& [letter, mask] : masks)
      if (HXL3_matches_search_mask(dimension, mask)) matched += letter;
    EXPECT_EQ(matched, expected);
  }
}

TEST(coincident_planes, are_found_through_what_is_flat) {
  graph g;
  HXL3_g_node &point = g.point(), &circle = g.circle(), &line = g.line();
  HXL3_g_node &ground = g.plane(), &table = g.plane(), &wall = g.plane();
  g.dimension(HXL3_COINCIDENT, point, ground);
  g.dimension(HXL3_COINCIDENT, ground, circle);
  // A circle that lies in two planes makes them one, so the search goes from the point to ground
  // and on through the circle to table.
  g.dimension(HXL3_COINCIDENT, circle, table);
  g.dimension(HXL3_COINCIDENT, line, ground);
  // A line can lie in two different planes, so wall must not be collected.
  g.dimension(HXL3_COINCIDENT, line, wall);  // which the line lies in besides

  HXL3_ptr_array<HXL3_g_node> planes;
  HXL3_collect_coincident_planes(point, planes);
  ASSERT_EQ(planes.count(), 2);
  EXPECT_EQ(planes[0], &ground);
  EXPECT_EQ(planes[1], &table);

  EXPECT_EQ(HXL3_coincident_plane(point), &ground);
  EXPECT_EQ(HXL3_coincident_plane(wall), &wall);
  EXPECT_EQ(HXL3_coincident_plane(g.line()), nullptr);
}

}  // namespace
