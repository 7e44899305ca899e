/*
 * Writes the whole model to a text file as a sequence of numbered records. debug_xmit opens the
 * file and runs write_model, which writes a header, ranks the nodes in list_nodes and then writes
 * geometry and variables, splines, dimensions, radii, equations and sets. This order matters,
 * because a record can refer by tag only to what is already written; otherwise reference_to gives
 * a rank or 0. The writer of a node leaves its last record open, and write_model closes it and
 * advances position_.
 */
#include "interface/debug_xmit_writer.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "driver/idimension_system.h"
#include "foundation/journal.h"
#include "foundation/undoable.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "nodes/spline_g_node.h"

using kind = HXL3_g_node_type;

// Returns false if the file can't be opened, and otherwise the result of finish().
bool HXL3_enquiries::debug_xmit(const char* path, int samples, bool as_given) {
  HXL3_transmit_file file(path);
  if (!file.is_open()) return false;
  file.line("# HXL debug transmit file. Written by the 3D constraint manager.");
  file.line("# 3D HXL.  For version and resolution see below.");
  if (HXL3_current_globals().journal && HXL3_journal_command_counter >= 1)
    file.line("# Journal file command number " + std::to_string(HXL3_journal_command_counter));
  // Constructed only if as_given is set, but declared at this level so that it lives until the
  // function returns and covers the whole of write_model.
  std::optional<HXL3_as_drawn> view;
  if (as_given) view.emplace();
  HXL3_debug_xmit_writer(system_, file, samples).write_model();
  return file.finish();
}

// --- The whole model ---

void HXL3_debug_xmit_writer::write_model() {
  write_header();
  // Has to come before the first node is written: the writers look up ranks with at(), which
  // throws for a node that isn't listed.
  list_nodes();
  // `write_node` may write and close several records, but must leave its last one open, which is
  // closed here.
  const auto write = [this](const auto& nodes, const auto& write_node) {
    for (auto* node : nodes) {
      write_node(*node);
      ++position_;
      end_record();
    }
  };
  for (HXL3_basic_g_node* node : g_nodes_) {
    HXL3_g_node* g = node->as_g_node();
    const HXL3_variable_g_node* variable = node->as_variable_g_node();
    // Splines wait for the next loop. A variable with a main node gets no record, and equations
    // refer to the main node instead.
    if ((!g && !variable) || node->is_spline_g_node() || (variable && variable->main_node())) continue;
    // The writer returns the tag of the node's own record, not that of the shape written before
    // it, so constraints refer to the former.
    tags_[node] = g ? write_geometry(*g) : write_variable(*variable);
    ++position_;
    end_record();
  }
  // Splines are written after their points, whose tags they refer to.
  for (HXL3_basic_g_node* node : g_nodes_)
    if (const HXL3_spline_g_node* spline = node->as_spline_g_node()) {
      tags_[node] = write_spline(*spline);
      ++position_;
      end_record();
    }
  write(d_nodes_,
        [this](const HXL3_d_node& d) { d.is_logical() ? write_dimension(d) : write_valued_dimension(d); });
  write(r_nodes_, [this](const HXL3_r_node& r) { write_radius(r); });
  write(e_nodes_, [this](const HXL3_e_node& e) { write_equation(e); });
  // Sets list the tags of their members, so they come after geometry and splines.
  for (HXL3_basic_g_node* node : g_nodes_)
    if (HXL3_set_g_node* set = node->as_set_g_node()) {
      write_set(*set);
      ++position_;
      end_record();
    }
  file_.line("# end of data");
}

void HXL3_debug_xmit_writer::write_header() {
  const HXL3_globals& settings = HXL3_current_globals();
  file_.line("# Build Date/Time " __DATE__ " " __TIME__);
  end_record();
  file_.line("CLASS DISPLAY_LIST 0");
  file_.line("3D_DATA 1");
  file_.line("P3_DATA", int{model_.p3_set != nullptr});
  // atoi stops at the first character that isn't a digit, so a version text of 12.3 would give 12
  // here. SUB_VERSION has the full text.
  file_.line("HXL3_VERSION", std::atoi(HXL3_version));
  file_.line("RES_LINEAR", settings.linear_resolution);
  file_.line("RES_SIZE", settings.model_size);
  file_.line("SUB_VERSION", std::string_view(HXL3_version));
  file_.line("DEBUG_XMIT", 201);
  file_.line("FVERSION_NUMBER", int{HXL3_current_globals().op_status_option});
  file_.line("HXL_INITIALISED", int{model_.state <= HXL3_driver_state::reset});
  end_record();
}

