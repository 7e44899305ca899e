#include "numeric/rows/symmetry_row.h"

#include <algorithm>

#include "nodes/dimensions/d_node.h"
#include "numeric/rows/lean.h"
#include "values/pla_3d.h"

namespace {

// A rotation about its own axis changes only an ellipse.
int direction_count(const HXL3_geometry& mirrored) {
  return std::min(mirrored.n_rotation_dof(), mirrored.declared_kind() == HXL3_g_node_type::ellipse ? 3 : 2);
}

HXL3_vec_3d mirror(const HXL3_vec_3d& v, const HXL3_dir_3d& normal) {
  return v - 2.0 * dot(v, normal) * normal;
}

}  // namespace

// As the application specifies, otherwise as drawn. A free plane will come to lie between two circles, so its
// normal is taken from their centres.
bool HXL3_symmetry_row::shall_be_opposite(const HXL3_d_node& symmetry) {
  const HXL3_geometry &first = *symmetry.g_node_1()->geometry, &second = *symmetry.g_node_2()->geometry;
  // A cone opens in one direction only.
  if (first.declared_kind() == HXL3_g_node_type::cone) return false;
  if (const HXL3_alignment asked = symmetry.symmetry_sign()) return asked == HXL3_ALIGNMENT_ANTI_ALIGN;
  HXL3_g_node& plane = *symmetry.symmetry_plane();
  HXL3_dir_3d normal = plane.geometry->direction();
  if (first.declared_kind() == HXL3_g_node_type::circle && !plane.is_fixed() && !plane.rigid_set())
    normal = unit_or(second.position() - first.position(), normal);
  const HXL3_vec_3d image = mirror(first.direction(), normal);
  return dot(image, second.direction()) < 0.0;
}

HXL3_symmetry_row::HXL3_symmetry_row(HXL3_subdiagram& system, HXL3_d_node& symmetry)
    : HXL3_pair_row(
          system, symmetry,
          direction_count(*symmetry.g_node_1()->geometry) + symmetry.g_node_1()->geometry->n_position_dof()),
      plane_(end(*symmetry.symmetry_plane())),
      direction_count_(direction_count(*symmetry.g_node_1()->geometry)),
      is_opposite_(shall_be_opposite(symmetry)) {}

bool HXL3_symmetry_row::evaluate(HXL3_equation* equations) const {
  const HXL3_dir_3d& normal = plane_->direction;
  const HXL3_vec_3d point = first_->apex_or_centre();

  // A torque on the image acts on the first end by its mirror image, and on the second one in the opposite
  // sense. Nothing changes when all three move as one, so the plane gets the rest. The same holds for forces.
  const auto turn_image = [&](HXL3_equation& equation, const HXL3_dir_3d& direction,
                              const HXL3_vec_3d& by_image) {
    const HXL3_vec_3d torque1 = cross(direction, mirror(by_image, normal));
    const HXL3_vec_3d torque2 = -cross(mirror(direction, normal), by_image);
    equation.turn(first_, torque1);
    equation.turn(second_, torque2);
    equation.turn(plane_, -(torque1 + torque2));
  };
  const auto push_image = [&](HXL3_equation& equation, const HXL3_vec_3d& image, const HXL3_vec_3d& force) {
    const HXL3_vec_3d force1 = mirror(force, normal);
    equation.push_apart(plane_, first_, point, force1);
    equation.push_apart(second_, plane_, image, force);
  };

  const double sense = is_opposite_ ? -1.0 : 1.0;
  const HXL3_dir_3d direction(sense * mirror(first_->direction, normal));
  const HXL3_lean leaning(direction, second_->direction);
  for (int i = 0; i < std::min(direction_count_, 2); ++i) {
    const HXL3_lean::part lean = leaning.towards(second_->across[i]);
    equations[i].residual = lean.angle;
    turn_image(equations[i], first_->direction, sense * lean.by_direction);
  }
  if (direction_count_ == 3) {
    equations[2].residual = dot(mirror(first_->across[0], normal), second_->across[1]);
    turn_image(equations[2], first_->across[0], second_->across[1]);
  }

  const HXL3_vec_3d image = point + 2.0 * dot(plane_->point - point, normal) * normal;
  const int position_count = equation_count() - direction_count_;
  // A plane is determined along its normal, an axis across itself.
  const HXL3_dir_3d* axes[] = {&second_->across[0], &second_->across[1], &second_->direction};
  for (int i = 0; i < position_count; ++i) {
    const HXL3_dir_3d& axis = *axes[position_count == 1 ? 2 : i];
    HXL3_equation& equation = equations[direction_count_ + i];
    equation.residual = dot(image - second_->apex_or_centre(), axis);
    push_image(equation, image, axis);
  }
  return true;
}
