// What the constraints put into one relation class, and which of them that leaves pending.

#include <gtest/gtest.h>

#include <set>

#include "graph/preproc/preproc.h"
#include "nodes/quantities/equal_radius.h"
#include "search/drawn_graph.h"

namespace {

// One driver, one set of node lists and one preproc serve a whole test. A test draws its
// constraints, runs tidy() and then compares the class numbers left in the geometry by way of
// groups().
class relation_classes : public testing::Test, protected drawn_graph {
 protected:
  // Letters with the same number stand together: "abc d".
  std::string groups(const std::string& letters, std::int32_t HXL3_relation_numbers::*kind) {
    // The numbers serve only to gather letters, and the set then sorts the groups by name. The
    // text therefore does not depend on which number a class was given: l and o under 7, m and n
    // under 3 give "lo mn".
    std::map<int, std::string> members;
    for (char name : letters) members[(*this)[name].geometry->relations().*kind] += name;
    std::set<std::string> sorted;
    for (const auto& [number, names] : members) sorted.insert(names);
    std::string found;
    for (const std::string& names : sorted) found += (found.empty() ? "" : " ") + names;
    return found;
  }
  int pending_count() const {
    int count = 0;
    for (const HXL3_d_node& d : lists.d_nodes) count += d.ends_not_open();
    return count;
  }
  void tidy() {
    driver.evaluation.initialise_graph();
    preproc.sort_lists();
    preproc.tidy_centre();
    preproc.tidy_radius();
    preproc.tidy_identity();
    preproc.tidy_parallel();
    // Each test that calls tidy() also checks here that the passes leave no marks behind in the
    // graph.
    EXPECT_FALSE(has_marks());
  }
  HXL3_g_node& cylinder(double radius, const HXL3_ray_3d& axis = {}) {
    return node(std::make_unique<HXL3_internal_cylinder>(HXL3_cyl_3d(axis, radius)));
  }

  HXL3_preproc preproc{driver.node_lists};
};

TEST_F(relation_classes, are_spanned_by_as_many_constraints_as_they_need) {
  struct row {
    const char *drawing, *letters, *centres, *parallels;
    int pending;
  };
  // A class of n members needs n - 1 constraints to hold together, and what goes beyond that is
  // pending. In the row "lmno" all four are parallel, which takes three constraints. Four are
  // drawn, so one is pending, although the centres fall into two pairs.
  for (const row& c : std::vector<row>{
           {"a|b b|c c|a", "abc", "a b c", "abc", 1},
           {"d=e e=f f=d", "def", "def", "def", 1},
           {"g=h h|i i|g", "ghi", "gh i", "ghi", 1},
           {"j=k j|k", "jk", "jk", "jk", 1},
           {"l|m m=n n|o o=l", "lmno", "lo mn", "lmno", 1},
       }) {
    SCOPED_TRACE(c.drawing);
    // The rows draw into the same graph with letters of their own, so what is pending from earlier
    // rows is still counted. The difference leaves the share of this row.
    const int before = pending_count();
    draw(c.drawing);
    tidy();
    EXPECT_EQ(groups(c.letters, &HXL3_relation_numbers::same_centre_class), c.centres);
    EXPECT_EQ(groups(c.letters, &HXL3_relation_numbers::parallel_class), c.parallels);
    EXPECT_EQ(pending_count() - before, c.pending);
  }
}

TEST_F(relation_classes, hold_fixed_geometry_that_is_alike_without_a_constraint) {
  draw("a-b c|a d|b a|b");
  // In the test above, a|b alone leaves the centres apart. Here a and b are fixed in the same
  // place, and that puts them into one centre class as well.
  for (char name : std::string("ab")) (*this)[name].raw_level = HXL3_level::fixed;
  tidy();
  EXPECT_EQ(groups("abcd", &HXL3_relation_numbers::parallel_class), "abcd");
  EXPECT_EQ(groups("ab", &HXL3_relation_numbers::same_centre_class), "ab");
  EXPECT_EQ(pending_count(), 0) << "what holds between fixed geometry stays";
}

TEST_F(relation_classes, tell_the_same_radius_and_the_same_geometry) {
  give('a', cylinder(2)).raw_level = HXL3_level::fixed;
  give('b', cylinder(2)).raw_level = HXL3_level::fixed;
  give('c', cylinder(3)).raw_level = HXL3_level::fixed;
  // The radius of d is 2 as well, but d is free and nothing asks for that radius. It shares the
  // centre class through its constraint to a, and stays alone in the classes of radius and
  // identity.
  give('d', cylinder(2));
  for (char name : std::string("abcd"))
    dimension(HXL3_TANGENT, (*this)[name], plane({{2, 0, 0}, HXL3_dir_3d::x_axis()}));
  dimension(HXL3_CONCENTRIC, (*this)['d'], (*this)['a']);
  tidy();
  EXPECT_EQ(groups("abcd", &HXL3_relation_numbers::radius_class), "ab c d");
  EXPECT_EQ(groups("abcd", &HXL3_relation_numbers::same_centre_class), "abcd");
  EXPECT_EQ(groups("abcd", &HXL3_relation_numbers::identity_class), "ab c d");
}

// Two circles around one axis are the same if they have a plane and a radius in common.
TEST_F(relation_classes, tell_the_same_circle) {
  for (char name : std::string("abcd")) give(name, circle());
  give('p', plane());
  give('q', plane());
  draw("a=p b=p c=q d=q");
  HXL3_g_node& axis = line();
  // Only a, b and c are tied to the axis directly; d reaches it through c.
  for (char name : std::string("abc")) dimension(HXL3_CONCENTRIC, (*this)[name], axis);
  HXL3_d_node& replaced = dimension(HXL3_CONCENTRIC, (*this)['c'], (*this)['d']);
  // All four radii are joined by way of a, so that only the planes p and q can part the circles
  // into "ab" and "cd".
  HXL3_make_equal_radius_group((*this)['a'], (*this)['b']);
  HXL3_make_equal_radius_group((*this)['a'], (*this)['c']);
  HXL3_make_equal_radius_group((*this)['a'], (*this)['d']);
  tidy();
  EXPECT_EQ(groups("abcd", &HXL3_relation_numbers::identity_class), "ab cd");
  EXPECT_TRUE(replaced.ends_not_open());
  EXPECT_TRUE((*this)['a'].find_d_node_to((*this)['b']));
  EXPECT_TRUE((*this)['c'].find_d_node_to((*this)['d']));
}

}  // namespace
