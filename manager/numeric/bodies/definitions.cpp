/*
 * Corrects the states told after placing, in two separate ways. HXL3_clear_what_holds takes the
 * blame from geometry and constraints where everything linked holds after all.
 * HXL3_settle_doubtful_definitions gives each body its index in bodies_ as a tag, counts the
 * freedoms its constraints leave it, and works in a fixed order: bodies that nothing holds are
 * released from well defined, those with freedoms to spare are peeled off, and the mobility of
 * what remains tells which of them can't move.
 */
#include "numeric/bodies/definitions.h"

#include <algorithm>
#include <numeric>
#include <set>
#include <unordered_set>
#include <utility>

#include "nodes/dimensions/d_node.h"
#include "nodes/dof_counter.h"
#include "nodes/each_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"
#include "numeric/bodies/mobility.h"

namespace {

// A geometry or rigid set that was placed.
struct body {
  HXL3_basic_g_node* node;
  int freedoms_left;  // less than none when there are more constraints than it takes
  std::vector<int> ties = {};
  bool is_gone = false;

  bool is_well_defined() const { return node->solve_state == HXL3_solve_state::well_defined; }
};

class doubtful_bodies {
 public:
  // Geometry is entered before the constraints, which find their bodies by tag.
  explicit doubtful_bodies(HXL3_node_lists& lists) {
    for (const HXL3_g_node_list* list : lists.g_node_lists())
      for (HXL3_basic_g_node& node : *list) add(node);
    for (HXL3_d_node& d : lists.d_nodes)
      if (!d.between_known && HXL3_is_asked(d) && !d.variable_link && !d.common_rigid_set())
        add(d, HXL3_free_bodies_at(d));
    for (HXL3_r_node& r : lists.r_nodes)
      if (!r.between_known && !r.is_internal() && !r.variable_link)
        if (HXL3_g_node* body = HXL3_free_body_of(r.given_g_node())) add(r, {body});
  }
  ~doubtful_bodies() {
    // A tag is an index into bodies_, so it means nothing once this object is gone; -1 stands for
    // no body.
    for (const body& each : bodies_) each.node->tag = -1;
  }

  void settle() {
    // release_unheld adds bodies to the ends of ties and take_out_free empties ends, so a tie
    // whose ends are empty afterwards joins nothing that is still in doubt.
    release_unheld();
    take_out_free();
    std::vector<HXL3_tie> left;
    for (const tie& each : ties_)
      if (!each.ends.empty()) left.push_back({each.constraint, nodes_of(each.ends)});
    for (const HXL3_linked_nodes& group : HXL3_group_by_ties(left))
      if (!moves_as_whole(group)) settle(group);
  }

 private:
  struct tie {
    HXL3_v_node* constraint;
    int dof;
    std::vector<int> ends;  // those that aren't well defined
  };

  void add(HXL3_basic_g_node& node) {
    node.tag = -1;
    const HXL3_g_node* g = node.as_any_g_node();
    // Only what is its own free body gets an index; what has another or none keeps -1.
    if (!g || node.is_auxiliary() || !node.is_defined() || HXL3_free_body_of(node) != &node) return;
    node.tag = static_cast<int>(bodies_.size());
    bodies_.push_back({&node, HXL3_freedoms_of(node)});
  }
  void add(HXL3_v_node& v, const std::vector<HXL3_g_node*>& joined) {
    const HXL3_d_node* d = v.as_d_node();
    // Anything but a d node takes one freedom, a repeat none. The repeat is looked for before this
    // tie is entered, so of two equal ones the first counts. Every body joined loses the full
    // number: with 6 freedoms and ties of 3 and 2, it has 1 left.
    tie added{&v, !d ? 1 : is_repeated(*d, joined) ? 0 : dof_of(*d), {}};
    for (const HXL3_g_node* end : joined) {
      if (end->tag < 0) continue;
      body& on = bodies_[end->tag];
      on.freedoms_left -= added.dof;
      on.ties.push_back(static_cast<int>(ties_.size()));
      if (!on.is_well_defined()) added.ends.push_back(end->tag);
    }
    ties_.push_back(std::move(added));
  }
  static int dof_of(const HXL3_d_node& d) { return d.dof() + static_cast<int>(d.held_parameters().size()); }
  std::vector<HXL3_basic_g_node*> nodes_of(const std::vector<int>& ends) const {
    std::vector<HXL3_basic_g_node*> nodes;
    for (const int i : ends) nodes.push_back(bodies_[i].node);
    return nodes;
  }

