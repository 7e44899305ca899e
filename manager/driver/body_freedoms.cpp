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
#include "preproc/joint_sequence.h"
#include "preproc/preproc.h"

// How a rigid set can still move. Its constraints allow a space of instantaneous motions. The reported
// rotations and translations are a basis of this space, with as many finite motions as possible.
//
// A motion is finite when the set can continue it about the same axis or in the same direction. This axis
// either stays in space, like the pin on which an arm turns, or moves with the set, like the pin at the other
// end of the arm.

namespace {

using motion = HXL3_small_motion;
using space = HXL3_motion_space;

// Motions of length 1 that differ by less are one. Rounding errors are far smaller, and a difference that a
// user could see is far larger.
constexpr double tolerance = 1e-5;

space space_of(std::initializer_list<motion> motions) { return space({motions.begin(), motions.size()}); }

const HXL3_dir_3d x = HXL3_dir_3d::x_axis(), y = HXL3_dir_3d::y_axis(), z = HXL3_dir_3d::z_axis();

// Motions are seen from the middle of the set. Their rotations are lengths on a circle of this radius.
struct viewpoint {
  HXL3_vec_3d middle;
  double radius;

  motion rotation_about(const HXL3_vec_3d& point, const HXL3_vec_3d& axis) const {
    return {radius * axis, cross(axis, middle - point)};
  }
  // The point of the axis of a rotation that is nearest to the origin.
  HXL3_vec_3d axis_point(const motion& m) const {
    const HXL3_dir_3d axis = unit(m.rotation);
    const HXL3_vec_3d at = middle + radius / length(m.rotation) * cross(axis, m.translation);
    return at - dot(at, axis) * axis;
  }

