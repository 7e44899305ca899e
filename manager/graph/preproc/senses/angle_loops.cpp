#include <cmath>
#include <map>
#include <memory>
#include <numbers>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/timer.h"
#include "graph/preproc/preproc.h"
#include "graph/preproc/senses/sense_blocks.h"
#include "model/measure.h"
#include "nodes/dimensions/copy_d_node.h"
#include "nodes/relation_classes.h"
#include "search/find_in_set.h"

// Directions that are perpendicular to a common one lie in a plane, where angles add up: of the three angles
// of a triangle, one says nothing new. An angle doesn't tell which way it turns; the loops that it takes part
// in may tell.

namespace {

using std::numbers::pi;

// An angle that tells which way it turns: from the first end to the second about an axis.
class angle_about_axis final : public HXL3_copy_d_node {
 public:
  angle_about_axis(HXL3_g_node& first, HXL3_g_node& second, HXL3_d_node& asked, HXL3_g_node& axis,
                   HXL3_node_list& list)
      : HXL3_copy_d_node(first, second, asked, list), axis_(axis.reference()) {}

  HXL3_g_node* angle_axis() const override { return *axis_; }

 private:
  const std::shared_ptr<HXL3_g_node* const> axis_;
};

// The directions across a normal, as places on a circle: two for each parallel class, which are opposite.
class directions_across {
 public:
  directions_across(HXL3_g_node& normal, const HXL3_certain_senses& certain)
      : normal_(normal), blocks_(loops_, certain) {}

  void add(HXL3_d_node& d) {
    HXL3_g_node &a = *d.given_g_node_1(), &b = *d.given_g_node_2();
    double value = 0.5 * pi;
    if (d.is_dimension(HXL3_ANGLE) && !d.stated_value(value)) return;
    for (HXL3_g_node* end : {&a, &b}) add_to_body(*end);
    const int from = place_of(a), to = place_of(b);
    const HXL3_vec_3d across = cross(a.geometry->direction(), b.geometry->direction());
    HXL3_g_node* axis = d.angle_axis();
    const bool turns_back = !axis && dot(across, normal_.geometry->direction()) < 0.0;
    const double turn = sense(axis ? *axis : normal_) * std::remainder(turns_back ? -value : value, 2.0 * pi);
    link({&d, axis ? blocks_.choice_of(*axis) : loops_.add_choice(), turn}, from, to,
         std::atan2(length(across), dot(a.geometry->direction(), b.geometry->direction())));
    if (d.is_dimension(HXL3_ANGLE)) loops_.make_optional();
  }

  // Answers whether bodies have to turn round. Else it is known what the angles mean.
  bool close(HXL3_node_lists& lists) {
    loops_.close();
    if (blocks_.tell(lists.extra_d_nodes)) return true;
    for (const HXL3_loops_of_places::loop& loop : loops_.loops())
      if (loops_.closes(loop)) retire(loop);
    for (const angle& each : angles_)
      if (is_open_angle(each) && loops_.is_turned(each.choice)) turn_round(each, lists.d_nodes);
    return false;
  }

 private:
  struct angle {
    HXL3_d_node* by;  // none between opposite directions, and within bodies
    int choice;
    double turn;  // about the normal, as it is now
  };

  static bool is_open_angle(const angle& each) {
    return each.by && each.by->is_dimension(HXL3_ANGLE) && !each.by->ends_not_open();
  }
  static int sense(const HXL3_g_node& normal) { return normal.geometry->geometry_mark() < 0 ? -1 : 1; }

  void link(const angle& linking, int from, int to, double present) {
    loops_.link(from, to, linking.choice, linking.turn, present);
    angles_.push_back(linking);
  }
  int place_of(const HXL3_g_node& node) {
    const auto [place, is_new] = places_.try_emplace(node.geometry->parallel_class(), 0);
    if (is_new) {
      place->second = loops_.add_place();
      link({nullptr, HXL3_loops_of_places::known, pi}, place->second, loops_.add_place(), pi);
    }
    return place->second + (node.geometry->geometry_mark() < 0);
  }

  // The members of a rigid set keep their angles. What is fixed is one such body.
  void add_to_body(HXL3_g_node& node) {
    const bool is_fixed = node.level() == HXL3_level::fixed;
    if ((!is_fixed && !node.is_in_rigid_set()) || !in_bodies_.insert(&node).second) return;
    const HXL3_set_g_node* set = is_fixed ? nullptr : node.rigid_set();
    const auto [body, is_first] = bodies_.try_emplace(set, &node);
    HXL3_g_node* axis = axis_in(set);
    double turn = 0.0;
    if (is_first || !axis ||
        !HXL3_angle_between(*body->second->geometry, *node.geometry, turn, axis->geometry.get()))
      return;
    turn = std::remainder(turn, 2.0 * pi);
    link({nullptr, blocks_.choice_of(*axis), sense(*axis) * turn}, place_of(*body->second), place_of(node),
         std::abs(turn));
  }

