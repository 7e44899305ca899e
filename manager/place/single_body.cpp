#include "place/single_body.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "numeric/row_assembly.h"
#include "numeric/rows/angle_row.h"
#include "place/least_motion.h"

HXL3_single_body::HXL3_single_body(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size,
                                   std::span<HXL3_d_node* const> parallel)
    : point_(HXL3_single_point::read(body, constraints)), column_count_(3) {
  if (point_) return;
  system_.emplace(size);
  system_->add_unknown(body);
  std::vector<HXL3_v_node*> rows(constraints.begin(), constraints.end());
  for (HXL3_hr_node& entry : body.radius_entries) rows.push_back(&entry.r_node);
  HXL3_add_rows_as_drawn(*system_, rows);
  for (HXL3_d_node* d : parallel) system_->add_row<HXL3_parallel_row>(*d);
  column_count_ = system_->column_count();
  if (column_count_ > most_columns) return;
  // A radius that is asked for has to change, and where a dimension ends is no motion.
  const bool is_radius_open = HXL3_may_have_any_radius(body);
  std::ranges::transform(system_->column_kinds(), kinds_.begin(), [&](HXL3_column_kind kind) {
    const bool is_motion =
        kind == HXL3_column_kind::turn || (kind == HXL3_column_kind::size && is_radius_open);
    return is_motion ? kind : HXL3_column_kind::shift;
  });
}

HXL3_single_body::HXL3_single_body(std::span<HXL3_g_node* const> bodies,
                                   std::span<HXL3_d_node* const> constraints, double size) {
  system_.emplace(size);
  system_->add_mover(*bodies.front(), HXL3_g_node_type::set);
  for (HXL3_g_node* body : bodies.subspan(1)) system_->add_follower(*body, *bodies.front());
  const std::vector<HXL3_v_node*> rows(constraints.begin(), constraints.end());
  HXL3_add_rows_as_drawn(*system_, rows);
  column_count_ = system_->column_count();
  if (column_count_ <= most_columns) std::ranges::copy(system_->column_kinds(), kinds_.begin());
}

namespace {

constexpr double least_share = 1e-6;

}  // namespace

HXL3_placed HXL3_single_body::place() {
  if (column_count_ > most_columns) return HXL3_placed::lost;  // places on curves are solved for, too
  const std::optional<double> error = read_equations();
  if (!error) return HXL3_placed::lost;
  const normal_matrix normal = normal_;
  if (factorise(least_share) < column_count_) return HXL3_placed::loose;
  if (*error <= HXL3_rounding_error()) return HXL3_placed::there;
  normal_ = normal;
  if (!go(*error) && (!go_bit_by_bit() || !read_equations())) return HXL3_placed::lost;
  // Before it is in place, some that say the same seem to hold it.
  return factorise(least_share) == column_count_ ? HXL3_placed::there : HXL3_placed::loose;
}

HXL3_placed HXL3_single_body::place_loose() {
  if (column_count_ > most_columns) return go_bit_by_bit() ? HXL3_placed::there : HXL3_placed::lost;
  const std::optional<double> error = read_equations();
  if (!error) return HXL3_placed::lost;
  if (*error <= HXL3_rounding_error()) return HXL3_placed::there;
  // Where a shift leads far for what is missing, a turn may lead to a nearer place.
  if (std::ranges::find(kinds_, HXL3_column_kind::turn) != kinds_.end())
    farthest_ = HXL3_close_by * std::sqrt(square_);
  const std::optional<double> left = turn_first(*error);
  if (!left) return HXL3_placed::lost;
  if (go(*left) || go_bit_by_bit()) return HXL3_placed::there;
  // A point may have to go round a bend of its curve.
  const bool may_go_round =
      !point_ && std::ranges::all_of(kinds_, [](auto kind) { return kind == HXL3_column_kind::shift; });
  return may_go_round && descend() ? HXL3_placed::there : HXL3_placed::lost;
}

// What has to look another way turns, and goes straight there then. Answers what is asked for after that.
std::optional<double> HXL3_single_body::turn_first(double error) {
  const double nearly = 1e-3 * HXL3_angular_resolution();
  if (!system_ || HXL3_error_of_directions(*system_) <= nearly) return error;
  HXL3_normal_equations normal(*system_);
  HXL3_turn_first(*system_, normal, nearly);
  return read_equations();
}

// What turns far has to follow its constraints.
bool HXL3_single_body::go_bit_by_bit() {
  if (!system_) return false;
  HXL3_normal_equations normal(*system_);
  if (HXL3_move_least(*system_, normal) != HXL3_iteration_end::solved) return false;
  commit();
  return true;
}

