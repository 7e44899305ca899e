#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "decompose/super_sets.h"
#include "foundation/undoable_transform.h"
#include "linked/linked_bodies.h"
#include "linked/linked_nodes.h"
#include "nodes/node_lists.h"
#include "nodes/solve_state.h"
#include "order/told_numbers.h"
#include "place/place_body.h"

class HXL3_value_steps;
struct HXL3_model_part;
struct HXL3_resolution_statistics;

// The order of placing that begins at known geometry and goes outwards: next comes a body that those before
// it hold to one place. Assemblies are mostly drawn near to where they belong, and then nothing else has to
// be found out about their graph. After these come the bodies that can still move, or hold each other
// (loose_order.h).
//
// A body that would have to go further than to the nearest place finds none so, nor do those that depend on
// it. They are placed all at once (joint_placement.h), and from there an order is found for all.
class HXL3_outward_order {
 public:
  // False when some find no place: these are back where they started, and no order is known. Numbers that
  // equations tell have their values; the others are found with what they drive.
  bool place(const HXL3_node_lists& lists);
  // Places those again that are no longer held where they are, and answers them with all constraints on them.
  // None when one can't be placed. Whatever may move is prepared for it before.
  using preparation = std::function<void(HXL3_basic_g_node&)>;
  std::optional<HXL3_linked_bodies> follow(const HXL3_changes& changes, const preparation& prepare);
  bool holds(const HXL3_g_node& body) const;               // to one place, by itself
  bool is_in_closed_group(const HXL3_g_node& body) const;  // of bodies that hold each other
  bool knows(HXL3_basic_g_node& node) const;               // also numbers that equations tell
  bool has_place(const HXL3_g_node& body) const { return step_of(body) != none; }
  bool leaves_any_loose() const { return std::ranges::any_of(steps_, &step::is_loose); }
  // The body with all that tells how it can move. What is held doesn't, nor does what follows wherever it
  // goes. None for what isn't in the order.
  std::optional<HXL3_linked_nodes> surroundings_of(const HXL3_g_node& body) const;
  // Who may be able to move in another way, now that these stand elsewhere: what hangs on them, with all that
  // they hang on themselves. None where some hold each other round a ring, or others may hold them.
  using some_bodies = std::unordered_set<const HXL3_g_node*>;
  std::optional<some_bodies> who_hangs_with(std::span<HXL3_g_node* const> bodies) const;
  void leave_out(const HXL3_g_node& gone);  // a node without constraints, before it ends
  void forget();

  // --- While the graph changes ---

  // The bodies have no places any more, nor has what they hold or can move with.
  void open(std::span<HXL3_g_node* const> bodies);
  void open_around(HXL3_d_node& d);  // whoever keeps it, or may now be held by it
  std::vector<HXL3_g_node*> open_bodies() const;
  bool has_changed_much() const { return ended_ > 1000; }  // then it takes less time to find it anew
  bool place_open(const HXL3_model_part& part);  // beside the others. False when something finds no place

  bool is_known() const { return is_known_; }
  void settle();
  void settle(const HXL3_g_node& body);
  std::span<HXL3_d_node* const> held_by(const HXL3_g_node& body) const;  // nothing when it isn't among them

  void count(HXL3_resolution_statistics& statistics) const;  // adds how its bodies are placed

 private:
  class search;
  class follower;
  static constexpr int none = -1;
  static constexpr std::int32_t first_rank = 1 << 30;
  // Those of a group stand one behind the other, and the first has all constraints that hold them. Where a
  // body is open by now, none is left.
  struct step {
    HXL3_g_node* body;
    std::uint32_t first, last;  // of the constraints
    int number_in_group;
    int last_pass;         // in which it may have moved
    int ring = none;       // of the loose ones, the first of those that hold each other round a ring
    bool follows = false;  // those before it, wherever they go
    bool is_waiting = false;

    bool is_loose() const { return ring != none; }
  };
  std::span<HXL3_d_node* const> held_by(const step& placed) const {
    return std::span(constraints_).subspan(placed.first, placed.last - placed.first);
  }

  // --- What is known of it (outward_order.cpp) ---

  int step_of(const HXL3_g_node& body) const;
  int group_of(const HXL3_g_node& body) const;  // its first step
  std::span<const step> group_at(int first) const;
  std::span<const step> ring_at(int number) const;  // of a loose one, or else its group
  int number_of(const step& placed) const { return static_cast<int>(&placed - steps_.data()); }
  const HXL3_tied_numbers* numbers_of(const step& first) const;
  HXL3_linked_bodies linked_in(std::span<const step> part) const;
  void add_to(HXL3_linked_bodies& linked, const step& placed) const;
  void number_steps(std::size_t from = 0);
  static bool can_all_follow(std::span<const step> some);
  bool hangs_on_loose_before(const step& placed, std::size_t first) const;
  static void settle(const step& placed);

  // --- How it is found (outward_search.cpp) ---

  bool place_many_at_once(std::span<const step> part) const;
  bool place_loose(std::span<const step> part);
  bool place_all_from_start(const HXL3_linked_bodies& linked);
  bool place_along_with_holder(const HXL3_linked_bodies& part) const;
  bool place_with_numbers(const HXL3_node_lists& lists);

  // --- How a group finds its place (outward_placing.cpp) ---

  HXL3_placed place(std::span<const step> group, bool had_place = false);
  HXL3_placed place_from_here(std::span<const step> group, bool had_place);
  bool place_by_super_sets(int first, const HXL3_linked_bodies& group);
  bool place_with_earlier(std::span<const step> group, int& last_settled) const;
  const step* place_all(std::span<const step> part);  // answers the first one that finds no place
  std::optional<std::vector<HXL3_g_node*>> correct_nearby(const std::vector<const step*>& some,
                                                          const preparation& prepare);
  bool go_along(std::span<const step> group, std::span<HXL3_d_node* const> held) const;
  bool lead(follower& concerned, HXL3_value_steps& values, const HXL3_changes& changes);
  HXL3_transform_3d last_motion_of(const HXL3_g_node& body) const;
  static void carry(std::span<const step> group, const HXL3_transform_3d& motion);
  void take_along(std::span<const step> group) const;
  void return_as_one(std::span<const step> part) const;

  std::vector<step> steps_;
  std::vector<HXL3_d_node*> constraints_;
  int pass_ = 0;
  std::unordered_map<const HXL3_g_node*, HXL3_transform_3d> before_pass_;  // takes what moved before it back
  std::unordered_map<int, HXL3_tied_numbers> numbers_;  // solved for with a group, by its first step
  std::unordered_map<int, std::vector<HXL3_super_set>> super_sets_;  // in a group, by its first step
  std::vector<HXL3_g_node*> open_;      // some may be known by now, and some stand there twice
  std::size_t ended_ = 0;               // steps without a body
  const HXL3_g_node* stuck_ = nullptr;  // of many that a change has tried to place at once, in vain
  bool is_known_ = false;
  // While they are looked for: all hold where they are. Where something only just touches, its place would be
  // found again far less exactly than that.
  bool do_all_rest_ = false;
  bool can_all_follow_ = false;  // what hangs on a single body can follow that, wherever it goes
  double size_ = 0.0;            // of the model
};
