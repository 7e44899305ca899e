/*
 * Sorts geometry into classes of common centre, direction, identity and radius. For centres and
 * directions, fixed nodes that are alike are put together first; then the constraints are followed
 * from each node still without a class, and last come the members and directions of rigid sets.
 * The radius pass walks through the centre classes, and the identity pass reads the numbers of
 * both, so centres must be done first, then radii, then identity.
 */
#include <algorithm>
#include <concepts>
#include <map>
#include <tuple>
#include <vector>

#include "foundation/timer.h"
#include "graph/preproc/classes/flat_geometry.h"
#include "graph/preproc/classes/relation_tidying.h"
#include "graph/preproc/preproc.h"
#include "nodes/each_node.h"
#include "nodes/quantities/equal_radius.h"
#include "nodes/set_g_node.h"
#include "search/like_geometry.h"

// The relation classes of the system are built anew in every evaluation. Each pass takes the nodes that are
// in no class yet, one after the other, and has a new class filled with all that is related to the node.

namespace {

HXL3_relation_registries& relations() { return *HXL3_current_globals().relations; }

// Fixed geometry that is alike belongs together without a constraint, so it goes first.
template <typename Class>
void seed_with_fixed(const HXL3_node_lists& lists, HXL3_relation_registry<Class>& registry,
                     HXL3_likeness likeness, bool (*takes_part)(const HXL3_g_node&),
                     void (*fill)(HXL3_g_node&, Class&)) {
  HXL3_like_geometry classes(likeness);
  for (HXL3_g_node& node : HXL3_geometry_of(lists.unknown_g_nodes)) {
    if (node.links.*Class::link || node.level() != HXL3_level::fixed || !takes_part(node)) continue;
    // The first node of its kind of likeness answers itself and opens a class. A later one that is
    // like it is filled into that same class, which exists because the first was filled before.
    const HXL3_g_node& like = classes.first_like(node);
    fill(node, &like == &node ? *new Class(registry) : (like.links.*Class::link)->class_owner());
  }
}

// The classes after the tidied ones hold only what rigid sets keep for themselves.
template <typename Class, typename Fill>
void classify_rest(const HXL3_node_lists& lists, HXL3_relation_registry<Class>& registry,
                   bool (*takes_part)(const HXL3_g_node&), Fill fill) {
  // Filling a class from one node can bring in nodes that come later in the list, so each is
  // checked for a record when its turn comes. A fill that takes only the node chooses the class
  // itself, as the identity pass does; any other gets a new one.
  const auto classify = [&](HXL3_g_node& node) {
    if (node.links.*Class::link || !takes_part(node)) return;
    if constexpr (std::invocable<Fill, HXL3_g_node&>)
      fill(node);
    else
      fill(node, *new Class(registry));
  };
  for (HXL3_g_node& node : HXL3_geometry_of(lists.unknown_g_nodes)) classify(node);
  // Has to stand between the two loops, since classes opened from here on count as those of the
  // sets.
  registry.mark_tidied();
  for (const HXL3_set_g_node& set : HXL3_sets_of(lists.unknown_g_nodes)) {
    for (const HXL3_si_node& entry : set.member_list) classify(entry.member);
    for (HXL3_g_node& made_up : HXL3_geometry_of(set.direction_list)) classify(made_up);
  }
}

bool any(const HXL3_g_node&) { return true; }
bool has_centre(const HXL3_g_node& node) { return node.type <= HXL3_g_node_type::sphere; }
bool has_direction(const HXL3_g_node& node) { return node.geometry->has_direction(); }

}  // namespace

void HXL3_preproc::tidy_centre() {
  const HXL3_timer timer("HXL3_preproc::tidy_centre");
  HXL3_same_centre_registry& classes = relations().same_centre;
  seed_with_fixed(node_lists, classes, HXL3_likeness::centre, has_centre, HXL3_add_to_same_centre_class);
  // Takes all kinds of geometry, though only those with a centre were compared above. A node that
  // nothing relates gets a class of its own, and the later passes rely on finding a record.
  classify_rest(node_lists, classes, any, HXL3_add_to_same_centre_class);
}

void HXL3_preproc::tidy_parallel() {
  const HXL3_timer timer("HXL3_preproc::tidy_parallel");
  if (!node_lists.seen.has_geometry(HXL3_kinds_seen::directed)) return;
  HXL3_parallel_registry& classes = relations().parallel;
  seed_with_fixed<HXL3_parallel_class>(node_lists, classes, HXL3_likeness::direction, has_direction,
                                       HXL3_add_to_parallel_class);
  classify_rest<HXL3_parallel_class>(node_lists, classes, has_direction, HXL3_add_to_parallel_class);
}

