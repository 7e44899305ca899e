/*
 * Sets up the equations of one part of the constraint graph, evaluates them and moves the geometry
 * by the solver's steps. Nodes first get entries, and whatever may move gets columns, one per
 * unknown; rows of equations then refer to these columns. A step only changes bodies, numbers and
 * help parameters and sets a flag. The next evaluation brings the places of following geometry up
 * to date before it computes residuals and derivatives. Lengths are the common unit of unknowns
 * and residuals, so angles are scaled by the size of the system. States can be saved and restored,
 * and commit hands on the final one.
 */
#include "numeric/subdiagram.h"

#include <algorithm>
#include <numbers>
#include <optional>
#include <utility>

#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "values/swp_3d.h"

// Fresh memory from the operating system may take as long as solving the equations. So pieces of up to four
// megabytes are kept for the next system; the pool takes no larger ones. All threads share them, since only
// one thread solves at a time. Some runtimes free thread-local memory too early.
std::pmr::memory_resource* HXL3_subdiagram::kept_memory() {
  constexpr std::size_t largest_piece = std::size_t(1) << 22;
  // One block per chunk keeps the pool from reserving several large pieces ahead. The pool has no
  // lock, so two threads must not use it at once.
  static std::pmr::unsynchronized_pool_resource kept(
      {.max_blocks_per_chunk = 1, .largest_required_pool_block = largest_piece});
  return &kept;
}

// One full turn weighs as much as the size of the system: with a size of 100, a radian counts as
// 100 / 6.283 = 15.9 of length.
HXL3_subdiagram::HXL3_subdiagram(double size)
    : size_(size), length_per_radian_(size / (2.0 * std::numbers::pi)) {}

// Nodes point to entries that end with this system, so the pointers are cleared; the next system
// would otherwise take them for its own. The rows are only destroyed in place, and their memory
// isn't given back here.
HXL3_subdiagram::~HXL3_subdiagram() {
  for (HXL3_subdiagram_geometry_entry& each : entries_) each.node.geometry_entry = nullptr;
  for (HXL3_matrix_row* row : rows_) std::destroy_at(row);
}

// --- Unknowns ---

HXL3_subdiagram_geometry_entry& HXL3_subdiagram::entry(HXL3_basic_g_node& node) {
  if (node.geometry_entry) return *node.geometry_entry;
  // The node and other entries keep this address, so entries_ must not move its elements when it
  // grows.
  HXL3_subdiagram_geometry_entry& made = entries_.emplace_back(node);
  node.geometry_entry = &made;
  HXL3_g_node* g_node = node.as_g_node();
  // A member of a set is carried by whatever carries the set, but only if the set has its entry
  // already. Sets therefore have to be entered before their members.
  if (g_node && g_node->set_entry)
    if (HXL3_subdiagram_geometry_entry* set = g_node->set_or_self()->geometry_entry)
      made.carrier = set->carrier;
  if (made.carrier->body.freedom_count() > 0) followers_.push_back(&made);
  return made;
}

// To be called once per node: a second call would reuse the entry but give it a second group of
// columns.
HXL3_subdiagram_geometry_entry& HXL3_subdiagram::add_unknown(HXL3_basic_g_node& node) {
  HXL3_subdiagram_geometry_entry& added = entry(node);
  HXL3_g_node* g_node = node.as_g_node();
  if (g_node && g_node->is_first_of_dependence()) return added;  // it follows other geometry
  added.free_body(length_per_radian_, node.type);
  const HXL3_variable_g_node* variable = node.as_variable_g_node();
  const bool has_free_radius = g_node && g_node->radius_free();
  if (has_free_radius)  // constraints may ask for a radius of 0
    added.number.range.low = g_node->radius_entries.is_empty() ? 2.0 * HXL3_linear_resolution() : 0.0;
  if (variable && variable->is_angle()) {
    // The column counts in lengths, and the unit turns it back into radians: with a size of 100, a
    // change of 1 in the column is 0.063 radians.
    added.number.unit = 1.0 / length_per_radian_;
    const bool is_signed = variable->main_dimension()->angle_axis();
    // Without an axis the angle has no sign, so it stays between 0 and pi and doesn't wrap around.
    if (!is_signed) added.number.range = {0.0, std::numbers::pi, false};
  } else if (variable && variable->main_node()) {
    added.number.range.low = 0.0;  // it drives a length
  }
  if (variable && variable->measured_value(added.number.value)) added.number.start = added.number.value;
  enter_columns(added, variable || has_free_radius);
  return added;
}

