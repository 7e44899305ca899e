/*
 * Checks the classes that group geometry nodes which are identical or parallel. A registry numbers
 * its classes, a relation node makes one geometry a member, and perpendicular relations connect
 * two parallel classes. The tests unite, merge and destroy these and then look at what members,
 * numbers and relations are left. A rigid set has registries of its own beside the system-wide
 * ones.
 */
#include "nodes/relation_classes.h"

#include <gtest/gtest.h>

#include "support/graph.h"

namespace {

using numbers = std::vector<std::int32_t>;

class relation_classes : public testing::Test, protected graph {
 protected:
  // The registry takes the new class in by its constructor, and each relation node enters itself
  // in the class and the member, so nothing else has to be stored here.
  template <typename Class>
  Class& class_of(HXL3_relation_registry<Class>& registry, std::initializer_list<HXL3_g_node*> members) {
    auto& made = *new Class(registry);
    for (HXL3_g_node* member : members) new HXL3_relation_node<Class>(made, *member);
    return made;
  }
  template <typename Class>
  static numbers numbers_of(const HXL3_relation_registry<Class>& registry) {
    numbers found;
    for (const Class& related : registry.classes) found.push_back(related.number);
    return found;
  }
  static std::int32_t parallel_class(const HXL3_g_node& node) { return node.geometry->parallel_class(); }

  HXL3_g_node& a = line();
  HXL3_g_node& b = line();
  HXL3_g_node& c = line();
  HXL3_relation_registries relations;
};

TEST_F(relation_classes, are_numbered_as_they_are_made) {
  class_of(relations.identity, {&a});
  class_of(relations.identity, {});
  class_of(relations.identity, {&b});
  EXPECT_EQ(numbers_of(relations.identity), (numbers{1, 2, 3}));
  relations.delete_empty();
  // The remaining classes keep their numbers, so a gap is left at 2. Only clear() makes the
  // numbering start again at 1.
  EXPECT_EQ(numbers_of(relations.identity), (numbers{1, 3}));

  relations.clear();
  EXPECT_EQ(a.geometry->relations().identity_class, 0);
  EXPECT_EQ(a.identity_class_record(), nullptr);
  EXPECT_EQ(class_of(relations.identity, {}).number, 1);
}

TEST_F(relation_classes, unite_in_the_older_one) {
  HXL3_parallel_class& first = class_of(relations.parallel, {&a});
  HXL3_parallel_class& second = class_of(relations.parallel, {&b, &c});
  EXPECT_FALSE(a.is_parallel(b));
  // The older class survives whatever the order of the arguments. The other one is emptied, not
  // deleted, so the reference to it can still be used below.
  EXPECT_EQ(&HXL3_parallel_class::unite(second, first), &first);
  EXPECT_TRUE(a.is_parallel(b) && a.is_parallel(c));
  EXPECT_EQ(c.parallel_class_record(), &first);
  EXPECT_TRUE(second.members.is_empty());
  EXPECT_EQ(&HXL3_parallel_class::unite(first, first), &first);
  EXPECT_EQ(first.members.count(), 3);
}

TEST_F(relation_classes, need_not_be_known_when_lines_are_found_parallel) {
  // Goes through the cases in turn: neither line has a class, then only b, then a has one of its
  // own as well. In the end both must be in one class.
  EXPECT_TRUE(a.record_parallel(b).is_dimension(HXL3_PARALLEL));
  class_of(relations.parallel, {&b});
  a.record_parallel(b);
  class_of(relations.parallel, {&a});
  a.record_parallel(b);
  EXPECT_TRUE(a.is_parallel(b));
}

TEST_F(relation_classes, of_a_rigid_set_are_its_own_affair) {
  HXL3_set_g_node& set = rigid_set();
  HXL3_parallel_class& system_wide = class_of(relations.parallel, {&a});
  // Here a belongs to a system-wide class and a local one at the same time, and each query must
  // find its own. Since b is only in the local one, its system-wide number is 0.
  HXL3_parallel_class& local = class_of(set.local_relations.parallel, {&b, &a});
  EXPECT_EQ(a.parallel_class_record(), &system_wide);
  EXPECT_EQ(a.local_parallel_class(), &local);
  EXPECT_EQ(parallel_class(b), 0);

  EXPECT_EQ(parallel_class(a), system_wide.number);

  // The set takes its local classes along, and the members must not keep a pointer to them.
  set.destroy();
  EXPECT_EQ(b.local_parallel_class(), nullptr);
}

TEST_F(relation_classes, end_with_their_nodes_and_perpendiculars) {
  HXL3_parallel_class& x = class_of(relations.parallel, {&a});
  HXL3_parallel_class& y = class_of(relations.parallel, {&b});
  HXL3_parallel_class& z = class_of(relations.parallel, {&c});
  new HXL3_perp_relation(x, y);
  new HXL3_perp_relation(y, z);
  EXPECT_TRUE(x.is_perpendicular_to(y) && y.is_perpendicular_to(x) && z.is_perpendicular_to(y));
  EXPECT_FALSE(x.is_perpendicular_to(z));

  // The relation between x and y vanishes, as they are now one class, and the one from y to z
  // passes to x. That leaves a single relation.
  x.merge(y);  // parallel after all, and so z is perpendicular to both
  EXPECT_FALSE(x.is_perpendicular_to(y) || y.is_perpendicular_to(z));
  EXPECT_TRUE(x.is_perpendicular_to(z));
  EXPECT_EQ(relations.parallel.perpendiculars.count(), 1);
  z.destroy();
  EXPECT_TRUE(relations.parallel.perpendiculars.is_empty());
  EXPECT_EQ(parallel_class(c), 0);

  // By now x holds a and b; the end of a node also ends its membership, which leaves one.
  b.destroy();
  EXPECT_EQ(x.members.count(), 1);
}

}  // namespace
