/*
 * Tries one kind of splitter after another on the unresolved nodes until one leaves accepted
 * markers, then moves the ends of those markers to the unknown nodes. Without any direction in the
 * geometry only the first kind is tried, and nothing is tried when all of it is known.
 */
#include "graph/decompose/split_reducible.h"

#include "foundation/timer.h"
#include "graph/decompose/splitters.h"

namespace {

template <typename Splitter>
bool split_by(HXL3_node_lists& lists, std::vector<HXL3_split_marker_g_node*>& markers) {
  Splitter splitter(lists);
  splitter.split_all_components();
  // Copied because the splitter ends with this call. An empty list makes the result false, and the
  // fold below goes on to the next kind.
  markers = splitter.accepted_markers;
  return !markers.empty();
}

// The next kind of split only has its turn when the last one has led to nothing.
template <typename... Splitters>
void split_by_each(HXL3_node_lists& lists, std::vector<HXL3_split_marker_g_node*>& markers) {
  (split_by<Splitters>(lists, markers) || ...);
}

}  // namespace

bool HXL3_split_reducible(HXL3_node_lists& lists) {
  const HXL3_timer timer("HXL3_split_reducible");
  bool has_free = false, has_directions = false;
  for (HXL3_basic_g_node& node : lists.unresolved_g_nodes) {
    has_free |= !node.level_not_0();
    const HXL3_g_node* g = node.as_g_node();
    has_directions |= g && g->geometry->has_direction();
  }
  if (!has_free) return false;

  std::vector<HXL3_split_marker_g_node*> markers;
  if (has_directions)
    split_by_each<HXL3_split_with_angles, HXL3_split_drawing, HXL3_split_direction_set, HXL3_split_axial_set,
                  HXL3_split_without_angles, HXL3_split_line_set>(lists, markers);
  else
    split_by_each<HXL3_split_with_angles>(lists, markers);  // the others keep a direction

  for (HXL3_split_marker_g_node* marker : markers) marker->move_ends_to_list(lists.unknown_g_nodes);
  return !markers.empty();
}
