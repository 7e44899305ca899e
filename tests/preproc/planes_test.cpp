// Planes that the manager makes, since the model implies them.

#include <gtest/gtest.h>

#include "preproc/prepared_application.h"

namespace {

class implied_planes : public testing::Test, protected prepared_application {
 protected:
  // What lies in each plane that was made, in order of making.
  std::vector<std::string> made() {
    std::vector<std::string> found;
    // Made planes are told from those of the model by their copy geometry. Names come from a map,
    // so they are in alphabetical order whatever the order of adding; geometry without a name is
    // not shown.
    for (HXL3_basic_g_node& node : HXL3_current_graph().unknown_g_nodes) {
      HXL3_g_node* plane = node.as_g_node();
      if (!plane || !plane->has_copy_geometry()) continue;
      std::string held;
      for (const auto& [name, geometry] : named)
        if (plane->find_d_node_to(*app.node(geometry))) held += name;
      found.push_back(held);
    }
    return found;
  }
  using planes = std::vector<std::string>;
  std::map<char, in_memory::geometry*> named;
};

TEST_F(implied_planes, are_spanned_by_lines_that_meet) {
  for (bool meet : {true, false}) {
    named = {{'p', app.point({})},
             {'a', app.line({}, {1, 0, 0})},
             {'b', app.line({}, meet ? vec{0, 1, 0} : vec{1, 0, 0})}};
    for (char line : {'a', 'b'}) {
      app.concentric(named['p'], named[line]);
      // These points have no name and so don't appear in what made() answers.
      for (int i = 0; i < 2; ++i) app.concentric(app.point({}), named[line]);
    }
    HXL3_preproc& preproc = prepare();
    preproc.add_planes();
    EXPECT_EQ(made(), meet ? planes{"abp"} : planes{});
    if (!meet) continue;
    preproc.prune_planes();
    preproc.delete_pruned_planes();
    EXPECT_EQ(made(), planes{"abp"}) << "it relates two lines";
    // The next round draws new lines in the same application. Those of this round would still meet
    // and span their plane.
    for (auto& [name, geometry] : named) app.erase(geometry);
  }
}

TEST_F(implied_planes, hold_circles_and_what_touches_them) {
  // The line touches the circle at (0, 1, 0), and a tangent lies in the plane of its circle.
  named = {{'c', app.circle({}, {0, 0, 1}, 1)}, {'l', app.line({0, 1, 0}, {1, 0, 0})}};
  app.tangent(named['c'], named['l']);
  prepare().add_planes();
  EXPECT_EQ(made(), planes{"cl"});
  // Now the model has a plane for the circle itself. None is to be made, and the line is related
  // to this one instead.
  named['p'] = app.plane({}, {0, 0, 1});
  app.coincident(named['c'], named['p']);
  prepare().add_planes();
  EXPECT_EQ(made(), planes{}) << "there is one already";
  EXPECT_TRUE(app.node(named['l'])->find_d_node_to(*app.node(named['p'])));
}

}  // namespace
