#pragma once

// The interface of HXL3 for a host application: assemblies of packages whose elements are joined by
// constraints.
//
//   eng_a root(0.001, 1000, 1);                    // linear tolerance and model size
//   setREFENGINE(&root);
//   EngineTransform(move_object);                  // callbacks of the host: see below
//
//   eng_s* assembly = new eng_s(my_assembly, M3D, nullptr, 0);
//   eng_pl* floor = new eng_pl(my_floor, at, normal);
//   eng_pt* lamp = new eng_pt(my_lamp, position);
//   for (eng_n* each : {(eng_n*)floor, (eng_n*)lamp}) {
//     assembly->defgeom(1, each, 0);               // adds it to the element table
//     each->getinv(assembly);                      // makes the assembly its owner
//   }
//   floor->specify_fix();
//
//   eng_d* height = new eng_d(my_height, ZYR_CODE_DISTANCE, lamp, floor);
//   height->value(10);                             // without this, the distance keeps its present value
//   eng_c* constraints[] = {height};
//   assembly->defcst(1, 1, constraints);
//
//   int stop = 0;
//   delete assembly->solve(stop);
//
// Lifetimes. The host creates and deletes the root, packages, elements and constraints: the root last, all
// others in any order. A deleted object removes itself from its package. Deleting an element also deletes its
// fix constraints and, if the element has an owner, the constraints on it that were registered with push(). A
// package doesn't own its elements and constraints; a composite owns its parts.
//
// Rigid parts. A part with several elements is a package, and moves as one rigid body in the package above.
// EngineTransform receives its host object after setMODE_SOLVE(1), otherwise those of its elements. The same
// holds for a sub-assembly. eng_s::migrate_cst_and_geom() makes a sub-assembly flexible.
//
// Host objects. Every object of the engine stores a pointer to an object of the host (`app`, which may be
// null). The callbacks receive this pointer. The engine never dereferences it.
//
// Arrays. The host releases returned arrays with delete[], unless the function is marked "lent". The host and
// the library must use the same run-time library.
//
// Units. A point or direction is three doubles. A matrix has four rows of four doubles, with the translation
// in the last column. Lengths are in the unit of the host, angles in radians. Functions that return a yes or
// no return 1 or 0.
//
// Motions by the host. When the host moves an object itself, or undoes a motion, it calls eng_n::move_opt().
// The next solve restores the constraints that are no longer satisfied. EngineTransform isn't called for such
// a motion. To resize a part, the host moves its faces in this way.
//
// Threads and callbacks. Only one thread at a time may use the engine, and callbacks run on that thread.
// While a package is solved or receives constraints, a callback may not modify it, nor solve it or a package
// above or below it: these calls throw a ZYRInputError. A callback may not delete objects of this package
// either, except for the constraints that it receives as unsatisfied or released.
//
// Exceptions thrown by a callback reach the host through solve() or defcst(). After such a solve, elements
// may have moved; everything else is unchanged. After such a defcst(), the constraints have been added.

#include <iosfwd>

// Relative paths find the headers next to this file, whatever the include path of the host is.
#include "../platform/api.h"
#include "../platform/errors.h"

class eng_a;
class eng_e;
class eng_n;
class eng_pt;
class eng_ln;
class eng_pl;
class eng_s;
class eng_cn;
class eng_cu;
class eng_c;
class eng_f;
class eng_d;
class eng_md;

// Private classes of the library.
class criteria;
class d_node;
class eng_stmp;
class fichier_points;
class g_node;
class ZYRDimensionSystem3;

struct vector_3D {
  double x;
  double y;
  double z;
};

// --- Enumerations ---

// The kind of a constraint, as the host requests it. The direction of a plane is its normal: a line that is
// parallel to a plane in this sense is normal to it, and a perpendicular line lies along it.
enum ZYR_code_cst : int {
  ZYR_CODE_DISTANCE = 0,
  ZYR_CODE_COINCIDENCE = 1,
  ZYR_CODE_ANGLE = 2,
  ZYR_CODE_PARALLELISM = 3,
  ZYR_CODE_PERPENDICULARITY = 4,
  ZYR_CODE_TANGENCY = 5,
  ZYR_CODE_FIX = 6,
};

// The kind of a constraint, as the engine stores it.
enum ZYR_type_cst : int {
  ZYR_NO_CONSTRAINT = -1,
  ZYR_DISTANCE = 0,
  ZYR_COINCIDENCE = 1,
  ZYR_PERPENDICULARITY = 2,
  ZYR_ANGLE = 3,
  ZYR_PARALLELISM = 4,
  ZYR_TANGENCY = 8,
  ZYR_FIX = 9,
};

enum ZYR_type_elem : int {
  ZYR_NO_ELEMENT = -1,
  ZYR_POINT = 0,
  ZYR_LINE = 1,
  ZYR_PLANE = 2,
  ZYR_PACKAGE = 3,
  ZYR_AXIS_SYSTEM = 4,
  ZYR_CIRCLE = 5,
  ZYR_CYLINDER = 6,
  ZYR_SPHERE = 7,
  ZYR_CONE = 8,
  ZYR_CURVE = 9,
  ZYR_SWEPT_SURFACE = 10,
  ZYR_SURFACE = 11,
};

enum ZYR_class_elem : int {
  ZYR_SIMPLE = 0,  // points, lines and planes; also packages
  ZYR_COMPOSITE = 1,
  ZYR_EVALUATED = 2,  // curves and surfaces, which the host evaluates
};

enum type_HXL : int {
  NEANT = 0,  // never solved
  M2D = 1,    // never solved
  M3D = 2,
  EXTERN = 3,  // solved by the host: see externpaq
};

// The status of a constraint after a solve.
enum ZYR_dim_status : int {
  ZYR_OVER_DEFINED = 0,    // in conflict: one constraint of several can't be satisfied
  ZYR_NOT_CONSISTENT = 1,  // unsatisfied
  ZYR_NOT_CHANGED = 2,     // between fixed elements
  ZYR_NOTHING_TO_REPORT = -9,
};

enum ZYR_CONTINUE_SOLVE : int {
  ZYR_GO_ON = 0,
  ZYR_STOP = 1,  // the packages above are not solved
};

// The required alignment of two directions.
enum ZYR_ALIGNED : int {
  ZYR_ALIGNMENT_NOT_SPECIFIED = 0,
  ZYR_ALIGN = 1,
  ZYR_ANTI_ALIGN = 2,
};

// The required orientation of two surfaces that touch: aligned surfaces lie on the same side of the contact.
enum ZYR_orientation_cst : int {
  ZYR_ORIENTATION_ANTI_ALIGNED = -1,
  ZYR_ORIENTATION_NOT_SPECIFIED = 0,
  ZYR_ORIENTATION_ALIGNED = 1,
  ZYR_ANY_ORIENTATION = 2,
};

enum ZYR_HALF_SPACE : int {
  ZYR_BEHIND = -1,
  ZYR_HALF_SPACE_NOT_SPECIFIED = 0,
  ZYR_IN_FRONT = 1,  // on the side of the normal
};

// See eng_n::manage_fix.
enum ZYR_type_life : int {
  ZYR_MAKE = 1,
  ZYR_END = 2,
};

// The result of eng_s::analyzedof2, and the kind of each freedom.
enum ZYRSolverDoF : int {
  ZYR_FREEDOMS_ANSWERED = -3,
  ZYR_FREEDOMS_NOT_EVALUATED = -2,
  ZYR_FREEDOMS_UNKNOWN = -1,
};

enum ZYRSolverDofStatus : int {
  ZYR_FREEDOM_NOT_USED = 1,
  ZYR_FREEDOM_FIXED = 2,
  ZYR_FREEDOM_FREE = 3,
  ZYR_FREEDOM_FOR_AN_INSTANT = 4,  // only an infinitesimal motion
  ZYR_FREEDOM_FIXED_ALONG_NORMAL = 5,
  ZYR_FREEDOM_IN_PLANE = 6,
};

