#pragma once

#include <ceres/ceres.h>

#include <array>
#include <unordered_map>
#include <vector>

#include "application/application.h"

// The same constraints as equations for Ceres, with analytic derivatives. Radii are taken as given, and
// everything that is fixed stays where it is.
class ceres_model {
 public:
  void add(const in_memory::dimension& asked) {
    if (asked.type == HXL3_RADIUS) return;
    const in_memory::geometry &a = *asked.first.on, &b = *asked.second.on;
    const bool is_plane_first = a.type == HXL3_PLANE || (is_axis(a) && b.type != HXL3_PLANE && !is_axis(b));
    const in_memory::geometry &from = is_plane_first ? b : a, &to = is_plane_first ? a : b;
    const bool have_directions = has_direction(a) && has_direction(b);
    switch (asked.type) {
      case HXL3_PARALLEL: return add(parallel, from, to);
      case HXL3_TANGENT: return add(apart, from, to, from.radius + to.radius);  // of circles side by side
      case HXL3_DISTANCE:
        if (to.type != HXL3_PLANE) return add(apart, from, to, asked.value);
        add(above, from, to, dot(from.at - to.at, to.along) < 0 ? -asked.value : asked.value);
        break;
      default: add(to.type == HXL3_PLANE ? above : is_axis(to) ? beside : together, from, to);
    }
    const bool is_in_plane = to.type == HXL3_PLANE && (from.type == HXL3_LINE || from.type == HXL3_CYLINDER);
    if (have_directions) add(is_in_plane ? upright : parallel, from, to);
  }

  // False when it doesn't end at a solution.
  bool solve() {
    ceres::Solver::Options options;
    options.linear_solver_type = ceres::SPARSE_NORMAL_CHOLESKY;
    options.max_num_iterations = 200;
    options.function_tolerance = 0.0;  // down to the resolution, as ours
    options.gradient_tolerance = 1e-16;
    options.parameter_tolerance = 1e-14;
    options.logging_type = ceres::SILENT;
    options.callbacks.push_back(&errors_);
    ceres::Solver::Summary summary;
    ceres::Solve(options, &problem_, &summary);
    return summary.termination_type == ceres::USER_SUCCESS;
  }

 private:
  // Ends as soon as each constraint holds as exactly as with ours.
  class greatest_error : public ceres::IterationCallback, public ceres::EvaluationCallback {
   public:
    void add(double error) { greatest_ = std::max(greatest_, std::abs(error)); }
    void PrepareForEvaluation(bool, bool) override { greatest_ = 0.0; }
    ceres::CallbackReturnType operator()(const ceres::IterationSummary& step) override {
      constexpr double resolution = 1e-8;
      return step.step_is_successful && greatest_ < resolution ? ceres::SOLVER_TERMINATE_SUCCESSFULLY
                                                               : ceres::SOLVER_CONTINUE;
    }

   private:
    double greatest_ = 0.0;
  };

  static bool is_axis(const in_memory::geometry& g) {
    return g.type == HXL3_LINE || g.type == HXL3_CYLINDER || g.type == HXL3_CIRCLE;
  }
  static bool has_direction(const in_memory::geometry& g) { return is_axis(g) || g.type == HXL3_PLANE; }

  // --- Equations between two places and directions, with what they change by ---

  struct place {
    vec at, along;
  };
  struct equation {
    double error;
    place by_first, by_second;
  };
  using form = equation (*)(const place& a, const place& b, int row);
  struct kind {
    form write;
    int n_rows;
  };

  static constexpr double size_of_turn = 100.0;  // as far as a direction reaches
  static double norm(const vec& v) { return std::sqrt(dot(v, v)); }
  static vec axis(int row) { return {row == 0 ? 1.0 : 0.0, row == 1 ? 1.0 : 0.0, row == 2 ? 1.0 : 0.0}; }

  static constexpr kind apart{[](const place& a, const place& b, int) -> equation {
                                const vec away = a.at - b.at, towards = (1.0 / norm(away)) * away;
                                return {norm(away), {towards, {}}, {-towards, {}}};
                              },
                              1};
  static constexpr kind above{[](const place& a, const place& b, int) -> equation {
                                const vec away = a.at - b.at;
                                return {dot(away, b.along), {b.along, {}}, {-b.along, away}};
                              },
                              1};
  static constexpr kind together{[](const place& a, const place& b, int row) -> equation {
                                   const vec each = axis(row);
                                   return {dot(a.at - b.at, each), {each, {}}, {-each, {}}};
                                 },
                                 3};
  static constexpr kind beside{[](const place& a, const place& b, int row) -> equation {
                                 const vec away = a.at - b.at, lever = cross(b.along, axis(row));
                                 return {dot(away, lever), {lever, {}}, {-lever, cross(axis(row), away)}};
                               },
                               3};
  static constexpr kind parallel{[](const place& a, const place& b, int row) -> equation {
                                   const vec each = size_of_turn * axis(row), lever = cross(b.along, each);
                                   return {dot(a.along, lever), {{}, lever}, {{}, cross(each, a.along)}};
                                 },
                                 3};
  static constexpr kind upright{[](const place& a, const place& b, int) -> equation {
                                  return {size_of_turn * dot(a.along, b.along),
                                          {{}, size_of_turn * b.along},
                                          {{}, size_of_turn * a.along}};
                                },
                                1};

  // --- What moves: a geometry by its place and direction, a body by its turn and where its origin is ---

  struct body {
    vec origin;
    std::array<double, 4> turn = {1, 0, 0, 0};  // as a quaternion
    std::array<double, 3> shift = {};
  };

  struct end {
    enum { fixed, alone, directed, in_body } how = fixed;
    place start;  // in its body

