/*
 * Keeps a spline curve in step with the points that shape it. define() stores the definition and
 * collects these points, and creates internal ones where a flexible spline has no nodes of its
 * own. In an evaluation, make_solving_structure() ties the curve to them by dependences,
 * rebuild_geometry() recomputes the shape from their places, and erase_auxiliary() forgets the
 * dependences again. A spline that isn't driven by its points moves as a body instead, and its
 * interpolation nodes are held on it at their parameters.
 */
#include "nodes/spline_g_node.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "model/frustum.h"
#include "model/internal_dimension.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/p_node.h"
#include "numeric/subdiagram_geometry_entry.h"

// --- Its definition ---

void HXL3_spline_g_node::define(HXL3_spline_definition definition, HXL3_bs_curve shape) {
  // Has to come first: it needs the old shaping points, and the code below appends to an empty
  // list.
  release_points();
  definition_ = std::move(definition);
  curve().set_shape(std::move(shape), definition_.is_periodic);
  const std::vector<HXL3_g_node*>& points = definition_.nodes;
  if (definition_.is_rigid || (!points.empty() && points.front() == points.back())) curve().join_ends();
  // Taken after the ends are joined, so that joining them isn't reported as a change of shape.
  reported_points_ = curve().shape().points();
  interpolation_.reset();
  // Only interpolation points that are nodes need this. Without nodes, a flexible spline is shaped
  // through its control points.
  if (definition_.is_interpolated() && !definition_.nodes.empty())
    interpolation_.emplace(curve().shape().basis(), definition_.is_periodic, definition_.parameters);
  for (HXL3_g_node* point : definition_.nodes) {
    shaping_points_.push_back({point});
    std::vector<HXL3_spline_g_node*>& users = point->point_of_splines;
    // A node can occur at several places of the spline, but lists it as a user once.
    if (std::ranges::find(users, this) == users.end()) users.push_back(this);
  }
  if (!definition_.is_rigid && definition_.nodes.empty()) make_points();
}

HXL3_spline_definition HXL3_spline_g_node::definition() const {
  HXL3_spline_definition now = definition_;
  now.points = curve().shape().points();
  if (!now.is_interpolated()) return now;
  // A periodic spline has one parameter more than it has points: 5 parameters leave 4 points.
  now.points.resize(now.parameters.size() - now.is_periodic);
  for (std::size_t i = 0; i < now.points.size(); ++i) {
    if (!now.nodes.empty()) now.nodes[i]->update_dependants();
    now.points[i] =
        now.nodes.empty() ? curve().evaluate(now.parameters[i]).point : now.nodes[i]->geometry->position();
  }
  return now;
}

// Creates geometry nodes at the control points. The last control points of a closed curve are the same as the
// first.
void HXL3_spline_g_node::make_points() {
  const std::vector<HXL3_vec_3d>& places = curve().shape().points();
  // Counts down from the degree until that many last places coincide with the first ones, and
  // stops at zero at the latest, where the compared ranges are empty. With degree 3 and 8 places
  // whose last 3 repeat, 5 nodes are made, and places 5 to 7 share nodes 0 to 2.
  std::size_t repeated = definition_.is_periodic ? definition_.degree : 0;
  while (!std::equal(places.end() - repeated, places.end(), places.begin(), coincident)) --repeated;
  for (std::size_t i = 0; i + repeated < places.size(); ++i) {
    auto* point = new HXL3_g_node(
        static_cast<HXL3_g_node_list*>(list()),
        std::make_unique<HXL3_geometry>(HXL3_g_node_type::point, HXL3_geometry_data({places[i], {}})));
    point->point_of_splines.push_back(this);
    shaping_points_.push_back({point});
  }
  // Repeated places get entries too, so that shaping_points_ has the same indices as the control
  // points.
  for (std::size_t i = 0; i < repeated; ++i) shaping_points_.push_back(shaping_points_[i]);
}

void HXL3_spline_g_node::release_points() {
  std::vector<HXL3_g_node*> made;
  // For a node with several entries, only the first erase finds this spline, so the node isn't
  // collected twice.
  for (const shaping_point& each : std::exchange(shaping_points_, {}))
    if (std::erase(each.node->point_of_splines, this) > 0 && each.node->is_auxiliary())
      made.push_back(each.node);
  // Destroyed only after the loop, because later entries may refer to the same node.
  for (HXL3_g_node* point : made) point->destroy();
}

void HXL3_spline_g_node::destroy() {
  release_points();
  HXL3_g_node::destroy();
}

