/*
 * Turns the dimensions of a model into a least-squares problem for Ceres and solves it on copies
 * of the geometry. A dimension becomes at most two residual blocks, whose ends share one set of
 * parameters per body or per free geometry outside a body. The start is read while dimensions are
 * added, so they have to be added before the application moves its geometry. During the solve, the
 * residual blocks report their errors to one shared object, which stops Ceres once the largest is
 * small enough.
 */
#pragma once

#include <ceres/ceres.h>

#include <array>
#include <unordered_map>
#include <vector>

#include "application/application.h"

// The constraints of a model as residuals for Ceres, options_with analytic derivatives. Radii and fixed
// geometry are constant.
class ceres_model {
 public:
  void add(const in_memory::dimension& dimension) {
    if (dimension.type == HXL3_RADIUS) return;
    const in_memory::geometry &a = *dimension.first.on, &b = *dimension.second.on;
    // Orders the pair so that `to` is the plane if there is one, else the axis if the other is a
    // point. The residuals measure `from` against the direction of `to`, so they need this order.
    const bool is_plane_first = a.type == HXL3_PLANE || (is_axis(a) && b.type != HXL3_PLANE && !is_axis(b));
    const in_memory::geometry &from = is_plane_first ? b : a, &to = is_plane_first ? a : b;
    const bool have_directions = has_direction(a) && has_direction(b);
    switch (dimension.type) {
      case HXL3_PARALLEL: return add(parallel, from, to);
      case HXL3_TANGENT:
        return add(distance, from, to, from.radius + to.radius);  // of circles outside of each other
      case HXL3_DISTANCE:
        if (to.type != HXL3_PLANE) return add(distance, from, to, dimension.value);
        // A height has a sign but the dimension has none, so the side of the present position
        // decides. A point 3 below the plane with a distance of 3 gets the target -3 and stays
        // below.
        add(height, from, to, dot(from.at - to.at, to.along) < 0 ? -dimension.value : dimension.value);
        break;
      default: add(to.type == HXL3_PLANE ? height : is_axis(to) ? coaxial : coincident, from, to);
    }
    // A line lies in a plane when it is perpendicular to the normal. The direction of a circle is
    // its own normal, so a circle takes the parallel form, as two planes do.
    const bool is_in_plane = to.type == HXL3_PLANE && (from.type == HXL3_LINE || from.type == HXL3_CYLINDER);
    if (have_directions) add(is_in_plane ? perpendicular_directions : parallel, from, to);
  }

  // Returns whether it has converged to a solution.
  bool solve() {
    ceres::Solver::Options options;
    options.linear_solver_type = ceres::SPARSE_NORMAL_CHOLESKY;
    options.max_num_iterations = 200;
    options.function_tolerance = 0.0;  // greatest_error ends the iteration
    options.gradient_tolerance = 1e-16;
    options.parameter_tolerance = 1e-14;
    options.logging_type = ceres::SILENT;
    options.callbacks.push_back(&errors_);
    ceres::Solver::Summary summary;
    ceres::Solve(options, &problem_, &summary);
    // Only the callback ends with USER_SUCCESS. Stopping at a tolerance or at the iteration limit
    // counts as not solved.
    return summary.termination_type == ceres::USER_SUCCESS;
  }

