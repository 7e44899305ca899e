/*
 * Answers the application's questions about the graph: which nodes of a kind exist, which nodes
 * are neighbours of a given one, and which application pointer belongs to a node. The public
 * functions contain little more than a name for the journal and a rule for finding nodes; the
 * templates list, list_of, find and pointer_of do the rest and pass the work to HXL3_call. Lists
 * are written to arrays of the caller and their count is returned, single neighbours through
 * output pointers with a bool. A null node counts as having no neighbours and no pointer.
 */
#include <functional>

#include "interface/call.h"
#include "interface/hxl3.h"
#include "nodes/caller_arrays.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"

// Lists of nodes and of their neighbours. Internal nodes, which the manager has made for itself, aren't
// listed.

namespace {

using system_driver = HXL3_idimension_system;

// Lists the nodes that `walk` visits.
template <class Node, class Walk>
int list(const char* name, HXL3_dimension_system* system, int capacity, Node** nodes, void** pointers,
         const Walk& walk) {
  // The walk has no check of the capacity: it hands over each node it accepts, and
  // HXL3_caller_arrays alone decides what is stored and what count() returns.
  const auto work = [&](system_driver& current) {
    HXL3_caller_arrays<Node> found(capacity, nodes, pointers);
    walk(current.node_lists, found);
    return found.count();
  };
  return HXL3_call(name, system, work, capacity, HXL3_journal_array{nodes, capacity},
                   HXL3_journal_array{pointers, capacity});
}

// Takes a list of a single node type, where being internal is the one reason for leaving a node
// out. Lists of geometry nodes hold mixed types, so those are filtered by their own walks.
template <class Node>
void add_all(HXL3_caller_arrays<Node>& found, const auto& nodes) {
  for (Node& node : nodes)
    if (!node.is_internal()) found.add(node);
}

// Lists the neighbours of a node.
template <class Of, class Node, class Ask>
int list_of(const char* name, HXL3_dimension_system* system, Of* of, int capacity, Node** nodes,
            void** pointers, const Ask& ask) {
  // std::invoke lets ask be a member function of the node or a free function that takes the node
  // first. A null node gives 0 before ask is reached, so ask may rely on a real node.
  const auto work = [&](system_driver&) { return of ? std::invoke(ask, *of, capacity, nodes, pointers) : 0; };
  return HXL3_call(name, system, work, of, capacity, HXL3_journal_array{nodes, capacity},
                   HXL3_journal_array{pointers, capacity});
}

// Writes the only neighbour of this kind. Returns whether there is one.
template <class Of, class Node, class Ask>
bool find(const char* name, HXL3_dimension_system* system, Of* of, Node** node, void** pointer,
          const Ask& ask) {
  // If there is no neighbour, both outputs keep their old values, so the caller must look at the
  // result before reading them. Either output may be null if the caller doesn't want it. The
  // result is 0 or 1, which is turned into a bool below.
  const auto work = [&](system_driver&) {
    Node* found = of ? std::invoke(ask, *of) : nullptr;
    if (!found) return 0;
    if (node) *node = found;
    if (pointer) *pointer = found->application_pointer();
    return 1;
  };
  return HXL3_call(name, system, work, of, static_cast<const void*>(node),
                   static_cast<const void*>(pointer)) != 0;
}

template <class Node>
void* pointer_of(const char* name, HXL3_dimension_system* system, Node* node) {
  return HXL3_call(
      name, system, [node](system_driver&) { return node ? node->application_pointer() : nullptr; }, node);
}

}  // namespace

// --- All nodes of a kind ---

int HXL3_list_g_nodes(HXL3_dimension_system* system, int capacity, HXL3_g_node** nodes, void** pointers) {
  // Each list is walked twice, once for geometry and once for sets, so the order holds within one
  // list and not across them. With g1, s1, g2 in the first list and g3 in the second, where s1 is
  // a set, the result is g1, g2, s1, g3.
  const auto walk = [](HXL3_node_lists& lists, HXL3_caller_arrays<HXL3_g_node>& found) {
    for (const HXL3_g_node_list* list : lists.g_node_lists())
      for (const bool sets : {false, true})  // geometry first, then rigid sets
        for (HXL3_basic_g_node& node : *list) {
          // A null result marks an entry of another type, so it must be tested before
          // is_auxiliary() and type are read.
          HXL3_g_node* g = node.as_any_g_node();
          if (g && !g->is_auxiliary() && (g->type == HXL3_g_node_type::set) == sets) found.add(*g);
        }
  };
  return list("HXL3_list_g_nodes", system, capacity, nodes, pointers, walk);
}