// The packed definition of an element has at most 9 doubles:
//
//   point 3          x, y, z
//   line, plane 6    point, unit direction or normal
//   axis system 9    origin, first and second direction
//   circle 7         centre, axis, radius
//   cylinder 7       a point of the axis, axis, radius
//   sphere 4         centre, radius
//   cone 7           apex, axis, half angle
//   curve 2          first and last parameter
//   swept surface 7  first and last parameter of the profile, limits along the sweep, direction
//   surface 4        first and last u, first and last v

// --- The root: tolerances, registries and the motion of the hand. One for each model ---

class HXL3_API eng_a {
 public:
  // translate 1: cylinders and spheres are solved as their axes and centres. 0: they are solved as surfaces,
  // from then on in the whole process.
  eng_a(double tolerance, double size, int translate);
  virtual ~eng_a();
  eng_a(const eng_a&) = delete;
  eng_a& operator=(const eng_a&) = delete;

  void settol(double tolerance, double size);
  void gettol(double& tolerance, double& size);

  // Finds the registered element of a host object: see eng_e::push. `kind` is the required kind, or
  // ZYR_NO_ELEMENT for any kind; it returns the kind that was found.
  eng_n* knows_as(void* app, ZYR_type_elem& kind);
  eng_c** knows_as_cst(void* app, int& n);  // the registered constraints of a host object
  // All registered elements and constraints; lent.
  void getinfo(int& n_elements, eng_n**& elements, int& n_constraints, eng_c**& constraints);
  eng_n* numberednode(int number);  // the element with this number in traces

  // The direct element of the package that contains the given one; null when that is itself a direct element.
  eng_s* le_sous_paquet_de(eng_n* element, eng_s* package);

  // The motion of the user's hand (the mouse) in a drag. The returned matrices are new.
  void init_matrices();  // begins a drag
  // The motion of the hand since the last step, in model coordinates; null ends the drag. The steps
  // accumulate from the start of the drag. A part that the constraints have held back therefore catches up
  // with the hand as soon as they allow it, and a rotation is about the hand, not about the lagging part. A
  // step that is undone because of a clash (EngineBasicClash) isn't accumulated.
  void set_matrice_draggante(double* step);
  double* matrice_draggante();                  // the accumulated motion
  double* cur_matrice_draggante();              // the last step
  int type_de_la_matrice(double (*matrix)[4]);  // 1 for a pure translation

  // Splits the user's constraint on a cone, circle, sphere or axis system into n constraints between simple
  // elements. For each of the n pairs, the host creates an eng_d with the flag as its code, and sets the
  // user's kind with set_UserType(). It passes the copies of cones to the first eng_d (set_extracone1,
  // set_extracone2), and all of them to eng_s::manage_cones(). Before it deletes them, it calls
  // eng_s::restore_cones(). The values of the constraints are already right. t1 and t2 are the declared kinds
  // of the ends, or ZYR_NO_ELEMENT. `flags` has room for 3 values, `pairs` for 6 elements.
  void traitement(void* app, ZYR_type_cst type, eng_n* e1, eng_n* e2, ZYR_type_elem t1, ZYR_type_elem t2,
                  eng_n*& copy1, eng_n*& copy2, int& n, eng_n** pairs, int* flags);

  void set_dofm(int mode);  // stored for the host
  int in_dofm();

  int trace_file();  // 1 when traces are on
  void trace_file(const char* a, const char* b);
  void indent(int steps);
  void trace_matrice(int n, double* matrix, const char* title, eng_n* element, void* app);

  // The value of a distance or angle between two elements at their present positions.
  double calcul_dim_value(ZYR_type_cst type, eng_n* e1, eng_n* e2);
  // The points where the common normal of two elements meets them, first those of e1; a cylinder or sphere
  // has two. Returns their number. It is negative when only e1 has two points, and when only e2 is a plane.
  int characteristic_points(eng_n* e1, eng_n* e2, double* a, double* b, double* c, double* d);
  // The half space of an end in which the other end lies, for the elements that the user has selected.
  ZYR_HALF_SPACE get_space(eng_d* dimension, eng_n* element);
  // The same for the axes and centres that the solver receives.
  ZYR_HALF_SPACE get_space_hxl(eng_d* dimension, eng_n* element);

  // Planes and lines that are tangent to a cone, each as a point and a direction. `near` is on the side of
  // the given point, `far` on the opposite side.
  void possible_constructions_from_cone_and_point(double* cone, double* point, double* near_plane,
                                                  double* meridian_plane, double* near_line,
                                                  double* far_plane, double* far_line);
  void cone_construction_elems_from_point(int orientation, int half_space, double value, double* cone,
                                          double* point, double* tangent, double* meridian,
                                          double* generator);
  void cone_construction_elems_from_line(int orientation, int half_space, double value, double* cone,
                                         double* line, double* tangent, double* meridian, double* generator);
  void cone_construction_elems_from_plane(int orientation, int half_space, double value, double* cone,
                                          double* plane, double* tangent, double* meridian,
                                          double* generator);
  void cone_construction_elems_from_cone(int orientation, int half_space, double value, double* cone,
                                         double* other, double* tangent, double* meridian, double* generator);

  // Lists of the objects of this model. Constructors and destructors of elements and constraints update them.
  void add_root(eng_n* element);
  void rem_root(eng_n* element);
  void pushg(eng_n* element);
  void pullg(eng_n* element);
  void pushd(eng_c* constraint);
  void pulld(eng_c* constraint);
  void add(void* app);
  void substract(void* app);

  // The host objects that have already been moved in this drag step: each is moved only once.
  void new_current_transformation();
  void current_transformation(void* app);
  int already_currently_transformed(void* app);

  struct root_data;  // private data of the library; so are the other structures of this kind below
  root_data* const as_root;
};

// --- Base class of elements and constraints ---

// Binary compatibility: virtual functions keep their slots, so new ones are added at the end of a class. Of
// several overloads, the one with the later slot is declared first.

class HXL3_API eng_e {
 public:
  explicit eng_e(void* app);
  eng_e(const eng_e&) = delete;
  eng_e& operator=(const eng_e&) = delete;

  virtual void* getAPP();           // the host object
  virtual void* getAPP(int piece);  // the host object of one piece; only chains of curves have several
  virtual int nAPP();
  virtual void setAPP(void* app);
  virtual void push() = 0;  // registers it in the root: see eng_a::knows_as
  virtual void pull() = 0;
  virtual ~eng_e();

  void* getZYRI();  // a second pointer of the host
  void setZYRI(void* pointer, int enter);

 private:
  void* app_;
  void* second_app_ = nullptr;
};

// --- Elements ---

class HXL3_API eng_n : public eng_e {
 public:
  explicit eng_n(void* app);

  void push() override;
  void pull() override;
  ~eng_n() override;

