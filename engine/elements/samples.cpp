/*
 * Answers repeated evaluations of a curve or surface from stored samples. find() looks for a
 * sample close to the parameters and extrapolates from it; after a miss, the caller hands the
 * host's answer to record(), which may store it. Samples stay in the position in which the host
 * evaluates, and the element's accumulated motion is applied to each result, so moving the element
 * doesn't invalidate them. trace() writes the samples that are still stored.
 */
#include "engine/elements/samples.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <iomanip>

#include "engine/elements/element.h"
#include "engine/root.h"
#include "engine/trace/trace.h"

namespace {

// The parameter range in which the point and tangent change by less than a tenth of their tolerances.
double reach(const HXL3_vec_3d& first, const HXL3_vec_3d& second) {
  if (PRECISE_CURVE != nullptr) return 1e-10;
  constexpr double shortest = 1e-15;
  const engine_tolerances t = tolerances();
  // The lower bound avoids divisions by zero. On a straight line the bend becomes 1e-15, so that
  // in practice only the linear tolerance limits the range.
  const double speed = std::max(length(first), shortest), bend = std::max(length(second), shortest);
  // A step d moves the point by about speed * d and turns the tangent by about bend * d / speed.
  // With speed 2, bend 4 and a linear tolerance of 0.001, the limits are 0.0005 and half the
  // angular tolerance.
  return 0.1 * std::min(t.linear / speed, t.angular() * speed / bend);
}

// A Taylor expansion of second order: the first derivatives change linearly, the second ones are
// kept.
HXL3_surface_evaluation extrapolated(const HXL3_surface_evaluation& s, double u, double v) {
  return {s.point + u * s.u + v * s.v + 0.5 * (u * u * s.uu + v * v * s.vv) + u * v * s.uv,
          s.u + u * s.uu + v * s.uv,
          s.v + u * s.uv + v * s.vv,
          s.uu,
          s.uv,
          s.vv};
}

struct coordinates {
  HXL3_vec_3d of;
  const char* gap;
};
std::ostream& operator<<(std::ostream& out, const coordinates& c) {
  // Rounding noise such as -3e-12 prints as 0, and so does a negative zero.
  const auto shown = [](double x) { return std::abs(x) < 1e-10 ? 0.0 : x; };
  return out << shown(c.of.x) << c.gap << shown(c.of.y) << c.gap << shown(c.of.z);
}

void write_curve_sample(std::ostream& out, double t, const HXL3_surface_evaluation& s, double zone) {
  const auto line = [](const HXL3_vec_3d& v) { return coordinates{v, "   "}; };
  out << std::setprecision(14) << "u   : " << t << "     \n"
      << std::setprecision(11) << "p   : " << line(s.point) << '\n'
      << std::setprecision(9) << "1st : " << line(s.u) << '\n'
      << std::setprecision(7) << "2nd : " << line(s.uu) << '\n'
      << std::setprecision(10) << "zone : " << zone << "\n\n";
}

void write_surface_sample(std::ostream& out, double u, double v, const HXL3_surface_evaluation& s) {
  const auto line = [](const HXL3_vec_3d& w) { return coordinates{w, "  "}; };
  out << std::setprecision(14) << "u,v : " << u << "   " << v << "     \n"
      << std::setprecision(11) << "p   : " << line(s.point) << "    \n"
      << std::setprecision(9) << "1st : " << line(s.u) << "       " << line(s.v) << "    \n"
      << std::setprecision(7) << "2nd : " << line(s.uu) << "  " << line(s.uv) << "  " << line(s.vv) << "\n\n";
}

// Derivatives turn with the motion but don't take its translation.
HXL3_surface_evaluation moved(const HXL3_transform_3d& motion, const HXL3_surface_evaluation& evaluation) {
  const auto turned = [&motion](const HXL3_vec_3d& v) { return motion.apply_to_vector(v); };
  return {motion.apply_to_point(evaluation.point),
          turned(evaluation.u),
          turned(evaluation.v),
          turned(evaluation.uu),
          turned(evaluation.uv),
          turned(evaluation.vv)};
}

}  // namespace

HXL3_transform_3d fichier_points::motion() const {
  return element_->as_element->cumul.value_or(HXL3_transform_3d());
}

std::optional<HXL3_surface_evaluation> fichier_points::find(double u, double v) {
  const auto next = samples_.lower_bound({u, v});
  // The map is sorted by u, then v, and only the two neighbours of the parameters are tried: with
  // samples at u = 1 and 2, a request for 1.9 tries 2, then 1. A close sample elsewhere in the
  // order is missed, which costs only another evaluation.
  for (auto each : {next, next == samples_.begin() ? samples_.end() : std::prev(next)}) {
    if (each == samples_.end()) continue;
    const auto& [at, found] = *each;
    const double du = u - at.first, dv = v - at.second;
    if (std::abs(du) > found.reach.u || std::abs(dv) > found.reach.v) continue;
    ++n_found_;
    return moved(motion(), extrapolated(found.by_host, du, dv));
  }
  return std::nullopt;
}

HXL3_surface_evaluation fichier_points::record(const HXL3_surface_evaluation& by_host, double u, double v) {
  constexpr std::size_t most = 10000;  // limits the memory for long drags
  // A back-end has its own cache.
  if (DSP_COURANT == nullptr || DSP_COURANT->solver_kind() != 2) {
    // At the limit the whole map is emptied before the new sample is stored.
    if (samples_.size() >= most) samples_.clear();
    samples_[{u, v}] = {by_host, {reach(by_host.u, by_host.uu), reach(by_host.v, by_host.vv)}};
  }
  return moved(motion(), by_host);
}

void fichier_points::record_moved(const HXL3_surface_evaluation& evaluation, double u, double v) {
  // The inverse motion brings the evaluation back to the host's position. The result of record(),
  // moved forward again, isn't needed.
  record(moved(motion().inverse(), evaluation), u, v);
}

void fichier_points::trace(eng_n* whole) const {
  if (TRACE_ON == nullptr || samples_.empty()) return;
  std::ofstream out = open_samples(whole, "comp");
  out << (is_surface_ ? " Nombre de points pour la surface        : "
                      : " Nombre de points pour la courbe         : ")
      << samples_.size() << "\n Nombre d`interrogation(s) redondante(s) : " << n_found_ << "\n\n";
  for (const auto& [at, recorded] : samples_) {
    const HXL3_surface_evaluation s = moved(motion(), recorded.by_host);
    if (is_surface_)
      write_surface_sample(out, at.first, at.second, s);
    else
      write_curve_sample(out, at.first, s, recorded.reach.u);
  }
}
