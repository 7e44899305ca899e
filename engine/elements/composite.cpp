/*
 * Represents bodies as composites that own a few simple parts and add at most a radius of their
 * own. Constructors create the parts without a host object and pass them to agglomere, which
 * enters them in the table and makes the composite their owner. The getbmat methods read the
 * definition back from the parts, so moving the parts is enough to move the whole. The parts are
 * addressed by index, so the order in which a constructor lists them must match the methods that
 * read and write them.
 */
#include "engine/elements/composite.h"

#include <algorithm>
#include <vector>

#include "engine/elements/element.h"
#include "engine/lists.h"
#include "engine/mathematics/distances.h"
#include "engine/mathematics/matrices.h"
#include "engine/mathematics/vectors.h"
#include "engine/package/package.h"
#include "engine/root.h"

eng_cd::eng_cd(void* app) : eng_s(app, M3D, nullptr, 0) {}
eng_cd::~eng_cd() {
  // Each part removes itself from the table.
  const std::vector<eng_n*> parts = elements_of(this);
  // The loop runs over a copy, because every delete shortens the original table during the walk.
  for (auto each = parts.rbegin(); each != parts.rend(); ++each) delete *each;
  release_host_object(this);
}

ZYR_class_elem eng_cd::class_elem() { return ZYR_COMPOSITE; }
int eng_cd::is_a_eng_cd() { return 1; }

void eng_cd::agglomere(int n, eng_n** elements) {
  for (eng_n* each : std::vector<eng_n*>(elements, elements + n)) {
    defgeom(1, each, 0);
    // With an argument, getinv sets the owner instead of returning it. It throws when the element
    // itself contains this composite.
    if (each != nullptr) each->getinv(this);
  }
}
eng_n* eng_cd::get_elem(int i) {
  const std::vector<eng_n*>& parts = elements_of(this);
  return i >= 0 && i < static_cast<int>(parts.size()) ? parts[i] : nullptr;
}

void eng_cd::hide() { is_hidden_ = 1; }
int eng_cd::is_hidden(eng_d* dimension) {
  if (dimension == nullptr || is_hidden_ == 0) return is_hidden_;
  while (eng_d* const original = dimension->get_duplique()) dimension = original;
  ZYR_type_cst type;
  eng_n *first, *second;
  dimension->lread(type, first, second);
  eng_s* const a = first == nullptr ? nullptr : first->getinv(nullptr);
  eng_s* const b = second == nullptr ? nullptr : second->getinv(nullptr);
  // An end without an owner belongs to no composite, so nothing is hidden from it.
  if (a == nullptr || b == nullptr) return 0;
  const auto hides_from = [](eng_s* other) {
    return other->identify() == ZYR_CONE || other->identify() == ZYR_CIRCLE;
  };
  return (a == this && hides_from(b)) || (b == this && hides_from(a));
}

void move_to_definition(eng_cd& composite, const double* definition) {
  if (composite.nelem() < 2) return;
  double point[3], line[6], matrix[4][4];
  composite.get_elem(0)->getbmat(point);
  composite.get_elem(1)->getbmat(line);
  // One rigid motion is derived from the first two parts and applied to all of them, which keeps
  // the distances and angles between the parts.
  ray_onto_ray(read_vector(point), read_vector(line + 3), read_vector(definition),
               read_vector(definition + 3))
      .to_4x4(matrix);
  for (eng_n* part : elements_of(&composite)) part->move(matrix);
}

// --- Axis systems ---

eng_ax::eng_ax(void* app, double* origin, double* d1, double* d2) : eng_cd(app) {
  // With a null argument the axis system stays without parts. getbmat and move_to_definition check
  // the number of parts for this reason.
  if (origin == nullptr || d1 == nullptr || d2 == nullptr) return;
  double d3[3];
  write_vector(cross(read_vector(d1), read_vector(d2)), d3);
  eng_n* parts[] = {new eng_pt(nullptr, origin), new eng_ln(nullptr, origin, d1),
                    new eng_ln(nullptr, origin, d2), new eng_ln(nullptr, origin, d3)};
  agglomere(4, parts);
}
eng_ax::~eng_ax() = default;
ZYR_type_elem eng_ax::identify() { return ZYR_AXIS_SYSTEM; }
void eng_ax::type_into_char(char* text) { std::copy_n("ax", 2, text); }

