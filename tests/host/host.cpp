/*
 * Builds geometry and constraints in the engine and then checks the solved result with its own
 * arithmetic. Every creating call makes a record whose address is also given to the engine element
 * or dimension, so the callbacks can cast it back and move the record, evaluate its function or
 * note a report. A solve therefore updates the records through the transform callback, after which
 * the deviations are computed from the records and not read from the engine. Callbacks are static
 * and find the host through one shared pointer, so hosts must be used one at a time.
 */
#include "host/host.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <sstream>

namespace {

// Set by the constructor and cleared by the destructor. The callbacks dereference it without a
// check, so a host must be alive whenever the engine can call back.
host* current = nullptr;

bool is_point(const object& o) { return o.kind == ZYR_POINT || o.kind == ZYR_SPHERE; }
bool is_plane(const object& o) { return o.kind == ZYR_PLANE || o.kind == ZYR_CIRCLE; }
bool is_composite(const object& o) {
  return o.kind == ZYR_AXIS_SYSTEM || o.kind == ZYR_CIRCLE || o.kind == ZYR_CONE;
}
// For other kinds size may mean something else, such as the half-angle of a cone. Returning 0 for
// them lets one distance formula serve points, lines, planes and round objects.
double radius(const object& o) { return o.kind == ZYR_CYLINDER || o.kind == ZYR_SPHERE ? o.size : 0; }

// The distance between points, lines and planes. Cylinders and spheres count as their axes and centres.
double gap(const object& a, const object& b) {
  // Planes are tested first because projecting the offset on the unit normal works against any
  // other kind. The result ignores tilt; callers that need parallelism add divergence().
  const vec offset = b.at - a.at;
  if (is_plane(a)) return std::abs(dot(offset, a.along));
  if (is_plane(b)) return std::abs(dot(offset, b.along));
  if (is_point(a) && is_point(b)) return length(offset);
  if (is_point(a) || is_point(b)) return length(cross(offset, is_point(a) ? b.along : a.along));
  // The common normal of two skew lines gives their distance: lines along x and y with an offset
  // of (5, 7, 3) are 3 apart. For nearly parallel lines that normal almost vanishes and has no
  // usable direction, so the part of the offset perpendicular to one line is taken instead.
  const vec normal = cross(a.along, b.along);
  return length(normal) < 1e-6 ? length(cross(offset, a.along)) : std::abs(dot(offset, unit(normal)));
}

double angle_between(const object& a, const object& b) {
  // Gives radians from 0 to pi, so opposite directions differ by pi. Unlike an arc cosine, this
  // stays accurate near both ends.
  return std::atan2(length(cross(a.along, b.along)), dot(a.along, b.along));
}
// How far directions are from being parallel. The direction of a plane is its normal.
double divergence(const object& a, const object& b) {
  if (is_point(a) || is_point(b)) return 0;
  // Two normals or two axes are parallel when their cross product vanishes. An axis is parallel to
  // a plane when it is perpendicular to the normal, hence the dot product for mixed pairs.
  return is_plane(a) == is_plane(b) ? length(cross(a.along, b.along)) : std::abs(dot(a.along, b.along));
}

// The deviation of a constraint on a cone, circle or axis system.
double contact_error(ZYR_code_cst code, double value, const object& a, const object& b) {
  // Matches the kinds in the given order, so a cone or circle must come first in a mixed pair. A
  // sphere followed by a circle matches nothing and ends in NAN, which satisfied() counts as a
  // failure.
  const auto is = [&](ZYR_type_elem x, ZYR_type_elem y) { return a.kind == x && b.kind == y; };
  const vec offset = b.at - a.at;
  const double between_axes = length(cross(a.along, b.along)), off_axis = length(cross(offset, a.along));
  if (is(ZYR_AXIS_SYSTEM, ZYR_AXIS_SYSTEM))
    return length(offset) + length(a.along - b.along) + length(a.across - b.across);
  // The sphere's centre must lie on the circle's axis, and the centre distance and circle radius
  // form a right triangle with the sphere's radius. A circle of radius 3 at distance 4 fits a
  // sphere of radius 5.
  if (is(ZYR_CIRCLE, ZYR_SPHERE)) return off_axis + std::abs(std::hypot(length(offset), a.size) - b.size);
  // For a cone, size is the half-angle in radians. The absolute value makes tilt independent of
  // which way either direction points.
  const double sine = std::sin(a.size), cosine = std::cos(a.size), tilt = std::abs(dot(a.along, b.along));
  const double ahead = dot(offset, a.along);
  // A plane touching the cone along a line makes the half-angle with the axis, so its normal has a
  // dot product with the axis equal to the sine. The value is the distance from apex to plane.
  if (is(ZYR_CONE, ZYR_PLANE)) return std::abs(gap(a, b) - value) + std::abs(tilt - sine);
  // Both terms are equal on the surface: at 45 degrees, a point 2 along the axis must be 2 away
  // from it. Taking the absolute value of ahead accepts either side of the apex.
  if (is(ZYR_CONE, ZYR_POINT)) return std::abs(off_axis * cosine - std::abs(ahead) * sine);
  if (is(ZYR_CONE, ZYR_LINE))
    return code == ZYR_CODE_PARALLELISM ? std::abs(tilt - cosine)
                                        : length(cross(offset, b.along)) + std::abs(tilt - cosine);
  // Here ahead keeps its sign, so the circle or sphere must lie on the side of the apex the axis
  // points to. For the sphere below, a half-angle of 30 degrees and a centre 10 ahead require
  // radius 5.
  if (is(ZYR_CONE, ZYR_CIRCLE)) return between_axes + off_axis + std::abs(ahead * sine - b.size * cosine);
  if (is(ZYR_CONE, ZYR_SPHERE)) return off_axis + std::abs(ahead * sine - b.size);
  // Apexes must meet in either case, but axes are compared for a coincidence alone. Half-angles
  // are not compared.
  if (is(ZYR_CONE, ZYR_CONE)) return length(offset) + (code == ZYR_CODE_COINCIDENCE ? between_axes : 0);
  return NAN;
}

}  // namespace

