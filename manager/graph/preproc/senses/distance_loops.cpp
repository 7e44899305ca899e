#include <algorithm>
#include <cmath>
#include <optional>
#include <set>
#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/timer.h"
#include "graph/preproc/preproc.h"
#include "graph/preproc/senses/sense_blocks.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/relation_classes.h"
#include "nodes/set_g_node.h"

// Three shelves are 2, 3 and 1 apart. No distance tells by itself on which side the next shelf is, but on the
// way round all of them the distances come to nothing only if the 3 counts backwards. The same holds for
// rigid bodies between them, which can stand either way up.

namespace {

using kind = HXL3_g_node_type;

bool is_plane(const HXL3_g_node& node) { return node.geometry->is_plane(); }
bool is_first(const HXL3_g_node& a, const HXL3_g_node& b) {
  const bool is_fixed = a.level() == HXL3_level::fixed;
  return is_fixed != (b.level() == HXL3_level::fixed) ? is_fixed : a.number < b.number;
}
int sign_of(HXL3_side side) { return HXL3_is_negative(side) ? -1 : 1; }

// A constraint that says how far something is from a plane, wherever it lies along that. Round geometry
// counts by its centre or axis.
struct height {
  explicit height(HXL3_d_node& by) : d(&by), plane(by.given_g_node_1()), other(by.given_g_node_2()) {
    if (!is_plane(*plane)) std::swap(plane, other);
    if (!is_plane(*plane) || by.is_set_aside() || by.ends_not_open() || by.variable_link ||
        by.is_between_known() || by.depends_on(*other))
      return;
    const bool is_axis = other->geometry->centre_kind() == kind::line;
    const bool lies_in = other->geometry->has_radius() ? by.is_concentric() && other->type != kind::circle
                                                       : by.is_coincident();
    const bool runs_along = other->geometry->centre_kind() == kind::point || is_plane(*other) ||
                            (is_axis && (lies_in || other->is_perpendicular(*plane)));
    is_usable = runs_along && (lies_in || (by.is_dimension(HXL3_DISTANCE) && by.stated_value(value)));
    // Of two planes in one place, the later one goes to the front of the one that was there first.
    if (is_usable && is_plane(*other) && side(*plane) == HXL3_side::none && is_first(*other, *plane))
      std::swap(plane, other);
  }
  HXL3_side& side(const HXL3_g_node& end) const {
    HXL3_half_space_pair& sides = d->dimension_data()->half_space_pair;
    return &end == d->given_g_node_1() ? sides.end1 : sides.end2;
  }

  HXL3_d_node* d;
  HXL3_g_node *plane, *other;
  double value = 0.0;
  bool is_usable = false;
};

// Fixed geometry counts as one body; what stands alone belongs to none.
std::optional<const HXL3_set_g_node*> body_of(const HXL3_g_node& node) {
  if (node.level() == HXL3_level::fixed) return nullptr;
  return node.is_in_rigid_set() ? std::optional(node.rigid_set()) : std::nullopt;
}

// The points and pins at which bodies hang together, by these.
class joints_of_bodies {
 public:
  joints_of_bodies() {
    for (const HXL3_same_centre_class& centre : HXL3_current_globals().relations->same_centre.classes) {
      HXL3_g_node* node = centre.representative();
      if (!node ||
          (node->geometry->centre_kind() != kind::point && node->geometry->centre_kind() != kind::line))
        continue;
      std::set<const HXL3_set_g_node*> bodies;
      for (const HXL3_same_centre_node& member : centre.members)
        if (const auto body = body_of(member.g_node())) bodies.insert(*body);
      if (bodies.size() < 2) continue;
      for (const HXL3_set_g_node* body : bodies)
        numbers_at_[body].push_back(static_cast<int>(joints_.size()));
      joints_.push_back(node);
    }
  }

  std::vector<HXL3_g_node*> at(const auto& bodies) const {
    std::set<int> numbers;
    for (const auto& [body, place] : bodies)
      if (const auto found = numbers_at_.find(body); found != numbers_at_.end())
        numbers.insert(found->second.begin(), found->second.end());
    std::vector<HXL3_g_node*> found;
    for (const int number : numbers) found.push_back(joints_[number]);
    return found;
  }

 private:
  std::vector<HXL3_g_node*> joints_;
  std::unordered_map<const HXL3_set_g_node*, std::vector<int>> numbers_at_;
};

// All that has a place along one direction, that of a class of planes.
class places_along {
 public:
  places_along(const HXL3_parallel_class& parallels, const HXL3_certain_senses& certain)
      : reference_(*parallels.representative()),
        direction_(reference_.geometry->direction()),
        blocks_(loops_, certain) {
    for (const HXL3_parallel_node& member : parallels.members) add_to_body(member.g_node(), true);
  }

  void add(const height& found) {
    add_relatives(*found.other);
    const int from = place_of(*found.plane), to = place_of(*found.other);
    if (found.value == 0.0) return link(found.d, from, to, blocks_.choice_of(*found.plane), 0.0, 0.0);

    const HXL3_side side = found.side(*found.plane);
    free_height free{found, sign_of(side) * found.plane->geometry->geometry_mark()};
    free.plane_choice = blocks_.choice_of(*found.plane);
    if (is_plane(*found.other)) free.other_choice = blocks_.choice_of(*found.other);
    free.choice = HXL3_is_given(side) ? free.plane_choice : loops_.add_choice();
    const HXL3_vec_3d offset = found.other->geometry->position() - found.plane->geometry->position();
    link(found.d, from, to, free.choice, free.sign * found.value, std::abs(dot(offset, direction_)));
    loops_.make_optional();
    if (!HXL3_is_given(side)) free_heights_.push_back(free);
  }