  virtual ZYR_type_elem identify();
  virtual int de_type_s();  // 1 for packages and composites
  virtual int degre();      // point 1, line 3, plane and package 5, curve 2, surface 4
  virtual ZYR_class_elem class_elem();
  virtual ZYR_type_elem type_viewforhxl();  // the kind that the solver receives
  virtual void resetnode();                 // removes its node from the solver of the package above
  virtual void resetlocation();             // measures the dimensions on it that have no value yet
  // ZYR_MAKE fixes it by a constraint of this priority, which a solve may release; ZYR_END deletes that
  // constraint.
  virtual void manage_fix(ZYR_type_life life, int priority);
  virtual void rivet(eng_f* fix);
  virtual eng_f* rivet();              // its fix constraint
  virtual double angle();              // half angle of a cone
  virtual double radius();             // of a circle, cylinder or sphere
  virtual eng_n* dup(double* offset);  // a copy without host object; only planes use the offset
  virtual int de_type_extra();         // 0
  virtual int de_type_extern();        // 1: the host provides its position: see EngineReadLocation
  // mode 0: the cylinder or sphere to which this axis or centre belongs; 1: the composite to which this part
  // belongs; 3: as 0, unless the constraint refers to the axis or centre itself. Otherwise this element.
  virtual eng_n* user(int mode, eng_d* dimension);
  virtual int de_type_extra_cone();   // 1 for copies of cones
  virtual void setfixapp(void* app);  // the host object of its fix constraint
  virtual void* getfixapp();
  virtual int fixabsolute(int fixed);  // 1: fixed in the solves of all packages above; 0: no longer
  virtual int fixabsolute();
  virtual void maj_and_apply(double (*matrix)[4]);  // moves it and calls EngineTransform
  virtual void reset_mat_data();                    // discards the motion of the drag step
  virtual void maj_and_apply_delayed();             // applies the motion of the drag step
  virtual void delayed(double (*matrix)[4]);        // stores a motion until the drag step has succeeded
  virtual void mise_a_jour(double (*matrix)[4]);    // moves it, without EngineTransform
  virtual int has_been_really_dragged();            // 1 while it stores a motion
  virtual void setbmat(double* definition);         // sets the packed definition
  virtual int getbmat(double* definition);          // reads the packed definition and returns its length
  virtual void transform(double (*matrix)[4]);      // calls EngineTransform
  virtual void setextern(int is_extern);            // see de_type_extern
  virtual void setMAXn(int number);  // packages: raises the largest number of the elements below
  virtual int getMAXn();             // packages: the largest number below; others: their own
  // With null: returns the owner. With a package: makes it the owner. With the element itself: removes the
  // owner. Throws a ZYRInputError for a package below this one.
  virtual eng_s* getinv(eng_s* owner);
  virtual eng_s** getlist_inv(int& n);  // all packages above, nearest first
  // The constraints that join it to earlier steps of a sequential package, and the packages at their other
  // ends.
  virtual eng_c** getlist_cst_if_seq(int& n, eng_s**& packages);
  virtual eng_c** getlist_cst(int& n);      // the constraints on it in the packages above
  virtual eng_c** getlist_ref_cst(int& n);  // the registered constraints on it
  virtual int is_temporary();               // 0; kept for compatibility
  // Writes the tree of a package to the trace file. Call it with level 0, count 0 and null.
  virtual void trace(int level, int& count, int* last_child);
  virtual eng_n* numberednode(int number);  // the element with this number: itself or one below
  virtual void type_for_trace(char* text, ZYR_type_elem& type);
  virtual eng_n* for_trace();               // the element that traces show instead of it
  virtual void type_into_char(char* text);  // writes two characters without a terminating zero
  // Its step in a sequential package. grow 1: later steps are renumbered.
  virtual void set_order(int order, int grow);
  virtual int get_order();
  virtual void setg(void* solver, void* node);  // records its node in a solver
  virtual void* getg(void* solver);
  virtual void cumul(double* matrix);        // accumulates a motion; curves and surfaces only
  virtual double* cumul();                   // the accumulated motion since its construction, as a new matrix
  virtual int nC1();                         // number of joins of a chain
  virtual double C1(int i);                  // chain parameter of a join
  virtual int sC1(int i);                    // 1, or -1 for a piece that is traversed backwards
  virtual void getmat(double (*matrix)[4]);  // the rotation of the drag step
  virtual void move(double (*matrix)[4]);    // changes its definition only
  // Tells the engine that the host has moved it. The next solve restores the constraints on it.
  virtual void move_opt(double (*matrix)[4]);
  // Packages: 1 when `element` lies below; others: 1 for the element itself.
  virtual int est_un_ancetre_de(eng_n* element);
  virtual int delta(eng_n* other, int flag);       // 0 when both are equal within the tolerances
  virtual int isuptodate(int& n, eng_d**& stale);  // 0 when dimensions in it aren't satisfied; lists them
  virtual int is_a_eng_cd();                       // 1 for composites
  virtual int is_fixed_in_HXL();                   // whether it is fixed in the solver
  virtual int is_specified_fixed();
  virtual void fix_in_HXL();
  virtual void unfix_in_HXL();
  virtual void specify_fix();  // the next solve fixes it
  virtual void specify_unfix();
  virtual void set_uptodate_in_HXL();  // applies specify_fix or specify_unfix immediately
  virtual int use_only_one_line();     // 1 when traces show it in one line
  // Point and derivatives of a surface at (u, v), or of a curve at t. Null outputs are skipped.
  virtual int evaluator2(double* p, double* du, double* dv, double* duu, double* duv, double* dvv, double u,
                         double v);
  virtual int evaluator1(double* p, double* d1, double* d2, double t);
  // The point, line or plane by which a constraint on this curve or surface is checked, at the given
  // parameters.
  virtual void equivaut(ZYR_type_elem other, double* parameters, ZYR_type_cst& type, ZYR_type_elem& kind,
                        vector_3D& point, vector_3D& direction);
  virtual int evaluator_onlyp(double* p, double* parameters);

  int getnumero();
  void setnumero(int number);
  void setMAXnfat(int number);

 protected:
  virtual void fix(int state);  // 0 free, 1 to be fixed, 2 fixed, 3 to be released
  virtual int fix();
  virtual void switch_fix_in_HXL();

 public:
  struct element_data;
  element_data* const as_element;
};

class HXL3_API eng_pt : public eng_n {
 public:
  eng_pt(void* app, double* point);  // null: see EngineReadLocation
  ~eng_pt() override;
  vector_3D value();

  ZYR_type_elem identify() override;
  int degre() override;
  eng_n* dup(double* offset) override;
  int de_type_extern() override;
  void setbmat(double* definition) override;
  int getbmat(double* definition) override;
  void setextern(int is_extern) override;
  void type_into_char(char* text) override;
  void move(double (*matrix)[4]) override;

 private:
  vector_3D point_;
  int is_extern_;
};

class HXL3_API eng_ln : public eng_n {
 public:
  eng_ln(void* app, double* point, double* direction);
  ~eng_ln() override;
  vector_3D base_point();
  vector_3D direction();

  ZYR_type_elem identify() override;
  int degre() override;
  eng_n* dup(double* offset) override;
  int de_type_extern() override;
  void setbmat(double* definition) override;
  int getbmat(double* definition) override;
  void setextern(int is_extern) override;
  void type_into_char(char* text) override;
  void move(double (*matrix)[4]) override;

  // The angles that are measured about this line.
  virtual eng_d** is_hinge_of(int& n);  // lent
  virtual void add_hinge(eng_d* angle);
  virtual void remove_hinge(eng_d* angle);

 private:
  vector_3D point_;
  vector_3D direction_;
  int is_extern_;
};

class HXL3_API eng_pl : public eng_n {
 public:
  eng_pl(void* app, double* point, double* normal);
  ~eng_pl() override;
  vector_3D base_point();
  vector_3D normal();

  ZYR_type_elem identify() override;
  int degre() override;
  eng_n* dup(double* offset) override;  // offset: a distance and the direction in which the copy is moved
  int de_type_extern() override;
  void setbmat(double* definition) override;
  int getbmat(double* definition) override;
  void setextern(int is_extern) override;
  void type_into_char(char* text) override;
  void move(double (*matrix)[4]) override;

 private:
  vector_3D point_;
  vector_3D normal_;
  int is_extern_;
};

// Curves and surfaces. The host evaluates them: see EngineCurveEval and EngineSurfaceEval.

class HXL3_API eng_cu : public eng_n {
 public:
  // owner: the swept surface of which it is the profile, or null.
  eng_cu(void* app, double t1, double t2, eng_n* owner);
  ~eng_cu() override;

