#include "numeric/subdiagram.h"

#include <algorithm>
#include <numbers>
#include <utility>

#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "values/swp_3d.h"

// Fresh memory from the operating system may take as long as solving the equations. So a few megabytes stay
// for the next ones. Only one thread at a time is in here, so all may share them. And some runtimes give back
// what is a thread's own before they end it.
std::pmr::memory_resource* HXL3_subdiagram::kept_memory() {
  constexpr std::size_t largest_piece = std::size_t(1) << 20;
  static std::pmr::unsynchronized_pool_resource kept(
      {.max_blocks_per_chunk = 1, .largest_required_pool_block = largest_piece});
  return &kept;
}

HXL3_subdiagram::HXL3_subdiagram(double size)
    : size_(size), length_per_radian_(size / (2.0 * std::numbers::pi)) {}

HXL3_subdiagram::~HXL3_subdiagram() {
  for (HXL3_subdiagram_geometry_entry& each : entries_) each.node.geometry_entry = nullptr;
  for (HXL3_matrix_row* row : rows_) std::destroy_at(row);
}

// --- What is solved for ---

HXL3_subdiagram_geometry_entry& HXL3_subdiagram::entry(HXL3_basic_g_node& node) {
  if (node.geometry_entry) return *node.geometry_entry;
  HXL3_subdiagram_geometry_entry& made = entries_.emplace_back(node);
  node.geometry_entry = &made;
  HXL3_g_node* g_node = node.as_g_node();
  if (g_node && g_node->set_entry)
    if (HXL3_subdiagram_geometry_entry* set = g_node->set_or_self()->geometry_entry)
      made.carrier = set->carrier;
  if (made.carrier->body.freedom_count() > 0) followers_.push_back(&made);
  return made;
}

HXL3_subdiagram_geometry_entry& HXL3_subdiagram::add_unknown(HXL3_basic_g_node& node) {
  HXL3_subdiagram_geometry_entry& added = entry(node);
  HXL3_g_node* g_node = node.as_g_node();
  if (g_node && g_node->is_first_of_dependence()) return added;  // others move it
  added.free_body(length_per_radian_, node.type);
  const HXL3_variable_g_node* variable = node.as_variable_g_node();
  const bool has_free_radius = g_node && g_node->radius_free();
  if (has_free_radius)  // it may be asked to be 0
    added.number.range.low = g_node->radius_entries.is_empty() ? 2.0 * HXL3_linear_resolution() : 0.0;
  if (variable && variable->is_angle()) {
    added.number.unit = 1.0 / length_per_radian_;
    const bool has_sense = variable->main_dimension()->angle_axis();
    if (!has_sense) added.number.range = {0.0, std::numbers::pi, false};
  } else if (variable && variable->main_node()) {
    added.number.range.low = 0.0;  // it drives a length
  }
  if (variable && variable->measured_value(added.number.value))
    added.number.start = added.number.value;  // it starts where its constraint has it now
  enter_columns(added, variable || has_free_radius);
  return added;
}

void HXL3_subdiagram::add_mover(HXL3_g_node& node, HXL3_g_node_type as_kind) {
  HXL3_subdiagram_geometry_entry& added = entry(node);
  if (node.is_first_of_dependence()) return;
  added.free_body(length_per_radian_, as_kind);
  enter_columns(added, false);
}

void HXL3_subdiagram::add_follower(HXL3_g_node& node, HXL3_g_node& leader) {
  HXL3_subdiagram_geometry_entry& added = entry(node);
  added.carrier = entry(leader).carrier;
  followers_.push_back(&added);
}

void HXL3_subdiagram::enter_columns(HXL3_subdiagram_geometry_entry& added, bool has_number) {
  const int first = unknown_count_;
  for (HXL3_body::freedom& f : added.body) {
    f.column = unknown_count_++;
    unknown_kinds_.push_back(f.is_turn() ? HXL3_unknown_kind::rotation : HXL3_unknown_kind::translation);
  }
  if (has_number) {
    added.number.column = unknown_count_++;
    const bool drives = added.node.as_variable_g_node();
    unknown_kinds_.push_back(drives ? HXL3_unknown_kind::parameter : HXL3_unknown_kind::radius);
    with_numbers_.push_back(&added);
  }
  if (unknown_count_ == first) return;
  column_blocks_.push_back(first);
  movers_.push_back(&added);
  followers_.push_back(&added);
}

