#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "driver/idimension_system.h"
#include "foundation/singular_values.h"
#include "interface/hxl3.h"
#include "linked/mobility.h"
#include "model/locus.h"
#include "nodes/set_g_node.h"
#include "order/construction_plan.h"
#include "preproc/lasting_motions.h"

// How a rigid set can still move. All that its constraints allow where it stands is a space of small motions.
// Out of these come the turns and shifts that tell the user the most: those that last.
//
// A motion lasts when the set can go on with it, about the same axis or in the same direction. Either that
// stays where it is in space, like the pin on which an arm turns, or it goes with the set, like the pin at
// the other end of the arm.

namespace {

using motion = HXL3_small_motion;
using space = HXL3_motion_space;

constexpr double apart = 1e-5;  // two motions that differ by more

space space_of(std::initializer_list<motion> motions) { return space({motions.begin(), motions.size()}); }

const HXL3_dir_3d x = HXL3_dir_3d::x_axis(), y = HXL3_dir_3d::y_axis(), z = HXL3_dir_3d::z_axis();

// The view from the middle of a set. Turns are counted as lengths on a circle of this radius.
struct viewpoint {
  HXL3_vec_3d middle;
  double radius;

  motion turn_about(const HXL3_vec_3d& point, const HXL3_vec_3d& axis) const {
    return {radius * axis, cross(axis, middle - point)};
  }
  // On the axis of a motion that turns, next to the origin.
  HXL3_vec_3d axis_point(const motion& m) const {
    const HXL3_dir_3d axis = unit(m.turn);
    const HXL3_vec_3d at = middle + radius / length(m.turn) * cross(axis, m.shift);
    return at - dot(at, axis) * axis;
  }

  // Those that move none of these.
  space free_motion_of_geometries(const std::vector<HXL3_g_node*>& members) const {
    HXL3_locus in_place;
    for (const HXL3_g_node* member : members) in_place.reduce(*member->geometry);
    const HXL3_dir_3d along = in_place.direction();
    HXL3_dir_3d across1, across2;
    complete_frame(along, across1, across2);
    const auto turn = [&](const HXL3_dir_3d& axis) { return turn_about(in_place.position(), axis); };
    switch (in_place.kind()) {
      case HXL3_locus_kind::point: return space_of({turn(x), turn(y), turn(z)});
      case HXL3_locus_kind::line: return space_of({turn(along), {{}, along}});
      case HXL3_locus_kind::circle: return space_of({turn(along)});
      case HXL3_locus_kind::plane: return space_of({turn(along), {{}, across1}, {{}, across2}});
      case HXL3_locus_kind::sweep: return space_of({{{}, along}});
      case HXL3_locus_kind::none: return space_of({{x, {}}, {y, {}}, {z, {}}, {{}, x}, {{}, y}, {{}, z}});
      default: return {};
    }
  }
};

// Tells the motions of a set as the application wants to hear them.
class freedom_report {
 public:
  freedom_report(const viewpoint& from, const space& free, const std::array<space, 2>& lasting,
                 double lasting_apart, const space& idle)
      : from_(from), free_(free), lasting_(lasting), lasting_apart_(lasting_apart), idle_(idle) {
    shifts_ = free.translations().at_right_angles_to(idle.translations());
    turn_count_ = free.freedoms() - idle.freedoms() - shifts_.freedoms();
    if (turn_count_ == 3)
      find_centre();
    else
      find_axes();
  }

  void write(HXL3_freedoms& f) const {
    write_shifts(f);
    if (turn_count_ == 3) {
      const HXL3_dof_status kind = !is_centre_lasting_  ? HXL3_DOF_INSTANTANEOUS
                                   : shifts_.is_empty() ? HXL3_DOF_STATIC
                                                        : HXL3_DOF_FREE;
      (is_centre_lasting_ ? f.finite_rotations : f.instantaneous_rotations) = 3;
      tell(f.rotation_point_1, kind, centre_);
      return;
    }
    const std::array points{&f.rotation_point_1, &f.rotation_point_2};
    const std::array axes{&f.rotation_axis_1, &f.rotation_axis_2};
    for (std::size_t i = 0; i < axes_.size(); ++i) {
      const HXL3_dir_3d axis = unit(axes_[i].turn);
      const bool does_last = lasts(axes_[i]);
      const HXL3_dof_status kind = !does_last             ? HXL3_DOF_INSTANTANEOUS
                                   : stays_in_place(axis) ? HXL3_DOF_STATIC
                                                          : HXL3_DOF_FREE;
      ++(does_last ? f.finite_rotations : f.instantaneous_rotations);
      tell(*points[i], kind, from_.axis_point(axes_[i]));
      tell(*axes[i], kind, oriented(axis));
    }
  }

 private:
  // --- Shifts ---

