#include "linked/body_places.h"

#include <algorithm>

#include "foundation/singular_values.h"
#include "foundation/tolerance.h"
#include "nodes/set_g_node.h"

namespace {

constexpr HXL3_vec_3d axes[] = {{1.0, 0.0, 0.0}, {0.0, 1.0, 0.0}, {0.0, 0.0, 1.0}};

// The component of an offset that is perpendicular to a plane or an axis. For a point, all of it.
HXL3_vec_3d perpendicular_part(const HXL3_g_node& g, const HXL3_vec_3d& offset) {
  const HXL3_vec_3d along = dot(offset, g.geometry->direction()) * g.geometry->direction();
  return g.geometry->is_plane() ? along : g.has_type(HXL3_axial_kinds) ? offset - along : offset;
}

}  // namespace

HXL3_vec_3d HXL3_middle_of(HXL3_g_node& body) {
  // The squared sine of an angle between faces. Nearly parallel ones, as with a draft for casting, would meet
  // far outside of their body.
  constexpr double least_square = 0.1;
  const HXL3_vec_3d mean = body.centroid();
  const HXL3_set_g_node* set = body.as_set_g_node();
  if (!set) return mean;
  HXL3_dense_matrix normal(3, 3);
  HXL3_dense_vector gradient(3);
  for (const HXL3_si_node& entry : set->member_list)
    for (int i : {0, 1, 2}) {
      const HXL3_vec_3d column = perpendicular_part(entry.member, axes[i]);
      gradient.at(i) += dot(column, mean - entry.member.geometry->position());
      for (int k : {0, 1, 2}) normal.at(i, k) += dot(column, axes[k]);
    }
  HXL3_svd svd;
  if (!HXL3_svd_decompose(normal, svd)) return mean;
  for (double& value : svd.values)
    if (value < least_square) value = 0.0;
  const HXL3_dense_vector offset = HXL3_svd_back_substitute(svd, gradient);
  return mean + HXL3_vec_3d{offset.at(0), offset.at(1), offset.at(2)};
}

HXL3_body_places::HXL3_body_places(HXL3_g_node& body) {
  const HXL3_set_g_node* set = body.as_set_g_node();
  if (!set) {
    places_.push_back(body.geometry->position());
    return;
  }
  const HXL3_vec_3d middle = HXL3_middle_of(body);
  for (const HXL3_si_node& entry : set->member_list)
    places_.push_back(middle + perpendicular_part(entry.member, entry.member.geometry->position() - middle));
  find_size();
  if (size_ > HXL3_linear_resolution()) return;
  // The three mated faces of a box meet in one point. Then the size follows from the points that the
  // application has named.
  places_.clear();
  for (const HXL3_si_node& entry : set->member_list) places_.push_back(entry.member.geometry->position());
  find_size();
}

void HXL3_body_places::find_size() {
  HXL3_vec_3d sum;
  for (const HXL3_vec_3d& place : places_) sum += place;
  for (const HXL3_vec_3d& place : places_)
    size_ = std::max(size_, 2.0 * distance(place, sum / double(places_.size())));
}

double HXL3_body_places::longest_displacement(const HXL3_transform_3d& motion) const {
  double longest = 0.0;
  for (const HXL3_vec_3d& place : places_)
    longest = std::max(longest, distance(place, motion.apply_to_point(place)));
  return longest;
}

double HXL3_body_places::motion_length(const HXL3_transform_3d& motion) const {
  double turned = 0.0;
  for (const HXL3_vec_3d& axis : axes)
    turned = std::max(turned, distance(axis, motion.apply_to_vector(axis)));
  return longest_displacement(motion) + 0.5 * size_ * turned;
}
