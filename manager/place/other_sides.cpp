#include "place/other_sides.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <numbers>
#include <utility>

#include "linked/trial.h"
#include "model/measure.h"
#include "model/relations.h"

namespace {

// Axes and sweeps are at a distance where they lie side by side, but also where they cross; and a circle from
// a plane where it lies flat, but also where it stands upright, and from an axis beside its own, but also
// across.
bool may_lie_flat(const HXL3_d_node& d) {
  using enum HXL3_g_node_type;
  constexpr std::uint32_t straight = HXL3_axial_kinds | HXL3_kind_bit(sweep_surface),
                          beside_circle = HXL3_axial_kinds | HXL3_kind_bit(plane);
  const HXL3_g_node &end1 = *d.g_node_1(), &end2 = *d.g_node_2();
  if (!d.is_dimension(HXL3_TANGENT) && !d.is_dimension(HXL3_DISTANCE)) return false;
  return (end1.has_type(straight) && end2.has_type(straight)) ||
         (end1.type == circle && end2.has_type(beside_circle)) ||
         (end1.has_type(beside_circle) && end2.type == circle);
}

void turn(HXL3_g_node& body, const HXL3_dir_3d& axis, double angle) {
  body.geometry->apply_current(
      HXL3_transform_3d::rotation_about(body.centroid(), axis, std::sin(angle), std::cos(angle)));
}

// That of the body first.
std::pair<const HXL3_geometry*, const HXL3_geometry*> ends_from(const HXL3_d_node& d,
                                                                const HXL3_g_node& body) {
  const HXL3_geometry *end1 = d.g_node_1()->geometry.get(), *end2 = d.g_node_2()->geometry.get();
  return HXL3_free_body_of(*d.g_node_1()) == &body ? std::pair(end1, end2) : std::pair(end2, end1);
}

}  // namespace

// To the other side of what it is held from: of a plane to its back, and out of what is round or into it.
HXL3_vec_3d HXL3_way_across(const HXL3_d_node& d, HXL3_g_node& body) {
  const auto [own, other] = ends_from(d, body);
  const HXL3_vec_3d way = own->is_plane() ? other->position() - own->closest_point_to(other->position(), true)
                                          : other->closest_point_to(own->position(), true) - own->position();
  const double around = own->radius_or_none() + other->radius_or_none(), apart = length(way);
  if (own->is_plane() || other->is_plane() || around == 0.0) return 2.0 * way;
  return apart < around ? -2.0 * around * unit_or(way, HXL3_dir_3d::x_axis()) : way;
}

// --- One distance after the other ---

// Where many get stuck on their way, a few of them were mostly drawn behind what they are held from, and
// pull at all others. So all that has no side comes to hold first. Then the others join in, and each takes
// the side on which it can hold beside those before it. What finds none comes again: then these may also
// change theirs.
bool HXL3_other_sides::take_sides_one_by_one() {
  std::vector<HXL3_d_node*> left = find_sided();
  if (linked_.bodies.size() <= HXL3_few_bodies || left.empty()) return false;
  go_to_start();
  lay_leaning_flat();
  open_.insert(left.begin(), left.end());
  bool is_first = true, leads_on = get_there();
  while (leads_on && !left.empty()) {
    const std::vector<HXL3_d_node*> next = std::exchange(left, {});
    join(next, left, !is_first);
    leads_on = std::exchange(is_first, false) || left.size() < next.size();
  }
  open_.clear();
  flat_.clear();
  return leads_on;
}

// All at once, or else one half after the other.
void HXL3_other_sides::join(std::span<HXL3_d_node* const> next, std::vector<HXL3_d_node*>& left,
                            bool may_others_cross) {
  for (HXL3_d_node* d : next) open_.erase(d);
  const bool is_single = next.size() == 1;
  if (hold_on_present_sides(next) || (is_single && find_other_side(*next.front())) ||
      (is_single && may_others_cross && find_other_side_of_pulling()))
    return;
  open_.insert(next.begin(), next.end());
  if (is_single) return left.push_back(next.front());
  join(next.first(next.size() / 2), left, may_others_cross);
  join(next.subspan(next.size() / 2), left, may_others_cross);
}

bool HXL3_other_sides::hold_on_present_sides(std::span<HXL3_d_node* const> next) {
  HXL3_trial together(linked_);
  for (HXL3_d_node* d : next) HXL3_read_sides(*d);
  return together.keep(get_there());
}

bool HXL3_other_sides::find_other_side_of_pulling() {
  HXL3_trial others(linked_);
  descend(true);
  return others.keep(std::ranges::any_of(
      find_pulling(), [this](HXL3_d_node* d) { return !open_.contains(d) && find_other_side(*d); }));
}

