#include "numeric/rows/curve_rows.h"

#include <cmath>
#include <limits>
#include <vector>

#include "nodes/dimensions/d_node.h"
#include "numeric/equation_system.h"

using extent = HXL3_row_place::extent;
using vector = HXL3_located_place::vector;

// --- Distances ---

HXL3_curve_distance_row::HXL3_curve_distance_row(HXL3_equation_system& system, HXL3_d_node& d)
    : HXL3_matrix_row(
          system, d,
          1 + HXL3_place_parameter_count(d, *d.g_node_1()) + HXL3_place_parameter_count(d, *d.g_node_2())),
      first_(place(d, *d.g_node_1())),
      second_(place(d, *d.g_node_2())),
      asked_(asked_distance(d, true)),
      is_distance_(d.is_dimension(HXL3_DISTANCE)),
      begins_nearest_(is_distance_ && is_nearest()) {}

namespace {

// What lies along a line doesn't count: the place slides there freely.
bool slides(const HXL3_row_place& p) { return p.kind == extent::line || p.kind == extent::sweep; }

}  // namespace

bool HXL3_curve_distance_row::evaluate(HXL3_equation* equations) const {
  HXL3_located_place a(first_), b(second_);
  if (!a.is_defined() || !b.is_defined()) return false;

  const HXL3_located_place* line = slides(first_) ? &a : slides(second_) ? &b : nullptr;
  const vector* ruling =
      line ? &line->tangents[(line == &a ? first_ : second_).kind == extent::sweep] : nullptr;
  const HXL3_vec_3d slide = ruling ? ruling->now : HXL3_vec_3d();
  const HXL3_vec_3d offset = b.point.now - a.point.now;
  const double along = dot(offset, slide);
  const HXL3_vec_3d gap = offset - along * slide;

  const auto for_each_parameter = [&](const auto& state) {
    HXL3_equation* next = equations + 1;
    for (const auto& [kind, at] : {std::pair{&first_, &a}, {&second_, &b}})
      for (int i = 0; i < kind->parameter_count(); ++i) state(*next++, *kind, *at, i);
  };
  // Of the second place on the first, along one of its parameters.
  const auto pull_on = [&](const HXL3_located_place& at, int i) { return dot(gap, at.along[i].now); };
  // First of all, a place that would leave the curve or surface stays at its edge.
  std::array<bool, max_equations> is_at_edge{};
  if (is_distance_)
    for_each_parameter([&](HXL3_equation& own, const HXL3_row_place& kind, HXL3_located_place& at, int i) {
      const double pull = pull_on(at, i);
      is_at_edge[&own - equations] = HXL3_state_edge(own, kind, at, i, &at == &a ? pull : -pull);
    });

  const auto feel = [&](HXL3_equation& equation, const HXL3_vec_3d& by_offset, const HXL3_vec_3d& by_slide) {
    b.push(equation, by_offset);
    a.push(equation, -by_offset);
    if (line) line->turn(equation, *ruling, by_slide);
  };

  HXL3_dir_3d apart;
  const double distance = normalise(gap, apart);
  if (distance < HXL3_current_globals().numeric_length_tolerance) {
    // Where they meet, what leads apart is perpendicular to both.
    const vector &tangent1 = a.tangents[0], &tangent2 = b.tangents[0];
    apart = common_normal({(first_.has_parameters() ? tangent1 : tangent2).now, -1},
                          {(second_.kind == extent::point ? tangent1 : tangent2).now, -1});
  }
  const double sign = asked_.value() < 0.0 ? -1.0 : 1.0;
  equations[0].residual = distance - sign * asked_.value();
  feel(equations[0], apart, -along * apart);
  asked_.change(equations[0], -sign);

  for_each_parameter([&](HXL3_equation& own, const HXL3_row_place&, HXL3_located_place& at, int i) {
    if (is_at_edge[&own - equations]) return;
    const vector& tangent = at.along[i];
    const double lean = dot(tangent.now, slide);
    own.residual = pull_on(at, i);
    feel(own, tangent.now - lean * slide, -along * tangent.now - lean * offset);
    at.turn(own, tangent, gap);
  });
  return true;
}

namespace {

// Without what lies along a line.
HXL3_vec_3d across(const HXL3_vec_3d& v, const HXL3_row_place& line) {
  return line.kind == extent::line ? v - dot(v, line.end->direction) * line.end->direction : v;
}

// How half the square of the distance bends when the place moves along its curve: 1 on the curve itself, 0 at
// the centre of its curvature.
struct bend_at_place {
  double bend = 1.0;
  HXL3_vec_3d tangent;  // none where it can't move

  bend_at_place(const HXL3_row_place& place, const HXL3_located_place& now, const HXL3_vec_3d& to_other,
                const HXL3_row_place& line) {
    if (place.kind != extent::curve) return;
    const HXL3_parameter_range& range = place.numbers[0].range();
    const double t = place.numbers[0].value();
    if (!range.periodic && (t <= range.low || t >= range.high)) return;
    tangent = now.tangents[0].now;
    const double size = length(across(tangent, line)), speed = length(now.point.by_number[0]);
    bend = size * size - dot(to_other, now.tangents[0].by_number[0]) / speed;
  }
};

// The places where the distance could end: some of a curve, or else the only one.
struct possible_places {
  std::vector<double> parameters;
  std::vector<HXL3_vec_3d> points;