  ZYR_type_elem identify() override;
  int degre() override;
  ZYR_class_elem class_elem() override;
  void setbmat(double* definition) override;
  int getbmat(double* definition) override;
  void type_into_char(char* text) override;
  void move(double (*matrix)[4]) override;
  int use_only_one_line() override;
  int evaluator1(double* p, double* d1, double* d2, double t) override;
  void equivaut(ZYR_type_elem other, double* parameters, ZYR_type_cst& type, ZYR_type_elem& kind,
                vector_3D& point, vector_3D& direction) override;
  int evaluator_onlyp(double* p, double* parameters) override;

  virtual fichier_points* getfp();  // the evaluations that were recorded
  virtual void set_point(double t, double* p, double* d1, double* d2);

  struct curve_data;
  curve_data* const as_curve;
};

class HXL3_API eng_mc : public eng_cu {  // a chain of curves, joined end to end
 public:
  // Piece i is traversed from t1[i] to t2[i], where t2 may be less. `kinds` has 1 for straight pieces and 0
  // for curved ones, or is null.
  eng_mc(void* app, int n, void** curves, double* t1, double* t2, int* kinds);
  ~eng_mc() override;

  using eng_cu::getAPP;
  void* getAPP(int piece) override;
  int nAPP() override;
  int getbmat(double* definition) override;
  void type_into_char(char* text) override;
  int nC1() override;
  double C1(int i) override;
  int sC1(int i) override;
  void move(double (*matrix)[4]) override;
  int evaluator1(double* p, double* d1, double* d2, double t) override;

  using eng_cu::setAPP;
  virtual void setAPP(void* app, int piece);
  virtual eng_cu* getcrv(int piece);
};

// The surface that a curve sweeps along a direction, from a to b. Constraints may also end beyond a and b.
class HXL3_API eng_ex : public eng_n {
 public:
  eng_ex(void* app, void* curve, double t1, double t2, double a, double b, double* direction);
  ~eng_ex() override;

  ZYR_type_elem identify() override;
  int degre() override;
  ZYR_class_elem class_elem() override;
  void mise_a_jour(double (*matrix)[4]) override;
  void setbmat(double* definition) override;
  int getbmat(double* definition) override;
  void type_into_char(char* text) override;
  void move(double (*matrix)[4]) override;
  int use_only_one_line() override;
  int evaluator2(double* p, double* du, double* dv, double* duu, double* duv, double* dvv, double u,
                 double v) override;
  int evaluator1(double* p, double* d1, double* d2, double t) override;
  void equivaut(ZYR_type_elem other, double* parameters, ZYR_type_cst& type, ZYR_type_elem& kind,
                vector_3D& point, vector_3D& direction) override;
  int evaluator_onlyp(double* p, double* parameters) override;

  virtual eng_cu* getcrv();
  virtual void* getAPPcrv();

  struct sweep_data;
  sweep_data* const as_sweep;
};

class HXL3_API eng_me : public eng_ex {  // the surface that a chain of curves sweeps
 public:
  eng_me(void* app, int n, void** apps, void** curves, double* t1, double* t2, double a, double b,
         double* direction);
  ~eng_me() override;

  using eng_ex::getAPP;
  void* getAPP(int piece) override;
  int nAPP() override;
  int getbmat(double* definition) override;
  void type_into_char(char* text) override;
  int nC1() override;
  double C1(int i) override;
  int sC1(int i) override;
  void move(double (*matrix)[4]) override;
  int evaluator1(double* p, double* d1, double* d2, double t) override;

  using eng_ex::setAPP;
  virtual void setAPP(void* app, int piece);
  using eng_ex::getcrv;  // in this order for the slots
  virtual eng_cu* getcrv(int piece);
};

class HXL3_API eng_su : public eng_n {
 public:
  eng_su(void* app, double u1, double u2, double v1, double v2);
  ~eng_su() override;

  ZYR_type_elem identify() override;
  int degre() override;
  ZYR_class_elem class_elem() override;
  int getbmat(double* definition) override;
  void type_into_char(char* text) override;
  void move(double (*matrix)[4]) override;
  int use_only_one_line() override;
  int evaluator2(double* p, double* du, double* dv, double* duu, double* duv, double* dvv, double u,
                 double v) override;
  void equivaut(ZYR_type_elem other, double* parameters, ZYR_type_cst& type, ZYR_type_elem& kind,
                vector_3D& point, vector_3D& direction) override;
  int evaluator_onlyp(double* p, double* parameters) override;

  virtual fichier_points* getfp();
  virtual void set_point(double u, double v, double* p, double* du, double* dv, double* duu, double* duv,
                         double* dvv);

  struct surface_data;
  surface_data* const as_surface;
};

// --- Packages: elements that are solved together, and move as one rigid body in the package above ---

class HXL3_API eng_s : public eng_n {
 public:
  eng_s();
  eng_s(void* app, type_HXL kind, eng_n** elements, int n);
  ~eng_s() override;

  // Solves the packages below, then this one. Returns a new package with all leaf elements below, which the
  // host deletes; null when there are none or the solve was stopped. `stop` is 1 when EngineDimStatus or
  // EngineIgnoredDim has returned ZYR_STOP.
  //
  // Fixed elements: see specify_fix(), manage_fix() and fixabsolute().
  //
  // Dragging: call eng_a::init_matrices(), setPAQUET_A_DRAGGER() and setELEM_A_DRAGGER(). For each step, call
  // eng_a::set_matrice_draggante() or setRAY_POUR_DRAGGING(), then solve(); ignore `stop`. At the end, call
  // remise_a_jour(1) and setPAQUET_A_DRAGGER(nullptr). Until then, the package isn't solved otherwise.
  eng_s* solve(int& stop);
  void solvecourant(int& stop);         // solves this package only
  void remise_a_jour(int end_of_drag);  // 1: ends a drag; 0: same as annuler()

  // mode 1 inserts an element at a position from 1, or appends it; mode 0 removes it. Throws a ZYRInputError
  // when the package would contain itself.
  void defgeom(int mode, eng_n* element, int position);
  void defcst(int mode, int n, eng_c** list);  // mode 1 adds constraints, any other mode removes them
  // multiple 1: adds them as a group, of which a solve releases all or none.
  void defcst(int mode, int n, eng_d** list, int multiple);

  int nelem();                                                      // number of elements
  int lecture_composant(eng_n**& elements, ZYR_type_elem*& kinds);  // the elements and their kinds
  int lecture_tabelem(eng_n**& elements);                           // the elements; lent
  int lecture_cst(eng_c**& list, int copy);                         // the constraints; lent unless copy is 1
  int lecture_cst(eng_d**& list);                                   // the dimensions

  // Chooses the solver; to be called before the first constraint is added. 2 or more: the alternative
  // back-end. Without one, defcst() throws a ZYRInputError until set_version(1) is called. Less than 2: the
  // back-end if there is one, which then also tries its relaxation mode; otherwise the built-in solver.
  void set_version(int version);

  // For a host that controls the solve itself:
  void evaluation(int mode);  // one evaluation without checks; 2: in relaxation mode
  // The constraints that the last evaluation has left unsatisfied, and those that conflict with them.
  int analyse(int& n, ZYR_dim_status*& statuses, eng_c**& constraints);

  // Takes the result of analyse() and applies the next change that may help: distances from planes are
  // converted to coincidences. If setMODE_SOLVE allows releasing constraints, then values are made rigid, and
  // then the least important constraint is released. Returns 1 when something was changed; otherwise
  // `give_up` is 1.
  int modification(int& give_up, int& n, ZYR_dim_status*& statuses, eng_c**& constraints);
  int reinjection();  // solves again with the released constraints; 1 when one is satisfied now
  void annuler();     // undoes all changes of modification(); solve() undoes the conversions
  void annule_all_rigid_dimensions();  // undoes only the rigid values