bool HXL3_single_body::descend() {
  if (column_count_ > most_columns) return false;
  HXL3_normal_equations normal(*system_);
  if (!system_->evaluate() || HXL3_descend(*system_, normal) != HXL3_iteration_end::solved) return false;
  commit();
  return true;
}

// It is shifted, turned only if no shift leads there, and grows last. The equations are read there.
bool HXL3_single_body::go(double error) {
  if (system_) system_->save(start_);
  bool is_read = true;
  for (const HXL3_column_kind last_kind :
       {HXL3_column_kind::shift, HXL3_column_kind::turn, HXL3_column_kind::size}) {
    if (std::ranges::find(kinds_, last_kind) == kinds_.end()) continue;
    if (!std::exchange(is_read, false)) read_equations();
    if (go_by(last_kind, error)) return true;
    if (system_) system_->restore(start_);
  }
  return false;
}

// With nothing but the columns up to this kind.
bool HXL3_single_body::go_by(HXL3_column_kind last_kind, double error) {
  constexpr double most_left = 0.1;  // of what a step is to gain: beyond that, these columns don't lead there
  const double nothing = 1e-3 * HXL3_linear_resolution();
  double last = HXL3_astray / HXL3_shrinking * std::sqrt(square_);
  for (int i = 0; i < HXL3_most_steps; ++i) {
    const normal_matrix here = normal_;
    const double left = find_step(last_kind);
    const double length = step_length();
    // What is hardly held still moves on where its constraints hold already.
    if (error <= 1.0 && (length <= nothing || length > HXL3_shrinking * last)) {
      if (length <= nothing) take_step();  // directions far out have to be exact
      if (way_gone() > farthest_) return false;
      normal_ = here;
      if (last_kind == HXL3_column_kind::size && !find_taken()[column_count_ - 1]) {
        HXL3_normal_equations normal(*system_);
        if (!HXL3_keep_radii(*system_, normal)) return false;
      }
      commit();
      return true;
    }
    if (!(length <= HXL3_shrinking * last) || (error > 1.0 && left > most_left)) return false;
    take_step();
    last = length;
    const std::optional<double> next = read_equations();
    if (!next) return false;
    error = *next;
  }
  return false;
}

double HXL3_single_body::way_gone() const {
  if (!system_) return 0.0;
  HXL3_group_places now;
  system_->save(now);
  return now.movers.front().body.way(system_->length_per_radian());
}

double HXL3_single_body::step_length() const {
  return std::sqrt(std::inner_product(step_.begin(), step_.end(), step_.begin(), 0.0));
}

// The lower half of the normal matrix, and the negative gradient in place of the step.
std::optional<double> HXL3_single_body::read_equations() {
  for (int row = 0; row < column_count_; ++row) std::fill_n(normal_[row].begin(), column_count_, 0.0);
  step_.fill(0.0);
  square_ = 0.0;
  if (point_) {
    double greatest = 0.0;
    for (const auto& [residual, slope] : point_->evaluate()) {
      const double derivatives[] = {slope.x, slope.y, slope.z};
      square_ += residual * residual;
      for (int row = 0; row < 3; ++row) {
        step_[row] -= derivatives[row] * residual;
        for (int column = 0; column <= row; ++column)
          normal_[row][column] += derivatives[row] * derivatives[column];
      }
      greatest = std::max(greatest, std::abs(residual) / HXL3_linear_resolution());
    }
    return greatest;
  }
  if (!system_->evaluate()) return {};
  for (const HXL3_equation_system::equation& equation : system_->equations()) {
    std::array<double, most_columns> derivatives{};
    equation.add_to(derivatives, 1.0);
    square_ += equation.residual * equation.residual;
    for (int row = 0; row < column_count_; ++row) {
      if (derivatives[row] == 0.0) continue;
      step_[row] -= derivatives[row] * equation.residual;
      for (int column = 0; column <= row; ++column)
        normal_[row][column] += derivatives[row] * derivatives[column];
    }
  }
  return HXL3_greatest_error(*system_);
}

void HXL3_single_body::take_step() {
  if (point_)
    point_->take_step(step_.data());
  else
    system_->take_step(step_.data());
}
void HXL3_single_body::commit() {
  if (point_)
    point_->commit();
  else
    system_->commit();
}

