#pragma once

#include <array>
#include <cstddef>
#include <deque>
#include <map>
#include <memory_resource>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "numeric/dependent_geometries.h"
#include "numeric/rows/matrix_row.h"
#include "numeric/subdiagram_state.h"

// What an unknown stands for.
enum class HXL3_unknown_kind : char {
  translation,
  rotation,
  radius,    // of a geometry
  parameter  // where a dimension ends on a curve or surface; or the number that drives it
};

// A subdiagram: a part of the constraint graph that is solved together, as one system of nonlinear equations.
// It knows the unknowns, the residuals and the sparse Jacobian, so that solvers see numbers and no nodes.
//
// First add the nodes that may move, then the rows (numeric/row_assembly.h). As long as the system lives, the
// nodes refer to their entries. They stay where they are until a solution is committed.
class HXL3_subdiagram {
 public:
  // All unknowns and residuals are lengths: a turn counts as the way on a circle with the size as its
  // circumference.
  explicit HXL3_subdiagram(double size);
  ~HXL3_subdiagram();
  HXL3_subdiagram(const HXL3_subdiagram&) = delete;
  HXL3_subdiagram& operator=(const HXL3_subdiagram&) = delete;

  // --- Unknowns ---

  // A node with all freedoms of its kind, and its radius or value.
  HXL3_subdiagram_geometry_entry& add_unknown(HXL3_basic_g_node& node);
  // A body without its radius. As a rigid set, geometry also moves along itself.
  void add_mover(HXL3_g_node& node, HXL3_g_node_type as_kind);
  // A body that moves as one with the leader, which was added before.
  void add_follower(HXL3_g_node& node, HXL3_g_node& leader);

  // Of any node: one that wasn't added is fixed, or moves with its rigid set.
  HXL3_subdiagram_geometry_entry& entry(HXL3_basic_g_node& node);
  // Of the place where a dimension ends on a curve or surface: 0 for t or u, 1 for v.
  HXL3_scalar_unknown& parameter(HXL3_d_node& dimension, HXL3_g_node& end, int index);
  // The same for a parameter node. Its dimension may have no row here: if nothing moves there, it is known.
  HXL3_scalar_unknown& parameter(const HXL3_p_node& place, int index);

  // Reads from the constraints whose shape depends on which other geometry. Call it before rows are added.
  void add_dependences(std::span<HXL3_v_node* const> among);
  const HXL3_dependent_geometries& shapes() const { return shapes_; }

  // --- The equations ---

  template <typename Row, typename... Arguments>
  Row& add_row(Arguments&&... arguments) {
    Row* row = memory().new_object<Row>(*this, std::forward<Arguments>(arguments)...);
    enter_row(*row);
    return *row;
  }

  // Makes a contact a part of the state, for a row that follows it from step to step.
  void follow(HXL3_contact& contact) { contacts_.push_back(&contact); }

  // An equation at the present state: its residual, and its row of the Jacobian. A column may stand there
  // several times; its derivatives then add up.
  struct equation {
    HXL3_matrix_row* row;
    int index;      // in its row
    bool is_angle;  // times the length per radian
    double residual;
    std::span<const int> columns;
    std::span<double> derivatives;

    // By how much a step changes the residual of the linearised equation.
    double change_by(std::span<const double> step) const {
      double sum = 0.0;
      for (std::size_t i = 0; i < columns.size(); ++i) sum += derivatives[i] * step[columns[i]];
      return sum;
    }
    // Adds its derivatives, times the factor, to the gradient of a sum.
    void add_to(std::span<double> gradient, double factor) const {
      for (std::size_t i = 0; i < columns.size(); ++i) gradient[columns[i]] += factor * derivatives[i];
    }
  };

  int unknown_count() const { return unknown_count_; }
  // The first column of each body, and of each place on a curve or surface.
  std::span<const int> column_blocks() const { return column_blocks_; }
  std::span<const HXL3_unknown_kind> unknown_kinds() const { return unknown_kinds_; }
  // Their residuals have to vanish.
  std::span<const equation> equations() const { return std::span(equations_).first(goals_start_); }
  // Their residuals shall become as small as the equations allow. Their rows are added last.
  std::span<const equation> goals() const { return std::span(equations_).subspan(goals_start_); }
  std::span<const equation> all_equations() const { return equations_; }
  double size() const { return size_; }
  double length_per_radian() const { return length_per_radian_; }

