#pragma once

// Enumerations, handles and records of the manager's interface. The numbers of the enumerators are part of
// the interface. The journal and the debug transmit file show their names (enumeration_names.h).

#include <cstdint>

// Handles of a dimension system and of its nodes. An application can only compare them and pass them back.
class HXL3_dimension_system;
class HXL3_g_node;           // a geometry, a rigid set or a spline curve
class HXL3_d_node;           // a dimension or constraint
class HXL3_r_node;           // a radius dimension
class HXL3_variable_g_node;  // a variable: free, or the value of a dimension or radius
class HXL3_e_node;           // an equation between variables
class HXL3_p_node;           // the parameters of the place where a dimension ends on a curve or surface

// --- Geometry, dimensions and equations ---

// The direction of a geometry is that of a line, the normal of a plane, the direction in which a sweep is
// swept, and the axis of a circle, ellipse, cylinder, cone or torus. Other kinds have no direction.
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

// The types of constraints between two geometries. Lines, planes and cylinders are infinite, and a sweep is
// infinite along its direction.
//
// An evaluation only changes a radius if a coincidence, a tangency or an equal radius can't be satisfied
// otherwise. A radius that has a radius dimension only changes with the value of this dimension. The radius
// of geometry that is fixed or in a rigid set never changes.
enum HXL3_d_type : std::int32_t {
  // Between geometry of any kind. HXL3_help_points tells where it is measured. Lines, cylinders and planes at
  // a distance from a plane are parallel to it. So is the axis of a circle whose distance is measured at its
  // centre. But a circle that is already nearly parallel to the plane becomes parallel to it.
  HXL3_DISTANCE = 0,
  // Between the directions of two geometries, like HXL3_PARALLEL and HXL3_PERPENDICULAR. The direction of a
  // plane is its normal: a line that is parallel to a plane in this sense is orthogonal to its surface.
  HXL3_ANGLE = 1,
  // The centres or axes coincide. Points and spheres have a centre; lines, circles, ellipses, cylinders and
  // cones have an axis. Two concentric circles can therefore lie in different planes.
  HXL3_CONCENTRIC = 2,
  HXL3_RADIUS = 3,  // of one geometry, see HXL3_add_r
  HXL3_PARALLEL = 4,
  HXL3_PERPENDICULAR = 5,
  // A point lies on geometry of any kind: on the circumference of a circle, on the surface of a sphere. A
  // line lies in a plane, cylinder or sweep, a circle in a plane, cylinder or sphere. Two geometries of the
  // same kind become identical, including their radii. This isn't possible for curves and surfaces that the
  // application evaluates.
  HXL3_COINCIDENT = 6,
  // Curves and surfaces touch, with a common tangent or tangent plane. Lines and planes can't be tangent to
  // each other. Whether a circle touches another one from inside or outside doesn't change.
  HXL3_TANGENT = 7,
  HXL3_EQUAL_RADIUS = 12,
  HXL3_DEPENDENCE = 15,       // the shape of the first geometry, a curve or surface, depends on the second
  HXL3_EQUAL_PARAMETER = 17,  // of two parameter nodes, see HXL3_add_dp
  HXL3_SYMMETRIC = 50,        // of two geometries of the same kind, see HXL3_add_d3
};

enum HXL3_e_type : std::int32_t {
  HXL3_LINEAR_EQUATION = 0,
  HXL3_NON_LINEAR_EQUATION = 1,
};

// Whether two directions point the same way or opposite ways. If it isn't specified, it stays as it is.
enum HXL3_alignment : std::int32_t {
  HXL3_ALIGNMENT_NOT_SPECIFIED = 0,
  HXL3_ALIGNMENT_ALIGN = 1,
  HXL3_ALIGNMENT_ANTI_ALIGN = 2,
};

// The side of a geometry on which the other end of the dimension lies. The positive side of a plane is the
// one that its normal points to, the positive side of round geometry is the outside.
enum HXL3_half_space : std::int32_t {
  HXL3_HALF_SPACE_NOT_SPECIFIED = 0,
  HXL3_HALF_SPACE_POSITIVE = 1,
  HXL3_HALF_SPACE_NEGATIVE = 2,
};

// Whether the normals of two surfaces point the same way at their contact. If they do, one of two spheres
// lies inside the other. If they are opposite, the spheres touch from outside.
enum HXL3_surface_orientation : std::int32_t {
  HXL3_SURFACE_ORIENTATION_NOT_SPECIFIED = 0,
  HXL3_SURFACE_ORIENTATION_ALIGN = 1,
  HXL3_SURFACE_ORIENTATION_ANTI_ALIGN = 2,
};

// The application won't change the value of a rigid distance or angle, as if it were a parallel or coincident
// constraint. A conflict without any other value is therefore over-defined, and not inconsistent.
enum HXL3_d_rigidity : std::int32_t {
  HXL3_DIMENSION_NON_RIGID = 0,
  HXL3_DIMENSION_RIGID = 1,
};

// The place where a dimension ends on its geometry. It makes no difference for points, lines and planes.
enum HXL3_help_points : std::int32_t {
  HXL3_DIM_TO_HELP_POINT = 0,  // at the given point of the boundary, which an evaluation may move
  HXL3_DIM_TO_BOUNDARY = 1,    // at the point of the boundary that is nearest to the other geometry
  HXL3_DIM_TO_CENTRE = 2,      // at the centre of a sphere or the axis of a cylinder or circle
};

