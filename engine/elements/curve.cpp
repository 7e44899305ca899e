/*
 * Evaluates curves, chains and swept surfaces, and reduces them to a point, line or plane where a
 * constraint needs one. A single curve looks in its samples first and asks the host only for a
 * parameter that isn't there. A chain turns its own parameter into a piece and that piece's
 * parameter, and a sweep adds a multiple of its direction to a point of its curve or chain.
 * Because evaluator1 is virtual and the chain variants override it, the other evaluators and
 * equivaut of the base classes work for them unchanged.
 */
#include "engine/elements/curve.h"

#include <algorithm>
#include <cmath>

#include "engine/host/host_functions.h"
#include "engine/mathematics/vectors.h"
#include "engine/trace/trace.h"

namespace {

// Curves and surfaces share one kind of samples. A curve is recorded as a surface that only depends on u.
HXL3_surface_evaluation as_surface_in_u(const HXL3_curve_evaluation& curve) {
  // The empty entries are the derivatives that involve v. evaluator1 reads u and uu back as the
  // first and second derivative.
  return {curve.point, curve.first, {}, curve.second, {}, {}};
}

}  // namespace

// --- One curve ---

eng_cu::eng_cu(void* app, double t1, double t2, eng_n* owner)
    : eng_n(app),
      as_curve(new curve_data{
          std::min(t1, t2), std::max(t1, t2), owner == nullptr ? this : owner, {this, false}, {}}) {}

eng_cu::~eng_cu() {
  // The samples go with as_curve, so they are traced first. A piece is traced under the chain or
  // sweep that it belongs to.
  as_curve->samples.trace(as_curve->whole);
  // For a chain this also destroys the pieces, whose destructors still pass this element to the
  // trace. It must therefore happen before the element itself is gone.
  delete as_curve;
  release_host_object(this);
}

ZYR_type_elem eng_cu::identify() { return ZYR_CURVE; }
int eng_cu::degre() { return 2; }
ZYR_class_elem eng_cu::class_elem() { return ZYR_EVALUATED; }
int eng_cu::use_only_one_line() { return 1; }
void eng_cu::type_into_char(char* text) { std::copy_n("cu", 2, text); }

void eng_cu::setbmat(double* definition) {
  if (definition == nullptr) return;
  // The limits aren't sorted here as they are in the constructor. The caller passes the lower one
  // first, which the chain relies on when it measures from either end of a piece.
  as_curve->low = definition[0];
  as_curve->high = definition[1];
}
int eng_cu::getbmat(double* definition) {
  definition[0] = as_curve->low;
  definition[1] = as_curve->high;
  return 2;
}

// The host goes on evaluating the curve at its first position: see EngineCurveEval.
void eng_cu::move(double (*matrix)[4]) { cumul(*matrix); }

int eng_cu::evaluator1(double* p, double* d1, double* d2, double t) {
  fichier_points& samples = as_curve->samples;
  std::optional<HXL3_surface_evaluation> at = samples.find(t);
  if (!at) {
    const auto by_host = host::evaluate_curve(getAPP(), t);
    // When the host can't evaluate the curve, the outputs become zero and nothing is recorded, so
    // the next call with this parameter asks the host again. The return value is 0 in both cases.
    at = by_host ? samples.record(as_surface_in_u(*by_host), t) : HXL3_surface_evaluation{};
  }
  write_if_wanted(at->point, p);
  write_if_wanted(at->u, d1);
  write_if_wanted(at->uu, d2);
  return 0;
}

int eng_cu::evaluator_onlyp(double* p, double* parameters) {
  evaluator1(p, nullptr, nullptr, *parameters);
  return 1;
}

// A tangency is checked with the tangent line, all other constraints with the point.
void eng_cu::equivaut(ZYR_type_elem other, double* parameters, ZYR_type_cst& type, ZYR_type_elem& kind,
                      vector_3D& point, vector_3D& direction) {
  point = direction = {0, 0, 0};
  if (parameters == nullptr) return;
  // The address of x is used as an array of three numbers, so x, y and z must lie next to each
  // other in vector_3D.
  evaluator1(&point.x, &direction.x, nullptr, *parameters);
  // uses_tangent may also change the type. A tangency with a line becomes a coincidence with the
  // tangent line, while a tangency with a cylinder stays a tangency and is checked with the point.
  const bool is_tangent = uses_tangent(other, type);
  kind = is_tangent ? ZYR_LINE : ZYR_POINT;
}