  // The remaining degrees of freedom of a package below; unknown when no constraint ends on it. A rotation is
  // given by a point of its axis and a direction, a translation by its direction, or by the normal of the
  // plane in which the package can move. Instant freedoms exist only for infinitesimal motions.
  ZYRSolverDoF analyzedof2(eng_s* body, int& lasting_rotations, int& instant_rotations,
                           int& lasting_translations, int& instant_translations,
                           ZYRSolverDofStatus& point_1_status, double* point_1,
                           ZYRSolverDofStatus& axis_1_status, double* axis_1,
                           ZYRSolverDofStatus& point_2_status, double* point_2,
                           ZYRSolverDofStatus& axis_2_status, double* axis_2,
                           ZYRSolverDofStatus& translation_1_status, double* translation_1,
                           ZYRSolverDofStatus& translation_2_status, double* translation_2);

  // Only with the alternative back-end.
  void isormakeredundant(eng_c* constraint, int& is_redundant, int& n1, eng_c**& list1, int& n2,
                         eng_c**& list2);
  int GetModelSize(double& size);

  eng_d* associatedconstraint(ZYR_type_cst type, eng_n* first, eng_n* second);  // null when there is none

  // Adds the constraints of eng_a::traitement. Returns 0 when none of them is on a cone: the host then adds
  // them with defcst().
  int manage_cones(eng_d** list, int n);
  int restore_cones(eng_d** list, int n);

  // Makes a sub-assembly flexible: moves the elements of the package `below`, its constraints and the
  // constraints on them to `target`. With this package as the target, the parts of the sub-assembly move
  // individually from then on. The host may delete the empty package. Its fix constraint is deleted; its
  // former parts may be fixed again. Throws a ZYRInputError when `target` is `below` or lies in it.
  void migrate_cst_and_geom(eng_s* target, eng_s* below);
  // Takes over an element, or the elements of a package without its constraints. own 1: this package becomes
  // their owner. delete_it 1: deletes the other package. Throws a ZYRInputError when this package lies in it.
  void merge_g(int delete_it, int own, eng_n* element);

  void put_p3D2D(eng_pl* plane);  // stored for the host
  eng_pl* get_p3D2D();
  double sumblocmaths();  // the sum of the definitions of all constrained elements
  void majinv();          // removes the owner of all its elements
  void check(int mode);   // 1: trace files are named after the solver of this package; -1: after none

  ZYR_type_elem identify() override;
  int de_type_s() override;
  int degre() override;
  void resetnode() override;
  int de_type_extra() override;
  int de_type_extern() override;
  int de_type_extra_cone() override;
  void mise_a_jour(double (*matrix)[4]) override;
  void transform(double (*matrix)[4]) override;
  void setMAXn(int number) override;
  int getMAXn() override;
  eng_c** getlist_cst(int& n) override;
  int is_temporary() override;
  void trace(int level, int& count, int* last_child) override;
  eng_n* numberednode(int number) override;
  void move(double (*matrix)[4]) override;
  int est_un_ancetre_de(eng_n* element) override;
  int delta(eng_n* other, int flag) override;
  void fix_in_HXL() override;
  void unfix_in_HXL() override;

  virtual eng_s* lecture_des_feuilles();  // a new package of all leaf elements below
  virtual void defcriteria(int mode, int n, criteria** records);
  // In a sequential package, each element is placed against the elements of earlier steps, which stay.
  // solve() solves only the packages below its first element: the host solves the others itself. An element
  // that is added later needs a step too: see set_order().
  virtual int is_sequential();  // number of steps; 0 when all elements are solved simultaneously
  // 0: each element becomes a step, in the order of the table. A sequential package stays sequential.
  virtual void set_sequential(int steps);
  virtual int de_type_extra1();
  virtual void intercaler_paqtmp(eng_stmp* wrapper, g_node* node);  // without effect, like the next one
  virtual void elimine_paqtmp(eng_stmp* wrapper, int index);
  virtual g_node* getnode();                          // its node in the solver of the package above
  virtual void putnode(void* solver, type_HXL kind);  // creates this node
  int isuptodate(int& n, eng_d**& stale) override;
  virtual int isuptodate();                // 1 while the last solve is valid
  virtual int allcst_uptodate();           // 1 when all its dimensions are satisfied
  virtual void setuptodate(int is_valid);  // 0: it has to be solved again, with all packages above
  virtual int solved_by();  // 0 no solver yet, 1 the built-in solver, 2 the alternative back-end

  // Called by the engine.
  void addcst(eng_c* constraint, int mode);
  void activecst(eng_c* constraint, int mode, int step);
  int solve_optimize();
  void get_its_egrms(int& n, eng_n**& elements, g_node**& nodes);
  g_node* getnode_in_DSP(eng_n* element);
  g_node* getmot(void*& solver, type_HXL& kind);
  int eventually_convert_distances();
  void eventually_reset_distances();
  void increment_order_if_superieur_a(int order);
  void trace_mov(eng_n* element, double (*matrix)[4]);

 protected:
  void switch_fix_in_HXL() override;

 public:
  struct package_data;
  package_data* const as_package;
};

// Solved by the host: see EngineExternSolve. The packages above follow the positions that EngineReadLocation
// provides. When the host changes elements with setbmat(), it calls setuptodate(0).
class HXL3_API externpaq : public eng_s {
 public:
  externpaq();
  externpaq(void* app, void*, eng_n** elements, int n, eng_n**, int);  // unnamed parameters are ignored
  ~externpaq() override;
  int de_type_extern() override;
};

// --- Composites: small packages that represent one geometry ---

class HXL3_API eng_cd : public eng_s {
 public:
  explicit eng_cd(void* app);
  ~eng_cd() override;

  ZYR_class_elem class_elem() override;
  void trace(int level, int& count, int* last_child) override;
  int is_a_eng_cd() override;

  virtual void agglomere(int n, eng_n** elements);  // adds its parts, which it owns
  virtual eng_n* get_elem(int i);                   // a part, from 0
  virtual int is_hidden(eng_d* dimension);          // 1 when this constraint refers to the parts themselves
  virtual void hide();  // constraints with cones and circles refer to its parts from then on

 private:
  int is_hidden_ = 0;
};

// An axis system: its origin, and three lines through it. Constraints have to end on these: get_elem(0) to
// get_elem(3).
class HXL3_API eng_ax : public eng_cd {
 public:
  eng_ax(void* app, double* origin, double* d1, double* d2);
  ~eng_ax() override;
  ZYR_type_elem identify() override;
  void setbmat(double* definition) override;
  int getbmat(double* definition) override;
  void type_into_char(char* text) override;
};

// A circle: its plane and its axis. Constraints have to end on these: get_elem(0) and get_elem(1).
class HXL3_API eng_ci : public eng_cd {
 public:
  eng_ci(void* app, double* centre, double* normal, double radius);
  ~eng_ci() override;
  ZYR_type_elem identify() override;
  double radius() override;
  int getbmat(double* definition) override;
  void type_into_char(char* text) override;

 private:
  double radius_;
};

// A cylinder: its axis. Two cylinders or spheres coincide only if their radii are equal. To place a bolt in a
// larger hole, make their axes coincide, as two eng_ln. A line that lies on a cylinder also needs a
// parallelism with it.
class HXL3_API eng_cy : public eng_cd {
 public:
  eng_cy(void* app, double* point, double* axis, double radius);
  ~eng_cy() override;
  ZYR_type_elem identify() override;
  double radius() override;
  eng_n* dup(double* offset) override;
  void setbmat(double* definition) override;
  int getbmat(double* definition) override;
  void type_into_char(char* text) override;

 private:
  double radius_;
};

class HXL3_API eng_sp : public eng_cd {  // a sphere: its centre
 public:
  eng_sp(void* app, double* centre, double radius);
  ~eng_sp() override;
  ZYR_type_elem identify() override;
  double radius() override;
  eng_n* dup(double* offset) override;
  void setbmat(double* definition) override;
  int getbmat(double* definition) override;
  void type_into_char(char* text) override;