  // It says nothing new, and holds nothing.
  bool is_repeated(const HXL3_d_node& d, const std::vector<HXL3_g_node*>& joined) const {
    if (!d.implied_by.empty()) return true;
    // A repeat must hang on the same bodies, so the shortest list of ties among them is enough to
    // search.
    const std::vector<int>* fewest = nullptr;
    for (const HXL3_g_node* end : joined)
      if (end->tag >= 0 && (!fewest || bodies_[end->tag].ties.size() < fewest->size()))
        fewest = &bodies_[end->tag].ties;
    return fewest && std::ranges::any_of(*fewest, [&](int i) {
             const HXL3_d_node* other = ties_[i].constraint->as_d_node();
             return other && HXL3_say_the_same(d, *other);
           });
  }

  // Well defined is what comes to the same place twice. That may be by chance, or since what it hangs on has
  // not moved either.
  void release_unheld() {
    // Every body is looked at once, then again those tied to a released one, as what held them may
    // now move. This ends because a body is released at most once.
    std::vector<int> waiting(bodies_.size());
    std::iota(waiting.begin(), waiting.end(), 0);
    while (!waiting.empty()) {
      std::set<int> neighbours;  // of what was released
      for (const int i : waiting) {
        if (!bodies_[i].is_well_defined() || bodies_[i].node->as_set_g_node() || is_held(i)) continue;
        bodies_[i].node->solve_state = HXL3_solve_state::under_defined;
        for (const int t : bodies_[i].ties) {
          // From now on this tie has an end that may move, so is_held gives its freedoms back to
          // the neighbours.
          ties_[t].ends.push_back(i);
          HXL3_d_node* d = ties_[t].constraint->as_d_node();
          if (!d) continue;
          for (const HXL3_g_node* end : HXL3_free_bodies_at(*d))
            if (end->tag >= 0) neighbours.insert(end->tag);
        }
      }
      waiting.assign(neighbours.begin(), neighbours.end());
    }
  }
  bool is_held(int i) const {
    // Ties to something that may move don't count here. With 6 freedoms and two ties of 3, none
    // are left; if one tie leads to a released body, 3 are, and the mobility has to decide. A body
    // without ties counts as held, and so keeps its state.
    int freedoms_left = bodies_[i].freedoms_left;
    for (const int t : bodies_[i].ties)
      if (!ties_[t].ends.empty()) freedoms_left += ties_[t].dof;
    if (freedoms_left <= 0 || bodies_[i].ties.empty()) return true;
    // What can move some way may still hold it in others.
    constexpr std::size_t most = 30;
    // Gathers what may move around the body, tie by tie. Well defined neighbours aren't among the
    // ends, so they stay out of the nodes.
    std::vector<int> around{i};
    HXL3_linked_nodes linked;
    for (std::size_t next = 0; next < around.size(); ++next) {
      if (around.size() > most) return true;  // as it seemed
      linked.nodes.push_back(bodies_[around[next]].node);
      for (const int t : bodies_[around[next]].ties) {
        if (std::ranges::find(linked.constraints, ties_[t].constraint) != linked.constraints.end()) continue;
        linked.constraints.push_back(ties_[t].constraint);
        for (const int end : ties_[t].ends)
          if (std::ranges::find(around, end) == around.end()) around.push_back(end);
      }
    }
    const std::vector<HXL3_basic_g_node*> movable = HXL3_mobility(linked).movable_nodes();
    return std::ranges::find(movable, bodies_[i].node) == movable.end();
  }

