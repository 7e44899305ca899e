#include "place/nearer_places.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "linked/trial.h"
#include "nodes/set_g_node.h"
#include "numeric/minimisation.h"
#include "place/place_body.h"
#include "place/turned_over.h"
#include "preproc/same_bodies.h"

void HXL3_nearer_places::come_near(std::span<HXL3_v_node* const> others) {
  keep_upright();
  if (!std::ranges::all_of(others, &HXL3_v_node::is_satisfied)) return;
  look_back();
  look_for_nearer();
  come_back();
  look_across();
}

// What is loose may turn over for a value, but mostly there is another place where it needn't.
void HXL3_nearer_places::keep_upright() {
  if (!HXL3_have_turned_over_for_value(linked_.constraints, false)) return;
  HXL3_trial upright(linked_);
  may_loose_turn_ = false;
  may_loose_turn_ = !upright.keep(descend_as_drawn() || hop(HXL3_few));
}

// Of all together: where one can go alone, the others stay.
double HXL3_nearer_places::way_gone() const {
  double way = 0.0;
  for (HXL3_g_node* body : linked_.bodies)
    way += HXL3_way_by(body->geometry->current_transform(), *body, size_);
  return way;
}

void HXL3_nearer_places::try_another(const auto& find) {
  const double gone = way_gone();
  HXL3_trial other(linked_);
  other.keep(find() && way_gone() < gone && !HXL3_have_turned_over_for_value(linked_.constraints, false));
}

// A single body often has several places, and the first that is found needn't be the nearest.
void HXL3_nearer_places::look_for_nearer() {
  constexpr std::size_t hops = 5;
  if (!may_be_nearer()) return;
  for (int i = 0; i < 2; ++i) try_another([this] { return descend_as_drawn() || hop(hops); });
}

// That is mostly close to where it was drawn, but on the other side of one of those that hold it.
void HXL3_nearer_places::look_across() {
  if (!may_be_nearer()) return;
  for (const HXL3_d_node* d : find_sided()) try_another([this, d] { return descend_from_across(*d); });
}

bool HXL3_nearer_places::may_be_nearer() const {
  return linked_.bodies.size() == 1 && has_hopped_ && descents_ == HXL3_look::all;
}

bool HXL3_nearer_places::descend_from_across(const HXL3_d_node& d) {
  HXL3_g_node& body = *linked_.bodies.front();
  go_to_start();
  lay_leaning_flat();
  body.geometry->apply_current(HXL3_transform_3d::translation_by(HXL3_way_across(d, body)));
  let_members_follow();
  read_sides();
  const bool is_found = get_there();
  flat_.clear();
  return is_found;
}

void HXL3_nearer_places::look_back() {
  for (HXL3_g_node* body : linked_.bodies) HXL3_look_back(*body, linked_.constraints);
}

// What joins nobody else doesn't change any more.
bool HXL3_nearer_places::do_held_fit() const {
  const auto is_held = [this](HXL3_g_node* body) { return std::ranges::count(held_, body) > 0; };
  return held_.empty() || !linked_.numbers.empty() ||
         std::ranges::all_of(linked_.constraints, [&is_held](HXL3_d_node* d) {
           return !std::ranges::all_of(HXL3_free_bodies_at(*d), is_held) || d->is_satisfied();
         });
}

bool HXL3_nearer_places::come_nearer(auto go, const iteration& iterate) {
  const double gone = way_gone();
  HXL3_trial nearer(linked_);
  go();
  return nearer.keep(do_held_fit() && descend(true, are_many() ? iteration(briefly) : iterate) &&
                     way_gone() < (1.0 - HXL3_hardly_any) * gone);
}

// Mostly only a side was missing, and from the start there is a nearer place on that. What has hopped may
// touch others on more other sides than it has to: these contacts return one by one.
void HXL3_nearer_places::come_back() {
  constexpr std::size_t many = 40;
  switch (find_common()) {
    case common::place: break;
    case common::motion: let_one_stay(); break;
    case common::none:
      come_back_together();
      let_stay();
      look_back();
  }
  if (!has_hopped_ || linked_.constraints.size() > many) return;
  for (const HXL3_d_node* d : sides_.find_changed())
    if (d->is_dimension(HXL3_TANGENT))
      come_nearer([this, d] {
        go_back();
        sides_.restore_of(d);
      });
}

HXL3_nearer_places::common HXL3_nearer_places::find_common() const {
  if (are_many() || !linked_.numbers.empty()) return common::none;
  const HXL3_same_bodies same(linked_.constraints, size_);
  const HXL3_g_node* const leader = same.leader_of(linked_.bodies.front());
  if (!std::ranges::all_of(linked_.bodies, [&](HXL3_g_node* body) { return same.leader_of(body) == leader; }))
    return common::none;
  if (!leader) return common::place;
  if (std::ranges::any_of(linked_.bodies, HXL3_has_fixed_member)) return common::none;
  const auto is_own = [this](HXL3_g_node* end) {
    return !end || std::ranges::count(linked_.bodies, HXL3_free_body_of(*end)) > 0;
  };
  const bool are_free = std::ranges::all_of(linked_.constraints, [&is_own](const HXL3_d_node* d) {
    return std::ranges::all_of(HXL3_ends_of(*d), is_own);
  });
  return are_free ? common::motion : common::none;
}

