/*
 * States distances and meetings of curves whose help points move along them, so that their
 * parameters are solved for together with the geometry. Each evaluate() first locates both ends at
 * the present parameters and returns false if one isn't defined there. A distance row then states
 * the length of the gap, and for each parameter that the gap is perpendicular to the curve. A
 * meeting row compares coordinates in the frame of one end, chosen by frame_end(), and adds two
 * cosines for a tangency. The axis and the speed that these cosines refer to are taken in the
 * constructor and stay fixed.
 */
#include "numeric/rows/curve_rows.h"

#include "nodes/dimensions/d_node.h"

using extent = HXL3_row_place::extent;
using vector = HXL3_located_place::vector;

// --- Distances ---

HXL3_curve_distance_row::HXL3_curve_distance_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_matrix_row(
          system, d,
          1 + HXL3_place_parameter_count(d, *d.g_node_1()) + HXL3_place_parameter_count(d, *d.g_node_2())),
      first_(place(d, *d.g_node_1())),
      second_(place(d, *d.g_node_2())),
      target_(target_distance(d, true)),
      is_distance_(d.is_dimension(HXL3_DISTANCE)) {}

bool HXL3_curve_distance_row::evaluate(HXL3_equation* equations) const {
  HXL3_located_place a(first_), b(second_);
  if (!a.is_defined() || !b.is_defined()) return false;

  // The component along a line or ruling doesn't count: the help point slides there freely.
  const HXL3_located_place* line = first_.slides() ? &a : second_.slides() ? &b : nullptr;
  // On a sweep the ruling is the second tangent, otherwise the line's own direction is the first.
  // If both ends slide, the first one is used.
  const vector* ruling =
      line ? &line->tangents[(line == &a ? first_ : second_).kind == extent::sweep] : nullptr;
  // Without a ruling this is zero, so that the gap below is the whole offset and the terms with
  // `slide` drop out.
  const HXL3_vec_3d slide = ruling ? ruling->now : HXL3_vec_3d();
  const HXL3_vec_3d offset = b.point.now - a.point.now;
  const double along = dot(offset, slide);
  const HXL3_vec_3d gap = offset - along * slide;

  // Fixes the order of the equations after the distance: the parameters of the first end, then
  // those of the second. With one parameter on each end these are equations 1 and 2. Both passes
  // rely on the same order, as is_at_edge is indexed by it.
  const auto for_each_parameter = [&](const auto& state) {
    HXL3_equation* next = equations + 1;
    for (const auto& [kind, at] : {std::pair{&first_, &a}, {&second_, &b}})
      for (int i = 0; i < kind->parameter_count(); ++i) state(*next++, *kind, *at, i);
  };
  // The derivative of half the squared gap, along a parameter.
  const auto pull_on = [&](const HXL3_located_place& at, int i) { return dot(gap, at.along[i].now); };
  // A help point that would leave the curve or surface stays at its end.
  std::array<bool, max_equations> is_at_edge{};
  if (is_distance_)
    for_each_parameter([&](HXL3_equation& own, const HXL3_row_place& kind, HXL3_located_place& at, int i) {
      // Moving the first help point along the gap shortens it, moving the second one lengthens it.
      // With the sign changed for the second, the value tells in which sense the parameter would
      // shorten the gap.
      const double pull = pull_on(at, i);
      is_at_edge[&own - equations] = HXL3_state_edge(own, kind, at, i, &at == &a ? pull : -pull);
    });

  // Passes a derivative on to what it depends on: the offset moves with both points in opposite
  // senses, and the slide direction turns with the line.
  const auto feel = [&](HXL3_equation& equation, const HXL3_vec_3d& by_offset, const HXL3_vec_3d& by_slide) {
    b.push(equation, by_offset);
    a.push(equation, -by_offset);
    if (line) line->turn(equation, *ruling, by_slide);
  };

  HXL3_dir_3d apart;
  const double distance = normalise(gap, apart);
  // The direction of so short a gap is noise. The common normal replaces it, from the tangents of
  // the ends that have one to offer; with a help point on one end alone, its tangent is used
  // twice.
  if (distance < HXL3_current_globals().numeric_length_tolerance) {
    // Where both meet, they part along the common normal.
    const vector &tangent1 = a.tangents[0], &tangent2 = b.tangents[0];
    apart = common_normal(HXL3_dir_3d((first_.has_parameters() ? tangent1 : tangent2).now),
                          HXL3_dir_3d((second_.kind == extent::point ? tangent1 : tangent2).now));
  }
  // A negative target means the same distance: with -5 and a distance of 7 the residual is 7 - 5 =
  // 2, and it grows with the target.
  const double sign = target_.value() < 0.0 ? -1.0 : 1.0;
  equations[0].residual = distance - sign * target_.value();
  // The gap also changes when the ruling turns, in proportion to how far the points are apart
  // along it. The other term of that derivative lies along the ruling and vanishes, since `apart`
  // is perpendicular to it.
  feel(equations[0], apart, -along * apart);
  target_.change(equations[0], -sign);

  for_each_parameter([&](HXL3_equation& own, const HXL3_row_place&, HXL3_located_place& at, int i) {
    // HXL3_state_edge has stated this equation already.
    if (is_at_edge[&own - equations]) return;
    const vector& tangent = at.along[i];
    const double lean = dot(tangent.now, slide);
    own.residual = pull_on(at, i);
    // The product of tangent and gap is differentiated by the offset and by the slide direction
    // here, and by the tangent itself in the next step.
    feel(own, tangent.now - lean * slide, -along * tangent.now - lean * offset);
    at.turn(own, tangent, gap);
  });
  return true;
}

