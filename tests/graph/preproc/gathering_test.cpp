// Constraints that move to one member of a class, and back.

#include <gtest/gtest.h>

#include "graph/preproc/classes/relation_tidying.h"
#include "graph/preproc/preproc.h"
#include "search/drawn_graph.h"

namespace {

class gathered_constraints : public testing::Test, protected drawn_graph {
 protected:
  void tidy() {
    driver.evaluation.initialise_graph();
    preproc.number_components();
    preproc.tidy_centre();
    preproc.tidy_radius();
    preproc.tidy_identity();
    preproc.tidy_parallel();
  }
  // The far ends of the open constraints on a node, in alphabetical order.
  std::string neighbours(char name) {
    std::string found;
    for (const HXL3_h_node& half : HXL3_open_h_nodes((*this)[name]))
      found += this->name(*half.partner()->owner());
    std::ranges::sort(found);
    return found;
  }

  HXL3_preproc preproc{driver.node_lists};
};

TEST_F(gathered_constraints, about_directions_hang_on_the_member_with_the_most_fixed_neighbours) {
  draw("a|b b|c b-f c-x c-y a<z");
  dimension(HXL3_PERPENDICULAR, (*this)['a'], (*this)['p']);
  dimension(HXL3_PERPENDICULAR, (*this)['c'], (*this)['q']);
  (*this)['f'].raw_level = HXL3_level::fixed;
  tidy();
  preproc.replace_parallel();
  EXPECT_EQ(neighbours('b'), "acfpq");
  EXPECT_EQ(neighbours('a'), "bz");
  EXPECT_EQ(HXL3_find_key_parallel_node((*this)['a']), &(*this)['b']);
}

}  // namespace
