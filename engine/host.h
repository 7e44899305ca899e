#pragma once

// HXL3 as a host application sees it: an assembly of packages, whose elements are joined by constraints.
//
//   eng_a root(0.001, 1000, 1);                    // the tolerance and the size of the model
//   setREFENGINE(&root);
//   EngineTransform(move_object);                  // the host's functions, further down
//
//   eng_s* assembly = new eng_s(my_assembly, M3D, nullptr, 0);
//   eng_pl* floor = new eng_pl(my_floor, at, normal);
//   eng_pt* lamp = new eng_pt(my_lamp, position);
//   for (eng_n* each : {(eng_n*)floor, (eng_n*)lamp}) {
//     assembly->defgeom(1, each, 0);
//     each->getinv(assembly);                      // adding doesn't make it the owner
//   }
//   floor->specify_fix();
//
//   eng_d* height = new eng_d(my_height, ZYR_CODE_DISTANCE, lamp, floor);
//   height->value(10);                             // without this, it keeps the present value
//   eng_c* constraints[] = {height};
//   assembly->defcst(1, 1, constraints);
//
//   int stop = 0;
//   delete assembly->solve(stop);
//
// The host makes and deletes the root, packages, elements and constraints: the root last, the others in any
// order. What is deleted leaves its package by itself. With an element go its fix constraints and, if it has
// an owner, those that were entered with push(). A package owns neither its elements nor its constraints; a
// composite owns its parts.
//
// A part that has several elements is a package of its own, and they move as one. So do the parts of a
// sub-assembly, in the package above; eng_s::migrate_cst_and_geom() makes it flexible.
//
// Every object carries a pointer of the host's own (`app`, which may be null), by which the host's functions
// hear of it. The engine never looks inside.
//
// An array that the engine answers is the host's to release with delete[], unless its function says that it
// is lent. Host and library use the same run-time library.
//
// A point or direction is three doubles. A matrix is four rows of four, with the translation in the last
// column. Lengths are the host's, angles are radians. A function that asks for yes or no answers 1 or 0.
//
// When the host itself moves an object, or takes back what a solve or the user has moved, it tells the
// element by eng_n::move_opt(): the next solve then puts right what no longer holds. EngineTransform isn't
// called for that.
//
// One thread at a time may be in the engine. The host's functions are called on that thread, and may not
// change the package that is being solved or given constraints, nor solve it or what is below it: that throws
// a ZYRInputError. Nor may they delete anything in it, but for constraints that a report has named.
//
// What they throw passes through solve() and defcst() to the host. A solve leaves the package as it was,
// except for what has moved; defcst() has added the constraints nevertheless.

#include <iosfwd>

// Beside this file, whatever else is in the host's include path.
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

// Not for the host.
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

// --- Numbers ---

// What kind of constraint the host asks for. The direction of a plane is its normal: what is parallel to a
// plane stands on it, and what is perpendicular lies along it.
enum ZYR_code_cst : int {
  ZYR_CODE_DISTANCE = 0,
  ZYR_CODE_COINCIDENCE = 1,
  ZYR_CODE_ANGLE = 2,
  ZYR_CODE_PARALLELISM = 3,
  ZYR_CODE_PERPENDICULARITY = 4,
  ZYR_CODE_TANGENCY = 5,
  ZYR_CODE_FIX = 6,
};

// The engine's own numbers for the same.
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
  ZYR_SIMPLE = 0,  // or a package
  ZYR_COMPOSITE = 1,
  ZYR_EVALUATED = 2,  // a curve or surface
};

enum type_HXL : int {
  NEANT = 0,  // not solved
  M2D = 1,    // nor is this one
  M3D = 2,
  EXTERN = 3,  // solved by the host
};

// What a solve has made of a constraint.
enum ZYR_dim_status : int {
  ZYR_OVER_DEFINED = 0,
  ZYR_NOT_CONSISTENT = 1,
  ZYR_NOT_CHANGED = 2,
  ZYR_NOTHING_TO_REPORT = -9,
};

enum ZYR_CONTINUE_SOLVE : int {
  ZYR_GO_ON = 0,
  ZYR_STOP = 1,  // the packages above aren't solved
};

// Whether two directions look the same way.
enum ZYR_ALIGNED : int {
  ZYR_ALIGNMENT_NOT_SPECIFIED = 0,
  ZYR_ALIGN = 1,
  ZYR_ANTI_ALIGN = 2,
};

// Whether two surfaces that touch lie on the same side.
enum ZYR_orientation_cst : int {
  ZYR_ORIENTATION_ANTI_ALIGNED = -1,
  ZYR_ORIENTATION_NOT_SPECIFIED = 0,
  ZYR_ORIENTATION_ALIGNED = 1,
  ZYR_ANY_ORIENTATION = 2,
};

enum ZYR_HALF_SPACE : int {
  ZYR_BEHIND = -1,
  ZYR_HALF_SPACE_NOT_SPECIFIED = 0,
  ZYR_IN_FRONT = 1,  // where the normal points
};

enum ZYR_type_life : int {
  ZYR_MAKE = 1,
  ZYR_END = 2,
};

enum ZYRSolverDoF : int {
  ZYR_FREEDOMS_ANSWERED = -3,
  ZYR_FREEDOMS_NOT_EVALUATED = -2,
  ZYR_FREEDOMS_UNKNOWN = -1,
};