// The freedoms come from the given kind instead of the node's own type. No scalar is entered, so a
// radius stays as it is.
void HXL3_subdiagram::add_mover(HXL3_g_node& node, HXL3_g_node_type as_kind) {
  HXL3_subdiagram_geometry_entry& added = entry(node);
  if (node.is_first_of_dependence()) return;
  added.free_body(length_per_radian_, as_kind);
  enter_columns(added, false);
}

void HXL3_subdiagram::add_follower(HXL3_g_node& node, HXL3_g_node& leader) {
  HXL3_subdiagram_geometry_entry& added = entry(node);
  // Takes the leader's carrier, not the leader itself, so a chain of followers leads straight to
  // the body that moves. The carrier is read now; a later change of the leader's carrier wouldn't
  // reach this entry.
  added.carrier = entry(leader).carrier;
  followers_.push_back(&added);
}

// Freedoms of the body come first, then the scalar. With 12 unknowns so far, a body with three
// freedoms and a free radius gets columns 12 to 15, and its block starts at 12. The list of kinds
// must grow with each column, since it is indexed alike.
void HXL3_subdiagram::enter_columns(HXL3_subdiagram_geometry_entry& added, bool has_scalar) {
  const int first = unknown_count_;
  for (HXL3_body::freedom& f : added.body) {
    f.column = unknown_count_++;
    unknown_kinds_.push_back(f.is_turn() ? HXL3_unknown_kind::rotation : HXL3_unknown_kind::translation);
  }
  if (has_scalar) {
    added.number.column = unknown_count_++;
    const bool drives = added.node.as_variable_g_node();
    unknown_kinds_.push_back(drives ? HXL3_unknown_kind::parameter : HXL3_unknown_kind::radius);
    with_scalars_.push_back(&added);
  }
  // A body without freedoms or scalar adds no block and needn't be moved.
  if (unknown_count_ == first) return;
  column_blocks_.push_back(first);
  movers_.push_back(&added);
  followers_.push_back(&added);
}

namespace {

// The lengths of the derivatives with respect to t or u, and to v.
std::array<double, 2> speeds_at(const HXL3_geometry& geometry, const std::array<double, 2>& parameters) {
  // With one parameter there is no second direction, so its speed is given as 0.
  if (geometry.n_parameters() != 2) return {length(geometry.evaluate(parameters[0]).first), 0.0};
  const HXL3_surface_evaluation at = geometry.evaluate_surface(parameters[0], parameters[1]);
  return {length(at.u), length(at.v)};
}

// A sweep has no normal where its profile runs along the direction of the sweep. The parameter starts next to
// such a place: at the first distance that has a normal, from a millionth of the range on.
double off_fold(const HXL3_geometry& sweep, double t) {
  const HXL3_swp_3d surface(sweep);
  const HXL3_parameter_range range = sweep.parameter_limits();
  if (surface.has_normal(t)) return t;
  // The distances double, so about 20 of them span the whole range, and the forward side is tried
  // first at each. A place outside the range is skipped, even one that would wrap around.
  for (double step = 1e-6 * range.length(); step < range.length(); step *= 2.0)
    for (const double beside : {t + step, t - step})
      if (HXL3_clamp_or_wrap_parameter(range, beside) == beside && surface.has_normal(beside)) return beside;
  return t;
}

}  // namespace