void HXL3_preproc::tidy_identity() {
  const HXL3_timer timer("HXL3_preproc::tidy_identity");
  HXL3_flat_geometry flat(node_lists);
  const auto in_one_plane = [&](HXL3_g_node& a, HXL3_g_node& b) { return flat.in_one_plane(a, b); };
  // Other geometry is the same when it has one centre, one kind and one radius.
  std::map<std::tuple<int, HXL3_g_node_type, int>, HXL3_identity_class*> classes;
  HXL3_identity_registry& identities = relations().identity;
  classify_rest(node_lists, identities, any, [&](HXL3_g_node& node) {
    // Circles with one axis and one radius can still lie in different planes, so the key below
    // isn't enough for them. They are found by following constraints, and their new class may be
    // united with one that a circle is in already.
    if (node.type == HXL3_g_node_type::circle)
      return HXL3_add_identical_circles(node, *new HXL3_identity_class(identities), in_one_plane);
    if (!node.same_centre_class_record()->relates_anything()) {
      new HXL3_identity_node(*new HXL3_identity_class(identities), node);
      return;
    }
    const HXL3_relation_numbers& numbers = node.geometry->relations();
    const int radius = node.geometry->has_radius() ? numbers.radius_class : 0;
    // Two spheres of centre class 3 and radius class 2 have the same key: the first finds a null
    // entry and opens the class, the second enters it. Kinds without a radius use 0, which is no
    // class number, as those start at 1.
    HXL3_identity_class*& identity = classes[{numbers.same_centre_class, node.type, radius}];
    if (!identity) identity = new HXL3_identity_class(identities);
    new HXL3_identity_node(*identity, node);
  });
}

// --- Equal radii ---

namespace {

bool has_constrained_radius(const HXL3_g_node& node) {
  return node.geometry->has_radius() && node.has_dependence_from();
}

// Radii that can't change any more are equal when they have one value.
void join_known_radii(std::vector<HXL3_g_node*> round) {
  // The list is a copy, so that dropping and sorting nodes here doesn't affect the one that
  // join_implied_radii goes through next.
  std::erase_if(round, [](HXL3_g_node* node) { return node->radius_free(); });
  std::ranges::stable_sort(round, {}, [](const HXL3_g_node* node) { return node->geometry->radius(); });
  // After sorting, equal radii are neighbours, and comparing each with the one before is enough:
  // 5, 3, 5 becomes 3, 5, 5, and only the last two are joined.
  for (std::size_t i = 1; i < round.size(); ++i)
    if (HXL3_equal_lengths(round[i - 1]->geometry->radius(), round[i]->geometry->radius()))
      HXL3_make_equal_radius_group(*round[i - 1], *round[i]);
}

// Geometry with one centre can be forced to have one radius too.
void join_implied_radii(const std::vector<HXL3_g_node*>& round) {
  for (HXL3_g_node* node : round)
    for (const HXL3_same_centre_node& member : node->same_centre_class_record()->members) {
      HXL3_g_node& other = member.g_node();
      // Comparing the numbers takes each pair once and leaves out the node itself.
      if (other.number <= node->number || !has_constrained_radius(other)) continue;
      if (!node->find_d_node_to(other) && HXL3_g_node::radius_equality_implied(*node, other))
        HXL3_make_equal_radius_group(*node, other);
    }
}

}  // namespace

void HXL3_preproc::tidy_radius() {
  const HXL3_timer timer("HXL3_preproc::tidy_radius");
  if (!node_lists.seen.has_geometry(HXL3_kinds_seen::round)) return;
  std::vector<HXL3_g_node*> round;
  for (HXL3_g_node& node : HXL3_geometry_of(node_lists.unknown_g_nodes)) {
    // Zero marks a radius without a class, so numbers of an earlier evaluation must not remain:
    // the last loop would take them for valid ones.
    node.geometry->relations().radius_class = 0;
    if (has_constrained_radius(node)) round.push_back(&node);
  }
  join_known_radii(round);
  join_implied_radii(round);

  int count = 0;
  // Groups are numbered first, and each radius still at zero then gets a number of its own. With
  // two groups and one single sphere, the groups are 1 and 2 and the sphere is 3.
  for (HXL3_basic_g_node& node : node_lists.unknown_g_nodes)
    if (HXL3_equal_size* group = node.as_equal_size()) group->set_class(++count);
  for (const HXL3_g_node& node : HXL3_geometry_of(node_lists.unknown_g_nodes)) {
    std::int32_t& number = node.geometry->relations().radius_class;
    if (node.geometry->has_radius() && number == 0) number = ++count;
  }
}