int eng_ax::getbmat(double* definition) {
  if (nelem() < 3) return 9;
  double line[6];
  // A line gives six numbers, its point and then its direction, so a scratch array is needed to
  // pick out the direction. The result holds the origin at 0, the first direction at 3 and the
  // second at 6.
  get_elem(2)->getbmat(line);
  std::copy_n(line + 3, 3, definition + 6);
  get_elem(1)->getbmat(line);
  std::copy_n(line + 3, 3, definition + 3);
  get_elem(0)->getbmat(definition);
  return 9;
}

// The third direction follows from the first two.
void eng_ax::setbmat(double* definition) { move_to_definition(*this, definition); }

// --- Circles ---

eng_ci::eng_ci(void* app, double* centre, double* normal, double radius) : eng_cd(app), radius_(radius) {
  eng_n* parts[] = {new eng_pl(nullptr, centre, normal), new eng_ln(nullptr, centre, normal)};
  agglomere(2, parts);
}
eng_ci::~eng_ci() = default;
ZYR_type_elem eng_ci::identify() { return ZYR_CIRCLE; }
double eng_ci::radius() { return radius_; }
void eng_ci::type_into_char(char* text) { std::copy_n("ci", 2, text); }

int eng_ci::getbmat(double* definition) {
  double plane[6], axis[6];
  get_elem(0)->getbmat(plane);
  get_elem(1)->getbmat(axis);
  const HXL3_ray_3d line = read_line(axis);
  // The centre is where the axis meets the plane. If they have no meeting point within the
  // tolerance, the axis's own point serves instead.
  write_vector(meeting_point(read_plane(plane), line, tolerances().linear).value_or(line.point), definition);
  write_vector(line.direction, definition + 3);
  definition[6] = radius_;
  return 7;
}

// --- Cylinders ---

eng_cy::eng_cy(void* app, double* point, double* axis, double radius) : eng_cd(app), radius_(radius) {
  eng_n* parts[] = {new eng_ln(nullptr, point, axis)};
  agglomere(1, parts);
}
eng_cy::~eng_cy() = default;
ZYR_type_elem eng_cy::identify() { return ZYR_CYLINDER; }
double eng_cy::radius() { return radius_; }
void eng_cy::type_into_char(char* text) { std::copy_n("cy", 2, text); }

eng_n* eng_cy::dup(double*) {
  double definition[7];
  getbmat(definition);
  return new eng_cy(nullptr, definition, definition + 3, radius_);
}
void eng_cy::setbmat(double* definition) {
  get_elem(0)->setbmat(definition);
  // The line takes the first six numbers, so the radius is at index 6. resetlocation comes last
  // because it can measure dimensions from the new geometry.
  radius_ = definition[6];
  resetlocation();
}
int eng_cy::getbmat(double* definition) {
  get_elem(0)->getbmat(definition);
  definition[6] = radius_;
  return 7;
}

// --- Spheres ---

eng_sp::eng_sp(void* app, double* centre, double radius) : eng_cd(app), radius_(radius) {
  eng_n* parts[] = {new eng_pt(nullptr, centre)};
  agglomere(1, parts);
}
eng_sp::~eng_sp() = default;
ZYR_type_elem eng_sp::identify() { return ZYR_SPHERE; }
double eng_sp::radius() { return radius_; }
void eng_sp::type_into_char(char* text) { std::copy_n("sp", 2, text); }

eng_n* eng_sp::dup(double*) {
  double definition[4];
  getbmat(definition);
  return new eng_sp(nullptr, definition, radius_);
}
void eng_sp::setbmat(double* definition) {
  get_elem(0)->setbmat(definition);
  // The centre takes three numbers: {1, 2, 3, 5} is a sphere of radius 5 around (1, 2, 3).
  radius_ = definition[3];
  resetlocation();
}
int eng_sp::getbmat(double* definition) {
  get_elem(0)->getbmat(definition);
  definition[3] = radius_;
  return 4;
}