HXL3_scalar_unknown& HXL3_subdiagram::parameter(HXL3_d_node& dimension, HXL3_g_node& end, int index) {
  const auto place = place_at_.find({&dimension, &end});
  return (place != place_at_.end() ? *place->second : enter_place(dimension, end, false)).parameters[index];
}

HXL3_scalar_unknown& HXL3_subdiagram::parameter(const HXL3_p_node& place, int index) {
  HXL3_d_node& dimension = *place.d_node();
  // Compared by the source of the dimension, so a place also counts if it was entered through
  // another dimension with the same source.
  const auto is_entered = [&](const help_place& p) {
    return p.dimension->source() == &dimension && p.end == &place.g_node();
  };
  const auto entered = std::ranges::find_if(help_places_, is_entered);
  if (entered != help_places_.end()) return entered->parameters[index];

  // An end is known if its carrier can't move, it has no scalar unknown and its shape depends on
  // no column. Unknowns must be entered before this is asked, or an end would pass for known too
  // early.
  const auto is_known = [this](HXL3_g_node* end) {
    const HXL3_subdiagram_geometry_entry& at = entry(*end);
    return at.carrier->body.freedom_count() == 0 && at.number.column < 0 && shapes_.columns_of(*end).empty();
  };
  const bool is_held = std::ranges::all_of(dimension.ends(), is_known);
  // Between known ends the help points are constant. They are moved before the place is entered,
  // because enter_place starts from the parameters that the dimension holds.
  if (is_held) dimension.move_help_points();
  const bool is_first = dimension.g_node_1() == &place.g_node();
  return enter_place(dimension, is_first ? *dimension.g_node_1() : *dimension.g_node_2(), is_held)
      .parameters[index];
}

HXL3_subdiagram::help_place& HXL3_subdiagram::enter_place(HXL3_d_node& dimension, HXL3_g_node& end,
                                                          bool is_held) {
  const HXL3_geometry& geometry = *end.geometry;
  std::array<HXL3_parameter_range, 2> ranges{geometry.parameter_limits(), {}};
  std::array start{0.0, 0.0};
  if (geometry.n_parameters() == 2) {
    geometry.parametric_surface_limits(ranges[0], ranges[1]);
    dimension.dimension_data()->help_uv_parameters_for(geometry, start[0], start[1]);
  } else {
    start[0] = dimension.end_parameter(end);
    if (geometry.solving_kind() == HXL3_g_node_type::sweep_surface) start[0] = off_fold(geometry, start[0]);
  }
  help_place& place = help_places_.emplace_back(&dimension, &end);
  // The map keeps the address of the place, so help_places_ must not move its elements either.
  place_at_.emplace(std::pair(&dimension, &end), &place);
  if (!is_held) column_blocks_.push_back(unknown_count_);
  const std::array<double, 2> speeds = speeds_at(geometry, start);
  for (int i = 0; i < std::max(1, geometry.n_parameters()); ++i) {
    // A change of 1 in the column moves the point by about one unit of length. With a speed of 50,
    // a range of 2 pi and a size of 100, the unit is min(0.02, 0.063) = 0.02. The second bound
    // keeps it finite where the speed is 0.
    const double unit = std::min(1.0 / speeds[i], ranges[i].length() / size_);  // at a pole, the speed is 0
    place.parameters[i] = {start[i], start[i], is_held ? -1 : unknown_count_++, unit, ranges[i]};
    if (!is_held) unknown_kinds_.push_back(HXL3_unknown_kind::parameter);
  }
  return place;
}

void HXL3_subdiagram::add_dependences(std::span<HXL3_v_node* const> among) {
  if (!HXL3_current_graph().seen.has_geometry(HXL3_kinds_seen::evaluated)) return;
  for (HXL3_v_node* v : among)
    if (HXL3_d_node* d = v->as_d_node(); d && d->is_dependence()) shapes_.add(*d, entry(*d->g_node_2()));
  // Put in order only once the last dependence is in.
  if (!shapes_.is_empty()) shapes_.put_in_order();
}

