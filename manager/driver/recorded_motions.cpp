/*
 * Keeps which bodies moved in the latest evaluations and how, with the newest step first and each
 * step sorted by body number for quick lookups. Motions over several steps are multiplied, and
 * their inverse tells how a body goes back, if wanted relative to a reference body that has moved
 * since. Taking steps out rewrites the later ones before the steps themselves are erased.
 */
#include "driver/recorded_motions.h"

#include <algorithm>

#include "nodes/g_node.h"

namespace {

using step = HXL3_recorded_motions::step;

int number_of(const step::value_type& each) { return each.first->number; }

auto find(auto& in, const HXL3_g_node& body) {  // the end if it stayed
  // The number finds the spot, and the pointer decides whether it is this body.
  const auto found = std::ranges::lower_bound(in, body.number, {}, number_of);
  return found != in.end() && found->first == &body ? found : in.end();
}

bool is_none(const HXL3_geometry_change& change) {
  return change.motion.is_identity() && HXL3_is_zero_length(change.value);
}

void set_motion(step& in, HXL3_g_node& body, const HXL3_geometry_change& change) {
  // An entry that exists is overwritten even by no motion, while a body without one enters only if
  // it really moves. Inserting at the lower bound keeps the order that find() needs.
  if (const auto found = find(in, body); found != in.end())
    found->second = change;
  else if (!is_none(change))
    in.insert(std::ranges::lower_bound(in, body.number, {}, number_of), {&body, change});
}

}  // namespace

void HXL3_recorded_motions::add(step last) {
  // Evaluations that can be taken back. The tests take back up to 4 at once.
  constexpr std::size_t most_steps = 16;
  std::ranges::sort(last, {}, number_of);
  steps_.push_front(std::move(last));
  // The 17th step pushes out the oldest.
  if (steps_.size() > most_steps) steps_.pop_back();
}

void HXL3_recorded_motions::forget(const HXL3_g_node& erased) {
  for (step& each : steps_)
    if (const auto found = find(each, erased); found != each.end()) each.erase(found);
}

void HXL3_recorded_motions::transform(const HXL3_transform_3d& motion) {
  // Goes back to the old coordinates, does the recorded motion there and returns to the new ones.
  // The value stays as it is.
  for (step& each : steps_)
    for (auto& [body, change] : each) change.motion = motion * change.motion * motion.inverse();
}

bool HXL3_recorded_motions::has_moved(const HXL3_g_node& body, std::size_t in_step) const {
  return find(steps_[in_step], body) != steps_[in_step].end();
}

HXL3_geometry_change HXL3_recorded_motions::motion_in(const HXL3_g_node& body, std::size_t begin,
                                                      std::size_t end) const {
  HXL3_geometry_change all;
  // From 0 to 2 the product is step 0 times step 1, so the older motion acts first.
  for (std::size_t i = begin; i < end; ++i)
    if (const auto found = find(steps_[i], body); found != steps_[i].end()) all = all * found->second;
  return all;
}

// --- Taking steps back ---

std::vector<HXL3_g_node*> HXL3_recorded_motions::moved_in(const steps_back& steps) const {
  std::vector<HXL3_g_node*> moved;
  for (std::size_t i = steps.begin; i < steps.end; ++i)
    for (const auto& [body, change] : steps_[i]) moved.push_back(body);
  // Brings repeated bodies side by side, as unique() only drops neighbours.
  std::ranges::sort(moved, {}, &HXL3_g_node::number);
  const auto twice = std::ranges::unique(moved);
  moved.erase(twice.begin(), twice.end());
  return moved;
}

HXL3_transform_3d HXL3_recorded_motions::motion_of_reference(const steps_back& steps,
                                                             std::size_t since) const {
  return steps.relative_to ? motion_in(*steps.relative_to, since, steps.begin).motion : HXL3_transform_3d();
}

HXL3_geometry_change HXL3_recorded_motions::motion_back(const steps_back& steps,
                                                        const HXL3_g_node& body) const {
  const HXL3_geometry_change back = motion_in(body, steps.begin, steps.end).inverse();
  const HXL3_transform_3d reference = motion_of_reference(steps, 0);
  // Undoes what the reference did since, takes the body back and repeats the reference's motion,
  // so the body returns to its old place beside the reference.
  return {reference * back.motion * reference.inverse(), back.value};
}

std::size_t HXL3_recorded_motions::count_displaced(const steps_back& steps) const {
  return std::size_t(std::ranges::count_if(
      moved_in(steps), [&](const HXL3_g_node* body) { return !is_none(motion_back(steps, *body)); }));
}

bool HXL3_recorded_motions::are_taken_back_by(const steps_back& steps, const step& last) const {
  // The range is checked first, since the rest reads the steps by index.
  return steps.end <= steps_.size() && last.size() == count_displaced(steps) &&
         std::ranges::all_of(last, [&](const step::value_type& each) {
           return is_none(each.second * motion_back(steps, *each.first).inverse());
         });
}

// Where the bodies would have been before and after each later step.
void HXL3_recorded_motions::take_out(const steps_back& steps) {
  for (HXL3_g_node* body : moved_in(steps)) {
    const HXL3_transform_3d back = motion_in(*body, steps.begin, steps.end).motion.inverse();
    HXL3_transform_3d before = back;
    // Runs from the oldest later step to the newest, as each one starts where the one before it
    // ended.
    for (std::size_t i = steps.begin; i-- > 0;) {
      const HXL3_transform_3d reference = motion_of_reference(steps, i),
                              after = reference * back * reference.inverse();
      const HXL3_geometry_change motion = motion_in(*body, i, i + 1);
      // Without a reference, let the step taken out be a shift by 5 and the later one a half turn
      // that maps x to -x. The later one becomes x to -x - 10: 5 forth, the turn, 5 back.
      set_motion(steps_[i], *body, {after * motion.motion * before.inverse(), motion.value});
      before = after;
    }
  }
  // Erased last, because the loop above reads these steps for each body.
  steps_.erase(steps_.begin() + std::ptrdiff_t(steps.begin), steps_.begin() + std::ptrdiff_t(steps.end));
}
