/*
 * Checks that the classes of like geometry agree with a plain comparison of each node against the
 * first node of every class so far. The fixture scatters near copies of points, lines, planes,
 * circles and cylinders, and expect_classes sorts them both ways, once for each kind of likeness.
 */
#include "search/like_geometry.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "model/relations.h"
#include "support/graph.h"
#include "support/random_values.h"

namespace {

// Far from the origin, and most of it several times: along a line, turned round, or off by less than the
// resolution.
class scattered_geometry : public testing::Test, protected graph {
 protected:
  scattered_geometry() {
    for (int i = 0; i < 40; ++i) {
      const HXL3_vec_3d at = 50.0 * random.point();
      const HXL3_dir_3d along = random.direction();
      for (int copy = 0; copy < 3; ++copy) {
        // Two copies are at most 6e-9 apart, apart from the slide along the direction, which
        // leaves a line or cylinder where it was.
        const HXL3_vec_3d near = at + 3e-9 * random.direction(),
                          further = near + random.number(-9, 9) * along;
        const HXL3_dir_3d either = oriented(copy == 1, along);
        nodes.push_back(&point(near));
        nodes.push_back(&line({further, either}));
        nodes.push_back(&plane({near, either}));
        // The radii are 1, 2 and 1, so the middle circle is not like the others as a whole, though
        // it shares their centre.
        nodes.push_back(&circle({near, either, 1.0 + copy % 2}));
        nodes.push_back(&node(std::make_unique<HXL3_internal_cylinder>(HXL3_cyl_3d({further, either}, 2.0))));
      }
    }
  }

  void expect_classes(HXL3_likeness likeness, auto are_alike) {
    HXL3_like_geometry classes(likeness);
    std::vector<HXL3_g_node*> first_nodes;
    for (HXL3_g_node* node : nodes) {
      const auto found = std::ranges::find_if(
          first_nodes, [&](const HXL3_g_node* first) { return are_alike(*first, *node); });
      HXL3_g_node* expected = found == first_nodes.end() ? first_nodes.emplace_back(node) : *found;
      // Nodes must be asked in the same order on both sides, since the first of a class stands for
      // it.
      ASSERT_EQ(&classes.first_like(*node), expected);
    }
    // Guards against data in which hardly anything is alike. As wholes, the 15 nodes of a group
    // make 6 classes, so 600 nodes give about 240, below the limit of 300.
    EXPECT_LT(first_nodes.size(), nodes.size() / 2);
  }

  random_values random;
  std::vector<HXL3_g_node*> nodes;
};

TEST_F(scattered_geometry, is_sorted_into_the_same_classes_as_by_comparing_all) {
  expect_classes(HXL3_likeness::whole, [](const HXL3_g_node& a, const HXL3_g_node& b) {
    return a.type == b.type && HXL3_lies_on(*a.geometry, false, *b.geometry, false);
  });
  expect_classes(HXL3_likeness::centre, [](const HXL3_g_node& a, const HXL3_g_node& b) {
    return a.geometry->surface_centre_kind() == b.geometry->surface_centre_kind() &&
           HXL3_lies_on(*a.geometry, true, *b.geometry, true);
  });
  // This shortens the shared list, so the comparison by direction has to come last.
  std::erase_if(nodes, [](const HXL3_g_node* node) { return !node->geometry->has_direction(); });
  expect_classes(HXL3_likeness::direction, [](const HXL3_g_node& a, const HXL3_g_node& b) {
    return HXL3_directions_parallel(*a.geometry, *b.geometry);
  });
}

}  // namespace
