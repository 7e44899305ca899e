#include <gtest/gtest.h>

#include "application/model.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "support/graph.h"

namespace {

struct told_objects {
  in_memory::dimension told;
  in_memory::variable value;
};

class radius : public testing::Test, protected told_objects, protected graph {
 protected:
  HXL3_r_node& ask_for(double asked) {
    told.type = HXL3_RADIUS;
    told.value = asked;
    auto* node = new HXL3_r_node(round, lists.r_nodes, &told);
    node->update_from_application();
    node->reset();
    return *node;
  }

  HXL3_g_node& round = circle({{0, 0, 0}, {0, 0, 1}}, 3);
};

}  // namespace
