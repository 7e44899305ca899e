#include "place/soft_references.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/minimisation.h"
#include "numeric/normal_equations.h"
#include "numeric/row_assembly.h"
#include "numeric/rows/goal_rows.h"
#include "numeric/subdiagram.h"
#include "values/ray_3d.h"

namespace {

class group_taken_back {
 public:
  explicit group_taken_back(const HXL3_linked_bodies& group) : group_(group), size_(group.size()) {
    std::ranges::copy_if(group.constraints, std::back_inserter(ties_), [](HXL3_d_node* d) {
      const auto is_known = [](HXL3_g_node* end) { return end && !HXL3_free_body_of(*end); };
      return std::ranges::any_of(HXL3_ends_of(*d), is_known);
    });
  }

  // Until nothing is left open.
  void run(std::span<HXL3_g_node* const> references) {
    for (HXL3_g_node* body : references) {
      bring(*body);
      const std::vector<HXL3_vec_3d> marks = marks_of(*body);
      standing_.insert(standing_.end(), marks.begin(), marks.end());
      if (do_marks_span()) return;
    }
  }

 private:
  // Points by which it can be seen where a body is.
  std::vector<HXL3_vec_3d> marks_of(HXL3_g_node& body) const {
    const HXL3_vec_3d centre = body.centroid();
    std::vector<HXL3_vec_3d> marks{centre};
    if (body.geometry->n_rotation_dof() == 0) return marks;
    if (body.geometry->has_direction())
      marks.push_back(centre + size_ * HXL3_ray_3d(*body.geometry).direction);
    else
      for (const HXL3_dir_3d& along : {HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis()})
        marks.push_back(centre + size_ * along);
    return marks;
  }
  // Then nothing can turn about them any more.
  bool do_marks_span() const {
    HXL3_vec_3d along;
    for (const HXL3_vec_3d& mark : standing_) {
      const HXL3_vec_3d to = mark - standing_.front();
      if (length(along) == 0.0)
        along = HXL3_is_zero_length(length(to)) ? along : unit(to);
      else if (!HXL3_is_zero_length(length(cross(along, to))))
        return true;
    }
    return false;
  }

  void bring(HXL3_g_node& reference) {
    const HXL3_transform_3d back = reference.geometry->current_transform().inverse();
    if (back.is_identity()) return;
    HXL3_transform_3d motion;
    {
      HXL3_subdiagram system(size_);
      HXL3_g_node& first = *group_.bodies.front();
      system.add_mover(first, HXL3_g_node_type::set);
      for (HXL3_g_node* body : group_.bodies)
        if (body != &first) system.add_follower(*body, first);
      const std::vector<HXL3_v_node*> rows(ties_.begin(), ties_.end());
      HXL3_build_rows_as_drawn(system, rows);
      for (const HXL3_vec_3d& mark : standing_)
        system.add_row<HXL3_held_row<HXL3_point_goal_row>>(first, mark, mark);
      for (const HXL3_vec_3d& mark : marks_of(reference))
        system.add_row<HXL3_point_goal_row>(first, mark, back.apply_to_point(mark));
      if (!system.evaluate()) return;
      HXL3_normal_equations normal(system);
      std::vector<char> turns(system.unknown_count());
      std::ranges::transform(system.unknown_kinds(), turns.begin(),
                             [](HXL3_unknown_kind kind) { return kind == HXL3_unknown_kind::rotation; });
      if (!HXL3_reach_goals(system, normal, turns) && !HXL3_reach_goals(system, normal))
        HXL3_minimise(system);
      motion = system.entry(first).body.place().motion();
    }
    HXL3_trial taken(group_);
    for (HXL3_g_node* body : group_.bodies) body->geometry->apply_current(motion);
    HXL3_let_members_follow(group_.bodies);
    taken.keep(std::ranges::all_of(ties_, &HXL3_d_node::is_satisfied));
  }

  const HXL3_linked_bodies& group_;
  const double size_;
  std::vector<HXL3_d_node*> ties_;     // to what is known
  std::vector<HXL3_vec_3d> standing_;  // of those that have been brought
};

}  // namespace

void HXL3_apply_soft_references(const HXL3_linked_bodies& group, std::span<HXL3_g_node* const> references) {
  group_taken_back(group).run(references);
}
