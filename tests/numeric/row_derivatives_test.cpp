/*
 * The tests put nodes into a graph, make them unknowns of a subdiagram, add a row and compare its
 * derivatives with central differences of its residuals, one column at a time. Nodes come from
 * random values or set places, and wander() often moves them off these before the comparison, so
 * that the rows have to be right away from their solutions too. A few tests of ordinary rows look
 * at the residuals themselves: whether they vanish at a measured distance or keep their sign.
 * Unknowns are added before the rows that are to be differentiated by them.
 */
#include <gtest/gtest.h>

#include <deque>
#include <functional>

#include "application/application.h"
#include "linked/stated_constraints.h"
#include "nodes/dimensions/symmetric_d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "numeric/row_assembly.h"
#include "numeric/rows/angle_row.h"
#include "numeric/rows/dimension_row.h"
#include "numeric/rows/gap_row.h"
#include "numeric/rows/goal_rows.h"
#include "numeric/rows/number_rows.h"
#include "numeric/rows/ordinary_row.h"
#include "numeric/rows/special_rows.h"
#include "numeric/rows/symmetry_row.h"
#include "numeric/subdiagram.h"
#include "support/formula_geometry.h"
#include "support/graph.h"
#include "support/random_values.h"

// Every row, against differences: its derivatives say how the residuals change when anything that it touches
// moves.

