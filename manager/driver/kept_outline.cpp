#include "driver/kept_outline.h"

#include <algorithm>
#include <span>
#include <unordered_set>
#include <vector>

#include "driver/drawn_outline.h"
#include "driver/idimension_system.h"
#include "driver/present_step.h"
#include "foundation/strategies.h"
#include "foundation/thresholds.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/row_assembly.h"
#include "numeric/rows/goal_rows.h"

namespace {

// What keeps the shape of a drawing, as far as the constraints allow. The nearer things are to each other,
// the less their distance changes.
class outline_goals {
 public:
  outline_goals(HXL3_subdiagram& system, const HXL3_linked_bodies& drawing, const HXL3_drawn_outline& outline)
      : system_(system),
        drawing_(drawing),
        outline_(outline),
        free_(drawing.bodies.begin(), drawing.bodies.end()) {}

  // Each corner keeps its offset from the next one, and from the centre of its arc.
  void keep_offsets() {
    for (const HXL3_drawn_side& side : outline_.sides) {
      if (side.carrier->type == HXL3_g_node_type::line) {
        keep_offset(*side.from, *side.to);
      } else {
        keep_offset(*side.carrier, *side.from);
        keep_offset(*side.carrier, *side.to);
      }
    }
    for (HXL3_g_node* centre : drawing_.bodies)
      if (centre->type == HXL3_g_node_type::point)
        for (HXL3_g_node* end : HXL3_ends_around(*centre)) keep_offset(*centre, *end);
  }

  // Corners and holes keep their distances from the nearest lines: from the other face of a thin wall, and
  // from the axes of the drawing.
  void keep_clearances() {
    constexpr std::size_t most_lines = 3;  // with 6, as many outlines break
    const std::vector<HXL3_g_node*> references = HXL3_reference_lines_of(drawing_.bodies);
    std::vector<near_line> near;
    for (HXL3_g_node* mark : corners_and_holes()) {
      near.clear();
      for (const HXL3_drawn_side& side : outline_.sides)
        if (side.carrier->type == HXL3_g_node_type::line && is_beside(*mark, side))
          add_line(near, *mark, *side.carrier);
      for (HXL3_g_node* line : references) add_line(near, *mark, *line);
      const std::size_t count = std::min(most_lines, near.size());
      std::ranges::partial_sort(near, near.begin() + std::ptrdiff_t(count), {}, &near_line::clearance);
      for (const near_line& each : std::span(near).first(count))
        system_.add_row<HXL3_clearance_goal_row>(*each.line, *mark, weight(each.clearance));
    }
  }

 private:
  struct near_line {
    HXL3_g_node* line;
    double clearance;
  };

  std::vector<HXL3_g_node*> corners_and_holes() const {
    std::vector<HXL3_g_node*> all = outline_.holes;
    for (const HXL3_drawn_side& side : outline_.sides)
      for (HXL3_g_node* end : {side.from, side.to})
        if (end->type == HXL3_g_node_type::point) all.push_back(end);
    std::ranges::sort(all, {}, &HXL3_g_node::number);
    const auto duplicates = std::ranges::unique(all);
    all.erase(duplicates.begin(), duplicates.end());
    return all;
  }

  double weight(double distance) const {
    // In sizes of the drawing. With a tenth of this, three times as many outlines break. With more, the whole
    // drawing shifts before a long side changes.
    constexpr double at_full_size = 2e-4;
    return at_full_size * system_.size() / distance;
  }
  bool can_move(const HXL3_g_node& a, const HXL3_g_node& b) const {
    return free_.contains(&a) || free_.contains(&b);
  }
  void keep_offset(HXL3_g_node& from, HXL3_g_node& to) {
    const double offset = length(to.geometry->position() - from.geometry->position());
    if (can_move(from, to) && !HXL3_is_zero_length(offset))
      system_.add_row<HXL3_offset_goal_row>(from, to, weight(offset));
  }
  static bool is_beside(const HXL3_g_node& mark, const HXL3_drawn_side& side) {
    const HXL3_vec_3d start = side.from->geometry->position(), along = side.to->geometry->position() - start;
    const double share = dot(mark.geometry->position() - start, along) / dot(along, along);
    return share > -HXL3_noticeable && share < 1.0 + HXL3_noticeable;
  }
  void add_line(std::vector<near_line>& near, const HXL3_g_node& mark, HXL3_g_node& line) const {
    const HXL3_geometry& g = *line.geometry;
    const double distance = length(cross(mark.geometry->position() - g.position(), g.direction())),
                 clearance = distance - mark.geometry->radius_or_none();
    if (can_move(mark, line) && clearance > HXL3_negligible * system_.size())
      near.push_back({&line, clearance});
  }

