/*
 * Keeps a model in memory and has the dimension manager solve it. The methods that make objects
 * only store them and set has_news_; system() creates the manager's system when first needed and
 * hands over what it doesn't have yet. Evaluations and drags therefore go through system(), and
 * read_splines() follows them to fetch new shapes. Callers and the manager hold pointers to the
 * stored objects, so these must keep their addresses.
 */
#include "application/application.h"

#include <algorithm>
#include <utility>

#include "application/check.h"

using namespace in_memory;

namespace {

// The shift goes into the fourth column and the last row is 0 0 0 1, so a matrix applies to column
// vectors: a shift of (1, 2, 3) puts 1, 2 and 3 at the ends of the first three rows.
void to_rows(const motion& from, double (*rows)[4]) {
  const double shift[3] = {from.shift.x, from.shift.y, from.shift.z};
  for (std::size_t i = 0; i < 3; ++i) {
    rows[i][0] = from.rows[i].x;
    rows[i][1] = from.rows[i].y;
    rows[i][2] = from.rows[i].z;
    rows[i][3] = shift[i];
  }
  rows[3][0] = rows[3][1] = rows[3][2] = 0;
  rows[3][3] = 1;
}

// Compared exactly, so even a tiny rotation makes the motion a general one.
bool is_translation(const motion& by) { return by.rows == motion{}.rows; }

}  // namespace

application::application(double linear_resolution, double model_size)
    : linear_resolution_(linear_resolution), model_size_(model_size) {}

application::~application() {
  // There is no system if nobody ever asked for one.
  if (system_ != nullptr) HXL3_delete_dimension_system(system_);
}

// --- Geometry ---

application::geometry* application::make(geometry made) {
  // Makes the next system() go through the stored objects again; without it the new one would not
  // reach the manager.
  has_news_ = true;
  return &geometries_.emplace_back(std::move(made));
}

application::geometry* application::point(const vec& at) { return make({.type = HXL3_POINT, .at = at}); }

application::geometry* application::line(const vec& at, const vec& along) {
  // Directions may be given in any length, here as in the methods below: (0, 0, 2) is stored as
  // (0, 0, 1).
  return make({.type = HXL3_LINE, .at = at, .along = unit(along)});
}

application::geometry* application::plane(const vec& at, const vec& normal) {
  return make({.type = HXL3_PLANE, .at = at, .along = unit(normal)});
}

application::geometry* application::circle(const vec& centre, const vec& axis, double radius) {
  return make({.type = HXL3_CIRCLE, .at = centre, .along = unit(axis), .radius = radius});
}

application::geometry* application::cylinder(const vec& at, const vec& axis, double radius) {
  return make({.type = HXL3_CYLINDER, .at = at, .along = unit(axis), .radius = radius});
}

application::geometry* application::sphere(const vec& centre, double radius) {
  return make({.type = HXL3_SPHERE, .at = centre, .radius = radius});
}

application::geometry* application::torus(const vec& centre, const vec& axis, double major_radius,
                                          double minor_radius) {
  return make({.type = HXL3_TORUS,
               .at = centre,
               .along = unit(axis),
               .radius = major_radius,
               .minor_radius = minor_radius});
}

application::geometry* application::cone(const vec& at, const vec& axis, double radius, double half_angle) {
  return make({.type = HXL3_CONE, .at = at, .along = unit(axis), .radius = radius, .half_angle = half_angle});
}

application::geometry* application::ellipse(const vec& centre, const vec& axis, const vec& major_axis,
                                            double major_radius, double minor_radius) {
  return make({.type = HXL3_ELLIPSE,
               .at = centre,
               .along = unit(axis),
               .major = unit(major_axis),
               .radius = major_radius,
               .minor_radius = minor_radius});
}

application::geometry* application::curve(curve_function evaluate, interval t) {
  return make({.type = HXL3_PARAMETRIC_CURVE, .curve = std::move(evaluate), .u = std::move(t)});
}

application::geometry* application::spline(in_memory::spline description) {
  return make({.type = HXL3_SPLINE_CURVE, .as_spline = std::move(description)});
}

application::geometry* application::sweep(curve_function profile, const vec& along, interval t) {
  return make(
      {.type = HXL3_SWEEP_SURFACE, .along = unit(along), .curve = std::move(profile), .u = std::move(t)});
}

application::geometry* application::surface(surface_function evaluate, interval u, interval v) {
  return make({.type = HXL3_PARAMETRIC_SURFACE,
               .surface = std::move(evaluate),
               .u = std::move(u),
               .v = std::move(v)});
}