enum ZYRSolverDofStatus : int {
  ZYR_FREEDOM_NOT_USED = 1,
  ZYR_FREEDOM_FIXED = 2,
  ZYR_FREEDOM_FREE = 3,
  ZYR_FREEDOM_FOR_AN_INSTANT = 4,
  ZYR_FREEDOM_FIXED_ALONG_NORMAL = 5,
  ZYR_FREEDOM_IN_PLANE = 6,
};

// A packed definition tells an element in at most 9 doubles:
//
//   point 3          x, y, z
//   line, plane 6    point, unit direction or normal
//   axis system 9    origin, first and second direction
//   circle 7         centre, axis, radius
//   cylinder 7       a point of the axis, axis, radius
//   sphere 4         centre, radius
//   cone 7           apex, axis, half angle
//   curve 2          first and last parameter
//   swept surface 7  the same of its profile, limits along the sweep, direction
//   surface 4        first and last u, first and last v

// --- The engine root: one for each model ---

class HXL3_API eng_a {
 public:
  // Without `translate`, cylinders and spheres are solved as such, for the rest of the process; else as their
  // axes and centres.
  eng_a(double tolerance, double size, int translate);
  virtual ~eng_a();
  eng_a(const eng_a&) = delete;
  eng_a& operator=(const eng_a&) = delete;

  void settol(double tolerance, double size);
  void gettol(double& tolerance, double& size);

  // What the host has entered with push().
  eng_n* knows_as(void* app, ZYR_type_elem& kind);  // kind -1: any, and it is told
  eng_c** knows_as_cst(void* app, int& n);
  void getinfo(int& n_elements, eng_n**& elements, int& n_constraints, eng_c**& constraints);  // lent
  eng_n* numberednode(int number);

  // The package right below the given one that holds the element, or null.
  eng_s* le_sous_paquet_de(eng_n* element, eng_s* package);

  // The motion of a drag, in steps. All four matrices are new ones.
  void init_matrices();  // a drag begins
  // How the hand has moved since the last step, in the coordinates of the model; null: no drag. The steps add
  // up from where the drag began. So what the constraints have held back catches up when they let it, and a
  // hand that turns does so about where it is itself, not about where the part has stayed. Only a step that
  // clashes (EngineBasicClash) doesn't count.
  void set_matrice_draggante(double* step);
  double* matrice_draggante();                  // all steps together
  double* cur_matrice_draggante();              // the last one
  int type_de_la_matrice(double (*matrix)[4]);  // 1 when it only shifts

  // Turns the user's constraint on a cone, circle, sphere or axis system into n pairs of elements. The host
  // makes an eng_d for each pair, with its flag as code and the user's kind as set_UserType(). It gives the
  // first one the copies of cones (set_extracone1, set_extracone2) and hands them to eng_s::manage_cones(),
  // and in the end to restore_cones(). The pairs come with their values. The kinds are -1 when the constraint
  // doesn't declare them; there is room for 3 flags and 6 elements.
  void traitement(void* app, ZYR_type_cst type, eng_n* e1, eng_n* e2, ZYR_type_elem t1, ZYR_type_elem t2,
                  eng_n*& copy1, eng_n*& copy2, int& n, eng_n** pairs, int* flags);

  void set_dofm(int mode);  // a flag of the host's own
  int in_dofm();

  int trace_file();  // whether traces are written
  void trace_file(const char* a, const char* b);
  void indent(int steps);
  void trace_matrice(int n, double* matrix, const char* title, eng_n* element, void* app);

  // How elements lie to each other now.
  double calcul_dim_value(ZYR_type_cst type, eng_n* e1, eng_n* e2);
  int characteristic_points(eng_n* e1, eng_n* e2, double* a, double* b, double* c, double* d);
  ZYR_HALF_SPACE get_space(eng_d* dimension, eng_n* element);
  ZYR_HALF_SPACE get_space_hxl(eng_d* dimension, eng_n* element);  // as the solver is told

  // Planes and lines that touch a cone; each is a point and a direction. Of the candidates, `near` lies on
  // the point's side and `far` on the other one.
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

  // The objects of this model, as their constructors and destructors enter them.
  void add_root(eng_n* element);
  void rem_root(eng_n* element);
  void pushg(eng_n* element);
  void pullg(eng_n* element);
  void pushd(eng_c* constraint);
  void pulld(eng_c* constraint);
  void add(void* app);
  void substract(void* app);

  // In a step of a drag, every object of the host is moved once.
  void new_current_transformation();
  void current_transformation(void* app);
  int already_currently_transformed(void* app);

  struct root_data;  // the engine's own, here and in the classes below
  root_data* const as_root;
};

// --- What has an object of the host: elements and constraints ---

// Virtual functions keep their places, so new ones are added at the end of a class. Of several with one name,
// the one with the later place is declared first.

class HXL3_API eng_e {
 public:
  explicit eng_e(void* app);
  eng_e(const eng_e&) = delete;
  eng_e& operator=(const eng_e&) = delete;

