/*
 * Adds planes for points where lines meet and for circles, with the coincidences that tie the
 * geometry to them. For a point, the lines through it are replaced by fixed equals where there are
 * some, filtered by what hangs on them, and spanned in pairs. For a circle, a plane that it
 * already lies in is used before a new one is made. One plane_maker serves the whole pass, so its
 * maps of equal lines, parallel groups and seen points are shared between the nodes.
 */
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/timer.h"
#include "model/internal_geometry.h"
#include "model/relations.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/each_node.h"
#include "preproc/preproc.h"
#include "search/common_neighbours.h"
#include "search/edge_collectors.h"
#include "search/reached_nodes.h"
#include "search/trees.h"

// Two lines that meet in a point span a plane, and a circle lies in one together with what touches it. Such
// planes are made explicit, since much can be placed only when they are known.

namespace {

using kind = HXL3_g_node_type;

bool is_concentric(const HXL3_d_node& d) { return d.is_concentric(); }
bool is_axis(const HXL3_g_node& node) {
  return node.has_type(HXL3_kind_bit(kind::line) | HXL3_kind_bit(kind::cylinder));
}
bool is_centre(const HXL3_g_node& node) { return node.geometry->centre_kind() == kind::point; }
bool is_fixed(const HXL3_g_node& node) { return node.level() == HXL3_level::fixed; }

class plane_maker {
 public:
  explicit plane_maker(HXL3_node_lists& lists) : lists_(lists) {}

  void span_by_lines(HXL3_g_node& point);
  void add_around(HXL3_g_node& circle);

 private:
  HXL3_g_node& make(const HXL3_g_node& source, const HXL3_dir_3d& normal);
  void put(HXL3_g_node& geometry, HXL3_g_node& plane);
  void span(HXL3_g_node& point, HXL3_g_node& line1, HXL3_g_node& line2);
  bool are_parallel(HXL3_g_node& a, HXL3_g_node& b);
  HXL3_g_node& known_equal(HXL3_g_node& line);  // the line itself, if no equal one is fixed

  HXL3_node_lists& lists_;
  std::unordered_map<const HXL3_g_node*, int> directions_;  // groups that constraints keep parallel
  std::unordered_map<const HXL3_g_node*, HXL3_g_node*> known_equals_;
  std::unordered_set<const HXL3_g_node*> seen_points_;
};

HXL3_g_node& plane_maker::make(const HXL3_g_node& source, const HXL3_dir_3d& normal) {
  auto* plane =
      new HXL3_g_node(std::make_unique<HXL3_internal_plane>(HXL3_pla_3d(source.geometry->position(), normal)),
                      &lists_.unknown_g_nodes);
  plane->reset();
  plane->set_component_number(source.component_number());
  return *plane;
}

void plane_maker::put(HXL3_g_node& geometry, HXL3_g_node& plane) {
  // This avoids a second coincidence where one exists already, also by way of an equal node, and
  // keeps add_around() from tying its first plane to itself.
  if (&geometry != &plane && !geometry.find_coincidence_through_identities(plane))
    HXL3_make_d_node(plane, geometry, HXL3_COINCIDENT, lists_.d_nodes);
}

// --- Of two lines ---

// Enough hangs on the line for its plane to be of use.
bool is_held(const HXL3_g_node& line) {
  if (line.is_in_rigid_set()) return false;
  int parallels = 0, centres = 0;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(line)) {
    const HXL3_d_node& d = half.d_node();
    parallels += d.is_dimension(HXL3_PARALLEL);
    centres += d.is_concentric() && is_centre(*half.partner()->owner());
    // Tested after each neighbour, so their order doesn't matter: three centres are enough, or two
    // and a parallel, while two centres alone are not.
    if (centres >= 3 || (centres == 2 && parallels > 0)) return true;
  }
  return false;
}

void plane_maker::span(HXL3_g_node& point, HXL3_g_node& line1, HXL3_g_node& line2) {
  if (line1.component_number() != line2.component_number() ||
      HXL3_directions_parallel(*line1.geometry, *line2.geometry))
    return;
  // Besides the point itself, another centre or a plane that both lines share stops this, so no
  // further plane is made for them.
  for (const auto& both : HXL3_common_neighbours(line1, is_concentric, line2, is_concentric))
    if (both.node != &point && (is_centre(*both.node) || both.node->geometry->is_plane())) return;
  HXL3_g_node& plane = make(point, unit(cross(line1.geometry->direction(), line2.geometry->direction())));
  for (HXL3_g_node* spanning : {&point, &line1, &line2}) put(*spanning, plane);
  // Two fixed lines that cross leave their plane no freedom.
  if (is_fixed(line1) && is_fixed(line2)) plane.toggle_fixed();
}