 private:
  double radius_;
};

// A cone: its apex, its axis, and the plane through the apex normal to the axis.
class HXL3_API eng_cn : public eng_cd {
 public:
  eng_cn(void* app, double* apex, double* axis, double half_angle);
  eng_cn();
  ~eng_cn() override;
  ZYR_type_elem identify() override;
  double angle() override;
  int de_type_extra_cone() override;
  void setbmat(double* definition) override;
  int getbmat(double* definition) override;
  void type_into_char(char* text) override;

  // The tangent plane and the generator that face the other element, and the meridian plane: the plane
  // through the axis and the generator.
  void get_construction_elements(eng_n* other, int orientation, int half_space, double value, double* tangent,
                                 double* meridian, double* generator);

 private:
  double half_angle_;
};

// --- Constraints ---

class HXL3_API eng_c : public eng_e {
 public:
  eng_c(void* app, int host_code);
  void push() override;
  void pull() override;
  ~eng_c() override;

  virtual ZYR_type_cst type();  // its own kind
  // The kind that the user has requested. Checks use it. The host sets it when one constraint of the user is
  // split into several; otherwise it is type().
  virtual ZYR_type_cst get_UserType();
  virtual void set_UserType(ZYR_type_cst type);
  virtual g_node* reference_activement(eng_n* element) = 0;  // the node of this end in the solver, or null
  // The user's kind and both ends.
  virtual void lread(ZYR_type_cst& type, eng_n*& first, eng_n*& second) = 0;
  // The node of the constraint, both ends as the user knows them, and their nodes.
  virtual void noeuds(d_node*& node, eng_n*& first, eng_n*& second, g_node*& first_node,
                      g_node*& second_node) = 0;
  virtual int de_type_extradimcone();      // 1 for dimensions on copies of cones
  virtual int de_type_extra1();            // 1 for a distance that was converted to a coincidence
  virtual int de_type_eng_md();            // 1 for groups
  virtual int non_de_type_fixe();          // 1 for dimensions, 0 for fix constraints
  virtual void resetdsp();                 // removes the reference to its package
  virtual void resetnoeud(int which) = 0;  // removes a node: 1 first end, 2 second end, 3 the constraint
  virtual void refresh(int full);          // updates the copies of cones before a solve
  virtual eng_d* get_duplique();           // the constraint that this one replaces in the solver
  virtual int is_activated_in_HXL();       // 1 while it takes part in evaluations
  // mode 1 adds it to the solver, -1 removes it. with_dimension 0: only the nodes of its ends are needed.
  virtual void active_in_HXL(int mode, void* solver, g_node* first, g_node* second, int with_dimension) = 0;
  // Replaces a distance from a plane by a coincidence with a parallel plane. Null when that is impossible.
  virtual eng_d* eventually_convert_into_coincidency();
  virtual ZYR_type_cst type_viewforhxl();  // the kind that the solver receives
  // The status after the last solve. Satisfied constraints that conflict with an unsatisfied one are
  // over-defined too; EngineDimStatus reports only the unsatisfied ones. "Not changed": both ends are fixed.
  virtual ZYR_dim_status get_status() = 0;
  // In a conflict, the constraint with the greatest number is released first; 0 is never released. With equal
  // numbers, a fix constraint is released first, then an unsatisfied one, then the one that was changed last.
  // The default is 2.
  virtual int get_priority();
  virtual void set_priority(int priority);
  virtual void set_ignored();  // marks it as released by a solve
  virtual void unset_ignored();
  virtual int is_ignored();  // 1 until unset_ignored() is called
  virtual void inpaq(eng_s* package);
  virtual eng_s* inpaq();  // its package
  virtual eng_md* defined_with();
  virtual void defined_with(eng_md* group);  // the group to which it belongs
  virtual void logaction(const char* text);  // writes to the motion trace
  virtual int getid();                       // number in traces
  virtual void setid(int id);

  struct constraint_data;
  constraint_data* const as_constraint;
};

class HXL3_API eng_f : public eng_c {  // fixes an element, unless a solve releases it
 public:
  eng_f(void* app, eng_n* element);  // adds itself to the owner of the element
  ~eng_f() override;
  g_node* reference_activement(eng_n* element) override;
  void lread(ZYR_type_cst& type, eng_n*& first, eng_n*& second) override;
  void noeuds(d_node*& node, eng_n*& first, eng_n*& second, g_node*& first_node,
              g_node*& second_node) override;
  void resetnoeud(int which) override;
  void active_in_HXL(int mode, void* solver, g_node* first, g_node* second, int with_dimension) override;
  ZYR_dim_status get_status() override;
  void logaction(const char* text) override;

  virtual int was_forced();  // 1 when a solve has moved the element nevertheless
  virtual void is_forced();

 private:
  int was_forced_ = 0;
};

class HXL3_API eng_d : public eng_c {  // a constraint between two elements
 public:
  eng_d(void* app, int host_code, eng_n* first, eng_n* second);  // host_code: a ZYR_code_cst
  eng_d(ZYR_type_cst type, eng_n* first, eng_n* second, double value);
  ~eng_d() override;

  g_node* reference_activement(eng_n* element) override;
  void lread(ZYR_type_cst& type, eng_n*& first, eng_n*& second) override;
  void noeuds(d_node*& node, eng_n*& first, eng_n*& second, g_node*& first_node,
              g_node*& second_node) override;
  int non_de_type_fixe() override;
  void resetnoeud(int which) override;
  void refresh(int full) override;
  void active_in_HXL(int mode, void* solver, g_node* first, g_node* second, int with_dimension) override;
  eng_d* eventually_convert_into_coincidency() override;
  ZYR_type_cst type_viewforhxl() override;
  ZYR_dim_status get_status() override;
  eng_md* defined_with() override;
  void defined_with(eng_md* group) override;