void HXL3_debug_xmit_writer::list_nodes() {
  // Ranks count from 1 within each list, so a geometry and a dimension can both have rank 1. Rank
  // 0 isn't given out, which lets reference_to use it for a node that it can't find.
  const auto take = [this](auto& nodes, auto* node) {
    nodes.push_back(node);
    ranks_[node] = static_cast<int>(nodes.size());
  };
  HXL3_node_lists& lists = model_.node_lists;
  // Auxiliary and internal nodes are passed over here and below. They get no rank, so they must
  // not reach a writer that calls ranks_.at().
  for (const HXL3_g_node_list* list : lists.g_node_lists())
    for (HXL3_basic_g_node& node : *list)
      if (!node.is_auxiliary()) take(g_nodes_, &node);
  for (HXL3_d_node& d : lists.d_nodes)
    if (!d.is_internal()) take(d_nodes_, &d);
  for (HXL3_r_node& r : lists.r_nodes)
    if (!r.is_internal()) take(r_nodes_, &r);
  for (HXL3_e_node& e : lists.e_nodes) take(e_nodes_, &e);

  for (HXL3_basic_g_node* node : g_nodes_) {
    // Variables have a second count of their own, for the names v1, v2 and so on. The size is read
    // before the insertion, so the first variable gets 1.
    if (node->as_variable_g_node()) variable_ranks_.emplace(node, variable_ranks_.size() + 1);
    const HXL3_g_node* g = node->as_g_node();
    // In later states half edges stay without a rank, and references to them come out as 0.
    if (g && model_.state <= HXL3_driver_state::reset) {
      number_half_edges(g->h_nodes);
      number_half_edges(g->set_aside_h_nodes);
    }
    // Members are stored in the order of g_nodes_, from which write_node_fields derives their
    // numbers. An auxiliary set is treated as if there were none.
    if (const HXL3_set_g_node* set = g ? g->rigid_set() : nullptr; set && !set->is_auxiliary())
      members_[set].push_back(g);
  }
}

// Starts again at 1 for each list, so a half edge in h_nodes and one that is set aside can share a
// rank.
void HXL3_debug_xmit_writer::number_half_edges(const HXL3_node_list& half_edges) {
  int rank = 0;
  for (const HXL3_node& half_edge : half_edges) ranks_[&half_edge] = ++rank;
}

// --- Records ---

int HXL3_debug_xmit_writer::begin_record(const char* class_name) {
  file_.line(std::string("CLASS ") + class_name, next_tag_);
  // The number printed here is also the one returned, so a caller can close this record and still
  // refer to it from a later one.
  return next_tag_++;
}

void HXL3_debug_xmit_writer::write_labels(const void* application_pointer, const void* node) {
  file_.pointer("USER_LABEL", application_pointer);
  file_.pointer("HXL_LABEL", node);
}

// A tag takes precedence over a rank: a node of rank 3 that was written under tag 17 gives 17, but
// 3 before it was written. Null gives 0.
int HXL3_debug_xmit_writer::reference_to(const HXL3_node* node) const {
  for (const auto* numbers : {&tags_, &ranks_})
    if (const auto found = numbers->find(node); found != numbers->end()) return found->second;
  return 0;
}

// --- Geometry ---

void HXL3_debug_xmit_writer::write_node_fields(const HXL3_g_node& node) {
  file_.line("POSITION", position_);
  file_.line("VISIBLE", 2);
  file_.line("FIXED", int{node.is_itself_fixed});
  file_.line("FDEBUG_INT", ranks_.at(&node));
  write_labels(node.application_pointer(), &node);
  // Finds no entry for a node that has no set or an auxiliary one. Otherwise the number is the
  // node's place among the members, counted from 1.
  if (const auto set = members_.find(node.rigid_set()); set != members_.end()) {
    const auto member = std::ranges::find(set->second, &node);
    file_.line("FDEBUG_SET_INT", static_cast<int>(member - set->second.begin()) + 1);
  }
  file_.line("FDEBUG_CREATION_NUMBER", node.number);
  file_.line("FRUSTUM STATUS", int{node.status.current});
}

int HXL3_debug_xmit_writer::write_geometry(HXL3_g_node& node) {
  // The declared kind decides here, whereas write_dimension judges the need for a help point by
  // the solving kind.
  switch (node.geometry->declared_kind()) {
    case kind::parametric_curve:
    case kind::sweep_surface: return write_parametric_curve(node);
    case kind::parametric_surface: return write_parametric_surface(node);
    default: return write_simple_geometry(node);
  }
}

