/*
 * Ties two parameter nodes together, which involves a third geometry besides the two ends that the
 * base class knows. The constructor enters the dimension in the lists of both parameter nodes and
 * of that third geometry, and destroy() takes it out again. Queries about rigid sets, fixed ends
 * and geometries ask the base class first or list all three themselves.
 */
#include "nodes/dimensions/equal_parameter_d_node.h"

#include "nodes/caller_arrays.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/p_node.h"

HXL3_equal_parameter_d_node::HXL3_equal_parameter_d_node(HXL3_p_node& first, HXL3_p_node& second,
                                                         HXL3_node_list& list, void* application_pointer)
    : HXL3_d_node(application_pointer ? nullptr : HXL3_int_dim_tv(HXL3_EQUAL_PARAMETER), first.g_node(),
                  first.other_g_node(), list, application_pointer, HXL3_EQUAL_PARAMETER),
      first_(first),
      second_(second),
      second_point_(second.other_g_node()) {
  first.ties.push_back(this);
  second.ties.push_back(this);
  second_point_.symmetries.push_back(this);
}

void HXL3_equal_parameter_d_node::destroy() {
  // The lists hold plain pointers to this dimension, so they are cleared before the base class
  // destroys it.
  std::erase(first_.ties, this);
  std::erase(second_.ties, this);
  std::erase(second_point_.symmetries, this);
  HXL3_d_node::destroy();
}

// Compares the help points on the present geometry.
bool HXL3_equal_parameter_d_node::is_satisfied() const {
  const auto place_of = [](const HXL3_p_node& p) { return p.d_node()->help_point_on(p.g_node()); };
  return place_of(first_).equal(place_of(second_));
}

HXL3_set_g_node* HXL3_equal_parameter_d_node::common_rigid_set() const {
  HXL3_set_g_node* set = HXL3_d_node::common_rigid_set();
  // If the base class finds no common set, the result is null whether or not the third geometry
  // has a set.
  return set == second_.other_g_node().rigid_set() ? set : nullptr;
}

bool HXL3_equal_parameter_d_node::ends_fixed() const {
  return HXL3_d_node::ends_fixed() && second_.other_g_node().is_fixed();
}

int HXL3_equal_parameter_d_node::g_nodes(int room, HXL3_g_node** nodes, void** pointers) const {
  HXL3_caller_arrays<HXL3_g_node> found(room, nodes, pointers);
  for (HXL3_g_node* node : {&first_.g_node(), &first_.other_g_node(), &second_.other_g_node()})
    found.add(*node);
  return found.count();
}

int HXL3_equal_parameter_d_node::p_nodes(int room, HXL3_p_node** nodes, void** pointers) {
  HXL3_caller_arrays<HXL3_p_node> found(room, nodes, pointers);
  for (HXL3_p_node* node : {&first_, &second_}) found.add(*node);
  return found.count();
}
