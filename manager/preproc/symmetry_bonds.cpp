/*
 * Pairs free geometry with its mirror image, starting from symmetries about a known plane. From
 * each stated pair a breadth-first search follows constraints that both sides have, and takes
 * neighbours that were drawn nearly as reflections of each other. A second pass then drops images
 * whose constraints don't match those of their original and checks their neighbours again, as
 * these may have relied on the dropped bond. The constructor gathers the constraints that both
 * passes read.
 */
#include "preproc/symmetry_bonds.h"

#include <algorithm>
#include <unordered_set>
#include <utility>
#include <vector>

#include "closed_forms/symmetry.h"
#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "model/dimension_data.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/variable_g_node.h"
#include "values/pla_3d.h"

namespace {

using kind = HXL3_g_node_type;

bool is_known(HXL3_g_node& g) { return !HXL3_free_body_of(g); }
// Known geometry passes too, so that it can serve as an original.
bool is_lone(HXL3_g_node& g) { return is_known(g) || HXL3_free_body_of(g) == &g; }

class symmetry_bond_search {
 public:
  explicit symmetry_bond_search(const HXL3_node_lists& lists)
      : most_error_(HXL3_noticeable * HXL3_characteristic_length(lists.bounding_box)) {
    for (HXL3_d_node& d : lists.d_nodes)
      if (!d.between_known && d.symmetry_plane() && is_known(*d.symmetry_plane())) symmetries_.push_back(&d);
    if (symmetries_.empty()) return;
    // Constraints are listed at both of their ends. Those flagged between_known are left out, so a
    // list can be shorter than what hangs on the node.
    for (HXL3_d_node& d : lists.d_nodes)
      if (!d.between_known)
        for (const HXL3_g_node* end : {d.g_node_1(), d.g_node_2()}) constraints_at_[end].push_back(&d);
  }

  HXL3_symmetry_bonds find() {
    for (const HXL3_d_node* d : symmetries_) {
      // A known end becomes the original, because add() turns down a known image. If both are
      // free, the lower number decides: of 7 and 4, node 4 is the original, whichever end it is.
      HXL3_g_node *original = d->g_node_1(), *image = d->g_node_2();
      if (is_known(*image) || (!is_known(*original) && image->number < original->number))
        std::swap(original, image);
      find_bonds_from(*original, *image, *d->symmetry_plane());
    }
    leave_out_unlike();
    if (symmetry_bonds_.size() <= HXL3_few) symmetry_bonds_.clear();  // without them, few are placed as fast
    // Hands the map over, so a search object gives its answer once.
    return std::move(symmetry_bonds_);
  }

 private:
  // An image with other constraints than its original is placed by these, and so are its neighbours.
  void leave_out_unlike() {
    std::vector<const HXL3_g_node*> waiting;
    for (const auto& [image, as] : symmetry_bonds_) waiting.push_back(image);
    // Dropping a bond can break the match of others, so the neighbours are queued again. This ends
    // because no bond is added here and each can be dropped just once.
    while (!waiting.empty()) {
      const HXL3_g_node* next = waiting.back();
      waiting.pop_back();
      const auto found = symmetry_bonds_.find(next);
      if (found == symmetry_bonds_.end() ||
          have_same_constraints(*found->second.original, *next, *found->second.mirror))
        continue;
      symmetry_bonds_.erase(found);
      for (const HXL3_d_node* d : constraints_at_[next]) waiting.push_back(&other_end(*d, *next));
    }
  }

  // A breadth-first search from a pair whose symmetry is stated.
  void find_bonds_from(HXL3_g_node& first, HXL3_g_node& its_image, HXL3_g_node& mirror) {
    std::vector<std::pair<HXL3_g_node*, HXL3_g_node*>> pairs;
    const auto add = [&](HXL3_g_node& original, HXL3_g_node& image) {
      // Neither node may have a role yet. So an original is never an image as well, and no
      // reflection depends on another one. Nodes with more than HXL3_many constraints are left
      // out, as the work of comparing neighbours grows with the product of both lists.
      if (&original == &image || is_known(image) || !is_lone(original) || !is_lone(image) ||
          symmetry_bonds_.contains(&original) || symmetry_bonds_.contains(&image) ||
          originals_.contains(&image) || originals_.contains(&original) ||
          constraints_at_[&original].size() > HXL3_many || constraints_at_[&image].size() > HXL3_many)
        return;
      symmetry_bonds_.emplace(&image, HXL3_symmetry_bond{&original, &mirror});
      originals_.insert(&original);
      pairs.emplace_back(&original, &image);
    };
    add(first, its_image);
    for (std::size_t next = 0; next < pairs.size(); ++next) {
      // A copy, because add() appends to pairs and may move its elements.
      const auto [original, image] = pairs[next];
      for (HXL3_d_node* d : constraints_at_[original]) {
        HXL3_g_node& other = other_end(*d, *original);
        // Known neighbours need no bond; whether they match is checked later, in is_image().
        if (d->symmetry_plane() || is_known(other) || originals_.contains(&other)) continue;
        if (HXL3_g_node* found = find_image(*d, other, *image, mirror)) add(other, *found);
      }
    }
  }