namespace {

using kind = HXL3_g_node_type;

// Wound about a point, without any symmetry.
formula_curve::formula winding(const HXL3_vec_3d& centre, random_values& random) {
  // The sizes of a and b differ and c points anywhere, so that in general no mirror or turn maps
  // the curve onto itself.
  const HXL3_vec_3d a = random.length() * random.direction(), b = random.length() * random.direction(),
                    c = random.direction();
  return [=](double t) {
    const double x = std::cos(t), y = std::sin(t), z = std::sin(2 * t);
    // The place and its first and second derivative. As z is sin(2t), its share is 2 * cos(2t) in
    // the first and -4 * sin(2t) = -4 * z in the second.
    return HXL3_curve_evaluation{centre + x * a + y * b + z * c, -y * a + x * b + 2 * std::cos(2 * t) * c,
                                 -x * a - y * b - 4 * z * c};
  };
}

formula_surface::formula wavy(const HXL3_vec_3d& centre, random_values& random) {
  const HXL3_vec_3d a = random.length() * random.direction(), b = random.length() * random.direction(),
                    c = random.direction();
  return [=](double u, double v) {
    const double sine = std::sin(u + 2 * v), cosine = std::cos(u + 2 * v);
    // The place, the derivatives by u and v, then those by uu, uv and vv. The inner u + 2 * v
    // gives a factor of 1 for each u and 2 for each v, hence -1, -2 and -4 in the last three.
    return HXL3_surface_evaluation{centre + u * a + v * b + sine * c,
                                   a + cosine * c,
                                   b + 2 * cosine * c,
                                   -sine * c,
                                   -2 * sine * c,
                                   -4 * sine * c};
  };
}

HXL3_g_node& make_node(graph& g, kind k, random_values& random) {
  const HXL3_ray_3d axis(random.point(), random.direction());
  // What winding() returns repeats after a full turn. What wavy() returns doesn't, because of its
  // linear terms, and gets a wide range instead that stops at both ends.
  const HXL3_parameter_range around{0, 2 * std::numbers::pi, true}, wide{-8, 8, false};
  // For kinds that are known only by evaluation. The node takes over the geometry and is entered
  // among the unknown nodes of the graph.
  const auto evaluated = [&g](std::unique_ptr<HXL3_geometry> made) -> HXL3_g_node& {
    return *new HXL3_g_node(&g.lists.unknown_g_nodes, std::move(made));
  };
  switch (k) {
    case kind::line: return g.line(axis);
    case kind::plane: return g.plane({axis.point, axis.direction});
    case kind::circle: return g.circle(axis, random.length());
    case kind::cylinder:
    case kind::sphere: return g.node(k, axis, random.length());
    case kind::parametric_curve:
      return evaluated(std::make_unique<formula_curve>(winding(axis.point, random), around));
    case kind::sweep_surface:
      return evaluated(std::make_unique<formula_sweep>(winding(axis.point, random), around, axis.direction));
    case kind::parametric_surface:
      return evaluated(std::make_unique<formula_surface>(wavy(axis.point, random), wide, wide));
    // A point, and also any kind that isn't named above.
    default: return g.point(axis.point);
  }
}

// Of each equation, after a step in one column and back.
std::vector<double> residuals_after(HXL3_subdiagram& system, int column, double step) {
  // All other columns stay zero, so that what changes in the residuals is due to this column
  // alone.
  std::vector<double> columns(system.unknown_count());
  columns[column] = step;
  system.take_step(columns.data());
  EXPECT_TRUE(system.evaluate());
  std::vector<double> residuals;
  for (const auto& equation : system.equations()) residuals.push_back(equation.residual);
  // The step back lets the next call start from the same place, but for rounding. The system isn't
  // evaluated again here, so its residuals still belong to the place that was left, and the caller
  // has to evaluate before it reads any.
  columns[column] = -step;
  system.take_step(columns.data());
  return residuals;
}

// A column may occur more than once in an equation, and its entries add up. One that doesn't occur
// counts as zero, so a row that leaves out a column on which its residual depends is found out as
// well.
double derivative_in(const HXL3_subdiagram::equation& equation, int column) {
  double sum = 0.0;
  for (std::size_t i = 0; i < equation.columns.size(); ++i)
    if (equation.columns[i] == column) sum += equation.derivatives[i];
  return sum;
}

void expect_derivatives(HXL3_subdiagram& system) {
  // Central differences err by about the square of the step, here 1e-10, and by rounding of about
  // 1e-16 / 1e-5 = 1e-11 for residuals near one. Both are far below the tolerance of 1e-5.
  constexpr double step = 1e-5;
  for (int column = 0; column < system.unknown_count(); ++column) {
    const std::vector<double> ahead = residuals_after(system, column, step);
    const std::vector<double> behind = residuals_after(system, column, -step);
    // The derivatives must be those of the middle, between the two steps, and not those of the
    // last place that was evaluated.
    ASSERT_TRUE(system.evaluate());
    for (std::size_t i = 0; i < ahead.size(); ++i)
      EXPECT_NEAR(derivative_in(system.equations()[i], column), (ahead[i] - behind[i]) / (2 * step), 1e-5)
          << "equation " << i << ", column " << column;
  }
}

// --- Between two ends ---

constexpr kind kinds[] = {kind::point,
                          kind::line,
                          kind::circle,
                          kind::plane,
                          kind::cylinder,
                          kind::sphere,
                          kind::parametric_curve,
                          kind::sweep_surface,
                          kind::parametric_surface};
constexpr std::int32_t types[] = {HXL3_DISTANCE, HXL3_CONCENTRIC, HXL3_COINCIDENT,   HXL3_TANGENT,
                                  HXL3_ANGLE,    HXL3_PARALLEL,   HXL3_PERPENDICULAR};

// To a random place, with all that the rows solve for. No radius is as short as the step.
void wander(HXL3_subdiagram& system, random_values& random) {
  // Every unknown moves by up to one either way, so the rows are tested at another place than the
  // one for which they were built.
  std::vector<double> step(system.unknown_count());
  for (double& x : step) x = random.number(-1, 1);
  system.take_step(step.data());
}

TEST(ordinary_row, knows_its_derivatives) {
  // Shared by all rounds, so that each pair of kinds gets values of its own rather than the same
  // ones again.
  random_values random;
  for (kind kind1 : kinds)
    for (kind kind2 : kinds)
      for (std::int32_t type : types)
        for (bool to_boundary : {false, true}) {
          graph g;
          HXL3_g_node &a = make_node(g, kind1, random), &b = make_node(g, kind2, random);
          HXL3_d_node& d =
              *new HXL3_d_node((to_boundary ? HXL3_int_dim_tvb : HXL3_int_dim_tv)(type, random.number(0, 3)),
                               a, b, g.lists.d_nodes);
          // An angle needs a direction at both ends. Pairs that lack one are passed over before
          // any row is made for them.
          if (d.is_angle_like() && !(a.geometry->has_direction() && b.geometry->has_direction())) continue;
          SCOPED_TRACE(testing::Message()
                       << "dimension type " << type << " between kinds " << static_cast<int>(kind1) << " and "
                       << static_cast<int>(kind2) << (to_boundary ? ", to boundary" : ""));
          d.update_record();
          HXL3_subdiagram system(10.0);
          // Both ends are free, so the derivatives by either are compared.
          for (HXL3_g_node* node : {&a, &b}) system.add_unknown(*node);
          HXL3_add_ordinary_row(system, d);
          wander(system, random);
          // Where two cut each other, the way out is no more exact than it takes to lead there.
          const bool is_gap = HXL3_gap_row::states(d);
          // A residual can be read only after an evaluation that succeeded, hence the order of the
          // two conditions. Below zero the two overlap, and such a pair is left out.
          if (is_gap && !(system.evaluate() && system.equations()[0].residual >= 0.0)) continue;
          expect_derivatives(system);
        }
}

// What a distance row states is what the rest of the system measures.
TEST(ordinary_row, is_satisfied_by_the_distance_that_is_measured) {
  random_values random;
  // Counts the pairs that got as far as a comparison. Without it, the test would pass even if
  // nothing could be measured.
  int measured_count = 0;
  for (int round = 0; round < 20; ++round)
    for (kind kind1 : kinds)
      for (kind kind2 : kinds)
        for (bool to_boundary : {false, true}) {
          SCOPED_TRACE(testing::Message() << "between kinds " << static_cast<int>(kind1) << " and "
                                          << static_cast<int>(kind2) << ", to boundary " << to_boundary);
          graph g;
          HXL3_g_node &a = make_node(g, kind1, random), &b = make_node(g, kind2, random);
          if (to_boundary && (kind1 == kind::circle || kind2 == kind::circle)) continue;
          // The value of 1 only fills the place until the measured distance is written over it
          // below.
          HXL3_d_node& d = *new HXL3_d_node(
              to_boundary ? HXL3_int_dim_tvb(HXL3_DISTANCE, 1) : HXL3_int_dim_tv(HXL3_DISTANCE, 1), a, b,
              g.lists.d_nodes);
          d.update_record();
          d.update_position_code();
          double measured = 0.0;
          // Pairs without a measurable distance, and those that already touch or cross, have
          // nothing to compare.
          if (!d.measure(measured) || HXL3_is_zero_length(measured)) continue;
          ++measured_count;
          *d.value_holder() = measured;
          // No node is made an unknown and no step is taken, so the row sees just the places at
          // which the distance was measured.
          HXL3_subdiagram system(10.0);
          HXL3_add_ordinary_row(system, d);
          ASSERT_TRUE(system.evaluate());
          EXPECT_NEAR(system.equations()[0].residual, 0.0, 1e-9) << measured;
        }
  // There are 20 rounds of 81 pairs to the nearest place and 64 to the boundary, as 17 pairs
  // contain a circle: 2900 at most.
  EXPECT_GT(measured_count, 500);
}

// Whichever way they lean then, they haven't passed each other.
TEST(ordinary_row, keeps_lines_on_their_side_that_ran_side_by_side) {
  // Each of the first four columns of the second line is moved alone, both ways. The first line is
  // no unknown and stays.
  for (std::size_t column = 0; column < 4; ++column)
    for (const double by : {0.1, -0.1}) {
      graph g;
      HXL3_g_node &a = g.line({{}, {0, 0, 1}}), &b = g.line({{3, 0, 0}, {0, 0, 1}});
      HXL3_subdiagram system(10.0);
      system.add_unknown(b);
      HXL3_add_ordinary_row(system, g.dimension(HXL3_DISTANCE, a, b, 3));
      std::vector<double> step(system.unknown_count());
      // Throws if the line had fewer than four columns, instead of writing past the end.
      step.at(column) = by;
      system.take_step(step.data());
      ASSERT_TRUE(system.evaluate());
      // Lines that come to cross are 0 apart, 3 short of the value, so about -3 is allowed. Had
      // they changed sides, it would be near -3 - 3 = -6.
      EXPECT_GT(system.equations()[0].residual, -3.01) << column << ", " << by;
    }
}

// A search among a few states one after the other: before that, nothing holds them parallel.
TEST(ordinary_row, measures_where_lines_cross_that_others_will_hold_parallel) {
  graph g;
  // The first runs along x and the second along y at a height of 3, so they pass at a distance of
  // 3. From (1, 2, 3) to the first line it is sqrt(13) = 3.61, which is what a row for parallel
  // lines would compare, and the residual wouldn't be zero.
  HXL3_g_node &a = g.line({{}, {1, 0, 0}}), &b = g.line({{1, 2, 3}, {0, 1, 0}});
  HXL3_d_node& apart = g.dimension(HXL3_DISTANCE, a, b, 3);
  g.dimension(HXL3_PARALLEL, a, b);
  HXL3_stated_constraints alone;
  // Only the distance is stated. The parallelism stays in the graph, where the row mustn't count
  // on it.
  alone.state(apart, HXL3_ALIGNMENT_NOT_SPECIFIED);
  HXL3_subdiagram system(10.0);
  HXL3_build_rows(system, alone.nodes());
  ASSERT_TRUE(system.evaluate());
  EXPECT_NEAR(system.equations()[0].residual, 0.0, 1e-9);
}

// --- All others ---

// What the application holds must outlive the graph, which tells it at its end that the nodes are gone.
struct told_objects {
  application app;
  // A deque leaves its elements where they are when it grows at the end, so pointers to earlier
  // variables and equations stay valid.
  std::deque<in_memory::variable> variables;
  std::deque<in_memory::equation> equations;
};

// Bases are destroyed in reverse order, so the graph goes first, while the told objects still
// stand. The order of the two bases must not be changed.
class row_graph : public told_objects, public graph {
 public:
  HXL3_variable_g_node& variable(double value) {
    in_memory::variable& told = variables.emplace_back();
    told.value = value;
    told.node = new HXL3_variable_g_node(&told, lists.unknown_g_nodes);
    told.node->reset();
    return *told.node;
  }
  // The sum of 2 * x, 3 * y and so on, or else what the function answers.
  HXL3_e_node& equation(std::function<double(const std::vector<double>&)> function = nullptr) {
    in_memory::equation& told = equations.emplace_back();
    told.residual = std::move(function);
    // Answers with the value that the node has at the moment, not with the one stored in the
    // variable.
    told.current_value = [](const in_memory::variable& asked) { return asked.node->value(); };
    double coefficient = 2;
    for (in_memory::variable& of : variables) told.terms.push_back({coefficient++, &of});
    auto* node = new HXL3_e_node(&told, lists.e_nodes);
    // The nodes get pointers to the terms, hence a second loop: while terms are still being added,
    // earlier ones might move.
    for (in_memory::term& term : told.terms) new HXL3_cf_node(*term.of->node, *node, &term);
    node->update_from_application();
    return *node;
  }
};

void free_all(HXL3_subdiagram& system, std::initializer_list<HXL3_basic_g_node*> nodes) {
  for (HXL3_basic_g_node* node : nodes) system.add_unknown(*node);
}

// A line through the origin and the node that it follows, known by evaluation.
class following_node : public HXL3_g_node {
 public:
  following_node(graph& g, const HXL3_g_node& followed)
      : HXL3_g_node(&g.lists.unknown_g_nodes, std::make_unique<formula_curve>(
                                                  [this](double t) {
                                                    return HXL3_curve_evaluation{t * end_, end_, {}};
                                                  },
                                                  HXL3_parameter_range{-9, 9, false})),
        followed_(followed) {
    // Named in full because a virtual call in a constructor wouldn't reach a further derived class
    // anyway. It gives end_ its first value.
    following_node::rebuild_geometry();
  }
  void rebuild_geometry() override {
    // While a system works on the followed node, its place is in the entry. Without an entry, the
    // position of its geometry counts.
    const HXL3_subdiagram_geometry_entry* entry = followed_.geometry_entry;
    end_ = entry ? entry->place.point : followed_.geometry->position();
  }

