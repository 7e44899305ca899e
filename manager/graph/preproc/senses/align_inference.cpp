#include "graph/preproc/senses/align_inference.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <map>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/eq_elt.h"
#include "foundation/heap.h"
#include "model/dimension_help_points.h"
#include "model/measure.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/relation_classes.h"
#include "nodes/set_g_node.h"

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
constexpr double implied = -999.0;
constexpr double asked_for = -10.0;
constexpr double present_side = -1.0;
constexpr double per_auxiliary_end = 10.0;

// What is rigid keeps the angles between its directions, and their handedness. So the senses of some of them,
// multiplied, are the same in every body that has members of the same classes, up to the sign that is known.
struct sense_product {
  std::array<HXL3_g_node*, 3> members = {};  // the first `count` are multiplied
  int count = 0;
  int sign = 0;
  std::array<std::int32_t, 3> classes = {};  // that the body must have; those of centres are negative
};

struct by_weight {
  int operator()(const sense_relation& a, const sense_relation& b) const {
    const double resolution = HXL3_angular_resolution();
    return (a.weight > b.weight + resolution) - (a.weight < b.weight - resolution);
  }
};

double cosine(const HXL3_g_node& a, const HXL3_g_node& b) {
  return HXL3_direction_cosine(*a.geometry, *b.geometry);
}
int present_sign(double cosine) { return HXL3_is_zero_angle(cosine) ? 0 : cosine > 0.0 ? 1 : -1; }

// Of what a dimension may ask: nothing, the same sense, or the opposite one.
template <typename Sense>
int asked_sign(Sense sense) {
  constexpr int signs[] = {0, 1, -1};
  return signs[sense];
}

// Which way two surfaces face each other, where the dimension was made.
int sign_of_facing(const HXL3_d_node& d) {
  return d.has_surface_orientation() ? asked_sign(d.dimension_data()->surface_orientation()) : 0;
}

// Planes at a distance that lie on the same side of each other face each other, or look apart.
int sign_by_sides(const HXL3_d_node& d) {
  const HXL3_half_space side1 = d.half_space_of(*d.given_g_node_1()),
                        side2 = d.half_space_of(*d.given_g_node_2());
  return !side1 || !side2 ? 0 : side1 == side2 ? -1 : 1;
}

// The normal of what a plane touches. Round geometry is touched on the side where the plane is now.
HXL3_vec_3d outward_where_touched(const HXL3_d_node& d, const HXL3_geometry& plane,
                                  const HXL3_geometry& touched) {
  if (touched.has_radius())
    return HXL3_length_sign(dot(plane.position() - touched.position(), plane.direction())) *
           plane.direction();
  HXL3_help_point place(touched);
  HXL3_help_point_location(touched, *d.dimension_data(), place);
  return touched.surface_normal(place);
}

class align_inference {
 public:
  HXL3_certain_senses run(const HXL3_node_lists& lists) {
    const HXL3_relation_registries& registries = *HXL3_current_globals().relations;
    for (const HXL3_parallel_class& parallels : registries.parallel.classes)
      gather_held(parallels, &body::directions);
    for (const HXL3_same_centre_class& centred : registries.same_centre.classes)
      gather_held(centred, &body::centres);
    for (body& each : bodies) {
      compare_directions(each.directions);
      for (HXL3_g_node* g : each.directions) compare_centres(*g, each.centres);
    }
    for (const auto* dimensions : {&lists.d_nodes, &lists.extra_d_nodes})
      for (const HXL3_d_node& d : *dimensions)
        if (!d.is_set_aside()) relate_ends(d), relate_touching(d);
    HXL3_certain_senses certain;
    while (!relations.is_empty()) {
      const sense_relation relation = relations.pop();
      if (!relation.is_firm() && certain.empty()) certain = present_senses();
      apply(relation);
    }
    for (const HXL3_parallel_class& parallels : registries.parallel.classes) write_marks(parallels);
    return certain.empty() ? present_senses() : certain;
  }

 private:
  struct element : HXL3_sign_elt {
    std::vector<const sense_product*> products;
  };
  // Fixed geometry, or that of one rigid set: a member of each class that other bodies have too.
  struct body {
    std::vector<HXL3_g_node*> directions;
    std::vector<HXL3_g_node*> centres;
  };

  static std::int32_t class_of(const HXL3_g_node& g) { return g.geometry->parallel_class(); }
  static std::int32_t centre_of(const HXL3_g_node& g) { return g.geometry->relations().same_centre_class; }

  // --- What is held together ---