  virtual void type_for_trace(char* text, ZYR_type_cst& type);
  virtual ZYR_type_cst UTexceptCone();  // the kind that is checked: the user's, except for cones and circles
  // The points where the common normal of the ends meets them: see eng_a::characteristic_points.
  virtual int characteristic_pts(double* a1, double* a2, double* b1, double* b2);
  // The target value: a length, or an angle in radians. A distance from a cylinder or sphere is that from its
  // surface, unlike the answer of EngineDimValue. Two cylinders or spheres count as one inside the other,
  // unless their orientation is specified as ZYR_ORIENTATION_ANTI_ALIGNED.
  virtual double value();
  virtual void value(double value);  // sets the target value
  // Sets the angle between the axes of two cones that touch.
  virtual void value(eng_cn* first, eng_cn* second);
  virtual double setvalue(double value);  // returns an angle reduced to one full turn; stores nothing
  // Converts a distance of surfaces to that of axes and centres.
  virtual double value_for_check(double value);
  // |(r1 - s1 r2) s2 + value|, with the radii of both ends.
  virtual double valuehxl(double value, int s1, int s2);
  // The configuration of two cones with a common apex; 9 when there is none. Returns 0 when the angle has its
  // target value, 1 without a configuration, else 2.
  virtual int get_ta3_oa(int& orientation, int& alignment);
  // Measures the constraint: its kind and target value, the measured value, whether the directions fit (ok),
  // and the point and direction of both ends with their kinds. special: an end is a cylinder, sphere, curve
  // or surface.
  virtual void read(int& code, double& value, double& measured, int& ok, vector_3D& p1, vector_3D& d1,
                    vector_3D& p2, vector_3D& d2, ZYR_type_elem& k1, ZYR_type_elem& k2, int& special);
  virtual void set_orientation(int orientation);
  virtual ZYR_orientation_cst get_orientation();
  virtual ZYR_ALIGNED get_aligned();
  virtual int de_type_extra();      // 0
  virtual eng_n* get_extracone1();  // the copy of the first cone: see eng_a::traitement
  virtual eng_n* get_extracone2();
  virtual void set_extracone1(eng_n* copy);
  virtual void set_extracone2(eng_n* copy);
  virtual int get_cb_info();              // alignment, half spaces and orientation as far as known, as digits
  virtual void set_align(int alignment);  // 1 aligned, -1 anti-aligned, 0 not specified
  // The axis about which an angle is measured; null for none. The angle runs from the first end to the
  // second, counter-clockwise when the axis points towards the viewer.
  virtual void set_hinge(eng_ln* line);
  virtual eng_ln* get_hinge();
  // The half space of an end (1 or 2) in which the other end lies: 1 in front, -1 behind, 0 not specified.
  // After a solve, set both half spaces and the alignment together.
  virtual void set_halfspace(int side, int end);
  // Returns 0 when the constraint is satisfied; 1 when the geometry doesn't fit, for example isn't parallel;
  // 2 when the directions are opposite; 3 or 4 when the value or half space is wrong (4: with a cylinder or
  // sphere). direction and side are 1, -1, or 9 when they don't matter.
  virtual int isnotchecked(double& value, double& measured, int& direction, int& side, int& converted);
  // Returns up to four candidate values of a distance or tangency with a cylinder, sphere or cone, with their
  // orientation and half space.
  virtual int possible_values(double* values, int* codes, int* sides);
  virtual int delta(eng_d* other);  // 0 for an equal constraint
  virtual int specified_value();    // 1 once a value was set or measured
  virtual int has_a_value();
  virtual int has_an_orientation();
  virtual int has_a_halfspace();
  virtual int has_an_alignment();
  virtual eng_d* get_sister(eng_d*& third);  // the other members of its group
  virtual void unset_leader();
  virtual int is_leader();           // 0 when another member leads its group
  virtual double* getpoon(int end);  // the parameters of an end (1 or 2) on a curve or surface
  virtual void setpoon(eng_n* element, double* t, double* u);
  virtual int anchorpoints(double* p1, double* p2);  // the points at these parameters

  // 1: its value is as binding as a parallelism or coincidence. A conflict in which no other value takes part
  // is over-defined, and not inconsistent.
  int get_rigidity();
  void set_rigidity(int is_rigid);

  struct dimension_data;
  dimension_data* const as_dimension;
};

// --- Callbacks of the host ---

// Each function registers the callback of its name; null removes it. All are optional.

// Moves a host object by a matrix, from its present position. If it throws, the object hasn't moved, and the
// next solve calls it again with the same motion. But a part whose elements are moved one by one remains
// deformed if some of them have moved before: setMODE_SOLVE(1) avoids that.
HXL3_API void EngineTransform(void (*function)(double (*matrix)[4], void* object));

// Receives the constraints that a solve has left unsatisfied. The arrays are lent. Constraints without a host
// object are never reported, here and in the next callback. Without this callback, the packages above aren't
// solved.
HXL3_API void EngineDimStatus(ZYR_CONTINUE_SOLVE (*function)(void* package, int& n, void**& dimensions,
                                                             ZYR_dim_status*& statuses));
// Receives the constraints that were released to satisfy the others: first the released ones, then `failed`
// constraints that conflict with them, then `others` (all remaining ones, with the setting NEW_DIAG). Without
// this callback, the packages above aren't solved.
HXL3_API void EngineIgnoredDim(ZYR_CONTINUE_SOLVE (*function)(void* package, int& n, void**& dimensions,
                                                              int failed, int others));

// The target value and the sides of a dimension. Without these callbacks, a dimension has the value that was
// set with eng_d::value(), and keeps the sides and alignment of the drawing. Faces have sides, edges don't: a
// part may move past an edge to which its distance is measured. Alignment, orientation and half space are
// requested when a dimension is added to its package; later, eng_d::set_align(), set_orientation() and
// set_halfspace() change them.
//
// When EngineDimValue would return another value than before, the host calls eng_s::setuptodate(0). For a
// distance from a cylinder or sphere, EngineDimValue returns the distance from its axis or centre.
HXL3_API void EngineDimValue(double (*function)(void* dimension));
HXL3_API void EngineAlignCst(ZYR_ALIGNED (*function)(void* dimension));
HXL3_API void EngineDimOrientation(ZYR_orientation_cst (*function)(void* dimension));
HXL3_API void EngineHalfSpace(ZYR_HALF_SPACE (*function)(void* dimension, void* element));
// The contact of two cones: 1 a common tangent plane, 2 also a common generator, 3 a common apex.
HXL3_API void EngineDimTangencyLevel(int (*function)(void* dimension));

// Point and derivatives of a curve or surface, at its position when its element was constructed. The engine
// applies the motions since then.
HXL3_API void EngineCurveEval(void (*function)(void* curve, double t, double* point, double* first,
                                               double* second));
HXL3_API void EngineSurfaceEval(void (*function)(void* surface, double u, double v, double* point, double* du,
                                                 double* dv, double* duu, double* duv, double* dvv));
// Finds the parameters where two objects are closest, and their distance; returns 0 when the host can't.
// object1 is a curve (one parameter) or surface (two); `second` is null when object2 is a point, line or
// plane. `degrees` is 10 * eng_n::degre() of the first element plus that of the second: 21 for a curve and a
// point. For a chain, the function is called for each piece.
HXL3_API void EngineInitParam(int (*function)(int degrees, double* first, double* second, void* object1,
                                              void* object2, double& distance));

// Provides the packed definition of an element that was constructed without one, before and after its package
// is solved. It is also called for an externpaq, where the definition has no effect.
HXL3_API void EngineReadLocation(void (*function)(void* object, double* definition));
// Solves an externpaq. The result is ignored.
HXL3_API void EngineExternSolve(int (*function)(void* package));
// Returns 1 when a moved object collides with another one: the drag step is then undone. The result of the
// call at the start of a drag is ignored.
HXL3_API void EngineBasicClash(int (*function)(int n_moved, void** moved, int n, void** all, int at_start));
HXL3_API void EngineEqualityTest(int (*function)(void* a, void* b));  // 1 when both are the same object

// Count references: an object of the engine refers to the host object from now on, or no longer.
HXL3_API void EngineReserveNode(void (*function)(void* object));
HXL3_API void EngineFreeLeaf(void (*function)(void* object));
HXL3_API void EngineFreeNode(void (*function)(void* package));
HXL3_API void EngineReserveConstraint(void (*function)(void* constraint));
HXL3_API void EngineFreeConstraint(void (*function)(void* constraint));

// Name for traces: at most 50 characters.
HXL3_API void EngineName(void (*function)(void* object, char* name));

// --- Global state ---

HXL3_API void setREFENGINE(eng_a* root);  // the current root; without one, most functions do nothing
HXL3_API eng_a* getREFENGINE();

// Selects the host objects that EngineTransform receives when a solve moves a package below the solved one:
//   0, the default: every element in it, at all levels; a composite counts as one element
//   1: the package. If it has no host object: the packages and composites directly in it
//   2: as 1, and a solve releases constraints in conflict until the others are satisfied
//   3: as 2, and in a package without host object also curves and surfaces
// Elements directly in the solved package are reported in every mode.
HXL3_API void setMODE_SOLVE(int mode);
HXL3_API int getMODE_SOLVE();

HXL3_API void setPAQUET_A_DRAGGER(eng_s* package);
HXL3_API eng_s* getPAQUET_A_DRAGGER();
HXL3_API void setELEM_A_DRAGGER(eng_n**& elements, int n);  // the array must stay valid
HXL3_API eng_n** getELEM_A_DRAGGER(int& n);
// Drags the first of these elements to a line of sight. It may be a point, line, plane, composite or package;
// an element of a package takes the package along. The point of the first step is where the user has picked
// the element.
HXL3_API void setRAY_POUR_DRAGGING(double* point, double* direction);
HXL3_API void getRAY_POUR_DRAGGING(double* point, double* direction);
// Stays fixed while its owner is solved; then the owner stays fixed in the package above, and so on.
HXL3_API void setPAQUET_A_FIXER(eng_s* package);
HXL3_API eng_s* getPAQUET_A_FIXER();
HXL3_API void setTOPO(int with_clashes);  // 1: drag steps call EngineBasicClash

