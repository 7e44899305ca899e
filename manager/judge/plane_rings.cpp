/*
 * Looks for rings of parallel planes, joined by coincidences and distances, whose lengths cannot
 * add up to zero with any choice of signs. Each constraint becomes two steps, one for each
 * direction, filed under the body it leaves. From the given body, a breadth-first search follows
 * steps between parallel planes until it is back, then gathers the stated distances and the gaps
 * between planes within each body. If these cannot cancel, the constraints of the ring are the
 * answer.
 */
#include "judge/plane_rings.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "linked/linked_bodies.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"

namespace {

struct step {
  HXL3_d_node* constraint;
  HXL3_g_node *from, *to;
  double value;
  int before = -1;  // the step that led to this one
};

// Empty for whatever cannot be a step with a known length: other geometry, a variable value or
// another kind of constraint. The sign is dropped, since can_cancel tries both sides anyway.
std::optional<double> distance_of(const HXL3_d_node& d) {
  const auto is_plane = [](const HXL3_g_node* end) { return end->type == HXL3_g_node_type::plane; };
  double value = 0.0;
  if (d.variable_link || !is_plane(d.given_g_node_1()) || !is_plane(d.given_g_node_2())) return {};
  if (d.is_dimension(HXL3_COINCIDENT)) return 0.0;
  if (!d.is_dimension(HXL3_DISTANCE) || !d.stated_value(value)) return {};
  return std::abs(value);
}

// Whether some of them, taken away from the others, leave nothing. True also when there are too many to tell.
bool can_cancel(const std::vector<double>& lengths, double rounding) {
  constexpr std::size_t most_sums = 1000;
  std::vector<double> sums{0.0};
  for (const double length : lengths) {
    if (length <= rounding) continue;
    std::vector<double> next;
    for (const double sum : sums) next.insert(next.end(), {sum + length, std::abs(sum - length)});
    std::ranges::sort(next);
    const auto same = [](double a, double b) { return b - a < 1e-9 * b; };
    next.erase(std::ranges::unique(next, same).begin(), next.end());
    // Each length can double the number of sums. Giving up with true means that no ring is
    // reported in doubt.
    if (next.size() > most_sums) return true;
    sums = std::move(next);
  }
  return sums.front() <= rounding;
}

class ring_search {
 public:
  ring_search(HXL3_g_node& body, const std::vector<HXL3_v_node*>& constraints) : body_(body) {
    for (HXL3_v_node* v : constraints) {
      HXL3_d_node* d = v->as_d_node();
      const std::optional<double> value = d ? distance_of(*d) : std::nullopt;
      if (!value) continue;
      HXL3_g_node *first = d->given_g_node_1(), *second = d->given_g_node_2();
      steps_from_[HXL3_free_body_of(*first)].push_back({d, first, second, *value});
      steps_from_[HXL3_free_body_of(*second)].push_back({d, second, first, *value});
    }
  }

  std::vector<HXL3_d_node*> run() {
    // Going round may add empty entries to the map, but references to its elements survive that,
    // so this loop stays valid.
    for (const step& first : steps_from_[&body_])
      if (std::vector<HXL3_d_node*> found = go_round(first); !found.empty()) return found;
    return {};
  }

 private:
  // The shortest ways first.
  std::vector<HXL3_d_node*> go_round(const step& first) {
    std::vector<step> gone{first};
    std::unordered_set<const HXL3_g_node*> reached{HXL3_free_body_of(*first.to)};
    for (int i = 0; i < std::ssize(gone); ++i) {
      // A copy, because adding to the queue below can move its elements.
      const step last = gone[i];
      const HXL3_g_node* at = HXL3_free_body_of(*last.to);
      if (at == &body_) {
        if (HXL3_directions_parallel(*last.to->geometry, *first.from->geometry) && !can_close(gone, i))
          return ring_to(gone, i);
        continue;
      }
      for (step next : steps_from_[at]) {
        const HXL3_g_node* there = HXL3_free_body_of(*next.to);
        if (next.constraint == last.constraint ||
            !HXL3_directions_parallel(*next.from->geometry, *last.to->geometry))
          continue;
        // Other bodies are entered once, by the shortest way. The starting body is exempt, so that
        // several ways can close a ring and each is tested.
        if (there != &body_ && !reached.insert(there).second) continue;
        next.before = i;
        gone.push_back(next);
      }
    }
    return {};
  }

  static bool can_close(const std::vector<step>& gone, int last) {
    std::vector<double> lengths;
    const HXL3_g_node* leaves = gone.front().from;
    // Goes back from the last step to the first. Each time, it adds the gap within a body, between
    // the plane where the ring arrives and the one where it leaves, and then the stated distance.
    // A gap of 10, distances 3 and 2 and a gap of 4 on the other body leave at least 1, so that
    // ring cannot close.
    for (int i = last; i >= 0; i = gone[i].before) {
      const HXL3_geometry &to = *gone[i].to->geometry, &from = *leaves->geometry;
      lengths.push_back(std::abs(dot(from.position() - to.position(), to.direction())));
      lengths.push_back(gone[i].value);
      leaves = gone[i].from;
    }
    // The tolerance grows with the number of lengths, as each may be off by the resolution.
    const double rounding = HXL3_current_globals().linear_resolution * static_cast<double>(lengths.size());
    return can_cancel(lengths, rounding);
  }

  static std::vector<HXL3_d_node*> ring_to(const std::vector<step>& gone, int last) {
    std::vector<HXL3_d_node*> ring;
    for (int i = last; i >= 0; i = gone[i].before) ring.push_back(gone[i].constraint);
    return ring;
  }

  const HXL3_g_node& body_;
  std::unordered_map<const HXL3_g_node*, std::vector<step>> steps_from_;  // known geometry is one body
};

}  // namespace

std::vector<HXL3_d_node*> HXL3_find_impossible_ring(HXL3_g_node& body,
                                                    const std::vector<HXL3_v_node*>& constraints) {
  return ring_search(body, constraints).run();
}

bool HXL3_is_on_impossible_ring(HXL3_basic_g_node& node, const std::vector<HXL3_v_node*>& constraints) {
  HXL3_g_node* body = node.as_any_g_node();
  return body && !HXL3_find_impossible_ring(*body, constraints).empty();
}