  virtual void* getAPP();           // the host's object
  virtual void* getAPP(int piece);  // that of a piece; only chains of curves have more than one
  virtual int nAPP();
  virtual void setAPP(void* app);
  virtual void push() = 0;  // enters the root's registry, so that the host can find it by its own pointer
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
  virtual int de_type_s();  // 1 for packages
  virtual int degre();      // point 1, line 3, plane and package 5, curve 2, surface 4
  virtual ZYR_class_elem class_elem();
  virtual ZYR_type_elem type_viewforhxl();  // the kind that the solver sees
  virtual void resetnode();                 // forgets its node in the solver of the package above
  virtual void resetlocation();             // measures dimensions that have no value yet
  virtual void manage_fix(ZYR_type_life life, int priority);  // by a constraint that a solve may release
  virtual void rivet(eng_f* fix);
  virtual eng_f* rivet();                           // its fix constraint
  virtual double angle();                           // half angle of a cone
  virtual double radius();                          // of a circle, cylinder or sphere
  virtual eng_n* dup(double* offset);               // a copy without host object
  virtual int de_type_extra();                      // 0
  virtual int de_type_extern();                     // 1: the host says where it is after a solve
  virtual eng_n* user(int mode, eng_d* dimension);  // the composite that it belongs to, or itself
  virtual int de_type_extra_cone();                 // 1 for copies of cones
  virtual void setfixapp(void* app);                // the host's object of its fix constraint
  virtual void* getfixapp();
  virtual int fixabsolute(int fixed);  // 1: every solve of every package above holds it in place
  virtual int fixabsolute();
  virtual void maj_and_apply(double (*matrix)[4]);  // moves it and tells the host
  virtual void reset_mat_data();                    // forgets the motion of the drag step
  virtual void maj_and_apply_delayed();             // applies the motion of the drag step
  virtual void delayed(double (*matrix)[4]);        // keeps a motion until the drag step has succeeded
  virtual void mise_a_jour(double (*matrix)[4]);    // moves it
  virtual int has_been_really_dragged();            // 1 while it keeps one
  virtual void setbmat(double* definition);         // takes a packed definition
  virtual int getbmat(double* definition);          // writes it and answers its length, at most 9
  virtual void transform(double (*matrix)[4]);      // tells the host
  virtual void setextern(int is_extern);            // see de_type_extern
  virtual void setMAXn(int number);                 // packages: raises the largest number below
  virtual int getMAXn();                            // its number
  // With null: the owner; with a package: makes it that; with itself: none. A package below it is refused
  // with a ZYRInputError.
  virtual eng_s* getinv(eng_s* owner);
  virtual eng_s** getlist_inv(int& n);  // all packages above, nearest first
  virtual eng_c** getlist_cst_if_seq(int& n,
                                     eng_s**& packages);       // constraints to earlier steps of a sequence
  virtual eng_c** getlist_cst(int& n);                         // its constraints in the packages above
  virtual eng_c** getlist_ref_cst(int& n);                     // all registered constraints on it
  virtual int is_temporary();                                  // 1 for wrappers that live during a solve
  virtual void trace(int level, int& count, int* last_child);  // of a package: level and count 0, and null
  virtual eng_n* numberednode(int number);                     // the element of that number, itself or below
  virtual void type_for_trace(char* text, ZYR_type_elem& type);
  virtual eng_n* for_trace();                   // the element that traces show in its place
  virtual void type_into_char(char* text);      // two characters, no end
  virtual void set_order(int order, int grow);  // its step in a sequential package
  virtual int get_order();
  virtual void setg(void* solver, void* node);  // records its node in a solver object
  virtual void* getg(void* solver);
  virtual void cumul(double* matrix);
  virtual double* cumul();   // all motions since it was made, as a new matrix; curves and surfaces only
  virtual int nC1();         // joins of a chain
  virtual double C1(int i);  // parameter of a join
  virtual int sC1(int i);    // 1, or -1 for a piece that runs backwards
  virtual void getmat(double (*matrix)[4]);        // rotation of the drag step
  virtual void move(double (*matrix)[4]);          // moves its own definition, no more
  virtual void move_opt(double (*matrix)[4]);      // the host has moved it: what hangs on it is solved anew
  virtual int est_un_ancetre_de(eng_n* element);   // 1 when that element is this one, or below it
  virtual int delta(eng_n* other, int flag);       // 0: equal within tolerance
  virtual int isuptodate(int& n, eng_d**& stale);  // 0 when it holds dimensions that aren't satisfied
  virtual int is_a_eng_cd();                       // 1 for composites
  virtual int is_fixed_in_HXL();
  virtual int is_specified_fixed();
  virtual void fix_in_HXL();
  virtual void unfix_in_HXL();
  virtual void specify_fix();  // what the host wants; the next solve carries it out
  virtual void specify_unfix();
  virtual void set_uptodate_in_HXL();  // carries it out now
  virtual int use_only_one_line();     // traces show curves and surfaces in one line
  virtual int evaluator2(double* p, double* du, double* dv, double* duu, double* duv, double* dvv, double u,
                         double v);
  virtual int evaluator1(double* p, double* d1, double* d2, double t);
  // The simple element that stands for a curve or surface in a check.
  virtual void equivaut(ZYR_type_elem other, double* parameters, ZYR_type_cst& type, ZYR_type_elem& kind,
                        vector_3D& point, vector_3D& direction);
  virtual int evaluator_onlyp(double* p, double* parameters);

  int getnumero();
  void setnumero(int number);
  void setMAXnfat(int number);

 protected:
  virtual void fix(int state);  // 0 free, 1 to be fixed, 2 fixed, 3 to be freed
  virtual int fix();
  virtual void switch_fix_in_HXL();

 public:
  struct element_data;
  element_data* const as_element;
};

class HXL3_API eng_pt : public eng_n {
 public:
  eng_pt(void* app, double* point);  // without a point, the host says where it is after a solve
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