fichier_points* eng_cu::getfp() { return &as_curve->samples; }
void eng_cu::set_point(double t, double* p, double* d1, double* d2) {
  as_curve->samples.record_moved(as_surface_in_u({read_vector(p), read_vector(d1), read_vector(d2)}), t);
}

// --- Chains ---

curve_chain::curve_chain(eng_n* owner, int n, void** curves, const double* t1, const double* t2,
                         const int* kinds) {
  // An empty chain keeps the two zero joins that it starts with, so its range is 0 to 0.
  if (n < 1) return;
  // The chain starts at the lower limit of the first curve. For curves from 2 to 5 and from 4 to 1
  // the joins are 2, 5 and 8, and the second curve has sense -1.
  joins_ = {std::min(t1[0], t2[0])};
  for (int i = 0; i < n; ++i) {
    // The curve sorts its limits, so the direction of travel has to be kept separately as the
    // sense.
    pieces_.push_back({std::make_unique<eng_cu>(curves[i], t1[i], t2[i], owner), t2[i] > t1[i] ? 1 : -1,
                       kinds == nullptr ? -1 : kinds[i]});
    joins_.push_back(joins_.back() + std::abs(t2[i] - t1[i]));
  }
}

double curve_chain::parameter(int piece, double t) const {
  double limits[2];
  pieces_[piece].curve->getbmat(limits);
  // A piece that is traversed backwards is measured from its upper limit. In a piece from 4 to 1
  // that begins at join 5, the parameter 3 becomes 5 + (4 - 3) = 6.
  return joins_[piece] + (pieces_[piece].sense > 0 ? t - limits[0] : limits[1] - t);
}

double parameter_in_chain(eng_n* element, int piece, double t) {
  const curve_chain* const chain =
      element->identify() == ZYR_CURVE           ? static_cast<eng_cu*>(element)->as_curve->chain.get()
      : element->identify() == ZYR_SWEPT_SURFACE ? static_cast<eng_ex*>(element)->as_sweep->chain.get()
                                                 : nullptr;
  // A single curve has no chain and keeps its parameter. The piece counts from 0 and must not be
  // negative, since only the upper bound is checked here.
  return chain == nullptr || piece >= chain->size() ? t : chain->parameter(piece, t);
}

int curve_chain::evaluate(double* p, double* d1, double* d2, double t) const {
  const auto ends = joins_.begin() + 1;
  // This finds the first piece whose end isn't below t, so a parameter exactly on a join belongs
  // to the piece before it. With joins 2, 5 and 8, t = 5 gives piece 0 and t = 6 gives piece 1.
  // Parameters beyond either end go to the first or last piece, and an empty chain gives -1.
  const int i = std::min(static_cast<int>(std::lower_bound(ends, joins_.end(), t) - ends), size() - 1);
  if (i < 0) {
    for (double* out : {p, d1, d2}) write_if_wanted({0, 0, 0}, out);
    return 0;
  }
  const auto& [curve, sense, kind] = pieces_[i];
  double limits[2];
  curve->getbmat(limits);
  const double distance = t - joins_[i];
  // This is the inverse of parameter: in the piece from 4 to 1 that begins at join 5, t = 6 gives
  // 4 - 1 = 3.
  curve->evaluator1(p, d1, d2, sense > 0 ? limits[0] + distance : limits[1] - distance);
  // Travelling backwards reverses the first derivative. The second one keeps its sign because the
  // reversal enters it twice.
  if (sense < 0 && d1 != nullptr) write_vector(-read_vector(d1), d1);
  return i + 1;
}

void curve_chain::move(double (*matrix)[4]) {
  for (const piece_of_chain& each : pieces_) each.curve->move(matrix);
}

void curve_chain::trace_joins(eng_n* element) const {
  if (TRACE_ON == nullptr || size() < 1) return;
  std::ofstream out = open_samples(element, "disc");
  const auto kind_of = [this](int i) {
    return pieces_[i].kind == 1 ? "line" : pieces_[i].kind == 0 ? "curved" : "not_specified";
  };
  const auto write = [&out](const double* v) { out << v[0] << "  " << v[1] << "  " << v[2]; };
  // Latin-1, like all texts of the traces.
  out << " Nombre de discontinuit\xe9s :" << size() - 1 << '\n';
  for (int i = 1; i < size(); ++i) {
    // At the join itself both evaluations would use the piece on the left, so each is made
    // slightly to one side. At the first join n1 is then 1 and n2 is 2, provided that the pieces
    // are longer than this step.
    constexpr double beside = 1e-5;
    double left[3], left_direction[3], right[3], right_direction[3];
    const int n1 = evaluate(left, left_direction, nullptr, joins_[i] - beside);
    const int n2 = evaluate(right, right_direction, nullptr, joins_[i] + beside);
    out << "discontinuit\xe9 " << i << "     u   = " << joins_[i] << "   n1 =" << n1 << "  n2 =" << n2
        << "\n               pt =";
    write(left);
    out << "     (";
    write(right);
    out << ")\n             left =";
    write(left_direction);
    out << "\n            right =";
    write(right_direction);
    out << "\n                    undertype left_elem ->  " << kind_of(i - 1);
    // Each join names the kind of the piece on its left, so the last join has to name the final
    // piece too.
    if (i == size() - 1) out << " ,   undertype last_elem ->  " << kind_of(i);
    out << "\n\n";
  }
}

