#include "driver/kept_outline.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <unordered_set>
#include <vector>

#include "driver/idimension_system.h"
#include "driver/present_step.h"
#include "foundation/strategies.h"
#include "foundation/thresholds.h"
#include "foundation/undoable.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/row_assembly.h"
#include "numeric/rows/goal_rows.h"

namespace {

constexpr std::uint32_t line_or_circle =
    HXL3_kind_bit(HXL3_g_node_type::line) | HXL3_kind_bit(HXL3_g_node_type::circle);

bool is_drawn(const HXL3_g_node* body) {
  return body->type == HXL3_g_node_type::point || body->has_type(line_or_circle);
}

// Constraints hold a drawing in its plane. Frames and nets in space have no outline.
const HXL3_g_node* plane_of(const HXL3_g_node& drawn) {
  for (const HXL3_h_node& half : drawn.h_nodes)
    if (const HXL3_g_node* const other = half.d_node().other_end(&drawn);
        half.d_node().is_dimension(HXL3_COINCIDENT) && other->geometry->is_plane())
      return other;
  return nullptr;
}

// --- Sides: the parts of lines and circles between neighbouring corners ---

// Along a line, or the angle around a circle.
double place_on(const HXL3_g_node& carrier, const HXL3_g_node& corner) {
  const HXL3_geometry& g = *carrier.geometry;
  const HXL3_vec_3d offset = corner.geometry->position() - g.position();
  if (carrier.type == HXL3_g_node_type::line) return dot(offset, g.direction());
  return std::atan2(dot(offset, cross(g.direction(), g.reference_direction())),
                    dot(offset, g.reference_direction()));
}

// In their order as drawn. A circle that touches a line counts as a corner, unless points mark the ends of
// both.
std::vector<HXL3_g_node*> corners_on(const HXL3_g_node& carrier) {
  std::vector<HXL3_g_node*> points, arcs;
  for (const HXL3_h_node& half : carrier.h_nodes) {
    const HXL3_d_node& d = half.d_node();
    HXL3_g_node* const other = d.other_end(&carrier);
    if (other->type == HXL3_g_node_type::point && d.is_dimension(HXL3_COINCIDENT)) points.push_back(other);
    if (other->type == HXL3_g_node_type::circle && d.is_dimension(HXL3_TANGENT)) arcs.push_back(other);
  }
  std::vector<HXL3_g_node*>& corners =
      points.size() < 2 && carrier.type == HXL3_g_node_type::line ? arcs : points;
  if (corners.size() < 2 || corners.size() > HXL3_few) return {};
  const HXL3_as_drawn view;
  std::ranges::sort(corners, {}, [&](const HXL3_g_node* corner) { return place_on(carrier, *corner); });
  return std::move(corners);
}

std::vector<const HXL3_g_node*> lines_through(const HXL3_g_node& corner) {
  std::vector<const HXL3_g_node*> lines;
  for (const HXL3_h_node& half : corner.h_nodes) {
    const HXL3_g_node* const other = half.d_node().other_end(&corner);
    if (other->type == HXL3_g_node_type::line && half.d_node().is_dimension(HXL3_COINCIDENT))
      lines.push_back(other);
  }
  return lines;
}

// Two points on the same two lines have to meet where these cross.
bool have_to_meet(const HXL3_g_node& corner, const HXL3_g_node& other) {
  const std::vector<const HXL3_g_node*> lines = lines_through(corner), others = lines_through(other);
  return std::ranges::count_if(lines,
                               [&others](auto* line) { return std::ranges::count(others, line) > 0; }) > 1;
}

// --- How much a side has changed ---

// 0 if the length hasn't changed, 1 for a side without length or an endless one, and more if it is reversed.
double distortion(double drawn, double now) { return now < drawn ? 1.0 - now / drawn : 1.0 - drawn / now; }

double greatest_distortion_on(const HXL3_g_node& carrier) {
  const std::vector<HXL3_g_node*> corners = corners_on(carrier);
  for (const HXL3_g_node* corner : corners)
    if (corner != corners.front() && have_to_meet(*corner, *corners.front())) return 0.0;
  const auto length_between = [&carrier](const HXL3_g_node* from, const HXL3_g_node* to) {
    return place_on(carrier, *to) - place_on(carrier, *from);
  };
  double greatest = 0.0;
  for (std::size_t i = 1; i < corners.size(); ++i) {
    double now = length_between(corners[i - 1], corners[i]);
    const double radius = carrier.geometry->radius();
    const HXL3_as_drawn view;
    double drawn = length_between(corners[i - 1], corners[i]);
    if (carrier.type == HXL3_g_node_type::circle) {  // the shorter arc, and to where that has gone
      constexpr double full_turn = 2.0 * std::numbers::pi;
      const double turn = std::remainder(drawn, full_turn);
      now = std::copysign(radius, turn) * (turn + std::remainder(now - turn, full_turn));
      drawn = carrier.geometry->radius() * std::abs(turn);
    }
    if (!HXL3_is_zero_length(drawn)) greatest = std::max(greatest, distortion(drawn, now));
  }
  return greatest;
}

// --- Sides that cross each other, and arcs that turn over ---

struct side {
  const HXL3_g_node *from, *to;
  bool has_moved;

