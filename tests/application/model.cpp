#include "application/model.h"

namespace in_memory {

void geometry::move(const motion& by) {
  at = by(at);
  along = by.turn(along);
  major = by.turn(major);
  placement = by * placement;
}

curve_point geometry::evaluate(double t) const {
  const curve_point own = curve(t);
  return {placement(own.point), placement.turn(own.first), placement.turn(own.second)};
}

surface_point geometry::evaluate(double s, double t) const {
  const surface_point own = surface(s, t);
  return {placement(own.point),   placement.turn(own.u),  placement.turn(own.v),
          placement.turn(own.uu), placement.turn(own.uv), placement.turn(own.vv)};
}

dimension* dimension::meeting(HXL3_help_points how) {
  first.meets = second.meets = how;
  return this;
}

dimension* dimension::to_point(const geometry* on, const vec& point) {
  end(on).meets = HXL3_DIM_TO_HELP_POINT;
  end(on).point = point;
  return this;
}

dimension* dimension::to_parameter(const geometry* on, double u, double v) {
  end(on).u = u;
  end(on).v = v;
  return this;
}

dimension* dimension::on_side(const geometry* of, HXL3_half_space side) {
  end(of).half_space = side;
  return this;
}

dimension* dimension::aligned(HXL3_alignment how) {
  alignment = how;
  return this;
}

dimension* dimension::oriented(HXL3_surface_orientation how) {
  orientation = how;
  return this;
}

dimension* dimension::about(geometry* axis) {
  hinge = axis;
  return this;
}

}  // namespace in_memory
