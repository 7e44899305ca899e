#pragma once

// The vocabulary of the manager's interface: the enumerations, handles and records that the caller and the
// application exchange with it. The numbers are part of the interface, and the names of the values are what
// the journal and the debug transmit file write (enumeration_names.h).

#include <cstdint>

// The handles of a dimension system and its nodes. The caller compares them and passes them back, no more.
class HXL3_dimension_system;
class HXL3_g_node;           // a geometry, a rigid set or a spline curve
class HXL3_d_node;           // a dimension or constraint
class HXL3_r_node;           // a radius dimension
class HXL3_variable_g_node;  // a variable: free, or the value of a dimension or radius
class HXL3_e_node;           // an equation between variables
class HXL3_p_node;           // a point given by a parameter on a geometry, tied to a dimension

// --- Geometry, dimensions and equations, as the application describes them ---

// Directions are compared as follows: a line looks along itself, a plane along its normal, a sweep where it
// is swept, and a circle, ellipse, cylinder, cone or torus along its axis. The others have no direction.
enum HXL3_g_type : std::int32_t {
  HXL3_POINT = 0,
  HXL3_LINE = 1,
  HXL3_CIRCLE = 2,
  HXL3_PLANE = 3,
  HXL3_CYLINDER = 4,
  HXL3_SPHERE = 5,
  HXL3_SWEEP_SURFACE = 6,
  HXL3_PARAMETRIC_SURFACE = 7,
  HXL3_PARAMETRIC_CURVE = 8,
  HXL3_SPLINE_CURVE = 9,
  HXL3_SET = 10,
  HXL3_TORUS = 11,
  HXL3_CONE = 12,
  HXL3_ELLIPSE = 13,
};

// What holds between two geometries. Lines, planes and cylinders have no ends.
//
// Round geometry keeps its radius, until coincidence, tangency or an equal radius leaves no other way. A
// radius dimension holds it in any case, and so does a rigid set, or fixing the geometry.
enum HXL3_d_type : std::int32_t {
  // Between all geometry; HXL3_help_points says from where it is measured. Lines, cylinders and planes that
  // have a distance from a plane lie along it. So does the axis of a circle that is measured at its centre,
  // unless the circle nearly lies flat already: then it does.
  HXL3_DISTANCE = 0,
  // Between the directions of two geometries, and so are parallel and perpendicular: a line parallel to a
  // plane stands upright on it, and one perpendicular to it lies along it.
  HXL3_ANGLE = 1,
  // The centres of points and spheres and the axes of all others lie on each other, so circles on one axis
  // may stand apart. Planes have neither.
  HXL3_CONCENTRIC = 2,
  HXL3_RADIUS = 3,  // of one geometry, see HXL3_add_r
  HXL3_PARALLEL = 4,
  HXL3_PERPENDICULAR = 5,
  // A point lies on anything: on the curve of a circle, on the surface of a sphere. A line lies in a plane,
  // cylinder or sweep, a circle in a plane, cylinder or sphere. Two of a kind become one, radii included,
  // unless the application evaluates them.
  HXL3_COINCIDENT = 6,
  // Curves and surfaces touch, and look the same way there. Two of lines and planes can't. Whether a circle
  // touches another one from inside or outside stays as it is drawn.
  HXL3_TANGENT = 7,
  HXL3_EQUAL_RADIUS = 12,
  HXL3_DEPENDENCE = 15,       // the first is a curve or surface, and its shape follows the second
  HXL3_EQUAL_PARAMETER = 17,  // of two places on curves or surfaces, see HXL3_add_dp
  HXL3_SYMMETRIC = 50,        // of two of a kind, see HXL3_add_d3
};

enum HXL3_e_type : std::int32_t {
  HXL3_LINEAR_EQUATION = 0,
  HXL3_NON_LINEAR_EQUATION = 1,
};

// Whether two directions look the same way or against each other. What isn't specified stays as it is drawn.
enum HXL3_alignment : std::int32_t {
  HXL3_ALIGNMENT_NOT_SPECIFIED = 0,
  HXL3_ALIGNMENT_ALIGN = 1,
  HXL3_ALIGNMENT_ANTI_ALIGN = 2,
};

