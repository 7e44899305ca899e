#pragma once

// A host in memory: a CAD system that stores its own assembly and moves its objects only when the engine
// calls it. It links the library like any host, and checks constraints with its own mathematics.
//
//   host cad;
//   auto* table = cad.body();
//   auto* top = cad.plane(table, {0, 0, 1}, {0, 0, 1});
//   auto* lamp = cad.body();
//   auto* foot = cad.plane(lamp, {0, 0, 5}, {0, 0, -1});
//   cad.fix(table);
//   cad.coincide(top, foot);
//   EXPECT_TRUE(cad.solve());
//
// Only one host may exist at a time.

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "application/vec.h"
#include "engine/host.h"
#include "support/verdict.h"

struct curve_place {
  vec point;
  vec first;
  vec second;
};
using curve_function = std::function<curve_place(double)>;

struct surface_place {
  vec point;
  vec u;
  vec v;
  vec uu;
  vec uv;
  vec vv;
};
using surface_function = std::function<surface_place(double, double)>;

struct object {
  ZYR_type_elem kind = ZYR_NO_ELEMENT;
  vec at;
  vec along;
  vec across;            // second direction of an axis system
  double size = 0;       // a radius, or the half angle of a cone
  curve_function curve;  // at its first position
  surface_function surface;
  motion moved;  // the motion since then
  int n_moves = 0;

  object* owner = nullptr;
  std::vector<object*> parts;
  std::unique_ptr<eng_n> element;

  void move(const motion& by);
  eng_s* package() const { return static_cast<eng_s*>(element.get()); }
};

struct constraint {
  std::string name;
  ZYR_code_cst code;
  object* first;
  object* second;
  double value = 0;
  std::unique_ptr<eng_d> dimension;
  std::vector<std::unique_ptr<eng_d>> further;  // when the engine splits it into several
  std::unique_ptr<eng_n> copies[2];             // the copies of cones that the engine has created for it

  ZYR_ALIGNED alignment = ZYR_ALIGNMENT_NOT_SPECIFIED;
  ZYR_orientation_cst orientation = ZYR_ORIENTATION_NOT_SPECIFIED;
  ZYR_HALF_SPACE side = ZYR_HALF_SPACE_NOT_SPECIFIED;

  double error() const;  // the deviation, in lengths and sines of angles
};

class host {
 public:
  explicit host(double tolerance = 1e-6, double size = 1000, bool solves_round_as_such = false);
  host(const host&) = delete;
  host& operator=(const host&) = delete;
  ~host();

  // --- The assembly: bodies may contain elements and bodies ---

  object* assembly() { return assembly_; }
  object* body(object* owner = nullptr);  // in the assembly by default
  object* point(object* owner, const vec& at);
  object* line(object* owner, const vec& at, const vec& along);
  object* plane(object* owner, const vec& at, const vec& normal);
  object* axis_system(object* owner, const vec& at, const vec& x, const vec& y);
  object* circle(object* owner, const vec& centre, const vec& axis, double radius);
  object* cylinder(object* owner, const vec& at, const vec& axis, double radius);
  object* sphere(object* owner, const vec& centre, double radius);
  object* cone(object* owner, const vec& apex, const vec& axis, double half_angle);
  object* curve(object* owner, double t1, double t2, curve_function function);
  object* sweep(object* owner, double t1, double t2, curve_function function, double a, double b,
                const vec& direction);
  object* surface(object* owner, double u1, double u2, double v1, double v2, surface_function function);
  // Curves joined end to end. Each is an object of its own, which moves with the chain.
  struct piece {
    double t1;
    double t2;
    curve_function function;
  };
  object* chain(object* owner, const std::vector<piece>& pieces);
  void fix(object* fixed) { fixed->element->specify_fix(); }

  // --- Constraints, in the smallest package that contains both ends ---

  constraint* constrain(ZYR_code_cst code, object* first, object* second);
  constraint* coincide(object* a, object* b) { return constrain(ZYR_CODE_COINCIDENCE, a, b); }
  constraint* parallel(object* a, object* b) { return constrain(ZYR_CODE_PARALLELISM, a, b); }
  // For axis systems, circles and cones, which consist of several elements.
  constraint* join(ZYR_type_cst type, object* first, object* second);
  constraint* distance(object* a, object* b, double value) { return valued(ZYR_CODE_DISTANCE, a, b, value); }
  constraint* angle(object* a, object* b, double value) { return valued(ZYR_CODE_ANGLE, a, b, value); }

  // --- Solving ---

  // Whether all constraints are satisfied afterwards, by the host's own check and by the reports of the
  // engine.
  verdict solve();
  verdict satisfied() const;

  // One drag step. Dragging other objects starts a new drag; end_drag() ends it.
  void drag(std::vector<object*> dragged, const motion& step);
  void drag_to_ray(object* dragged, const vec& point, const vec& direction);
  void end_drag();

  std::vector<constraint*> reported;  // as unsatisfied, by the last solve
  std::vector<constraint*> ignored;
  std::function<void(object*)> when_moved;  // called before each motion; may throw

 private:
  friend struct callbacks;
  object* add(object* owner, ZYR_type_elem kind, const vec& at, const vec& along, double size,
              eng_n* element);
  constraint* valued(ZYR_code_cst code, object* a, object* b, double value);
  void start_drag(const std::vector<object*>& dragged);
  static eng_s* package_of(object* first, object* second);

  eng_a root_;
  std::deque<object> objects_;
  std::deque<constraint> constraints_;
  object* assembly_;
  std::vector<eng_n*> dragged_;
};