application::geometry* application::set(std::initializer_list<geometry*> members) {
  geometry* made = make({.type = HXL3_SET});
  // The set is stored after its members, so add() can meet a member before its set.
  for (geometry* member : members) move_to_set(member, made);
  return made;
}

void application::move_to_set(geometry* member, geometry* set) {
  // Leaving the former set first keeps a geometry in one list at most, and just once if it is
  // moved to the set that it is already in.
  if (member->set != nullptr) std::erase(member->set->members, member);
  member->set = set;
  if (set != nullptr) {
    set->members.push_back(member);
    // All members record their present place, not only the new one, so that the places within the
    // set belong to the same moment.
    for (geometry* each : set->members) {
      each->at_in_set = each->at;
      each->along_in_set = each->along;
      each->placement_in_set = each->placement;
    }
  }
  // A member without a node is moved when add() hands it over. A null set takes it out of its set.
  if (member->node != nullptr) HXL3_move_to_set(system_, member->node, set != nullptr ? node(set) : nullptr);
}

application::geometry* application::fixed(geometry* held) {
  // The manager hears of it only when the flag changes and a node exists. Before that the flag is
  // enough, since add() fixes the new node.
  if (!std::exchange(held->is_fixed, true) && held->node != nullptr) HXL3_fix(system_, held->node);
  return held;
}

application::geometry* application::free(geometry* held) {
  if (std::exchange(held->is_fixed, false) && held->node != nullptr) HXL3_fix(system_, held->node);
  return held;
}

// --- Constraints ---

application::dimension* application::make(HXL3_d_type type, geometry* a, geometry* b, double value) {
  has_news_ = true;
  dimension& made = dimensions_.emplace_back();
  made.type = type;
  made.value = value;
  // An end without geometry is left as it is: a radius has only the first, an equal parameter
  // neither. The others start in the middle of their parameter ranges.
  for (auto [end, on] : {std::pair{&made.first, a}, {&made.second, b}}) {
    if (on == nullptr) continue;
    end->on = on;
    end->u = on->u.middle();
    end->v = on->v.middle();
  }
  return &made;
}

application::dimension* application::distance(geometry* a, geometry* b, double value) {
  return make(HXL3_DISTANCE, a, b, value)->to_centre();
}
application::dimension* application::angle(geometry* a, geometry* b, double value) {
  return make(HXL3_ANGLE, a, b, value);
}
application::dimension* application::concentric(geometry* a, geometry* b) {
  return make(HXL3_CONCENTRIC, a, b);
}
application::dimension* application::parallel(geometry* a, geometry* b) { return make(HXL3_PARALLEL, a, b); }
application::dimension* application::perpendicular(geometry* a, geometry* b) {
  return make(HXL3_PERPENDICULAR, a, b);
}
application::dimension* application::coincident(geometry* a, geometry* b) {
  return make(HXL3_COINCIDENT, a, b);
}
application::dimension* application::tangent(geometry* a, geometry* b) { return make(HXL3_TANGENT, a, b); }
application::dimension* application::equal_radius(geometry* a, geometry* b) {
  return make(HXL3_EQUAL_RADIUS, a, b);
}
application::dimension* application::dependence(geometry* a, geometry* b) {
  return make(HXL3_DEPENDENCE, a, b);
}

application::dimension* application::symmetric(geometry* a, geometry* b, geometry* plane) {
  dimension* made = make(HXL3_SYMMETRIC, a, b);
  // Setting this after make() is early enough, because the dimension is handed over only by a
  // later system().
  made->mirror = plane;
  return made;
}

application::dimension* application::radius(geometry* of, double value) {
  return make(HXL3_RADIUS, of, nullptr, value);
}

application::dimension* application::equal_parameter(parameter* a, parameter* b) {
  dimension* made = make(HXL3_EQUAL_PARAMETER, nullptr, nullptr);
  // Such a dimension joins two parameters instead of geometries, so both of its ends stay empty.
  made->parameters = {a, b};
  return made;
}

application::parameter* application::parameter_of(dimension* of, geometry* on) {
  has_news_ = true;
  return &parameters_.emplace_back(parameter{.on = on, .of = of});
}

application::parameter* application::fixed(parameter* held) {
  if (!std::exchange(held->is_fixed, true) && held->node != nullptr) HXL3_fix_p(system_, held->node);
  return held;
}

application::variable* application::free_variable(double start) {
  has_news_ = true;
  return &variables_.emplace_back(variable{.value = start});
}