  HXL3_subdiagram& system_;
  const HXL3_linked_bodies& drawing_;
  const HXL3_drawn_outline& outline_;
  const std::unordered_set<const HXL3_g_node*> free_;
};

// From where the bodies were drawn. The errors shrink in equal parts. Corners move as little as they can, and
// lines and circles follow them.
bool move_corners_evenly(const HXL3_linked_bodies& drawing, const HXL3_g_node& plane) {
  constexpr int part_count = 4;               // with one part, some arcs turn over
  constexpr double weight_of_corner = 100.0;  // times that of a line or circle
  HXL3_subdiagram system(drawing.size());
  std::vector<HXL3_v_node*> rows(drawing.constraints.begin(), drawing.constraints.end());
  std::vector<double> weights;
  for (HXL3_g_node* body : drawing.bodies) {
    system.add_unknown(*body);
    for (HXL3_hr_node& entry : body->radius_entries) rows.push_back(&entry.r_node);
    weights.resize(system.unknown_count(), body->type == HXL3_g_node_type::point ? weight_of_corner : 1.0);
  }
  HXL3_build_rows_as_drawn(system, rows);
  const HXL3_drawn_outline outline = HXL3_find_outline(plane);
  outline_goals goals(system, drawing, outline);
  goals.keep_offsets();
  goals.keep_clearances();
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

HXL3_linked_bodies connected_with(const std::vector<HXL3_g_node*>& bodies) {
  HXL3_linked_bodies all;
  for (const HXL3_linked_nodes& each : HXL3_find_connected_components(bodies, {}, &HXL3_v_node::is_satisfied))
    all.add(each.as_bodies());
  return all;
}

HXL3_linked_bodies all_on(const HXL3_g_node& plane) {
  std::vector<HXL3_g_node*> found;
  for (const HXL3_h_node& half : plane.h_nodes)
    if (HXL3_g_node* const body = HXL3_free_body_of(*half.d_node().other_end(&plane))) found.push_back(body);
  return connected_with(found);
}

}  // namespace

void HXL3_keep_outline(HXL3_idimension_system& system, HXL3_linked_bodies& moved,
                       bool have_only_values_changed) {
  // Up to here, as many corners stay as can. A side that has lost its length has a distortion of 1. For a new
  // constraint, two of a hundred profiles that are built from a rough drawing get a broken outline with 0.5,
  // and one with 0.3.
  const double most_distortion = have_only_values_changed ? 0.9 : 0.3;
  constexpr double clearly_less = 0.8;  // of the distortion, or it isn't worth moving all corners
  const bool is_chosen = !system.chirality.mirror_places.empty();  // by the application
  if (is_chosen || moved.bodies.size() > HXL3_many) return;
  const double before = HXL3_distortion_of_outline(moved.bodies);
  if (before < most_distortion) return;

  const auto plane_of = [](const HXL3_g_node* body) { return HXL3_drawing_plane_of(*body); };
  const HXL3_g_node& plane = *plane_of(*std::ranges::find_if(moved.bodies, plane_of));
  const auto move_evenly = [&](const HXL3_linked_bodies& drawing) {
    if (drawing.bodies.size() > HXL3_many || !drawing.variables.empty() ||
        !std::ranges::all_of(drawing.bodies, plane_of))
      return false;
    for (HXL3_g_node* body : drawing.bodies) system.present_step.bring_body(*body);
    HXL3_trial evenly(drawing);
    evenly.before.places.go_as_drawn();
    for (HXL3_d_node* d : drawing.constraints) HXL3_read_sides(*d);
    return evenly.keep(move_corners_evenly(drawing, plane) &&
                       HXL3_distortion_of_outline(drawing.bodies) < clearly_less * before);
  };
  HXL3_linked_bodies drawing = connected_with(moved.bodies);
  if (!move_evenly(drawing)) {
    // Loose holes and inner contours make way, too.
    if (before < HXL3_misplaced_outline) return;
    drawing = all_on(plane);
    if (!move_evenly(drawing)) return;
  }
  HXL3_note_strategy("outline: all corners a little", true);
  const std::unordered_set<const HXL3_g_node*> known(moved.bodies.begin(), moved.bodies.end());
  for (HXL3_g_node* body : drawing.bodies)
    if (!known.contains(body)) moved.add_with_constraints(*body);
}