// Positions take the whole motion, directions just its rotation. The new motion is multiplied on
// the left because it applies after those already accumulated. Parts follow recursively, so moving
// a package carries its contents, and each part counts the move too.
void object::move(const motion& by) {
  at = by(at);
  along = by.turn(along);
  across = by.turn(across);
  moved = by * moved;
  ++n_moves;
  for (object* part : parts) part->move(by);
}

double constraint::error() const {
  const object &a = *first, &b = *second;
  // Must precede the switch, whose formulas know nothing of half-angles, circle radii or second
  // axes.
  if (is_composite(a) || is_composite(b)) return contact_error(code, value, a, b);
  switch (code) {
    case ZYR_CODE_DISTANCE: {
      const bool is_parallel = is_plane(a) || is_plane(b);
      // Measures between surfaces: axes 10 apart with radii 2 and 3 leave 5. Parallelism is
      // required just when a plane is involved, since two lines may be skew and still have a
      // distance.
      return std::abs(std::abs(gap(a, b) - radius(a) - radius(b)) - value) +
             (is_parallel ? divergence(a, b) : 0);
    }
    case ZYR_CODE_COINCIDENCE:
      // A point on a cylinder of radius 5 must be 5 from the axis, whereas two cylinders of equal
      // radius must share their axis.
      return std::abs(gap(a, b) - std::abs(radius(a) - radius(b))) + divergence(a, b);
    case ZYR_CODE_ANGLE: return std::abs(angle_between(a, b) - value);
    case ZYR_CODE_PARALLELISM: return length(cross(a.along, b.along));
    case ZYR_CODE_PERPENDICULARITY: return std::abs(dot(a.along, b.along));
    case ZYR_CODE_TANGENCY: {
      // Either contact is accepted: radii 2 and 5 touch with centres or axes 7 apart from outside,
      // or 3 apart from inside.
      const double outside = radius(a) + radius(b), inside = std::abs(radius(a) - radius(b));
      return std::min(std::abs(gap(a, b) - outside), std::abs(gap(a, b) - inside));
    }
    case ZYR_CODE_FIX: break;
  }
  return 0;
}