  // Motions that map all of this geometry onto itself.
  space symmetries_of(const std::vector<HXL3_g_node*>& members) const {
    HXL3_locus in_place;
    for (const HXL3_g_node* member : members) in_place.reduce(*member->geometry);
    const HXL3_dir_3d along = in_place.direction();
    HXL3_dir_3d across1, across2;
    complete_frame(along, across1, across2);
    const auto turn = [&](const HXL3_dir_3d& axis) { return rotation_about(in_place.position(), axis); };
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

// The motions of a set as the application wants them.
class freedom_report {
 public:
  freedom_report(const viewpoint& from, const space& free, const std::array<space, 2>& finite,
                 double finite_tolerance, const space& symmetries)
      : from_(from),
        free_(free),
        finite_(finite),
        finite_tolerance_(finite_tolerance),
        symmetries_(symmetries) {
    translations_ = free.translations().orthogonal_to(symmetries.translations());
    rotation_count_ = free.freedoms() - symmetries.freedoms() - translations_.freedoms();
    if (rotation_count_ == 3)
      find_centre();
    else
      find_axes();
  }

  void write(HXL3_freedoms& f) const {
    write_translations(f);
    if (rotation_count_ == 3) {
      const HXL3_dof_status kind = !is_centre_finite_         ? HXL3_DOF_INSTANTANEOUS
                                   : translations_.is_empty() ? HXL3_DOF_STATIC
                                                              : HXL3_DOF_FREE;
      (is_centre_finite_ ? f.finite_rotations : f.instantaneous_rotations) = 3;
      write(f.rotation_point_1, kind, centre_);
      return;
    }
    const std::array points{&f.rotation_point_1, &f.rotation_point_2};
    const std::array axes{&f.rotation_axis_1, &f.rotation_axis_2};
    for (std::size_t i = 0; i < axes_.size(); ++i) {
      const HXL3_dir_3d axis = unit(axes_[i].rotation);
      const bool persists = is_finite(axes_[i]);
      const HXL3_dof_status kind = !persists              ? HXL3_DOF_INSTANTANEOUS
                                   : stays_in_place(axis) ? HXL3_DOF_STATIC
                                                          : HXL3_DOF_FREE;
      ++(persists ? f.finite_rotations : f.instantaneous_rotations);
      write(*points[i], kind, from_.axis_point(axes_[i]));
      write(*axes[i], kind, oriented(axis));
    }
  }

 private:
  // --- Translations ---

  void write_translations(HXL3_freedoms& f) const {
    const auto write_direction = [&](HXL3_freedom& freedom, const HXL3_dir_3d& d) {
      const bool persists = is_finite({{}, d});
      ++(persists ? f.finite_translations : f.instantaneous_translations);
      write(freedom,
            !persists      ? HXL3_DOF_INSTANTANEOUS
            : is_turned(d) ? HXL3_DOF_FREE
                           : HXL3_DOF_STATIC,
            oriented(d));
    };
    const auto& basis = translations_.basis();
    switch (translations_.freedoms()) {
      case 1: write_direction(f.translation_1, unit(basis[0].translation)); break;
      case 2: {
        const HXL3_dir_3d normal = unit(cross(basis[0].translation, basis[1].translation));
        const bool persists = are_finite(translations_);
        for (const space& each : finite_)
          if (const space line = translations_.intersection_with(each, finite_tolerance_);
              !persists && line.freedoms() == 1) {
            write_direction(f.translation_1, unit(line.basis()[0].translation));
            write_direction(f.translation_2, unit(cross(line.basis()[0].translation, normal)));
            return;
          }
        (persists ? f.finite_translations : f.instantaneous_translations) = 2;
        write(f.translation_1,
              !persists           ? HXL3_DOF_INSTANTANEOUS_NORMAL
              : is_turned(normal) ? HXL3_DOF_FREE_NORMAL
                                  : HXL3_DOF_STATIC_NORMAL,
              oriented(normal));
        break;
      }
      case 3: (are_finite(translations_) ? f.finite_translations : f.instantaneous_translations) = 3; break;
      default: break;
    }
  }

  // --- Rotations ---

  // First the finite ones, and of these the ones that rotate the most relative to their translation.
  void find_axes() {
    std::vector<motion> known;
    for (const motion& each : symmetries_.basis()) known.push_back({each.rotation, {}});
    while (std::ssize(axes_) < rotation_count_) {
      const space directions(known, tolerance);
      const auto turn_beside = [&directions](const motion& m) {
        const motion turn{m.rotation, {}};
        return turn - directions.project(turn);
      };
      motion found;
      for (const space* among : {&finite_[0], &finite_[1], &free_}) {
        found = among->most_changed_by(turn_beside);
        if (length(turn_beside(found)) > finite_tolerance_) break;
      }
      axes_.push_back(found);
      known.push_back({1.0 / length(found.rotation) * found.rotation, {}});
    }
  }

  // The point about which the set turns in all directions: that of finite rotations, if there is any.
  void find_centre() {
    for (const space* among : {&finite_[0], &finite_[1], &free_}) {
      centre_ = next_centre(*among);
      const space turns = space_of({from_.rotation_about(centre_, x), from_.rotation_about(centre_, y),
                                    from_.rotation_about(centre_, z)});
      is_centre_finite_ = are_finite(turns);
      if (is_centre_finite_) break;
    }
  }

  // The rotations about this point are the closest to the space, by least squares. Of several such points,
  // the one nearest to the middle.
  HXL3_vec_3d next_centre(const space& among) const {
    HXL3_dense_matrix slopes(18, 3);
    HXL3_dense_vector residuals(18);
    int row = 0;
    const auto enter = [&](const motion& m, auto number_in) {
      const motion leading_out = m - among.project(m);
      int i = row;
      for (const HXL3_vec_3d& v : {leading_out.rotation, leading_out.translation})
        for (const double part : {v.x, v.y, v.z}) number_in(i++) = part;
    };
    for (const HXL3_dir_3d& axis : {x, y, z}) {
      enter({from_.radius * axis, {}}, [&](int i) -> double& { return residuals.at(i); });
      for (int column = 0; const HXL3_dir_3d& along : {x, y, z}) {
        enter({{}, cross(along, axis)}, [&](int i) -> double& { return slopes.at(i, column); });
        ++column;
      }
      row += 6;
    }
    HXL3_svd svd;
    HXL3_svd_decompose(slopes, svd);
    for (double& value : svd.values)
      if (value < tolerance) value = 0.0;
    const HXL3_dense_vector offset = HXL3_svd_back_substitute(svd, residuals);
    return from_.middle + HXL3_vec_3d(offset.at(0), offset.at(1), offset.at(2));
  }

  // --- Which motions are finite ---

  bool is_finite(const motion& m) const {
    return std::ranges::any_of(finite_, [&](const space& s) { return s.contains(m, finite_tolerance_); });
  }
  // All of them in the same way: in space, or with the set.
  bool are_finite(const space& motions) const {
    return std::ranges::any_of(finite_, [&](const space& s) {
      return std::ranges::all_of(motions.basis(),
                                 [&](const motion& m) { return s.contains(m, finite_tolerance_); });
    });
  }

  // --- Whether the other freedoms of the set move an axis or a direction ---

  bool stays_in_place(const HXL3_dir_3d& axis) const {
    return rotation_count_ == 1 &&
           (translations_.is_empty() ||
            (translations_.freedoms() == 1 && is_along(axis, translations_.basis()[0].translation)));
  }
  bool is_turned(const HXL3_dir_3d& d) const {
    return rotation_count_ == 3 || std::ranges::any_of(axes_, [&d](const motion& m) {
             return !is_along(d, m.rotation / length(m.rotation));
           });
  }
  static bool is_along(const HXL3_vec_3d& a, const HXL3_vec_3d& b) { return length(cross(a, b)) < tolerance; }

  // --- Writing ---

  static void write(HXL3_freedom& freedom, HXL3_dof_status kind, const HXL3_vec_3d& v) {
    freedom = {kind, {v.x + 0.0, v.y + 0.0, v.z + 0.0}};  // no -0
  }
  // Of both senses always the same one. No usual direction is perpendicular to this vector.
  static HXL3_dir_3d oriented(const HXL3_dir_3d& d) {
    return dot(d, HXL3_vec_3d(7.498, 8.569, 5.3196)) < 0.0 ? -d : d;
  }

  const viewpoint from_;
  const space free_;
  const std::array<space, 2> finite_;  // whose axes move with the set, and whose axes stay in space
  const double finite_tolerance_;
  const space symmetries_;
  space translations_;
  int rotation_count_;
  std::vector<motion> axes_;  // when it turns about one or two
  HXL3_vec_3d centre_;        // when it turns in all directions
  bool is_centre_finite_ = false;
};

// As the application gave them: evaluations may have merged others into the set, or it into another one.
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
  // Redundant constraints may be as inexact as the resolution, and would hold the set.
  const HXL3_implied implied = HXL3_current_preproc().find_implied(linked.as_bodies());
  std::erase_if(linked.constraints, [&implied](HXL3_v_node* v) {
    return implied.contains(v) && !v->as_d_node()->is_purely_angular();
  });
  const HXL3_vec_3d middle = middle_of(members);
  const auto report = [&](const viewpoint& from, const space& free, const std::array<space, 2>& finite,
                          double finite_tolerance) {
    const space symmetries = set->geometry->dof_of_set_is_6() ? space() : from.symmetries_of(members);
    freedom_report(from, free, finite, finite_tolerance, symmetries).write(*freedoms);
    return HXL3_DOF_SUCCEED;
  };
  const double size = linked.size();
  if (const auto all = HXL3_find_lasting_motions(body, linked, middle, size))
    return report({middle, size}, *all, {*all, *all}, tolerance);

  linked.stay_on_sides();
  HXL3_mobility mobility(linked, size);
  if (!mobility.is_defined()) return HXL3_DOF_UNKNOWN;
  const auto seen_from_middle = [offset = middle - body.centroid(),
                                 radius = mobility.radius()](const space& s) {
    return s.image_under([&](const motion& m) {
      return motion{m.rotation, m.translation + cross(m.rotation, offset) / radius};
    });
  };
  const auto [now, in_space, in_set, finite_tolerance] = mobility.motions_of(body);
  return report({middle, mobility.radius()}, seen_from_middle(now),
                {seen_from_middle(in_set), seen_from_middle(in_space)}, finite_tolerance);
}