// Across, or with its axes side by side where they crossed, and the other way round.
bool HXL3_other_sides::find_other_side(HXL3_d_node& d) {
  const auto lay_or_lift = [&] {
    if (!flat_.insert(&d).second) flat_.erase(&d);
  };
  const auto find = [&](bool is_across) {
    HXL3_trial other(linked_);
    return other.keep((!is_across || change_side(d)) && get_there());
  };
  if (find(true)) return true;
  if (!may_lie_flat(d)) return false;
  lay_or_lift();
  if (find(false) || find(true)) return true;
  lay_or_lift();
  return false;
}

std::vector<HXL3_d_node*> HXL3_other_sides::find_sided() const {
  std::vector<HXL3_d_node*> found;
  std::ranges::copy_if(linked_.constraints, std::back_inserter(found),
                       [](const HXL3_d_node* d) { return HXL3_has_sides(*d); });
  return found;
}

// Those with sides that pull most where the last descent got stuck.
std::vector<HXL3_d_node*> HXL3_other_sides::find_pulling() {
  constexpr std::size_t most = 8;
  std::vector<HXL3_d_node*> found = find_sided();
  std::ranges::sort(found, std::greater(), [this](HXL3_d_node* d) { return errors_[d]; });
  found.resize(std::min(found.size(), most));
  return found;
}

// Nobody is moved for it: the others lead there. False where it has no other side, or somebody has asked
// for this one.
bool HXL3_other_sides::change_side(HXL3_d_node& d) const {
  const HXL3_kept_places here(linked_);
  HXL3_kept_sides side;
  side.keep(d);
  HXL3_g_node& body = *HXL3_free_bodies_at(d).front();
  body.geometry->apply_current(HXL3_transform_3d::translation_by(HXL3_way_across(d, body)));
  HXL3_let_members_follow(linked_.bodies);
  HXL3_read_sides(d);
  here.put_back();
  return !side.find_changed().empty();
}

// --- From where one of them is somewhere else ---

// Where all get stuck, one of those that are pulled at mostly lies on a wrong side or looks the wrong way.
// It goes somewhere else, and all find together from there. What has led closer is kept (the basin hopping
// of Wales and Doye 1997).
bool HXL3_other_sides::hop(std::size_t most) {
  constexpr double far = 10.0;  // what is off by an angle seems to hold ever better, the farther off it is
  // Who comes back to the same valley so often has seen them all. A hasty descent ends somewhere in it, and
  // only what is closer than all before is followed to its end.
  constexpr double same = 0.1;
  constexpr int often = 10;
  constexpr std::size_t soon = 30;  // many that have a place have come near one by then
  int times_back = 0;
  double least = misfit_;
  HXL3_kept_places closest(linked_);
  std::vector<HXL3_g_node*> pulled = find_pulled();
  has_hopped_ = true;
  for (std::size_t i = 1; i <= most && !pulled.empty(); ++i) {
    if (i > soon && linked_.bodies.size() > HXL3_few_bodies && std::sqrt(least) > HXL3_noticeable * size_)
      break;
    // Other places may lie behind the start, or where two are somewhere else.
    const bool is_from_start = i % 8 >= 5;
    is_from_start ? go_to_start() : closest.put_back();
    HXL3_g_node& body = *any_of(pulled);
    i % 2 == 0 ? throw_somewhere(body) : turn_over(body);
    if (is_from_start) throw_somewhere(*any_of(pulled));
    let_members_follow();
    lay_some_flat();
    if (i % 2 == 1) descend_without(any_of(constraints_on(body)));
    read_sides();
    if (descend(true, hastily)) return true;
    if (std::abs(misfit_ - least) < same * least && ++times_back == often) break;
    if (misfit_ >= least || linked_.greatest_motion(size_) > far * size_) continue;
    least = misfit_;
    if (descend(true, thoroughly)) return true;
    times_back = 0;
    closest = HXL3_kept_places(linked_);
    pulled = find_pulled();
  }
  flat_.clear();
  return false;
}

// One of them may forbid the way, and not the place.
void HXL3_other_sides::descend_without(const HXL3_d_node* left_out) {
  read_sides();
  left_out_ = left_out;
  descend(true, hastily);
  left_out_ = nullptr;
}