// --- Callbacks ---

struct callbacks {
  static void transform(double (*m)[4], void* app) {
    motion by;
    for (std::size_t i = 0; i < 3; ++i) by.rows[i] = {m[i][0], m[i][1], m[i][2]};
    by.shift = {m[0][3], m[1][3], m[2][3]};
    object* const moved = static_cast<object*>(app);
    // Runs before the move, so the hook still sees the old position.
    if (current->when_moved) current->when_moved(moved);
    moved->move(by);
  }
  static ZYR_CONTINUE_SOLVE unsatisfied(void*, int& n, void**& dimensions, ZYR_dim_status*&) {
    // The pointers are the constraint addresses given to each eng_d. A joined constraint gives the
    // same address to all its dimensions, so it can appear here more than once.
    for (int i = 0; i < n; ++i) current->reported.push_back(static_cast<constraint*>(dimensions[i]));
    return ZYR_GO_ON;
  }
  static ZYR_CONTINUE_SOLVE ignored(void*, int& n, void**& dimensions, int, int) {
    for (int i = 0; i < n; ++i) current->ignored.push_back(static_cast<constraint*>(dimensions[i]));
    return ZYR_GO_ON;
  }
  static ZYR_ALIGNED alignment(void* dimension) { return static_cast<constraint*>(dimension)->alignment; }
  static ZYR_orientation_cst orientation(void* dimension) {
    return static_cast<constraint*>(dimension)->orientation;
  }
  static ZYR_HALF_SPACE side(void* dimension, void*) { return static_cast<constraint*>(dimension)->side; }
  // Relies on x, y and z being three consecutive doubles, as do the constructors that are handed
  // &p.x.
  static void write(const vec& v, double* out) { std::copy_n(&v.x, 3, out); }
  static void evaluate_curve(void* curve, double t, double* point, double* first, double* second) {
    const curve_place at = static_cast<object*>(curve)->curve(t);
    write(at.point, point);
    write(at.first, first);
    write(at.second, second);
  }
  static void evaluate_surface(void* surface, double u, double v, double* point, double* du, double* dv,
                               double* duu, double* duv, double* dvv) {
    const surface_place at = static_cast<object*>(surface)->surface(u, v);
    write(at.point, point);
    write(at.u, du);
    write(at.v, dv);
    write(at.uu, duu);
    write(at.uv, duv);
    write(at.vv, dvv);
  }
  static void name(void* app, char* name) { std::snprintf(name, 51, "%p", app); }
};

// --- Construction and destruction ---

host::host(double tolerance, double size, bool solves_round_as_such)
    : root_(tolerance, size, !solves_round_as_such) {
  current = this;
  USE_CYL_AND_SPH_OF_HXL = solves_round_as_such;  // an earlier host may have changed it
  setREFENGINE(&root_);
  setMODE_SOLVE(0);
  EngineTransform(callbacks::transform);
  EngineDimStatus(callbacks::unsatisfied);
  EngineIgnoredDim(callbacks::ignored);
  EngineAlignCst(callbacks::alignment);
  EngineDimOrientation(callbacks::orientation);
  EngineHalfSpace(callbacks::side);
  EngineCurveEval(callbacks::evaluate_curve);
  EngineSurfaceEval(callbacks::evaluate_surface);
  // No object exists yet, so body() leaves this package without an owner. Later bodies created
  // with a null owner go under it.
  assembly_ = body(nullptr);
}
host::~host() { current = nullptr; }

// --- The assembly ---

