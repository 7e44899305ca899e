#pragma once

#include <vector>

#include "nodes/g_node.h"

// Geometry nodes that the constraints make equal in one respect are gathered in classes: the same geometry,
// the same centre, parallel. To ask whether two lines are parallel is then to compare two
// numbers.
//
// There is a registry of classes for each relation in the whole system, and one more in every rigid set,
// whose classes relate the members of the set alone. Only the numbers of the system's classes are written on
// the geometry. A registry owns its classes, and a class the records of its members.

template <typename Class>
class HXL3_relation_registry {
 public:
  explicit HXL3_relation_registry(HXL3_set_g_node* set = nullptr) : owner_set_(set) {}
  ~HXL3_relation_registry() { clear(); }
  HXL3_relation_registry(const HXL3_relation_registry&) = delete;
  HXL3_relation_registry& operator=(const HXL3_relation_registry&) = delete;

  HXL3_set_g_node* owner_set() const { return owner_set_; }  // none for the classes of the whole system
  void clear();
  void delete_empty();
  void reset_counters() { class_count = tidied_count = 0; }  // the next class is number 1 again
  void mark_tidied() { tidied_count = class_count; }
  std::int32_t next_number() { return ++class_count; }

  HXL3_typed_list<Class, HXL3_relation_registry> classes{this};
  std::int32_t class_count = 0;  // the highest number given
  // In the system: classes above this number relate nothing but members of sets.
  std::int32_t tidied_count = 0;

 private:
  HXL3_set_g_node* const owner_set_;
};

// Base of the classes of every relation.
template <typename Class>
class HXL3_relation_class : public HXL3_node {
 public:
  explicit HXL3_relation_class(HXL3_relation_registry<Class>& registry);
  void destroy() override;  // with the records of its members

  HXL3_relation_registry<Class>& registry() const { return *list_owner<HXL3_relation_registry<Class>>(); }
  HXL3_g_node* representative() const { return members.is_empty() ? nullptr : &members.first()->g_node(); }
  bool relates_anything() const { return members.first() && members.first()->next() != members.first(); }
  void merge(Class& other);  // takes over the members; the other stays, empty
  // The class with the smaller number takes over the members of the other, and is answered.
  static Class& unite(Class& a, Class& b);

  HXL3_typed_list<HXL3_relation_node<Class>, HXL3_relation_class> members{this};  // the known ones first
  const std::int32_t number;
};

// The record that a geometry node is a member of a class: HXL3_identity_node and its like.
template <typename Class>
class HXL3_relation_node final : public HXL3_node {
 public:
  HXL3_relation_node(Class& joined, HXL3_g_node& member);
  void destroy() override;

  Class& class_owner() const { return static_cast<Class&>(*list_owner<HXL3_relation_class<Class>>()); }
  HXL3_g_node& g_node() const { return g_node_; }
  void move_to_class(Class& target);

 private:
  bool is_in_set() const { return class_owner().registry().owner_set() != nullptr; }
  HXL3_relation_links& links() const;
  void take_place();  // in the class
  void enter_links();
  void leave_links();
  void write_number();

  HXL3_g_node& g_node_;
};

// --- The three relations ---

// Each knows where a node keeps its record, and its geometry the number of the class.

class HXL3_identity_class final : public HXL3_relation_class<HXL3_identity_class> {
 public:
  using HXL3_relation_class::HXL3_relation_class;

  static constexpr auto link = &HXL3_relation_links::identity;
  static constexpr auto class_number = &HXL3_relation_numbers::identity_class;
};

class HXL3_same_centre_class final : public HXL3_relation_class<HXL3_same_centre_class> {
 public:
  using HXL3_relation_class::HXL3_relation_class;

  static constexpr auto link = &HXL3_relation_links::same_centre;
  static constexpr auto class_number = &HXL3_relation_numbers::same_centre_class;
};

// Two parallel classes that are perpendicular to each other.
class HXL3_perp_relation final : public HXL3_node {
 public:
  HXL3_perp_relation(HXL3_parallel_class& a, HXL3_parallel_class& b);
  void destroy() override;

  HXL3_parallel_class& other(const HXL3_parallel_class& one) const { return &one == &first ? second : first; }

  HXL3_parallel_class& first;
  HXL3_parallel_class& second;
};

class HXL3_parallel_class final : public HXL3_relation_class<HXL3_parallel_class> {
 public:
  using HXL3_relation_class::HXL3_relation_class;
  void destroy() override;

  void merge(HXL3_parallel_class& other);  // takes over what the other is perpendicular to as well
  bool is_perpendicular_to(const HXL3_parallel_class& other) const {
    return perpendicular_to(other) != nullptr;
  }

  std::vector<HXL3_perp_relation*> perpendiculars;

  static constexpr auto link = &HXL3_relation_links::parallel;
  static constexpr auto class_number = &HXL3_relation_numbers::parallel_class;

 private:
  HXL3_perp_relation* perpendicular_to(const HXL3_parallel_class& other) const;
};

// As unite. Classes that aren't filled yet will find the constraint that makes the two nodes related.
template <typename Class>
void HXL3_unite_classes(Class* a, Class* b) {
  if (a && b) Class::unite(*a, *b);
}

// The same for all that has one centre, or is identical. What is in no class yet stands for itself.
const void* HXL3_centre_of(const HXL3_g_node& node);
const void* HXL3_identity_of(const HXL3_g_node& node);

// For geometry that will be parallel. The marks of both classes come to mean the same, by how the two look
// now.
void HXL3_unite_parallels(HXL3_g_node& a, HXL3_g_node& b);

using HXL3_identity_registry = HXL3_relation_registry<HXL3_identity_class>;
using HXL3_same_centre_registry = HXL3_relation_registry<HXL3_same_centre_class>;

class HXL3_parallel_registry final : public HXL3_relation_registry<HXL3_parallel_class> {
 public:
  using HXL3_relation_registry::HXL3_relation_registry;
  ~HXL3_parallel_registry() { clear(); }  // while the list of the relations is there

  HXL3_typed_list<HXL3_perp_relation> perpendiculars;  // newest first
};

// The registries of the system (HXL3_current_globals().relations) or of a rigid set.
struct HXL3_relation_registries {
  explicit HXL3_relation_registries(HXL3_set_g_node* set = nullptr)
      : identity(set), same_centre(set), parallel(set) {}

  void clear();
  void delete_empty();
  void reset_counters();

  HXL3_identity_registry identity;
  HXL3_same_centre_registry same_centre;
  HXL3_parallel_registry parallel;
};