bool HXL3_spline_g_node::has_influence_near(double t, const HXL3_d_node& dependence) const {
  // In spans of the basis: how far a help point may move while it is searched for. Interpolation points also
  // influence the curve further away, but less and less.
  const int reach = definition_.is_interpolated() ? 12 : 6;
  const HXL3_bs_basis& basis = curve().shape().basis();
  const int count = static_cast<int>(shaping_points_.size()),
            last = basis.find_span(t, HXL3_DS_UPPER) + reach;
  // A span depends on the control points from `degree` places before it up to its own index, and
  // the reach is added on both sides. For degree 3, reach 6 and span 10, this gives the points 1
  // to 16.
  const int first = last - 2 * reach - basis.degree;
  if (last - first >= count) return true;
  for (int i = first; i <= last; ++i) {
    // Indices beyond the ends of an open curve have no point. On a periodic curve they wrap
    // around: of 10 points, index -2 is point 8.
    if (!curve().parameter_limits().periodic && (i < 0 || i >= count)) continue;
    if (shaping_points_[(i + count) % count].dependence == &dependence) return true;
  }
  return false;
}

// --- An evaluation ---

bool HXL3_spline_g_node::is_shape_driven() const {
  return !definition_.is_rigid && !rigid_set() && !is_fixed();
}

std::vector<HXL3_g_node*> HXL3_spline_g_node::shaping_points() const {
  std::vector<HXL3_g_node*> points;
  for (const shaping_point& each : shaping_points_)
    if (std::ranges::find(points, each.node) == points.end()) points.push_back(each.node);
  return points;
}

void HXL3_spline_g_node::make_solving_structure() {
  if (!is_shape_driven()) {
    if (definition_.is_interpolated())
      for (std::size_t i = 0; i < definition_.nodes.size(); ++i)
        keep_point_on_curve(*definition_.nodes[i], definition_.parameters[i]);
    return;
  }
  if (definition_.nodes.empty())
    for (std::size_t i = 0; i < shaping_points_.size(); ++i) {
      HXL3_g_node& point = *shaping_points_[i].node;
      // The application may have moved the curve, or HXL3_move_and_evaluate will.
      point.geometry->put_source_at(curve().shape().points()[i]);
      // The internal points take part in the recorded move of the curve, so that the shape rebuilt
      // from them has moved too.
      point.move_record = move_record;
      if (move_record) point.apply_move_record();
    }
  follow_points();
}

void HXL3_spline_g_node::follow_points() {
  if (!is_shape_driven()) return;
  // Entries with the same node share one dependence, so a repeated point isn't tied to the curve
  // twice.
  std::unordered_map<HXL3_g_node*, const HXL3_d_node*> dependences;
  for (shaping_point& each : shaping_points_) {
    const HXL3_d_node*& dependence = dependences[each.node];
    if (!dependence)
      dependence = &HXL3_make_d_node(*this, *each.node, HXL3_DEPENDENCE, HXL3_current_graph().d_nodes);
    each.dependence = dependence;
  }
  rebuild_geometry();
}

void HXL3_spline_g_node::keep_point_on_curve(HXL3_g_node& point, double t) {
  HXL3_help_point place(*geometry);
  place.set_parameter(t);
  auto& contact =
      *new HXL3_d_node(HXL3_int_dim_tvhp(HXL3_COINCIDENT, 0.0, *geometry, *point.geometry, &place, nullptr),
                       *this, point, HXL3_current_graph().d_nodes);
  contact.reset();
  HXL3_p_node& parameter = *add_internal_p_node(contact, &place);
  // With its parameter fixed, the point stays at t instead of sliding along the curve.
  parameter.toggle_fixed();
  parameter.hold_parameter();
}

// While a subdiagram is solved, the positions are in its entries, not in the geometry.
HXL3_vec_3d HXL3_spline_g_node::shaping_point::place() const {
  // The node itself is preferred if it has an entry; otherwise the end of the dependence counts,
  // which may be a different node by now. Without a dependence only the node is left.
  const HXL3_g_node& now = dependence && !node->geometry_entry ? *dependence->g_node_2() : *node;
  return now.geometry_entry ? now.geometry_entry->place.point : now.geometry->position();
}

void HXL3_spline_g_node::rebuild_geometry() {
  if (!is_shape_driven()) return;
  std::vector<HXL3_vec_3d> places;
  places.reserve(shaping_points_.size());
  for (const shaping_point& each : shaping_points_) places.push_back(each.place());
  // Interpolation points have to be converted first; other places are control points already.
  curve().set_control_points(interpolation_ ? interpolation_->control_points(places) : std::move(places));
}

void HXL3_spline_g_node::erase_auxiliary() {
  // These pointers are valid for one evaluation only. Once cleared, place() reads the node itself.
  for (shaping_point& each : shaping_points_) each.dependence = nullptr;
  HXL3_g_node::erase_auxiliary();
}

void HXL3_spline_g_node::output_to_application() {
  const auto is_reported = [](const HXL3_vec_3d& a, const HXL3_vec_3d& b) {
    return distance(a, b) <= HXL3_current_globals().numeric_length_tolerance;
  };
  const bool is_reshaped = !std::ranges::equal(curve().shape().points(), reported_points_, is_reported);
  HXL3_g_node::output_to_application();
  if (is_reshaped) HXL3_frustum::HXL3_spline_changed(application_pointer());
  reported_points_ = curve().shape().points();
}