application::variable* application::value_of(dimension* driven) {
  has_news_ = true;
  // A dimension has one variable at most; asking again returns the same one. It starts with the
  // value of the dimension.
  if (driven->driven_by == nullptr) {
    driven->driven_by = &variables_.emplace_back(variable{.value = driven->value, .of = driven});
  }
  return driven->driven_by;
}

application::equation* application::linear(std::vector<term> terms, double constant) {
  has_news_ = true;
  return &equations_.emplace_back(equation{.terms = std::move(terms), .constant = constant});
}

application::equation* application::residual(std::vector<variable*> of,
                                             std::function<double(const std::vector<double>&)> function) {
  has_news_ = true;
  equation& made = equations_.emplace_back();
  // These terms tell the manager which variables the equation depends on; the relation itself is
  // in the function, not in the factors of 1.
  for (variable* each : of) made.terms.push_back({1.0, each});
  made.residual = std::move(function);
  // The function keeps a pointer to this application and asks for values by node, so it can be
  // used only while the application lives and after the variable was added.
  made.current_value = [this](const variable& asked) { return HXL3_enquire_value(system_, asked.node); };
  return &made;
}

void application::erase(geometry* erased) { HXL3_erase_g(system(), node(erased)); }
void application::erase(dimension* erased) {
  if (erased->type == HXL3_RADIUS) {
    // This needs a statement of its own: system() may only now create r_node, and the order in
    // which arguments of one call are evaluated is unspecified.
    HXL3_dimension_system* with_all = system();
    HXL3_erase_r(with_all, erased->r_node);
  } else {
    HXL3_erase_d(system(), node(erased));
  }
}
void application::erase(variable* erased) { HXL3_erase_v(system(), node(erased)); }
void application::erase(equation* erased) { HXL3_erase_e(system(), node(erased)); }
void application::erase(parameter* erased) { HXL3_erase_p(system(), node(erased)); }

// --- Handing the objects to the manager ---

HXL3_dimension_system* application::system() {
  if (system_ == nullptr) system_ = HXL3_new_dimension_system2(this, linear_resolution_, model_size_);
  // The order matters, since each kind uses nodes of the earlier ones: dimensions those of
  // geometries, parameters and variables those of dimensions, equations those of variables. The
  // flag is cleared first, and objects that are already added return at once, so repeated calls
  // add nothing twice.
  if (std::exchange(has_news_, false)) {
    for (geometry& each : geometries_) add(each);
    for (dimension& each : dimensions_) add(each);
    for (parameter& each : parameters_) add(each);
    for (variable& each : variables_) add(each);
    for (equation& each : equations_) add(each);
  }
  read_splines();
  return system_;
}

void application::add(geometry& object) {
  // Marked before anything else is added, so that calls which lead back here end.
  if (std::exchange(object.is_added, true)) return;
  object.node = object.as_spline ? add_spline(object) : HXL3_add_g(system_, &object);
  if (object.set != nullptr) {
    // The set needs a node before anything can be moved into it, and may be stored later than this
    // member.
    add(*object.set);
    HXL3_move_to_set(system_, object.node, object.set->node);
  }
  if (object.is_fixed) HXL3_fix(system_, object.node);
}

