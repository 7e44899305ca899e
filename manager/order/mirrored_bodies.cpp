/*
 * Places the remaining bodies when some are mirror images of others. The images are marked as
 * placed and cut out of the graph, the usual placing of underdetermined bodies works on the rest
 * alone, and the images are then put where the mirror shows their originals. The builder's graph
 * and its other_graph are swapped in between, so place_images may only run once set_images_aside
 * has answered true. Images that miss their constraints at the mirrored place go to the solver
 * instead.
 */
#include <algorithm>
#include <utility>

#include "closed_forms/symmetry.h"
#include "foundation/thresholds.h"
#include "linked/trial.h"
#include "order/plan_builder.h"
#include "place/place_body.h"
#include "place/place_group.h"
#include "preproc/preproc.h"

namespace {

constexpr int none = HXL3_body_graph::none;

class mirrored_bodies {
 public:
  explicit mirrored_bodies(HXL3_plan_builder& builder) : builder_(builder) {}

  // Sets aside all images that aren't placed yet. False when no original is placed: then both halves
  // determine each other.
  bool set_images_aside() {
    HXL3_body_graph& graph = builder_.graph;
    if (builder_.placed_count() + HXL3_few >= graph.bodies.size()) return false;
    bonds_ = HXL3_current_preproc().symmetry_bonds();
    std::vector<char> is_image(graph.count());
    bool is_any_placed = false;
    image_of_.assign(graph.count(), none);
    for (const auto& [body, as] : bonds_) {
      // An original without a free body has to count as placed: if is_unplaced answered true for
      // none, image_of_ would be indexed with it below.
      const int original = HXL3_free_body_of(*as.original) ? as.original->tag : none;
      const bool is_original_placed = !builder_.is_unplaced(original);
      is_any_placed |= is_original_placed;
      if (builder_.is_placed[body->tag]) continue;
      is_image[body->tag] = true;
      if (is_original_placed)
        images_of_placed_.push_back(body->tag);
      else
        image_of_[original] = body->tag;
    }
    if (!is_any_placed) return false;
    std::ranges::sort(images_of_placed_);
    // The copy is taken while the graph still has the edges at the images; place_images needs them
    // back.
    builder_.other_graph.emplace(graph);
    for (int i = 0; i < graph.count(); ++i) builder_.is_placed[i] |= is_image[i];
    graph.remove_edges_at(is_image);
    return true;
  }

  // In steps like those of their originals, from the given step on.
  void place_images(int first_original) {
    std::swap(builder_.graph, *builder_.other_graph);
    for (const int image : images_of_placed_) release(image);
    for (const int image : image_of_)
      if (image != none) release(image);
    for (const int image : images_of_placed_)
      if (!place({image}, HXL3_step_kind::determined, none)) return;
    int last_block = none, first_of_block = none;
    // The end is read once, so steps added for images within the loop aren't taken for originals.
    for (int i = first_original, end = builder_.plan.step_count(); i < end; ++i) {
      const HXL3_construction_step originals = builder_.plan.step(i);
      std::vector<int> images;
      for (const HXL3_g_node* body : originals.bodies)
        if (const int image = image_of_[body->tag]; image != none) images.push_back(image);
      if (images.empty()) continue;
      // Images of a block of originals form a block too, named by its first step: with originals
      // in steps 10 and 11 of one block and 12 steps so far, both images get block 12.
      if (std::exchange(last_block, originals.block) != originals.block)
        first_of_block = originals.is_determined() ? none : builder_.plan.step_count();
      if (!place(images, originals.kind, first_of_block)) return;
    }
  }

 private:
  // A single unsatisfied constraint at any released image sends all of them to their mirrored
  // places, so all are released before the first is placed.
  void release(int image) {
    builder_.is_placed[image] = false;
    do_all_hold_ &= std::ranges::all_of(
        builder_.graph.edges_at(image),
        [](const HXL3_body_graph::edge& each) { return each.constraint->is_satisfied(); });
  }
  // An image that doesn't satisfy its constraints there is placed as any other body.
  bool place(const std::vector<int>& images, HXL3_step_kind kind, int block) {
    const HXL3_construction_step step = builder_.add_step(images, kind, block);
    // On failure is_placed stays false for these, and place_images gives up the remaining ones.
    if (!go_to_images(step) && builder_.solver.solve(step) != HXL3_placed::there) return false;
    builder_.plan.mark_placed(step.bodies);
    return true;
  }
  bool go_to_images(const HXL3_construction_step& step) const {
    const HXL3_linked_bodies linked = builder_.plan.linked_in(step);
    HXL3_trial seen(linked);
    if (!do_all_hold_)  // otherwise the images stay
      for (HXL3_g_node* body : linked.bodies) {
        const auto [original, mirror] = bonds_.at(body);
        HXL3_go_to_image(*body, *original, *mirror);
      }
    if (!linked.hold())
      return seen.keep(HXL3_place_group(linked, builder_.solver.size) == HXL3_placed::there);
    for (HXL3_g_node* body : linked.bodies) HXL3_flip_back(*body, linked.constraints);
    for (HXL3_d_node* d : linked.constraints) d->mark_satisfied();
    return seen.keep(true);
  }

  HXL3_plan_builder& builder_;
  HXL3_symmetry_bonds bonds_;
  std::vector<int> image_of_;  // of each body that wasn't placed before
  std::vector<int> images_of_placed_;
  bool do_all_hold_ = true;
};

}  // namespace

void HXL3_place_underdetermined_bodies_and_images(HXL3_plan_builder& builder) {
  mirrored_bodies mirrored(builder);
  const bool has_images = mirrored.set_images_aside();
  // Read before the originals are placed, so that place_images walks just the steps added from
  // here on.
  const int first_original = builder.plan.step_count();
  HXL3_place_underdetermined_bodies(builder);
  if (has_images) mirrored.place_images(first_original);
}