// Where the last descent got stuck. The more constraints pull at one, the more often it is there.
std::vector<HXL3_g_node*> HXL3_other_sides::find_pulled() {
  const double clearly = linked_.bodies.size() > HXL3_few ? HXL3_clearly_less : 1e-3;
  double greatest = 0.0;
  for (const auto& [v, error] : errors_) greatest = std::max(greatest, error);
  std::vector<HXL3_g_node*> found;
  for (HXL3_d_node* d : linked_.constraints)
    if (errors_[d] >= clearly * greatest)
      for (HXL3_g_node* body : HXL3_free_bodies_at(*d))
        if (std::ranges::count(linked_.bodies, body) > 0) found.push_back(body);
  return found;
}

void HXL3_other_sides::throw_somewhere(HXL3_g_node& body) {
  constexpr double beside = 0.3;
  const double angle = std::numbers::pi * any();
  const HXL3_dir_3d axis = unit(any_way());
  if (body.type != HXL3_g_node_type::point && body.type != HXL3_g_node_type::sphere) turn(body, axis, angle);
  body.geometry->apply_current(HXL3_transform_3d::translation_by(beside * size_ * any_way()));
  go_across(body);
}

// A point that three others hold has a second place, behind these.
std::optional<HXL3_vec_3d> HXL3_other_sides::way_behind_neighbours(const HXL3_g_node& body) const {
  if (body.type != HXL3_g_node_type::point) return {};
  std::vector<HXL3_vec_3d> others;
  HXL3_vec_3d sum;
  for (const HXL3_d_node* d : constraints_on(body)) {
    const HXL3_geometry& other = *ends_from(*d, body).second;
    if (!d->is_dimension(HXL3_DISTANCE) || !HXL3_is_about_points(*d)) return {};
    others.push_back(other.position());
    sum += other.position();
  }
  if (others.size() < 3) return {};
  const HXL3_vec_3d middle = 1.0 / static_cast<double>(others.size()) * sum;
  HXL3_vec_3d normal;  // of the polygon
  for (const HXL3_vec_3d& a : others)
    for (const HXL3_vec_3d& b : others) {
      const HXL3_vec_3d across = cross(a - middle, b - middle);
      normal += dot(across, normal) < 0.0 ? -1.0 * across : across;
    }
  HXL3_dir_3d along;
  if (normalise(normal, along) == 0.0) return {};
  return 2.0 * dot(middle - body.geometry->position(), along) * along;
}

// One of the directions that it shares with others looks the other way then, or goes to the other side of
// that to which it is at an angle.
void HXL3_other_sides::turn_over(HXL3_g_node& body) {
  if (const std::optional<HXL3_vec_3d> way = way_behind_neighbours(body))
    return body.geometry->apply_current(HXL3_transform_3d::translation_by(*way));
  const auto [own, other] = ends_from(*any_of(constraints_on(body)), body);
  if (own->has_direction()) {
    const bool is_across = other->has_direction() && !HXL3_directions_parallel(*own, *other) && any() > 0.0;
    turn(body, is_across ? other->direction() : unit(cross(own->direction(), any_way())), std::numbers::pi);
  }
  go_across(body);
}

// Of what it is held from, or not.
void HXL3_other_sides::go_across(HXL3_g_node& body) {
  for (const HXL3_d_node* d : constraints_on(body))
    if (any() > 0.0)
      body.geometry->apply_current(HXL3_transform_3d::translation_by(HXL3_way_across(*d, body)));
}

// Axes that were drawn nearly side by side cross far away, so they pull the wrong way.
bool HXL3_other_sides::descend_with_leaning_flat() {
  const HXL3_kept_places reached(linked_);
  go_to_start();
  lay_leaning_flat();
  if (flat_.empty()) return reached.put_back(), false;
  const bool is_found = get_there();
  flat_.clear();
  return is_found;
}

void HXL3_other_sides::lay_leaning_flat() {
  for (HXL3_d_node* d : linked_.constraints) {
    const HXL3_geometry &g1 = *d->g_node_1()->geometry, &g2 = *d->g_node_2()->geometry;
    if (may_lie_flat(*d) && length(cross(g1.direction(), g2.direction())) < HXL3_leaning_a_little)
      flat_.insert(d);
  }
}

void HXL3_other_sides::lay_some_flat() {
  flat_.clear();
  for (HXL3_d_node* d : linked_.constraints)
    if (may_lie_flat(*d) && any() > 0.0) flat_.insert(d);
}

std::vector<HXL3_d_node*> HXL3_other_sides::constraints_on(const HXL3_g_node& body) const {
  std::vector<HXL3_d_node*> found;
  std::ranges::copy_if(linked_.constraints, std::back_inserter(found), [&body](HXL3_d_node* d) {
    return std::ranges::count(HXL3_free_bodies_at(*d), &body) > 0;
  });
  return found;
}