  // The angles that turn about it.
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
  eng_n* dup(double* offset) override;  // moved by the first number along the three others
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

// Curves and surfaces that the host evaluates.

class HXL3_API eng_cu : public eng_n {
 public:
  eng_cu(void* app, double t1, double t2, eng_n* owner);  // the owner is the surface that it sweeps, or null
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

  virtual fichier_points* getfp();  // where it was evaluated
  virtual void set_point(double t, double* p, double* d1, double* d2);

  struct curve_data;
  curve_data* const as_curve;
};

class HXL3_API eng_mc : public eng_cu {  // a chain of curves
 public:
  // The chain enters piece i at t1[i] and leaves it at t2[i], which may be less. The kinds are 1 for lines
  // and 0 for what is curved; they may be null.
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

class HXL3_API eng_ex : public eng_n {  // the surface that a curve sweeps along a direction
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
  using eng_ex::getcrv;  // its place counts for the order of the slots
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

// --- Packages: what is solved together, and moves as one body in the package above ---

class HXL3_API eng_s : public eng_n {
 public:
  eng_s();
  eng_s(void* app, type_HXL kind, eng_n** elements, int n);
  ~eng_s() override;

  // Solves the packages below, then this one. Answers a new package of all their leaf elements, which the
  // host deletes, or null when it is empty or was stopped. `stop`: one of the host's functions wants the
  // packages above to stop.
  //
  // Elements that are to stay where they are: specify_fix(), manage_fix() or fixabsolute(1).
  //
  // To drag, begin with eng_a::init_matrices(), setPAQUET_A_DRAGGER() and setELEM_A_DRAGGER(). For each step
  // call eng_a::set_matrice_draggante() or setRAY_POUR_DRAGGING(), then solve(); `stop` means nothing then.
  // End with remise_a_jour(1) and setPAQUET_A_DRAGGER(nullptr), or the package isn't solved any more.
  eng_s* solve(int& stop);
  void solvecourant(int& stop);         // this package only
  void remise_a_jour(int end_of_drag);  // 1: the drag has ended; 0: as annuler()

  // A package that would then be below itself is refused with a ZYRInputError.
  void defgeom(int mode, eng_n* element,
               int position);                  // mode 1 adds it there, from 1, or at the end; 0 removes
  void defcst(int mode, int n, eng_c** list);  // mode 1 adds, any other removes
  void defcst(int mode, int n, eng_d** list,
              int multiple);  // `multiple`: as a group, which is released as one

  int nelem();
  int lecture_composant(eng_n**& elements, ZYR_type_elem*& kinds);
  int lecture_tabelem(eng_n**& elements);    // lent
  int lecture_cst(eng_c**& list, int copy);  // lent, unless a copy is asked for
  int lecture_cst(eng_d**& list);            // only dimensions

  // 2 and more: asks for the alternative back-end. Below 2: takes it if there is one, and has it try again in
  // relaxation mode. To be called before the first constraint; without a back-end defcst() throws a
  // ZYRInputError, and works after set_version(1).
  void set_version(int version);

  void evaluation(int mode);  // one evaluation without checks; 2: in relaxation mode
  int analyse(int& n, ZYR_dim_status*& statuses, eng_c**& constraints);  // what it has left unsatisfied

  // After these two, changes what may save a failed solve, one thing at a time: distances from planes become
  // coincidences; and where constraints may be released, values become rules, and then the least important
  // constraint is left out. `give_up`: there is nothing left to change.
  int modification(int& give_up, int& n, ZYR_dim_status*& statuses, eng_c**& constraints);
  int reinjection();                   // solves it once more with what was left out
  void annuler();                      // takes all changes back
  void annule_all_rigid_dimensions();  // only those of rules

  // How a package below can still move; unknown when no constraint reaches it. Rotations have a point on the
  // axis and a direction; translations have a direction, or the normal of the plane in which it is free.
  ZYRSolverDoF analyzedof2(eng_s* body, int& lasting_rotations, int& instant_rotations,
                           int& lasting_translations, int& instant_translations,
                           ZYRSolverDofStatus& point_1_status, double* point_1,
                           ZYRSolverDofStatus& axis_1_status, double* axis_1,
                           ZYRSolverDofStatus& point_2_status, double* point_2,
                           ZYRSolverDofStatus& axis_2_status, double* axis_2,
                           ZYRSolverDofStatus& translation_1_status, double* translation_1,
                           ZYRSolverDofStatus& translation_2_status, double* translation_2);

  // Alternative back-end only.
  void isormakeredundant(eng_c* constraint, int& is_redundant, int& n1, eng_c**& list1, int& n2,
                         eng_c**& list2);
  int GetModelSize(double& size);

  eng_d* associatedconstraint(ZYR_type_cst type, eng_n* first, eng_n* second);  // in this order

  // See eng_a::traitement. Answers 0 when there is no cone among them: then they go by defcst().
  int manage_cones(eng_d** list, int n);
  int restore_cones(eng_d** list, int n);

  // Makes a sub-assembly flexible: what is in the package `below` goes to the target, with its constraints,
  // and so do those on it. With this package as the target, its parts move by themselves from then on. The
  // host may delete what is left of it. What has held it as a whole has gone; its parts may be fixed anew.
  void migrate_cst_and_geom(eng_s* target, eng_s* below);
  // Takes over an element, or all elements of a package (but not its constraints). `own`: they belong to this
  // package from then on; `delete_it`: the other one ends.
  void merge_g(int delete_it, int own, eng_n* element);