namespace {

// How far the place moves for each unit of t or u, and of v.
std::array<double, 2> speeds_at(const HXL3_geometry& geometry, const std::array<double, 2>& parameters) {
  if (geometry.n_parameters() != 2) return {length(geometry.evaluate(parameters[0]).first), 0.0};
  const HXL3_surface_evaluation at = geometry.evaluate_surface(parameters[0], parameters[1]);
  return {length(at.u), length(at.v)};
}

// Where its profile runs along the sweep, a surface has no normal that would tell which way to go. The search
// starts beside that.
double off_fold(const HXL3_geometry& sweep, double t) {
  const HXL3_swp_3d surface(sweep);
  const HXL3_parameter_range range = sweep.parameter_limits();
  if (surface.has_normal(t)) return t;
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
  const auto states_it = [&](const help_place& p) {
    return p.dimension->source() == &dimension && p.end == &place.g_node();
  };
  const auto stated = std::ranges::find_if(help_places_, states_it);
  if (stated != help_places_.end()) return stated->parameters[index];

  const auto stays = [this](HXL3_g_node* end) {
    const HXL3_subdiagram_geometry_entry& known = entry(*end);
    return known.carrier->body.freedom_count() == 0 && known.number.column < 0 &&
           shapes_.columns_of(*end).empty();
  };
  const bool is_held = std::ranges::all_of(dimension.ends(), stays);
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
  place_at_.emplace(std::pair(&dimension, &end), &place);
  if (!is_held) column_blocks_.push_back(unknown_count_);
  const std::array<double, 2> speeds = speeds_at(geometry, start);
  for (int i = 0; i < std::max(1, geometry.n_parameters()); ++i) {
    const double unit = std::min(1.0 / speeds[i], ranges[i].length() / size_);  // it may start at a pole
    place.parameters[i] = {start[i], start[i], is_held ? -1 : unknown_count_++, unit, ranges[i]};
    if (!is_held) unknown_kinds_.push_back(HXL3_unknown_kind::parameter);
  }
  return place;
}

void HXL3_subdiagram::add_dependences(std::span<HXL3_v_node* const> among) {
  if (!HXL3_current_graph().seen.has_geometry(HXL3_kinds_seen::evaluated)) return;
  for (HXL3_v_node* v : among)
    if (HXL3_d_node* d = v->as_d_node(); d && d->is_dependence()) shapes_.add(*d, entry(*d->g_node_2()));
  if (!shapes_.is_empty()) shapes_.put_in_order();
}

// --- The equations ---

void HXL3_subdiagram::enter_row(HXL3_matrix_row& row) {
  rows_.push_back(&row);
  const std::span columns(std::pmr::polymorphic_allocator<int>(&columns_).allocate(row_columns_.size()),
                          row_columns_.size());
  std::ranges::copy(row_columns_, columns.begin());
  row_columns_.clear();
  for (int i = 0; i < row.equation_count(); ++i)
    equations_.push_back({&row, i, row.is_angle(i), 0.0, columns, {}});
  if (!row.is_goal()) held_count_ = equations_.size();
}

// Whoever walks over them, step by step, finds all side by side.
void HXL3_subdiagram::lay_out_derivatives() {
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
  if (!equations_.empty() && !equations_.back().derivatives.data()) lay_out_derivatives();
  bring_followers();
  if (!(shapes_.is_empty() ? evaluate_rows() : evaluate_with_shapes())) return false;
  for (std::size_t i = 0; i < accepted_.size(); ++i) equations_[i].residual -= accepted_[i];
  return true;
}

void HXL3_subdiagram::accept_errors() {
  accepted_.resize(equations().size());
  for (std::size_t i = 0; i < accepted_.size(); ++i) accepted_[i] += equations_[i].residual;
}

// In steps of which each equation feels one column at the most, so that a step tells the derivatives by all
// its columns.
void HXL3_subdiagram::divide_shape_columns() {
  std::vector<std::vector<std::size_t>> felt_by(unknown_count_);
  std::vector<std::size_t> first_equations;
  for (std::size_t row = 0, first = 0; row < rows_.size(); first += rows_[row++]->equation_count()) {
    first_equations.push_back(first);
    if (rows_[row]->equation_count() == 0) continue;
    for (const int column : equations_[first].columns)
      if (felt_by[column].empty() || felt_by[column].back() != row) felt_by[column].push_back(row);
  }
  std::vector<std::vector<char>> is_felt(rows_.size());  // each step, by each row
  shape_step_.assign(unknown_count_, -1);
  for (const int column : shapes_.all_columns()) {
    std::size_t step = 0;
    const auto is_free = [&](std::size_t row) { return step >= is_felt[row].size() || !is_felt[row][step]; };
    while (!std::ranges::all_of(felt_by[column], is_free)) ++step;
    if (step == shape_steps_.size()) shape_steps_.emplace_back();
    shape_steps_[step].columns.push_back(column);
    for (const std::size_t row : felt_by[column]) {
      is_felt[row].resize(std::max(is_felt[row].size(), step + 1));
      is_felt[row][step] = true;
      shape_steps_[step].rows.push_back({rows_[row], first_equations[row]});
    }
    shape_step_[column] = static_cast<int>(step);
  }
}

// In a column that changes a shape the derivative is the whole difference that a small step makes.
bool HXL3_subdiagram::evaluate_with_shapes() {
  if (shape_steps_.empty()) divide_shape_columns();
  const std::size_t count = equations_.size();
  const double length = 1e-6 * size_;
  shape_derivatives_.assign(shape_steps_.size() * count, 0.0);
  std::vector<double> step(unknown_count_), residuals(count);
  shapes_.follow();
  if (!evaluate_rows()) return false;
  std::ranges::transform(equations_, residuals.begin(), &equation::residual);
  save(before_shapes_);
  for (std::size_t k = 0; k < shape_steps_.size(); ++k) {
    for (const double side : {length, -length}) {
      for (const int column : shape_steps_[k].columns) step[column] = side;
      take_step(step.data());
      bring_followers();
      shapes_.follow();
      const bool is_defined = std::ranges::all_of(shape_steps_[k].rows, [this](const felt_row& each) {
        return evaluate_row(*each.row, &equations_[each.first_equation], true);
      });
      restore(before_shapes_);
      if (!is_defined) return false;
      for (const felt_row& each : shape_steps_[k].rows)
        for (int i = 0; i < each.row->equation_count(); ++i)
          shape_derivatives_[k * count + each.first_equation + i] +=
              equations_[each.first_equation + i].residual / (2.0 * side);
    }
    for (const int column : shape_steps_[k].columns) step[column] = 0.0;
  }
  bring_followers();
  shapes_.follow();
  for (std::size_t i = 0; i < count; ++i) equations_[i].residual = residuals[i];
  std::vector<std::size_t> told_for(unknown_count_, count);  // by which equation, where a column stands twice
  for (std::size_t i = 0; i < count; ++i) {
    const equation& each = equations_[i];
    for (std::size_t k = 0; k < each.columns.size(); ++k) {
      const int column = each.columns[k];
      if (shape_step_[column] < 0) continue;
      const bool is_told = std::exchange(told_for[column], i) == i;
      each.derivatives[k] = is_told ? 0.0 : shape_derivatives_[shape_step_[column] * count + i];
    }
  }
  return true;
}

bool HXL3_subdiagram::evaluate_rows() {
  equation* next = equations_.data();
  for (const HXL3_matrix_row* row : rows_) {
    if (!evaluate_row(*row, next, false)) return false;
    next += row->equation_count();
  }
  return true;
}

bool HXL3_subdiagram::evaluate_row(const HXL3_matrix_row& row, equation* first, bool is_beside) {
  std::array<HXL3_equation, HXL3_matrix_row::max_equations> stated;
  const std::span<equation> equations(first, row.equation_count());
  for (std::size_t k = 0; k < equations.size(); ++k) {
    const std::span<double> derivatives = equations[k].derivatives;
    if (is_beside)
      unread_.resize(std::max(unread_.size(), derivatives.size()));
    else
      std::ranges::fill(derivatives, 0.0);
    stated[k].residual = 0.0;
    stated[k].derivatives_ = is_beside ? unread_.data() : derivatives.data();
  }
  if (!(is_beside ? row.evaluate_beside(stated.data()) : row.evaluate(stated.data()))) return false;
  for (std::size_t k = 0; k < equations.size(); ++k) {
    const std::span<double> derivatives = is_beside ? std::span<double>() : equations[k].derivatives;
    equations[k].residual = stated[k].residual;
    if (equations[k].is_angle) {
      equations[k].residual *= length_per_radian_;
      for (double& derivative : derivatives) derivative *= length_per_radian_;
    }
    double sum = equations[k].residual;  // finite as long as each is
    for (const double derivative : derivatives) sum += derivative;
    if (!std::isfinite(sum)) return false;
  }
  return true;
}

// --- Steps ---

namespace {

// The part of the step that leads to the next corner along a parameter; more than 1 if there is none.
double part_to_corner(const HXL3_subdiagram_state::help_place& place, int parameter, const double* columns) {
  const HXL3_geometry& geometry = *place.end->geometry;
  const auto& [u, v] = place.parameters;
  const double step = place.parameters[parameter].change_by(columns);
  if (geometry.n_parameters() < 2) return geometry.curve_step_to_discontinuity(u.value, step, u.side);
  return geometry.surface_step_to_discontinuity(u.value, v.value, parameter == 0 ? step : 0.0,
                                                parameter == 1 ? step : 0.0, u.side, v.side);
}

}  // namespace

bool HXL3_subdiagram::hold_at_limits(const double* columns, std::vector<char>& is_held) const {
  // An earlier step mostly leaves a number a little off its limit.
  const double nothing = 1e-2 * HXL3_linear_resolution();
  bool has_held = false;
  const auto hold = [&](const HXL3_scalar_unknown& number, double part) {
    if (part >= 1.0 || part * std::abs(columns[number.column]) > nothing) return;
    has_held |= !is_held[number.column];  // a step that isn't a number would ask for it again
    is_held[number.column] = true;
  };
  for_each_number(
      [&](const HXL3_scalar_unknown& number) { hold(number, number.part_within_range(columns)); });
  for (const help_place& place : help_places_)
    for (const int i : {0, 1}) hold(place.parameters[i], part_to_corner(place, i, columns));
  return has_held;
}

double HXL3_subdiagram::limit_step(std::span<double> step) const {
  const double* columns = step.data();
  double part = 1.0;
  for_each_number(
      [&](const HXL3_scalar_unknown& number) { part = std::min(part, number.part_within_range(columns)); });
  for (const help_place& place : help_places_)
    for (const int i : {0, 1}) part = std::min(part, part_to_corner(place, i, columns));
  for (double& column : step) column *= part;
  return part;
}

void HXL3_subdiagram::take_step(const double* columns) {
  for (HXL3_subdiagram_geometry_entry* each : movers_) each->body.take_step(columns);
  for (HXL3_subdiagram_geometry_entry* each : with_numbers_) each->number.take_step(columns);
  for (help_place& place : help_places_)
    for (HXL3_scalar_unknown& parameter : place.parameters) parameter.take_step(columns);
  have_moved_ = true;
}

// Only the equations ask where they are.
void HXL3_subdiagram::bring_followers() {
  if (!std::exchange(have_moved_, false)) return;
  for (HXL3_subdiagram_geometry_entry* each : followers_) each->place.follow(each->carrier->body);
  for (HXL3_subdiagram_geometry_entry* each : with_numbers_) each->place.radius = each->number.value;
}

void HXL3_subdiagram::save(HXL3_subdiagram_state& saved) const {
  saved.movers.clear();
  saved.movers.reserve(movers_.size());
  for (const HXL3_subdiagram_geometry_entry* each : movers_)
    saved.movers.emplace_back(&each->node, each->body.place(), each->number.start, each->number.value);
  saved.help_places.assign(help_places_.begin(), help_places_.end());
  saved.contacts.clear();
  for (const HXL3_contact* each : contacts_) saved.contacts.push_back(*each);
}

void HXL3_subdiagram::restore(const HXL3_subdiagram_state& saved) {
  auto next = saved.movers.begin();
  for (HXL3_subdiagram_geometry_entry* each : movers_) {
    each->body.go_to(next->body);
    each->number.value = next++->number;
  }
  have_moved_ = true;
  std::ranges::copy(saved.help_places, help_places_.begin());
  for (std::size_t i = 0; i < contacts_.size(); ++i) *contacts_[i] = saved.contacts[i];
}

void HXL3_subdiagram::save(evaluated_places& saved) const {
  save(saved.places);
  saved.residuals.resize(equations_.size());
  std::ranges::transform(equations_, saved.residuals.begin(), &equation::residual);
  saved.derivatives.assign(derivatives_.begin(), derivatives_.end());
}

void HXL3_subdiagram::restore(const evaluated_places& saved) {
  restore(saved.places);
  for (std::size_t i = 0; i < equations_.size(); ++i) equations_[i].residual = saved.residuals[i];
  std::ranges::copy(saved.derivatives, derivatives_.begin());
}

// --- When it ends ---

void HXL3_subdiagram::commit() const {
  for (HXL3_subdiagram_geometry_entry* each : movers_) each->body.slide_back();
  HXL3_subdiagram_state now;
  save(now);
  now.commit();
}
