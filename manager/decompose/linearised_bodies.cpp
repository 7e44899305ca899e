#include "decompose/linearised_bodies.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <utility>

#include "closed_forms/point_resolver.h"
#include "foundation/thresholds.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "numeric/normal_equations.h"
#include "numeric/row_assembly.h"
#include "place/align_directions.h"

namespace {

constexpr int none = HXL3_body_graph::none;
// Gradients have length 1. One is independent of others if its part orthogonal to them has a greater square
// than this, 7 % in length: a smaller part comes from directions that are still a little off. With 0.1, a
// large plate and one of its small pins aren't joined.
constexpr double least_share = 5e-3;

double product(const HXL3_gradient& a, const HXL3_gradient& b) {
  return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}
void subtract(HXL3_gradient& from, double factor, const HXL3_gradient& taken) {
  for (std::size_t i = 0; i < from.size(); ++i) from[i] -= factor * taken[i];
}
void divide(HXL3_linearised_bodies::equation& e, double length) {
  for (HXL3_gradient* gradient : {&e.first, &e.second})
    for (double& each : *gradient) each /= length;
}

// As long as directions are clearly off, redundant equations seem to be independent.
void turn_into_place(HXL3_subdiagram& system) {
  const auto is_off = [&](const HXL3_subdiagram::equation& each) {
    return each.is_angle && std::abs(each.residual) > HXL3_noticeable * system.length_per_radian();
  };
  if (std::ranges::none_of(system.equations(), is_off)) return;
  HXL3_normal_equations normal(system);
  HXL3_align_directions(system, normal, HXL3_noticeable);
}

// Scales of the unknowns. A rotation counts as much as the translation that it causes, since small bodies
// have short levers. Angles count the same for large and small bodies, so they set no lever.
std::vector<double> find_units(const HXL3_subdiagram& system, const std::vector<int>& vertex_at, int count) {
  const auto is_rotation = [&](int unknown) {
    return vertex_at[unknown] != none && system.unknown_kinds()[unknown] == HXL3_unknown_kind::rotation;
  };
  std::vector<double> levers(count, HXL3_nearly_parallel);
  for (const HXL3_subdiagram::equation& each : system.equations())
    for (std::size_t i = 0; i < each.columns.size() && !each.is_angle; ++i)
      if (const int unknown = each.columns[i]; is_rotation(unknown)) {
        double& lever = levers[vertex_at[unknown]];
        lever = std::max(lever, std::abs(each.derivatives[i]));
      }
  const double least = HXL3_small_fraction * std::ranges::max(levers);
  std::vector<double> units(system.unknown_count(), 1.0);
  for (int i = 0; i < system.unknown_count(); ++i)
    if (is_rotation(i)) units[i] = 1.0 / std::max(levers[vertex_at[i]], least);
  return units;
}

}  // namespace

void HXL3_motion_subspace::project_out(HXL3_gradient& other) const {
  for (int i = 0; i < dimension_; ++i) subtract(other, product(other, basis_[i]), basis_[i]);
}

bool HXL3_motion_subspace::add(HXL3_gradient next) {
  project_out(next);
  const double square = product(next, next);
  if (dimension_ == std::ssize(basis_) || !(square > least_share)) return false;
  for (double& each : next) each /= std::sqrt(square);
  basis_[dimension_++] = next;
  return true;
}

HXL3_linearised_bodies::HXL3_linearised_bodies(const HXL3_body_graph& graph, const std::vector<int>& bodies,
                                               const std::vector<char>& is_placed, double size)
    : graph_(graph), bodies_(bodies), is_placed_(is_placed), vertex_of_(graph.count(), none) {
  for (std::size_t i = 0; i < bodies.size(); ++i) vertex_of_[bodies[i]] = static_cast<int>(i);
  clear();
  if (!read_points()) {
    clear();
    read_equations(size);
  }
  propagate_fixed();
  for (edge& each : edges_) each.rank = rank_of(each);
}

void HXL3_linearised_bodies::clear() {
  edges_.clear();
  vertices_.clear();
  vertices_.reserve(bodies_.size());
  for (std::size_t i = 0; i < bodies_.size(); ++i) vertices_.emplace_back(&memory_);
}

// Among the bodies, and between them and placed geometry.
void HXL3_linearised_bodies::for_each_constraint(auto visit) const {
  for (const int body : bodies_)
    for (const HXL3_body_graph::edge& each : graph_.edges_at(body)) {
      const auto counts_here = [&](int other) {
        return other == none || is_placed_[other] || (body < other && vertex_of_[other] != none);
      };
      if (counts_here(each.other) && counts_here(each.third)) visit(body, each);
    }
}

// --- The equations ---

// A fast path for points at distances from each other and on planes: their gradients follow from the places.
// False for other models.
bool HXL3_linearised_bodies::read_points() {
  const auto is_point = [this](int i) { return graph_.bodies[i]->type == HXL3_g_node_type::point; };
  if (!std::ranges::all_of(bodies_, is_point)) return false;
  for (vertex& each : vertices_) each.unknown_count = 3;
  bool are_all_read = true;
  for_each_constraint([&](int body, const HXL3_body_graph::edge& each) {
    const auto along = HXL3_point_resolver::held_along(*graph_.bodies[body], *each.constraint);
    are_all_read &= along && each.third == none;
    if (!are_all_read) return;
    const int other = each.other == none ? none : vertex_of_[each.other];
    const HXL3_vec_3d part = other == none ? HXL3_vec_3d(*along) : std::numbers::sqrt2 / 2 * *along;
    equation next{{part.x, part.y, part.z}, {}};
    if (other != none) next.second = {-part.x, -part.y, -part.z};
    add_equation({vertex_of_[body], other}, next);
  });
  return are_all_read;
}

