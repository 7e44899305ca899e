/*
 * Sorts the bodies of a connected component into groups that its satisfied constraints hold
 * together. Bodies with fixed members start in the class of known geometry. The constraints then
 * join classes one by one, unless an unsatisfied constraint spans the two. What stays outside the
 * known class becomes a ranked group, and the later questions are answered from these ranks.
 */
#include "driver/rigid_groups.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "foundation/eq_elt.h"
#include "nodes/dimensions/d_node.h"

namespace {

// The classes of bodies that constraints hold together.
class joined_bodies {
 public:
  joined_bodies(const HXL3_linked_bodies& component, std::span<HXL3_d_node* const> unsatisfied)
      : unsatisfied_(unsatisfied) {
    for (HXL3_g_node* body : component.bodies)
      if (HXL3_eq_elt& own = bodies_[body]; HXL3_has_fixed_member(body)) HXL3_eq_elt::join(known_, own);
    // The order counts, as a refused join isn't tried again. With A-B and B-C satisfied and A-C
    // unsatisfied, A and B are joined first and C stays apart; the other way round, A would.
    for (HXL3_d_node* d : component.constraints)
      if (HXL3_holds_together(*d))
        for (HXL3_g_node* end : HXL3_ends_of(*d))
          if (end) join(*class_of(*d->g_node_1()), *class_of(*end));
  }

  HXL3_eq_elt* class_of(HXL3_g_node& end) {
    // An end without a free body, or with one outside the component, counts as known.
    const auto found = bodies_.find(HXL3_free_body_of(end));
    return found == bodies_.end() ? known_.find() : found->second.find();
  }
  bool is_known(HXL3_g_node& body) { return class_of(body) == known_.find(); }

 private:
  void join(HXL3_eq_elt& a, HXL3_eq_elt& b) {
    const auto is_between = [&](HXL3_d_node* d) {
      const auto leads_to = [&](const HXL3_eq_elt& its_class) {
        return std::ranges::any_of(HXL3_ends_of(*d),
                                   [&](HXL3_g_node* end) { return end && class_of(*end) == &its_class; });
      };
      return leads_to(a) && leads_to(b);
    };
    if (&a != &b && std::ranges::none_of(unsatisfied_, is_between)) HXL3_eq_elt::join(a, b);
  }

  const std::span<HXL3_d_node* const> unsatisfied_;
  HXL3_eq_elt known_;
  std::unordered_map<const HXL3_g_node*, HXL3_eq_elt> bodies_;
};

}  // namespace

bool HXL3_holds_together(HXL3_d_node& d) { return d.is_satisfied() && !d.is_purely_angular(); }

// The component is kept by reference and must outlive the groups.
HXL3_rigid_groups::HXL3_rigid_groups(const HXL3_linked_bodies& component,
                                     std::span<HXL3_d_node* const> unsatisfied)
    : component_(component) {
  joined_bodies joined(component, unsatisfied);
  std::unordered_map<const HXL3_eq_elt*, std::vector<HXL3_g_node*>> found;
  for (HXL3_g_node* body : component.bodies)
    if (!joined.is_known(*body)) found[joined.class_of(*body)].push_back(body);
  for (auto& [its_class, bodies] : found) groups_.push_back(std::move(bodies));
  // The map yields the classes in no fixed order; the sort makes the ranks repeatable. Sizes 5 and
  // 3 give the keys -5 and -3, so the larger group comes first.
  std::ranges::sort(groups_, {}, [](const std::vector<HXL3_g_node*>& group) {
    return std::pair(-std::ssize(group), group.front()->number);
  });
  for (std::size_t i = 0; i < groups_.size(); ++i)
    for (const HXL3_g_node* body : groups_[i]) ranks_[body] = i + 1;
}

bool HXL3_rigid_groups::is_in_assembly(HXL3_g_node& end) const {
  const auto is_known = [this](HXL3_g_node* each) { return each && rank_of(*each) == 0; };
  const auto leads_to_known = [&](HXL3_d_node* d) { return std::ranges::any_of(HXL3_ends_of(*d), is_known); };
  return rank_of(end) == (std::ranges::any_of(component_.constraints, leads_to_known) ? 0 : 1);
}

std::size_t HXL3_rigid_groups::rank_of(HXL3_g_node& end) const {
  const auto found = ranks_.find(HXL3_free_body_of(end));
  return found == ranks_.end() ? 0 : found->second;
}

HXL3_linked_bodies HXL3_rigid_groups::joined_to(std::size_t rank, std::size_t first, std::size_t end) const {
  // Rank 0 has no list of bodies here, so the rank must be at least 1.
  HXL3_linked_bodies found{groups_[rank - 1], {}};
  std::ranges::copy_if(component_.constraints, std::back_inserter(found.constraints), [&](HXL3_d_node* d) {
    bool is_own = false, leads_there = false;
    for (HXL3_g_node* node : HXL3_ends_of(*d)) {
      if (!node) continue;
      const std::size_t other = rank_of(*node);
      // A single end elsewhere rules the constraint out. For rank 3 and the range from 0 to before
      // 3, one to group 2 is taken, but none to group 4 and none within group 3.
      if (other != rank && (other < first || other >= end)) return false;
      (other == rank ? is_own : leads_there) = true;
    }
    return is_own && leads_there;
  });
  return found;
}
