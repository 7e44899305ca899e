/*
 * Moves a group of bodies as one, to undo the motion of its references as far as constraints to
 * known geometry allow. The references take turns, and each leaves marks that later ones have to
 * hold, until the marks determine the group. Each motion is solved in a system of its own, then
 * tried on the bodies.
 */
#include "place/soft_references.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/minimisation.h"
#include "numeric/normal_equations.h"
#include "numeric/reach_goals.h"
#include "numeric/row_assembly.h"
#include "numeric/rows/goal_rows.h"
#include "numeric/subdiagram.h"
#include "values/ray_3d.h"

namespace {

class return_of_group {
 public:
  explicit return_of_group(const HXL3_linked_bodies& group) : group_(group), size_(group.size()) {
    // The group moves rigidly, so only constraints with an end outside the free bodies can be
    // broken by it.
    std::ranges::copy_if(group.constraints, std::back_inserter(to_known_), [](HXL3_d_node* d) {
      const auto is_known = [](HXL3_g_node* end) { return end && !HXL3_free_body_of(*end); };
      return std::ranges::any_of(HXL3_ends_of(*d), is_known);
    });
  }

  // Returns one reference after the other, until these determine the place of the group.
  void run(std::span<HXL3_g_node* const> references) {
    for (HXL3_g_node* body : references) {
      return_to_start(*body);
      // Read after the attempt, so these marks are where the reference stands now, even if its
      // return wasn't kept.
      const std::vector<HXL3_vec_3d> marks = marks_of(*body);
      placed_marks_.insert(placed_marks_.end(), marks.begin(), marks.end());
      if (is_determined()) return;
    }
  }

 private:
  // Points that determine its position.
  std::vector<HXL3_vec_3d> marks_of(HXL3_g_node& body) const {
    const HXL3_vec_3d centre = body.centroid();
    std::vector<HXL3_vec_3d> marks{centre};
    // What can't turn is determined by its centroid. A direction needs a second mark, and anything
    // else needs three that aren't collinear.
    if (body.geometry->n_rotation_dof() == 0) return marks;
    if (body.geometry->has_direction())
      marks.push_back(centre + size_ * HXL3_ray_3d(*body.geometry).direction);
    else
      for (const HXL3_dir_3d& along : {HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis()})
        marks.push_back(centre + size_ * along);
    return marks;
  }
  // Three points that aren't collinear determine the place of the group.
  bool is_determined() const {
    // Stays zero until a mark lies apart from the first. Being a unit vector then, its cross
    // product has the distance from that line as its length: after (0,0,0) and (10,0,0), the mark
    // (4,3,0) gives 3.
    HXL3_vec_3d along;
    for (const HXL3_vec_3d& mark : placed_marks_) {
      const HXL3_vec_3d to = mark - placed_marks_.front();
      if (length(along) == 0.0)
        along = HXL3_is_zero_length(length(to)) ? along : unit(to);
      else if (!HXL3_is_zero_length(length(cross(along, to))))
        return true;
    }
    return false;
  }

  void return_to_start(HXL3_g_node& reference) {
    const HXL3_transform_3d back = reference.geometry->current_transform().inverse();
    if (back.is_identity()) return;
    HXL3_transform_3d motion;
    {
      HXL3_subdiagram system(size_);
      HXL3_g_node& first = *group_.bodies.front();
      system.add_mover(first, HXL3_g_node_type::set);
      for (HXL3_g_node* body : group_.bodies)
        if (body != &first) system.add_follower(*body, first);
      const std::vector<HXL3_v_node*> rows(to_known_.begin(), to_known_.end());
      HXL3_build_rows_as_drawn(system, rows);
      // Marks of earlier references are held where they are, while those of this one have its
      // start as their goal.
      for (const HXL3_vec_3d& mark : placed_marks_)
        system.add_row<HXL3_held_row<HXL3_point_goal_row>>(first, mark, mark);
      for (const HXL3_vec_3d& mark : marks_of(reference))
        system.add_row<HXL3_point_goal_row>(first, mark, back.apply_to_point(mark));
      if (!system.evaluate()) return;
      HXL3_normal_equations normal(system);
      std::vector<char> rotations(system.unknown_count());
      std::ranges::transform(system.unknown_kinds(), rotations.begin(),
                             [](HXL3_unknown_kind kind) { return kind == HXL3_unknown_kind::rotation; });
      // Without the flags for rotations if the first attempt fails, and by minimisation last. Its
      // outcome isn't tested here, since the trial below decides.
      if (!HXL3_reach_goals(system, normal, rotations) && !HXL3_reach_goals(system, normal))
        HXL3_minimise(system);
      motion = system.entry(first).body.place().motion();
    }
    HXL3_trial returned(group_);
    for (HXL3_g_node* body : group_.bodies) body->geometry->apply_current(motion);
    HXL3_let_members_follow(group_.bodies);
    // Tested on the moved geometry, so bodies and members have to move first. Without constraints
    // to known geometry, this is true and the motion stays.
    returned.keep(std::ranges::all_of(to_known_, &HXL3_d_node::is_satisfied));
  }

  const HXL3_linked_bodies& group_;
  const double size_;
  std::vector<HXL3_d_node*> to_known_;     // to known geometry
  std::vector<HXL3_vec_3d> placed_marks_;  // of references that have returned
};

}  // namespace

void HXL3_apply_soft_references(const HXL3_linked_bodies& group, std::span<HXL3_g_node* const> references) {
  return_of_group(group).run(references);
}
