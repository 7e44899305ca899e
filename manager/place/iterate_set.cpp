/*
 * Moves a rigid set as a single unknown until the constraints between its members and other
 * geometry are met. The constructor gathers these constraints with their sides, and the geometry
 * at their far ends. Placing descends from the present place, then again with senses forgotten,
 * and at last from turned places. A trial solves once without committing and accepts only
 * independent constraints.
 */
#include "place/iterate_set.h"

#include <algorithm>
#include <array>

#include "foundation/bounding_box.h"
#include "linked/kept_sides.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "numeric/iteration.h"
#include "numeric/rank.h"
#include "numeric/row_assembly.h"

namespace {

class set_iteration {
 public:
  explicit set_iteration(HXL3_set_g_node& set) : set_(set) {
    HXL3_bounding_box box;
    for (const HXL3_si_node& entry : HXL3_live_entries(set.member_list)) {
      entry.member.geometry->bounding_box(box);
      if (entry.loose) continue;
      for (HXL3_h_node& half : HXL3_open_h_nodes(entry.member)) {
        // Both ends move together, so placing the set can't change such a constraint.
        if (half.d_node().common_rigid_set()) continue;
        constraints_.push_back(&half.d_node());
        sides_.keep(half.d_node());
        ends_.push_back(half.partner()->owner());
        ends_.back()->geometry->bounding_box(box);
      }
    }
    size_ = HXL3_size_of(box);
  }

  // Runs after success too, so the sides chosen during a search last no longer than this object. A
  // copy would restore them a second time.
  ~set_iteration() { sides_.restore(); }
  set_iteration(const set_iteration&) = delete;
  set_iteration& operator=(const set_iteration&) = delete;

  bool run() {
    const HXL3_transform_3d start = set_.geometry->current_transform();
    if (solve_from(start)) return true;
    // The turned starts are built around where the first descents ended, not around the first
    // place.
    const HXL3_transform_3d nearest = set_.geometry->current_transform();
    HXL3_forgotten_senses any_way_round;
    for (const HXL3_si_node& entry : set_.member_list) any_way_round.forget(*entry.member.geometry);
    // With nothing forgotten, this search would have no more freedom than the first one.
    if (!any_way_round.are_none() && solve_from(start)) return true;
    for (const HXL3_transform_3d& turned : turned_round(nearest))
      if (solve_from(turned, true)) return true;
    move_to(start);
    return false;
  }

  std::optional<double> try_here() const {
    if (!may_wait()) return {};
    HXL3_equation_system system(size_);
    add_equations(system);
    const int count = static_cast<int>(system.equations().size());
    // More equations than freedoms must depend on each other. Otherwise the rank decides: 4
    // equations of rank 3 contain a dependent one, and the trial fails.
    if (count > set_.dof_count()) return {};
    HXL3_normal_equations normal(system);
    if (HXL3_iterate(system, normal) != HXL3_iteration_end::solved) return {};
    if (HXL3_rank_of(system, normal) < count) return {};
    return HXL3_conditioning(system);
  }

 private:
  // Until the others are in place. A third geometry or a variable may need the set before that.
  bool may_wait() const {
    const auto concerns_others = [](HXL3_v_node* constraint) {
      const HXL3_d_node& d = *constraint->as_d_node();
      return d.is_star() || d.is_dependence();
    };
    const auto is_driven = [](HXL3_v_node* constraint) { return constraint->variable_link != nullptr; };
    return !constraints_.empty() && std::ranges::none_of(constraints_, concerns_others) &&
           std::ranges::count_if(constraints_, is_driven) < 2;
  }

  void add_equations(HXL3_equation_system& system) const {
    system.add_unknown(set_);
    HXL3_add_rows(system, constraints_);
  }

  void move_to(const HXL3_transform_3d& place) {
    set_.geometry->set_transform(place);
    set_.rebase_free_members();
  }