// On which side of a geometry the place lies where the dimension ends on the other one. The positive side is
// where a plane's normal points, and the outside of round geometry.
enum HXL3_half_space : std::int32_t {
  HXL3_HALF_SPACE_NOT_SPECIFIED = 0,
  HXL3_HALF_SPACE_POSITIVE = 1,
  HXL3_HALF_SPACE_NEGATIVE = 2,
};

// Of surfaces that touch: aligned, their normals agree, so one ball lies inside the other; against each
// other, it lies outside.
enum HXL3_surface_orientation : std::int32_t {
  HXL3_SURFACE_ORIENTATION_NOT_SPECIFIED = 0,
  HXL3_SURFACE_ORIENTATION_ALIGN = 1,
  HXL3_SURFACE_ORIENTATION_ANTI_ALIGN = 2,
};

// The value of a rigid distance or angle is as binding as parallel or coincident, and won't be changed. A
// conflict in which no other value takes part is over-defined, and not inconsistent.
enum HXL3_d_rigidity : std::int32_t {
  HXL3_DIMENSION_NON_RIGID = 0,
  HXL3_DIMENSION_RIGID = 1,
};

// Where a dimension ends on its geometry. It makes no difference for points, lines and planes.
enum HXL3_help_points : std::int32_t {
  HXL3_DIM_TO_HELP_POINT = 0,  // at the place that is given, and then wherever that moves on the boundary
  HXL3_DIM_TO_BOUNDARY = 1,    // on the curve of a circle or the surface, where it is nearest
  HXL3_DIM_TO_CENTRE = 2,      // at a sphere's centre, a cylinder's or circle's axis; else on the boundary
};

enum HXL3_parametric_type : std::int32_t {
  HXL3_PARAMETRIC_PERIODIC = 0,
  HXL3_PARAMETRIC_BOUNDED = 1,
};

// From which side of a discontinuity a curve or surface is evaluated.
enum HXL3_discontinuity_side : std::int32_t {
  HXL3_DS_LOWER = 0,
  HXL3_DS_UPPER = 1,
  HXL3_DS_NO_DISCONTINUITY = 2,
};

// Whether a rigid set can turn about its members: HXL3_DOF_ALL counts that as a freedom of a body, otherwise
// only the members count (a set of one line then has four freedoms).
enum HXL3_dof : std::int32_t {
  HXL3_DOF_GEOMETRIES_ONLY = 0,
  HXL3_DOF_ALL = 6,
};

enum HXL3_equation_status : std::int32_t {
  HXL3_EQUATION_OK = 0,
  HXL3_EQUATION_FAIL = 1,
};

// Handed over with a torus; no value of it means anything yet.
enum HXL3_torus_type : std::int32_t {};

// --- Statuses ---

// What takes part in a contradiction goes to where as many constraints as possible hold. One geometry is to
// blame for it; the others may be well-defined or under-defined while one of their constraints doesn't hold:
// its own status says so.
enum HXL3_g_node_status : std::int32_t {
  HXL3_G_UNKNOWN = 0,  // not evaluated yet
  HXL3_G_FIXED = 1,
  HXL3_G_OVER_DEFINED = 2,               // to blame, and there is a constraint too many
  HXL3_G_NOT_CONSISTENT = 3,             // stands for the next three: see HXL3_set_option
  HXL3_G_NOT_CONSISTENT_DIMENSIONS = 4,  // to blame, but with other values all could hold
  HXL3_G_NOT_CONSISTENT_OTHER = 5,       // no longer told
  HXL3_G_NOT_CONSISTENT_UNKNOWN = 6,     // no longer told
  HXL3_G_NOT_CHANGED = 7,                // of a parameter whose constraint can't change, or doesn't hold
  HXL3_G_WELL_DEFINED = 8,               // can't be anywhere else nearby
  HXL3_G_UNDER_DEFINED = 9,              // can still move
};

