#pragma once

#include <array>

#include "foundation/transform_3d.h"

// The degrees of freedom of a geometry: translations along three axes, and rotations about them. The first
// axis is its direction. For geometry without one, these are the reference axes (nodes/node_lists.h).
enum class HXL3_body_freedom { along_1, along_2, along_3, about_1, about_2, about_3 };

// The position of a body, and that of its pivot at the start.
struct HXL3_body_place {
  HXL3_vec_3d start;
  HXL3_vec_3d pivot;
  HXL3_rotation turn;

  HXL3_transform_3d motion() const { return {turn, pivot - turn * start}; }
  // The longer one of both motions: the displacement of the pivot, and the rotation times this length.
  double motion_length(double length_per_radian) const;
};

// A rigid body of a subdiagram: lone geometry, or a rigid set. It holds the motion since the start. The
// geometry itself stays where it was until the state is committed.
class HXL3_body {
 public:
  // A step x in the column shifts the body by x * axis, or turns it about its pivot by the right-handed angle
  // x * |axis|. That axis is so short that all unknowns are lengths.
  struct freedom {
    HXL3_body_freedom kind;
    int column = -1;
    HXL3_vec_3d axis;

    bool is_turn() const { return kind >= HXL3_body_freedom::about_1; }
  };

  // The axes turn with the body, or keep their directions.
  explicit HXL3_body(bool axes_turn) : axes_turn_(axes_turn) {}
  void start_at(const HXL3_vec_3d& pivot) { now_ = {pivot, pivot, {}}; }

  // --- Its freedoms; none while it is held ---

  // Translations come first.
  void add_freedom(const freedom& f) {
    start_axes_[freedom_count_] = f.axis;
    freedoms_[freedom_count_++] = f;
    if (!f.is_turn()) ++shift_count_;
  }
  int freedom_count() const { return freedom_count_; }
  bool can_turn() const { return freedom_count_ > shift_count_; }
  freedom* begin() { return freedoms_.data(); }
  freedom* end() { return begin() + freedom_count_; }
  const freedom* begin() const { return freedoms_.data(); }
  const freedom* end() const { return begin() + freedom_count_; }

  // --- Where it is now ---

  const HXL3_body_place& place() const { return now_; }
  const HXL3_vec_3d& pivot() const { return now_.pivot; }
  HXL3_vec_3d move_point(const HXL3_vec_3d& at_start) const {
    const HXL3_vec_3d arm = at_start - now_.start;
    return now_.pivot + (can_turn() ? now_.turn * arm : arm);
  }
  HXL3_vec_3d turn_vector(const HXL3_vec_3d& at_start) const { return now_.turn * at_start; }

  void take_step(const double* columns);
  void go_to(const HXL3_body_place& place);
  // A shift that isn't among its freedoms doesn't change the geometry, as that of a line along itself. Undoes
  // it.
  void slide_back();

  // --- What a force at a point, or a torque, does along each freedom: adds one number for each ---

  void add_force(double* derivatives, const HXL3_vec_3d& at, const HXL3_vec_3d& force) const {
    for (int i = 0; i < shift_count_; ++i) derivatives[i] += dot(force, freedoms_[i].axis);
    if (can_turn()) add_torque(derivatives, cross(at - now_.pivot, force));
  }
  void add_torque(double* derivatives, const HXL3_vec_3d& torque) const {
    for (int i = shift_count_; i < freedom_count_; ++i) derivatives[i] += dot(torque, freedoms_[i].axis);
  }

 private:
  std::array<HXL3_vec_3d, 6> start_axes_;
  // Next to the first freedoms: points need no more of a body, and mostly find it in one cache line.
  HXL3_body_place now_;
  bool axes_turn_;
  int freedom_count_ = 0, shift_count_ = 0;
  std::array<freedom, 6> freedoms_{};
};
