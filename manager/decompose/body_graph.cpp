#include "decompose/body_graph.h"

#include <array>
#include <functional>
#include <numeric>
#include <ranges>
#include <utility>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/each_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "numeric/rows/gap_row.h"
#include "preproc/preproc.h"

namespace {

// All nodes have the number of their body by now.
bool moves_with_its_ends(const HXL3_g_node* axis, const HXL3_d_node& d) {
  return !axis || axis->tag == HXL3_body_graph::none || axis->tag == d.g_node_1()->tag ||
         axis->tag == d.g_node_2()->tag;
}

bool is_plain(HXL3_d_node& d) {
  if (!moves_with_its_ends(d.angle_axis(), d)) return false;
  const HXL3_dimension_data* data = d.dimension_data();
  const bool may_share_place = data && data->has_parameter_nodes;  // on a curve, with others
  return (!may_share_place && HXL3_dimension_type::of(d.dimension_type()).goes_outward) ||
         HXL3_gap_row::states(d) || d.joins_evaluated_axes();
}

bool is_plain(HXL3_basic_g_node& node) {
  if (node.as_set_g_node()) return true;
  const HXL3_g_node* g = node.as_g_node();
  return g && g->type != HXL3_g_node_type::spline_curve && g->point_of_splines.empty();
}

// A free set turns about its fixed members, which no constraint says.
HXL3_g_node* held_set_of(HXL3_basic_g_node& node) {
  const HXL3_g_node* g = node.is_itself_fixed ? node.as_g_node() : nullptr;
  return g ? g->rigid_set() : nullptr;
}

// Equations may have told the number that drives the constraint.
bool is_driven(const HXL3_v_node& v) { return v.variable_link && !v.variable_node()->is_told; }

}  // namespace

HXL3_body_graph::HXL3_body_graph(const HXL3_node_lists& lists) {
  bodies.reserve(HXL3_few);
  are_left_out_.reserve(HXL3_few);
  for (HXL3_basic_g_node& node : lists.unknown_g_nodes) enter_node(node);
  for (const HXL3_r_node& r : lists.r_nodes)
    if (is_driven(r)) leave_out(r.g_node().tag);
  enter_joints(find_edges(lists.d_nodes));
}

// The numbers of an earlier graph are forgotten, also those of what the constraints lead to.
HXL3_body_graph::HXL3_body_graph(const HXL3_model_part& part) {
  for (HXL3_d_node* d : part.constraints)
    for (HXL3_g_node* end : {d->g_node_1(), d->g_node_2(), d->angle_axis(), d->symmetry_plane()})
      if (end) end->tag = none;
  for (HXL3_g_node* node : part.nodes) node->tag = none;
  for (HXL3_g_node* node : part.nodes) enter_node(*node);
  enter_joints(find_edges(part.constraints |
                          std::views::transform([](HXL3_d_node* d) -> HXL3_d_node& { return *d; })));
}

void HXL3_body_graph::enter_node(HXL3_basic_g_node& node) {
  node.tag = enter(HXL3_free_body_of(node));
  if (!is_plain(node)) leave_out(node.tag);
  if (HXL3_g_node* set = held_set_of(node)) leave_out(enter(HXL3_free_body_of(*set)));
}

int HXL3_body_graph::enter(HXL3_g_node* body) {
  if (!body) return none;
  // Until it is entered, it may have the number that it had in another graph.
  if (static_cast<std::size_t>(body->tag) >= bodies.size() || bodies[body->tag] != body) {
    body->tag = count();
    bodies.push_back(body);
    are_left_out_.push_back(false);
  }
  return body->tag;
}

bool HXL3_body_graph::has_free_mirror(HXL3_d_node& d) {
  const HXL3_g_node* mirror = d.symmetry_plane();
  const int first = d.g_node_1()->tag, second = d.g_node_2()->tag;
  return mirror && mirror->tag != none && mirror->tag != first && mirror->tag != second && first != second;
}