// --- Meetings ---

namespace {

bool is_line(const HXL3_d_node& d, const HXL3_g_node& end) {
  return end.geometry->has_axis() && HXL3_place_parameter_count(d, end) == 0;
}

HXL3_g_node& frame_end(const HXL3_d_node& d) {
  // A line is preferred, because its two axes across leave the sliding along it out of the
  // comparison. Without a line the first end serves, with three coordinates.
  return is_line(d, *d.g_node_2()) ? *d.g_node_2() : *d.g_node_1();
}

// Two axes across, then the direction.
vector axis_of(const HXL3_row_place& place, int i) {
  return {i < 2 ? place.end->across[i] : place.end->direction};
}

}  // namespace

int HXL3_meeting_coordinate_count(const HXL3_d_node& d) { return is_line(d, frame_end(d)) ? 2 : 3; }

HXL3_curve_meeting_row::HXL3_curve_meeting_row(HXL3_subdiagram& system, HXL3_d_node& d, bool is_tangent)
    : HXL3_matrix_row(system, d, HXL3_meeting_coordinate_count(d) + (is_tangent ? 2 : 0)),
      frame_(place(d, frame_end(d))),
      other_(place(d, *d.other_end(&frame_end(d)))),
      is_tangent_(is_tangent),
      can_frame_bend_(frame_end(d).can_bend()),
      can_other_bend_(d.other_end(&frame_end(d))->can_bend()) {
  const HXL3_located_place frame(frame_);
  // The speed at the start is the unit for later ones, so the stretch in evaluate() begins at 1.
  first_speed_ = flexible_speed(frame, HXL3_located_place(other_));
  const HXL3_vec_3d tangent = frame.tangents[0].now;
  const auto sine = [&](int i) { return length(cross(tangent, axis_of(frame_, i).now)); };
  // The cross product with the tangent must not vanish in evaluate(), so the axis with the largest
  // sine is taken. It is kept afterwards, as a change would replace the equations during the
  // solution.
  for (int i : {1, 2})
    if (sine(i) > sine(across_)) across_ = i;
}

// The product of the lengths of their derivatives, for flexible curves.
double HXL3_curve_meeting_row::flexible_speed(const HXL3_located_place& frame,
                                              const HXL3_located_place& other) const {
  // A rigid end counts as 1, so between two rigid ends the stretch stays 1.
  return (can_frame_bend_ ? length(frame.point.by_number[0]) : 1.0) *
         (can_other_bend_ ? length(other.point.by_number[0]) : 1.0);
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
  // Both vectors are perpendicular to the tangent of the frame. If the other tangent has no
  // component along either, the tangents are parallel, in the same or the opposite sense.
  const vector third = cross(frame.tangents[0], across);
  // The derivative of a flexible curve is linear in its control points. Its unit tangent isn't: perpendicular
  // to the other curve it has no derivative, and a control point went 120 to correct 10.
  const double stretch = flexible_speed(frame, other) / first_speed_;
  vector tangent{stretch * other.tangents[0].now};
  // The derivatives have to be scaled like the tangent. The change of the stretch itself is left
  // out: its share is proportional to the cosine and vanishes at the solution.
  for (int i = 0; i < 3; ++i) tangent.by_number[i] = stretch * other.tangents[0].by_number[i];
  HXL3_state_cosine(equations[coordinates], {frame, across}, {other, tangent});
  HXL3_state_cosine(equations[coordinates + 1], {frame, third}, {other, tangent});
  return true;
}
