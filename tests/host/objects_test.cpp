/*
 * Takes engine objects away in awkward orders and checks what is left behind: reference counts,
 * registry entries, the ends and values of constraints. A test typically lets a host build a small
 * assembly, resets the pointer that owns one element or constraint, and then makes the engine
 * touch whatever referred to it. Some tests have few expectations or none, because reaching the
 * end without an invalid access is their result. Listeners are global, so a test that registers
 * one removes it again before it ends.
 */
#include <gtest/gtest.h>

#include <map>
#include <vector>

#include "host/host.h"

namespace {

// Keyed by the pointers of the host that the engine passes to its listeners. A balanced life ends
// at 0, and a surplus release shows as a negative count.
std::map<void*, int> references;
void reserve(void* object) { ++references[object]; }
// Code in this unnamed namespace finds this function before the one of the same name in the C
// library.
void free(void* object) { --references[object]; }

TEST(objects_of_the_host, are_referenced_while_the_engine_uses_them) {
  // Registered before the host exists, so that references taken while it builds its objects are
  // counted too.
  for (const auto listen : {EngineReserveNode, EngineReserveConstraint}) listen(reserve);
  for (const auto listen : {EngineFreeLeaf, EngineFreeNode, EngineFreeConstraint}) listen(free);
  {
    // The host has a block of its own, since its destructor must have released everything before
    // the counts are compared.
    host cad;
    object* const floor = cad.plane(cad.body(), {0, 0, 0}, {0, 0, 1});
    object* const hat = cad.cone(cad.body(), {1, 2, 3}, {0, 0.1, 1}, 0.4);
    constraint* const contact = cad.join(ZYR_TANGENCY, hat, floor);
    EXPECT_TRUE(cad.solve());
    for (void* each : {static_cast<void*>(floor), static_cast<void*>(hat), static_cast<void*>(contact)})
      EXPECT_GT(references[each], 0);
  }
  // Covers each pointer that a listener has received, not just the three looked up above.
  for (const auto& [object, n] : references) EXPECT_EQ(n, 0);
  for (const auto listen :
       {EngineReserveNode, EngineReserveConstraint, EngineFreeLeaf, EngineFreeNode, EngineFreeConstraint})
    listen(nullptr);
}

TEST(objects_of_the_host, are_found_in_the_registry) {
  host cad;
  // The point is about 6.9 from the centre of a sphere of radius 4, so the tangency does not hold.
  // That is irrelevant here, because nothing is solved.
  object* const ball = cad.sphere(cad.body(), {1, 2, 3}, 4);
  constraint* const contact = cad.constrain(ZYR_CODE_TANGENCY, ball, cad.point(cad.body(), {5, 6, 7}));
  ball->element->push();
  contact->dimension->push();
  // Starts with a value other than the expected one, which proves that the lookup has written it.
  ZYR_type_elem kind = ZYR_NO_ELEMENT;
  EXPECT_EQ(getREFENGINE()->knows_as(ball, kind), ball->element.get());
  EXPECT_EQ(kind, ZYR_SPHERE);
  int n;
  eng_c** const constraints = getREFENGINE()->knows_as_cst(contact, n);
  ASSERT_EQ(n, 1);
  EXPECT_EQ(constraints[0], contact->dimension.get());
  // The caller owns the arrays that these queries return, but not the constraints in them. The
  // next query is made just for its count, so its array is deleted at once.
  delete[] constraints;
  delete[] ball->element->getlist_ref_cst(n);
  EXPECT_EQ(n, 1);
}

TEST(constraints, keep_their_value_without_an_end) {
  host cad;
  object *const frame = cad.body(), *const lid = cad.plane(cad.body(), {}, {1, 0, 0});
  // The normals 0,0,1 and 1,0,0 are at right angles, and the hinge set below runs along 0,1,0,
  // perpendicular to both.
  constraint* const opening = cad.constrain(ZYR_CODE_ANGLE, cad.plane(frame, {}, {0, 0, 1}), lid);
  const double drawn = opening->dimension->value();
  // The angle loses one of its ends here. Setting a hinge afterwards must not replace the value by
  // a new measurement, which would need both planes.
  lid->element.reset();
  opening->dimension->set_hinge(static_cast<eng_ln*>(cad.line(frame, {}, {0, 1, 0})->element.get()));
  EXPECT_EQ(opening->dimension->value(), drawn);
}

TEST(elements, have_characteristic_points) {
  host cad;
  object* const body = cad.body();
  object* const floor = cad.plane(body, {0, 0, 1}, {0, 0, 1});
  object* const roof = cad.plane(body, {3, 2, 5}, {0, 0, -1});
  double a[3], b[3], c[3], d[3];
  // The result is the number of points found. With 2, just a and b are meaningful, so c and d are
  // not examined.
  ASSERT_EQ(getREFENGINE()->characteristic_points(floor->element.get(), roof->element.get(), a, b, c, d), 2);
  EXPECT_EQ(std::vector(a, a + 3), std::vector<double>({3, 2, 1})) << "below the point of the roof";
  EXPECT_EQ(std::vector(b, b + 3), std::vector<double>({3, 2, 5}));
}

// The following tests are about lifetimes: run them with the address sanitizer.

TEST(objects_of_the_host, may_be_deleted_before_objects_that_refer_to_them) {
  host cad;
  object* const body = cad.body();
  object *const floor = cad.plane(body, {0, 0, 0}, {0, 0, 1}), *const hinge = cad.line(body, {}, {1, 0, 0});
  constraint* const turn = cad.angle(hinge, cad.line(cad.body(), {1, 2, 3}, {0, 1, 0.5}), 1);
  // The line now has two roles in the same constraint, as an end and as its hinge. Its deletion
  // has to clear both references.
  turn->dimension->set_hinge(static_cast<eng_ln*>(hinge->element.get()));
  cad.join(ZYR_TANGENCY, cad.cone(cad.body(), {1, 2, 3}, {0, 0.1, 1}, 0.4), floor);
  hinge->element.reset();
  EXPECT_EQ(turn->dimension->get_hinge(), nullptr);
  cad.assembly()->element.reset();  // before the copy of the cone
}

TEST(objects_of_the_host, may_be_deleted_after_a_solve_of_an_inner_package) {
  host cad;
  object* const inner = cad.body();
  object* const corner = cad.point(inner, {1, 2, 3});
  object* const path = cad.curve(inner, 0, 1, [](double t) { return curve_place{{t, 0, 0}, {1, 0, 0}, {}}; });
  cad.coincide(corner, cad.point(inner, {0, 0, 0}));
  cad.coincide(path, cad.point(inner, {0.5, 1, 0}));
  // These distances reach into other bodies, so they belong to the assembly and take no part in
  // the solve of the inner package, although they refer to its elements.
  for (object* each : {corner, path}) cad.distance(each, cad.point(cad.body(), {5, 5, 5}), 3);
  int stop;
  // The result of a solve belongs to the caller, who has to delete it.
  delete inner->package()->solve(stop);
  // The third part of the body is the point created for the first coincidence, after the corner
  // and the path.
  EXPECT_LT(length(corner->at - inner->parts[2]->at), 1e-5);
}

// Only the machine is solved, which moves its lid. The constraint between lid and lamp belongs to the
// assembly.
TEST(objects_of_the_host, may_be_deleted_between_the_solves_of_two_packages) {
  host cad;
  object *const machine = cad.body(), *const bed = cad.body(machine), *const slide = cad.body(machine);
  object *const lid = cad.plane(slide, {0, 0, 3}, {0, 0, 1}), *const bulb = cad.point(cad.body(), {0, 0, 5});
  cad.fix(bed);
  cad.distance(cad.plane(bed, {}, {0, 0, 1}), cad.plane(slide, {0, 0, 3}, {0, 0, 1}), 1);
  // Satisfied as drawn, because 5 - 3 = 2. The solve of the machine then moves the lid to satisfy
  // the distance of 1 from the bed, which breaks this one.
  cad.distance(bulb, lid, 2);
  int stop;
  delete machine->package()->solve(stop);
  lid->element.reset();
  delete cad.assembly()->package()->solve(stop);
  // Without the lid the broken distance has lost an end, so the second solve has no reason to move
  // the bulb.
  EXPECT_EQ(bulb->n_moves, 0);
}

// The deletion of a constraint returns the slide to where it satisfies the constraint of the assembly.
TEST(objects_of_the_host, may_be_deleted_after_a_solve_of_a_package_that_does_not_list_them) {
  const vec up{0, 0, 1};
  host cad;
  object *const floor = cad.body(), *const machine = cad.body(), *const bed = cad.body(machine);
  object* const slide = cad.plane(cad.body(machine), {0, 0, 3}, up);
  object* const lamp = cad.point(machine, {0, 0, 9});
  for (object* each : {floor, machine, bed}) cad.fix(each);
  cad.distance(cad.plane(floor, {}, up), slide, 3);
  // The floor and the bed are both fixed at height 0, so the slide cannot be 3 from one and 1 from
  // the other. The first solve must therefore fail.
  constraint* const wrong = cad.distance(cad.plane(bed, {}, up), slide, 1);
  cad.distance(cad.plane(bed, {}, up), lamp, 5);
  machine->package()->defgeom(0, lamp->element.get(), 0);
  EXPECT_FALSE(cad.solve());
  // The lamp still has a distance in the machine when it is deleted, and the next solve must not
  // use it.
  lamp->element.reset();
  wrong->dimension.reset();
  cad.solve();
  EXPECT_NEAR(slide->at.z, 3, 1e-6);
}

TEST(objects_of_the_host, keep_constraints_on_elements_without_a_package) {
  host cad;
  object *const body = cad.body(), *const drum = cad.cylinder(body, {}, {0, 0, 1}, 1);
  object* const axis = cad.line(cad.body(), {2, 0, 0}, {0, 0, 1});
  // An element inside the cylinder, which dies with it. The constraint on it is created without a
  // package and is not owned by the host, so the test deletes it itself.
  eng_n* const own_axis = static_cast<eng_cd*>(drum->element.get())->get_elem(0);
  auto* const contact = new eng_d(nullptr, ZYR_CODE_COINCIDENCE, own_axis, axis->element.get());
  contact->push();
  body->element.reset();
  drum->element.reset();
  ZYR_type_cst type;
  eng_n *first, *second;
  contact->lread(type, first, second);
  // The end inside the deleted cylinder reads as null instead of a dangling pointer.
  EXPECT_EQ(first, nullptr);
  delete contact;
}

TEST(objects_of_the_host, leave_the_registry_when_they_are_deleted) {
  eng_a root(1e-6, 1000, 1), other(1e-6, 1000, 1);
  setREFENGINE(&root);
  double at[] = {0, 0, 0};
  // Only its address matters: it stands for the object of the host.
  int object;
  eng_pt* const point = new eng_pt(&object, at);
  eng_n* list[] = {point};
  eng_s package(nullptr, M3D, list, 1);
  package.defgeom(0, point, 0);
  eng_f* const fix = new eng_f(&object, point);
  // Repeated registration must not leave a second entry that outlives the object.
  fix->push();  // the constructor has already done so
  point->push();
  point->setZYRI(&object, 1);
  // Both objects are deleted while another engine is current. They have to leave the engine that
  // registered them, so that one is queried directly below.
  setREFENGINE(&other);
  delete fix;
  delete point;
  int n_elements, n_constraints;
  eng_n** elements;
  eng_c** constraints;
  root.getinfo(n_elements, elements, n_constraints, constraints);
  EXPECT_EQ(n_elements + n_constraints, 0);
  EXPECT_EQ(root.numberednode(7), nullptr);

  // The listener throws while the point is being constructed. No destructor runs for an object
  // whose constructor has thrown, so the constructor itself must leave nothing in the registry.
  EngineReserveNode([](void*) { throw 1; });
  EXPECT_THROW(eng_pt(&object, at), int);
  EngineReserveNode(nullptr);
  EXPECT_EQ(other.numberednode(7), nullptr);
}

TEST(objects_of_the_host, are_not_referenced_by_a_constraint_that_was_not_constructed) {
  host cad;
  // The curve throws when it is evaluated, which ends the construction of the distance below. The
  // point must not keep a reference to the unfinished constraint, or moving it would follow that
  // reference.
  object* const path = cad.curve(cad.body(), 0, 1, [](double) -> curve_place { throw 1; });
  object* const corner = cad.point(cad.body(), {1, 2, 3});
  EXPECT_THROW(eng_d(nullptr, ZYR_CODE_DISTANCE, path->element.get(), corner->element.get()), int);
  double elsewhere[] = {4, 5, 6};
  corner->element->setbmat(elsewhere);  // measures the constraints on the point
}

TEST(objects_of_the_host, may_be_curves_of_length_zero) {
  // Proposes the parameter 7, which lies outside both curves: one covers 0 to 1, the other just
  // the value 2. The solve has to cope with a range of length zero and this start; completing it
  // is the whole check.
  EngineInitParam([](int, double* first, double*, void*, void*, double& distance) {
    *first = 7;
    distance = 0;
    return 1;
  });
  host cad;
  const auto path = [](double t) { return curve_place{{t, 0, 0}, {1, 0, 0}, {}}; };
  cad.coincide(cad.curve(cad.body(), 2, 2, path), cad.curve(cad.body(), 0, 1, path));
  int stop;
  delete cad.assembly()->package()->solve(stop);
  EngineInitParam(nullptr);
}

}  // namespace
