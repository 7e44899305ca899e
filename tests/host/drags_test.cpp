#include <gtest/gtest.h>

#include <numbers>

#include "host/host.h"

namespace {

// A box that may slide on a table, and turn there.
struct sliding_box : host {
  object* table = body();
  object* top = plane(table, {0, 0, 1}, {0, 0, 1});
  object* box = body();
  object* bottom = plane(box, {3, 4, 1}, {0, 0, -1});
  object* corner = point(box, {3, 4, 2});

  sliding_box() {
    fix(table);
    coincide(top, bottom);
    EXPECT_TRUE(solve());
  }
  double distance_from(const vec& place) const { return length(corner->at - place); }
};

TEST(drag, goes_with_the_hand_where_the_constraints_allow_it) {
  sliding_box cad;
  for (int i = 0; i < 5; ++i) {
    cad.drag({cad.box}, motion::translation({0.1, 0, 0.05}));
    EXPECT_TRUE(cad.satisfied());
  }
  EXPECT_NEAR(cad.distance_from({3.5, 4, 2}), 0, 1e-5);
  cad.end_drag();
  EXPECT_TRUE(cad.solve());
  EXPECT_NEAR(cad.distance_from({3.5, 4, 2}), 0, 1e-5);
}

TEST(drag, adds_up_what_is_too_little_to_see) {
  sliding_box cad;
  for (int i = 0; i < 1000; ++i) cad.drag({cad.box}, motion::translation({1e-7, 0, 0}));
  EXPECT_NEAR(cad.distance_from({3.0001, 4, 2}), 0, 1e-6);
  cad.end_drag();
}

TEST(drag, turns_with_the_hand) {
  sliding_box cad;
  cad.drag({cad.box}, motion::rotation({0, 0, 0}, {0, 0, 1}, std::numbers::pi / 4));
  cad.drag({cad.box}, motion::rotation({0, 0, 0}, {0, 0, 1}, std::numbers::pi / 4));
  EXPECT_NEAR(cad.distance_from({-4, 3, 2}), 0, 1e-5);
  cad.end_drag();
}

// As in an assembly that is opened again: the first step is taken back, the drag isn't.
TEST(drag, goes_on_when_the_first_step_moves_nothing) {
  for (const vec& first : {vec{0, 0, 0}, vec{0, 0, -1}}) {
    sliding_box cad;
    cad.drag({cad.box}, motion::translation(first));
    cad.drag({cad.box}, motion::translation({1, 0, 0}));
    EXPECT_NEAR(cad.distance_from({4, 4, 2}), 0, 1e-5);
    cad.end_drag();
  }
  sliding_box cad;
  for (const double x : {3, 5}) cad.drag_to_ray(cad.corner, {x, 4, 0}, {0, 0, 1});
  EXPECT_NEAR(cad.distance_from({5, 4, 2}), 0, 1e-5);
  cad.end_drag();
}

TEST(drag, goes_to_the_line_of_sight) {
  sliding_box cad;
  cad.drag_to_ray(cad.corner, {7, 7, 0}, {0, 0, 1});
  EXPECT_NEAR(cad.distance_from({7, 7, 2}), 0, 1e-5);
  cad.end_drag();
}

TEST(drag, goes_on_after_an_error_of_the_host) {
  sliding_box cad;
  cad.drag({cad.box}, motion::translation({0.1, 0, 0}));
  cad.when_moved = [](object*) { throw 1; };
  EXPECT_THROW(cad.drag({cad.box}, motion::translation({0.1, 0, 0})), int);
  cad.when_moved = nullptr;
  cad.drag({cad.box}, motion::translation({0.1, 0, 0}));
  EXPECT_NEAR(cad.distance_from({3.2, 4, 2}), 0, 1e-5);
  cad.end_drag();
}

TEST(drag, takes_along_what_no_constraint_holds) {
  host cad;
  object* const part = cad.body();
  object* const corner = cad.point(part, {1, 2, 3});
  for (int i = 0; i < 2; ++i) cad.drag({part}, motion::translation({1, 0, 0}));
  EXPECT_EQ(corner->at, (vec{3, 2, 3}));
  cad.end_drag();
}

TEST(drag, stops_before_a_clash) {
  static object* corner;
  sliding_box cad;
  corner = cad.corner;
  setTOPO(1);
  EngineBasicClash(
      [](int, void**, int, void**, int at_start) { return int{at_start == 0 && corner->at.x > 3.25}; });
  for (int i = 0; i < 5; ++i) cad.drag({cad.box}, motion::translation({0.1, 0, 0}));
  EXPECT_NEAR(cad.distance_from({3.2, 4, 2}), 0, 1e-5);
  cad.drag({cad.box}, motion::translation({0, 0.1, 0}));
  EXPECT_NEAR(cad.distance_from({3.2, 4.1, 2}), 0, 1e-5);
  setTOPO(0);
  EngineBasicClash(nullptr);
  cad.end_drag();
}

TEST(drag, may_lose_what_its_constraints_end_on) {
  host cad;
  object *const ground = cad.body(), *const part = cad.body();
  object *const ring = cad.circle(ground, {0, 0, 1}, {0, 0, 1}, 3), *const ball =
                                                                        cad.sphere(part, {0, 0, 5}, 5);
  cad.fix(ground);
  cad.join(ZYR_COINCIDENCE, ring, ball);
  EXPECT_TRUE(cad.solve());
  cad.drag({part}, motion::translation({0.1, 0, 0}));
  ring->element.reset();
  cad.end_drag();
}

}  // namespace