  template <typename Class>
  void gather_held(const Class& related, std::vector<HXL3_g_node*> body::*shared) {
    std::unordered_map<body*, HXL3_g_node*> first_members;
    const auto hold = [&](const HXL3_set_g_node* set, HXL3_g_node& g) {
      const auto [first, is_first] = first_members.try_emplace(&body_of(set), &g);
      if (!is_first && std::is_same_v<Class, HXL3_parallel_class>)
        relate(*first->second, g, present_sign(cosine(*first->second, g)), held_together);
    };
    for (const auto& member : related.members) {
      HXL3_g_node& g = member.g_node();
      if (g.level() == HXL3_level::fixed) hold(nullptr, g);
      const HXL3_set_g_node* set = g.rigid_set();
      if (set && set->level() != HXL3_level::fixed) hold(set, g);
    }
    if (first_members.size() < 2) return;
    for (const auto& [holder, first] : first_members) (holder->*shared).push_back(first);
  }
  body& body_of(const HXL3_set_g_node* set) {
    body*& found = bodies_by_set[set];
    if (!found) found = &bodies.emplace_back();
    return *found;
  }

  // Parallel directions follow one another. The others follow from few that span the space.
  void compare_directions(std::vector<HXL3_g_node*>& held) {
    std::vector<HXL3_g_node*> apart;
    for (HXL3_g_node* g : held) {
      const auto parallel = std::ranges::find_if(apart, [g](const HXL3_g_node* other) {
        return HXL3_directions_parallel(*g->geometry, *other->geometry);
      });
      if (parallel == apart.end())
        apart.push_back(g);
      else
        compare_two(**parallel, *g);
    }
    held = std::move(apart);

    constexpr std::size_t few = 8;
    for (std::size_t i = 0; i < held.size(); ++i)
      for (std::size_t j = 0; j < i; ++j) {
        compare_two(*held[j], *held[i]);
        for (std::size_t k = 0; k < std::min(j, few); ++k) compare_three({held[k], held[j], held[i]});
      }
  }
  void compare_two(HXL3_g_node& a, HXL3_g_node& b) {
    add_product({{&a, &b}, 2, present_sign(cosine(a, b)), {class_of(a), class_of(b)}});
  }
  // The angle between two of them and the handedness of all tell the sense of the third.
  void compare_three(std::array<HXL3_g_node*, 3> three) {
    const auto [a, b, c] = three;
    const int hand = present_sign(
        dot(cross(a->geometry->direction(), b->geometry->direction()), c->geometry->direction()));
    bool are_perpendicular = true;
    for (int turn = 0; turn < 3; ++turn) {
      const int sign = present_sign(cosine(*three[1], *three[2]));
      are_perpendicular &= sign == 0;
      add_product({three, 1, hand * sign, classes_of(three)});
      std::ranges::rotate(three, three.begin() + 1);
    }
    if (are_perpendicular) add_product({three, 3, hand, classes_of(three)});
  }
  static std::array<std::int32_t, 3> classes_of(const std::array<HXL3_g_node*, 3>& three) {
    return {class_of(*three[0]), class_of(*three[1]), class_of(*three[2])};
  }
  // Which of two centres comes first along a direction tells its sense. Of many, the first ones are enough:
  // every body has its centres in one order.
  void compare_centres(HXL3_g_node& g, const std::vector<HXL3_g_node*>& centres) {
    constexpr std::size_t few = 24;
    for (std::size_t i = 0; i < centres.size(); ++i)
      for (std::size_t j = 0; j < std::min(i, few); ++j) {
        const HXL3_g_node &a = *centres[j], &b = *centres[i];
        const HXL3_order_along order = HXL3_lies_on_projection(*g.geometry, *a.geometry, *b.geometry);
        if (order == HXL3_order_along::ahead || order == HXL3_order_along::behind)
          add_product({{&g}, 1, static_cast<int>(order), {class_of(g), -centre_of(a), -centre_of(b)}});
      }
  }

  void add_product(const sense_product& made) {
    if (made.sign == 0) return;
    const sense_product& product = products.emplace_back(made);
    if (product.count > 1)
      for (int i = 0; i < product.count; ++i) elements[product.members[i]].products.push_back(&product);
    compare(product);
  }

  // Where two bodies agree about all factors but one, that one follows.
  void compare(const sense_product& product) {
    for (int unknown = 0; unknown < product.count; ++unknown) {
      factors known;
      for (int i = 0; i < 3; ++i) {
        const int place = (unknown + i) % 3;
        known.classes[i] = product.classes[place];
        if (i > 0 && place < product.count) known.senses[i] = elements[product.members[place]].find();
      }
      const sense_product& other = *products_by_factors.try_emplace(known, &product).first->second;
      if (&other == &product) continue;
      int sign = product.sign * other.sign;
      for (int i = 0; i < product.count; ++i)
        if (i != unknown) sign *= relative_sign(*product.members[i], *other.members[i]);
      relate(*other.members[unknown], *product.members[unknown], sign,
             product.count == 1 ? held_together : implied);
    }
  }

  // --- What dimensions say, of the geometry that they were made on ---

