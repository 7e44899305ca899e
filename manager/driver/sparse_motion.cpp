#include "driver/sparse_motion.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <vector>

#include "driver/present_step.h"
#include "foundation/bounding_box.h"
#include "foundation/thresholds.h"
#include "foundation/undoable.h"
#include "linked/trial.h"
#include "place/local_change.h"

namespace {

using bodies = std::vector<HXL3_g_node*>;

constexpr std::size_t most_movers = HXL3_many;

bool is_among(const bodies& all, const HXL3_g_node& body) { return std::ranges::count(all, &body) > 0; }
// To the radius that it has to have.
bool has_grown(const HXL3_g_node* body) { return body->geometry->current_value() != 0.0; }
// What is held has no other place.
bool could_stay(const HXL3_g_node* body) {
  return body->status.current != HXL3_G_WELL_DEFINED && body->solve_state != HXL3_solve_state::held;
}

class few_movers : HXL3_driver_part {
 public:
  few_movers(HXL3_idimension_system& system, HXL3_linked_bodies& moved)
      : HXL3_driver_part(system), moved_(moved), size_(HXL3_size_of(node_lists_.bounding_box)) {}

  void run() {
    while (find_movers() && (has_begun_ || are_few_asked()) && find_fewer()) has_begun_ = true;
  }

 private:
  static constexpr std::size_t few = 3, most_groups = 4, most_others = 6;  // else it takes too long

  bool find_movers() {
    movers_.clear(), groups_.clear();
    for (HXL3_g_node* body : moved_.bodies) {
      const HXL3_transform_3d motion = body->geometry->current_transform(), back = motion.inverse();
      if (motion.is_identity()) continue;
      movers_.push_back(body);
      const auto group = std::ranges::find_if(groups_, [&back](const bodies& each) {
        return (each.front()->geometry->current_transform() * back).is_identity();
      });
      group == groups_.end() ? groups_.push_back({body}) : group->push_back(body);
      if (groups_.size() > most_groups) return false;
    }
    return movers_.size() > 1 && movers_.size() <= most_movers && std::ranges::any_of(movers_, could_stay);
  }
  // Else the model was only drawn somewhere.
  bool are_few_asked() const {
    const HXL3_as_drawn view;
    const std::size_t asked = find_unmet().size();
    return asked <= few && 2 * asked <= moved_.constraints.size();
  }
  std::vector<HXL3_d_node*> find_unmet() const {  // or, of many, a few more
    std::vector<HXL3_d_node*> unmet;
    for (HXL3_d_node* d : moved_.constraints) {
      if (!d->between_known && !d->is_satisfied() && std::ranges::count(unmet, d) == 0) unmet.push_back(d);
      if (unmet.size() > few) break;
    }
    return unmet;
  }

  // All who have moved stay, and others go instead; or else those of them who went as one.
  bool find_fewer() {
    return go_without(movers_) ||
           (groups_.size() > 1 &&
            std::ranges::any_of(groups_, [this](const bodies& staying) { return go_without(staying); }));
  }
  bool go_without(const bodies& staying) {
    const double most = (1.0 + HXL3_slight) * way_of(movers_);
    bodies going;
    std::ranges::copy_if(movers_, std::back_inserter(going),
                         [&](const HXL3_g_node* body) { return !is_among(staying, *body); });
    const bool do_others_go = going.empty();
    HXL3_trial fewer(moved_);
    for (HXL3_g_node* body : staying) body->geometry->clear_change();
    HXL3_let_members_follow(staying);
    const std::vector<HXL3_d_node*> unmet = find_unmet();
    // A turned joint carries all that hangs on it.
    if (unmet.size() > few || (do_others_go && std::ranges::any_of(unmet, &HXL3_d_node::is_angle_like)))
      return false;
    std::size_t others = 0;
    const auto goes = [&](HXL3_g_node& body) {
      if (has_grown(&body) ||
          (do_others_go ? is_among(staying, body) || ++others > most_others : !is_among(going, body)))
        return false;
      present_step_.bring_body(body);
      return true;
    };
    const auto counts = [](HXL3_d_node&) { return true; };
    const auto corrected = HXL3_correct_nearby(unmet, goes, counts, size_, most);
    if (!corrected) return false;
    if (do_others_go) going = *corrected;
    if (!fewer.keep(going.size() < movers_.size() && way_of(going) < most)) {
      for (HXL3_g_node* body : *corrected) body->geometry->clear_change();
      HXL3_let_members_follow(*corrected);
      return false;
    }
    for (HXL3_g_node* body : going)
      if (!is_among(moved_.bodies, *body)) moved_.add_with_constraints(*body);
    return true;
  }

  double way_of(const bodies& all) const { return HXL3_total_motion(all, size_); }

  HXL3_linked_bodies& moved_;
  const double size_;
  bodies movers_;               // those that have really moved
  std::vector<bodies> groups_;  // of those that went as one
  bool has_begun_ = false;
};

}  // namespace

void HXL3_make_motion_sparse(HXL3_idimension_system& system, const std::vector<HXL3_g_node*>& bodies) {
  if (std::ranges::none_of(bodies, could_stay)) return;
  HXL3_linked_bodies moved;
  for (HXL3_g_node* body : bodies) {
    if (body->geometry->current_transform().is_identity()) continue;
    if (moved.bodies.size() == most_movers) return;
    moved.add_with_constraints(*body);
  }
  HXL3_make_motion_sparse(system, moved);
}

void HXL3_make_motion_sparse(HXL3_idimension_system& system, HXL3_linked_bodies& moved) {
  if (!moved.can_be_placed() || std::ranges::any_of(moved.bodies, has_grown)) return;
  few_movers(system, moved).run();
}
