#include <cmath>
#include <vector>

#include "foundation/timer.h"
#include "model/measure.h"
#include "nodes/each_node.h"
#include "preproc/preproc.h"

namespace {

bool is_fixed(const HXL3_g_node& node) { return node.level() == HXL3_level::fixed; }

// An end that was moved to fixed geometry may have been made on free geometry. The constraint is of no more
// use only if it said no more about that than that it lies where the fixed geometry does.
bool replaces(const HXL3_d_node& d, const HXL3_g_node& end, HXL3_g_node& given) {
  if (is_fixed(given) || given.is_identical(end)) return true;
  return d.can_solve_end(given) || (d.depends_on(given) && !given.radius_free());
}

bool says_nothing(const HXL3_d_node& d) {
  if (d.is_dimension(HXL3_ANGLE) || !is_fixed(*d.g_node_1()) || !is_fixed(*d.g_node_2())) return false;
  if (!replaces(d, *d.g_node_1(), *d.given_g_node_1()) || !replaces(d, *d.g_node_2(), *d.given_g_node_2()))
    return false;
  return d.check_satisfied() < HXL3_satisfaction::violated;
}

// Angles that hold between the directions as fixed geometry has them.
void settle_fixed_angles(HXL3_node_lists& lists) {
  if (!lists.seen.has_dimension(HXL3_ANGLE)) return;
  std::vector<const HXL3_g_node*> fixed_by_class;
  for (const HXL3_g_node& node : HXL3_geometry_of(lists.unknown_g_nodes)) {
    const std::size_t number = node.geometry->parallel_class();
    if (number == 0 || !is_fixed(node)) continue;
    if (number >= fixed_by_class.size()) fixed_by_class.resize(number + 1);
    fixed_by_class[number] = &node;
  }
  const auto fixed_parallel_to = [&](const HXL3_g_node& node) {
    const std::size_t number = node.geometry->parallel_class();
    return number < fixed_by_class.size() ? fixed_by_class[number] : nullptr;
  };

  for (HXL3_d_node& d : lists.d_nodes) {
    if (d.is_set_aside() || d.variable_link || !d.is_dimension(HXL3_ANGLE) || !d.is_between_fixed_or_set())
      continue;
    const HXL3_g_node *fixed1 = fixed_parallel_to(*d.g_node_1()), *fixed2 = fixed_parallel_to(*d.g_node_2());
    double asked = 0.0, measured = 0.0;
    if (!fixed1 || !fixed2 || !d.required_value(asked, false) ||
        !HXL3_angle_between(*fixed1->geometry, *fixed2->geometry, measured))
      continue;
    const bool is_turned =
        fixed1->same_geometry_mark(*d.g_node_1()) != fixed2->same_geometry_mark(*d.g_node_2());
    // Half a turn doesn't matter.
    if (HXL3_is_zero_angle(std::sin((is_turned ? -asked : asked) - measured))) d.set_aside();
  }
}

}  // namespace

void HXL3_preproc::process_fixed_constraints(std::uint32_t mark, bool settle) {
  const HXL3_timer timer("HXL3_preproc::process_fixed_constraints");
  if (!settle) {
    for (HXL3_d_node& d : node_lists.d_nodes) {
      if (d.is_set_aside() || d.variable_link || !says_nothing(d)) continue;
      d.set_mark(mark);
      d.make_pending();
    }
    return;
  }
  // Some may have moved back to free geometry since.
  for (HXL3_d_node& d : node_lists.d_nodes) {
    if (!d.is_marked(mark)) continue;
    d.clear_mark(mark);
    if (d.is_set_aside() || d.variable_link) continue;
    const bool was_moved =
        !d.ends_fixed() || d.g_node_1()->is_set_representative() || d.g_node_2()->is_set_representative();
    if (was_moved) d.set_aside();
  }
  settle_fixed_angles(node_lists);
}