void HXL3_linearised_bodies::read_equations(double size) {
  HXL3_subdiagram system(size);
  std::vector<HXL3_v_node*> rows;
  std::vector<int> vertex_at;  // of each unknown
  for (int i = 0; i < count(); ++i) {
    HXL3_g_node& body = *graph_.bodies[bodies_[i]];
    vertices_[i].first_unknown = system.unknown_count();
    system.add_unknown(body);
    vertices_[i].unknown_count = system.unknown_count() - vertices_[i].first_unknown;
    vertex_at.resize(system.unknown_count(), i);
    for (HXL3_hr_node& entry : body.radius_entries) rows.push_back(&entry.r_node);
  }
  for_each_constraint([&rows](int, const HXL3_body_graph::edge& each) { rows.push_back(each.constraint); });
  HXL3_build_rows_as_drawn(system, rows);
  vertex_at.resize(system.unknown_count(), none);  // parameters on curves
  if (!system.evaluate()) return;
  turn_into_place(system);
  const std::vector<double> units = find_units(system, vertex_at, count());

  for (const HXL3_subdiagram::equation& each : system.equations()) read_equation(each, vertex_at, units);
}

// Equations of more than two bodies are ignored, and also those that hardly depend on any.
void HXL3_linearised_bodies::read_equation(const HXL3_subdiagram::equation& read,
                                           const std::vector<int>& vertex_at,
                                           const std::vector<double>& units) {
  std::array<int, 2> ends{none, none};
  equation next{};
  double square = 0.0;
  for (std::size_t i = 0; i < read.columns.size(); ++i) {
    const int unknown = read.columns[i], at = vertex_at[unknown];
    const int end = ends[0] == none || ends[0] == at ? 0 : 1;
    if (at == none || (ends[end] != none && ends[end] != at)) return;
    ends[end] = at;
    const double derivative = units[unknown] * read.derivatives[i];
    (end == 0 ? next.first : next.second)[unknown - vertices_[at].first_unknown] += derivative;
    square += derivative * derivative;
  }
  if (!(square > HXL3_negligible_square)) return;
  divide(next, std::sqrt(square));
  add_equation(ends, next);
}

// The second end is none if it is placed.
void HXL3_linearised_bodies::add_equation(std::array<int, 2> ends, equation next) {
  if (ends[1] == none) {
    vertices_[ends[0]].fixed.add(next.first);
    return;
  }
  if (ends[0] > ends[1]) {
    std::swap(ends[0], ends[1]);
    std::swap(next.first, next.second);
  }
  const auto edge_count = [this](int end) { return vertices_[end].edges.size(); };
  for (const half_edge& each : vertices_[std::ranges::min(ends, {}, edge_count)].edges)
    if (edges_[each.edge()].ends == ends) return edges_[each.edge()].equations.push_back(next);
  const int number = 2 * static_cast<int>(edges_.size());
  vertices_[ends[0]].edges.push_back({ends[1], number});
  vertices_[ends[1]].edges.push_back({ends[0], number + 1});
  edges_.push_back({ends, std::pmr::vector<equation>(&memory_)});
  edges_.back().equations.push_back(next);
}

// --- Motions that placed geometry prevents ---

// If placed geometry fixes a direction or height of one body, it also fixes that of the next body through
// their constraints. Otherwise a closed loop would count it twice.
void HXL3_linearised_bodies::propagate_fixed() {
  std::vector<int> changed;
  for (int i = 0; i < count(); ++i)
    if (vertices_[i].fixed.dimension() > 0) changed.push_back(i);
  for (std::size_t next = 0; next < changed.size(); ++next) {
    const int from = changed[next];
    for (const half_edge& each : vertices_[from].edges) {
      if (!fix_through(from, each)) continue;
      vertices_[each.to].fixed_through.push_back(from);
      changed.push_back(each.to);
    }
  }
}

// Eliminates the free motions of the near body from the equations. The combinations that remain fix the far
// one.
bool HXL3_linearised_bodies::fix_through(int from, const half_edge& through) {
  bool is_more_fixed = false;
  independent_.clear();  // the near body's gradient first
  for (const equation& each : edges_[through.edge()].equations) {
    auto [near, far] = each;
    if (through.end() == 1) std::swap(near, far);
    vertices_[from].fixed.project_out(near);
    for (const equation& known : independent_) {
      const double part = product(near, known.first) / product(known.first, known.first);
      subtract(near, part, known.first);
      subtract(far, part, known.second);
    }
    if (product(near, near) > least_share)
      independent_.push_back({near, far});
    else
      is_more_fixed |= vertices_[through.to].fixed.add(far);
  }
  return is_more_fixed;
}

int HXL3_linearised_bodies::rank_of(const edge& each) {
  independent_.clear();
  for (equation next : each.equations) {
    vertices_[each.ends[0]].fixed.project_out(next.first);
    vertices_[each.ends[1]].fixed.project_out(next.second);
    for (const equation& known : independent_) {
      const double part = product(next.first, known.first) + product(next.second, known.second);
      subtract(next.first, part, known.first);
      subtract(next.second, part, known.second);
    }
    const double square = product(next.first, next.first) + product(next.second, next.second);
    if (!(square > least_share)) continue;
    divide(next, std::sqrt(square));
    independent_.push_back(next);
  }
  return static_cast<int>(independent_.size());
}
