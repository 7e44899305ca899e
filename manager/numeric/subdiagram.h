#pragma once

#include <array>
#include <cstddef>
#include <deque>
#include <map>
#include <memory_resource>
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

// A subdiagram: a part of the constraint graph that is solved together, as one system of equations. The
// iteration sees only numbers, and no nodes.
//
// First add the nodes that may move, then the rows (numeric/row_assembly.h). As long as it lives the nodes
// refer to their entries. They stay where they are, until a solution is committed.
class HXL3_subdiagram {
 public:
  // The size of the group makes angles and parameters comparable with lengths.
  explicit HXL3_subdiagram(double size);
  ~HXL3_subdiagram();
  HXL3_subdiagram(const HXL3_subdiagram&) = delete;
  HXL3_subdiagram& operator=(const HXL3_subdiagram&) = delete;

  // --- What is solved for ---

  // A node with all freedoms of its kind.
  HXL3_subdiagram_geometry_entry& add_unknown(HXL3_basic_g_node& node);
  // Its radius stays. As a body, geometry also moves along itself.
  void add_mover(HXL3_g_node& node, HXL3_g_node_type as_kind);
  // Goes with another one, which was added before, as one body.
  void add_follower(HXL3_g_node& node, HXL3_g_node& leader);

  // Of any node: one that wasn't added is held, or moves with its rigid set.
  HXL3_subdiagram_geometry_entry& entry(HXL3_basic_g_node& node);
  // Of the place where a dimension ends on a curve or surface: 0 for t or u, 1 for v.
  HXL3_scalar_unknown& parameter(HXL3_d_node& dimension, HXL3_g_node& end, int index);
  // The same for a parameter node. Its dimension may have no row here: when nothing moves there, it is known.
  HXL3_scalar_unknown& parameter(const HXL3_p_node& place, int index);

  // Of these constraints: the first end has a shape that follows the second one. To be told before there are
  // rows.
  void add_dependences(std::span<HXL3_v_node* const> among);
  const HXL3_dependent_geometries& shapes() const { return shapes_; }

  // --- The equations ---

  template <typename Row, typename... Arguments>
  Row& add_row(Arguments&&... arguments) {
    Row* row = memory().new_object<Row>(*this, std::forward<Arguments>(arguments)...);
    enter_row(*row);
    return *row;
  }

  // It goes back with the places of the group.
  void follow(HXL3_contact& contact) { contacts_.push_back(&contact); }

  // An equation at the present places: its residual, and its derivatives in the columns. A column may stand
  // there several times; its derivatives then add up. Angles are lengths here.
  struct equation {
    HXL3_matrix_row* row;
    int index;  // in its row
    bool is_angle;
    double residual;
    std::span<const int> columns;
    std::span<double> derivatives;

    // By how much a step changes the residual, as far as the equation is linear.
    double change_by(std::span<const double> step) const {
      double sum = 0.0;
      for (std::size_t i = 0; i < columns.size(); ++i) sum += derivatives[i] * step[columns[i]];
      return sum;
    }
    // Adds so many times its derivatives to those of a sum of equations, in the order of the columns.
    void add_to(std::span<double> gradient, double factor) const {
      for (std::size_t i = 0; i < columns.size(); ++i) gradient[columns[i]] += factor * derivatives[i];
    }
  };

  int unknown_count() const { return unknown_count_; }
  // The first of the columns that belong to one body or place.
  std::span<const int> column_blocks() const { return column_blocks_; }
  std::span<const HXL3_unknown_kind> unknown_kinds() const { return unknown_kinds_; }
  // What has to vanish.
  std::span<const equation> equations() const { return std::span(equations_).first(held_count_); }
  // The distances that needn't, but shall become as small as the others allow. Their rows are added last.
  std::span<const equation> goals() const { return std::span(equations_).subspan(held_count_); }
  std::span<const equation> all_equations() const { return equations_; }
  double size() const { return size_; }
  double length_per_radian() const { return length_per_radian_; }

  // For what lives as long as the system.
  std::pmr::polymorphic_allocator<> memory() const { return &memory_; }

  // --- For the iteration; none of it allocates ---