// The whole group is looked through once: long rows of equal lines are common.
HXL3_g_node& plane_maker::known_equal(HXL3_g_node& line) {
  if (!known_equals_.contains(&line)) {
    std::vector<HXL3_g_node*> equals;
    HXL3_g_node* known = nullptr;
    for (HXL3_g_node& equal : HXL3_reached_nodes(line, HXL3_joins_identical, HXL3_h_state::open)) {
      equals.push_back(&equal);
      if (!known && is_fixed(equal)) known = &equal;
    }
    // Without a fixed line, each one stands for itself. With one, the whole group maps to it, so
    // span_by_lines() can get the same line more than once.
    for (HXL3_g_node* equal : equals) known_equals_[equal] = known ? known : equal;
  }
  return *known_equals_[&line];
}

// Where many lines meet, each is joined with the next two: that relates them all. Points in one place see the
// same lines.
void plane_maker::span_by_lines(HXL3_g_node& point) {
  if (seen_points_.contains(&point)) return;
  for (const HXL3_g_node& equal : HXL3_reached_nodes(point, HXL3_joins_identical, HXL3_h_state::open))
    seen_points_.insert(&equal);
  HXL3_half_edges edges;
  HXL3_collect_edges_across_coincidences(point, HXL3_CONCENTRIC, edges);
  std::vector<HXL3_g_node*> lines;
  for (int i = 0; i < edges.count(); ++i) {
    HXL3_g_node& far = *edges[i]->partner()->owner();
    if (!is_axis(far)) continue;
    HXL3_g_node& line = known_equal(far);
    // The kind is tested again, as the fixed equal may be another node than the one tested above.
    if (is_axis(line) && is_held(line)) lines.push_back(&line);
  }
  // Five lines give 7 pairs instead of 10, and twenty give 37 instead of 190. A line isn't paired
  // with itself, which could happen after several were replaced by one fixed line.
  for (std::size_t i = 0; i < lines.size(); ++i)
    for (std::size_t next = i + 1; next < lines.size() && next <= i + 2; ++next)
      if (lines[i] != lines[next]) span(point, *lines[i], *lines[next]);
}

// --- Of a circle ---

bool plane_maker::are_parallel(HXL3_g_node& a, HXL3_g_node& b) {
  const auto fixes_direction = [](const HXL3_h_node& half) {
    return half.is_open() && half.d_node().fixes_direction();
  };
  if (!directions_.contains(&a)) {
    // The size before the insertion is an unused number, as the map grows with each group: after a
    // first group of three nodes, the next one gets 3.
    const int number = static_cast<int>(directions_.size());
    for (const HXL3_g_node& node : HXL3_reached_nodes(a, fixes_direction)) directions_[&node] = number;
  }
  const auto other = directions_.find(&b);
  return other != directions_.end() && other->second == directions_[&a];
}

void plane_maker::add_around(HXL3_g_node& circle) {
  HXL3_half_edges edges;
  HXL3_collect_edges_across_identity_makers(circle, edges);
  std::vector<HXL3_g_node*> planes, touching;
  for (int i = 0; i < edges.count(); ++i) {
    HXL3_g_node& far = *edges[i]->partner()->owner();
    HXL3_d_node& d = edges[i]->d_node();
    if (far.geometry->is_plane() && d.is_coincident()) planes.push_back(&far);
    if (!d.is_dimension(HXL3_TANGENT) || d.source() != &d) continue;
    // Circles can touch in space with different axes, and only those with parallel axes fit into
    // one plane. A line is taken without this test.
    if (far.type == kind::line || (far.type == kind::circle && are_parallel(circle, far)))
      touching.push_back(&far);
  }
  if (planes.empty() && touching.empty()) return;
  // A circle that was put into a plane on an earlier turn has it among its planes here, so
  // touching circles can share one plane instead of each getting its own.
  if (planes.empty()) {
    planes.push_back(&make(circle, circle.geometry->direction()));
    HXL3_make_d_node(*planes.front(), circle, HXL3_COINCIDENT, lists_.d_nodes, HXL3_ALIGNMENT_ALIGN);
  }
  HXL3_g_node& plane = *planes.front();
  for (HXL3_g_node* other : touching) {
    HXL3_g_node* its_plane = nullptr;
    if (other->type == kind::circle)
      for (const HXL3_h_node& half : HXL3_open_h_nodes(*other))
        if (half.partner()->owner()->geometry->is_plane() && half.d_node().is_coincident())
          its_plane = half.partner()->owner();
    // A touching circle that has a plane passes that plane on, so the two planes are joined and
    // the circle needs no second coincidence.
    put(its_plane ? *its_plane : *other, plane);
  }
  for (HXL3_g_node* other : planes) put(*other, plane);
}

}  // namespace

void HXL3_preproc::add_planes() {
  const HXL3_timer timer("HXL3_preproc::add_planes");
  if (!node_lists.seen.has_geometry(HXL3_kinds_seen::directed)) return;
  // The nodes are collected first, since the maker creates new planes with the same list.
  std::vector<HXL3_g_node*> present;
  for (HXL3_g_node& node : HXL3_geometry_of(node_lists.unknown_g_nodes)) present.push_back(&node);
  plane_maker maker(node_lists);
  for (HXL3_g_node* node : present) {
    if (node->type == kind::point) maker.span_by_lines(*node);
    if (node->type == kind::circle) maker.add_around(*node);
  }
}
