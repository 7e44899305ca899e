#include "engine/elements/samples.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <initializer_list>

#include "engine/elements/element.h"
#include "engine/host/settings.h"
#include "engine/root.h"
#include "engine/trace/trace.h"

namespace {

// How far a parameter may change until point or tangent do so by a tenth of the tolerances.
double reach(const HXL3_vec_3d& first, const HXL3_vec_3d& second) {
  if (PRECISE_CURVE != nullptr) return 1e-10;
  constexpr double shortest = 1e-15;
  const engine_tolerances t = tolerances();
  const double speed = std::max(length(first), shortest), bend = std::max(length(second), shortest);
  return 0.1 * std::min(t.linear / speed, t.angular() * speed / bend);
}

HXL3_surface_evaluation carried_on(const HXL3_surface_evaluation& s, double u, double v) {
  return {s.point + u * s.u + v * s.v + 0.5 * (u * u * s.uu + v * v * s.vv) + u * v * s.uv,
          s.u + u * s.uu + v * s.uv,
          s.v + u * s.uv + v * s.vv,
          s.uu,
          s.uv,
          s.vv};
}

void write_line(std::ostream& out, int precision, const char* label, const char* gap,
                std::initializer_list<HXL3_vec_3d> vectors) {
  out.precision(precision);
  out << label;
  const char* separator = "";
  for (const HXL3_vec_3d& vector : vectors)
    for (const double x : {vector.x, vector.y, vector.z}) {
      out << separator << (std::abs(x) < 1e-10 ? 0.0 : x);
      separator = gap;
    }
  out << '\n';
}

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
  for (auto each : {next, next == samples_.begin() ? samples_.end() : std::prev(next)}) {
    if (each == samples_.end()) continue;
    const auto& [at, found] = *each;
    const double du = u - at.first, dv = v - at.second;
    if (std::abs(du) > found.reach.u || std::abs(dv) > found.reach.v) continue;
    ++n_found_;
    return moved(motion(), carried_on(found.by_host, du, dv));
  }
  return std::nullopt;
}

HXL3_surface_evaluation fichier_points::record(const HXL3_surface_evaluation& by_host, double u, double v) {
  constexpr std::size_t most = 10000;  // long drags would fill the memory
  // A back-end keeps its own.
  if (DSP_COURANT == nullptr || DSP_COURANT->solver_kind() != 2) {
    if (samples_.size() >= most) samples_.clear();
    samples_[{u, v}] = {by_host, {reach(by_host.u, by_host.uu), reach(by_host.v, by_host.vv)}};
  }
  return moved(motion(), by_host);
}

void fichier_points::record_moved(const HXL3_surface_evaluation& evaluation, double u, double v) {
  record(moved(motion().inverse(), evaluation), u, v);
}

void fichier_points::trace(eng_n* whole) const {
  if (TRACE_ON == nullptr || samples_.empty()) return;
  std::ofstream out = fichier_surface(whole, "comp");
  out << (is_surface_ ? " Nombre de points pour la surface        : "
                      : " Nombre de points pour la courbe         : ")
      << samples_.size() << "\n Nombre d`interrogation(s) redondante(s) : " << n_found_ << "\n\n";
  for (const auto& [at, recorded] : samples_) {
    const HXL3_surface_evaluation s = moved(motion(), recorded.by_host);
    out.precision(14);
    if (is_surface_) {
      out << "u,v : " << at.first << "   " << at.second << "     \n";
      write_line(out, 11, "p   : ", "  ", {s.point});
      write_line(out, 9, "1st : ", "  ", {s.u, s.v});
      write_line(out, 7, "2nd : ", "  ", {s.uu, s.uv, s.vv});
    } else {
      out << "u   : " << at.first << "     \n";
      write_line(out, 11, "p   : ", "   ", {s.point});
      write_line(out, 9, "1st : ", "   ", {s.u});
      write_line(out, 7, "2nd : ", "   ", {s.uu});
      out.precision(10);
      out << "zone : " << recorded.reach.u << '\n';
    }
    out << '\n';
  }
}
