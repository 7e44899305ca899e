#pragma once

#include <optional>
#include <span>
#include <unordered_set>
#include <vector>

#include "judge/conditions.h"
#include "linked/linked_bodies.h"
#include "linked/linked_nodes.h"
#include "nodes/node_lists.h"

struct HXL3_kept_state;

// Why something couldn't be solved.
enum class HXL3_blame {
  none,
  one_too_many,  // says what others say, too
  value,         // with another one all could hold
};

// What can't hold together. Of each contradiction one constraint is left out, and all are placed as if it
// weren't asked for. So what can hold does hold.
class HXL3_contradictions {
 public:
  std::size_t count_unmet(const HXL3_node_lists& lists) const;
  bool is_unmet(HXL3_v_node& v) const;  // though it isn't left out
  // What is proven of new mates before anybody is placed. Of that, some are taken out at once.
  void find_certain(std::span<HXL3_d_node* const> mates);
  // The same of all, once they find no places one after the other.
  bool find_all_certain(const HXL3_node_lists& lists);
  // A thorough search has found none for these: from where they were drawn, nobody has to search again.
  void note_without_place(const HXL3_linked_bodies& linked);
  // Looks for more among all that hang together, where something doesn't hold as placed; the others stay
  // there. False when there are none: then this may have led to where all hold.
  bool find_more(const HXL3_node_lists& lists, const HXL3_kept_state& placed);
  void find_reasons();                // once all have their places
  HXL3_linked_bodies untold() const;  // all that new ones name
  // Others may hang there now. Answers those of whom something else is told.
  std::vector<HXL3_basic_g_node*> blame_anew();
  // What was found stays known while others follow changes, until something changes that may have others
  // named: what is asked of the bodies that take part, their shape, what is fixed. Then it is found anew, as
  // in a new system.
  void remember();
  bool all_stand() const;  // once the others have followed a change, and beside what was found for it
  void forget(HXL3_node_lists& lists);
  void leave(HXL3_v_node& ending, HXL3_changes& changes);           // what it contradicted may hold now
  void leave_at(const HXL3_g_node& ending, HXL3_changes& changes);  // all constraints there end with it
  bool is_empty() const { return found_.empty(); }

  // While the others are placed.
  void take_out();
  void put_back(HXL3_node_lists& lists);
  const HXL3_typed_list<HXL3_d_node>& left_out() const { return constraints_out_; }

  bool names(const HXL3_v_node& v) const { return blame_of(v) != HXL3_blame::none; }
  HXL3_blame blame_of(const HXL3_v_node& v) const;
  HXL3_blame blame_of(const HXL3_basic_g_node& node) const;

 private:
  struct contradiction {
    std::vector<HXL3_v_node*> few;
    std::size_t core_size;  // the first ones, which have no place even alone
    HXL3_blame reason = HXL3_blame::value;
    HXL3_basic_g_node* node = nullptr;    // that is to blame
    std::vector<HXL3_v_node*> out = {};   // needn't hold: one of them, with all that say the same
    std::vector<double> conditions = {};  // when it was told; empty before
    HXL3_asked_there asked_beside = {};
    bool is_from_this_look = true;  // such also tell who is wrong
    bool is_final = false;          // what it leaves out was asked again in vain
    bool was_asked_alone = false;   // beside all others, which held
    bool is_proven = true;          // they have no place whatever else is asked

    HXL3_linked_nodes core() const;
    bool is_told() const { return !conditions.empty(); }
    void leave_out(HXL3_v_node& v);
  };
  HXL3_asked_there asked_beside(const contradiction& one) const;
  // Less may be asked beside it, or something different that has found its place nevertheless.
  bool still_stands(const contradiction& known) const;
  bool is_found_again(const contradiction& known) const;
  std::optional<contradiction> find_again(const contradiction& known) const;
  void begin_look();
  bool is_out(HXL3_v_node& v) const;
  HXL3_v_node* find_wrong(const std::vector<HXL3_v_node*>& few, const HXL3_v_node* unmet = nullptr) const;
  void leave_out_known(HXL3_linked_nodes& linked) const;  // what needn't hold
  bool take_up(std::vector<HXL3_v_node*> contradicting, HXL3_v_node& left_out,
               const HXL3_linked_nodes& linked);
  // Who fits to all that joins the same bodies can only contradict others.
  bool take_up_certain(HXL3_linked_nodes& linked, const std::vector<HXL3_v_node*>& unmet,
                       const std::unordered_set<const HXL3_v_node*>& fit = {});
  void ask_beside_and_around(std::span<HXL3_d_node* const> mates);
  bool take_up_proven(HXL3_linked_nodes& linked, const HXL3_kept_state& drawn);
  bool can_end_others(HXL3_v_node& wrong, HXL3_linked_nodes others) const;
  bool take_up_all(HXL3_linked_nodes& linked, auto find_next);  // of what is certain
  bool take_up_opposed(std::vector<HXL3_v_node*> unmet, const HXL3_linked_nodes& linked,
                       bool are_asked_again);
  contradiction examine(std::vector<HXL3_v_node*> contradicting, const HXL3_linked_nodes& linked) const;

  std::vector<contradiction> found_;
  std::vector<std::vector<HXL3_v_node*>> without_place_;  // together, in this evaluation
  HXL3_typed_list<HXL3_d_node> constraints_out_;
  HXL3_typed_list<HXL3_r_node> radii_out_;
  HXL3_typed_list<HXL3_e_node> equations_out_;
};