  void relate_ends(const HXL3_d_node& d) {
    HXL3_g_node &g1 = *d.given_g_node_1(), &g2 = *d.given_g_node_2();
    const bool are_planes = g1.geometry->is_plane() && g2.geometry->is_plane();
    if (are_planes && d.is_dimension(HXL3_DISTANCE)) relate_as_asked(g1, g2, sign_by_sides(d));
    if (!d.is_dimension(HXL3_PARALLEL) && !d.implies_parallel()) return;
    if (are_planes) relate_as_asked(g1, g2, sign_of_facing(d));

    const double auxiliary_ends = per_auxiliary_end * (g1.is_auxiliary() + g2.is_auxiliary());
    if (const int sign = asked_sign(d.symmetry_sign())) return relate_as_asked(g1, g2, sign, auxiliary_ends);
    const double present = cosine(g1, g2);
    const int sign = present_sign(present);
    relate(g1, g2, sign ? sign : -1, std::abs(present) + auxiliary_ends);
  }
  // Two planes on either side of a cylinder look apart, if both face it the same way.
  void relate_touching(const HXL3_d_node& d) {
    HXL3_g_node *plane = d.given_g_node_1(), *touched = d.given_g_node_2();
    if (!plane->geometry->is_plane()) std::swap(plane, touched);
    const int facing = sign_of_facing(d);
    if (!facing || touched->geometry->is_plane() || class_of(*plane) == 0) return;
    const HXL3_vec_3d seen_side = facing * outward_where_touched(d, *plane->geometry, *touched->geometry);
    const auto [first, is_first] =
        touching.try_emplace({class_of(*plane), HXL3_centre_of(*touched)}, plane, seen_side);
    const auto& [other, other_side] = first->second;
    if (!is_first) relate(*other, *plane, present_sign(dot(seen_side, other_side)), present_side);
  }
  // Of two wishes that contradict each other the one that holds at present comes first.
  void relate_as_asked(HXL3_g_node& g1, HXL3_g_node& g2, int sign, double more_weight = 0.0) {
    relate(g1, g2, sign, asked_for - sign * cosine(g1, g2) + more_weight);
  }
  void relate(HXL3_g_node& first, HXL3_g_node& second, int sign, double weight) {
    if (sign) relations.push({&first, &second, sign, weight});
  }

  // --- What follows ---

  int relative_sign(const HXL3_g_node& a, const HXL3_g_node& b) {
    return HXL3_sign_elt::relative_sign(elements[&a], elements[&b]);
  }
  void apply(const sense_relation& relation) {
    const int known = relative_sign(*relation.first, *relation.second);
    if (known == 0) join(elements[relation.first], elements[relation.second], relation.sign);
  }
  // The members of one of the two classes have a new root, by which their products are looked up.
  void join(element& a, element& b, int sign) {
    const HXL3_eq_elt& root_of_a = *a.find();
    HXL3_eq_elt *moved = a.first_member(), *others = b.first_member();
    HXL3_sign_elt::join_with_sign(a, b, sign);
    if (!root_of_a.parent()) std::swap(moved, others);
    for (; moved != others; moved = moved->next_member())
      for (const sense_product* product : static_cast<element*>(moved)->products) compare(*product);
  }

  HXL3_certain_senses present_senses() {
    HXL3_certain_senses senses;
    for (auto& [node, own] : elements) {
      auto& root = static_cast<element&>(*own.find());
      senses[node] = {&root, HXL3_sign_elt::relative_sign(root, own)};
    }
    return senses;
  }
  void write_marks(const HXL3_parallel_class& parallels) {
    for (const auto& member : parallels.members) {
      element& own = elements[&member.g_node()];
      auto& reference = static_cast<element&>(*own.first_member());
      member.g_node().geometry->set_geometry_mark(HXL3_sign_elt::relative_sign(reference, own));
    }
  }

  // All factors of a product but the first: the classes of all, and which of their members agree.
  struct factors {
    std::array<std::int32_t, 3> classes = {};
    std::array<const HXL3_eq_elt*, 3> senses = {};
    auto operator<=>(const factors&) const = default;
  };

  HXL3_heap<sense_relation, by_weight> relations;
  std::deque<body> bodies;
  std::unordered_map<const HXL3_set_g_node*, body*> bodies_by_set;  // null for what is fixed
  std::deque<sense_product> products;
  std::map<factors, const sense_product*> products_by_factors;
  std::unordered_map<const HXL3_g_node*, element> elements;
  // By the direction of the planes and what they touch: the first of them, and where that one looks.
  std::map<std::pair<std::int32_t, const void*>, std::pair<HXL3_g_node*, HXL3_vec_3d>> touching;
};

}  // namespace

HXL3_certain_senses HXL3_infer_alignments(HXL3_node_lists& lists) {
  if (!lists.seen.has_geometry(HXL3_kinds_seen::directed)) return {};
  return align_inference().run(lists);
}