  bool has_end(const HXL3_g_node* corner) const { return corner == from || corner == to; }
  // 1 if a corner lies to its left, -1 to its right, and 0 on it.
  int sense_to(const HXL3_g_node& corner, const HXL3_dir_3d& normal) const {
    const HXL3_vec_3d start = from->geometry->position(), along = to->geometry->position() - start;
    const double area = dot(cross(along, corner.geometry->position() - start), normal),
                 least = HXL3_nearly_parallel * dot(along, along);
    return area > least ? 1 : area < -least ? -1 : 0;
  }
};

bool do_cross(const side& a, const side& b, const HXL3_dir_3d& normal) {
  return a.sense_to(*b.from, normal) * a.sense_to(*b.to, normal) < 0 &&
         b.sense_to(*a.from, normal) * b.sense_to(*a.to, normal) < 0;
}

// Whether moved sides cross others, which they didn't as drawn. Arcs count as their chords.
bool do_moved_sides_cross(const HXL3_g_node& plane, const std::vector<HXL3_g_node*>& moved) {
  const std::unordered_set<const HXL3_g_node*> have_moved(moved.begin(), moved.end());
  std::vector<side> sides;
  for (const HXL3_h_node& half : plane.h_nodes) {
    const HXL3_g_node& carrier = *half.d_node().other_end(&plane);
    if (!carrier.has_type(line_or_circle)) continue;
    const std::vector<HXL3_g_node*> corners = corners_on(carrier);
    for (std::size_t i = 1; i < corners.size(); ++i)
      sides.push_back({corners[i - 1], corners[i],
                       have_moved.contains(corners[i - 1]) || have_moved.contains(corners[i])});
    if (sides.size() > HXL3_many) return false;
  }
  const HXL3_dir_3d normal = plane.geometry->direction();
  for (const side& a : sides)
    for (const side& b : sides) {
      if (!a.has_moved || a.has_end(b.from) || a.has_end(b.to) || !do_cross(a, b, normal)) continue;
      const HXL3_as_drawn view;
      if (!do_cross(a, b, normal)) return true;
    }
  return false;
}

// Ends of sides at a given distance.
std::vector<HXL3_g_node*> ends_around(const HXL3_g_node& centre) {
  std::vector<HXL3_g_node*> ends;
  for (const HXL3_h_node& half : centre.h_nodes)
    if (HXL3_g_node* const other = half.d_node().other_end(&centre);
        other->type == HXL3_g_node_type::point && half.d_node().is_dimension(HXL3_DISTANCE) &&
        !lines_through(*other).empty())
      ends.push_back(other);
  return ends;
}

// An arc may be drawn without its circle: then both ends have the same distance from its centre. Whether this
// has gone to the other side of the chord.
bool has_turned_over(const HXL3_g_node& centre, const HXL3_dir_3d& normal) {
  const auto radius_to = [&centre](const HXL3_g_node* end) {
    return length(end->geometry->position() - centre.geometry->position());
  };
  const std::vector<HXL3_g_node*> ends = ends_around(centre);
  for (std::size_t i = 1; i < ends.size(); ++i) {
    if (!HXL3_is_zero_length(radius_to(ends[i]) - radius_to(ends[i - 1]))) continue;
    const side chord{ends[i - 1], ends[i], true};
    const int sense = chord.sense_to(centre, normal);
    const HXL3_as_drawn view;
    if (sense * chord.sense_to(centre, normal) < 0) return true;
  }
  return false;
}

double greatest_distortion(const std::vector<HXL3_g_node*>& bodies) {
  constexpr double reversed = 2.0;           // as of a side whose ends have changed places
  std::vector<const HXL3_g_node*> carriers;  // lines and circles among the bodies, or on which these lie
  const HXL3_g_node* plane = nullptr;
  for (const HXL3_g_node* body : bodies) {
    const HXL3_g_node* const own_plane = plane_of(*body);
    if (!own_plane) continue;
    plane = own_plane;
    if (body->has_type(line_or_circle)) carriers.push_back(body);
    if (body->type != HXL3_g_node_type::point) continue;
    for (const HXL3_h_node& half : body->h_nodes) {
      const HXL3_g_node* const other = half.d_node().other_end(body);
      if (half.d_node().is_dimension(HXL3_COINCIDENT) && other->has_type(line_or_circle))
        carriers.push_back(other);
    }
  }
  std::ranges::sort(carriers);
  const auto duplicates = std::ranges::unique(carriers);
  carriers.erase(duplicates.begin(), duplicates.end());
  double greatest = 0.0;
  for (const HXL3_g_node* carrier : carriers) greatest = std::max(greatest, greatest_distortion_on(*carrier));
  if (!plane || greatest >= reversed) return greatest;
  const auto is_turned = [normal = plane->geometry->direction()](const HXL3_g_node* body) {
    return body->type == HXL3_g_node_type::point && has_turned_over(*body, normal);
  };
  return std::ranges::any_of(bodies, is_turned) || do_moved_sides_cross(*plane, bodies) ? reversed : greatest;
}

// --- Another solution ---

// Each corner keeps its offset from the next one, and from the centre of its arc, as far as the constraints
// allow. The longer a side is, the more it may change.
void keep_offsets(HXL3_subdiagram& system, const HXL3_linked_bodies& drawing) {
  // In sizes of the drawing. With a tenth of this, three times as many outlines break. With more, the
  // whole drawing shifts before a long side changes.
  constexpr double weight = 2e-4;
  const auto keep = [&](HXL3_g_node& from, HXL3_g_node& to) {
    const double offset = length(to.geometry->position() - from.geometry->position());
    if (!HXL3_is_zero_length(offset))
      system.add_row<HXL3_offset_goal_row>(from, to, weight * system.size() / offset);
  };
  for (HXL3_g_node* carrier : drawing.bodies) {
    if (carrier->type == HXL3_g_node_type::point)
      for (HXL3_g_node* other : ends_around(*carrier)) keep(*carrier, *other);
    if (!carrier->has_type(line_or_circle)) continue;
    const std::vector<HXL3_g_node*> corners = corners_on(*carrier);
    for (std::size_t i = 0; i < corners.size(); ++i)
      if (carrier->type == HXL3_g_node_type::circle)
        keep(*carrier, *corners[i]);
      else if (i > 0)
        keep(*corners[i - 1], *corners[i]);
  }
}

// From where the bodies were drawn. The errors shrink in equal parts. Corners move as little as they can, and
// lines and circles follow them.
bool move_corners_evenly(const HXL3_linked_bodies& drawing) {
  constexpr int part_count = 4;  // with one part, some arcs turn over
  constexpr double weight_of_corner = 100.0;
  HXL3_subdiagram system(drawing.size());
  std::vector<HXL3_v_node*> rows(drawing.constraints.begin(), drawing.constraints.end());
  std::vector<double> weights;
  for (HXL3_g_node* body : drawing.bodies) {
    system.add_unknown(*body);
    for (HXL3_hr_node& entry : body->radius_entries) rows.push_back(&entry.r_node);
    weights.resize(system.unknown_count(), body->type == HXL3_g_node_type::point ? weight_of_corner : 1.0);
  }
  HXL3_build_rows_as_drawn(system, rows);
  keep_offsets(system, drawing);
  HXL3_normal_equations normal(system);
  std::ranges::copy(weights, normal.weights().begin());
  std::vector<double> step(system.unknown_count());
  for (int parts_left = part_count; parts_left > 0; --parts_left) {
    if (!system.evaluate()) return false;
    normal.read(system.all_equations());
    normal.solve(HXL3_damping, step);
    for (double& each : step) each /= parts_left;
    system.take_step(step.data());
  }
  if (HXL3_descend(system, normal) != HXL3_termination::solved) return false;
  system.commit();
  return drawing.hold();
}

}  // namespace