  bool evaluate();       // all equations; false where one isn't defined
  void accept_errors();  // from now on they hold where they are as exact as when last evaluated
  // Holds the numbers at the end of their range, or at a corner of a curve or sweep, that the step would take
  // past it. False when there are none.
  bool hold_at_limits(const double* columns, std::vector<char>& is_held) const;
  // Ends the step at the next limit of a number, or at a corner of a curve or surface. Answers the part that
  // is left.
  double limit_step(std::span<double> step) const;
  void take_step(const double* columns);

  // To save over an older state allocates nothing.
  void save(HXL3_subdiagram_state& saved) const;
  void restore(const HXL3_subdiagram_state& saved);
  // The same with the equations as they were evaluated there.
  struct evaluated_places {
    HXL3_subdiagram_state places;
    std::vector<double> residuals, derivatives;
  };
  void save(evaluated_places& saved) const;
  void restore(const evaluated_places& saved);

  // --- When it ends ---

  void commit() const;  // moves the nodes to where the iteration has taken them

 private:
  friend class HXL3_matrix_row;
  using help_place = HXL3_subdiagram_state::help_place;

  template <typename Step>
  void for_each_number(Step step) const {
    for (const HXL3_subdiagram_geometry_entry* each : with_numbers_) step(each->number);
    for (const help_place& place : help_places_)
      for (const HXL3_scalar_unknown& parameter : place.parameters) step(parameter);
  }

  void bring_followers();
  help_place& enter_place(HXL3_d_node& dimension, HXL3_g_node& end, bool is_held);
  bool evaluate_rows();
  bool evaluate_row(const HXL3_matrix_row& row, equation* first, bool is_beside);  // then derivatives stay
  void divide_shape_columns();
  bool evaluate_with_shapes();
  void enter_columns(HXL3_subdiagram_geometry_entry& added, bool has_number);
  void enter_row(HXL3_matrix_row& row);
  void lay_out_derivatives();
  static std::pmr::memory_resource* kept_memory();

  alignas(std::max_align_t) std::array<std::byte, 32768> first_piece_;  // a small group needs no more
  mutable std::pmr::monotonic_buffer_resource memory_{first_piece_.data(), first_piece_.size(),
                                                      kept_memory()};
  const double size_;
  const double length_per_radian_;
  int unknown_count_ = 0;
  std::pmr::vector<int> column_blocks_{&memory_};
  std::pmr::vector<HXL3_unknown_kind> unknown_kinds_{&memory_};
  std::pmr::deque<HXL3_subdiagram_geometry_entry> entries_{&memory_};
  std::pmr::vector<HXL3_subdiagram_geometry_entry*> movers_{&memory_};        // those that have columns
  std::pmr::vector<HXL3_subdiagram_geometry_entry*> with_numbers_{&memory_};  // those with one for a number
  std::pmr::vector<HXL3_subdiagram_geometry_entry*> followers_{
      &memory_};             // and all that they carry, themselves included
  bool have_moved_ = false;  // since the followers were brought along
  std::pmr::deque<help_place> help_places_{&memory_};
  std::pmr::vector<HXL3_contact*> contacts_{&memory_};
  std::pmr::map<std::pair<const HXL3_d_node*, const HXL3_g_node*>, help_place*> place_at_{&memory_};
  HXL3_dependent_geometries shapes_;
  struct felt_row {
    const HXL3_matrix_row* row;
    std::size_t first_equation;
  };
  struct shape_step {
    std::vector<int> columns;
    std::vector<felt_row> rows;
  };
  std::vector<shape_step> shape_steps_;    // in which the columns that change a shape are tried
  std::vector<int> shape_step_;            // of each column; -1 for those that change none
  std::vector<double> shape_derivatives_;  // of all equations, one step after the other
  std::vector<double> unread_;             // that rows tell beside
  HXL3_subdiagram_state before_shapes_;
  std::pmr::vector<HXL3_matrix_row*> rows_{&memory_};
  std::pmr::vector<equation> equations_{&memory_};
  std::pmr::vector<int> row_columns_{&memory_};  // of the row that is being made, one for each derivative
  std::pmr::monotonic_buffer_resource columns_{&memory_};  // of all rows, one after the other
  std::pmr::vector<double> derivatives_{&memory_};         // of all equations, the same
  std::size_t held_count_ = 0;
  std::vector<double> accepted_;  // errors, of each equation that has to vanish
};