  void put_p3D2D(eng_pl* plane);  // kept for the host
  eng_pl* get_p3D2D();
  double sumblocmaths();
  void majinv();
  void check(int mode);  // 1 makes its solver the one that names trace files, -1 none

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
  virtual int is_sequential();             // number of steps, 0 if all is solved together
  virtual void set_sequential(int steps);  // 0: each element becomes a step, in table order
  virtual int de_type_extra1();
  virtual void intercaler_paqtmp(eng_stmp* wrapper,
                                 g_node* node);               // puts a wrapper in the place of its element
  virtual void elimine_paqtmp(eng_stmp* wrapper, int index);  // and the element back
  virtual g_node* getnode();                                  // its node in the solver of the package above
  virtual void putnode(void* solver, type_HXL kind);          // makes it
  int isuptodate(int& n, eng_d**& stale) override;
  virtual int isuptodate();                // 1 while the last solve holds
  virtual int allcst_uptodate();           // 1 when all its dimensions are satisfied
  virtual void setuptodate(int is_valid);  // 0 reaches all packages above
  virtual int solved_by();  // 0 no solver yet, 1 the built-in manager, 2 the alternative back-end

  // For the engine.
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

class HXL3_API externpaq : public eng_s {  // solved by the host
 public:
  externpaq();
  externpaq(void* app, void*, eng_n** elements, int n, eng_n**, int);  // the others aren't read
  ~externpaq() override;
  int de_type_extern() override;
};

// --- Composites: packages that stand for one geometry ---

class HXL3_API eng_cd : public eng_s {
 public:
  explicit eng_cd(void* app);
  ~eng_cd() override;

  ZYR_class_elem class_elem() override;
  void trace(int level, int& count, int* last_child) override;
  int is_a_eng_cd() override;

  virtual void agglomere(int n, eng_n** elements);  // takes them as its components
  virtual eng_n* get_elem(int i);                   // component, from 0
  virtual int is_hidden(eng_d* dimension);  // whether its parts stand for themselves in this dimension
  virtual void hide();

 private:
  int is_hidden_ = 0;
};

class HXL3_API eng_ax : public eng_cd {  // an axis system: its origin, and three lines through it
 public:
  eng_ax(void* app, double* origin, double* d1, double* d2);
  ~eng_ax() override;
  ZYR_type_elem identify() override;
  void setbmat(double* definition) override;
  int getbmat(double* definition) override;
  void type_into_char(char* text) override;
};

class HXL3_API eng_ci : public eng_cd {  // a circle: its plane and its axis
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

// A cylinder: its axis. Cylinders and spheres coincide only when they are equally large. A bolt in a larger
// hole is joined by their axes, as two eng_ln.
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

class HXL3_API eng_cn : public eng_cd {  // a cone: its apex, its axis, and the plane across the axis there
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

  // Those that face the other element: a plane and a line that touch the cone, and the plane through both its
  // axis and the line.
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

  virtual ZYR_type_cst type();
  // The kind that the user asked for, by which it is checked. The host sets it where one constraint of the
  // user became several; else it is the constraint's own.
  virtual ZYR_type_cst get_UserType();
  virtual void set_UserType(ZYR_type_cst type);
  virtual g_node* reference_activement(eng_n* element) = 0;  // the node that it uses for the element, or null
  virtual void lread(ZYR_type_cst& type, eng_n*& first, eng_n*& second) = 0;  // user's kind and both ends
  virtual void noeuds(d_node*& node, eng_n*& first, eng_n*& second, g_node*& first_node,
                      g_node*& second_node) = 0;  // nodes and ends, as the solver sees them
  virtual int de_type_extradimcone();             // 1 for dimensions on copies of cones
  virtual int de_type_extra1();                   // 1 for a distance that was turned into a coincidence
  virtual int de_type_eng_md();                   // 1 for groups
  virtual int non_de_type_fixe();                 // 1 for dimensions, 0 for fix constraints
  virtual void resetdsp();                        // forgets its package
  virtual void resetnoeud(int which) = 0;         // forgets a node: 1 first, 2 second, 3 its own
  virtual void refresh(int full);                 // adapts copies of cones before a solve
  virtual eng_d* get_duplique();                  // the dimension that it stands in for
  virtual int is_activated_in_HXL();
  virtual void active_in_HXL(int mode, void* solver, g_node* first, g_node* second,
                             int with_dimension) = 0;    // enters (1) or leaves (-1) the solver object
  virtual eng_d* eventually_convert_into_coincidency();  // a distance from a plane: with one further on
  virtual ZYR_type_cst type_viewforhxl();                // the kind that the solver sees
  // What the last solve has made of it. EngineDimStatus hears of those that fail; here, others are
  // over-defined too that contradict them and hold. Not changed: it holds between what can't move.
  virtual ZYR_dim_status get_status() = 0;
  // 0 is never released; the greatest goes first, and of equal ones what didn't hold before, and was changed
  // last. 2 by default.
  virtual int get_priority();
  virtual void set_priority(int priority);
  virtual void set_ignored();  // marks it as released by a solve
  virtual void unset_ignored();
  virtual int is_ignored();  // 1 from then on, until unset_ignored
  virtual void inpaq(eng_s* package);
  virtual eng_s* inpaq();  // its package
  virtual eng_md* defined_with();
  virtual void defined_with(eng_md* group);  // the group that it belongs to
  virtual void logaction(const char* text);  // writes into the movement trace
  virtual int getid();                       // number in traces
  virtual void setid(int id);