void HXL3_keep_outline(HXL3_idimension_system& system, HXL3_linked_bodies& moved,
                       bool have_only_values_changed) {
  // A side without length has 1. For a new constraint, two of a hundred profiles that are built from a rough
  // drawing get a broken outline with 0.5, and one with 0.3.
  const double most_distortion = have_only_values_changed ? 0.9 : 0.3;
  // Of the distortion: otherwise as many corners stay as can.
  constexpr double clearly_less = 0.8;
  const bool is_chosen = !system.chirality.mirror_places.empty();  // by the application
  if (is_chosen || moved.bodies.size() > HXL3_many) return;
  const double before = greatest_distortion(moved.bodies);
  if (before < most_distortion) return;
  HXL3_linked_bodies drawing;
  for (const HXL3_linked_nodes& each :
       HXL3_find_connected_components(moved.bodies, {}, &HXL3_v_node::is_satisfied))
    drawing.add(each.as_bodies());
  if (drawing.bodies.size() > HXL3_many || !drawing.variables.empty() ||
      !std::ranges::all_of(drawing.bodies, is_drawn))
    return;
  for (HXL3_g_node* body : drawing.bodies) system.present_step.bring_body(*body);
  HXL3_trial evenly(drawing);
  evenly.before.places.go_as_drawn();
  for (HXL3_d_node* d : drawing.constraints) HXL3_read_sides(*d);
  if (!evenly.keep(move_corners_evenly(drawing) &&
                   greatest_distortion(drawing.bodies) < clearly_less * before))
    return;
  HXL3_note_strategy("outline: all corners a little", true);
  const std::unordered_set<const HXL3_g_node*> known(moved.bodies.begin(), moved.bodies.end());
  for (HXL3_g_node* body : drawing.bodies)
    if (!known.contains(body)) moved.add_with_constraints(*body);
}