// --- The equations ---

void HXL3_subdiagram::enter_row(HXL3_matrix_row& row) {
  rows_.push_back(&row);
  // The equations of a row share one copy of its columns. The gathered list is emptied afterwards,
  // ready for the next row.
  const std::span columns(std::pmr::polymorphic_allocator<int>(&columns_).allocate(row_columns_.size()),
                          row_columns_.size());
  std::ranges::copy(row_columns_, columns.begin());
  row_columns_.clear();
  for (int i = 0; i < row.equation_count(); ++i)
    equations_.push_back({&row, i, row.is_angle(i), 0.0, columns, {}});
  // Moves on with every row that isn't a goal, so goals have to be entered last. After rows with
  // two equations and one, it is 3, and later goals leave it there.
  if (!row.is_goal()) goals_start_ = equations_.size();
}

// Side by side, in the order in which solvers read them.
void HXL3_subdiagram::lay_out_derivatives() {
  // Counted first, since the equations point into the array and growing it later would leave them
  // behind. Equations with 6, 6 and 4 columns start at 0, 6 and 12.
  std::size_t count = 0;
  for (const equation& each : equations_) count += each.columns.size();
  derivatives_.resize(count);
  double* next = derivatives_.data();
  for (equation& each : equations_) {
    each.derivatives = {next, each.columns.size()};
    next += each.columns.size();
  }
}

bool HXL3_subdiagram::evaluate() {
  // The last equation has no derivatives yet at the first evaluation, or when rows were added
  // since; then everything is laid out anew.
  if (!equations_.empty() && !equations_.back().derivatives.data()) lay_out_derivatives();
  // Bodies carry their followers first, then the dependent shapes follow, and only then do rows
  // read the geometry. On failure, equations are left partly new and partly old, so the caller has
  // to restore a state or evaluate again.
  bring_followers();
  shapes_.follow();
  equation* next = equations_.data();
  for (const HXL3_matrix_row* row : rows_) {
    if (!evaluate_row(*row, next)) return false;
    next += row->equation_count();
  }
  if (!shapes_.is_empty() && !differentiate_shapes()) return false;
  // What has been accepted counts as zero from here on. Only the leading equations have such a
  // value, and none before accept_errors was called.
  for (std::size_t i = 0; i < accepted_.size(); ++i) equations_[i].residual -= accepted_[i];
  return true;
}

bool HXL3_subdiagram::evaluate_row(const HXL3_matrix_row& row, equation* first) {
  std::array<HXL3_equation, HXL3_matrix_row::max_equations> stated;
  const std::span<equation> equations(first, row.equation_count());
  for (std::size_t k = 0; k < equations.size(); ++k) {
    std::ranges::fill(equations[k].derivatives, 0.0);
    stated[k].residual = 0.0;
    // The row writes straight into the derivatives of the system, which are cleared first so that
    // nothing remains from the last evaluation.
    stated[k].derivatives_ = equations[k].derivatives.data();
  }
  if (!row.evaluate(stated.data())) return false;
  for (std::size_t k = 0; k < equations.size(); ++k) {
    const std::span<double> derivatives = equations[k].derivatives;
    equations[k].residual = stated[k].residual;
    if (equations[k].is_angle) {
      // An angle that is off by 0.001 counts as 0.0159 of length with a size of 100. Its
      // derivatives need the same factor, or the step would be wrong.
      equations[k].residual *= length_per_radian_;
      for (double& derivative : derivatives) derivative *= length_per_radian_;
    }
    // A single NaN or infinity makes the sum not finite, and infinities of opposite sign give NaN,
    // so one test serves the whole equation.
    double sum = equations[k].residual;  // finite as long as each is
    for (const double derivative : derivatives) sum += derivative;
    if (!std::isfinite(sum)) return false;
  }
  return true;
}

