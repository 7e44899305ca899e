#include <map>
#include <vector>

#include "foundation/timer.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/relation_classes.h"
#include "preproc/preproc.h"

// Planes that touch a surface may say which way they face it.

namespace {

// A tangency between a plane and a cylinder or sphere, which touch in one place; nothing for others.
struct tangency {
  explicit tangency(HXL3_g_node& end1, HXL3_g_node& end2) {
    if (end1.geometry->is_plane() == end2.geometry->is_plane()) return;
    plane = end1.geometry->is_plane() ? &end1 : &end2;
    surface = plane == &end1 ? &end2 : &end1;
    if (!surface->geometry->is_surface() || !surface->geometry->has_radius()) surface = nullptr;
  }
  explicit operator bool() const { return surface != nullptr; }

  HXL3_g_node* plane = nullptr;
  HXL3_g_node* surface = nullptr;
};

}  // namespace

// Two planes that lie in one another touch one cylinder, on the side where it has its axis: if each says how
// it faces the cylinder, that tells whether they look the same way.
void HXL3_preproc::imp_align_surf_orient_loops() {
  const HXL3_timer timer("HXL3_preproc::imp_align_surf_orient_loops");
  if (!node_lists.seen.has_dimension(HXL3_TANGENT)) return;
  std::map<std::pair<const void*, const void*>, HXL3_d_node*> first_tangents;
  std::vector<std::pair<HXL3_d_node*, HXL3_d_node*>> loops;
  for (HXL3_d_node& d : node_lists.d_nodes) {
    if (!d.is_dimension(HXL3_TANGENT) || !d.has_surface_orientation()) continue;
    const tangency found(*d.given_g_node_1(), *d.given_g_node_2());
    if (!found || !d.dimension_data()->surface_orientation()) continue;
    const auto [first, is_first] =
        first_tangents.try_emplace({HXL3_centre_of(*found.plane), found.surface}, &d);
    if (!is_first) loops.emplace_back(first->second, &d);
  }
  for (const auto& [first, second] : loops) {
    HXL3_g_node& plane1 = *tangency(*first->given_g_node_1(), *first->given_g_node_2()).plane;
    HXL3_g_node& plane2 = *tangency(*second->given_g_node_1(), *second->given_g_node_2()).plane;
    if (&plane1 == &plane2) continue;
    const bool look_alike =
        first->dimension_data()->surface_orientation() == second->dimension_data()->surface_orientation();
    HXL3_d_node& parallel = HXL3_make_d_node(plane1, plane2, HXL3_PARALLEL, node_lists.d_nodes,
                                             look_alike ? HXL3_ALIGNMENT_ALIGN : HXL3_ALIGNMENT_ANTI_ALIGN);
    parallel.make_pending();  // it tells the sense, and constrains nothing
  }
}