  void write_shifts(HXL3_freedoms& f) const {
    const auto tell_direction = [&](HXL3_freedom& told, const HXL3_dir_3d& d) {
      const bool does_last = lasts({{}, d});
      ++(does_last ? f.finite_translations : f.instantaneous_translations);
      tell(told,
           !does_last     ? HXL3_DOF_INSTANTANEOUS
           : is_turned(d) ? HXL3_DOF_FREE
                          : HXL3_DOF_STATIC,
           oriented(d));
    };
    const auto& basis = shifts_.basis();
    switch (shifts_.freedoms()) {
      case 1: tell_direction(f.translation_1, unit(basis[0].shift)); break;
      case 2: {
        const HXL3_dir_3d normal = unit(cross(basis[0].shift, basis[1].shift));
        const bool does_last = last(shifts_);
        for (const space& each : lasting_)
          if (const space line = shifts_.common_with(each, lasting_apart_);
              !does_last && line.freedoms() == 1) {
            tell_direction(f.translation_1, unit(line.basis()[0].shift));
            tell_direction(f.translation_2, unit(cross(line.basis()[0].shift, normal)));
            return;
          }
        (does_last ? f.finite_translations : f.instantaneous_translations) = 2;
        tell(f.translation_1,
             !does_last          ? HXL3_DOF_INSTANTANEOUS_NORMAL
             : is_turned(normal) ? HXL3_DOF_FREE_NORMAL
                                 : HXL3_DOF_STATIC_NORMAL,
             oriented(normal));
        break;
      }
      case 3: (last(shifts_) ? f.finite_translations : f.instantaneous_translations) = 3; break;
      default: break;
    }
  }

  // --- Turns ---

  // First those that last, and of these the ones that turn the most for the way that they make.
  void find_axes() {
    std::vector<motion> known;
    for (const motion& each : idle_.basis()) known.push_back({each.turn, {}});
    while (std::ssize(axes_) < turn_count_) {
      const space directions(known, apart);
      const auto turn_beside = [&directions](const motion& m) {
        const motion turn{m.turn, {}};
        return turn - directions.part_within(turn);
      };
      motion found;
      for (const space* among : {&lasting_[0], &lasting_[1], &free_}) {
        found = among->longest_under(turn_beside);
        if (length(turn_beside(found)) > lasting_apart_) break;
      }
      axes_.push_back(found);
      known.push_back({1.0 / length(found.turn) * found.turn, {}});
    }
  }

  // The point about which it turns in all directions: one that lasts, if there is any.
  void find_centre() {
    for (const space* among : {&lasting_[0], &lasting_[1], &free_}) {
      centre_ = next_centre(*among);
      const space turns = space_of(
          {from_.turn_about(centre_, x), from_.turn_about(centre_, y), from_.turn_about(centre_, z)});
      is_centre_lasting_ = last(turns);
      if (is_centre_lasting_) break;
    }
  }

  // Of all points, the one next to the middle about which the fewest turns lead out of the space.
  HXL3_vec_3d next_centre(const space& among) const {
    HXL3_dense_matrix slopes(18, 3);
    HXL3_dense_vector residuals(18);
    int row = 0;
    const auto enter = [&](const motion& m, auto number_in) {
      const motion leading_out = m - among.part_within(m);
      int i = row;
      for (const HXL3_vec_3d& v : {leading_out.turn, leading_out.shift})
        for (const double part : {v.x, v.y, v.z}) number_in(i++) = part;
    };
    for (const HXL3_dir_3d& axis : {x, y, z}) {
      enter({from_.radius * axis, {}}, [&](int i) -> double& { return residuals.at(i); });
      for (int column = 0; const HXL3_dir_3d& way : {x, y, z}) {
        enter({{}, cross(way, axis)}, [&](int i) -> double& { return slopes.at(i, column); });
        ++column;
      }
      row += 6;
    }
    HXL3_svd svd;
    HXL3_svd_decompose(slopes, svd);
    for (double& value : svd.values)
      if (value < apart) value = 0.0;
    const HXL3_dense_vector way = HXL3_svd_back_substitute(svd, residuals);
    return from_.middle + HXL3_vec_3d(way.at(0), way.at(1), way.at(2));
  }

  // --- What lasts ---

  bool lasts(const motion& m) const {
    return std::ranges::any_of(lasting_, [&](const space& s) { return s.contains(m, lasting_apart_); });
  }
  // In the same way.
  bool last(const space& motions) const {
    return std::ranges::any_of(lasting_, [&](const space& s) {
      return std::ranges::all_of(motions.basis(),
                                 [&](const motion& m) { return s.contains(m, lasting_apart_); });
    });
  }

  // --- What the other freedoms of the set do to an axis or a direction ---

