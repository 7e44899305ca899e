// The vector and matrix functions of host.h. With null arguments, they return 0 or do nothing.

#include <algorithm>
#include <cmath>

#include "engine/host.h"
#include "engine/mathematics/distances.h"
#include "engine/mathematics/matrices.h"
#include "engine/mathematics/vectors.h"

namespace {

constexpr double shortest = 1e-12;  // a shorter vector has no direction

// For lines and planes.
template <typename... Pointers>
bool all_have_directions(const Pointers*... pointers) {
  // The null test comes first and short-circuits, so no length is read through a null pointer.
  return all_given(pointers...) && (... && (length(read_vector(pointers + 3)) > shortest));
}

// Divides by the length, if it is greater than the least one.
HXL3_vec_3d normalised(const HXL3_vec_3d& v, double least) {
  // A vector that is too short comes back unchanged instead of being divided by almost zero.
  const double size = length(v);
  return size > least ? v / size : v;
}

// The 3×3 block of a matrix with rows of n values. It may be singular.
HXL3_rotation read_block(const double* matrix, int n) {
  // With n = 4, the rows start at values 0, 4 and 8, and the fourth value of each is skipped.
  // write_block leaves those values untouched in the same way.
  return {{read_vector(matrix), read_vector(matrix + n), read_vector(matrix + 2 * n)}};
}
void write_block(const HXL3_rotation& block, double* matrix, int n) {
  for (int i = 0; i < 3; ++i) write_vector(block.row[i], matrix + i * n);
}
HXL3_rotation inverse_or_same(const HXL3_rotation& block) {
  constexpr double singular = 1e-6;  // determinant
  const auto& [x, y, z] = block.row;
  // The triple product of the rows is the determinant. A nearly singular block is returned as it
  // is, without a signal to the caller. The limit depends on scale: a uniform scaling by 0.001 has
  // the determinant 1e-9 and counts as singular.
  return std::abs(dot(x, cross(y, z))) < singular ? block : HXL3_rotation_inverse(block);
}

}  // namespace

// --- Vectors ---

void CopyVector(vector_3D& to, vector_3D from) { to = from; }
double Distance(vector_3D a, vector_3D b) { return distance(read_vector(a), read_vector(b)); }
double norme1(double* v) { return v == nullptr ? 0 : length(read_vector(v)); }
double norme2(vector_3D v) { return length(read_vector(v)); }

void unit_vec(double length, double* v) {
  // The parameter hides the function length(): v is divided by the value passed in, which isn't
  // measured here. At 1e-5 or less, v stays as it was.
  if (v != nullptr && length > 1e-5) write_vector(read_vector(v) / length, v);
}

void vectoriel(double* a, double* b, double* out) {
  // The product is complete before anything is written, so out may be the same array as a or b.
  if (all_given(a, b, out)) write_vector(cross(read_vector(a), read_vector(b)), out);
}

vector_3D Vectoriel(vector_3D& a, vector_3D b, double& size) {
  const HXL3_vec_3d normal = cross(read_vector(a), read_vector(b));
  size = length(normal);
  // A size of 0 tells the caller that the vectors are parallel or too short. The returned vector
  // is then the tiny product itself, not a unit vector.
  if (size <= shortest) size = 0;
  return host_vector(normalised(normal, shortest));
}

// Only the direction of z is input; x and y are overwritten. The result is right-handed, because y
// is z × x. Example: z = (0, 0, 5) becomes (0, 0, 1), with x = (-0.707, 0.707, 0) and y = (-0.707,
// -0.707, 0).
void triedre(vector_3D& x, vector_3D& y, vector_3D& z) {
  const HXL3_vec_3d third = normalised(read_vector(z), 1e-5);
  const HXL3_vec_3d first = across(third);
  z = host_vector(third);
  x = host_vector(first);
  y = host_vector(normalised(cross(third, first), shortest));
}

double Angle3D(double* a, double* b) {
  return all_given(a, b) ? angle_between(read_vector(a), read_vector(b)) : 0;
}
double Angle2D(double* a, double* b, double* about) {
  // Example: from the x axis to the y axis it is π/2 about z, but 3π/2 about -z.
  return all_given(a, b, about) ? angle_about(read_vector(about), read_vector(a), read_vector(b)) : 0;
}

// --- Distances ---

double dist_pt_pt(double* a, double* b) {
  return all_given(a, b) ? distance(read_vector(a), read_vector(b)) : 0;
}
double dist_pt_dt(double* point, double* line) {
  if (point == nullptr || !all_have_directions(line)) return 0;
  return read_line(line).distance_to_point(read_vector(point));
}
double dist_pt_pl(double* point, double* plane) {
  if (point == nullptr || !all_have_directions(plane)) return 0;
  return read_plane(plane).distance_to_point(read_vector(point));
}
double dist_pl_dt(double* plane, double* line) {
  // Measures from the line's own point, so the result stands for the whole line only when line and
  // plane are parallel. dist_pl_pl does the same with the point of the second plane.
  return all_have_directions(plane, line) ? read_plane(plane).distance_to_point(read_vector(line)) : 0;
}
double dist_pl_pl(double* plane1, double* plane2) {
  return all_have_directions(plane1, plane2) ? read_plane(plane1).distance_to_point(read_vector(plane2)) : 0;
}

