#include "preproc/align_inference.h"

#include <cmath>
#include <unordered_map>

#include "driver/idimension_system.h"
#include "foundation/eq_elt.h"
#include "foundation/heap.h"
#include "model/relations.h"
#include "nodes/d_node.h"
#include "nodes/relation_classes.h"

namespace {

// What something says about the senses of two directions that are parallel.
struct sense_relation {
  HXL3_g_node* first = nullptr;
  HXL3_g_node* second = nullptr;
  int sign = 0;         // 1: they look the same way, -1: opposite ways
  double weight = 0.0;  // the lightest is believed first

  // Not to be given up for the sake of others: when it is contradicted, both ends are at fault.
  bool is_firm() const { return weight < -1.5; }
};

// Weights of what can't be otherwise, and of what was asked for. What is merely so at present weighs more.
constexpr double held_together = -9999.0;
constexpr double asked_for = -10.0;
constexpr double per_auxiliary_end = 10.0;

struct by_weight {
  int operator()(const sense_relation& a, const sense_relation& b) const {
    const double resolution = HXL3_current_g3_globals().angular_resolution;
    return (a.weight > b.weight + resolution) - (a.weight < b.weight - resolution);
  }
};

int present_sign(double cosine) { return HXL3_is_zero_angle(cosine) ? 0 : cosine > 0.0 ? 1 : -1; }

// Of what a dimension may ask: nothing, the same sense, or the opposite one.
template <typename Sense>
int asked_sign(Sense sense) {
  constexpr int signs[] = {0, 1, -1};
  return signs[sense];
}

// Planes at a distance that lie on the same side of each other face each other, or look apart.
int sign_by_sides(const HXL3_d_node& d) {
  const HXL3_half_space side1 = d.half_space_of(*d.g_node_1()), side2 = d.half_space_of(*d.g_node_2());
  return !side1 || !side2 ? 0 : side1 == side2 ? -1 : 1;
}

auto& classes() { return HXL3_current_idimsys_hxl3_globals().relations->parallel.classes; }

class align_inference {
 public:
  void run(const HXL3_node_lists& lists) {
    for (HXL3_parallel_class& parallels : classes()) relate_held(parallels);
    for (const auto* dimensions : {&lists.d_nodes, &lists.extra_d_nodes})
      for (const HXL3_d_node& d : *dimensions)
        if (!d.is_set_aside()) relate_ends(d);
    while (!relations.is_empty()) apply(relations.pop());
    for (HXL3_parallel_class& parallels : classes()) write_marks(parallels);
  }

 private:
  struct element : HXL3_sign_elt {};

  // Fixed geometry, and that of one rigid set, keeps the senses that it has.
  void relate_held(const HXL3_parallel_class& parallels) {
    HXL3_g_node* fixed = nullptr;
    std::unordered_map<const HXL3_set_g_node*, HXL3_g_node*> in_sets;
    for (const auto& member : parallels.members) {
      HXL3_g_node& g = member.g_node();
      if (g.level() == HXL3_level::fixed) relate_to_first(fixed, g);
      if (const HXL3_set_g_node* set = g.rigid_set()) relate_to_first(in_sets[set], g);
    }
  }
  void relate_to_first(HXL3_g_node*& first, HXL3_g_node& g) {
    if (first)
      relate(*first, g, present_sign(HXL3_direction_cosine(*first->geometry, *g.geometry)), held_together);
    else
      first = &g;
  }

  void relate_ends(const HXL3_d_node& d) {
    HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
    const bool are_planes = g1.geometry->is_plane() && g2.geometry->is_plane();
    if (are_planes && d.is_dimension(HXL3_DISTANCE)) relate_as_asked(g1, g2, sign_by_sides(d));
    if (!d.is_dimension(HXL3_PARALLEL) && !d.implies_parallel()) return;
    if (are_planes) relate_as_asked(g1, g2, asked_sign(d.surface_orientation()));

    const double auxiliary_ends = per_auxiliary_end * (g1.is_auxiliary() + g2.is_auxiliary());
    if (const int sign = asked_sign(d.symmetry_sign())) return relate_as_asked(g1, g2, sign, auxiliary_ends);
    const double cosine = HXL3_direction_cosine(*g1.geometry, *g2.geometry);
    const int sign = present_sign(cosine);
    relate(g1, g2, sign ? sign : -1, std::abs(cosine) + auxiliary_ends);
  }
  // Of two wishes that contradict each other the one that holds at present comes first.
  void relate_as_asked(HXL3_g_node& g1, HXL3_g_node& g2, int sign, double more_weight = 0.0) {
    relate(g1, g2, sign, asked_for - sign * HXL3_direction_cosine(*g1.geometry, *g2.geometry) + more_weight);
  }
  void relate(HXL3_g_node& first, HXL3_g_node& second, int sign, double weight) {
    if (sign) relations.push({&first, &second, sign, weight});
  }

  void apply(const sense_relation& relation) {
    element &a = elements[relation.first], &b = elements[relation.second];
    const int known = HXL3_sign_elt::relative_sign(a, b);
    if (known == 0)
      HXL3_sign_elt::join_with_sign(a, b, relation.sign);
    else if (known != relation.sign && relation.is_firm())
      for (HXL3_g_node* end : {relation.first, relation.second})
        end->lower_solve_state(HXL3_solve_state::over_defined);
  }

  void write_marks(const HXL3_parallel_class& parallels) {
    for (const auto& member : parallels.members) {
      element& own = elements[&member.g_node()];
      auto& reference = static_cast<element&>(*own.first_member());
      member.g_node().geometry->set_geometry_mark(HXL3_sign_elt::relative_sign(reference, own));
    }
  }

  HXL3_heap<sense_relation, by_weight> relations;
  std::unordered_map<const HXL3_g_node*, element> elements;
};

}  // namespace

void HXL3_infer_alignments(HXL3_node_lists& lists) { align_inference().run(lists); }
