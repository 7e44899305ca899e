#include <gtest/gtest.h>

#include "engine/host.h"
#include "facade/back_end.h"

namespace {

using plug = ZYRDimensionSystem3Plug;

// A solver may ask for parameters before they were set, or pass a null handle.
TEST(answers, default_to_the_middle_of_a_curve_or_surface) {
  eng_a root(0.001, 1000, 1);
  setREFENGINE(&root);
  eng_cu curve(nullptr, 2, 6, nullptr);
  eng_su surface(nullptr, 2, 6, 0, 10);
  EXPECT_EQ(plug::HXL3_dimension_parameter(nullptr, &curve), 4);
  double u = 0, v = 0;
  plug::HXL3_dimension_parameters(&u, &v, nullptr, &surface);
  EXPECT_EQ(u, 4);
  EXPECT_EQ(v, 5);
  plug::HXL3_dimension_parameters(&u, &v, nullptr, nullptr);
  EXPECT_EQ(u, 1);
  EXPECT_EQ(v, 1);
  EXPECT_EQ(plug::HXL3_g_identify(nullptr), 1000);
  EXPECT_EQ(plug::HXL3_dimension_type(nullptr), -1);
}

}  // namespace