HXL3_g_node* application::add_spline(geometry& object) {
  in_memory::spline& own = *object.as_spline;
  // Given parameters mean that the points are to be passed through; otherwise they are control
  // points.
  const bool is_interpolated = !own.parameters.empty();
  std::vector<HXL3_g_node*> nodes;
  // Points that are geometries need their nodes first. Their positions are copied too, so that
  // points has the right count below.
  for (geometry* each : own.nodes) {
    add(*each);
    nodes.push_back(each->node);
    own.points.push_back(each->at);
  }
  const auto n = static_cast<int>(own.points.size()), p = own.degree;
  // Without knots, uniform ones are made whose ends repeat p + 1 times. For n = 5 and p = 3, i
  // runs from -3 to 5 and gives 0 0 0 0 1 2 2 2 2, which are the n + p + 1 = 9 that are needed.
  if (!is_interpolated && own.knots.empty())
    for (int i = -p; i <= n; ++i) own.knots.push_back(std::clamp(i, 0, n - p));

  std::vector<double> coordinates;
  for (const vec& each : own.points) coordinates.insert(coordinates.end(), {each.x, each.y, each.z});
  HXL3_bs_data data;
  // The mask says which fields count. That is why the pointers for control points and for
  // interpolation can both be set to the same arrays below.
  data.mask = HXL3_BS_RIGIDITY | HXL3_BS_PERIODICITY | HXL3_BS_DEGREE | HXL3_BS_N_POINTS;
  data.rigidity = own.is_flexible ? HXL3_BS_FLEXIBLE : HXL3_BS_RIGID;
  data.periodicity = own.is_periodic ? HXL3_BS_PERIODIC : HXL3_BS_NON_PERIODIC;
  data.rationality = own.weights.empty() ? HXL3_BS_NON_RATIONAL : HXL3_BS_RATIONAL;
  data.degree = p;
  data.n_points = n;
  data.cp_g_nodes = data.interp_g_nodes = nodes.data();
  data.cp_vectors = data.interp_vectors = coordinates.data();
  data.cp_weights = own.weights.data();
  data.interp_parameters = own.parameters.data();
  data.knot_vector = own.knots.data();
  if (is_interpolated)
    data.mask |=
        HXL3_BS_INTERP_PARAMETERS | (nodes.empty() ? HXL3_BS_INTERP_VECTORS : HXL3_BS_INTERP_G_NODES);
  else
    data.mask |=
        HXL3_BS_RATIONALITY | HXL3_BS_KNOT_VECTOR | (nodes.empty() ? HXL3_BS_CP_VECTORS : HXL3_BS_CP_G_NODES);
  if (!own.weights.empty()) data.mask |= HXL3_BS_CP_WEIGHTS;
  // The manager may describe the curve differently from what was given, so its form is read back
  // once the node exists.
  object.has_new_shape = true;
  splines_.push_back(&object);
  return HXL3_add_spline_g(system_, &object, &data, nullptr);
}

void application::read_splines() {
  for (geometry* each : splines_) {
    // Only shapes marked as new are read, and the mark is removed, so calling this after each
    // evaluation costs little.
    if (!std::exchange(each->has_new_shape, false) || each->node == nullptr) continue;
    in_memory::spline& own = *each->as_spline;
    HXL3_bs_data data;
    // The first enquiry asks just for the sizes, from which the arrays for the second one are
    // made.
    data.mask = HXL3_BS_DEGREE | HXL3_BS_N_POINTS;
    HXL3_enquire_spline(system_, each->node, &data);
    const bool is_closed_by_points = !own.parameters.empty() && own.is_periodic;
    // A periodic spline through points has as many control points more as its degree: 6 points of
    // degree 3 need 9, thus 27 coordinates and 13 knots.
    const int n = data.n_points + (is_closed_by_points ? data.degree : 0);
    std::vector<double> coordinates(3 * n);
    own.knots.resize(n + data.degree + 1);
    data.mask = HXL3_BS_CP_VECTORS | HXL3_BS_KNOT_VECTOR;
    data.cp_vectors = coordinates.data();
    data.knot_vector = own.knots.data();
    HXL3_enquire_spline(system_, each->node, &data);
    // From here on these are control points, even if the spline was given by points to pass
    // through.
    own.points.clear();
    for (int i = 0; i < n; ++i)
      own.points.push_back({coordinates[3 * i], coordinates[3 * i + 1], coordinates[3 * i + 2]});
    // The curve is defined from knot p to knot n. With the nine knots 0 0 0 0 1 2 2 2 2, p = 3 and
    // n = 5, that is from 0 to 2.
    each->u = {own.knots[data.degree], own.knots[n], own.is_periodic};
  }
}

void application::add(dimension& object) {
  if (std::exchange(object.is_added, true)) return;
  if (object.type == HXL3_RADIUS) {
    // A radius has a node of another type, kept in r_node; node stays unset, and whoever uses a
    // dimension has to tell the two apart.
    object.r_node = HXL3_add_r(system_, &object, object.first.on->node);
  } else if (object.type == HXL3_SYMMETRIC) {
    object.node =
        HXL3_add_d3(system_, &object, object.first.on->node, object.second.on->node, object.mirror->node);
  } else if (object.type == HXL3_EQUAL_PARAMETER) {
    // Dimensions are added before parameters, so this one has to fetch its two itself. Each of
    // them in turn adds the dimension that it belongs to.
    for (parameter* each : object.parameters) add(*each);
    object.node = HXL3_add_dp(system_, &object, object.parameters[0]->node, object.parameters[1]->node);
  } else {
    object.node = HXL3_add_d(system_, &object, object.first.on->node, object.second.on->node);
  }
}

void application::add(parameter& object) {
  if (std::exchange(object.is_added, true)) return;
  // A parameter belongs to a geometry within a dimension, so that dimension needs its node first,
  // also when an equal parameter leads here early.
  add(*object.of);
  object.node = HXL3_parameter_node(system_, &object, object.on->node, object.of->node);
  if (object.is_fixed) HXL3_fix_p(system_, object.node);
}

