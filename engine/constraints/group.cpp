/*
 * Joins several dimensions into a group that answers as one constraint, with its first member as
 * the leader. The members point to the group and the group lists them, and both sides have to
 * change together. The group doesn't own its members, but goes away when leave_group takes out the
 * last one.
 */
#include "engine/constraints/group.h"

#include <algorithm>

#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/lists.h"

void make_group(std::vector<eng_d*> members) {
  std::erase(members, nullptr);
  if (members.size() >= 2) new eng_md(static_cast<int>(members.size()), members.data());
}

void leave_group(eng_d* dimension) {
  eng_md* const group = dimension->as_dimension->group;
  if (group != nullptr && group->replace_member(dimension, nullptr) != 0) delete group;
}

eng_md::eng_md(int n, eng_d** members) : eng_d(ZYR_NO_CONSTRAINT, nullptr, nullptr, -1) {
  for (int i = 0; i < n; ++i) {
    if (members[i] == nullptr) continue;
    // A dimension is in one group at a time. The members passed must be distinct, since a repeated
    // one would be taken out of this very group here.
    leave_group(members[i]);
    members_.push_back(members[i]);
    members[i]->defined_with(this);
    if (members_.size() > 1) members[i]->unset_leader();
  }
}
eng_md::~eng_md() {
  for (eng_d* member : members_) member->defined_with(static_cast<eng_md*>(nullptr));
}

// Needed because the base data says ZYR_DISTANCE: the type without a constraint shares the code of
// distances, which is looked up first.
ZYR_type_cst eng_md::type() { return ZYR_NO_CONSTRAINT; }
int eng_md::de_type_eng_md() { return 1; }
ZYR_dim_status eng_md::get_status() { return ZYR_NOTHING_TO_REPORT; }

// The user sees the leader.
ZYR_type_cst eng_md::get_UserType() {
  return members_.empty() ? ZYR_NO_CONSTRAINT : members_[0]->get_UserType();
}
int eng_md::de_type_extradimcone() { return members_.empty() ? 0 : members_[0]->de_type_extradimcone(); }

g_node* eng_md::reference_activement(eng_n* element) {
  for (eng_d* member : members_)
    if (g_node* const node = member->reference_activement(element)) return node;
  return nullptr;
}
int eng_md::is_activated_in_HXL() {
  return std::ranges::all_of(members_, [](eng_d* member) { return member->is_activated_in_HXL() != 0; });
}
int eng_md::get_priority() {
  int lowest = members_.empty() ? -1 : members_[0]->get_priority();
  for (eng_d* member : members_) lowest = std::min(lowest, member->get_priority());
  return lowest;
}
void eng_md::set_ignored() {
  // Starts at 1, so the leader stays in force.
  for (std::size_t i = 1; i < members_.size(); ++i) members_[i]->set_ignored();
}
void eng_md::unset_ignored() {
  for (std::size_t i = 1; i < members_.size(); ++i) members_[i]->unset_ignored();
}

int eng_md::isnotchecked(double& value, double& measured, int& direction, int& side, int& converted) {
  // A group has no value or direction of its own, so these are reset and only the result counts.
  value = measured = -1;
  direction = side = 9;
  converted = 0;
  return !std::ranges::all_of(members_, is_satisfied);
}

int eng_md::replace_member(eng_d* old, eng_d* next) {
  const auto found = std::ranges::find(members_, old);
  if (old == nullptr || found == members_.end()) return 0;
  old->defined_with(static_cast<eng_md*>(nullptr));
  if (next != nullptr) {
    *found = next;
    // The new member takes the old one's place in the list, so the leader's position is kept.
    next->defined_with(this);
    return 0;
  }
  *found = members_.back();
  // The last member fills the gap, so the order may change: A, B, C without A becomes C, B. The
  // result is 1 when the list is empty, and the caller then deletes the group.
  members_.pop_back();
  return members_.empty();
}
eng_d** eng_md::members(int& n) { return new_array(members_, n); }
