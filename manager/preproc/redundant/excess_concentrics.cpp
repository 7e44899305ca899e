#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/timer.h"
#include "nodes/dimensions/d_node.h"
#include "preproc/preproc.h"

// Points and axes that share a centre line need as many constraints as make a tree of them: one that closes a
// loop says nothing new. A point can lie on several such lines, so it takes part once for each direction.

namespace {

using place = std::pair<const HXL3_g_node*, std::int32_t>;  // with the parallel class of the centre line

class joined_places {
 public:
  // False when they were joined before.
  bool join(place a, place b) {
    a = first_of(a);
    b = first_of(b);
    if (a == b) return false;
    parents_[a] = b;
    return true;
  }
  place first_of(place p) {
    for (auto parent = parents_.find(p); parent != parents_.end(); parent = parents_.find(p)) {
      const auto further = parents_.find(parent->second);
      if (further != parents_.end()) parent->second = further->second;
      p = parent->second;
    }
    return p;
  }

 private:
  std::map<place, place> parents_;
};

bool is_point(const HXL3_g_node& node) { return node.geometry->centre_kind() == HXL3_g_node_type::point; }
bool is_axis(const HXL3_g_node& node) { return node.geometry->centre_kind() == HXL3_g_node_type::line; }

// The direction of the centre line that the ends share.
std::optional<std::int32_t> common_direction(const HXL3_g_node& a, const HXL3_g_node& b) {
  if (is_point(a) && is_point(b)) return 0;
  if (is_point(a) && is_axis(b)) return b.geometry->parallel_class();
  if (is_point(b) && is_axis(a)) return a.geometry->parallel_class();
  if (is_axis(a) && is_axis(b) && a.is_parallel(b)) return a.geometry->parallel_class();
  return {};
}

}  // namespace

void HXL3_preproc::make_excess_concentrics_redundant() {
  const HXL3_timer timer("HXL3_preproc::make_excess_concentrics_redundant");
  if (!node_lists.seen.has_contact()) return;
  joined_places points, lines;
  const auto join = [&](const HXL3_d_node& d, std::int32_t direction) {
    const auto place_of = [&](const HXL3_g_node& end) {
      return place(is_point(end) ? points.first_of({&end, 0}).first : &end, direction);
    };
    return lines.join(place_of(*d.g_node_1()), place_of(*d.g_node_2()));
  };

  // What makes identical says more, and stays.
  std::vector<std::pair<HXL3_d_node*, std::int32_t>> coaxial, replaceable;
  for (HXL3_d_node& d : node_lists.d_nodes) {
    if (d.is_set_aside() || d.ends_not_open() || !d.is_concentric()) continue;
    const auto direction = common_direction(*d.g_node_1(), *d.g_node_2());
    if (!direction) continue;
    if (*direction == 0) {
      if (d.makes_identical()) points.join({d.g_node_1(), 0}, {d.g_node_2(), 0});
    } else {
      (d.makes_identical() ? coaxial : replaceable).emplace_back(&d, *direction);
    }
  }
  for (const auto& [d, direction] : coaxial) join(*d, direction);
  for (const auto& [d, direction] : replaceable)
    if (!join(*d, direction)) d->make_pending();
}