// The first argument is ignored; where_closest decides with its default of 1e-6 whether the lines
// are parallel.
double dist_dt_dt(double, double* line1, double* line2) {
  if (!all_have_directions(line1, line2)) return 0;
  // Hosts rely on normalised directions after this call.
  for (double* line : {line1, line2}) write_vector(read_line(line).direction, line + 3);
  return distance(read_line(line1), read_line(line2));
}

void h1h2_dt_dt(double, double* line1, double* line2, double* h1, double* h2) {
  if (!all_given(line1, line2, h1, h2)) return;
  // For parallel lines, h1 receives the point that defines line1, and h2 its projection onto
  // line2.
  const auto [on_first, on_second] = where_closest(read_line(line1), read_line(line2));
  write_vector(on_first, h1);
  write_vector(on_second, h2);
}

// Returns 1 with the meeting point in out, or 0 with out untouched.
int xpln_ln(double tolerance, double* p, double* normal, double* q, double* direction, double* out) {
  if (!all_given(p, normal, q, direction)) return 0;
  // The tolerance is for the given vectors, which may have any length.
  const double scale = length(read_vector(normal)) * length(read_vector(direction));
  // Dividing by both lengths makes the test equal to comparing the dot product of the given
  // vectors with the tolerance. Example: with lengths 2 and 5 and a tolerance of 1e-6, the cosine
  // must exceed 1e-7.
  const auto meeting = meeting_point({read_vector(p), unit(read_vector(normal))},
                                     {read_vector(q), unit(read_vector(direction))}, tolerance / scale);
  if (!meeting) return 0;
  write_vector(*meeting, out);
  return 1;
}

// --- Matrices ---

void ProductM(int is_point, vector_3D& v, double (*m)[4]) {
  const HXL3_transform_3d motion = HXL3_transform_3d::from_4x4(m);
  // Only the value 1 treats v as a point; any other value treats it as a vector.
  v = host_vector(is_point == 1 ? motion.apply_to_point(read_vector(v))
                                : motion.apply_to_vector(read_vector(v)));
}
void ProductM(int is_point, double* v, double (*m)[4]) {
  if (v == nullptr) return;
  vector_3D moved = host_vector(read_vector(v));
  ProductM(is_point, moved, m);
  write_vector(read_vector(moved), v);
}
vector_3D prod_mat_pt(double (*m)[3], vector_3D v) { return host_vector(read_block(*m, 3) * read_vector(v)); }

void prod_mat(double* a, double* b, int n, double* out) {
  if (!all_given(a, b, out)) return;
  // Size 4 multiplies whole motions. Any other n multiplies only the 3×3 blocks, with n as the
  // distance between rows. Both products are finished before writing, so out may be a or b.
  if (n == 4)
    write_motion(read_motion(a) * read_motion(b), out);
  else
    write_block(read_block(a, n) * read_block(b, n), out, n);
}

void inverse_mat(double* m) {
  if (m != nullptr) write_block(inverse_or_same(read_block(m, 3)), m, 3);
}

void rotation_inv(double* m) {
  if (m == nullptr) return;
  const HXL3_transform_3d motion = read_motion(m);
  const HXL3_rotation back = inverse_or_same(motion.rotation);
  // The inverse of p → Rp + t is p → R⁻¹p - R⁻¹t, so the translation must go through the inverted
  // block. Example: without rotation, (5, 0, 0) becomes (-5, 0, 0).
  write_motion({back, -(back * motion.translation)}, m);
}

void calcul_mat(double (*m)[4], vector_3D x, vector_3D y, vector_3D z, vector_3D origin) {
  // The axes are the columns of the block, which maps local to outer coordinates; its inverse maps
  // outer to local ones. The translation below then sends the origin to zero.
  const HXL3_rotation block = inverse_or_same({{{x.x, y.x, z.x}, {x.y, y.y, z.y}, {x.z, y.z, z.z}}});
  write_motion({block, -(block * read_vector(origin))}, *m);
}

void matrice(double* p0, double* d0, double* p1, double* d1, double (*m)[4]) {
  if (!all_given(p0, d0, p1, d1)) return;
  write_motion(ray_onto_ray(read_vector(p0), read_vector(d0), read_vector(p1), read_vector(d1)), *m);
}

int egal_id2(double (*m)[4], double tolerance, double size) {
  // The size is tested first, because is_translation divides by it.
  return std::abs(size) >= shortest && moves_nothing(HXL3_transform_3d::from_4x4(m), tolerance, size);
}

void copy(double* matrices, double (*m)[4], int i, int direction) {
  // Matrices lie one after another, so matrix 2 starts at value 32. Direction 1 stores m in the
  // list and 2 loads it from there; any other value copies nothing.
  double* const listed = matrices + 16 * i;
  if (direction == 1) std::copy_n(*m, 16, listed);
  if (direction == 2) std::copy_n(listed, 16, *m);
}

void copybmat(double* from, double*& to, int n) {
  // The caller owns the new array and must release it with delete[]. The earlier value of "to" is
  // overwritten without being released or read.
  to = from == nullptr || n <= 0 ? nullptr : new double[n];
  if (to != nullptr) std::copy_n(from, n, to);
}
