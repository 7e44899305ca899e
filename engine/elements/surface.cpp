/*
 * Represents a surface whose geometry stays with the host: the element keeps its parameter limits
 * and a cache of evaluations. evaluator2() asks the cache first and the host only after a miss;
 * the queries for a point or a tangent plane go through it. Motions are only accumulated, and the
 * cache applies them to the evaluations it returns.
 */
#include <algorithm>

#include "engine/elements/curve.h"
#include "engine/host/host_functions.h"
#include "engine/mathematics/vectors.h"

eng_su::eng_su(void* app, double u1, double u2, double v1, double v2)
    : eng_n(app), as_surface(new surface_data{{u1, u2, v1, v2}, {this, true}}) {}
eng_su::~eng_su() {
  // The trace reads the samples and the accumulated motion, so it has to come before the deletion.
  as_surface->samples.trace(this);
  delete as_surface;
  release_host_object(this);
}

ZYR_type_elem eng_su::identify() { return ZYR_SURFACE; }
int eng_su::degre() { return 4; }
ZYR_class_elem eng_su::class_elem() { return ZYR_EVALUATED; }
int eng_su::use_only_one_line() { return 1; }
void eng_su::type_into_char(char* text) { std::copy_n("su", 2, text); }
int eng_su::getbmat(double* definition) {
  // Unlike getbmat() of points, lines and planes, this needs an array that isn't null, with room
  // for four doubles.
  std::ranges::copy(as_surface->limits, definition);
  return 4;
}

// The host goes on evaluating the surface at its first position: see EngineSurfaceEval.
void eng_su::move(double (*matrix)[4]) { cumul(*matrix); }

int eng_su::evaluator2(double* p, double* du, double* dv, double* duu, double* duv, double* dvv, double u,
                       double v) {
  fichier_points& samples = as_surface->samples;
  std::optional<HXL3_surface_evaluation> at = samples.find(u, v);
  if (!at) {
    const auto by_host = host::evaluate_surface(getAPP(), u, v);
    // When the host gives no evaluation, an empty one is used but not recorded, so the next call
    // asks the host again. The return value is 0 in both cases.
    at = by_host ? samples.record(*by_host, u, v) : HXL3_surface_evaluation{};
  }
  write_if_wanted(at->point, p);
  write_if_wanted(at->u, du);
  write_if_wanted(at->v, dv);
  write_if_wanted(at->uu, duu);
  write_if_wanted(at->uv, duv);
  write_if_wanted(at->vv, dvv);
  return 0;
}
int eng_su::evaluator_onlyp(double* p, double* parameters) {
  evaluator2(p, nullptr, nullptr, nullptr, nullptr, nullptr, parameters[0], parameters[1]);
  return 1;
}

// A tangency is checked with the tangent plane, all other constraints with the point.
void eng_su::equivaut(ZYR_type_elem other, double* parameters, ZYR_type_cst& type, ZYR_type_elem& kind,
                      vector_3D& point, vector_3D& direction) {
  point = direction = {0, 0, 0};
  // Without parameters, `type` and `kind` keep the caller's values and both vectors are zero.
  if (parameters == nullptr) return;
  HXL3_vec_3d u, v;
  evaluator2(&point.x, &u.x, &v.x, nullptr, nullptr, nullptr, parameters[0], parameters[1]);
  const bool is_tangent = uses_tangent(other, type);
  kind = is_tangent ? ZYR_PLANE : ZYR_POINT;
  if (!is_tangent) return;
  // The order v, u gives the opposite of du x dv: (1, 0, 0) and (0, 1, 0) yield (0, 0, -1). The
  // length isn't normalised here.
  direction = host_vector(cross(v, u));
}

fichier_points* eng_su::getfp() { return &as_surface->samples; }
void eng_su::set_point(double u, double v, double* p, double* du, double* dv, double* duu, double* duv,
                       double* dvv) {
  // The values are expected at the present position. Once stored, they answer later calls of
  // evaluator2() near (u, v) without the host.
  as_surface->samples.record_moved({read_vector(p), read_vector(du), read_vector(dv), read_vector(duu),
                                    read_vector(duv), read_vector(dvv)},
                                   u, v);
}