eng_mc::eng_mc(void* app, int n, void** curves, double* t1, double* t2, int* kinds)
    : eng_cu(app, 0, 0, nullptr) {
  // The pieces need this element as their owner, so the chain is made after the base class. The
  // limits of the base stay 0, as getbmat takes the range from the joins.
  as_curve->chain = std::make_unique<curve_chain>(this, n, curves, t1, t2, kinds);
}
// The joins are traced here because the destructor of the base class deletes the chain.
eng_mc::~eng_mc() { as_curve->chain->trace_joins(this); }

int eng_mc::nAPP() { return as_curve->chain->size(); }
void* eng_mc::getAPP(int piece) {
  eng_cu* const curve = getcrv(piece);
  return curve == nullptr ? nullptr : curve->getAPP();
}
void eng_mc::setAPP(void* app, int piece) {
  if (eng_cu* const curve = getcrv(piece)) curve->setAPP(app);
}
eng_cu* eng_mc::getcrv(int piece) { return as_curve->chain->piece(piece); }

int eng_mc::getbmat(double* definition) {
  definition[0] = C1(0);
  definition[1] = C1(nAPP());
  return 2;
}
void eng_mc::type_into_char(char* text) { std::copy_n("mc", 2, text); }
int eng_mc::nC1() { return std::max(nAPP() - 1, 0); }
double eng_mc::C1(int i) { return as_curve->chain->join(i); }
int eng_mc::sC1(int i) { return as_curve->chain->sense(i); }
void eng_mc::move(double (*matrix)[4]) {
  // The base class accumulates the motion for the chain as a whole. The pieces need it as well,
  // since they do the evaluating.
  eng_cu::move(matrix);
  as_curve->chain->move(matrix);
}
int eng_mc::evaluator1(double* p, double* d1, double* d2, double t) {
  return as_curve->chain->evaluate(p, d1, d2, t);
}

// --- Swept surfaces ---

eng_ex::eng_ex(void* app, void* curve, double t1, double t2, double a, double b, double* direction)
    : eng_n(app), as_sweep(new sweep_data(a, b)) {
  if (direction == nullptr) return;
  as_sweep->direction = read_vector(direction);
  if (curve != nullptr) as_sweep->curve = std::make_unique<eng_cu>(curve, t1, t2, this);
}
eng_ex::~eng_ex() {
  // The curves trace their samples under this surface when they are destroyed, so they go while it
  // still exists.
  delete as_sweep;
  release_host_object(this);
}

ZYR_type_elem eng_ex::identify() { return ZYR_SWEPT_SURFACE; }
int eng_ex::degre() { return 4; }
ZYR_class_elem eng_ex::class_elem() { return ZYR_EVALUATED; }
int eng_ex::use_only_one_line() { return 1; }
void eng_ex::type_into_char(char* text) { std::copy_n("ex", 2, text); }
eng_cu* eng_ex::getcrv() { return as_sweep->curve.get(); }
void* eng_ex::getAPPcrv() { return getcrv() == nullptr ? nullptr : getcrv()->getAPP(); }

void eng_ex::setbmat(double* definition) {
  if (definition == nullptr) return;
  if (getcrv() != nullptr) getcrv()->setbmat(definition);
  as_sweep->direction = read_vector(definition + 4);
  resetlocation();
}
int eng_ex::getbmat(double* definition) {
  // The definition holds the limits of the curve at 0, the two limits along the direction at 2 and
  // the direction at 4. Without a curve of its own the first two remain 0.
  definition[0] = definition[1] = 0;
  if (getcrv() != nullptr) getcrv()->getbmat(definition);
  definition[2] = as_sweep->a;
  definition[3] = as_sweep->b;
  write_vector(as_sweep->direction, definition + 4);
  return 7;
}