// By least squares. The damping keeps still what changes nothing, and turns and radii more than shifts.
// Answers the share of the squares that is left after the step, as far as the equations are linear.
double HXL3_single_body::find_step(HXL3_column_kind last_kind) {
  constexpr double damping[] = {HXL3_damping, 1e-6, 1e-4};  // of each kind
  constexpr double rounding = 1e-14;
  const std::array<double, most_columns> pull = step_;
  double greatest = rounding;
  for (int i = 0; i < column_count_; ++i) greatest = std::max(greatest, normal_[i][i]);
  for (int i = 0; i < column_count_; ++i) {
    if (kinds_[i] <= last_kind) {
      normal_[i][i] += damping[static_cast<int>(kinds_[i])] * greatest;
      continue;
    }
    for (int k = 0; k < column_count_; ++k) normal_[std::max(i, k)][std::min(i, k)] = 0.0;  // it is held
  }
  factorise(0.0);
  const int n = column_count_;
  const auto part_of = [this](int i, double x) { return normal_[i][i] > 0.0 ? x / normal_[i][i] : 0.0; };
  for (int i = 0; i < n; ++i) {
    for (int k = 0; k < i; ++k) step_[i] -= normal_[i][k] * step_[k];
    step_[i] = part_of(i, step_[i]);
  }
  for (int i = n - 1; i >= 0; --i) {
    for (int k = i + 1; k < n; ++k) step_[i] -= normal_[k][i] * step_[k];
    step_[i] = part_of(i, step_[i]);
  }
  return square_ > 0.0 ? 1.0 - std::inner_product(step_.begin(), step_.end(), pull.begin(), 0.0) / square_
                       : 0.0;
}

// Puts the factor in the place of the normal matrix, without the columns of which only that share, squared,
// or less isn't replaced by the others. Answers how many it has.
int HXL3_single_body::factorise(double least_share) {
  constexpr double least_effect = 1e-8;  // of a step of 1, squared: what is nearly parallel holds nothing
  int count = 0;
  for (int i = 0; i < column_count_; ++i) {
    const double whole = normal_[i][i];
    for (int k = 0; k < i; ++k) {
      for (int j = 0; j < k; ++j) normal_[i][k] -= normal_[i][j] * normal_[k][j];
      normal_[i][k] = normal_[k][k] > 0.0 ? normal_[i][k] / normal_[k][k] : 0.0;
      normal_[i][i] -= normal_[i][k] * normal_[i][k];
    }
    const bool counts = normal_[i][i] > std::max(least_share * whole, least_share > 0.0 ? least_effect : 0.0);
    normal_[i][i] = counts ? std::sqrt(normal_[i][i]) : 0.0;
    count += counts;
  }
  return count;
}

int HXL3_single_body::freedoms_taken() {
  if (column_count_ > most_columns || !read_equations()) return column_count_;
  return static_cast<int>(std::ranges::count(find_taken(), true));
}

// The columns that are felt most come first, so that what others replace but for a trifle is seen as that. A
// radius comes after all motions, which therefore can't replace one that counts.
std::array<bool, HXL3_single_body::most_columns> HXL3_single_body::find_taken() const {
  constexpr double least_share = 1e-3;  // what directions only say because they aren't in place yet is less
  constexpr double least_turn = 1e-8;   // however short its lever is
  const auto at = [](normal_matrix& m, int i, int k) -> double& { return m[std::max(i, k)][std::min(i, k)]; };
  normal_matrix left = normal_;
  std::array<bool, most_columns> is_taken{}, is_done{};
  for (int round = 0; round < column_count_; ++round) {
    int next = none;
    const auto comes_before = [&](int i, int k) {
      const bool grows = kinds_[i] == HXL3_column_kind::size,
                 other_grows = kinds_[k] == HXL3_column_kind::size;
      return grows != other_grows ? other_grows : left[i][i] > left[k][k];
    };
    for (int i = 0; i < column_count_; ++i)
      if (!is_done[i] && (next == none || comes_before(i, next))) next = i;
    is_done[next] = true;
    const double least = kinds_[next] == HXL3_column_kind::shift ? least_share : least_turn;
    if (!(left[next][next] > std::max(least_share * normal_[next][next], least))) continue;
    is_taken[next] = true;
    for (int i = 0; i < column_count_; ++i) {
      if (is_done[i]) continue;
      const double share = at(left, i, next) / left[next][next];
      for (int k = 0; k <= i; ++k)
        if (!is_done[k]) left[i][k] -= share * at(left, k, next);
    }
  }
  return is_taken;
}

bool HXL3_single_body::has_to_grow() {
  const int last = column_count_ - 1;
  return column_count_ <= most_columns && kinds_[last] == HXL3_column_kind::size && read_equations() &&
         find_taken()[last];
}