int HXL3_list_d_nodes(HXL3_dimension_system* system, int capacity, HXL3_d_node** nodes, void** pointers) {
  const auto walk = [](HXL3_node_lists& lists, HXL3_caller_arrays<HXL3_d_node>& found) {
    add_all(found, lists.d_nodes);
  };
  return list("HXL3_list_d_nodes", system, capacity, nodes, pointers, walk);
}

int HXL3_list_r_nodes(HXL3_dimension_system* system, int capacity, HXL3_r_node** nodes, void** pointers) {
  const auto walk = [](HXL3_node_lists& lists, HXL3_caller_arrays<HXL3_r_node>& found) {
    add_all(found, lists.r_nodes);
  };
  return list("HXL3_list_r_nodes", system, capacity, nodes, pointers, walk);
}

int HXL3_list_e_nodes(HXL3_dimension_system* system, int capacity, HXL3_e_node** nodes, void** pointers) {
  const auto walk = [](HXL3_node_lists& lists, HXL3_caller_arrays<HXL3_e_node>& found) {
    add_all(found, lists.e_nodes);
  };
  return list("HXL3_list_e_nodes", system, capacity, nodes, pointers, walk);
}

int HXL3_list_v_nodes(HXL3_dimension_system* system, int capacity, HXL3_variable_g_node** nodes,
                      void** pointers) {
  // Variables are found among the geometry nodes, so the same lists are walked as in
  // HXL3_list_g_nodes, and entries that don't convert to a variable are passed over.
  const auto walk = [](HXL3_node_lists& lists, HXL3_caller_arrays<HXL3_variable_g_node>& found) {
    for (const HXL3_g_node_list* list : lists.g_node_lists())
      for (HXL3_basic_g_node& node : *list)
        if (HXL3_variable_g_node* variable = node.as_variable_g_node(); variable && !variable->is_auxiliary())
          found.add(*variable);
  };
  return list("HXL3_list_v_nodes", system, capacity, nodes, pointers, walk);
}

int HXL3_list_p_nodes(HXL3_dimension_system* system, int capacity, HXL3_p_node** nodes, void** pointers) {
  // These nodes are reached through the geometry node that holds them, so their order follows that
  // of the geometry. Those of auxiliary geometry are skipped together with it, and add_all then
  // leaves out the internal ones of the rest.
  const auto walk = [](HXL3_node_lists& lists, HXL3_caller_arrays<HXL3_p_node>& found) {
    for (const HXL3_g_node_list* list : lists.g_node_lists())
      for (HXL3_basic_g_node& node : *list)
        if (HXL3_g_node* g = node.as_g_node(); g && !g->is_auxiliary()) add_all(found, g->p_nodes);
  };
  return list("HXL3_list_p_nodes", system, capacity, nodes, pointers, walk);
}

// --- Application pointers ---

void* HXL3_application_pointer(HXL3_dimension_system* system, HXL3_g_node* node) {
  // The overloads share one name, so the kind in brackets tells them apart in the journal.
  return pointer_of("HXL3_application_pointer (g_node)", system, node);
}
void* HXL3_application_pointer(HXL3_dimension_system* system, HXL3_d_node* node) {
  return pointer_of("HXL3_application_pointer (d_node)", system, node);
}
void* HXL3_application_pointer(HXL3_dimension_system* system, HXL3_r_node* node) {
  return pointer_of("HXL3_application_pointer (r_node)", system, node);
}
void* HXL3_application_pointer(HXL3_dimension_system* system, HXL3_variable_g_node* node) {
  return pointer_of("HXL3_application_pointer (v_node)", system, node);
}
void* HXL3_application_pointer(HXL3_dimension_system* system, HXL3_e_node* node) {
  return pointer_of("HXL3_application_pointer (e_node)", system, node);
}
void* HXL3_application_p_pointer(HXL3_dimension_system* system, HXL3_p_node* node) {
  return pointer_of("HXL3_application_p_pointer (p_node)", system, node);
}

// --- Neighbours ---

int HXL3_get_r_of_g(HXL3_dimension_system* system, HXL3_g_node* g, int capacity, HXL3_r_node** nodes,
                    void** pointers) {
  return list_of("HXL3_get_r_of_g", system, g, capacity, nodes, pointers, &HXL3_g_node::list_radius_nodes);
}

int HXL3_get_d_of_g(HXL3_dimension_system* system, HXL3_g_node* g, int capacity, HXL3_d_node** nodes,
                    void** pointers) {
  // A free function, unlike the members used by its neighbours; list_of passes g as its first
  // argument.
  return list_of("HXL3_get_d_of_g", system, g, capacity, nodes, pointers, HXL3_list_nodes_of_kind);
}