  // Along an axis nothing keeps its place.
  void add(const joints_of_bodies& joints) {
    for (HXL3_g_node* joint : joints.at(bodies_))
      if (joint->geometry->centre_kind() == kind::point || joint->is_perpendicular(reference_))
        add_relatives(*joint);
  }

  // Answers whether planes have to look the other way. New dimensions tell all of them which way they look.
  bool close(HXL3_node_list& dimensions) {
    loops_.close();
    for (const free_height& free : free_heights_) {
      const int sign = free.sign * turn(free.choice);
      const auto settle = [&free](HXL3_g_node& plane, int towards_other) {
        HXL3_side& side = free.found.side(plane);
        if (!HXL3_is_given(side))
          side = towards_other > 0 ? HXL3_side::inferred_positive : HXL3_side::inferred_negative;
      };
      HXL3_g_node &plane = *free.found.plane, &other = *free.found.other;
      settle(plane, sign * turn(free.plane_choice) * plane.geometry->geometry_mark());
      if (is_plane(other)) settle(other, -sign * turn(free.other_choice) * other.geometry->geometry_mark());
      // For round geometry the side of the plane follows from how the two face each other.
      HXL3_dimension_data& record = *free.found.d->dimension_data();
      if (other.geometry->is_surface() && !is_plane(other) && !HXL3_is_given(record.alignment_value))
        record.alignment_value = HXL3_is_positive(free.found.side(plane)) ? HXL3_side::inferred_negative
                                                                          : HXL3_side::inferred_positive;
    }

    return blocks_.tell(dimensions);
  }

  // Distances that close a loop say nothing new.
  void retire_implied() {
    for (const HXL3_loops_of_places::loop& loop : loops_.loops()) {
      HXL3_d_node* last = links_by_[loop.last];
      if (!last || !last->is_dimension(HXL3_DISTANCE) || last->ends_not_open() || !loops_.closes(loop))
        continue;
      last->make_pending();
    }
  }

 private:
  struct free_height {
    height found;
    int sign;  // of the distance from the plane to the other end, along the direction
    int choice = 0;
    int plane_choice = 0;
    int other_choice = 0;
  };
  struct body {
    int place;
    HXL3_g_node* direction;
  };

  void link(HXL3_d_node* by, int from, int to, int choice, double length, double present) {
    loops_.link(from, to, choice, length, present);
    links_by_.push_back(by);
  }
  int turn(int choice) const { return loops_.is_turned(choice) ? -1 : 1; }

  int place_of(const HXL3_g_node& node) {
    const auto [place, is_new] = places_.try_emplace(HXL3_centre_of(node), 0);
    if (is_new) place->second = loops_.add_place();
    return place->second;
  }
  // The members of a rigid set keep their distances along a direction that the set has. What is fixed is one
  // such body.
  void add_to_body(HXL3_g_node& node, bool has_direction) {
    const auto key = body_of(node);
    if (!key) return;
    auto found = bodies_.find(*key);
    if (found == bodies_.end()) {
      if (!has_direction) return;
      found = bodies_.emplace(*key, body{loops_.add_place(), &node}).first;
    }
    if (has_direction && !is_plane(node)) return;
    HXL3_g_node& reference = *found->second.direction;
    const HXL3_vec_3d offset = node.geometry->position() - reference.geometry->position();
    const double length = dot(offset, reference.geometry->direction());
    link(nullptr, found->second.place, place_of(node), blocks_.choice_of(reference),
         length * reference.geometry->geometry_mark(), std::abs(dot(offset, direction_)));
  }
  // What shares its place may belong to several bodies. Planes are there already.
  void add_relatives(HXL3_g_node& node) {
    if (is_plane(node) || places_.contains(HXL3_centre_of(node))) return;
    if (const HXL3_same_centre_class* centre = node.same_centre_class_record())
      for (const HXL3_same_centre_node& member : centre->members) add_to_body(member.g_node(), false);
    else
      add_to_body(node, false);
  }

  const HXL3_g_node& reference_;
  const HXL3_dir_3d direction_;
  HXL3_loops_of_places loops_;
  HXL3_sense_blocks blocks_;
  std::vector<HXL3_d_node*> links_by_;           // null for those within bodies
  std::unordered_map<const void*, int> places_;  // by what has the same centre
  std::unordered_map<const HXL3_set_g_node*, body> bodies_;
  std::vector<free_height> free_heights_;
};

}  // namespace

void HXL3_preproc::fix_unidir_dis_loops() {
  const HXL3_timer timer("HXL3_preproc::fix_unidir_dis_loops");
  if (!node_lists.seen.has_plane()) return;
  std::unordered_map<const HXL3_parallel_class*, std::vector<height>> heights;
  for (HXL3_d_node& d : node_lists.d_nodes)
    if (const height found(d); found.is_usable)
      heights[found.plane->parallel_class_record()].push_back(found);

  const joints_of_bodies joints;
  const auto close_all = [&] {
    bool is_turned = false;
    for (const HXL3_parallel_class& parallels : HXL3_current_globals().relations->parallel.classes) {
      if (parallels.members.is_empty()) continue;
      places_along places(parallels, certain_senses);
      if (const auto found = heights.find(&parallels); found != heights.end())
        for (const height& each : found->second) places.add(each);
      places.add(joints);
      if (places.close(node_lists.extra_d_nodes))
        is_turned = true;
      else
        places.retire_implied();
    }
    return is_turned;
  };
  // A body that turns round for one direction does so for others too.
  constexpr int most_rounds = 3;
  for (int round = 0; round < most_rounds && close_all(); ++round)
    certain_senses = HXL3_infer_alignments(node_lists);
}