 private:
  // Ends the iteration when all residuals are within the linear resolution, as in the constraint manager.
  class greatest_error : public ceres::IterationCallback, public ceres::EvaluationCallback {
   public:
    void add(double error) { greatest_ = std::max(greatest_, std::abs(error)); }
    // Runs before the residuals are evaluated at a new point. Without the reset, the large errors
    // of the start would remain the greatest and the callback would never stop.
    void PrepareForEvaluation(bool, bool) override { greatest_ = 0.0; }
    ceres::CallbackReturnType operator()(const ceres::IterationSummary& step) override {
      constexpr double resolution = 1e-8;
      // After a rejected step, greatest_ belongs to the rejected trial and not to the current
      // parameters, so only accepted steps may end the iteration.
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

  // --- Residuals of two points and directions, options_with their gradients ---

  struct placement {
    vec at, along;
  };
  struct equation {
    double residual;
    // Each is the gradient of the one residual by the position and the direction of that end.
    placement by_first, by_second;  // gradients
  };
  using form = equation (*)(const placement& a, const placement& b, int row);
  struct kind {
    form evaluate;
    int n_rows;
  };

  // Scales angular residuals to lengths, so that one resolution fits both: directions 1e-10
  // radians apart give a residual of 1e-8.
  static constexpr double length_per_radian = 100.0;  // about the size of a geometry
  static double norm(const vec& v) { return std::sqrt(dot(v, v)); }
  static vec axis(int row) { return {row == 0 ? 1.0 : 0.0, row == 1 ? 1.0 : 0.0, row == 2 ? 1.0 : 0.0}; }

  // The gradient is the unit vector between the two positions, so they must not coincide. For an
  // offset of {3, 0, 4} the residual is 5 and the gradient {0.6, 0, 0.8}.
  static constexpr kind distance{[](const placement& a, const placement& b, int) -> equation {
                                   const vec away = a.at - b.at, towards = (1.0 / norm(away)) * away;
                                   return {norm(away), {towards, {}}, {-towards, {}}};
                                 },
                                 1};
  static constexpr kind height{[](const placement& a, const placement& b, int) -> equation {
                                 const vec away = a.at - b.at;
                                 return {dot(away, b.along), {b.along, {}}, {-b.along, away}};
                               },
                               1};
  static constexpr kind coincident{[](const placement& a, const placement& b, int row) -> equation {
                                     const vec each = axis(row);
                                     return {dot(a.at - b.at, each), {each, {}}, {-each, {}}};
                                   },
                                   3};
  // The rows are the components of cross(away, b.along), whose length is the distance from the
  // axis; a shift along the axis costs nothing. With the axis along z and an offset of {3, 4, 7}
  // they are 4, -3 and 0.
  static constexpr kind coaxial{[](const placement& a, const placement& b, int row) -> equation {
                                  const vec away = a.at - b.at, lever = cross(b.along, axis(row));
                                  return {dot(away, lever), {lever, {}}, {-lever, cross(axis(row), away)}};
                                },
                                3};
  // The rows are the scaled components of cross(a.along, b.along). They vanish for opposite
  // directions as well as for equal ones.
  static constexpr kind parallel{[](const placement& a, const placement& b, int row) -> equation {
                                   const vec each = length_per_radian * axis(row),
                                             lever = cross(b.along, each);
                                   return {dot(a.along, lever), {{}, lever}, {{}, cross(each, a.along)}};
                                 },
                                 3};
  static constexpr kind perpendicular_directions{[](const placement& a, const placement& b, int) -> equation {
                                                   return {length_per_radian * dot(a.along, b.along),
                                                           {{}, length_per_radian * b.along},
                                                           {{}, length_per_radian * a.along}};
                                                 },
                                                 1};

  // --- Parameters: the point and direction of a geometry, the translation and rotation of a body ---

  struct body {
    // Position of the member that add_parameters met first; the other members are stored relative
    // to it.
    vec origin;
    std::array<double, 4> rotation = {1, 0, 0, 0};  // a quaternion, or the direction of a geometry
    // Starts at the origin of the body, so it holds a position and not a displacement.
    std::array<double, 3> translation = {};
  };

  struct end {
    enum { fixed, point, directed, in_body } kind = fixed;
    // For a fixed end this is the absolute placement. Points and directed ends leave it empty,
    // because their blocks hold everything.
    placement start;  // relative to the body

    int n_blocks() const { return kind == fixed ? 0 : kind == point ? 1 : 2; }
    placement read(const double* const* blocks) const {
      if (kind == fixed) return start;
      const vec first = as_vec(blocks[0]);
      if (kind == point) return {first, {}};
      if (kind == directed) return {first, as_vec(blocks[1])};
      return {rotated(blocks[1], start.at) + first, rotated(blocks[1], start.along)};
    }
    void add_derivatives(const double* const* blocks, const placement& by, int row,
                         double* const* derivatives) const {
      // Ceres passes null for a block whose derivatives it does not need. Each block has its own
      // row-major matrix, hence the offset of 3 or 4 numbers per row.
      if (n_blocks() > 0 && derivatives[0]) copy(by.at, derivatives[0] + 3 * row);
      if (n_blocks() < 2 || !derivatives[1]) return;
      if (kind == directed) return copy(by.along, derivatives[1] + 3 * row);
      double* by_rotation = derivatives[1] + 4 * row;
      // Position and direction both depend on the rotation, and their contributions are added up,
      // so the row has to start from zero.
      std::fill_n(by_rotation, 4, 0.0);
      add_rotation_derivatives(blocks[1], start.at, by.at, by_rotation);
      add_rotation_derivatives(blocks[1], start.along, by.along, by_rotation);
    }

    static vec as_vec(const double* v) { return {v[0], v[1], v[2]}; }
    static void copy(const vec& from, double* to) { to[0] = from.x, to[1] = from.y, to[2] = from.z; }
    // Needs a unit quaternion with the real part first. A quarter turn about z, {0.707, 0, 0,
    // 0.707}, takes {1, 0, 0} to {0, 1, 0}: the second term adds {0, 1, 0} and the third {-1, 0,
    // 0}.
    static vec rotated(const double* rotation, const vec& v) {
      const vec axis = as_vec(rotation + 1), perpendicular = cross(axis, v);
      return v + 2.0 * rotation[0] * perpendicular + 2.0 * cross(axis, perpendicular);
    }
    // Adds the gradient of dot(along, rotated(rotation, v)) by the four numbers of the quaternion.
    // It has to be changed together with rotated.
    static void add_rotation_derivatives(const double* rotation, const vec& v, const vec& along,
                                         double* by_rotation) {
      const vec axis = as_vec(rotation + 1);
      const vec by_axis = 2.0 * rotation[0] * cross(v, along) + 2.0 * dot(axis, v) * along +
                          2.0 * dot(along, axis) * v - 4.0 * dot(along, v) * axis;
      by_rotation[0] += 2.0 * dot(along, cross(axis, v));
      by_rotation[1] += by_axis.x, by_rotation[2] += by_axis.y, by_rotation[3] += by_axis.z;
    }
  };

  // The manifold of unit vectors. SphereManifold of Ceres loses rotations below 1e-8 near the z axis.
  class directions : public ceres::Manifold {
   public:
    int AmbientSize() const override { return 3; }
    int TangentSize() const override { return 2; }
    bool Plus(const double* from, const double* step, double* to) const override {
      const vec along = end::as_vec(from), side = ::across(along);
      end::copy(unit(along + step[0] * side + step[1] * cross(along, side)), to);
      return true;
    }
    // Derivative of Plus at a zero step, as three rows of two. It has to use the same two side
    // directions as Plus; normalizing has no effect to first order.
    bool PlusJacobian(const double* from, double* rows) const override {
      const vec along = end::as_vec(from), side = ::across(along), other = cross(along, side);
      const double by_step[] = {side.x, other.x, side.y, other.y, side.z, other.z};
      std::ranges::copy(by_step, rows);
      return true;
    }
    bool Minus(const double*, const double*, double*) const override { return false; }  // not used by solvers
    bool MinusJacobian(const double*, double*) const override { return false; }
  };

  class residual_block : public ceres::CostFunction {
   public:
    residual_block(const kind& of, const end& first, const end& second, double value, greatest_error& errors)
        : kind_(of), first_(first), second_(second), value_(value), errors_(errors) {
      set_num_residuals(of.n_rows);
      for (const end* each : {&first, &second})
        for (int i = 0; i < each->n_blocks(); ++i)
          mutable_parameter_block_sizes()->push_back(each->kind == end::in_body && i == 1 ? 4 : 3);
    }
    bool Evaluate(double const* const* blocks, double* errors, double** derivatives) const override {
      const int n = first_.n_blocks();
      const placement a = first_.read(blocks), b = second_.read(blocks + n);
      for (int row = 0; row < kind_.n_rows; ++row) {
        const equation found = kind_.evaluate(a, b, row);
        errors[row] = found.residual - value_;
        errors_.add(errors[row]);
        // Ceres passes null when it wants the residuals only.
        if (!derivatives) continue;
        first_.add_derivatives(blocks, found.by_first, row, derivatives);
        second_.add_derivatives(blocks + n, found.by_second, row, derivatives + n);
      }
      return true;
    }

   private:
    // Refers to one of the static kinds above; a temporary kind would dangle.
    const kind& kind_;
    end first_, second_;
    double value_;
    greatest_error& errors_;
  };

  // The ends must not be in the same body, since Ceres does not accept a parameter block twice in
  // one residual block. A pair of fixed ends has nothing to solve and is left out. The problem
  // owns the new block.
  void add(const kind& of, const in_memory::geometry& a, const in_memory::geometry& b, double value = 0.0) {
    std::vector<double*> blocks;
    const end first = add_parameters(a, blocks), second = add_parameters(b, blocks);
    if (!blocks.empty())
      problem_.AddResidualBlock(new residual_block(of, first, second, value, errors_), nullptr, blocks);
  }

  end add_parameters(const in_memory::geometry& g, std::vector<double*>& blocks) {
    if (g.is_fixed || (g.set && g.set->is_fixed)) return {end::fixed, {g.at, g.along}};
    // Members of a set share the entry of the set, so they move together; any other geometry is
    // its own key.
    const auto [entry, is_new] = bodies_.try_emplace(g.set ? g.set : &g);
    body& found = entry->second;
    blocks.push_back(found.translation.data());
    if (is_new) {
      found.origin = g.at;
      end::copy(g.at, found.translation.data());
      problem_.AddParameterBlock(found.translation.data(), 3);
    }
    if (!g.set && !has_direction(g)) return {end::point, {}};
    blocks.push_back(found.rotation.data());
    if (g.set) {
      if (is_new) problem_.AddParameterBlock(found.rotation.data(), 4, new ceres::QuaternionManifold);
      // With the initial identity rotation, read gives back the drawn position: an origin of {5,
      // 0, 0} and a member at {7, 1, 0} store {2, 1, 0}, and the translation adds the 5 again.
      return {end::in_body, {g.at - found.origin, g.along}};
    }
    if (is_new) {
      // Overwrites the first three numbers of the identity quaternion; the fourth is unused here.
      end::copy(g.along, found.rotation.data());
      problem_.AddParameterBlock(found.rotation.data(), 3, new directions);
    }
    return {end::directed, {}};
  }

  static ceres::Problem::Options options_with(greatest_error& errors) {
    ceres::Problem::Options options;
    options.evaluation_callback = &errors;
    return options;
  }

  // Ceres keeps pointers into the entries, so the container must not move them when it grows.
  // std::unordered_map keeps elements in place on rehashing.
  std::unordered_map<const in_memory::geometry*, body> bodies_;
  greatest_error errors_;
  // Declared after errors_ because its options take the address of errors_, and so that it is
  // destroyed first.
  ceres::Problem problem_{options_with(errors_)};
};