void HXL3_subdiagram::accept_errors() {
  accepted_.resize(equations().size());
  // Added up because residuals already lack what was accepted before. If 0.3 was accepted and the
  // raw error is now 0.5, the residual is 0.2 and the new total is 0.5.
  for (std::size_t i = 0; i < accepted_.size(); ++i) accepted_[i] += equations_[i].residual;
}

// --- Steps ---

namespace {

// The part of the step that leads to the next corner along a parameter; more than 1 if there is none.
double part_to_corner(const HXL3_subdiagram_state::help_place& place, int parameter, const double* columns) {
  const HXL3_geometry& geometry = *place.end->geometry;
  const auto& [u, v] = place.parameters;
  const double step = place.parameters[parameter].change_by(columns);
  if (geometry.n_parameters() < 2) return geometry.curve_step_to_discontinuity(u.value, step, u.side);
  // Only one parameter moves at a time, so each gets its own part up to a corner.
  return geometry.surface_step_to_discontinuity(u.value, v.value, parameter == 0 ? step : 0.0,
                                                parameter == 1 ? step : 0.0, u.side, v.side);
}

}  // namespace

// Without goals there is no hand to follow: then the nearest solution is mostly on this side of the pole.
std::optional<double> HXL3_subdiagram::pole_on_path(const help_place& place, int parameter,
                                                    const double* columns) const {
  const HXL3_scalar_unknown &along = place.parameters[parameter], &around = place.parameters[1 - parameter];
  if (goals().empty() || !around.range.periodic || along.part_within_range(columns) >= 1.0) return {};
  const double bound = along.change_by(columns) > 0.0 ? along.range.high : along.range.low;
  const HXL3_surface_evaluation there = parameter == 0
                                            ? place.end->geometry->evaluate_surface(bound, around.value)
                                            : place.end->geometry->evaluate_surface(around.value, bound);
  constexpr double longest = 10.0;  // in resolutions: a cone begins one resolution beside its apex
  // The length once around the surface at the bound. At the pole of a sphere it is 0, so the step
  // may pass over it; a wide rim is a real bound.
  const double circumference = length(parameter == 0 ? there.v : there.u) * around.range.length();
  return circumference < longest * HXL3_linear_resolution() ? std::optional(bound) : std::nullopt;
}

void HXL3_subdiagram::for_each_limit(const double* columns, auto visit) const {
  for (const HXL3_subdiagram_geometry_entry* each : with_scalars_)
    visit(each->number, each->number.part_within_range(columns));
  for (const help_place& place : help_places_)
    for (const int i : {0, 1}) {
      // A parameter that passes over a pole isn't stopped by its range, since take_step carries it
      // to the other side. Corners limit it all the same.
      if (!pole_on_path(place, i, columns))
        visit(place.parameters[i], place.parameters[i].part_within_range(columns));
      visit(place.parameters[i], part_to_corner(place, i, columns));
    }
}

// Marks columns whose limit leaves next to nothing of the step, so that the caller can solve again
// without them. Otherwise limit_step would shrink the whole step to almost zero.
bool HXL3_subdiagram::hold_at_limits(const double* columns, std::vector<char>& is_held) const {
  const double nothing =
      1e-2 * HXL3_linear_resolution();  // an earlier step mostly ends a little before the bound
  bool has_held = false;
  for_each_limit(columns, [&](const HXL3_scalar_unknown& unknown, double part) {
    // The part is tested first, so that a place with column -1, which takes no step, returns
    // before the column is read.
    if (part >= 1.0 || part * std::abs(columns[unknown.column]) > nothing) return;
    // Only newly held columns count, so a loop that repeats until this returns false comes to an
    // end.
    has_held |= !is_held[unknown.column];  // where the step is NaN, it is held already
    is_held[unknown.column] = true;
  });
  return has_held;
}

double HXL3_subdiagram::limit_step(std::span<double> step) const {
  double part = 1.0;
  // The tightest limit shortens the whole step, which keeps its direction. Parts of 0.4 and 1.7
  // give 0.4, and the step is never lengthened.
  for_each_limit(step.data(),
                 [&part](const HXL3_scalar_unknown&, double to_limit) { part = std::min(part, to_limit); });
  for (double& column : step) column *= part;
  return part;
}

