#include "judge/culprit.h"

#include <gtest/gtest.h>

#include "application/application.h"
#include "judge/conflict.h"
#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/node_lists.h"

namespace {

// A constraint between the floor and a plane that lies on it.
struct candidate {
  HXL3_d_type type = HXL3_DISTANCE;
  double distance = 0;
  bool is_internal = false;
  int priority = 0;
  bool in_other_conflict = false;
  bool fails_last = false;  // unsatisfied where most constraints are satisfied
  bool is_upside_down = false;
};

struct rule_case {
  const char* rule;
  candidate culprit, other;
};

const double rounding = 0.7e-8;  // satisfied, although it deviates by more than half of the resolution

// The culprit leads by this rule, the other constraint by all later rules. Earlier rules don't distinguish
// them. An angle may be unsatisfied, but has no deviation.
const rule_case cases[] = {
    {"requested by the application",
     {.priority = -1},
     {.distance = 1, .is_internal = true, .in_other_conflict = true, .fails_last = true}},
    {"priority",
     {.priority = 1},
     {.distance = 1, .in_other_conflict = true, .fails_last = true, .is_upside_down = true}},
    {"unsatisfied as drawn",
     {.type = HXL3_PERPENDICULAR},
     {.distance = rounding, .in_other_conflict = true, .fails_last = true}},
    {"in other conflicts",
     {.type = HXL3_PERPENDICULAR, .in_other_conflict = true},
     {.distance = 1, .fails_last = true, .is_upside_down = true}},
    {"unsatisfied where most constraints are satisfied",
     {.type = HXL3_PERPENDICULAR, .fails_last = true},
     {.distance = 1, .is_upside_down = true}},
    {"deviation", {.distance = 1}, {.is_upside_down = true}},
    {"senses and sides", {.is_upside_down = true}, {.type = HXL3_PERPENDICULAR}},
};

TEST(culprit, is_chosen_by_the_first_rule_that_distinguishes_the_constraints) {
  for (const rule_case& each : cases) {
    application app;
    application::geometry* const floor = app.fixed(app.plane({}, {0, 0, 1}));
    HXL3_conflict known({}, {});
    const HXL3_v_node* unsatisfied = nullptr;
    const auto add = [&](const candidate& asked) -> HXL3_v_node* {
      application::geometry* const drawn = app.plane({}, {0, 0, 1});
      HXL3_v_node* added;
      if (asked.is_internal) {
        added = &HXL3_make_d_node_valued(*app.node(floor), *app.node(drawn), asked.type, asked.distance,
                                         HXL3_current_graph().d_nodes);
      } else {
        application::dimension* const d = asked.type == HXL3_DISTANCE
                                              ? app.distance(floor, drawn, asked.distance)
                                              : app.perpendicular(floor, drawn);
        d->priority = asked.priority;
        if (asked.is_upside_down) d->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
        added = app.node(d);
      }
      if (asked.in_other_conflict) known.constraints.push_back(added);
      if (asked.fails_last) unsatisfied = added;
      return added;
    };
    HXL3_v_node* const culprit = add(each.culprit);
    HXL3_v_node* const other = add(each.other);  // joins the youngest geometry
    EXPECT_EQ(HXL3_choose_culprit({culprit, other}, {&known, 1}, unsatisfied), culprit) << each.rule;
  }
}

}  // namespace
