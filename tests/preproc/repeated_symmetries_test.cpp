/*
 * Draws two bodies as mirror images, apart from a small motion, and asks
 * HXL3_find_repeated_symmetries which of the symmetric pairs follow from the others. The tests
 * then erase pairs, spoil one or pull on the model, and evaluate it again. This shows that pairs
 * called repeated hold by themselves, are still judged when they don't fit, and take over once the
 * others are erased.
 */
#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "application/application.h"
#include "nodes/dimensions/d_node.h"
#include "preproc/implied.h"

namespace {

using in_memory::dimension;
using in_memory::geometry;

// Right only for a unit normal. With normal x, (1, 2, 3) becomes (-1, 2, 3).
vec reflect(const vec& v, const vec& normal) { return v - 2 * dot(v, normal) * normal; }

// Two bodies, and a mirror through the origin in which they are images of each other but for a motion.
struct mirrored_bodies {
  explicit mirrored_bodies(unsigned seed) : random(seed) {}

  double number(double most) { return std::uniform_real_distribution<>(-most, most)(random); }
  vec any(double most) { return {number(most), number(most), number(most)}; }
  // Overwrites where b was drawn, so callers may pass any place. The same motion `away` is used
  // for each pair, so the right body as a whole is an image of the left one, and one motion makes
  // all pairs fit.
  void add(geometry* a, geometry* b) {
    b->at = away(reflect(a->at, normal));
    b->along = away.turn(reflect(a->along, normal));
    app.move_to_set(a, left);
    app.move_to_set(b, right);
    symmetries.push_back(app.symmetric(a, b, mirror));
  }
  void add_any() {
    const vec at = any(5), along = unit(any(1));
    switch (random() % 5) {
      case 0: return add(app.point(at), app.point({}));
      case 1: return add(app.sphere(at, 2), app.sphere({}, 2));
      case 2: return add(app.line(at, along), app.line({}, along));
      case 3: return add(app.circle(at, along, 2), app.circle({}, along, 2));
      default: return add(app.plane(at, along), app.plane({}, along));
    }
  }
  std::vector<dimension*> find_told() {
    std::vector<HXL3_v_node*> all;
    for (dimension* each : symmetries) all.push_back(app.node(each));
    const HXL3_implied implied = HXL3_find_repeated_symmetries(all);
    std::vector<dimension*> told;
    for (dimension* each : symmetries)
      if (implied.contains(app.node(each))) told.push_back(each);
    return told;
  }

  // Must stay the first member: `normal` and `away` draw from it while they are initialised, and
  // `mirror` needs `normal`.
  std::mt19937 random;
  application app;
  const vec normal = unit(any(1));
  const motion away = motion::translation(any(0.1)) * motion::rotation({}, any(1), 0.05);
  geometry *left = app.set({}), *right = app.set({}), *mirror = app.fixed(app.plane({}, normal));
  std::vector<dimension*> symmetries;
};

// So they hold as well where nobody asks for them.
TEST(repeated_symmetries, further_pairs_are_redundant) {
  for (unsigned seed = 0; seed < 50; ++seed) {
    SCOPED_TRACE(seed);
    mirrored_bodies model(seed);
    for (int i = 0; i < 12; ++i) model.add_any();
    const std::vector<dimension*> told = model.find_told();
    // The image of a body can be placed in six freedoms, so no more than six of twelve pairs are
    // needed.
    EXPECT_GE(told.size(), 6);
    std::vector<std::pair<geometry*, geometry*>> pairs;
    for (dimension* each : told) {
      // Keeps the two ends, since the dimension is gone after the next line.
      pairs.emplace_back(each->first.on, each->second.on);
      model.app.erase(each);
    }
    model.app.evaluate();
    EXPECT_TRUE(model.app.satisfied());
    for (const auto& [a, b] : pairs) model.app.symmetric(a, b, model.mirror);
    // Asked without evaluating again, so the pairs must hold where the others alone have put the
    // bodies.
    EXPECT_TRUE(model.app.satisfied());
  }
}

TEST(repeated_symmetries, pairs_that_do_not_fit_are_contradictions) {
  mirrored_bodies model(1);
  for (int i = 0; i < 5; ++i) model.add(model.app.point(model.any(5)), model.app.point({}));
  // Three points that are not in line place a body, so two of the five are left over.
  EXPECT_EQ(model.find_told().size(), 2);
  dimension* wrong = model.symmetries.back();
  // Within a rigid body, this point no longer has the distances of its image, so no motion can
  // make all five pairs fit.
  wrong->second.on->at.x += 0.01;
  model.app.evaluate();
  EXPECT_FALSE(model.app.satisfied());
  EXPECT_NE(model.app.status(wrong), HXL3_D_SOLVED);
}

// What is left still asks for all.
TEST(repeated_symmetries, pairs_are_needed_once_others_are_erased) {
  mirrored_bodies model(2);
  for (int i = 0; i < 6; ++i) model.add(model.app.point(model.any(5)), model.app.point({}));
  model.app.evaluate();
  // Three pairs of points remain, which are just enough to place one body by the other.
  for (int i = 0; i < 3; ++i) model.app.erase(model.symmetries[i]);
  // Pulls at the left body, so that the right one has to follow by the remaining pairs.
  model.app.distance(model.symmetries[3]->first.on, model.app.fixed(model.app.point({9, 9, 9})), 3);
  model.app.re_evaluate();
  EXPECT_TRUE(model.app.satisfied());
}

}  // namespace
