/*
 * Satisfies distances and coincidences between parallel planes by translations, without iterating.
 * Each constraint tells how much farther one body has to shift than another along a normal, and
 * these differences are grouped by direction. A graph search turns each group into shifts, which
 * are combined into one translation for each body. The equations aren't checked for
 * contradictions: the bodies are moved, the constraints are tested, and the opposite translation
 * takes them back if one fails.
 */
#include "place/shift_onto_planes.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"

namespace {

constexpr int known = 0;  // the number of all known geometry. Those of bodies begin at 1

class shift_equations {
 public:
  explicit shift_equations(std::span<HXL3_g_node* const> bodies)
      : bodies_(bodies), found_(bodies.size() + 1) {
    // `found_` has one entry more than there are bodies, as its first belongs to known geometry.
    for (int i = 0; i < std::ssize(bodies); ++i) number_of_[bodies[i]] = i + 1;
  }

  bool find(std::span<HXL3_d_node* const> constraints) {
    if (!std::ranges::all_of(constraints, [this](HXL3_d_node* d) { return enter(*d); })) return false;
    for (const direction& each : directions_) solve_along(each);
    return true;
  }

  void take(double share) const {
    for (std::size_t i = 0; i < bodies_.size(); ++i)
      bodies_[i]->geometry->apply_current(HXL3_transform_3d::translation_by(share * found_[i + 1].shift));
    HXL3_let_members_follow(bodies_);
  }

 private:
  // The difference of both shifts along the normal.
  struct difference {
    int first, second;
    double by;
  };
  struct direction {
    HXL3_dir_3d along;
    std::vector<difference> differences;
  };
  // The translation of a body, and an orthonormal basis of the directions in which it is determined.
  struct shifted {
    HXL3_vec_3d shift;
    HXL3_dir_3d known[3];
    int count = 0;
  };

  int number_of(HXL3_g_node& end) const {
    const HXL3_g_node* body = HXL3_free_body_of(end);
    const auto found = number_of_.find(body);
    // Bodies that aren't among those to be moved count as known too, since they stay.
    return found == number_of_.end() ? known : found->second;
  }

  bool enter(HXL3_d_node& d) {
    HXL3_g_node &first = *d.g_node_1(), &second = *d.g_node_2();
    if (!first.geometry->is_plane() || !second.geometry->is_plane() || !d.implies_parallel()) return false;
    double target = 0.0;
    // A distance with a variable is refused, and a coincidence keeps the target 0.
    if (d.is_dimension(HXL3_DISTANCE) ? d.variable_link || !d.stated_value(target)
                                      : !d.is_dimension(HXL3_COINCIDENT))
      return false;
    const HXL3_dir_3d normal = first.geometry->direction();
    if (!parallel(normal, second.geometry->direction())) return false;
    auto at = std::ranges::find_if(directions_,
                                   [&normal](const direction& each) { return parallel(each.along, normal); });
    if (at == directions_.end()) {
      if (directions_.size() == HXL3_few) return false;
      directions_.push_back({normal, {}});
      at = directions_.end() - 1;
    }
    // The normal may be opposite to the one that stands for its direction. With a gap of 3 and a
    // target of 5 on the positive side, the second end has to shift by 2 more than the first, or
    // by -2 if the normals are opposite.
    const double sense = dot(normal, at->along) > 0.0 ? 1.0 : -1.0;
    const double gap = dot(second.geometry->position() - first.geometry->position(), normal);
    at->differences.push_back(
        {number_of(first), number_of(second), sense * (d.side_of_other_end(first) * target - gap)});
    return true;
  }

  // By breadth-first search from known geometry, then from any body of each connected component.
  void solve_along(const direction& normal) {
    std::vector<std::vector<std::pair<int, double>>> next(found_.size());
    std::vector<std::optional<double>> shift(found_.size());
    std::vector<int> reached;
    const auto reach = [&](int body, double by) {
      // The first shift found for a body stands, even if another path would give a different one.
      if (shift[body]) return;
      shift[body] = by;
      reached.push_back(body);
    };
    for (const auto& [first, second, by] : normal.differences) {
      next[first].emplace_back(second, by);
      next[second].emplace_back(first, -by);
    }
    // Known geometry has the number 0 and so comes first: whatever is connected to it is reached
    // from there, before any body can start a component of its own.
    for (int i = 0; i < std::ssize(next); ++i) {
      if (next[i].empty() || shift[i]) continue;
      const std::size_t before = reached.size();
      reach(i, 0.0);
      for (std::size_t k = before; k < reached.size(); ++k)
        for (const auto& [other, by] : next[reached[k]]) reach(other, *shift[reached[k]] + by);
      const auto component = std::span(reached).subspan(before);
      double sum = 0.0;
      for (const int each : component) sum += *shift[each];
      // A component without known geometry can shift as a whole, so its mean is taken out to keep
      // the motions small: shifts of 0 and 2 become -1 and 1. With known geometry, that has to
      // stay at 0.
      const double mean = i == known ? 0.0 : sum / static_cast<double>(component.size());
      for (const int each : component) shift_along(found_[each], normal.along, *shift[each] - mean);
    }
  }

  // The translation stays as it is along earlier directions. Contradictions are found by the check at the
  // end.
  static void shift_along(shifted& body, const HXL3_dir_3d& along, double by) {
    if (body.count == 3) return;
    HXL3_vec_3d across = along;
    for (const HXL3_dir_3d& each : std::span(body.known).first(body.count))
      across = across - dot(across, each) * each;
    HXL3_dir_3d orthogonal;
    // The direction depends on earlier ones, so the shift along it is given already.
    if (normalise(across, orthogonal) < HXL3_negligible) return;
    // Moves only across the earlier directions. After a shift of (4, 0, 0), the direction (0.6,
    // 0.8, 0) with a shift of 4 has 2.4 already; the other 1.6 / 0.8 = 2 along y gives (4, 2, 0),
    // still 4 along x.
    body.shift += (by - dot(body.shift, along)) / dot(orthogonal, along) * orthogonal;
    body.known[body.count++] = orthogonal;
  }

  const std::span<HXL3_g_node* const> bodies_;
  std::unordered_map<const HXL3_g_node*, int> number_of_;
  std::vector<direction> directions_;
  std::vector<shifted> found_;
};

}  // namespace

bool HXL3_shift_onto_planes(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints) {
  shift_equations found(bodies);
  // Without constraints the check below would hold for nothing, so that counts as no solution.
  if (constraints.empty() || !found.find(constraints)) return false;
  found.take(1.0);
  if (std::ranges::all_of(constraints, &HXL3_d_node::is_satisfied)) {
    for (HXL3_d_node* d : constraints) d->mark_satisfied();
    return true;
  }
  found.take(-1.0);
  return false;
}
