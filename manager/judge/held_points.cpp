/*
 * Walks once through the points in their order and solves a balance of forces at each. The first
 * distance pulls with strength 1, the next three balance it, and each hands its share to the point
 * at its other end. So a pull must reach a point before its turn comes. Any step that fails gives
 * an empty answer.
 */
#include "judge/held_points.h"

#include <cmath>
#include <optional>
#include <unordered_map>
#include <utility>

#include "nodes/dimensions/d_node.h"

namespace {

struct held_distance {
  HXL3_vec_3d way;            // to the point that it holds
  HXL3_vec_3d direction;      // of the way
  const HXL3_g_node* holder;  // null when that is known
};

std::optional<held_distance> distance_on(const HXL3_g_node& point, HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  if (!d || d->variable_link || !d->is_dimension(HXL3_DISTANCE)) return {};
  HXL3_g_node *end = d->given_g_node_1(), *other = d->given_g_node_2();
  // The ends may be given in either order; after this, the way leads from the holder to the point.
  if (HXL3_free_body_of(*end) != &point) std::swap(end, other);
  if (HXL3_free_body_of(*end) != &point || other->type != HXL3_g_node_type::point) return {};
  const HXL3_vec_3d way = end->geometry->position() - other->geometry->position();
  if (is_zero(way)) return {};
  return held_distance{way, way / length(way), HXL3_free_body_of(*other)};
}

// It was drawn so close to the plane of those that hold it that its place may be on the other side.
bool may_be_across(const HXL3_g_node& point, const held_distance& a, const held_distance& b,
                   const held_distance& c) {
  const HXL3_geometry& g = *point.geometry;
  const HXL3_vec_3d now = g.position(), drawn = g.step_motion().inverse().apply_to_point(now);
  // In the differences the point cancels out: they are edges between the holders. In a line, these
  // give a zero normal, which also counts as across.
  const HXL3_vec_3d normal = cross(b.way - a.way, c.way - a.way);
  return std::abs(dot(a.way, normal)) <= 2.0 * length(now - drawn) * length(normal);
}

}  // namespace

std::vector<HXL3_v_node*> HXL3_find_pulling_distances(const HXL3_linked_nodes& held) {
  constexpr double nothing = 1e-6, endless = 1e4;  // beside the first one
  const auto& [nodes, constraints] = held;
  // This count keeps next[0] to next[2] within the constraints.
  if (constraints.size() != 3 * nodes.size() + 1) return {};
  std::unordered_map<const HXL3_g_node*, HXL3_vec_3d> pulls;
  const auto pass_on = [&pulls](const held_distance& by, double strength) {
    if (by.holder) pulls[by.holder] += strength * by.direction;
  };
  std::vector<HXL3_v_node*> pulling;
  auto next = constraints.begin();
  for (HXL3_basic_g_node* node : nodes) {
    const HXL3_g_node* point = node->as_any_g_node();
    if (!point || point->type != HXL3_g_node_type::point) return {};
    if (pulling.empty()) {
      const std::optional<held_distance> first = distance_on(*point, *next);
      if (!first) return {};
      pulls[point] = first->direction;
      pass_on(*first, -1.0);
      pulling.push_back(*next++);
    }
    const std::optional<held_distance> by[] = {distance_on(*point, next[0]), distance_on(*point, next[1]),
                                               distance_on(*point, next[2])};
    if (!by[0] || !by[1] || !by[2] || may_be_across(*point, *by[0], *by[1], *by[2])) return {};
    const HXL3_vec_3d pull = pulls[point];
    // Taken out before anything is passed on, so that a pull that comes back to a point already
    // done remains and empties the answer.
    pulls.erase(point);
    const double volume = dot(by[0]->direction, cross(by[1]->direction, by[2]->direction));
    for (int i = 0; i < 3; ++i, ++next) {
      const HXL3_vec_3d across = cross(by[(i + 1) % 3]->direction, by[(i + 2) % 3]->direction);
      // Cramer's rule: with directions along x, y and z, a pull of (2, 0, 0) gives strengths 2, 0
      // and 0, and only the first is told.
      const double strength = dot(pull, across) / volume;
      // Negated so that NaN from a zero volume fails too.
      if (!(std::abs(strength) < endless)) return {};
      if (std::abs(strength) < nothing) continue;
      pass_on(*by[i], strength);
      pulling.push_back(*next);
    }
  }
  return pulls.empty() ? pulling : std::vector<HXL3_v_node*>();
}