 private:
  const HXL3_g_node& followed_;
  HXL3_vec_3d end_;
};

// Each function has to add the unknowns as well as the row. It may leave the nodes at any place
// where the row can be evaluated.
struct row_case {
  const char* description;
  std::function<void(row_graph&, HXL3_subdiagram&)> add_row;
};

std::function<void(row_graph&, HXL3_subdiagram&)> mirrored(kind k) {
  return [k](row_graph& g, HXL3_subdiagram& system) {
    random_values random;
    // The mirror plane is free like the two nodes, so the derivatives by its place and direction
    // are compared too.
    HXL3_g_node &a = make_node(g, k, random), &b = make_node(g, k, random), &plane = g.plane();
    auto& symmetry =
        *new HXL3_symmetric_d_node(HXL3_int_dim_tv(HXL3_SYMMETRIC), a, b, plane, g.lists.d_nodes);
    symmetry.update_record();
    symmetry.reset();
    free_all(system, {&a, &b, &plane});
    system.add_row<HXL3_symmetry_row>(symmetry);
    wander(system, random);
  };
}

std::function<void(row_graph&, HXL3_subdiagram&)> coincident(kind k) {
  return [k](row_graph& g, HXL3_subdiagram& system) {
    const auto make = [&](const vec& at, const vec& axis) -> HXL3_g_node& {
      // Any kind other than torus and cone yields an ellipse. Both nodes have the same sizes and
      // differ only in place and axis.
      application::geometry* told = k == kind::torus  ? g.app.torus(at, axis, 5, 2)
                                    : k == kind::cone ? g.app.cone(at, axis, 2, 0.5)
                                                      : g.app.ellipse(at, axis, {1, 0, 0}, 5, 2);
      HXL3_g_node& node = *new HXL3_g_node(told, &g.lists.unknown_g_nodes, k);
      node.geometry->update_cache();
      return node;
    };
    // Both axes have unit length, as 0.36 + 0.64 = 1. The two neither share a place nor a
    // direction, so the residuals don't start at zero.
    HXL3_g_node &a = make({1, 2, 3}, {0, 0, 1}), &b = make({3, 2, 1}, {0, 0.6, 0.8});
    free_all(system, {&a, &b});
    HXL3_add_ordinary_row(system, g.dimension(HXL3_COINCIDENT, a, b));
    random_values random;
    wander(system, random);
  };
}

std::function<void(row_graph&, HXL3_subdiagram&)> turned_about_axis(double angle, bool lie_across) {
  return [angle, lie_across](row_graph& g, HXL3_subdiagram& system) {
    random_values random;
    HXL3_g_node &a = make_node(g, kind::line, random), &b = make_node(g, kind::plane, random),
                &axis = make_node(g, kind::line, random);
    HXL3_new_dimension asked = HXL3_int_dim_tv(HXL3_ANGLE, angle);
    // The axis is entered in the request before the dimension is moved into its node, as asked is
    // given away there.
    asked->request.angle_axis = axis.reference();
    free_all(system, {&a, &b, &axis});
    system.add_row<HXL3_planar_angle_row>(*new HXL3_d_node(std::move(asked), a, b, g.lists.d_nodes), axis,
                                          lie_across);
  };
}

// Most entries aren't satisfied where they start, which doesn't matter: derivatives are compared,
// and nothing is solved.
const row_case cases[] = {
    {"the distance of a point and a member of a rigid set",
     [](row_graph& g, HXL3_subdiagram& system) {
       HXL3_g_node &a = g.point({1, 2, 3}), &b = g.point({4, 4, 5});
       // The second point is no unknown by itself. It moves with its set, so the row has to give
       // its derivatives by the columns of the set.
       free_all(system, {&a, &g.rigid_set({&b})});
       HXL3_add_ordinary_row(system, g.dimension(HXL3_DISTANCE, a, b, 7));
     }},
    {"a distance that a variable drives",
     [](row_graph& g, HXL3_subdiagram& system) {
       HXL3_g_node &a = g.point({1, 2, 3}), &b = g.point({4, 4, 5});
       HXL3_d_node& d = g.dimension(HXL3_DISTANCE, a, b);
       // The value is an unknown beside both points, so the residual must also have a derivative
       // by the variable. This one has no object of the application behind it.
       free_all(system, {&a, &b, new HXL3_variable_g_node(nullptr, g.lists.unknown_g_nodes, &d)});
       HXL3_add_ordinary_row(system, d);
     }},
    {"the equality of a mirrored point and another", mirrored(kind::point)},
    {"the equality of a mirrored line and another", mirrored(kind::line)},
    {"the equality of a mirrored circle and another", mirrored(kind::circle)},
    {"the equality of a mirrored plane and another", mirrored(kind::plane)},
    {"the distance of two points along a line",
     [](row_graph& g, HXL3_subdiagram& system) {
       random_values random;
       HXL3_g_node &a = make_node(g, kind::point, random), &b = make_node(g, kind::point, random),
                   &line = make_node(g, kind::line, random);
       free_all(system, {&a, &b, &line});
       system.add_row<HXL3_distance_along_row>(g.dimension(HXL3_DISTANCE, a, b, 3), a, line);
     }},
    {"the distance of a line and a point in a plane",
     [](row_graph& g, HXL3_subdiagram& system) {
       random_values random;
       HXL3_g_node &a = make_node(g, kind::point, random), &b = make_node(g, kind::line, random),
                   &plane = make_node(g, kind::plane, random);
       free_all(system, {&a, &b, &plane});
       system.add_row<HXL3_distance_along_row>(g.dimension(HXL3_DISTANCE, a, b, 3), b, plane);
     }},
    {"the distance of two axes along a third",
     [](row_graph& g, HXL3_subdiagram& system) {
       random_values random;
       HXL3_g_node &a = make_node(g, kind::line, random), &b = make_node(g, kind::cylinder, random),
                   &across = make_node(g, kind::line, random);
       free_all(system, {&a, &b, &across});
       system.add_row<HXL3_distance_along_row>(g.dimension(HXL3_DISTANCE, a, b, 3), a, across);
     }},
    {"circles that touch in one plane",
     [](row_graph& g, HXL3_subdiagram& system) {
       random_values random;
       // Random circles generally neither touch nor share a plane. The row must have right
       // derivatives on the way there as well.
       HXL3_g_node &a = make_node(g, kind::circle, random), &b = make_node(g, kind::circle, random);
       free_all(system, {&a, &b});
       system.add_row<HXL3_circle_tangency_row>(g.dimension(HXL3_TANGENT, a, b));
     }},
    {"an angle about an axis", turned_about_axis(1, false)},
    {"an angle about an axis that its ends lie across", turned_about_axis(4, true)},
    {"a sphere that touches a surface where a point lies on that",
     [](row_graph& g, HXL3_subdiagram& system) {
       random_values random;
       HXL3_g_node &sphere = make_node(g, kind::sphere, random),
                   &surface = make_node(g, kind::parametric_surface, random), &contact = g.point({1, 2, 3});
       free_all(system, {&sphere, &surface, &contact});
       // The row is given both constraints, the tangency and the one that holds the contact on the
       // surface. The contact starts anywhere, not on it.
       system.add_row<HXL3_singular_surface_tangent_row>(g.dimension(HXL3_TANGENT, sphere, surface), sphere,
                                                         surface,
                                                         g.dimension(HXL3_COINCIDENT, contact, surface));
       wander(system, random);
     }},
    {"a cone that touches a cylinder in a point of both",
     [](row_graph& g, HXL3_subdiagram& system) {
       random_values random;
       HXL3_g_node &cone = *new HXL3_g_node(g.app.cone({3, 2, 1}, {0, 0.6, 0.8}, 2, 0.3),
                                            &g.lists.unknown_g_nodes, kind::cone),
                   &cylinder = make_node(g, kind::cylinder, random), &contact = g.point({1, 3, 5});
       cone.geometry->update_cache();
       free_all(system, {&cone, &cylinder, &contact});
       system.add_row<HXL3_singular_tangent_row>(g.dimension(HXL3_TANGENT, cone, cylinder), contact, true);
       wander(system, random);
     }},
    {"one ellipse in the place of another", coincident(kind::ellipse)},
    {"one torus in the place of another", coincident(kind::torus)},
    {"one cone in the place of another", coincident(kind::cone)},
    {"the distance from a curve whose shape follows a point",
     [](row_graph& g, HXL3_subdiagram& system) {
       HXL3_g_node &followed = g.point({1, 2, 3}), &other = g.point({4, 4, 5});
       // The distance has only the curve and the other point as ends, yet its residual changes
       // when the followed point moves, since that changes the curve.
       HXL3_g_node& curve = *new following_node(g, followed);
       HXL3_d_node& dependence = g.dimension(HXL3_DEPENDENCE, curve, followed);
       free_all(system, {&followed, &other, &curve});
       HXL3_d_node& d = g.dimension(HXL3_DISTANCE, curve, other, 1);
       // The dependence is passed along with the distance, so that the rows can account for the
       // followed point.
       const std::array<HXL3_v_node*, 2> constraints{&dependence, &d};
       HXL3_build_rows(system, constraints);
     }},
    {"the offset between two points",
     [](row_graph& g, HXL3_subdiagram& system) {
       HXL3_g_node &from = g.point({1, 2, 3}), &to = g.point({4, 4, 5});
       free_all(system, {&from, &to});
       system.add_row<HXL3_held_row<HXL3_offset_goal_row>>(from, to, 0.5);
     }},
    {"the distance of a point from a line, on its side",
     [](row_graph& g, HXL3_subdiagram& system) {
       // From the line's point to the other it is (3, 2, 2), of which (3 - 4 + 4) / 3 = 1 runs
       // along the line. The point is thus sqrt(17 - 1) = 4 away, well off the line, where the
       // distance has a smooth derivative.
       HXL3_g_node &line = g.line({{1, 2, 3}, unit(HXL3_vec_3d(1, -2, 2))}), &point = g.point({4, 4, 5});
       free_all(system, {&line, &point});
       system.add_row<HXL3_held_row<HXL3_clearance_goal_row>>(line, point, 0.5);
     }},
    {"a linear equation",
     [](row_graph& g, HXL3_subdiagram& system) {
       // A braced list is worked through from left to right, so 2 gets the coefficient 2 and 3
       // gets 3, a sum of 4 + 9 = 13. The equation must come after both.
       free_all(system, {&g.variable(2), &g.variable(3)});
       system.add_row<HXL3_equation_row>(g.equation());
     }},
    {"an equation that isn't linear",
     [](row_graph& g, HXL3_subdiagram& system) {
       free_all(system, {&g.variable(2), &g.variable(3)});
       // At 2 and 3 the function gives 11, and its derivatives are 2 * 2 * 3 = 12 and 2 * 2 = 4,
       // unlike the coefficients 2 and 3 of the terms.
       const auto product = [](const std::vector<double>& v) { return v[0] * v[0] * v[1] - 1; };
       system.add_row<HXL3_equation_row>(g.equation(product));
     }},
};

TEST(matrix_row, knows_its_derivatives) {
  for (const row_case& each : cases) {
    SCOPED_TRACE(each.description);
    // A new graph for each row. It is declared before the system, which refers to its nodes and so
    // is destroyed first.
    row_graph g;
    HXL3_subdiagram system(10.0);
    each.add_row(g, system);
    expect_derivatives(system);
  }
}

TEST(singular_tangent_row, knows_its_derivatives) {
  random_values random;
  constexpr kind touching[] = {kind::line, kind::circle, kind::plane, kind::cylinder, kind::sphere};
  for (kind kind1 : touching)
    for (kind kind2 : touching)
      for (bool is_tangency : {false, true}) {
        // Straight and flat ones cross or run side by side, but don't touch in a single point.
        if ((kind1 == kind::line || kind1 == kind::plane) && (kind2 == kind::line || kind2 == kind::plane))
          continue;
        SCOPED_TRACE(testing::Message() << "between kinds " << static_cast<int>(kind1) << " and "
                                        << static_cast<int>(kind2) << (is_tangency ? ", tangency" : ""));
        graph g;
        HXL3_g_node &a = make_node(g, kind1, random), &b = make_node(g, kind2, random),
                    &contact = make_node(g, kind::point, random);
        HXL3_subdiagram system(10.0);
        for (HXL3_g_node* node : {&a, &b, &contact}) system.add_unknown(*node);
        HXL3_d_node& d =
            is_tangency ? g.dimension(HXL3_TANGENT, a, b) : g.dimension(HXL3_COINCIDENT, a, contact);
        // The dimension joins two of the three nodes and the row is given the third: the contact
        // with a tangency, the second shape with a coincidence.
        system.add_row<HXL3_singular_tangent_row>(d, is_tangency ? contact : b, true);
        wander(system, random);
        expect_derivatives(system);
      }
}

}  // namespace
