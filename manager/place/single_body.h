#pragma once

#include <array>
#include <limits>
#include <optional>
#include <span>
#include <utility>

#include "numeric/equation_system.h"
#include "place/place_body.h"
#include "place/single_point.h"

// One body, while all others stay where they are. In an equation system there are few that are so small, so
// it has a quick way of its own.
class HXL3_single_body {
 public:
  static constexpr int most_columns = 12;  // of a body, or a circle with its radius

  // The radii that are asked of it count as well. The size is that of the model. The ends of some constraints
  // may have to stay parallel besides.
  HXL3_single_body(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size,
                   std::span<HXL3_d_node* const> parallel = {});

  // Several that move as one, as the first one does then.
  HXL3_single_body(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints,
                   double size);

  explicit HXL3_single_body(HXL3_single_point point) : point_(std::move(point)), column_count_(3) {}

  // Takes it to the only place that it has near by.
  HXL3_placed place();
  // One that may be loose goes no further than it has to: it turns only if no shift leads there, and changes
  // a radius that nobody asks for only if nothing else does.
  HXL3_placed place_loose();

  // To a place that may be far.
  bool descend();

  // Of the freedoms, how many the constraints take from it where it is. About as many as where it belongs.
  int freedoms_taken();
  // Whether they also ask for a radius that it may choose.
  bool has_to_grow();

 private:
  // What they ask for at the present place, beside the resolution; none when that can't be told.
  std::optional<double> read_equations();
  void take_step();
  void commit();
  bool go(double error);
  std::optional<double> turn_first(double error);
  bool go_bit_by_bit();
  bool go_by(HXL3_column_kind last_kind, double error);
  double find_step(HXL3_column_kind last_kind);
  int factorise(double least_share);
  std::array<bool, most_columns> find_taken() const;
  double step_length() const;
  double way_gone() const;

  static constexpr int none = -1;

  std::optional<HXL3_single_point> point_;
  std::optional<HXL3_equation_system> system_;  // of anything else
  HXL3_group_places start_;
  int column_count_;
  std::array<HXL3_column_kind, most_columns> kinds_{};
  using normal_matrix = std::array<std::array<double, most_columns>, most_columns>;
  normal_matrix normal_;  // its factor in the lower half
  std::array<double, most_columns> step_;
  double square_ = 0.0;                                        // of all that is asked for
  double farthest_ = std::numeric_limits<double>::infinity();  // that it may go
};
