// Which body stays where nothing is fixed.

#include <gtest/gtest.h>

#include <cmath>
#include <cstddef>
#include <vector>

#include "application/application.h"

namespace {

using in_memory::geometry;

// A row of blocks, each mated to the next by three faces. A few fit together as drawn, the others were drawn
// anywhere.
TEST(base_body, is_one_of_the_most_that_fit_as_drawn) {
  constexpr int count = 21, fitting = 4;
  for (const int first : {0, 5, count - fitting}) {
    application app;
    std::vector<geometry*> last;
    std::vector<const geometry*> standing;
    std::vector<vec> drawn;
    for (int i = 0; i < count; ++i) {
      const bool fits = i >= first && i < first + fitting;
      const vec off = fits ? vec{} : vec{1.0 + i % 3, 2.0 + i % 5, 3.0 + i % 7};
      geometry* const block = app.set({});
      const auto add_corner = [&](double along) {
        std::vector<geometry*> faces;
        for (const vec& normal : {vec{1, 0, 0}, vec{0, 1, 0}, vec{0, 0, 1}}) {
          app.move_to_set(faces.emplace_back(app.plane(vec{along, 0, 0} + off, normal)), block);
          if (fits) standing.push_back(faces.back()), drawn.push_back(faces.back()->at);
        }
        return faces;
      };
      const std::vector<geometry*> next = add_corner(10.0 * i);
      for (std::size_t k = 0; k < last.size(); ++k) app.coincident(last[k], next[k]);
      last = add_corner(10.0 * (i + 1));
    }
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    for (std::size_t i = 0; i < standing.size(); ++i)
      EXPECT_LT(length(standing[i]->at - drawn[i]), 1e-8) << first;
  }
}

// Both distances nearly run along one line, so they also hold a good way from where they meet.
TEST(determined_body, stays_where_all_constraints_hold) {
  application app;
  geometry* const joint = app.point({3, 0.010002, 0});
  app.coincident(joint, app.fixed(app.plane({}, {0, 0, 1})));
  for (const double x : {0.0, 6.0}) app.distance(joint, app.fixed(app.point({x, 0, 0})), std::hypot(3, 0.01));
  app.evaluate();
  EXPECT_EQ(app.status(joint), HXL3_G_WELL_DEFINED);
  EXPECT_EQ(joint->at.y, 0.010002);
}

}  // namespace
