#include <gtest/gtest.h>

#include "application/application.h"
#include "nodes/set_g_node.h"

namespace {

// A platform on six legs, whose feet the ground holds. A loose point leaves it to the simultaneous solve.
struct platform_on_free_feet {
  application app;
  in_memory::geometry* platform = app.set({});
  std::vector<in_memory::geometry*> feet;

  platform_on_free_feet() {
    const std::array ground = {app.fixed(app.point({0, 0, -6})), app.fixed(app.point({9, 0, -4})),
                               app.fixed(app.point({0, 9, -5}))};
    for (int i = 0; i < 6; ++i) {
      const double turn = i + 0.5 * (i % 2);
      feet.push_back(app.point({6 * std::cos(turn), 6 * std::sin(turn), 0}));
      auto* head = app.point({3 * std::cos(i - 0.5), 3 * std::sin(i - 0.5), 5});
      app.distance(feet[i], head, 1.01 * length(feet[i]->at - head->at));
      for (auto* held : ground) app.distance(feet[i], held, 1.01 * length(feet[i]->at - held->at));
      app.move_to_set(head, platform);
    }
    app.distance(feet[0], app.point({50, 0, 0}), 45);
  }
};

}  // namespace