  struct constraint_data;
  constraint_data* const as_constraint;
};

class HXL3_API eng_f : public eng_c {  // holds an element as long as it lives, unless a solve releases it
 public:
  eng_f(void* app, eng_n* element);  // joins the element's package
  ~eng_f() override;
  g_node* reference_activement(eng_n* element) override;
  void lread(ZYR_type_cst& type, eng_n*& first, eng_n*& second) override;
  void noeuds(d_node*& node, eng_n*& first, eng_n*& second, g_node*& first_node,
              g_node*& second_node) override;
  void resetnoeud(int which) override;
  void active_in_HXL(int mode, void* solver, g_node* first, g_node* second, int with_dimension) override;
  ZYR_dim_status get_status() override;
  void logaction(const char* text) override;

  virtual int was_forced();  // it had to move nevertheless
  virtual void is_forced();

 private:
  eng_n* element_;
  int was_forced_ = 0;
};

class HXL3_API eng_d : public eng_c {  // holds between two elements
 public:
  eng_d(void* app, int host_code, eng_n* first, eng_n* second);  // ZYR_code_cst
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
  virtual ZYR_type_cst UTexceptCone();  // the kind for checks: the user's, except on cones and circles
  virtual int characteristic_pts(double* a1, double* a2, double* b1, double* b2);  // near and far points
  virtual double value();                             // a length, or an angle in radians
  virtual void value(double value);                   // sets it
  virtual void value(eng_cn* first, eng_cn* second);  // that of an angle between two cones that touch
  virtual double setvalue(double value);              // answers an angle within a full turn; stores nothing
  virtual double value_for_check(double value);       // the value between axes and centres
  virtual double valuehxl(double value, int s1, int s2);     // the same with given signs
  virtual int get_ta3_oa(int& orientation, int& alignment);  // of two cones that touch
  // Measures it.
  virtual void read(int& code, double& value, double& measured, int& ok, vector_3D& p1, vector_3D& d1,
                    vector_3D& p2, vector_3D& d2, ZYR_type_elem& k1, ZYR_type_elem& k2, int& special);
  virtual void set_orientation(int orientation);
  virtual ZYR_orientation_cst get_orientation();
  virtual ZYR_ALIGNED get_aligned();
  virtual int de_type_extra();      // 0
  virtual eng_n* get_extracone1();  // copy of the first cone
  virtual eng_n* get_extracone2();
  virtual void set_extracone1(eng_n* copy);
  virtual void set_extracone2(eng_n* copy);
  virtual int get_cb_info();              // the answers that are known, packed as digits
  virtual void set_align(int alignment);  // 1, -1, 0
  // The line about which an angle is measured; null for none. It runs from the first end to the second,
  // counter-clockwise for whoever the line points to.
  virtual void set_hinge(eng_ln* line);
  virtual eng_ln* get_hinge();
  // On which side (1, -1, 0) of its first or second end (1, 2) the other one lies. After a solve, set sides
  // and alignment together.
  virtual void set_halfspace(int side, int end);
  // 0 when it holds. Else 1: it isn't of the kind that was asked for; 2: it looks the wrong way; 3 or 4: it
  // has another value or lies on the wrong side.
  virtual int isnotchecked(double& value, double& measured, int& direction, int& side, int& converted);
  // Up to four values that a distance or tangency to round geometry could have.
  virtual int possible_values(double* values, int* codes, int* sides);
  virtual int delta(eng_d* other);  // 0: the same constraint
  virtual int specified_value();    // 1 once a value was set or measured
  virtual int has_a_value();
  virtual int has_an_orientation();
  virtual int has_a_halfspace();
  virtual int has_an_alignment();
  virtual eng_d* get_sister(eng_d*& third);  // next member of its group
  virtual void unset_leader();
  virtual int is_leader();           // 1 unless another member leads
  virtual double* getpoon(int end);  // parameters of an end on a curve or surface
  virtual void setpoon(eng_n* element, double* t, double* u);
  virtual int anchorpoints(double* p1, double* p2);  // where these are

  int get_rigidity();  // 1: its value is a rule, like parallel or coincident
  void set_rigidity(int is_rigid);

