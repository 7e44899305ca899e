/*
 * Checks that the plug answers with 0, null or HXL3_CHECK_UNKNOWN when there is no alternative
 * solver, and that a package which insists on one throws but stays usable.
 */
#include <gtest/gtest.h>

#include "engine/host.h"
#include "facade/back_end.h"

namespace {

// A package that requires an alternative solver can still choose the built-in one.
TEST(no_back_end, is_an_error_that_the_host_can_handle) {
  using plug = ZYRDimensionSystem3Plug;
  EXPECT_EQ(plug::IsAvailable(), 0);
  EXPECT_EQ(plug::IsAvailableAndEnv(), 0);
  EXPECT_EQ(plug::Create(nullptr, nullptr, 0.001, 1000), nullptr);
  EXPECT_EQ(plug::check(nullptr, nullptr, nullptr, nullptr), HXL3_CHECK_UNKNOWN);

  eng_a root(0.001, 1000, 1);
  setREFENGINE(&root);
  double p[] = {0, 0, 0}, q[] = {1, 2, 3};
  eng_s package(nullptr, M3D, nullptr, 0);
  eng_pt a(nullptr, p), b(nullptr, q);
  for (eng_n* each : {&a, &b}) {
    package.defgeom(1, each, 0);
    each->getinv(&package);
  }
  eng_d distance(nullptr, ZYR_CODE_DISTANCE, &a, &b);
  eng_c* list[] = {&distance};
  package.set_version(2);
  // The exception must leave the package intact: the same list is defined again under version 1,
  // and solved_by() then returns 1 for the built-in solver.
  EXPECT_THROW(package.defcst(1, 1, list), ZYRInputError);
  package.set_version(1);
  package.defcst(1, 1, list);
  EXPECT_EQ(package.solved_by(), 1);
}

}  // namespace
