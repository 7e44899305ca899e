/*
 * Turns dimensions, radii and equations into records of the debug transmit file. Help points,
 * definitions, centres and expressions are written first as small records of their own, because
 * the main record refers to them by tag. The main record is left open on return:
 * write_valued_dimension adds its fields behind those of write_dimension, and write_model closes
 * it. Ranks and variable names come from list_nodes, so that has to run first, and the tags of
 * geometry exist only once write_model has written it.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "interface/debug_xmit_writer.h"
#include "model/dimension_help_points.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"

// --- Dimensions ---

// Returns the tag of the second record, or -1 if the dimension stores no help point on the geometry.
int HXL3_debug_xmit_writer::write_help_point(const HXL3_d_node& d, HXL3_g_node& end) {
  const HXL3_geometry& geometry = *end.geometry;
  const HXL3_dimension_data* data = d.dimension_data();
  // Leaves before the first record is begun, so -1 also means that nothing was written.
  if (!data || !data->has_help_point_for(geometry)) return -1;
  HXL3_help_point place(geometry, data->is_to_centre(geometry));
  data->copy_help_point_for(geometry, place);
  const int point = begin_record("HELP_POINT_GEOM");
  file_.line("FVEC", data->help_point_position(geometry));
  if (place.has_uv()) {
    file_.line("FUPARAMETER", place.uv().u);
    file_.line("FVPARAMETER", place.uv().v);
  } else if (geometry.n_parameters() == 1 && place.has_parameter()) {
    file_.line("FUPARAMETER", place.parameter());
  }
  // The geometry record has to be complete before the data record starts, which refers to it by
  // the tag kept in `point`.
  end_record();
  const int tag = begin_record("HELP_POINT_DATA");
  file_.line("FH_POINT TAG", point);
  for (HXL3_g_node* each : {d.g_node_1(), d.g_node_2()})
    if (const HXL3_p_node* parameter = each->find_p_node(d)) {
      file_.line("FIXED", int{parameter->is_fixed()});
      file_.line("FRUSTUM STATUS", int{parameter->status()});
    }
  end_record();
  return tag;
}

namespace {

// Undoes an exchange of ends in the node, so that end 1 in the file is the application's first
// geometry. The end tags, help points and half spaces in the records follow this order.
std::array<HXL3_g_node*, 2> ends_as_named_by_application(const HXL3_d_node& d) {
  std::array ends{d.g_node_1(), d.g_node_2()};
  if (d.are_ends_exchanged) std::ranges::reverse(ends);
  return ends;
}

}  // namespace

// The whole record of a constraint without a value, and the middle part of the record of any other.
void HXL3_debug_xmit_writer::write_dimension(const HXL3_d_node& d) {
  const HXL3_dimension_data* data = d.dimension_data();
  const int definition = begin_record("HXL_IDIMENSION");
  file_.line("TYPE", int{d.dimension_type()});
  // A constraint without a value gets 0, so this number alone doesn't tell it from a dimension
  // whose value is 0.
  file_.line("VALUE", data && d.has_value() ? data->value() : 0.0);
  file_.line("FIXED_VALUE", int{d.is_rigid()});
  end_record();

  const std::array ends = ends_as_named_by_application(d);
  // Both help points are written ahead of the main record, which their records would otherwise cut
  // in two. Braces evaluate from left to right, so the first end gets the lower tags.
  const int places[] = {write_help_point(d, *ends[0]), write_help_point(d, *ends[1])};
  const bool is_symmetric = d.is_dimension(HXL3_SYMMETRIC);
  // Once the tag is stored, reference_to returns it for this node. Equations need it for a
  // variable whose main node is this dimension.
  tags_[&d] = begin_record(is_symmetric     ? "SYMMETRY_CONSTRAINT"
                           : d.is_logical() ? "CONSTRAINT"
                                            : "DIMENSION");
  file_.line("POSITION", position_);
  // The set is tested for null first, because two ends without a set would also compare equal.
  const bool is_in_one_set = ends[0]->rigid_set() && ends[0]->rigid_set() == ends[1]->rigid_set();
  // 0 for logical constraints, -2 for a dimension inside one set that has no variable link, and 2
  // for the rest.
  file_.line("VISIBLE", d.is_logical() ? 0 : is_in_one_set && !d.variable_link ? -2 : 2);
  file_.line("FEND_1 TAG", reference_to(ends[0]));
  file_.line("FEND_2 TAG", reference_to(ends[1]));
  for (const int i : {0, 1}) {
    const std::string number = std::to_string(i + 1);
    const HXL3_geometry &end = *ends[i]->geometry, &other = *ends[1 - i]->geometry;
    const bool needs_place = HXL3_help_point_class(end.solving_kind(), d.dimension_type(),
                                                   other.solving_kind()) != HXL3_help_need::nothing;
    // Falls back to the centre if this combination of kinds needs no place or if there are no
    // data, so that FNOT_CENTRE becomes 0.
    const HXL3_help_points meets = needs_place && data ? data->help_status(end) : HXL3_DIM_TO_CENTRE;
    // An end has either a reference to its HELP_POINT_DATA record or this flag, not both.
    if (places[i] > 0)
      file_.line("HP_DATA" + number + " TAG", places[i]);
    else
      file_.line("FNOT_CENTRE" + number, int{meets != HXL3_DIM_TO_CENTRE});
    if (needs_place) file_.line("FRUSTUM_DIMENSION_POINT" + number, int{meets});
  }
  file_.line("FDIMENSION TAG", definition);
  if (data && data->has_alignment()) file_.line("FALIGNMENT", int{data->alignment()});
  if (d.has_surface_orientation()) file_.line("FSURFACE_ORIENTATION", int{data->surface_orientation()});
  if (is_symmetric) file_.line("FMID_G TAG", reference_to(const_cast<HXL3_d_node&>(d).symmetry_plane()));
  file_.line("FDEBUG_INT", ranks_.at(&d));
  // Half edges get no tags, so these are their ranks. They are 0 once the driver state is past
  // reset, because list_nodes doesn't number them then.
  file_.line("FDEBUG_H_INT1", reference_to(&d.h_node_1()));
  file_.line("FDEBUG_H_INT2", reference_to(&d.h_node_2()));
  write_labels(d.application_pointer(), &d);
  file_.line("FRUSTUM STATUS", int{d.reported.current});
}

void HXL3_debug_xmit_writer::write_valued_dimension(const HXL3_d_node& d) {
  const auto [end1, end2] = ends_as_named_by_application(d);
  const int centre = begin_record("POINT");
  // Midway between the two ends: positions (0, 0, 0) and (10, 4, 0) give (5, 2, 0).
  file_.line("FVALUE", 0.5 * (end1->geometry->position() + end2->geometry->position()));
  end_record();
  const HXL3_variable_g_node* variable = d.variable_node();
  int expression = 0;
  if (variable) {
    expression = begin_record("EXPRESSION");
    file_.line("EXPRESSION", "v" + std::to_string(variable_ranks_[variable]));
    end_record();
  }
  write_dimension(d);

  // indexed by the half spaces of the first and second end
  constexpr int half_spaces[3][3] = {{0, 3, 4}, {1, 5, 6}, {2, 7, 8}};
  // The half spaces serve directly as indices, so their values must stay within 0 to 2. For
  // example, 0 at the first end and 2 at the second give 4, while 1 and 2 give 6. The nine codes
  // differ, so both half spaces can be read back from one number.
  file_.line("FHALF_SPACE", half_spaces[d.half_space_of(*end1)][d.half_space_of(*end2)]);
  file_.line("FCENTRE TAG", centre);
  file_.line("N_ROOT", 0);
  file_.line("DISTANCE", 0.0);
  file_.line("RATIO", 0.5);
  file_.line("DISPLAY_VEC", HXL3_dir_3d::z_axis());
  file_.line("CIR_CENTRE", d.depends_on_help_points() ? 1 : -1);
  if (const HXL3_g_node* axis = d.angle_axis()) {
    file_.line("FANGLE_AXIS TAG", reference_to(axis));
    file_.line("FPLANAR_ANGLE", 1);
  }
  if (variable) {
    file_.line("FDEBUG_V_INT", ranks_[variable]);
    file_.line("FEXPRESSION TAG", expression);
    file_.line("FEXPRESSION FRUSTUM STATUS", int{variable->status.current});
  }
  if (d.is_dimension(HXL3_ANGLE)) file_.line("FHXL_ANGLE", 1);
  write_labels(d.application_pointer(), &d);
}

// --- Radii ---

void HXL3_debug_xmit_writer::write_radius(const HXL3_r_node& r) {
  const HXL3_g_node& g = r.g_node();
  // A radius has a single end, so its centre is the position of that geometry and not a midpoint.
  const int centre = begin_record("POINT");
  file_.line("FVALUE", g.geometry->position());
  end_record();
  const int definition = begin_record("HXL_IDIMENSION");
  file_.line("TYPE", int{HXL3_RADIUS});
  file_.line("VALUE", r.dimension_data()->value());
  end_record();
  const HXL3_variable_g_node* variable = r.variable_node();
  int formula = 0;
  if (variable) {
    formula = begin_record("FORMULA");
    file_.line("EXPRESSION ref");
    end_record();
  }
  tags_[&r] = begin_record("DIMENSION");
  file_.line("POSITION", position_);
  file_.line("VISIBLE", 2);
  file_.line("FEND_1 TAG", reference_to(&g));
  file_.line("FDIMENSION TAG", definition);
  file_.line("FDEBUG_INT", ranks_.at(&r));
  write_labels(r.application_pointer(), &r);
  file_.line("FCENTRE TAG", centre);
  file_.line("N_ROOT", 0);
  file_.line("DISTANCE", 25.0);
  file_.line("RATIO", 0.5);
  file_.line("DISPLAY_VEC", HXL3_dir_3d::z_axis());
  file_.line("CIR_CENTRE", -1);
  // Without a variable the record has all its fields here, and `formula` is still 0.
  if (!variable) return;
  file_.line("FDEBUG_V_INT", ranks_[variable]);
  file_.line("FFORMULA TAG", formula);
}

// --- Equations ---

std::string HXL3_debug_xmit_writer::text_of(const HXL3_e_node& e, double constant) const {
  const auto name_of = [this](const HXL3_cf_node& term) {
    return "v" + std::to_string(variable_ranks_.at(&term.variable()));
  };
  std::string text;
  // For a non-linear equation the text merely lists the variables, as in f(v1,v2)=0, and the
  // constant isn't used.
  if (!e.is_linear_type()) {
    for (const HXL3_cf_node* term : e.links()) text += (text.empty() ? "f(" : ",") + name_of(*term);
    return text + ")=0";
  }
  for (const HXL3_cf_node* term : e.links()) {
    const double factor = term->coefficient();
    // A factor of 1 or -1, within the angular tolerance, is reduced to its sign. The coefficients
    // 1 and -2 thus give v1 and then -2*v2.
    const std::string number = HXL3_is_zero_angle(factor - 1.0)   ? ""
                               : HXL3_is_zero_angle(factor + 1.0) ? "-"
                                                                  : HXL3_text_of(factor) + "*";
    // A plus sign is needed only between terms, and only where the number doesn't bring its own
    // minus.
    if (!text.empty() && !number.starts_with('-')) text += '+';
    text += number + name_of(*term);
  }
  // The constant is left out only if it was given with the equation and is zero. One that the
  // application supplies appears even when it is 0.
  if (!e.has_given_constant() || !HXL3_is_zero_angle(constant))
    text += (std::signbit(constant) ? "" : "+") + HXL3_text_of(constant);
  return text + "=0";
}

void HXL3_debug_xmit_writer::write_equation(const HXL3_e_node& e) {
  const bool is_linear = e.is_linear_type();
  // Variables and equations share row_, so that their heights differ. Row 3 lands at 128 - 6 * 3 =
  // 110. A non-linear equation uses up a row too.
  const double height = 128 - 6 * row_++;
  begin_record(is_linear ? "EQUATION" : "NL_EQUATION");
  file_.line("POSITION", position_ + 1);
  file_.line("VISIBLE", 2);
  if (is_linear) {
    file_.line("FPOSITION", HXL3_vec_3d(0.0, 0.0, height));
    file_.begin_list("TERMS");
    for (const HXL3_cf_node* term : e.links()) {
      // A variable with a main node gets no record of its own in write_model, so the term points
      // to that node. Dimensions and radii are written before equations, so their tags are known
      // by now.
      const HXL3_node* driven = term->variable().main_node();
      file_.value(term->coefficient());
      file_.value(reference_to(driven ? driven : &term->variable()));
    }
    file_.end_list();
    // The constant of an angular equation is converted from radians to degrees: -π/2 becomes -90.
    // The coefficients are written unchanged.
    const double constant = e.constant() * (e.is_angular() ? 180.0 / std::numbers::pi : 1.0);
    file_.line("FCONST", constant);
    file_.line("FSTRING", text_of(e, constant));
    // given with the equation; otherwise the application is asked for it
    file_.line("FGIVEN", e.has_given_constant() ? 3 : 2);
  } else {
    file_.line("FPOSITION", HXL3_vec_3d(100.0, height, 100.0));
  }
  write_labels(e.application_pointer(), &e);
  // text_of returns before it reads the constant of such an equation, so 0.0 is only a filler.
  if (!is_linear) file_.line("FSTRING", text_of(e, 0.0));
  file_.line("FRUSTUM STATUS", int{e.reported.current});
  file_.line("FDEBUG_INT", ranks_.at(&e));
}