object* host::add(object* owner, ZYR_type_elem kind, const vec& at, const vec& along, double size,
                  eng_n* element) {
  // Callers must append the record just before calling, since the newest one is filled in. Its
  // address is already held by the engine element and may be held by parts lists, so objects_ must
  // keep addresses stable as it grows.
  object& added = objects_.back();
  added.kind = kind;
  added.at = at;
  // Points, spheres and packages pass a zero direction, which cannot be normalised and is stored
  // as it is.
  added.along = length(along) == 0 ? along : unit(along);
  added.size = size;
  // Takes ownership of the element the caller allocated, even when there is no owner to register
  // it with.
  added.element.reset(element);
  if (owner == nullptr) return &added;
  added.owner = owner;
  owner->parts.push_back(&added);
  owner->package()->defgeom(1, element, 0);
  element->getinv(owner->package());
  return &added;
}

object* host::body(object* owner) {
  object* const above = owner == nullptr && !objects_.empty() ? assembly_ : owner;
  return add(above, ZYR_PACKAGE, {}, {}, 0, new eng_s(&objects_.emplace_back(), M3D, nullptr, 0));
}
object* host::point(object* owner, const vec& at) {
  vec p = at;
  return add(owner, ZYR_POINT, at, {}, 0, new eng_pt(&objects_.emplace_back(), &p.x));
}
object* host::line(object* owner, const vec& at, const vec& along) {
  // The engine receives the direction as given, while add() normalises the one in the record, on
  // which the deviation formulas depend.
  vec p = at, d = along;
  return add(owner, ZYR_LINE, at, along, 0, new eng_ln(&objects_.emplace_back(), &p.x, &d.x));
}
object* host::plane(object* owner, const vec& at, const vec& normal) {
  vec p = at, n = normal;
  return add(owner, ZYR_PLANE, at, normal, 0, new eng_pl(&objects_.emplace_back(), &p.x, &n.x));
}
object* host::axis_system(object* owner, const vec& at, const vec& x, const vec& y) {
  vec p = at, d1 = x, d2 = y;
  object* const added =
      add(owner, ZYR_AXIS_SYSTEM, at, x, 0, new eng_ax(&objects_.emplace_back(), &p.x, &d1.x, &d2.x));
  // add() handles one direction, so the second is set here. It needs a nonzero y, as there is no
  // zero check like the one in add().
  added->across = unit(y);
  return added;
}
object* host::circle(object* owner, const vec& centre, const vec& axis, double radius) {
  vec p = centre, d = axis;
  return add(owner, ZYR_CIRCLE, centre, axis, radius,
             new eng_ci(&objects_.emplace_back(), &p.x, &d.x, radius));
}
object* host::cylinder(object* owner, const vec& at, const vec& axis, double radius) {
  vec p = at, d = axis;
  return add(owner, ZYR_CYLINDER, at, axis, radius, new eng_cy(&objects_.emplace_back(), &p.x, &d.x, radius));
}
object* host::sphere(object* owner, const vec& centre, double radius) {
  vec p = centre;
  return add(owner, ZYR_SPHERE, centre, {}, radius, new eng_sp(&objects_.emplace_back(), &p.x, radius));
}
object* host::cone(object* owner, const vec& apex, const vec& axis, double half_angle) {
  vec p = apex, d = axis;
  return add(owner, ZYR_CONE, apex, axis, half_angle,
             new eng_cn(&objects_.emplace_back(), &p.x, &d.x, half_angle));
}
object* host::curve(object* owner, double t1, double t2, curve_function function) {
  // The function is stored before the element is built, so an evaluation during construction would
  // already find it.
  objects_.emplace_back().curve = std::move(function);
  return add(owner, ZYR_CURVE, {}, {}, 0, new eng_cu(&objects_.back(), t1, t2, nullptr));
}