int HXL3_get_g_of_g(HXL3_dimension_system* system, HXL3_g_node* g, int capacity, HXL3_g_node** nodes,
                    void** pointers) {
  return list_of("HXL3_get_g_of_g", system, g, capacity, nodes, pointers, &HXL3_g_node::list_connected);
}

int HXL3_get_p_of_g(HXL3_dimension_system* system, HXL3_g_node* g, int capacity, HXL3_p_node** nodes,
                    void** pointers) {
  return list_of("HXL3_get_p_of_g", system, g, capacity, nodes, pointers, &HXL3_g_node::list_p_nodes);
}

int HXL3_get_g_of_d(HXL3_dimension_system* system, HXL3_d_node* d, int capacity, HXL3_g_node** nodes,
                    void** pointers) {
  return list_of("HXL3_get_g_of_d", system, d, capacity, nodes, pointers, &HXL3_d_node::g_nodes);
}

int HXL3_get_p_of_d(HXL3_dimension_system* system, HXL3_d_node* d, int capacity, HXL3_p_node** nodes,
                    void** pointers) {
  return list_of("HXL3_get_p_of_d", system, d, capacity, nodes, pointers, &HXL3_d_node::p_nodes);
}

int HXL3_get_d_of_p(HXL3_dimension_system* system, HXL3_p_node* p, int capacity, HXL3_d_node** nodes,
                    void** pointers) {
  return list_of("HXL3_get_d_of_p", system, p, capacity, nodes, pointers, &HXL3_p_node::dimensions);
}

int HXL3_get_e_of_v(HXL3_dimension_system* system, HXL3_variable_g_node* v, int capacity, HXL3_e_node** nodes,
                    void** pointers) {
  return list_of("HXL3_get_e_of_v", system, v, capacity, nodes, pointers,
                 &HXL3_variable_g_node::linked_equations);
}

int HXL3_get_v_of_e(HXL3_dimension_system* system, HXL3_e_node* e, int capacity, HXL3_variable_g_node** nodes,
                    void** pointers) {
  return list_of("HXL3_get_v_of_e", system, e, capacity, nodes, pointers, &HXL3_e_node::variables);
}

bool HXL3_get_s_of_g(HXL3_dimension_system* system, HXL3_g_node* g, HXL3_g_node** node, void** pointer) {
  // A set that is auxiliary is reported as no set at all, in line with HXL3_list_g_nodes, which
  // doesn't list it either.
  return find("HXL3_get_s_of_g", system, g, node, pointer, [](const HXL3_g_node& of) {
    HXL3_g_node* set = of.rigid_set();
    return set && !set->is_auxiliary() ? set : nullptr;
  });
}

bool HXL3_get_g_of_r(HXL3_dimension_system* system, HXL3_r_node* r, HXL3_g_node** node, void** pointer) {
  // g_node() returns a reference, so its address is never null and a radius that isn't null has an
  // answer.
  return find("HXL3_get_g_of_r", system, r, node, pointer,
              [](const HXL3_r_node& of) { return &of.g_node(); });
}

bool HXL3_get_v_of_r(HXL3_dimension_system* system, HXL3_r_node* r, HXL3_variable_g_node** node,
                     void** pointer) {
  // The member belongs to HXL3_v_node, which radius and dimension nodes have in common, so
  // HXL3_get_v_of_d asks in the same way.
  return find("HXL3_get_v_of_r", system, r, node, pointer, &HXL3_v_node::variable_node);
}

bool HXL3_get_v_of_d(HXL3_dimension_system* system, HXL3_d_node* d, HXL3_variable_g_node** node,
                     void** pointer) {
  return find("HXL3_get_v_of_d", system, d, node, pointer, &HXL3_v_node::variable_node);
}

bool HXL3_get_g_of_p(HXL3_dimension_system* system, HXL3_p_node* p, HXL3_g_node** node, void** pointer) {
  return find("HXL3_get_g_of_p", system, p, node, pointer,
              [](const HXL3_p_node& of) { return &of.g_node(); });
}

bool HXL3_get_r_of_v(HXL3_dimension_system* system, HXL3_variable_g_node* v, HXL3_r_node** node,
                     void** pointer) {
  // Asks in the other direction from HXL3_get_v_of_r; a variable whose main radius is null makes
  // find return false.
  return find("HXL3_get_r_of_v", system, v, node, pointer, &HXL3_variable_g_node::main_radius);
}

bool HXL3_get_d_of_v(HXL3_dimension_system* system, HXL3_variable_g_node* v, HXL3_d_node** node,
                     void** pointer) {
  return find("HXL3_get_d_of_v", system, v, node, pointer, &HXL3_variable_g_node::main_dimension);
}