std::vector<HXL3_body_graph::edge> HXL3_body_graph::find_edges(auto&& constraints) {
  std::vector<edge> edges;
  edges.reserve(2 * bodies.size());
  std::vector<HXL3_d_node*> others;
  for (HXL3_d_node& d : constraints) {
    if (d.between_known) continue;
    edge made{&d, d.g_node_1()->tag, d.g_node_2()->tag, none};
    if (const HXL3_g_node* mirror = d.symmetry_plane()) made = with_mirror(made, mirror->tag);
    if (!is_plain(d) || made.first == made.second)
      others.push_back(&d);
    else if (!is_driven(d))
      edges.push_back(made);
    else
      for (const int body : {made.first, made.second, made.third}) leave_out(body);
  }
  for (HXL3_d_node* d : others) {
    for (const HXL3_g_node* body : HXL3_free_bodies_at(*d)) leave_out(body->tag);
    if (const HXL3_g_node* axis = d->angle_axis()) leave_out(axis->tag);
  }
  leave_out_repeated(edges);
  return edges;
}

void HXL3_body_graph::leave_out_repeated(std::vector<edge>& edges) {
  std::vector<HXL3_v_node*> constraints;
  constraints.reserve(edges.size());
  for (const edge& each : edges) constraints.push_back(each.constraint);
  const HXL3_implied repeated = HXL3_current_preproc().find_repeated(constraints);
  if (repeated.empty()) return;
  // Around a free mirror further pairs count: else it would move rather than one of the two bodies.
  std::erase_if(edges, [&](const edge& each) {
    const bool is_left_out = each.third == none && repeated.contains(each.constraint);
    if (is_left_out) implied_.push_back(each.constraint);
    return is_left_out;
  });
}

// Which of the bodies at a symmetry are known, or the same, makes no difference then.
HXL3_body_graph::edge HXL3_body_graph::with_mirror(const edge& ends, int mirror) {
  std::array bodies{ends.first, ends.second, mirror};
  std::ranges::sort(bodies, std::greater());
  if (bodies.front() == bodies.back()) return ends;
  const auto last = std::ranges::unique(bodies).begin();
  std::fill(last, bodies.end(), none);
  return {ends.constraint, bodies[0], bodies[1], bodies[2]};
}

void HXL3_body_graph::enter_joints(const std::vector<edge>& edges) {
  starts_.assign(bodies.size() + 1, 0);
  for (const edge& each : edges)
    for (const int end : {each.first, each.second, each.third})
      if (end != none) ++starts_[end + 1];
  std::partial_sum(starts_.begin(), starts_.end(), starts_.begin());
  joints_.resize(starts_.back());
  ends_.assign(starts_.begin(), starts_.end() - 1);  // of those that have been entered
  for (const edge& each : edges) {
    const auto enter = [&](int end, int other, int third) {
      if (end == none) return;
      if (other == none) std::swap(other, third);
      joints_[ends_[end]++] = {each.constraint, other, third};
    };
    enter(each.first, each.second, each.third);
    enter(each.second, each.first, each.third);
    enter(each.third, each.first, each.second);
  }
}

void HXL3_body_graph::erase_joints(int body, auto is_left_out) {
  const auto first = joints_.begin() + starts_[body], end = joints_.begin() + ends_[body];
  ends_[body] = static_cast<int>(std::remove_if(first, end, is_left_out) - joints_.begin());
}

void HXL3_body_graph::leave_out_joints_of(const std::vector<char>& are_left_out) {
  const auto is_among = [&](int body) { return body != none && are_left_out[body]; };
  for (int body = 0; body < count(); ++body)
    erase_joints(body, [&](const joint& each) {
      return is_among(body) || is_among(each.other) || is_among(each.third);
    });
}

bool HXL3_body_graph::leave_out_implied(const std::vector<int>& among, const std::vector<char>& is_placed) {
  HXL3_linked_bodies linked;
  linked.bodies.reserve(among.size());
  linked.constraints.reserve(3 * among.size());
  is_before_.resize(bodies.size());
  for (const int body : among) {
    linked.bodies.push_back(bodies[body]);
    for (const auto& [constraint, other, third] : joints_of(body))
      if (third == none && (other == none || is_placed[other] || is_before_[other]))
        linked.constraints.push_back(constraint);
    is_before_[body] = true;
  }
  for (const int body : among) is_before_[body] = false;
  const HXL3_implied found = HXL3_current_preproc().find_implied(linked);
  for (const int body : among)
    erase_joints(body, [&found](const joint& each) { return found.contains(each.constraint); });
  for (HXL3_d_node* d : linked.constraints)
    if (found.contains(d)) implied_.push_back(d);
  return !found.empty();
}

bool HXL3_body_graph::do_implied_hold() const {
  return std::ranges::all_of(implied_, &HXL3_d_node::is_satisfied);
}
