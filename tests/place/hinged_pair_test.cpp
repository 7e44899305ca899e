// Two bars on hinges that share a pin.

#include <gtest/gtest.h>

#include <random>

#include "application/application.h"

namespace {

// The pin is where two circles cross.
TEST(two_bars_on_hinges, meet_at_their_pin_on_its_side) {
  std::mt19937 random(1);
  const auto number = [&random](double low, double high) {
    return std::uniform_real_distribution(low, high)(random);
  };
  for (int i = 0; i < 100; ++i) {
    application app;
    const motion tilt = motion::rotation({1, 2, 3}, {number(-1, 1), number(-1, 1), 1}, number(-3, 3));
    const vec up = tilt.turn({0, 0, 1});
    const auto place = [&tilt](double x, double y) { return tilt({x, y, 0}); };
    auto* table = app.fixed(app.plane(place(0, 0), up));
    // The circles of the pin about both hinges cross at (far, high) and at (far, -high). Both bars
    // are drawn turned by 0.3 towards the other crossing, but stay on their side: at worst, with
    // high = 2 and far = 5, 2 cos 0.3 - 5 sin 0.3 = 0.43 is left, and the shift is at most 0.17.
    const double way = number(3, 6), far = number(1, 5), high = (i % 2 ? 1 : -1) * number(2, 5);
    const double about_pin = 0.3 * (i % 2 ? 1 : -1);
    in_memory::geometry* pins[2];
    for (const int bar : {0, 1}) {
      const double x = bar * way;
      auto* hinge = app.fixed(app.line(place(x, 0), up));
      auto *hole = app.line(place(x, 0), up), *pin = pins[bar] = app.line(place(far, high), up);
      auto* face = app.plane(place(x, 0), up);
      auto* body = app.set({hole, pin, face});
      app.coincident(hole, hinge);
      app.coincident(face, table);
      const motion away = motion::translation({number(-0.1, 0.1), number(-0.1, 0.1), number(-0.1, 0.1)}) *
                          motion::rotation(hole->at, up, bar ? about_pin : -about_pin);
      for (auto* member : body->members) member->move(away);
    }
    app.coincident(pins[0], pins[1]);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << i;
    for (auto* pin : pins) {
      EXPECT_EQ(pin->status, HXL3_G_WELL_DEFINED) << i;
      const vec off = pin->at - place(far, high);
      // A line may have its point anywhere along itself, so just the part of the offset across it
      // counts.
      EXPECT_LT(length(off - dot(off, up) * up), 1e-6) << i;
    }
  }
}

// Coincident faces aren't a pin.
TEST(two_bars_on_hinges, may_share_a_face_besides) {
  for (const double off : {0.2, 0.3, 0.5}) {
    application app;
    const vec up{0, 0, 1}, corners[] = {{0, 0, 0}, {4, 0, 0}, {1, 3, 0}};
    in_memory::geometry* bars[] = {app.fixed(app.set({})), app.set({}), app.set({})};
    for (const int i : {0, 1, 2}) {
      in_memory::geometry *lines[2], *faces[2];
      for (const int end : {0, 1}) {
        // Corner i joins bars i and i + 1, and the last one closes the triangle: 0 with 1, 1 with
        // 2, 2 with 0. Bar 0 is fixed and isn't moved, so its members show where the others
        // belong.
        const int bar = (i + end) % 3;
        const motion away = motion::translation({off * bar, off, 0}) * motion::rotation({}, {0, 1, 1}, off);
        lines[end] = app.line(corners[i], up), faces[end] = app.plane({}, up);
        for (auto* member : {lines[end], faces[end]}) {
          if (bar > 0) member->move(away);
          app.move_to_set(member, bars[bar]);
        }
      }
      app.concentric(lines[0], lines[1]);
      app.coincident(faces[0], faces[1]);
    }
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << off;
  }
}

}  // namespace