  // What has fewer constraints than freedoms follows the others wherever they go: so it can move, and holds
  // none of them.
  void take_out_free() {
    std::vector<int> free;
    const auto consider = [&](int i) {
      // The order matters: a body with no freedoms left isn't marked as gone, so it can be
      // considered again when it gains some.
      if (bodies_[i].freedoms_left <= 0 || std::exchange(bodies_[i].is_gone, true)) return;
      free.push_back(i);
    };
    for (int i = 0; i < std::ssize(bodies_); ++i)
      if (!bodies_[i].is_well_defined()) consider(i);
    while (!free.empty()) {
      const int gone = free.back();
      free.pop_back();
      // Emptying the ends gives a tie's freedoms back just once. If A has 1 left and B none,
      // joined by a tie of 2, A goes, B then has 2 and goes as well.
      for (const int i : bodies_[gone].ties)
        for (const int end : std::exchange(ties_[i].ends, {})) {
          bodies_[end].freedoms_left += ties_[i].dof;
          consider(end);
        }
    }
  }

  // What stays where it is takes three motions at most, those of a plane or sphere in itself. So nothing
  // stays of what others take less than three freedoms from.
  bool moves_as_whole(const HXL3_linked_nodes& group) const {
    constexpr int most = 2;
    int taken = 0;
    // Ties to others that take 2 freedoms and 1 make 3, so the group has to be examined; with 2 in
    // all it is taken to move, and the states stay as they are.
    for (HXL3_v_node* v : group.constraints) {
      HXL3_d_node* d = v->as_d_node();
      if (d && is_tied_to_others(*d)) taken += dof_of(*d);
      if (taken > most) return false;
    }
    return true;
  }
  bool is_tied_to_others(HXL3_d_node& d) const {
    // An end is outside if it has no free body, one that wasn't entered, or one that is well
    // defined. Null ends don't count.
    return std::ranges::any_of(HXL3_ends_of(d), [this](HXL3_g_node* end) {
      const HXL3_g_node* body = end ? HXL3_free_body_of(*end) : nullptr;
      return end && (!body || body->tag < 0 || bodies_[body->tag].is_well_defined());
    });
  }

  // What is left may hold itself, and then can't move, however it was placed in the trial.
  static void settle(const HXL3_linked_nodes& group) {
    HXL3_mobility mobility(group);
    if (!mobility.is_defined()) return;
    const std::vector<HXL3_basic_g_node*> found = mobility.movable_nodes();
    const std::unordered_set<const HXL3_basic_g_node*> movable(found.begin(), found.end());
    for (HXL3_basic_g_node* node : group.nodes) {
      // Bodies that can move keep their state; the others become well defined, along with the
      // defined members of a set.
      if (movable.contains(node)) continue;
      node->solve_state = HXL3_solve_state::well_defined;
      if (const HXL3_set_g_node* set = node->as_set_g_node())
        for (HXL3_g_node* member : set->own_members())
          if (member->is_defined()) member->solve_state = HXL3_solve_state::well_defined;
    }
  }