  // Memory for solvers, valid as long as the system lives.
  std::pmr::polymorphic_allocator<> memory() const { return &memory_; }

  // --- For solvers; none of it allocates ---

  bool evaluate();       // all residuals and derivatives; false where one isn't defined
  void accept_errors();  // subtracts the present residuals from all later ones
  // Marks the unknowns at a bound, or at a corner of a curve or sweep, that the step would take past it.
  // False when there are none.
  bool hold_at_limits(const double* columns, std::vector<char>& is_held) const;
  // Ends the step at the next bound or corner. Returns the part that is left of it.
  double limit_step(std::span<double> step) const;
  void take_step(const double* columns);

  // To save over an older state allocates nothing.
  void save(HXL3_subdiagram_state& saved) const;
  void restore(const HXL3_subdiagram_state& saved);
  // The same with all residuals and derivatives.
  struct evaluated_places {
    HXL3_subdiagram_state places;
    std::vector<double> residuals, derivatives;
  };
  void save(evaluated_places& saved) const;
  void restore(const evaluated_places& saved);

  void commit() const;  // moves the nodes to the present state

 private:
  friend class HXL3_matrix_row;
  using help_place = HXL3_subdiagram_state::help_place;

  // The bound that the step would pass along a parameter, if it is a pole: all meridians of a closed surface
  // meet there. In a drag, the step continues on the opposite meridian.
  std::optional<double> pole_on_path(const help_place& place, int parameter, const double* columns) const;
  // With the part of the step that leads to the next bound or corner of each scalar unknown.
  void for_each_limit(const double* columns, auto visit) const;

  void enter_columns(HXL3_subdiagram_geometry_entry& added, bool has_scalar);
  help_place& enter_place(HXL3_d_node& dimension, HXL3_g_node& end, bool is_held);
  void enter_row(HXL3_matrix_row& row);
  void lay_out_derivatives();
  void bring_followers();
  bool evaluate_row(const HXL3_matrix_row& row, equation* first);

  // --- Unknowns on which shapes depend: numeric/shape_derivatives.cpp ---

  // Unknowns such that each row depends on at most one of them. So one step gives the derivatives with
  // respect to all of them.
  struct shape_group {
    struct dependence {
      std::size_t first_equation;
      int unknown;
    };
    std::vector<int> unknowns;
    std::vector<dependence> rows;
  };
  void group_shape_unknowns();
  bool differentiate_shapes();
  bool add_difference_quotients(const shape_group& group, double step, std::vector<double>& quotients);
  static std::pmr::memory_resource* kept_memory();

  alignas(std::max_align_t) std::array<std::byte, 32768> first_piece_;  // a small system needs no more
  mutable std::pmr::monotonic_buffer_resource memory_{first_piece_.data(), first_piece_.size(),
                                                      kept_memory()};
  const double size_;
  const double length_per_radian_;
  int unknown_count_ = 0;
  std::pmr::vector<int> column_blocks_{&memory_};
  std::pmr::vector<HXL3_unknown_kind> unknown_kinds_{&memory_};
  std::pmr::deque<HXL3_subdiagram_geometry_entry> entries_{&memory_};
  std::pmr::vector<HXL3_subdiagram_geometry_entry*> movers_{&memory_};        // those with unknowns
  std::pmr::vector<HXL3_subdiagram_geometry_entry*> with_scalars_{&memory_};  // those with a radius or value
  std::pmr::vector<HXL3_subdiagram_geometry_entry*> followers_{&memory_};  // movers, and all that they carry
  bool have_moved_ = false;                                                // movers, and followers not yet
  std::pmr::deque<help_place> help_places_{&memory_};
  std::pmr::vector<HXL3_contact*> contacts_{&memory_};
  std::pmr::map<std::pair<const HXL3_d_node*, const HXL3_g_node*>, help_place*> place_at_{&memory_};
  HXL3_dependent_geometries shapes_;
  std::vector<shape_group> shape_groups_;
  std::pmr::vector<HXL3_matrix_row*> rows_{&memory_};
  std::pmr::vector<equation> equations_{&memory_};
  std::size_t goals_start_ = 0;                            // in equations_
  std::pmr::vector<int> row_columns_{&memory_};            // of the row that is being made
  std::pmr::monotonic_buffer_resource columns_{&memory_};  // of all rows, one after the other
  std::pmr::vector<double> derivatives_{&memory_};         // of all equations, the same
  std::vector<double> accepted_;                           // residuals, of each equation
};