object* host::sweep(object* owner, double t1, double t2, curve_function function, double a, double b,
                    const vec& direction) {
  object& added = objects_.emplace_back();
  added.curve = std::move(function);
  vec d = direction;
  // The same record fills both pointer arguments, so no separate object is made for the curve
  // being swept.
  return add(owner, ZYR_SWEPT_SURFACE, {}, direction, 0, new eng_ex(&added, &added, t1, t2, a, b, &d.x));
}
object* host::surface(object* owner, double u1, double u2, double v1, double v2, surface_function function) {
  objects_.emplace_back().surface = std::move(function);
  return add(owner, ZYR_SURFACE, {}, {}, 0, new eng_su(&objects_.back(), u1, u2, v1, v2));
}
object* host::chain(object* owner, const std::vector<piece>& pieces) {
  std::vector<void*> curves;
  std::vector<double> t1, t2;
  for (const piece& each : pieces) {
    // Each piece gets a record of its own, without element or owner, so that evaluate_curve can
    // tell the pieces apart.
    objects_.emplace_back().curve = each.function;
    curves.push_back(&objects_.back());
    t1.push_back(each.t1);
    t2.push_back(each.t2);
  }
  // Appended after the pieces because add() fills the newest record. Listing the pieces as parts
  // makes them move with the chain.
  object& added = objects_.emplace_back();
  for (void* curve : curves) added.parts.push_back(static_cast<object*>(curve));
  const int n = static_cast<int>(pieces.size());
  return add(owner, ZYR_CURVE, {}, {}, 0,
             new eng_mc(&added, n, curves.data(), t1.data(), t2.data(), nullptr));
}

// --- Constraints ---

eng_s* host::package_of(object* first, object* second) {
  // Climbs from the first object's package until one also contains the second. Objects in two
  // separate bodies thus meet in the assembly. There is no null check, so the two must share an
  // ancestor.
  object* owner = first->owner;
  while (owner->element->est_un_ancetre_de(second->element.get()) == 0) owner = owner->owner;
  return owner->package();
}

constraint* host::constrain(ZYR_code_cst code, object* first, object* second) {
  constraint& added = constraints_.emplace_back();
  added.code = code;
  added.first = first;
  added.second = second;
  added.dimension = std::make_unique<eng_d>(&added, code, first->element.get(), second->element.get());
  eng_c* dimension = added.dimension.get();
  package_of(first, second)->defcst(1, 1, &dimension);
  return &added;
}

constraint* host::join(ZYR_type_cst type, object* first, object* second) {
  // Indexed directly by type, which must lie between 0 and 8. Entries 5 to 7 are zero-valued
  // fillers that keep tangency at 8.
  constexpr ZYR_code_cst codes[] = {ZYR_CODE_DISTANCE,
                                    ZYR_CODE_COINCIDENCE,
                                    ZYR_CODE_PERPENDICULARITY,
                                    ZYR_CODE_ANGLE,
                                    ZYR_CODE_PARALLELISM,
                                    {},
                                    {},
                                    {},
                                    ZYR_CODE_TANGENCY};
  constraint& added = constraints_.emplace_back();
  added.code = codes[type];
  added.first = first;
  added.second = second;
  eng_n *copies[2], *pairs[6];
  int n, flags[3];
  // Translates one joint into n dimensions. Dimension i links pairs[2 * i] and pairs[2 * i + 1]
  // with flags[i]; the arrays have room for three.
  root_.traitement(&added, type, first->element.get(), second->element.get(), ZYR_NO_ELEMENT, ZYR_NO_ELEMENT,
                   copies[0], copies[1], n, pairs, flags);
  std::vector<eng_d*> dimensions;
  for (int i = 0; i < n; ++i) {
    auto dimension = std::make_unique<eng_d>(&added, flags[i], pairs[2 * i], pairs[2 * i + 1]);
    dimension->set_UserType(type);
    dimensions.push_back(dimension.get());
    if (i == 0)
      added.dimension = std::move(dimension);
    else
      added.further.push_back(std::move(dimension));
  }
  // Done before the early return so that the copies have an owner even when no dimension results.
  for (int i = 0; i < 2; ++i) added.copies[i].reset(copies[i]);
  if (n == 0) return &added;
  dimensions[0]->set_extracone1(copies[0]);
  dimensions[0]->set_extracone2(copies[1]);
  eng_s* const package = package_of(first, second);
  // The dimensions are registered in the ordinary way just when manage_cones returns 0.
  if (package->manage_cones(dimensions.data(), n) == 0) package->defcst(1, n, dimensions.data(), 1);
  return &added;
}
constraint* host::valued(ZYR_code_cst code, object* a, object* b, double value) {
  constraint* const added = constrain(code, a, b);
  // The value is kept twice: error() reads the record and the engine reads the dimension, so a
  // change must reach both.
  added->value = value;
  added->dimension->value(value);
  return added;
}