    int n_blocks() const { return how == fixed ? 0 : how == alone ? 1 : 2; }
    place read(const double* const* blocks) const {
      if (how == fixed) return start;
      const vec first = as_vec(blocks[0]);
      if (how == alone) return {first, {}};
      if (how == directed) return {first, as_vec(blocks[1])};
      return {turned(blocks[1], start.at) + first, turned(blocks[1], start.along)};
    }
    void derive(const double* const* blocks, const place& by, int row, double* const* derivatives) const {
      if (n_blocks() > 0 && derivatives[0]) copy(by.at, derivatives[0] + 3 * row);
      if (n_blocks() < 2 || !derivatives[1]) return;
      if (how == directed) return copy(by.along, derivatives[1] + 3 * row);
      double* by_turn = derivatives[1] + 4 * row;
      std::fill_n(by_turn, 4, 0.0);
      add_by_turn(blocks[1], start.at, by.at, by_turn);
      add_by_turn(blocks[1], start.along, by.along, by_turn);
    }

    static vec as_vec(const double* v) { return {v[0], v[1], v[2]}; }
    static void copy(const vec& from, double* to) { to[0] = from.x, to[1] = from.y, to[2] = from.z; }
    static vec turned(const double* turn, const vec& v) {
      const vec axis = as_vec(turn + 1), aside = cross(axis, v);
      return v + 2.0 * turn[0] * aside + 2.0 * cross(axis, aside);
    }
    static void add_by_turn(const double* turn, const vec& v, const vec& along, double* by_turn) {
      const vec axis = as_vec(turn + 1);
      const vec by_axis = 2.0 * turn[0] * cross(v, along) + 2.0 * dot(axis, v) * along +
                          2.0 * dot(along, axis) * v - 4.0 * dot(along, v) * axis;
      by_turn[0] += 2.0 * dot(along, cross(axis, v));
      by_turn[1] += by_axis.x, by_turn[2] += by_axis.y, by_turn[3] += by_axis.z;
    }
  };

  // That of Ceres loses what turns a vector next to the z-axis by less than 1e-8.
  class directions : public ceres::Manifold {
   public:
    int AmbientSize() const override { return 3; }
    int TangentSize() const override { return 2; }
    bool Plus(const double* from, const double* step, double* to) const override {
      const vec along = end::as_vec(from), side = ::across(along);
      end::copy(unit(along + step[0] * side + step[1] * cross(along, side)), to);
      return true;
    }
    bool PlusJacobian(const double* from, double* rows) const override {
      const vec along = end::as_vec(from), side = ::across(along), other = cross(along, side);
      const double by_step[] = {side.x, other.x, side.y, other.y, side.z, other.z};
      std::ranges::copy(by_step, rows);
      return true;
    }
    bool Minus(const double*, const double*, double*) const override { return false; }  // no solver asks
    bool MinusJacobian(const double*, double*) const override { return false; }
  };

  class between : public ceres::CostFunction {
   public:
    between(const kind& of, const end& first, const end& second, double value, greatest_error& errors)
        : kind_(of), first_(first), second_(second), value_(value), errors_(errors) {
      set_num_residuals(of.n_rows);
      for (const end* each : {&first, &second})
        for (int i = 0; i < each->n_blocks(); ++i)
          mutable_parameter_block_sizes()->push_back(each->how == end::in_body && i == 1 ? 4 : 3);
    }
    bool Evaluate(double const* const* blocks, double* errors, double** derivatives) const override {
      const int n = first_.n_blocks();
      const place a = first_.read(blocks), b = second_.read(blocks + n);
      for (int row = 0; row < kind_.n_rows; ++row) {
        const equation found = kind_.write(a, b, row);
        errors[row] = found.error - value_;
        errors_.add(errors[row]);
        if (!derivatives) continue;
        first_.derive(blocks, found.by_first, row, derivatives);
        second_.derive(blocks + n, found.by_second, row, derivatives + n);
      }
      return true;
    }

   private:
    const kind& kind_;
    end first_, second_;
    double value_;
    greatest_error& errors_;
  };

  void add(const kind& of, const in_memory::geometry& a, const in_memory::geometry& b, double value = 0.0) {
    std::vector<double*> blocks;
    const end first = enter(a, blocks), second = enter(b, blocks);
    if (!blocks.empty())
      problem_.AddResidualBlock(new between(of, first, second, value, errors_), nullptr, blocks);
  }

  end enter(const in_memory::geometry& g, std::vector<double*>& blocks) {
    if (g.is_fixed || (g.set && g.set->is_fixed)) return {end::fixed, {g.at, g.along}};
    const auto [entry, is_new] = bodies_.try_emplace(g.set ? g.set : &g);
    body& found = entry->second;
    blocks.push_back(found.shift.data());
    if (is_new) {
      found.origin = g.at;
      end::copy(g.at, found.shift.data());
      problem_.AddParameterBlock(found.shift.data(), 3);
    }
    if (!g.set && !has_direction(g)) return {end::alone, {}};
    blocks.push_back(found.turn.data());
    if (g.set) {
      if (is_new) problem_.AddParameterBlock(found.turn.data(), 4, new ceres::QuaternionManifold);
      return {end::in_body, {g.at - found.origin, g.along}};
    }
    if (is_new) {
      end::copy(g.along, found.turn.data());
      problem_.AddParameterBlock(found.turn.data(), 3, new directions);
    }
    return {end::directed, {}};
  }

  static ceres::Problem::Options with(greatest_error& errors) {
    ceres::Problem::Options options;
    options.evaluation_callback = &errors;
    return options;
  }

  std::unordered_map<const in_memory::geometry*, body> bodies_;
  greatest_error errors_;
  ceres::Problem problem_{with(errors_)};
};