// Only a solved constraint is known to hold. One between geometry that can't move against each other may hold
// or not: that is for the application to measure. With any other status it doesn't have to hold.
enum HXL3_d_node_status : std::int32_t {
  HXL3_D_UNKNOWN = 0,                    // not evaluated yet
  HXL3_D_OVER_DEFINED = 1,               // takes part in a contradiction, with one too many
  HXL3_D_NOT_CONSISTENT = 2,             // stands for the next three, as for geometry
  HXL3_D_NOT_CONSISTENT_DIMENSIONS = 3,  // takes part in a contradiction that other values would end
  HXL3_D_NOT_CONSISTENT_OTHER = 4,       // no longer told
  HXL3_D_NOT_CONSISTENT_UNKNOWN = 5,     // no longer told
  HXL3_D_NOT_CHANGED = 6,                // stands for the next three
  HXL3_D_BETWEEN_SET_MEMBERS = 7,
  HXL3_D_BETWEEN_FIXED = 8,
  HXL3_D_NOT_SOLVED = 9,  // doesn't hold: beside a contradiction, or since no place was found
  HXL3_D_SOLVED = 10,
};

enum HXL3_node_type : std::int32_t {
  HXL3_G_NODE = 0,
  HXL3_D_NODE = 1,
  HXL3_MINIMUM_D_NODE = 2,
  HXL3_R_NODE = 3,
  HXL3_E_NODE = 4,
  HXL3_V_NODE = 5,
  HXL3_P_NODE = 6,
};

// --- What a call is asked to do ---

enum HXL3_option : std::int32_t {
  HXL3_OP_STATUS_240 = 0,
  HXL3_OP_STATUS_250 = 1,
  HXL3_OP_STATUS_260 = 2,
  HXL3_OP_STATUS_CURRENT = 3,
};

enum HXL3_evaluate_mode : std::int32_t {
  HXL3_EVALUATE_STANDARD = 0,
  HXL3_EVALUATE_RELAXATION = 1,
  HXL3_EVALUATE_NO_PROPAGATION = 2,
};

enum HXL3_move_eval_mode : std::int32_t {
  HXL3_MOVE_EVAL_STANDARD = 0,
  HXL3_MOVE_EVAL_RELAXATION = 1,
  HXL3_MOVE_EVAL_MINIMUM_MOVE = 2,
};

enum HXL3_drag_mode : std::int32_t {
  HXL3_DRAG_MINIMUM_MOVE = 0,
  HXL3_DRAG_MAXIMUM_MOVE = 1,
  HXL3_DRAG_RELAXATION = 2,
};

enum HXL3_drag_transformation : std::int32_t {
  HXL3_DT_TRANSLATION = 0,
  HXL3_DT_AXIAL_ROTATION = 1,
  HXL3_DT_GENERAL = 2,
};

enum HXL3_drag_option : std::int32_t {
  HXL3_DRAG_POSSIBLE = 0,
  HXL3_DRAG_SPECIFIC = 1,
};

enum HXL3_undo_mode : std::int32_t {
  HXL3_UNDO_TO_INITIAL = 0,
  HXL3_UNDO_TO_PREVIOUS = 1,
};

// --- What a call answers ---

enum HXL3_solve_type : std::int32_t {
  HXL3_FULL = 0,
  HXL3_INCREMENTAL = 1,
};

enum HXL3_drag_result : std::int32_t {
  HXL3_DRAG_SUCCEEDED = 0,
  HXL3_DRAG_FAILED = 1,
};

enum HXL3_m_and_e_outcome : std::int32_t {
  HXL3_M_AND_E_SUCCEEDED_EXACTLY = 0,
  HXL3_M_AND_E_SUCCEEDED = 1,
  HXL3__M_AND_E_FAILED = 2,  // two underscores: callers and journals know it so
};

enum HXL3_consbal_status : std::int32_t {
  HXL3_CONSBAL_COMPLETED = 0,
  HXL3_CONSBAL_INCOMPLETE = 1,
  HXL3_CONSBAL_NOT_EVALUATED = 2,
};

enum HXL3_dof_result_status : std::int32_t {
  HXL3_DOF_NOT_EVALUATED = 0,
  HXL3_DOF_UNKNOWN = 1,
  HXL3_DOF_SUCCEED = 2,
};