  std::vector<body> bodies_;
  std::vector<tie> ties_;
};

bool is_blamed(const HXL3_v_node& v) {
  // The range tests here and for geometry below rest on the order of the status values, so a value
  // put between these two would count as blame.
  const HXL3_d_node_status told = v.reported.current;
  const bool is_bad =
      (told >= HXL3_D_OVER_DEFINED && told <= HXL3_D_NOT_CHANGED) || told == HXL3_D_NOT_SOLVED;
  return is_bad && !v.between_known && !v.is_internal();
}

bool is_blamed(const HXL3_basic_g_node& node) {
  const HXL3_g_node_status told = node.status.current;
  return told >= HXL3_G_OVER_DEFINED && told <= HXL3_G_NOT_CHANGED && !node.is_auxiliary();
}

bool is_any_blamed(const HXL3_linked_nodes& linked) {
  const auto is_body_blamed = [](HXL3_basic_g_node* node) {
    const HXL3_set_g_node* set = node->as_set_g_node();
    return is_blamed(*node) || (set && std::ranges::any_of(set->own_members(), [](const HXL3_g_node* member) {
                                  return is_blamed(*member);
                                }));
  };
  return std::ranges::any_of(linked.constraints, [](const HXL3_v_node* v) { return is_blamed(*v); }) ||
         std::ranges::any_of(linked.nodes, is_body_blamed);
}

bool does_hold(HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  const HXL3_e_node* e = v->as_e_node();
  return d ? d->is_met_as_given() : e ? e->is_satisfied() : v->is_met();
}

void tell_placed(HXL3_basic_g_node& node, bool is_movable) {
  const auto tell = [is_movable](HXL3_basic_g_node& placed, bool is_known) {
    const HXL3_g_node_status status = placed.status.current;
    if (status == HXL3_G_FIXED || status == HXL3_G_WELL_DEFINED || status == HXL3_G_UNDER_DEFINED) return;
    if (!is_known)
      placed.solve_state = is_movable ? HXL3_solve_state::under_defined : HXL3_solve_state::well_defined;
    placed.status.current = placed.status_from_state();
  };
  // The node itself gets its state from is_movable. Defined members of a movable set keep their
  // own, and those of a set that can't move become well defined.
  tell(node, false);
  // A set may turn about a member that stays in place.
  if (const HXL3_set_g_node* set = node.as_set_g_node())
    for (HXL3_g_node* member : set->own_members()) tell(*member, is_movable && member->is_defined());
}

// What can't move belongs to none of the linked groups, nor does what joins only such geometry.
void clear_between_placed(HXL3_node_lists& lists) {
  // The ends of unmet constraints are gathered before any geometry is judged, since a single unmet
  // constraint is enough for it to keep its blame.
  std::unordered_set<const HXL3_basic_g_node*> contradicted;
  for (HXL3_d_node& d : lists.d_nodes) {
    if (d.is_internal() || d.between_known) continue;
    if (!d.is_met_as_given())
      contradicted.insert({d.given_g_node_1(), d.given_g_node_2()});
    else if (is_blamed(d) && HXL3_free_bodies_at(d).empty())
      d.reported.current = HXL3_D_SOLVED;
  }
  for (HXL3_r_node& r : lists.r_nodes)
    if (!r.is_internal() && !r.between_known && !r.is_met()) contradicted.insert(&r.given_g_node());
  HXL3_for_each_g_node(lists, [&](HXL3_basic_g_node& node) {
    if (is_blamed(node) && !HXL3_free_body_of(node) && !contradicted.contains(&node))
      tell_placed(node, false);
  });
}

}  // namespace

void HXL3_clear_what_holds(HXL3_node_lists& lists) {
  bool is_one_blamed = false;
  HXL3_for_each_v_node(lists, [&](const HXL3_v_node& v) { is_one_blamed |= is_blamed(v); });
  HXL3_for_each_g_node(lists, [&](const HXL3_basic_g_node& node) { is_one_blamed |= is_blamed(node); });
  if (!is_one_blamed) return;
  clear_between_placed(lists);
  for (const HXL3_linked_nodes& linked : HXL3_find_linked_nodes(lists)) {
    // One constraint that doesn't hold keeps the blame on its whole group.
    if (!is_any_blamed(linked) || !std::ranges::all_of(linked.constraints, does_hold)) continue;
    for (HXL3_v_node* v : linked.constraints)
      if (is_blamed(*v)) v->reported.current = HXL3_D_SOLVED;
    const std::vector<HXL3_basic_g_node*> movable = HXL3_mobility(linked).movable_nodes();
    for (HXL3_basic_g_node* node : linked.nodes)
      tell_placed(*node, std::ranges::find(movable, node) != movable.end());
  }
}

// The temporary lives to the end of the statement, so the tags are reset as soon as settle
// returns.
void HXL3_settle_doubtful_definitions(HXL3_node_lists& lists) { doubtful_bodies(lists).settle(); }