void HXL3_subdiagram::take_step(const double* columns) {
  for (HXL3_subdiagram_geometry_entry* each : movers_) each->body.take_step(columns);
  for (HXL3_subdiagram_geometry_entry* each : with_scalars_) each->number.take_step(columns);
  for (help_place& place : help_places_)
    for (const int i : {0, 1}) {
      HXL3_scalar_unknown &along = place.parameters[i], &around = place.parameters[1 - i];
      if (const std::optional<double> pole = pole_on_path(place, i, columns)) {
        // Reflected at the pole: from 1.4 with a step of 0.3 and the pole at 1.5, the parameter
        // would reach 1.7 and goes to 1.3 instead. The other one turns by half its range, as the
        // point comes down on the far side.
        along.change(2.0 * (*pole - along.value) - along.change_by(columns));
        around.change(0.5 * around.range.length());
      } else {
        along.take_step(columns);
      }
    }
  have_moved_ = true;
}

// Only when equations are evaluated: there are many more steps and states.
void HXL3_subdiagram::bring_followers() {
  // The flag is cleared here, so evaluating again without a step in between moves nothing.
  if (!std::exchange(have_moved_, false)) return;
  for (HXL3_subdiagram_geometry_entry* each : followers_) each->place.follow(each->carrier->body);
  for (HXL3_subdiagram_geometry_entry* each : with_scalars_) each->place.radius = each->number.value;
}

void HXL3_subdiagram::save(HXL3_subdiagram_state& saved) const {
  saved.movers.clear();
  saved.movers.reserve(movers_.size());
  // Entries with a scalar are among the movers too, so their numbers are saved along with the
  // bodies.
  for (const HXL3_subdiagram_geometry_entry* each : movers_)
    saved.movers.emplace_back(&each->node, each->body.place(), each->number.start, each->number.value);
  saved.help_places.assign(help_places_.begin(), help_places_.end());
  saved.contacts.clear();
  for (const HXL3_contact* each : contacts_) saved.contacts.push_back(*each);
}

// Matches by position, so no mover, help place or contact may be entered between save and restore.
// Residuals and derivatives stay those of the abandoned state until the next evaluation.
void HXL3_subdiagram::restore(const HXL3_subdiagram_state& saved) {
  auto next = saved.movers.begin();
  for (HXL3_subdiagram_geometry_entry* each : movers_) {
    each->body.go_to(next->body);
    each->number.value = next++->number;
  }
  have_moved_ = true;
  // Copied into the existing places, so pointers to them stay valid.
  std::ranges::copy(saved.help_places, help_places_.begin());
  for (std::size_t i = 0; i < contacts_.size(); ++i) *contacts_[i] = saved.contacts[i];
}

// Also keeps the results of the evaluation, which must belong to the present places. Going back
// then costs no new evaluation.
void HXL3_subdiagram::save(evaluated_places& saved) const {
  save(saved.places);
  saved.residuals.resize(equations_.size());
  std::ranges::transform(equations_, saved.residuals.begin(), &equation::residual);
  saved.derivatives.assign(derivatives_.begin(), derivatives_.end());
}

void HXL3_subdiagram::restore(const evaluated_places& saved) {
  // This also sets the flag, so followers are brought back at the next evaluation, though the
  // equations are right at once.
  restore(saved.places);
  for (std::size_t i = 0; i < equations_.size(); ++i) equations_[i].residual = saved.residuals[i];
  std::ranges::copy(saved.derivatives, derivatives_.begin());
}

void HXL3_subdiagram::commit() const {
  // Has to come before the save, which copies the place of each body.
  for (HXL3_subdiagram_geometry_entry* each : movers_) each->body.slide_back();
  HXL3_subdiagram_state now;
  save(now);
  now.commit();
}