  struct dimension_data;
  dimension_data* const as_dimension;
};

// --- The host's functions ---

// Each is registered by the function named here; null takes it back. None is required.

HXL3_API void EngineTransform(void (*function)(double (*matrix)[4],
                                               void* object));  // move it, from where it is

// What a solve has left unsatisfied. The arrays are lent. Here and in the next one, a constraint without an
// object of the host is never named. Without this function, the packages above stop.
HXL3_API void EngineDimStatus(ZYR_CONTINUE_SOLVE (*function)(void* package, int& n, void**& dimensions,
                                                             ZYR_dim_status*& statuses));
// What was released so that the rest holds: first these, then `failed` constraints that the solver counts
// against them, then `others` (with NEW_DIAG). Without this function, the packages above stop here too.
HXL3_API void EngineIgnoredDim(ZYR_CONTINUE_SOLVE (*function)(void* package, int& n, void**& dimensions,
                                                              int failed, int others));

// What to solve for. Without these, a dimension has its own value, and sides and senses stay as they are
// drawn. Sides and senses are asked for when a dimension joins its package; later eng_d::set_align(),
// set_halfspace() and set_orientation() change them.
//
// When a value that only the host knows has changed, it calls eng_s::setuptodate(0). For a distance from a
// cylinder or sphere it answers that from the axis or centre.
HXL3_API void EngineDimValue(double (*function)(void* dimension));
HXL3_API void EngineAlignCst(ZYR_ALIGNED (*function)(void* dimension));
HXL3_API void EngineDimOrientation(ZYR_orientation_cst (*function)(void* dimension));
HXL3_API void EngineHalfSpace(ZYR_HALF_SPACE (*function)(void* dimension, void* element));
// Of two cones that touch: 1 a common tangent plane, 2 also a common line, 3 a common apex.
HXL3_API void EngineDimTangencyLevel(int (*function)(void* dimension));

// Point and derivatives, where the curve or surface stood when its element was made: the engine adds the
// motions since.
HXL3_API void EngineCurveEval(void (*function)(void* curve, double t, double* point, double* first,
                                               double* second));
HXL3_API void EngineSurfaceEval(void (*function)(void* surface, double u, double v, double* point, double* du,
                                                 double* dv, double* duu, double* duv, double* dvv));
// The parameters where two objects are closest, and how far that is; 0 when the host can't say. object1 is a
// curve (one parameter) or surface (two); `second` is null when object2 is simple. The degrees are those of
// eng_n::degre(), the first in tens: 21 is a curve and a point. Of a chain, each piece is asked for.
HXL3_API void EngineInitParam(int (*function)(int degrees, double* first, double* second, void* object1,
                                              void* object2, double& distance));

// The packed definition of an element that was made without one.
HXL3_API void EngineReadLocation(void (*function)(void* object, double* definition));
HXL3_API void EngineExternSolve(int (*function)(void* package));  // an externpaq
// 1 when a moved object runs into another: the step of a drag is taken back. At its start the answer isn't
// read.
HXL3_API void EngineBasicClash(int (*function)(int n_moved, void** moved, int n, void** all, int at_start));
HXL3_API void EngineEqualityTest(int (*function)(void* a, void* b));  // 1 when both mean one object

// An engine object refers to the host's from now on, or no longer.
HXL3_API void EngineReserveNode(void (*function)(void* object));
HXL3_API void EngineFreeLeaf(void (*function)(void* object));
HXL3_API void EngineFreeNode(void (*function)(void* package));
HXL3_API void EngineReserveConstraint(void (*function)(void* constraint));
HXL3_API void EngineFreeConstraint(void (*function)(void* constraint));

HXL3_API void EngineName(void (*function)(void* object, char* name));  // for traces: at most 50 characters

// --- Values for the whole engine ---

HXL3_API void setREFENGINE(eng_a* root);  // the current root; without one, most of the engine does nothing
HXL3_API eng_a* getREFENGINE();

// Of which objects EngineTransform hears when a package moves that lies below the one that is solved:
//   0: of each element in it, at all levels; a composite is one of them
//   1: of the package; or when it has no object of the host, of the packages and composites right in it
//   2: as 1, and failed solves release constraints until the rest holds
//   3: as 2, and in a package without object also of curves and surfaces
// Elements right in the package that is solved move by themselves, and are told in each mode.
HXL3_API void setMODE_SOLVE(int mode);
HXL3_API int getMODE_SOLVE();

HXL3_API void setPAQUET_A_DRAGGER(eng_s* package);
HXL3_API eng_s* getPAQUET_A_DRAGGER();
HXL3_API void setELEM_A_DRAGGER(eng_n**& elements, int n);  // the host keeps the array
HXL3_API eng_n** getELEM_A_DRAGGER(int& n);
// The first of the dragged elements goes to this line of sight: a point, line or plane, a composite or a
// package. What lies in a package takes that along. The point of the first step is where the user has taken
// hold of it.
HXL3_API void setRAY_POUR_DRAGGING(double* point, double* direction);
HXL3_API void getRAY_POUR_DRAGGING(double* point, double* direction);
HXL3_API void setPAQUET_A_FIXER(eng_s* package);  // stays where it is, from level to level
HXL3_API eng_s* getPAQUET_A_FIXER();
HXL3_API void setTOPO(int with_clashes);  // 1: drags ask EngineBasicClash

HXL3_API void setMATLML(double* matrix);  // kept for the host, like the next
HXL3_API double* getMATLML();
HXL3_API void setNBR_PLN(int n);
HXL3_API int getNBR_PLN();

// --- Settings ---

// Read from the environment when the library is loaded: null without the variable. The host may overwrite
// them.
extern HXL3_API char* TRACE_ON;          // SOLVER_TRACE_ON: traces; detailed ones if it begins with "mor"
extern HXL3_API char* TRACE_FILE;        // SOLVER_TRACE_FILE: where to
extern HXL3_API char* TRACE_DIR;         // SOLVER_TRACE_DIR: or the folder for numbered files, else QIRA
extern HXL3_API char* TRACE_QTR_OUT;     // WMK_QTR_OUT: a folder that goes before these
extern HXL3_API char* TRACE_QTR_OUT1;    // QTR_LOG_NAME: and the name of the files
extern HXL3_API char* TRACE_CONCATENE;   // SOLVER_OUT_CONC "yes": trees are appended, with the host's names
extern HXL3_API char* SHOW_CD_AS_IS;     // SOLVER_CONE_OFF "yes": trees show the parts of composites
extern HXL3_API char* TRACE_LOG_SOLVER;  // TRACE_LOG_SOLVER: a line for each new solver
// SOLVER_HXL_ON: the journal hxl3.jou. "1..." also writes the model into hxldebug.xmt before each evaluation,
// "2..." after each. A second character numbers these files; if it is 0, there is no journal.
extern HXL3_API char* TRACE_HXL;
extern HXL3_API char* NNF;       // SOLVER_ONLY_NUMBER: every object gets a number when it is made
extern HXL3_API char* NEW_DIAG;  // NEW_DIAG: reports of released constraints list all others too
extern HXL3_API char* SHPPO;     // SOLVER_HXL_PLUS_PLUS_OFF: nothing is changed to save a failed solve
extern HXL3_API char* USE_HXL_CANONICS;  // SOLVER_CYL_AND_SPH_OF_HXL: see eng_a::eng_a
extern HXL3_API char* PRECISE_CURVE;     // PRECISE_CURVE: evaluates again for parameters 1e-10 apart
extern HXL3_API char* SOLVER_FORCED;  // ZYROptimized3DSolver: "0..." the built-in manager, else the back-end
extern HXL3_API char* PQV_MIGRATION_OFF;  // PQV_MIGRATION_OFF: the back-end only if ZYRUsePQV exists too

extern HXL3_API int USE_CYL_AND_SPH_OF_HXL;
extern HXL3_API eng_s* SET_A_LOGGER;  // its evaluations are timed, and its motions recorded
extern HXL3_API const char* QIRA;
#ifndef PI  // a macro of many hosts
extern HXL3_API double PI;
#endif

// --- Vectors: three doubles. A line or plane is a point and a direction ---

HXL3_API void CopyVector(vector_3D& to, vector_3D from);
HXL3_API double Distance(vector_3D a, vector_3D b);
HXL3_API double norme1(double* vector);  // length
HXL3_API double norme2(vector_3D vector);
HXL3_API void unit_vec(double length, double* vector);  // divides by it
HXL3_API void vectoriel(double* a, double* b, double* product);
HXL3_API vector_3D Vectoriel(vector_3D& a, vector_3D b, double& length);  // of length 1
HXL3_API void triedre(vector_3D& x, vector_3D& y, vector_3D& z);  // completes z to a right-handed frame
HXL3_API double Angle3D(double* a, double* b);                    // 0 to pi
HXL3_API double Angle2D(double* a, double* b, double* about);     // 0 to 2 pi

// Distances of points (pt), lines (dt) and planes (pl).
HXL3_API double dist_pt_pt(double* a, double* b);
HXL3_API double dist_pt_dt(double* point, double* line);
HXL3_API double dist_pt_pl(double* point, double* plane);
HXL3_API double dist_pl_dt(double* plane, double* line);
HXL3_API double dist_pl_pl(double* a, double* b);
HXL3_API double dist_dt_dt(double tolerance, double* a, double* b);
// Where the line through q meets the plane through p; 0 if nowhere.
HXL3_API int xpln_ln(double tolerance, double* p, double* normal, double* q, double* direction, double* out);
HXL3_API void h1h2_dt_dt(double tolerance, double* l1, double* l2, double* h1, double* h2);  // closest points

// --- Matrices ---

HXL3_API void ProductM(int is_point, vector_3D& vector,
                       double (*matrix)[4]);  // moves a point (1) or direction
HXL3_API void ProductM(int is_point, double* vector, double (*matrix)[4]);
HXL3_API vector_3D prod_mat_pt(double (*matrix)[3], vector_3D vector);
HXL3_API void prod_mat(double* a, double* b, int n, double* product);  // n rows and columns: 3 or 4
HXL3_API void inverse_mat(double* matrix3);                            // in place
HXL3_API void rotation_inv(double* matrix4);                           // in place
HXL3_API void calcul_mat(double (*matrix)[4], vector_3D x, vector_3D y, vector_3D z,
                         vector_3D origin);  // into it
// The shortest motion of one ray onto another.
HXL3_API void matrice(double* p0, double* d0, double* p1, double* d1, double (*matrix)[4]);
HXL3_API int egal_id2(double (*matrix)[4], double tolerance, double size);  // 1 when it moves nothing
HXL3_API void copy(double* matrices, double (*matrix)[4], int i,
                   int direction);  // 1 into number i, 2 out of it
HXL3_API void copybmat(double* from, double*& to, int n);

// --- Traces ---

HXL3_API int fichier_trace(int level);  // whether to trace: -1 always, 0 if at all, 2 in detail
HXL3_API void fichier_trace(int kind, void* value, int newline);  // 0 text, 1 double, 2 int, 4 pointer
HXL3_API void fichier_trace(const char* a, const char* b, const char* c);
HXL3_API void fichier_trace_hist(const char* text, void* p1, void* p2, void* p3, void* p4);
HXL3_API std::ofstream* fichier_mov(int mode);  // motions; lent, null unless open. 0 opens it when tracing
HXL3_API void close_fichier_mov();
// Where a curve or surface was evaluated: a new stream, which the host deletes.
HXL3_API std::ofstream* fichier_surface(void* element, const char* text);
// The whole model of a solver, before an evaluation ('1') or after it ('2'), if TRACE_HXL asks for that.
HXL3_API void fichier_trace_hxl(ZYRDimensionSystem3* solver, char moment);
HXL3_API void passage(const char* text, void* element, void* dimension, double* u, double* v);
HXL3_API void passage(void* element, double* u, double* v, double* p, double* du, double* dv, double* duu,
                      double* duv, double* dvv);
HXL3_API void trace_matrice(int n, double* values, const char* title, eng_n* element, void* app);
HXL3_API char* fichier_xmit();  // the next numbered file for a model
HXL3_API char* itoc(int n);     // its last eight digits, until the next call