// One freedom of an under-defined geometry.
enum HXL3_dof_status : std::int32_t {
  HXL3_DOF_NOT_USED = 0,
  HXL3_DOF_STATIC = 1,
  HXL3_DOF_FREE = 2,
  HXL3_DOF_INSTANTANEOUS = 3,
  HXL3_DOF_STATIC_NORMAL = 4,
  HXL3_DOF_FREE_NORMAL = 5,
  HXL3_DOF_INSTANTANEOUS_NORMAL = 6,
};

enum HXL3_check_result : std::int32_t {
  HXL3_CHECK_POSSIBLE = 0,
  HXL3_CHECK_UNKNOWN = 1,
  HXL3_CHECK_NOT_POSSIBLE = 2,
  HXL3_CHECK_NOT_EVALUATED = 3,
};

enum HXL3_chirality_status : std::int32_t {
  HXL3_NOT_EVALUATED = 0,
  HXL3_CHIRALITY_NOT_CHANGEABLE = 1,
  HXL3_CHIRALITY_CHANGEABLE = 2,
};

enum HXL3_bs_status : std::int32_t {
  HXL3_BS_NOT_A_SPLINE = 0,
  HXL3_BS_BAD_DATA = 1,
  HXL3_BS_OK = 2,
};

enum HXL3_outcome : std::int32_t {
  HXL3_SUCCEEDED = 0,
  HXL3_INVALID_PARAMETERS = 1,
  HXL3_FAILED = 2,
};

// --- Spline curves ---

enum HXL3_bs_rigidity : std::int32_t {
  HXL3_BS_RIGID = 0,
  HXL3_BS_FLEXIBLE = 1,
};

enum HXL3_bs_periodicity : std::int32_t {
  HXL3_BS_NON_PERIODIC = 0,
  HXL3_BS_PERIODIC = 1,
};

enum HXL3_bs_rationality : std::int32_t {
  HXL3_BS_NON_RATIONAL = 0,
  HXL3_BS_RATIONAL = 1,
};

// Which fields of HXL3_bs_data are given, or asked for.
enum HXL3_bs_data_mask : std::uint32_t {
  HXL3_BS_RIGIDITY = 1,
  HXL3_BS_PERIODICITY = 2,
  HXL3_BS_RATIONALITY = 4,
  HXL3_BS_DEGREE = 8,
  HXL3_BS_N_POINTS = 16,
  HXL3_BS_CP_G_NODES = 32,
  HXL3_BS_CP_VECTORS = 64,
  HXL3_BS_CP_WEIGHTS = 128,
  HXL3_BS_INTERP_G_NODES = 256,
  HXL3_BS_INTERP_VECTORS = 512,
  HXL3_BS_INTERP_PARAMETERS = 1024,
  HXL3_BS_KNOT_VECTOR = 2048,
};

// A spline curve as the caller describes it, or reads it back. The caller owns the arrays.
//
// A spline is given by n_points control points or through n_points interpolation points. It has c control
// points: as many as n_points, and `degree` more when it is periodic and interpolated.
struct HXL3_bs_data {
  std::uint32_t mask = 0;  // HXL3_bs_data_mask bits
  HXL3_bs_rigidity rigidity = HXL3_BS_RIGID;
  HXL3_bs_periodicity periodicity = HXL3_BS_NON_PERIODIC;
  HXL3_bs_rationality rationality = HXL3_BS_NON_RATIONAL;
  std::int32_t degree = 0;
  std::int32_t n_points = 0;
  HXL3_g_node** cp_g_nodes = nullptr;      // c control points that are geometry of the model
  double* cp_vectors = nullptr;            // x, y, z of c control points
  double* cp_weights = nullptr;            // c
  HXL3_g_node** interp_g_nodes = nullptr;  // n_points
  double* interp_vectors = nullptr;        // x, y, z of n_points
  double* interp_parameters = nullptr;     // n_points, one more for a periodic spline
  double* knot_vector = nullptr;           // c + degree + 1, non-decreasing
};
