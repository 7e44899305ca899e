#include <gtest/gtest.h>

#include <map>

#include "host/host.h"

namespace {

std::map<void*, int> references;
void reserve(void* object) { ++references[object]; }
void free(void* object) { --references[object]; }

TEST(objects_of_the_host, are_reserved_as_long_as_the_engine_has_them) {
  for (const auto listen : {EngineReserveNode, EngineReserveConstraint}) listen(reserve);
  for (const auto listen : {EngineFreeLeaf, EngineFreeNode, EngineFreeConstraint}) listen(free);
  {
    host cad;
    object* const floor = cad.plane(cad.body(), {0, 0, 0}, {0, 0, 1});
    object* const hat = cad.cone(cad.body(), {1, 2, 3}, {0, 0.1, 1}, 0.4);
    constraint* const contact = cad.join(ZYR_TANGENCY, hat, floor);
    EXPECT_TRUE(cad.solve());
    for (void* each : {static_cast<void*>(floor), static_cast<void*>(hat), static_cast<void*>(contact)})
      EXPECT_GT(references[each], 0);
  }
  for (const auto& [object, n] : references) EXPECT_EQ(n, 0);
  for (const auto listen :
       {EngineReserveNode, EngineReserveConstraint, EngineFreeLeaf, EngineFreeNode, EngineFreeConstraint})
    listen(nullptr);
}

TEST(objects_of_the_host, lead_to_their_elements) {
  host cad;
  object* const ball = cad.sphere(cad.body(), {1, 2, 3}, 4);
  constraint* const contact = cad.constrain(ZYR_CODE_TANGENCY, ball, cad.point(cad.body(), {5, 6, 7}));
  ball->element->push();
  contact->dimension->push();
  ZYR_type_elem kind = ZYR_NO_ELEMENT;
  EXPECT_EQ(getREFENGINE()->knows_as(ball, kind), ball->element.get());
  EXPECT_EQ(kind, ZYR_SPHERE);
  int n;
  eng_c** const constraints = getREFENGINE()->knows_as_cst(contact, n);
  ASSERT_EQ(n, 1);
  EXPECT_EQ(constraints[0], contact->dimension.get());
  delete[] constraints;
}

}  // namespace
