#pragma once

#include <cstdint>

#include "foundation/node.h"
#include "foundation/stack.h"
#include "nodes/solve_state.h"
#include "values/g_node_type.h"

class HXL3_all_connected_data;
class HXL3_equal_para;
class HXL3_equal_size;
class HXL3_g_node;
class HXL3_h_node;
class HXL3_levelling;
class HXL3_set_g_node;
class HXL3_spline_g_node;
class HXL3_subdiagram_geometry_entry;
struct HXL3_transform_3d;
class HXL3_variable_g_node;

// What is placed, one after the other: geometry, rigid sets, variables, equal-size groups.
using HXL3_g_node_list = HXL3_typed_list<class HXL3_basic_g_node, struct HXL3_node_lists>;

// When a node can be taken out of the graph, to be placed in closed form.
enum class HXL3_resolvability : std::int32_t {
  not_now = -1,
  now = 0,
  after_others = 1,
  last = 2,
  not_needed = 3,  // known already, or moves with its rigid set
};

// A vertex of the constraint graph: whatever the solver can place. The kinds answer the as_… views of what
// they are; some derive through a virtual base, so the views are the only way from here to a kind.
class HXL3_basic_g_node : public HXL3_node {
 public:
  explicit HXL3_basic_g_node(HXL3_g_node_list* list);
  ~HXL3_basic_g_node() override;

  // --- What it is ---

  virtual HXL3_g_node* as_g_node() { return nullptr; }  // ordinary geometry, not a set
  virtual HXL3_g_node* as_any_g_node() { return nullptr; }
  virtual HXL3_spline_g_node* as_spline_g_node() { return nullptr; }
  virtual HXL3_variable_g_node* as_variable_g_node() { return nullptr; }
  virtual HXL3_set_g_node* as_set_g_node() { return nullptr; }
  virtual HXL3_equal_size* as_equal_size() { return nullptr; }
  virtual HXL3_equal_para* as_equal_para() { return nullptr; }
  virtual bool is_symmetry_star() const { return false; }
  bool is_spline_g_node() { return as_spline_g_node() != nullptr; }
  // Copies stand for the node that they were made from; a node of the application stands for itself.
  virtual HXL3_basic_g_node* as_basic_g_node() { return this; }
  virtual bool is_auxiliary() const { return false; }  // made by the manager for itself

  std::uint32_t type_bit() const { return HXL3_kind_bit(type); }
  bool has_type(std::uint32_t kinds) const { return (type_bit() & kinds) != 0; }

  // --- An evaluation: start, results, undo (driver/) ---

  virtual void reset();  // to the start of an evaluation, with the present status as history
  virtual void start_step() {}
  void update_dependants();        // re-reads what the application says, if that is news
  virtual void refresh_value() {}  // a variable or a group reads it off what it is tied to
  virtual void accept_status() { status.accept(); }
  virtual void swap_status(HXL3_undo_mode which) { status.swap(which); }
  virtual void report_status(HXL3_undo_mode) {}  // what changed since then
  virtual void output_to_application() {}
  virtual void undo_to_initial() {}
  virtual void undo_to_previous() { status.swap(HXL3_UNDO_TO_PREVIOUS); }
  virtual void save_as_previous() { status.save_as_previous(); }
  virtual void erase_auxiliary();  // destroys what the manager made for the last evaluation

  // Leads a visitor that has seen this node on to all that is linked with it (search/all_connected_data.h).
  virtual void walk_on(HXL3_all_connected_data& /*visitor*/, const HXL3_h_node* /*arrival*/) {}

  // --- Levelling and decomposition ---

  virtual int component_number() const { return 0; }
  virtual void set_tag(int value) { tag = value; }
  // Tags every node that can be reached with its level: the least number of dimensions on the way there, on
  // top of the given one. Distances are measured from the origin.
  void level_from(int level, HXL3_basic_g_node* origin);
  virtual void spread_level(HXL3_levelling&, HXL3_basic_g_node* /*origin*/) {}  // from here to the neighbours
  virtual int free_dof() const { return 0; }                                    // none while it is fixed
  // 1 when this node is resolved first, and so placed last; -1 when the other is; 0 when it doesn't matter.
  virtual int compare_resolution_order(HXL3_basic_g_node&) { return 0; }

  // --- Closed-form resolution (graph/resolve/) ---

  // Whether it can be taken out of the graph, now or after others. It only looks; what it finds out about the
  // node itself, try_resolve uses. When only the nearest solution will do, nothing is resolved that is badly
  // determined.
  virtual HXL3_resolvability mark_resolved(bool nearest_first) = 0;
  // Takes the node out of the graph. New constraints go to the dimensions.
  virtual bool try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown,
                           HXL3_node_list& dimensions) = 0;
  // Places the node. Only with `propagate` does it start from where its neighbours would carry it.
  virtual bool compute_position(bool propagate) = 0;  // false: it has no place
  virtual void mark_not_changed() = 0;
  virtual void discard_change() { solve_state = HXL3_solve_state::lost; }
  virtual void hold_dimensions() {}
  virtual void release_dimensions() {}
  virtual void hand_over_geometry();  // a solved numerical group has placed the node

  // --- State ---

  virtual HXL3_level level() const { return raw_level; }        // that of its set, when higher
  virtual HXL3_level given_level() const { return raw_level; }  // without what a super set says
  bool level_not_0() const { return level() != HXL3_level::free; }
  bool is_taken_out() const { return solve_state != HXL3_solve_state::unsolved; }  // of the graph
  bool is_placed() const { return solve_state >= HXL3_solve_state::placed; }

  HXL3_g_node_type type = HXL3_g_node_type::none;  // as it is solved: never ellipse, torus or cone
  HXL3_solve_state solve_state = HXL3_solve_state::unsolved;
  HXL3_level raw_level = HXL3_level::free;  // without what its set says
  HXL3_status_history<HXL3_g_node_status> status;
  std::int32_t number = 0;  // in order of creation, from 1; 0 outside a graph
  std::int32_t rank = 0;    // among the resolved nodes: what is placed first has the highest
  std::int32_t tag = 0;     // distance in dimensions, while levelling
  std::int32_t reference_index = -1;
  double measure = 0.0;                                      // key of the node in the queue of its level
  HXL3_subdiagram_geometry_entry* geometry_entry = nullptr;  // while the node is solved numerically
};