void eng_ex::move(double (*matrix)[4]) {
  cumul(*matrix);
  // A direction is turned but not shifted, so it is transformed as a vector and not as a point.
  as_sweep->direction = HXL3_transform_3d::from_4x4(matrix).apply_to_vector(as_sweep->direction);
  if (getcrv() != nullptr) getcrv()->move(matrix);
}

int eng_ex::evaluator1(double* p, double* d1, double* d2, double t) {
  if (getcrv() != nullptr) return getcrv()->evaluator1(p, d1, d2, t);
  for (double* out : {p, d1, d2}) write_if_wanted({0, 0, 0}, out);
  return 0;
}
int eng_ex::evaluator2(double* p, double* du, double* dv, double* duu, double* duv, double* dvv, double u,
                       double v) {
  // The point is curve(u) + v * direction. With the curve at (1, 0, 0), direction (0, 0, 1) and v
  // = 3 it is (1, 0, 3). Derivatives by u come from the curve alone, the one by v is the
  // direction, and the mixed and second ones by v are zero.
  evaluator1(p, du, duu, u);
  if (p != nullptr) write_vector(read_vector(p) + v * as_sweep->direction, p);
  write_if_wanted(as_sweep->direction, dv);
  for (double* out : {duv, dvv}) write_if_wanted({0, 0, 0}, out);
  return 0;
}
int eng_ex::evaluator_onlyp(double* p, double* parameters) {
  // Only u is read, so the point lies on the curve itself, where v is 0.
  evaluator1(p, nullptr, nullptr, *parameters);
  return 1;
}

// A tangency is checked with the tangent plane, all other constraints with the line along which the point is
// swept.
void eng_ex::equivaut(ZYR_type_elem other, double* parameters, ZYR_type_cst& type, ZYR_type_elem& kind,
                      vector_3D& point, vector_3D& direction) {
  point = direction = {0, 0, 0};
  if (parameters == nullptr) return;
  vector_3D along;
  // The derivative by v goes straight into direction, which already completes the line. For a
  // tangency it is replaced by the normal: a sweep along (0, 0, 1) and a curve tangent (1, 0, 0)
  // give (0, 1, 0).
  evaluator2(&point.x, &along.x, &direction.x, nullptr, nullptr, nullptr, parameters[0], parameters[1]);
  const bool is_tangent = uses_tangent(other, type);
  kind = is_tangent ? ZYR_PLANE : ZYR_LINE;
  if (!is_tangent) return;
  direction = host_vector(cross(read_vector(direction), read_vector(along)));
}

eng_me::eng_me(void* app, int n, void** apps, void** curves, double* t1, double* t2, double a, double b,
               double* direction)
    : eng_ex(apps == nullptr || n < 1 ? app : apps[0], nullptr, 0, 0, a, b, direction) {
  // The base class was given no curve, so getcrv() is null there and its methods skip the curve.
  // The overrides below supply the chain instead.
  as_sweep->chain = std::make_unique<curve_chain>(this, n, curves, t1, t2, nullptr);
  if (apps != nullptr && n > 0) as_sweep->objects.assign(apps, apps + n);
}
eng_me::~eng_me() = default;

int eng_me::nAPP() { return as_sweep->chain->size(); }
void* eng_me::getAPP(int piece) {
  const std::vector<void*>& objects = as_sweep->objects;
  return piece >= 0 && piece < static_cast<int>(objects.size()) ? objects[piece] : nullptr;
}
void eng_me::setAPP(void* app, int piece) {
  std::vector<void*>& objects = as_sweep->objects;
  if (piece >= 0 && piece < static_cast<int>(objects.size())) objects[piece] = app;
}
eng_cu* eng_me::getcrv(int piece) { return as_sweep->chain->piece(piece); }

int eng_me::getbmat(double* definition) {
  eng_ex::getbmat(definition);
  // The base class leaves zeros here for want of a single curve, so the range of the chain has to
  // be written afterwards.
  definition[0] = C1(0);
  definition[1] = C1(nAPP());
  return 7;
}
void eng_me::type_into_char(char* text) { std::copy_n("me", 2, text); }
int eng_me::nC1() { return std::max(nAPP() - 1, 0); }
double eng_me::C1(int i) { return as_sweep->chain->join(i); }
int eng_me::sC1(int i) { return as_sweep->chain->sense(i); }
void eng_me::move(double (*matrix)[4]) {
  eng_ex::move(matrix);
  as_sweep->chain->move(matrix);
}
int eng_me::evaluator1(double* p, double* d1, double* d2, double t) {
  return as_sweep->chain->evaluate(p, d1, d2, t);
}
