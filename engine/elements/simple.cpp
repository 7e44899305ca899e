// Points, lines and planes.

#include <algorithm>

#include "engine/elements/element.h"
#include "engine/lists.h"
#include "engine/mathematics/vectors.h"

namespace {

// The unit vector of a direction. One that is too short leaves the previous direction.
vector_3D direction_or(const double* direction, const vector_3D& before) {
  // With this limit (0, 0, 2) becomes (0, 0, 1), while (0, 0, 1e-8) is ignored; this also avoids
  // dividing by a length near zero.
  constexpr double shortest = 1e-7;
  if (direction == nullptr || length(read_vector(direction)) <= shortest) return before;
  return host_vector(unit(read_vector(direction)));
}

vector_3D point_or_origin(const double* point) {
  return point == nullptr ? vector_3D{0, 0, 0} : host_vector(read_vector(point));
}

// Lines and planes have a point and a direction.
void read_definition(const double* definition, vector_3D& point, vector_3D& direction) {
  // `definition` must hold six doubles, the point before the direction. It must not be null,
  // because an offset is added to it below: the callers check that first.
  point = point_or_origin(definition);
  direction = direction_or(definition + 3, direction);
}
void move_both(vector_3D& point, vector_3D& direction, double (*matrix)[4]) {
  // 1 applies the translation as well, 0 only the rotation, since a direction has no position.
  ProductM(1, point, matrix);
  ProductM(0, direction, matrix);
}
int write_definition(const vector_3D& point, const vector_3D& direction, double* definition) {
  // The length 0 tells the caller that nothing was written.
  if (definition == nullptr) return 0;
  write_vector(read_vector(point), definition);
  write_vector(read_vector(direction), definition + 3);
  return 6;
}

}  // namespace

// --- Points ---

eng_pt::eng_pt(void* app, double* point)
    : eng_n(app), point_(point_or_origin(point)), is_extern_(point == nullptr) {}
// Released here and not in ~eng_n, because by then the eng_pt part is gone and virtual calls no
// longer reach its overrides. Lines and planes do the same.
eng_pt::~eng_pt() { release_host_object(this); }

vector_3D eng_pt::value() { return point_; }
ZYR_type_elem eng_pt::identify() { return ZYR_POINT; }
int eng_pt::degre() { return 1; }
// 1 after a construction without a position; is_located() then depends on has_been_set.
int eng_pt::de_type_extern() { return is_extern_; }
void eng_pt::setextern(int is_extern) { is_extern_ = is_extern; }
void eng_pt::type_into_char(char* text) { std::copy_n("pt", 2, text); }
// Passing the address of x relies on x, y and z being adjacent doubles in this order. As the copy
// is given a position, it isn't external, even when this point is. The caller receives a new
// object.
eng_n* eng_pt::dup(double*) { return new eng_pt(nullptr, &point_.x); }
void eng_pt::move(double (*matrix)[4]) { ProductM(1, point_, matrix); }

void eng_pt::setbmat(double* definition) {
  if (definition == nullptr) return;
  point_ = point_or_origin(definition);
  // Has to follow the assignment: it measures dimensions, which need the new position.
  resetlocation();
}
int eng_pt::getbmat(double* definition) {
  if (definition == nullptr) return 0;
  write_vector(read_vector(point_), definition);
  return 3;
}

// --- Lines ---

// Hosts recognise the default direction by its length.
eng_ln::eng_ln(void* app, double* point, double* direction)
    : eng_n(app),
      point_(point_or_origin(direction == nullptr ? nullptr : point)),
      direction_(direction_or(point == nullptr ? nullptr : direction, {1, 1, 1})),
      is_extern_(point == nullptr) {}
eng_ln::~eng_ln() { release_host_object(this); }

vector_3D eng_ln::base_point() { return point_; }
// A unit vector, or one of length sqrt(3) while the line still has its default (1, 1, 1).
vector_3D eng_ln::direction() { return direction_; }
ZYR_type_elem eng_ln::identify() { return ZYR_LINE; }
int eng_ln::degre() { return 3; }
int eng_ln::de_type_extern() { return is_extern_; }
void eng_ln::setextern(int is_extern) { is_extern_ = is_extern; }
void eng_ln::type_into_char(char* text) { std::copy_n("ln", 2, text); }
eng_n* eng_ln::dup(double*) { return new eng_ln(nullptr, &point_.x, &direction_.x); }
int eng_ln::getbmat(double* definition) { return write_definition(point_, direction_, definition); }

void eng_ln::setbmat(double* definition) {
  if (definition == nullptr) return;
  // A direction that is too short leaves the old one in place, but the point is replaced all the
  // same.
  read_definition(definition, point_, direction_);
  resetlocation();
}
void eng_ln::move(double (*matrix)[4]) { move_both(point_, direction_, matrix); }

eng_d** eng_ln::is_hinge_of(int& n) { return lent_array(as_element->hinge_of, n); }
// Duplicates aren't checked: an angle that is added twice is listed twice.
void eng_ln::add_hinge(eng_d* angle) { as_element->hinge_of.push_back(angle); }
void eng_ln::remove_hinge(eng_d* angle) { remove_first(as_element->hinge_of, angle); }

// --- Planes ---

eng_pl::eng_pl(void* app, double* point, double* normal)
    : eng_n(app),
      point_(point_or_origin(point)),
      normal_(point == nullptr ? vector_3D{1, 1, 1} : direction_or(normal, {0, 0, 1})),
      is_extern_(point == nullptr) {}
eng_pl::~eng_pl() { release_host_object(this); }

vector_3D eng_pl::base_point() { return point_; }
// (1, 1, 1) after a construction without a point, until setbmat() provides a usable normal. A
// plane with a point but without a usable normal starts with (0, 0, 1) instead.
vector_3D eng_pl::normal() { return normal_; }
ZYR_type_elem eng_pl::identify() { return ZYR_PLANE; }
int eng_pl::degre() { return 5; }
int eng_pl::de_type_extern() { return is_extern_; }
void eng_pl::setextern(int is_extern) { is_extern_ = is_extern; }
void eng_pl::type_into_char(char* text) { std::copy_n("pl", 2, text); }
int eng_pl::getbmat(double* definition) { return write_definition(point_, normal_, definition); }

eng_n* eng_pl::dup(double* offset) {
  HXL3_vec_3d point = read_vector(point_);
  // An offset of {5, 0, 0, 1} takes the point (1, 2, 3) to (1, 2, 8). The direction isn't
  // normalised here, so the first number is a true distance only if the other three form a unit
  // vector. The sum is made in a local copy, so this plane stays where it is.
  if (offset != nullptr) point += offset[0] * read_vector(offset + 1);
  return new eng_pl(nullptr, &point.x, &normal_.x);
}
void eng_pl::setbmat(double* definition) {
  if (definition == nullptr) return;
  read_definition(definition, point_, normal_);
  resetlocation();
}
// Unlike setbmat(), this doesn't call resetlocation(), so no dimension is measured here.
void eng_pl::move(double (*matrix)[4]) { move_both(point_, normal_, matrix); }