  // The first of a class is fixed, if any is.
  HXL3_g_node* axis_in(const HXL3_set_g_node* body) const {
    return body ? HXL3_find_member_with_relation(*body, normal_)
                : normal_.parallel_class_record()->representative();
  }

  void retire(const HXL3_loops_of_places::loop& loop) {
    const angle& last = angles_[loop.last];
    if (!is_open_angle(last)) return;
    last.by->make_pending();
  }
  // The axis is one that is fixed, or that moves with an end, so that it is there in time.
  void turn_round(const angle& found, HXL3_node_list& dimensions) {
    HXL3_g_node *first = found.by->given_g_node_1(), *second = found.by->given_g_node_2();
    HXL3_g_node* axis = axis_in(nullptr);
    if (axis->level() != HXL3_level::fixed && first->rigid_set()) axis = axis_in(first->rigid_set());
    if (!axis) axis = &normal_;
    double asked = 0.0;
    found.by->stated_value(asked);
    if (-sense(*axis) * found.turn * std::remainder(asked, 2.0 * pi) < 0.0) std::swap(first, second);
    auto& made = *new angle_about_axis(*first, *second, *found.by, *axis, dimensions);
    made.reset();
    found.by->make_pending();
  }

  HXL3_g_node& normal_;
  HXL3_loops_of_places loops_{2.0 * pi};
  HXL3_sense_blocks blocks_;
  std::unordered_map<std::int32_t, int> places_;                     // by parallel class
  std::unordered_map<const HXL3_set_g_node*, HXL3_g_node*> bodies_;  // a member of each
  std::unordered_set<const HXL3_g_node*> in_bodies_;
  std::vector<angle> angles_;
};

// Which classes of directions are perpendicular to each other, and a member of each.
class perpendicular_classes {
 public:
  void add(const HXL3_typed_list<HXL3_d_node>& dimensions) {
    for (const HXL3_d_node& d : dimensions) {
      if (!d.is_dimension(HXL3_PERPENDICULAR) || d.is_set_aside()) continue;
      HXL3_g_node &a = *d.given_g_node_1(), &b = *d.given_g_node_2();
      across_[a.geometry->parallel_class()].push_back(&b);
      across_[b.geometry->parallel_class()].push_back(&a);
    }
  }

  // Null when the ends aren't known to lie in one plane.
  HXL3_g_node* find_normal(const HXL3_d_node& d) {
    if (HXL3_g_node* axis = d.angle_axis())
      return d.is_planar_angle() && axis->geometry->has_direction() ? axis : nullptr;
    const HXL3_g_node *a = d.given_g_node_1(), *b = d.given_g_node_2();
    if (across_of(*a).size() > across_of(*b).size()) std::swap(a, b);
    for (HXL3_g_node* normal : across_of(*a))
      if (normal->is_perpendicular(*b) && !normal->is_parallel(*b)) return normal;
    return nullptr;
  }

 private:
  const std::vector<HXL3_g_node*>& across_of(const HXL3_g_node& node) {
    return across_[node.geometry->parallel_class()];
  }

  std::unordered_map<std::int32_t, std::vector<HXL3_g_node*>> across_;
};

}  // namespace

void HXL3_preproc::close_angle_loops() {
  const HXL3_timer timer("HXL3_preproc::close_angle_loops");
  if (!node_lists.seen.has_dimension(HXL3_ANGLE, HXL3_PERPENDICULAR)) return;
  perpendicular_classes perpendiculars;
  perpendiculars.add(node_lists.d_nodes);
  perpendiculars.add(node_lists.extra_d_nodes);
  const auto close_all = [&] {
    std::map<std::int32_t, directions_across> planes;
    for (HXL3_d_node& d : node_lists.d_nodes) {
      const bool is_angle = d.is_dimension(HXL3_ANGLE) || d.is_dimension(HXL3_PERPENDICULAR);
      if (!is_angle || d.is_set_aside() || d.ends_not_open() || d.variable_link || d.is_between_known())
        continue;
      if (HXL3_g_node* normal = perpendiculars.find_normal(d))
        planes.try_emplace(normal->geometry->parallel_class(), *normal, certain_senses).first->second.add(d);
    }
    bool is_turned = false;
    for (auto& [number, plane] : planes) is_turned |= plane.close(node_lists);
    return is_turned;
  };
  constexpr int most_rounds = 3;
  for (int round = 0; round < most_rounds && close_all(); ++round)
    certain_senses = HXL3_infer_alignments(node_lists);
}