// --- Solving ---

verdict host::satisfied() const {
  double tolerance, size;
  const_cast<eng_a&>(root_).gettol(tolerance, size);
  std::ostringstream objections;
  // The negated comparison also catches NAN, which a plain "greater than" would let pass. With a
  // tolerance of 0.001, deviations up to 0.003 are accepted, whether they are lengths, angles or
  // sines.
  for (std::size_t i = 0; i < constraints_.size(); ++i)
    if (!(constraints_[i].error() <= 3 * tolerance))
      objections << "constraint " << i << " (code " << constraints_[i].code << ") deviates by "
                 << constraints_[i].error() << '\n';
  return {objections.str()};
}

verdict host::solve() {
  // The callbacks append to these lists during the solve, so leftovers would be counted against
  // this run.
  reported.clear();
  ignored.clear();
  int stop = 0;
  delete assembly_->package()->solve(stop);
  verdict result = satisfied();
  if (!reported.empty())
    result.objections += std::to_string(reported.size()) + " are reported as unsatisfied\n";
  if (!ignored.empty()) result.objections += std::to_string(ignored.size()) + " are reported as released\n";
  if (stop != 0) result.objections += "the engine has stopped\n";
  return result;
}

// --- Dragging ---

void host::start_drag(const std::vector<object*>& dragged) {
  std::vector<eng_n*> elements;
  for (object* each : dragged) elements.push_back(each->element.get());
  // The same elements in the same order continue the current drag without setting it up again. An
  // empty list with no drag under way also returns here.
  if (elements == dragged_) return;
  end_drag();
  dragged_ = elements;
  // Points into the member and not the local vector, so the array outlives this call. It stays
  // valid until dragged_ is next changed.
  eng_n** list = dragged_.data();
  setELEM_A_DRAGGER(list, static_cast<int>(dragged_.size()));
  setPAQUET_A_DRAGGER(assembly_->package());
  root_.init_matrices();
}

void host::drag(std::vector<object*> dragged, const motion& step) {
  start_drag(dragged);
  // Row by row, with the rotation in the first three columns and the shift in the fourth: the y
  // shift lands in matrix[7].
  double matrix[16] = {};
  for (std::size_t i = 0; i < 3; ++i) {
    std::copy_n(&step.rows[i].x, 3, matrix + 4 * i);
    matrix[4 * i + 3] = (&step.shift.x)[i];
  }
  matrix[15] = 1;
  root_.set_matrice_draggante(matrix);
  int stop;
  // Unlike solve(), dragging neither clears the report lists nor checks the constraints, so
  // reports pile up until the next solve().
  delete assembly_->package()->solve(stop);
}

void host::drag_to_ray(object* dragged, const vec& point, const vec& direction) {
  start_drag({dragged});
  vec p = point, d = direction;
  setRAY_POUR_DRAGGING(&p.x, &d.x);
  int stop;
  delete assembly_->package()->solve(stop);
}

void host::end_drag() {
  // Forgetting the elements makes the next start_drag() set everything up afresh, even for the
  // same objects.
  dragged_.clear();
  assembly_->package()->remise_a_jour(1);
  setPAQUET_A_DRAGGER(nullptr);
}
