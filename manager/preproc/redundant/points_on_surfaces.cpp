#include "foundation/timer.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "preproc/preproc.h"

// A point on a line that lies in a plane is in that plane too, and the same goes for circles and for other
// surfaces.

namespace {

using kind = HXL3_g_node_type;

bool fixed(const HXL3_g_node& node) { return node.level() == HXL3_level::fixed; }

// Lines in what is round, and circles in anything, count as they are; else axes and centres do.
bool touches(const HXL3_g_node& curve, const HXL3_g_node& given) {
  return curve.type == kind::circle ||
         given.has_type(HXL3_kind_bit(kind::cylinder) | HXL3_kind_bit(kind::sphere));
}
bool ties(const HXL3_d_node& d, const HXL3_g_node& curve, const HXL3_g_node& given) {
  return touches(curve, given) ? d.is_coincident() : d.is_concentric();
}

bool is_tied(const HXL3_g_node& end, const HXL3_g_node& given, const HXL3_g_node& curve) {
  const bool starts_at_end = end.h_count <= curve.h_count;
  const HXL3_g_node &from = starts_at_end ? end : curve, &to = starts_at_end ? curve : end;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(from))
    if (half.partner()->owner() == &to && ties(half.d_node(), curve, given)) return true;
  const bool by_centre = !touches(curve, given);
  return fixed(end) && fixed(curve) && HXL3_lies_on(*end.geometry, by_centre, *curve.geometry, by_centre);
}

bool is_implied(HXL3_d_node& d) {
  const HXL3_h_node *near = &d.h_node_1(), *far = &d.h_node_2();
  const HXL3_g_node &given1 = *near->given_g_node(), &given2 = *far->given_g_node();
  const bool joins_point_and_surface = (given1.type == kind::point && given2.geometry->is_surface()) ||
                                       (given2.type == kind::point && given1.geometry->is_surface());
  if (!d.is_coincident() || !joins_point_and_surface) return false;
  if (fixed(*near->owner()) && fixed(*far->owner())) return false;
  if (fixed(*near->owner()) || (!fixed(*far->owner()) && far->owner()->h_count < near->owner()->h_count))
    std::swap(near, far);

  for (const HXL3_h_node& half : HXL3_open_h_nodes(*near->owner())) {
    const HXL3_g_node& curve = *half.partner()->owner();
    // The axis of a cylinder doesn't lie where its surface does.
    if (curve.type != kind::line && curve.type != kind::circle) continue;
    if (!ties(half.d_node(), curve, *near->given_g_node())) continue;
    if (is_tied(*far->owner(), *far->given_g_node(), curve)) return true;
  }
  return false;
}

}  // namespace

void HXL3_preproc::make_cu_po_sf_redundant() {
  const HXL3_timer timer("HXL3_preproc::make_cu_po_sf_redundant");
  if (!node_lists.seen.has_contact()) return;
  for (HXL3_d_node& d : node_lists.d_nodes)
    if (!d.is_set_aside() && !d.ends_not_open() && is_implied(d)) d.make_pending();
}