  // Where it gets stuck, other sides and senses may be nearer than those that it started with. Another start
  // has its own.
  bool solve_from(const HXL3_transform_3d& place, bool is_other_start = false) {
    const int most_attempts = is_other_start ? 2 : 4;
    move_to(place);
    for (int i = 0; i < most_attempts; ++i) {
      const bool is_new = (i > 0 || is_other_start) && sides_.update();
      // Without changed sides, another descent would only go on where the last one got stuck. A
      // turned start updates its sides before its first descent, while the original start first
      // tries those it has.
      if (i > 0 && !is_new) break;
      if (descend(is_other_start ? HXL3_descend : HXL3_iterate)) return true;
    }
    return false;
  }

  bool descend(HXL3_iteration_end (*iterate)(HXL3_equation_system&, HXL3_normal_equations&)) {
    HXL3_equation_system system(size_);
    add_equations(system);
    HXL3_normal_equations normal(system);
    const HXL3_iteration_end end = iterate(system, normal);
    // A stuck descent is committed as well, since the next attempt updates the sides and goes on
    // from there.
    if (end == HXL3_iteration_end::undefined) return false;
    system.commit();
    set_.rebase_free_members();
    return end == HXL3_iteration_end::solved && std::ranges::all_of(constraints_, &HXL3_v_node::is_met);
  }

  // By half and quarter turns about the directions of what the set hangs on.
  std::vector<HXL3_transform_3d> turned_round(const HXL3_transform_3d& place) const {
    std::array<HXL3_dir_3d, 3> axes = {HXL3_dir_3d::z_axis(), HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis()};
    bool has_first = false;
    for (const HXL3_g_node* end : ends_) {
      if (!end->geometry->has_direction()) continue;
      const HXL3_dir_3d direction = end->geometry->direction();
      if (!has_first) {
        axes[0] = direction;
        complete_frame(axes[0], axes[1], axes[2]);
        has_first = true;
      } else if (!parallel(direction, axes[0])) {
        // With directions z and (0, 1, 1), the axes become z, -x and -y: the common normal second,
        // then the one perpendicular to both.
        axes[1] = unit(cross(axes[0], direction));
        axes[2] = unit(cross(axes[0], axes[1]));
        break;
      }
    }
    // The centroid belongs to the present place, which may differ from the given one. If the set
    // is shifted by 5 along x and the place is the identity, a centroid at x = 7 is carried to 2.
    const HXL3_transform_3d from_here = place * set_.geometry->current_transform().inverse();
    const HXL3_vec_3d centre = from_here.apply_to_point(set_.centroid());
    std::vector<HXL3_transform_3d> result;
    // Half turns come first, then quarter turns each way: nine starts about three axes.
    for (const auto& [sine, cosine] : {std::pair(0.0, -1.0), {1.0, 0.0}, {-1.0, 0.0}})
      for (const HXL3_dir_3d& axis : axes)
        result.push_back(HXL3_transform_3d::rotation_about(centre, axis, sine, cosine) * place);
    return result;
  }

  HXL3_set_g_node& set_;
  std::vector<HXL3_v_node*> constraints_;
  HXL3_kept_sides sides_;
  std::vector<const HXL3_g_node*> ends_;
  double size_ = 0.0;
};

}  // namespace

bool HXL3_place_set_by_iteration(HXL3_set_g_node& set) { return set_iteration(set).run(); }

namespace {

// They can't all be independent of each other.
bool has_more_constraints_than_motions(const HXL3_set_g_node& set) {
  int count = 0;
  for (const HXL3_g_node& member : HXL3_members_to_place(set))
    for (const HXL3_h_node& half : HXL3_open_h_nodes(member)) count += !half.d_node().common_rigid_set();
  // A rigid body has three shifts and three turns. Counting first spares a hopeless trial its
  // equation system.
  return count > 6;
}

}  // namespace

std::optional<double> HXL3_try_set_by_iteration(HXL3_set_g_node& set) {
  if (has_more_constraints_than_motions(set)) return {};
  return set_iteration(set).try_here();
}
