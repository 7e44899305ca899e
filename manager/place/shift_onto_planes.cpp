#include "place/shift_onto_planes.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"

namespace {

constexpr int none = -1;

class shifts {
 public:
  explicit shifts(std::span<HXL3_g_node* const> bodies) : bodies_(bodies), found_(bodies.size()) {
    for (int i = 0; i < std::ssize(bodies); ++i) number_of_[bodies[i]] = i;
  }

  bool find(std::span<HXL3_d_node* const> constraints) {
    if (!std::ranges::all_of(constraints, [this](HXL3_d_node* d) { return enter(*d); })) return false;
    for (const direction& each : directions_) spread(each);
    return true;
  }

  void take(double share) const {
    for (std::size_t i = 0; i < bodies_.size(); ++i)
      bodies_[i]->geometry->apply_current(HXL3_transform_3d::translation_by(share * found_[i].shift));
    HXL3_let_members_follow(bodies_);
  }

 private:
  // The second body has to be shifted so much further than the first.
  struct step {
    int first, second;
    double further;
  };
  struct direction {
    HXL3_dir_3d along;
    std::vector<step> steps;
  };
  // Directions that a body has been shifted along already, made upright to each other.
  struct shifted {
    HXL3_vec_3d shift;
    HXL3_dir_3d known[3];
    int count = 0;
  };

  int number_of(HXL3_g_node& end) const {
    const HXL3_g_node* body = HXL3_free_body_of(end);
    const auto found = number_of_.find(body);
    return found == number_of_.end() ? none : found->second;
  }

  bool enter(HXL3_d_node& d) {
    HXL3_g_node &first = *d.g_node_1(), &second = *d.g_node_2();
    if (!first.geometry->is_plane() || !second.geometry->is_plane() || !d.implies_parallel()) return false;
    double asked = 0.0;
    if (d.is_dimension(HXL3_DISTANCE) ? d.variable_link || !d.stated_value(asked)
                                      : !d.is_dimension(HXL3_COINCIDENT))
      return false;
    const HXL3_dir_3d normal = first.geometry->direction();
    if (!parallel(normal, second.geometry->direction())) return false;
    auto at = std::ranges::find_if(
        directions_, [&normal](const direction& known) { return parallel(known.along, normal); });
    if (at == directions_.end()) {
      if (directions_.size() == HXL3_few) return false;
      directions_.push_back({normal, {}});
      at = directions_.end() - 1;
    }
    const double sense = dot(normal, at->along) > 0.0 ? 1.0 : -1.0;
    const double gap = dot(second.geometry->position() - first.geometry->position(), normal);
    at->steps.push_back(
        {number_of(first), number_of(second), sense * (d.side_ahead_of(first) * asked - gap)});
    return true;
  }

  // From what has its place; then from anywhere to all that hangs together with it.
  void spread(const direction& way) {
    std::vector<std::vector<std::pair<int, double>>> next(bodies_.size());
    std::vector<std::optional<double>> shift(bodies_.size());
    std::vector<int> reached;
    const auto reach = [&](int body, double far) {
      if (shift[body]) return;
      shift[body] = far;
      reached.push_back(body);
    };
    const auto go_on = [&](std::size_t from) {
      for (; from < reached.size(); ++from)
        for (const auto& [other, further] : next[reached[from]])
          reach(other, *shift[reached[from]] + further);
    };
    for (const auto& [first, second, further] : way.steps) {
      if (first == none || second == none) continue;
      next[first].emplace_back(second, further);
      next[second].emplace_back(first, -further);
    }
    for (const auto& [first, second, further] : way.steps) {
      if (first == none && second != none) reach(second, further);
      if (second == none && first != none) reach(first, -further);
    }
    go_on(0);
    for (int i = 0; i < std::ssize(next); ++i) {
      if (next[i].empty() || shift[i]) continue;
      const std::size_t before = reached.size();
      reach(i, 0.0);
      go_on(before);
      double sum = 0.0;
      const auto together = std::span(reached).subspan(before);
      for (const int each : together) sum += *shift[each];
      for (const int each : together) *shift[each] -= sum / static_cast<double>(together.size());
    }
    for (const int each : reached) shift_along(found_[each], way.along, *shift[each]);
  }

  // Without a change along the others. What can't be met so will be seen.
  static void shift_along(shifted& body, const HXL3_dir_3d& along, double far) {
    if (body.count == 3) return;
    HXL3_vec_3d across = along;
    for (const HXL3_dir_3d& known : std::span(body.known).first(body.count))
      across = across - dot(across, known) * known;
    HXL3_dir_3d upright;
    if (normalise(across, upright) < HXL3_hardly_any) return;
    body.shift += (far - dot(body.shift, along)) / dot(upright, along) * upright;
    body.known[body.count++] = upright;
  }

  const std::span<HXL3_g_node* const> bodies_;
  std::unordered_map<const HXL3_g_node*, int> number_of_;
  std::vector<direction> directions_;
  std::vector<shifted> found_;
};

}  // namespace

bool HXL3_shift_onto_planes(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints) {
  shifts found(bodies);
  if (constraints.empty() || !found.find(constraints)) return false;
  found.take(1.0);
  if (std::ranges::all_of(constraints, &HXL3_d_node::is_satisfied)) {
    for (HXL3_d_node* d : constraints) d->remember_met();
    return true;
  }
  found.take(-1.0);
  return false;
}