// The one for which the others go least.
void HXL3_nearer_places::let_one_stay() {
  const auto way_beside = [this](const HXL3_g_node* standing) {
    const HXL3_transform_3d back = standing->geometry->current_transform().inverse();
    double way = 0.0;
    for (HXL3_g_node* body : linked_.bodies)
      way += HXL3_way_by(back * body->geometry->current_transform(), *body, size_);
    return way;
  };
  const HXL3_g_node* const standing = *std::ranges::min_element(linked_.bodies, {}, way_beside);
  if (way_beside(standing) >= (1.0 - HXL3_hardly_any) * way_gone()) return;
  const HXL3_transform_3d back = standing->geometry->current_transform().inverse();
  for (HXL3_g_node* body : linked_.bodies) body->geometry->apply_current(back);
  let_members_follow();
}

// With many this takes long: not where nobody would see it, nor by the same way again. Who had to hop got
// stuck on that, and only other sides would change it.
void HXL3_nearer_places::come_back_together() {
  if (are_many() && linked_.greatest_motion(size_) < HXL3_noticeable * size_) return;
  const bool is_same_way = are_many() && (has_come_straight_ || (has_hopped_ && !has_choices_));
  if (!is_same_way && come_nearer([this] { go_back(); })) return;
  if (!is_same_way || has_choices_) come_nearer([this] { linked_.slide_back(); });
}

// Where one can go alone, the others stay; of several it is the youngest. Who can stay, stays, and who
// can't may still belong close to there: the others find together from where they are.
void HXL3_nearer_places::let_stay() {
  if (linked_.bodies.size() > HXL3_few_bodies) return let_each_return();
  std::vector<HXL3_g_node*> youngest_first = linked_.bodies;
  std::ranges::sort(youngest_first, std::greater(), &HXL3_g_node::number);
  for (HXL3_g_node* body : youngest_first) {
    std::ranges::copy_if(linked_.bodies, std::back_inserter(held_),
                         [body](const HXL3_g_node* other) { return other != body; });
    come_nearer([this] { let_held_return(); }, briefly);
    held_.clear();
  }
  for (HXL3_g_node* body : linked_.bodies) {
    held_.push_back(body);
    if (come_nearer([this] { let_held_return(); }, briefly)) continue;
    const auto return_free = [this] {
      let_held_return();
      held_.pop_back();
    };
    has_hopped_ ? void(come_nearer(return_free, briefly)) : held_.pop_back();
  }
  held_.clear();
}

// Of more, each by itself, beside all others: such as a bolt that has spun on its way.
void HXL3_nearer_places::let_each_return() {
  if (are_many() || is_from_here_ || !linked_.numbers.empty() ||
      std::ranges::any_of(linked_.bodies, &HXL3_g_node::can_bend))
    return;
  for (HXL3_g_node* body : linked_.bodies) {
    const HXL3_linked_bodies alone{{body}, constraints_on(*body)};
    const double gone = HXL3_way_by(body->geometry->current_transform(), *body, size_);
    if (body->move_record || gone <= HXL3_linear_resolution()) continue;
    HXL3_trial back(alone);
    HXL3_put(*body, {});
    back.keep(HXL3_place_body(*body, alone.constraints, true) == HXL3_placed::there &&
              HXL3_way_by(body->geometry->current_transform(), *body, size_) <
                  (1.0 - HXL3_hardly_any) * gone);
  }
}

void HXL3_nearer_places::let_held_return() {
  HXL3_linked_bodies others{.constraints = linked_.constraints, .numbers = linked_.numbers};
  std::ranges::copy_if(linked_.bodies, std::back_inserter(others.bodies),
                       [this](HXL3_g_node* body) { return std::ranges::count(held_, body) == 0; });
  const HXL3_kept_places reached(others);
  go_back();
  reached.put_back();
  let_members_follow();
  read_sides();
}

bool HXL3_nearer_places::descend_in_line() {
  const bool is_start = std::ranges::all_of(
      linked_.bodies, [](HXL3_g_node* body) { return body->geometry->current_transform().is_identity(); });
  let_members_follow();
  read_sides();
  const bool is_found = descend(true);
  has_come_straight_ = is_found && is_start;
  return is_found;
}

bool HXL3_nearer_places::descend_from_aside() {
  go_to_start();
  return descend(true, [this](HXL3_equation_system& system, HXL3_normal_equations& normal) {
    return HXL3_descend_from_aside(system, normal, linked_.way_between());
  });
}

// Where it gets stuck, it goes on without the distances that may be on the wrong side. Then these are read
// off anew.
bool HXL3_nearer_places::descend_as_drawn() {
  go_to_start();
  has_come_straight_ = get_there();
  const bool is_close = !has_come_straight_ && is_nearly_there() && !are_many();
  // Aside, axes that lean only a little may find a place far off, where they cross.
  if (is_close) has_come_straight_ = descend_with_leaning_flat() || descend_from_aside();
  if (has_come_straight_) return true;
  if (!has_choices_) return false;
  descend(false);
  read_sides();
  return get_there() || (!is_close && descend_with_leaning_flat());
}