HXL3_API void setMATLML(double* matrix);  // stored for the host, like the next one
HXL3_API double* getMATLML();
HXL3_API void setNBR_PLN(int n);
HXL3_API int getNBR_PLN();

// --- Settings ---

// Read from the environment when the library is loaded; null when the variable doesn't exist. The host may
// overwrite them. No folder is created for traces: on Linux, set TRACE_FILE or TRACE_DIR beside TRACE_ON.
extern HXL3_API char* TRACE_ON;       // SOLVER_TRACE_ON: writes traces; detailed ones if it begins with "mor"
extern HXL3_API char* TRACE_FILE;     // SOLVER_TRACE_FILE: the trace file
extern HXL3_API char* TRACE_DIR;      // SOLVER_TRACE_DIR: the folder for numbered trace files; default: QIRA
extern HXL3_API char* TRACE_QTR_OUT;  // WMK_QTR_OUT: a folder that takes precedence over both
extern HXL3_API char* TRACE_QTR_OUT1;    // QTR_LOG_NAME: the name of numbered trace files
extern HXL3_API char* TRACE_CONCATENE;   // SOLVER_OUT_CONC "yes": appends trees, with the host's names
extern HXL3_API char* SHOW_CD_AS_IS;     // SOLVER_CONE_OFF "yes": trees show the parts of composites
extern HXL3_API char* TRACE_LOG_SOLVER;  // TRACE_LOG_SOLVER: writes a line for each new solver
// SOLVER_HXL_ON: writes the journal hxl3.jou. "1..." also writes the model to hxldebug.xmt before each
// evaluation, "2..." after each. With a second character, these files are numbered; if it is 0, no journal is
// written.
extern HXL3_API char* TRACE_HXL;
extern HXL3_API char* NNF;       // SOLVER_ONLY_NUMBER: numbers every object when it is constructed
extern HXL3_API char* NEW_DIAG;  // NEW_DIAG: reports of released constraints list all other constraints too
extern HXL3_API char* SHPPO;  // SOLVER_HXL_PLUS_PLUS_OFF: a failed solve changes and releases no constraints
extern HXL3_API char* USE_HXL_CANONICS;  // SOLVER_CYL_AND_SPH_OF_HXL: see eng_a::eng_a
// PRECISE_CURVE: reuses evaluations only within 1e-10 of their parameter.
extern HXL3_API char* PRECISE_CURVE;
// ZYROptimized3DSolver: "0..." the built-in solver, otherwise the back-end.
extern HXL3_API char* SOLVER_FORCED;
extern HXL3_API char* PQV_MIGRATION_OFF;  // PQV_MIGRATION_OFF: uses the back-end only if ZYRUsePQV is set too

extern HXL3_API int USE_CYL_AND_SPH_OF_HXL;
extern HXL3_API eng_s* SET_A_LOGGER;  // a package whose evaluations are timed and motions traced
extern HXL3_API const char* QIRA;     // "E:/tmp"

#ifndef PI  // many hosts define a macro of this name
extern HXL3_API double PI;
#endif

// --- Vectors: three doubles. A line or plane is six: a point and a direction ---

HXL3_API void CopyVector(vector_3D& to, vector_3D from);
HXL3_API double Distance(vector_3D a, vector_3D b);
HXL3_API double norme1(double* vector);  // the length
HXL3_API double norme2(vector_3D vector);
HXL3_API void unit_vec(double length, double* vector);  // divides the vector by the length
HXL3_API void vectoriel(double* a, double* b, double* product);
// The normalised cross product, and its length before.
HXL3_API vector_3D Vectoriel(vector_3D& a, vector_3D b, double& length);
HXL3_API void triedre(vector_3D& x, vector_3D& y, vector_3D& z);  // completes z to a right-handed frame
HXL3_API double Angle3D(double* a, double* b);                    // 0 to pi
HXL3_API double Angle2D(double* a, double* b, double* about);     // 0 to 2 pi

// Distances between points (pt), lines (dt) and planes (pl).
HXL3_API double dist_pt_pt(double* a, double* b);
HXL3_API double dist_pt_dt(double* point, double* line);
HXL3_API double dist_pt_pl(double* point, double* plane);
HXL3_API double dist_pl_dt(double* plane, double* line);
HXL3_API double dist_pl_pl(double* a, double* b);
HXL3_API double dist_dt_dt(double tolerance, double* a, double* b);
// The intersection of the line through q with the plane through p; returns 0 when they are parallel.
HXL3_API int xpln_ln(double tolerance, double* p, double* normal, double* q, double* direction, double* out);
// The closest points.
HXL3_API void h1h2_dt_dt(double tolerance, double* l1, double* l2, double* h1, double* h2);

// --- Matrices ---

// Transforms a point (is_point 1) or a direction.
HXL3_API void ProductM(int is_point, vector_3D& vector, double (*matrix)[4]);
HXL3_API void ProductM(int is_point, double* vector, double (*matrix)[4]);
HXL3_API vector_3D prod_mat_pt(double (*matrix)[3], vector_3D vector);
HXL3_API void prod_mat(double* a, double* b, int n, double* product);  // n x n matrices, n is 3 or 4
HXL3_API void inverse_mat(double* matrix3);                            // in place
HXL3_API void rotation_inv(double* matrix4);                           // in place
// The matrix that maps the frame to the coordinate axes.
HXL3_API void calcul_mat(double (*matrix)[4], vector_3D x, vector_3D y, vector_3D z, vector_3D origin);
// The motion with the smallest rotation that moves one ray onto another.
HXL3_API void matrice(double* p0, double* d0, double* p1, double* d1, double (*matrix)[4]);
// 1 for the identity, within the tolerance.
HXL3_API int egal_id2(double (*matrix)[4], double tolerance, double size);
// direction 1: stores the matrix as number i of `matrices`; 2: reads it.
HXL3_API void copy(double* matrices, double (*matrix)[4], int i, int direction);
HXL3_API void copybmat(double* from, double*& to, int n);

// --- Traces ---

// Whether this is traced: -1 always, 0 with traces on, 2 with detailed ones.
HXL3_API int fichier_trace(int level);
// Kind of value: 0 text, 1 double, 2 int, 4 pointer.
HXL3_API void fichier_trace(int kind, void* value, int newline);
HXL3_API void fichier_trace(const char* a, const char* b, const char* c);
HXL3_API void fichier_trace_hist(const char* text, void* p1, void* p2, void* p3, void* p4);
// The file of motions, or null unless it is open; lent. mode 0 opens it when traces are on.
HXL3_API std::ofstream* fichier_mov(int mode);
HXL3_API void close_fichier_mov();
// The file with the evaluations of a curve or surface: a new stream, which the host deletes.
HXL3_API std::ofstream* fichier_surface(void* element, const char* text);
// Writes the whole model of a solver before ('1') or after ('2') an evaluation, if TRACE_HXL requests it.
HXL3_API void fichier_trace_hxl(ZYRDimensionSystem3* solver, char moment);
HXL3_API void passage(const char* text, void* element, void* dimension, double* u, double* v);
HXL3_API void passage(void* element, double* u, double* v, double* p, double* du, double* dv, double* duu,
                      double* duv, double* dvv);
HXL3_API void trace_matrice(int n, double* values, const char* title, eng_n* element, void* app);
HXL3_API char* fichier_xmit();  // the next numbered file for a model
HXL3_API char* itoc(int n);     // the last eight digits, valid until the next call