void application::add(variable& object) {
  if (std::exchange(object.is_added, true)) return;
  // A variable stands alone, or for the value of a radius or of another dimension, whose node must
  // exist by now.
  if (object.of == nullptr) {
    object.node = HXL3_add_v(system_, &object);
  } else if (object.of->type == HXL3_RADIUS) {
    object.node = HXL3_add_vr(system_, &object, object.of->r_node);
  } else {
    object.node = HXL3_add_vd(system_, &object, object.of->node);
  }
}

void application::add(equation& object) {
  if (std::exchange(object.is_added, true)) return;
  object.node = HXL3_add_e(system_, &object);
  // The terms have to be complete by now: an equation that is already added isn't visited again,
  // so later ones would not reach the manager.
  for (term& each : object.terms) HXL3_add_v_to_e(system_, &each, object.node, each.of->node);
}

// --- Evaluation ---

void application::evaluate(HXL3_evaluate_mode mode) {
  HXL3_evaluate(system(), mode);
  read_splines();
}

HXL3_solve_type application::re_evaluate(bool full, HXL3_evaluate_mode mode) {
  const HXL3_solve_type type = HXL3_re_evaluate(system(), full, mode);
  read_splines();
  return type;
}

void application::undo(HXL3_undo_mode mode) {
  HXL3_undo_evaluation(system(), mode);
  read_splines();
}

bool application::drag(std::vector<geometry*> dragged, const motion& by, HXL3_drag_mode mode,
                       HXL3_drag_option option) {
  std::vector<HXL3_g_node*> nodes;
  for (geometry* each : dragged) nodes.push_back(node(each));
  double rows[4][4];
  to_rows(by, rows);
  // Starts as a failure, so a call that sets no result isn't taken for a success.
  HXL3_drag_result result = HXL3_DRAG_FAILED;
  // A motion without rotation is announced as a translation, though the full matrix is passed
  // either way.
  HXL3_dynamic_evaluate(system(), static_cast<int>(nodes.size()), nodes.data(), rows, &result,
                        is_translation(by) ? HXL3_DT_TRANSLATION : HXL3_DT_GENERAL, mode, option);
  for (geometry* each : dragged) each->is_moved_while_fixed = false;  // a drag may move fixed geometry
  read_splines();
  return result == HXL3_DRAG_SUCCEEDED;
}

bool application::drag_to_ray(geometry* dragged, const vec& point, const vec& direction, HXL3_drag_mode mode,
                              HXL3_drag_option option) {
  const double from[3] = {point.x, point.y, point.z};
  const double along[3] = {direction.x, direction.y, direction.z};
  HXL3_drag_result result = HXL3_DRAG_FAILED;
  HXL3_dynamic_evaluate_ray(system(), node(dragged), from, along, &result, mode, option);
  read_splines();
  return result == HXL3_DRAG_SUCCEEDED;
}

HXL3_m_and_e_outcome application::move_and_evaluate(geometry* moved, const motion& by,
                                                    HXL3_move_eval_mode mode, double growth) {
  double rows[4][4];
  to_rows(by, rows);
  HXL3_g_node* const list[] = {node(moved)};
  // The manager takes lists of nodes, matrices and growths; here each has one entry, and the
  // address of growth serves as the third list.
  const double(*const transforms[])[4] = {rows};
  const HXL3_m_and_e_outcome outcome = HXL3_move_and_evaluate(system(), 1, list, transforms, &growth, mode);
  read_splines();
  return outcome;
}

// --- What came of it ---

HXL3_d_node_status application::status(dimension* asked) {
  // Called ahead for the same reason as in erase(): it may be what creates the node that is read
  // next.
  HXL3_dimension_system* asked_system = system();
  return asked->type == HXL3_RADIUS ? HXL3_status_r(asked_system, asked->r_node)
                                    : HXL3_status_d(asked_system, asked->node);
}

verdict application::satisfied(const dimension* asked) const { return {objections_to(*asked)}; }

verdict application::satisfied() const {
  // All objections are joined instead of stopping at the first, so that a failed check shows
  // everything at once. Being const, this can't call system(), so objects made since the last call
  // are judged without being handed over.
  std::string objections;
  for (const geometry& each : geometries_) objections += objections_to(each);
  for (const dimension& each : dimensions_) objections += objections_to(each);
  for (const equation& each : equations_) objections += objections_to(each);
  return {objections};
}