enum HXL3_parametric_type : std::int32_t {
  HXL3_PARAMETRIC_PERIODIC = 0,
  HXL3_PARAMETRIC_BOUNDED = 1,
};

// The side from which a curve or surface is evaluated at a discontinuity.
enum HXL3_discontinuity_side : std::int32_t {
  HXL3_DS_LOWER = 0,
  HXL3_DS_UPPER = 1,
  HXL3_DS_NO_DISCONTINUITY = 2,
};

// How the freedoms of a rigid set are counted. With HXL3_DOF_ALL it is a body with six freedoms. Otherwise,
// motions that map all its members onto themselves don't count: a set of one line has four freedoms.
enum HXL3_dof : std::int32_t {
  HXL3_DOF_GEOMETRIES_ONLY = 0,
  HXL3_DOF_ALL = 6,
};

enum HXL3_equation_status : std::int32_t {
  HXL3_EQUATION_OK = 0,
  HXL3_EQUATION_FAIL = 1,
};

// Passed with a torus. No values are defined yet.
enum HXL3_torus_type : std::int32_t {};

// --- Statuses ---

// Geometry whose constraints are in conflict is placed so that as many of them as possible are satisfied. One
// geometry is reported as the cause of the conflict. Other geometry may be well defined or under-defined
// although one of its constraints isn't satisfied: see the status of the constraint.
enum HXL3_g_node_status : std::int32_t {
  HXL3_G_UNKNOWN = 0,  // not evaluated yet
  HXL3_G_FIXED = 1,
  HXL3_G_OVER_DEFINED = 2,    // cause of a conflict, with a constraint too many
  HXL3_G_NOT_CONSISTENT = 3,  // instead of the next three, with HXL3_OP_STATUS_240 (HXL3_set_option)
  HXL3_G_NOT_CONSISTENT_DIMENSIONS = 4,  // cause of a conflict that other values would resolve
  HXL3_G_NOT_CONSISTENT_OTHER = 5,       // not reported any more
  HXL3_G_NOT_CONSISTENT_UNKNOWN = 6,     // not reported any more
  HXL3_G_NOT_CHANGED = 7,    // of a parameter node whose constraint can't change or isn't satisfied
  HXL3_G_WELL_DEFINED = 8,   // can't move
  HXL3_G_UNDER_DEFINED = 9,  // can still move
};

// Only HXL3_D_SOLVED guarantees that the constraint is satisfied. A constraint between geometry that can't
// move relative to each other isn't solved, and may be satisfied or not: the application can measure it.
enum HXL3_d_node_status : std::int32_t {
  HXL3_D_UNKNOWN = 0,                    // not evaluated yet
  HXL3_D_OVER_DEFINED = 1,               // part of a conflict, with a constraint too many
  HXL3_D_NOT_CONSISTENT = 2,             // instead of the next three, with HXL3_OP_STATUS_240
  HXL3_D_NOT_CONSISTENT_DIMENSIONS = 3,  // part of a conflict that other values would resolve
  HXL3_D_NOT_CONSISTENT_OTHER = 4,       // not reported any more
  HXL3_D_NOT_CONSISTENT_UNKNOWN = 5,     // not reported any more
  HXL3_D_NOT_CHANGED = 6,                // instead of the next three, without HXL3_OP_STATUS_260
  HXL3_D_BETWEEN_SET_MEMBERS = 7,
  HXL3_D_BETWEEN_FIXED = 8,
  HXL3_D_NOT_SOLVED = 9,  // not satisfied: next to a conflict, or no solution was found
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

// --- Options and modes of calls ---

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

// --- Results of calls ---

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
  HXL3__M_AND_E_FAILED = 2,  // with two underscores, as applications and journals spell it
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

// The kind of a degree of freedom, see HXL3_freedoms.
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

// The fields of HXL3_bs_data that are given or requested.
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

// The definition of a spline curve. The application owns the arrays.
//
// A spline is defined by n_points control points, or by n_points interpolation points. The number c of its
// control points is n_points, plus `degree` if the spline is periodic and interpolated.
struct HXL3_bs_data {
  std::uint32_t mask = 0;  // a combination of HXL3_bs_data_mask
  HXL3_bs_rigidity rigidity = HXL3_BS_RIGID;
  HXL3_bs_periodicity periodicity = HXL3_BS_NON_PERIODIC;
  HXL3_bs_rationality rationality = HXL3_BS_NON_RATIONAL;
  std::int32_t degree = 0;
  std::int32_t n_points = 0;
  HXL3_g_node** cp_g_nodes = nullptr;      // c control points, as geometry of the model
  double* cp_vectors = nullptr;            // c control points, as coordinates x, y, z
  double* cp_weights = nullptr;            // c weights
  HXL3_g_node** interp_g_nodes = nullptr;  // n_points interpolation points, as geometry of the model
  double* interp_vectors = nullptr;        // n_points interpolation points, as coordinates
  double* interp_parameters = nullptr;     // n_points, and for a periodic spline the end of its period
  double* knot_vector = nullptr;           // c + degree + 1 knots, non-decreasing
};