  bool stays_in_place(const HXL3_dir_3d& axis) const {
    return turn_count_ == 1 &&
           (shifts_.is_empty() || (shifts_.freedoms() == 1 && is_along(axis, shifts_.basis()[0].shift)));
  }
  bool is_turned(const HXL3_dir_3d& d) const {
    return turn_count_ == 3 || std::ranges::any_of(axes_, [&d](const motion& m) {
             return !is_along(d, m.turn / length(m.turn));
           });
  }
  static bool is_along(const HXL3_vec_3d& a, const HXL3_vec_3d& b) { return length(cross(a, b)) < apart; }

  // --- Writing ---

  static void tell(HXL3_freedom& told, HXL3_dof_status kind, const HXL3_vec_3d& v) {
    told = {kind, {v.x + 0.0, v.y + 0.0, v.z + 0.0}};  // no -0
  }
  // Of the two senses always the same one.
  static HXL3_dir_3d oriented(const HXL3_dir_3d& d) {
    return dot(d, HXL3_vec_3d(7.498, 8.569, 5.3196)) < 0.0 ? -d : d;
  }

  const viewpoint from_;
  const space free_;
  const std::array<space, 2> lasting_;  // those that go with the set, and those that stay in space
  const double lasting_apart_;
  const space idle_;
  space shifts_;
  int turn_count_;
  std::vector<motion> axes_;  // when it turns about one or two
  HXL3_vec_3d centre_;        // when it turns in all directions
  bool is_centre_lasting_ = false;
};

// As the application knows them: others may have been merged into the set, or it into another one.
std::vector<HXL3_g_node*> given_members(const HXL3_set_g_node& set) {
  std::vector<HXL3_g_node*> members = set.own_members();
  std::erase_if(members,
                [&set](const HXL3_g_node* m) { return m->rigid_set() != &set || m->is_auxiliary(); });
  return members;
}

HXL3_vec_3d middle_of(const std::vector<HXL3_g_node*>& members) {
  HXL3_vec_3d sum;
  for (const HXL3_g_node* member : members) sum += member->geometry->position();
  return members.empty() ? sum : sum / static_cast<double>(members.size());
}

bool is_contradicted(const HXL3_g_node* g) {
  return g->status.current >= HXL3_G_OVER_DEFINED && g->status.current <= HXL3_G_NOT_CHANGED;
}

}  // namespace

HXL3_dof_result_status HXL3_enquiries::underdefined_dof(HXL3_g_node* g, HXL3_freedoms* freedoms) {
  const HXL3_timer timer("HXL3_idimension_system::underdefined_dof");
  HXL3_freedoms nowhere;
  if (!freedoms) freedoms = &nowhere;
  *freedoms = {};
  for (HXL3_freedom* direction : {&freedoms->rotation_axis_1, &freedoms->rotation_axis_2,
                                  &freedoms->translation_1, &freedoms->translation_2})
    direction->vector[2] = 1.0;
  if (system_.state != HXL3_driver_state::computed) return HXL3_DOF_NOT_EVALUATED;
  HXL3_set_g_node* set = g ? g->as_set_g_node() : nullptr;
  if (!set) return HXL3_DOF_UNKNOWN;
  if (set->is_fixed()) return HXL3_DOF_SUCCEED;
  const std::vector<HXL3_g_node*> members = given_members(*set);
  if (is_contradicted(set) || std::ranges::any_of(members, is_contradicted)) return HXL3_DOF_UNKNOWN;

  HXL3_set_g_node& body = *set;
  std::optional<HXL3_linked_nodes> leading = plan_.mobility_scope_of(body);
  HXL3_linked_nodes linked =
      leading ? std::move(*leading) : HXL3_find_linked_with(std::array{g}, node_lists_);
  const HXL3_vec_3d middle = middle_of(members);
  const auto tell = [&](const viewpoint& from, const space& free, const std::array<space, 2>& lasting,
                        double lasting_apart) {
    const space idle = set->geometry->dof_of_set_is_6() ? space() : from.free_motion_of_geometries(members);
    freedom_report(from, free, lasting, lasting_apart, idle).write(*freedoms);
    return HXL3_DOF_SUCCEED;
  };
  const double size = linked.size();
  if (const auto all = HXL3_find_lasting_motions(body, linked, middle, size))
    return tell({middle, size}, *all, {*all, *all}, apart);

  linked.stay_on_sides();
  HXL3_mobility mobility(linked, size);
  if (!mobility.is_defined()) return HXL3_DOF_UNKNOWN;
  const auto seen_from_middle = [way = middle - body.centroid(), radius = mobility.radius()](const space& s) {
    return s.seen_by([&](const motion& m) { return motion{m.turn, m.shift + cross(m.turn, way) / radius}; });
  };
  const auto [now, in_space, in_set, lasting_apart] = mobility.motions_of(body);
  return tell({middle, mobility.radius()}, seen_from_middle(now),
              {seen_from_middle(in_set), seen_from_middle(in_space)}, lasting_apart);
}