namespace {

// `shape` and `work` are the classes of the two records of a geometry. `place`, `direction` and `across` are
// fields of the first record, `reference` is the field by which the second record refers to the first.
struct record_names {
  // A null `direction` or `across` means that the record has no such field, and
  // write_simple_geometry skips it. The other names are used without a test, so a new kind has to
  // supply them.
  const char *shape, *place, *direction, *across, *work, *reference;
};

record_names names_of(kind declared) {
  switch (declared) {
    case kind::line: return {"LINE", "FBASE_POINT", "FDIRECTION", nullptr, "BOUNDED_LINE", "FMY_LINE TAG"};
    case kind::circle: return {"CIRCLE", "FBASE_POINT", "FAXIS", "FDIRECTION", "ARC", "FCIRCLE TAG"};
    case kind::ellipse: return {"ELLIPSE", "FBASE_POINT", "FAXIS", nullptr, "ELLIPTICAL_ARC", "FELLIPSE TAG"};
    case kind::plane: return {"PLANE", "FBASE_POINT", "FNORMAL", "FU", "WORK_PLANE", "FMY_PLANE TAG"};
    case kind::cylinder:
      return {"CYLINDER", "FBASE_POINT", "FAXIS", "FDIRECTION", "WORK_CYLINDER", "FMY_CYLINDER TAG"};
    case kind::sphere: return {"SPHERE", "FCENTRE", nullptr, nullptr, "WORK_SPHERE", "FMY_SPHERE TAG"};
    case kind::torus: return {"TORUS", "FBASE_POINT", "FAXIS", "FDIRECTION", "WORK_TORUS", "FMY_TORUS TAG"};
    case kind::cone: return {"CONE", "FBASE_POINT", "FAXIS", "FDIRECTION", "WORK_CONE", "FMY_CONE TAG"};
    // A kind without a case of its own is written as a point.
    default: return {"POINT", "FVALUE", nullptr, nullptr, "VERTEX", "FMY_POINT TAG"};
  }
}

}  // namespace

int HXL3_debug_xmit_writer::write_simple_geometry(const HXL3_g_node& node) {
  const HXL3_geometry& g = *node.geometry;
  const kind declared = g.declared_kind();
  const record_names names = names_of(declared);
  const int shape = begin_record(names.shape);
  file_.line(names.place, g.position());
  if (names.direction) file_.line(names.direction, g.direction());
  // Any perpendicular will do, so this direction says nothing about how the geometry is turned
  // about its axis.
  if (names.across) file_.line(names.across, any_perpendicular(g.direction()));
  if (declared == kind::sphere) file_.line("FU", HXL3_dir_3d::x_axis());
  if (declared == kind::ellipse) {
    file_.line("FMAJOR_AXIS", g.reference_direction());
    // Completes a right-handed system: the axis z and the major axis x give y.
    file_.line("FMINOR_AXIS", cross(g.direction(), g.reference_direction()));
  }
  // The cone is named separately, so its radius is written whatever has_radius() returns.
  if (g.has_radius() || declared == kind::cone) file_.line("FRADIUS", g.radius());
  if (declared == kind::ellipse || declared == kind::torus) {
    file_.line("FMAJOR_RADIUS", g.major_radius());
    file_.line("FMINOR_RADIUS", g.minor_radius());
  }
  if (declared == kind::cone) {
    file_.line("FSIN_ALPHA", g.cone_sin_alpha());
    file_.line("FCOS_ALPHA", g.cone_cos_alpha());
  }
  end_record();
  const int work = begin_record(names.work);
  write_node_fields(node);
  file_.line(names.reference, shape);
  return work;
}

void HXL3_debug_xmit_writer::write_set(HXL3_set_g_node& set) {
  const std::vector<const HXL3_g_node*>& members = members_[&set];
  HXL3_vec_3d sum;
  for (const HXL3_g_node* member : members) sum += member->geometry->position();
  const int shape = begin_record("SET_GEOM");
  // The mean of the members' positions: (0, 0, 0) and (4, 2, 0) give (2, 1, 0). For an empty set
  // the sum is written as it is, which avoids a division by zero.
  file_.line("POS", members.empty() ? sum : sum / static_cast<double>(members.size()));
  file_.line("YDIR", HXL3_dir_3d::y_axis());
  file_.line("ZDIR", HXL3_dir_3d::z_axis());
  end_record();
  begin_record("SET");
  write_node_fields(set);
  file_.line("FSET_GEOM TAG", shape);
  std::string tags = "MEMBER TAGS ";
  for (std::size_t i = 0; i < members.size(); ++i) {
    tags += std::to_string(reference_to(members[i])) + ' ';
    // Ends a line after eight tags and after the last one. Ten members give lines of 8 and 2 tags,
    // of which only the first starts with MEMBER TAGS. Without members no line is written.
    if (i % 8 != 7 && i + 1 < members.size()) continue;
    file_.line(tags);
    tags.clear();
  }
  file_.line("FDOF", int{set.geometry->dof_of_set_is_6()});
}

int HXL3_debug_xmit_writer::write_variable(const HXL3_variable_g_node& variable) {
  const int point = begin_record("POINT");
  // Takes the next row from the count that write_equation continues, so that variables and
  // equations don't overlap. Row 2 lands at 128 - 6 * 2 = 116.
  file_.line("FVALUE", HXL3_vec_3d(0.0, 0.0, 128 - 6 * row_++));
  end_record();
  const int tag = begin_record("VARIABLE");
  file_.line("POSITION", position_);
  file_.line("VISIBLE", 2);
  // Uses the same number as text_of, so the name matches the one in the text of the equations.
  file_.line("FNAME", "v" + std::to_string(variable_ranks_.at(&variable)));
  file_.line("FPOINT TAG", point);
  file_.line("FVALUE", variable.value());
  write_labels(variable.application_pointer(), &variable);
  file_.line("FRUSTUM STATUS", int{variable.status.current});
  file_.line("FDEBUG_INT", ranks_.at(&variable));
  return tag;
}