  explicit possible_places(const HXL3_row_place& place) {
    constexpr int count = 64;
    if (place.kind != extent::curve) {
      points.push_back(place.end->point);
      return;
    }
    const HXL3_parameter_range& range = place.numbers[0].range();
    for (int i = 0; i <= count; ++i) {
      parameters.push_back(std::lerp(range.low, range.high, static_cast<double>(i) / count));
      points.push_back(place.end->curve_at(parameters.back()).point);
    }
  }
};

}  // namespace

bool HXL3_curve_distance_row::is_nearest() const {
  constexpr double least = 0.01;  // with less, it would be another place a little further off
  const auto has_bend = [](const HXL3_row_place& p) {
    return p.kind == extent::point || p.kind == extent::line || p.kind == extent::curve;
  };
  const HXL3_located_place a(first_), b(second_);
  if (!has_bend(first_) || !has_bend(second_) || !a.is_defined() || !b.is_defined()) return false;
  const HXL3_row_place& line = slides(first_) ? first_ : second_;
  const HXL3_vec_3d gap = across(b.point.now - a.point.now, line);
  const bend_at_place at_a(first_, a, gap, line), at_b(second_, b, -gap, line);
  const double both = dot(at_a.tangent, at_b.tangent);
  return at_a.bend > least && at_b.bend > least && (at_a.bend - least) * (at_b.bend - least) >= both * both;
}

bool HXL3_curve_distance_row::change_place(HXL3_equation_system& system) const {
  if (!begins_nearest_ || is_nearest()) return false;
  const HXL3_row_place& line = slides(first_) ? first_ : second_;
  const possible_places on_first(first_), on_second(second_);
  std::size_t nearest1 = 0, nearest2 = 0;
  double least = std::numeric_limits<double>::infinity();
  for (std::size_t i = 0; i < on_first.points.size(); ++i)
    for (std::size_t k = 0; k < on_second.points.size(); ++k) {
      const double apart = length(across(on_second.points[k] - on_first.points[i], line));
      if (!(apart < least)) continue;
      least = apart;
      nearest1 = i;
      nearest2 = k;
    }
  HXL3_d_node& d = *constraint().as_d_node();
  const auto end_at = [&](HXL3_g_node& end, const possible_places& places, std::size_t nearest) {
    if (places.parameters.empty()) return;
    HXL3_solved_number& t = system.parameter(d, end, 0);
    t.change(places.parameters[nearest] - t.value);
  };
  end_at(*d.g_node_1(), on_first, nearest1);
  end_at(*d.g_node_2(), on_second, nearest2);
  return true;
}

// --- Meetings ---

namespace {

bool is_line(const HXL3_d_node& d, const HXL3_g_node& end) {
  return end.geometry->has_axis() && HXL3_place_parameter_count(d, end) == 0;
}

HXL3_g_node& frame_end(const HXL3_d_node& d) {
  return is_line(d, *d.g_node_2()) ? *d.g_node_2() : *d.g_node_1();
}

// Two axes across, and the direction.
vector axis_of(const HXL3_row_place& place, int i) {
  return {i < 2 ? place.end->across[i] : place.end->direction};
}

}  // namespace

int HXL3_meeting_coordinate_count(const HXL3_d_node& d) { return is_line(d, frame_end(d)) ? 2 : 3; }

HXL3_curve_meeting_row::HXL3_curve_meeting_row(HXL3_equation_system& system, HXL3_d_node& d, bool is_tangent)
    : HXL3_matrix_row(system, d, HXL3_meeting_coordinate_count(d) + (is_tangent ? 2 : 0)),
      frame_(place(d, frame_end(d))),
      other_(place(d, *d.other_end(&frame_end(d)))),
      is_tangent_(is_tangent) {
  const HXL3_vec_3d tangent = HXL3_located_place(frame_).tangents[0].now;
  const auto sine = [&](int i) { return length(cross(tangent, axis_of(frame_, i).now)); };
  for (int i : {1, 2})
    if (sine(i) > sine(across_)) across_ = i;
}

bool HXL3_curve_meeting_row::evaluate(HXL3_equation* equations) const {
  const HXL3_located_place frame(frame_), other(other_);
  if (!frame.is_defined() || !other.is_defined()) return false;
  const int coordinates = equation_count() - (is_tangent_ ? 2 : 0);
  for (int i = 0; i < coordinates; ++i) {
    const vector axis = axis_of(frame_, i);
    HXL3_state_offset(equations[i], frame, other, {frame, axis});
  }
  if (!is_tangent_) return true;
  const vector across = cross(frame.tangents[0], axis_of(frame_, across_));
  const vector third = cross(frame.tangents[0], across);
  HXL3_state_cosine(equations[coordinates], {frame, across}, {other, other.tangents[0]});
  HXL3_state_cosine(equations[coordinates + 1], {frame, third}, {other, other.tangents[0]});
  return true;
}
