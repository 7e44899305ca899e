/*
 * Remembers the last change of each moved body, and later tries to take all of them back together
 * by the inverse changes. remember() replaces the list, and go() empties it whatever comes of the
 * attempt, so a list serves only once. The attempt counts only if the constraints then hold;
 * otherwise the answer is empty.
 */
#include "driver/way_back.h"

#include <algorithm>
#include <utility>

#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"

void HXL3_way_back::remember(const std::vector<HXL3_g_node*>& bodies) {
  gone_.clear();
  for (HXL3_g_node* body : bodies) {
    const HXL3_geometry& g = *body->geometry;
    if (!g.last_change().motion.is_identity(HXL3_strict) || g.last_change().value != 0.0)
      gone_.push_back({body, g.last_change(), g.revision()});
  }
}

std::vector<HXL3_g_node*> HXL3_way_back::go(const HXL3_changes& changes,
                                            const std::function<void(HXL3_basic_g_node&)>& prepare) {
  const std::vector<way> gone = std::exchange(gone_, {});
  const auto has_stayed = [](const way& each) { return each.body->geometry->revision() == each.revision; };
  // Gives up before prepare is called or a body is moved. A revision that differs from the
  // recorded one shows that the body has changed since, so the inverse wouldn't lead back.
  if (gone.empty() || !changes.are_known() || !changes.geometry().empty() ||
      !std::ranges::all_of(gone, has_stayed))
    return {};
  std::vector<HXL3_g_node*> bodies;
  for (const way& each : gone) {
    bodies.push_back(each.body);
    prepare(*each.body);
    each.body->geometry->set_change(each.change.inverse());
  }
  // Has to come before the checks, which look at the constraints of every node in a body.
  HXL3_let_members_follow(bodies);
  const auto holds = [](HXL3_v_node* v) {
    return v->as_d_node() ? v->as_d_node()->is_met_as_given()
                          : v->as_r_node() && v->as_r_node()->is_met_as_given();
  };
  const auto all_hold_at = [&](HXL3_g_node* body) {
    bool do_hold = true;
    HXL3_for_each_in_body(*body, [&](const HXL3_g_node& g) {
      HXL3_for_each_d_node_at(
          g, [&](HXL3_d_node& d) { do_hold = do_hold && (d.between_known || d.is_met_as_given()); });
    });
    return do_hold;
  };
  if (std::ranges::all_of(changes.constraints(), holds) && std::ranges::all_of(bodies, all_hold_at))
    return bodies;
  for (HXL3_g_node* body : bodies) body->geometry->set_change({});
  HXL3_let_members_follow(bodies);
  return {};
}