  static HXL3_g_node& other_end(const HXL3_d_node& d, const HXL3_g_node& end) {
    return d.g_node_1() == &end ? *d.g_node_2() : *d.g_node_1();
  }

  // The neighbour of an image by the same constraint that is nearest to the reflected neighbour of the
  // original.
  HXL3_g_node* find_image(const HXL3_d_node& d, HXL3_g_node& other, const HXL3_g_node& image,
                          const HXL3_g_node& mirror) {
    HXL3_g_node* found = nullptr;
    // Starting at the limit keeps out neighbours that lie further off. With a limit of 0.01 and
    // errors of 0.03, 0.004 and 0.002, the first is passed over and the last one is found.
    double nearest = most_error_;
    for (const HXL3_d_node* each : constraints_at_[&image]) {
      HXL3_g_node& beside = other_end(*each, image);
      if (!are_alike(d, *each) || !is_alike(other, beside)) continue;
      const double error = error_of(other, beside, mirror);
      if (error > nearest) continue;
      nearest = error;
      found = &beside;
    }
    return found;
  }

  static bool are_alike(const HXL3_d_node& a, const HXL3_d_node& b) {
    const HXL3_dimension_data *data_a = a.dimension_data(), *data_b = b.dimension_data();
    // Help points, half-spaces, parameters and axes would have to be reflected before they could
    // be compared, so a constraint with one of them matches nothing. The test of data also has to
    // come before the values are read below.
    const auto is_plain = [](const HXL3_d_node& d, const HXL3_dimension_data* data) {
      return data && (!d.variable_link || d.variable_node()->is_determined) && !d.angle_axis() &&
             !d.symmetry_plane() && !data->has_parameter_nodes && data->n_help_points() == 0 &&
             !data->half_space(*d.g_node_1()->geometry) && !data->half_space(*d.g_node_2()->geometry);
    };
    return a.dimension_type() == b.dimension_type() && is_plain(a, data_a) && is_plain(b, data_b) &&
           HXL3_is_zero_length(data_a->value() - data_b->value()) &&
           data_a->alignment() == data_b->alignment();
  }
  static bool is_alike(HXL3_g_node& a, HXL3_g_node& b) {
    return a.geometry->declared_kind() == b.geometry->declared_kind() &&
           a.geometry->solving_kind() < kind::ellipse &&
           HXL3_may_have_any_radius(a) == HXL3_may_have_any_radius(b);
  }
  // As a distance; a rotation counts as that on a lever of the model's size.
  double error_of(const HXL3_g_node& original, const HXL3_g_node& image, const HXL3_g_node& mirror) const {
    const auto [directions, incidence] =
        HXL3_conditions_of_image(*image.geometry, *original.geometry, HXL3_pla_3d(*mirror.geometry));
    // The sine is 0 for opposite directions too. As most_error_ is HXL3_noticeable times the
    // model's length, the last term below comes to the sine times that length: 0.001 at a length
    // of 200 counts as 0.2.
    const double sine = directions ? length(cross(directions->from, directions->to)) : 0.0;
    return length(incidence.shortest_translation()) + sine / HXL3_noticeable * most_error_;
  }

  bool have_same_constraints(HXL3_g_node& original, const HXL3_g_node& image, const HXL3_g_node& mirror) {
    // Each constraint of the image needs one like it at the original, with far ends that mirror
    // each other; a symmetry has to lead to the original itself. Equal counts rule out that a free
    // original has constraints which the image lacks. A known original is exempt, as it is already
    // placed.
    const auto &here = constraints_at_[&original], &there = constraints_at_[&image];
    return (is_known(original) || here.size() == there.size()) &&
           std::ranges::all_of(there, [&](const HXL3_d_node* d) {
             HXL3_g_node& other = other_end(*d, image);
             return d->symmetry_plane() ? &other == &original
                                        : std::ranges::any_of(here, [&](const HXL3_d_node* each) {
                                            return are_alike(*each, *d) &&
                                                   is_image(other_end(*each, original), other, mirror);
                                          });
           });
  }
  bool is_image(HXL3_g_node& original, HXL3_g_node& image, const HXL3_g_node& mirror) const {
    // A known far end won't be moved to fit, so its place is held to the limit scaled by
    // HXL3_negligible. One geometry may serve both sides, like a known axis in the mirror plane. A
    // free far end needs a bond to just this original.
    if (is_known(image))
      return is_known(original) && is_alike(original, image) &&
             error_of(original, image, mirror) <= HXL3_negligible * most_error_;
    const auto known = symmetry_bonds_.find(&image);
    return known != symmetry_bonds_.end() && known->second.original == &original;
  }

  const double most_error_;  // of what was drawn as a mirror image
  std::vector<HXL3_d_node*> symmetries_;
  std::unordered_map<const HXL3_g_node*, std::vector<HXL3_d_node*>> constraints_at_;
  HXL3_symmetry_bonds symmetry_bonds_;
  std::unordered_set<const HXL3_g_node*> originals_;
};

}  // namespace

HXL3_symmetry_bonds HXL3_find_symmetry_bonds(const HXL3_node_lists& lists) {
  return symmetry_bond_search(lists).find();
}
