/*
 * Places bodies group by group, outwards from known geometry, and keeps the result as a list of
 * steps in which a group comes after those that hold it. A search first finds what is held, then
 * places what is loose; what it can't place stays for the graph. Later changes walk the same list
 * and place again just the groups that they reach. A body finds its step by its rank, so steps
 * have to be numbered after they are entered and before they are looked up. What is settled can be
 * taken out of the graph's lists and put back.
 */
#include "numeric/bodies/outward_order.h"

#include <algorithm>
#include <limits>
#include <queue>
#include <utility>

#include "nodes/each_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "numeric/bodies/closed_groups.h"
#include "numeric/bodies/common_motion.h"
#include "numeric/bodies/held_points.h"
#include "numeric/bodies/joined_bodies.h"
#include "numeric/bodies/joint_search.h"
#include "numeric/bodies/kept_places.h"
#include "numeric/bodies/linked_bodies.h"
#include "numeric/bodies/linked_nodes.h"
#include "numeric/bodies/local_change.h"
#include "numeric/bodies/loose_order.h"
#include "numeric/bodies/open_sides.h"
#include "numeric/bodies/place_group.h"
#include "numeric/bodies/shift_across.h"
#include "numeric/bodies/shift_onto_planes.h"

namespace {

bool is_point(const HXL3_basic_g_node* node) { return node->type == HXL3_g_node_type::point; }

// Counts also what the constraint implies about directions: two more freedoms for parallel, one
// for perpendicular. With a dof() of 1, one that implies parallel takes 3.
int freedoms_taken(const HXL3_d_node& d) {
  return d.dof() + (d.implies_parallel() ? 2 : d.implies_perpendicular() ? 1 : 0);
}

// So many that hold each other by points that it isn't proven whether they contradict themselves.
bool are_in_frame(const HXL3_lost_bodies& lost) {
  const auto& [nodes, constraints] = lost.around;
  if (constraints.size() <= HXL3_impossible_few::most) return false;
  constexpr int as_one = 6;
  // Even a frame that holds itself can still go as one rigid body, so these six freedoms are no
  // lack of equations. Four points with three freedoms each start at 12 - 6 = 6, and six
  // constraints that take one each bring them to 0, which counts as a frame if six are more than
  // the limit above.
  int left = -as_one;
  for (HXL3_basic_g_node* node : nodes) left += node->as_any_g_node()->geometry->n_dof();
  for (HXL3_v_node* v : constraints) {
    if (!HXL3_is_about_points(v)) return false;
    left -= freedoms_taken(*v->as_d_node());
  }
  return left <= 0;
}

}  // namespace

// What is known of the model while the order is found.
class HXL3_outward_order::search {
 public:
  search(HXL3_outward_order& order, HXL3_joined_bodies model,
         const std::unordered_set<HXL3_g_node*>& unsettled = {})
      : order_(order),
        first_step_(order.steps_.size()),
        model_(std::move(model)),
        is_placed_(model_.bodies.size()),
        is_queued_(is_placed_),
        was_loose_(is_placed_),
        pairings_left_(is_placed_) {
    // Asked before the unsettled parts are left out, so that leaving these out doesn't by itself
    // make the model need the graph.
    needs_graph_ = model_.leaves_out_any() || std::ranges::all_of(model_.bodies, is_point);
    if (!unsettled.empty()) model_.leave_out_parts_of(unsettled);
    missing_.reserve(model_.bodies.size());
    ready_.reserve(model_.bodies.size());
    order_.steps_.reserve(model_.bodies.size());
    order_.constraints_.reserve(3 * model_.bodies.size());
    for (const HXL3_g_node* body : model_.bodies) missing_.push_back(body->geometry->n_dof());
    // Joints without another body hold to known geometry from the start and count at once.
    // missing_ has to be filled before this, since relieve() subtracts from it and queues a body
    // as soon as nothing is missing.
    for (int i = 0; i < model_.count(); ++i)
      for (const joint& each : model_.joints_of(i))
        if (each.other == none) relieve(i, *each.constraint);
  }

  // Goes outwards first, body by body, then looks at what is left in parts that hang together. A
  // part is tried as a whole if it isn't too large; if that fails, the closed groups found in it
  // are tried one after the other. After each success or try it goes outwards again, because
  // bodies that have just got their places may hold their neighbours.
  void place_held() {
    // So many freedoms are found sooner than how their bodies hold each other; more only if they seem to.
    constexpr int few = 200, few_if_held = 400;
    go_outwards();
    if (is_over()) return;
    // Loose ends count as seen from the beginning, so no part starts at them or is gathered
    // through them.
    std::vector<char> is_seen = find_loose_ends();
    for (int i = 0; i < model_.count(); ++i) {
      if (is_seen[i] || !is_open(i)) continue;
      const std::vector<int> part = part_with(i, is_seen);
      if (part.size() == 1 || !can_be_held(part) || moves_as_one(part)) continue;
      const int freedoms = count_freedoms(part);
      // With bodies of six freedoms each, 30 make 180 and are tried at once. 40 make 240 and are
      // tried only if their equations suffice. 70 make 420, which goes straight to the search for
      // closed groups.
      const bool is_tried = freedoms <= few || (freedoms <= few_if_held && has_enough_equations(part));
      const HXL3_placed found = is_tried ? place_together(part) : HXL3_placed::loose;
      if (found == HXL3_placed::there) {
        go_outwards();
        continue;
      }
      // The groups are found once for the whole part, while the loop goes on placing bodies and
      // leaving some out. So a group is skipped when one of its bodies isn't open any more.
      for (const HXL3_closed_group& each : HXL3_find_closed_groups(model_, part, is_placed_, order_.size_)) {
        if (!each.is_held || !std::ranges::all_of(each.bodies, [this](int body) { return is_open(body); }))
          continue;
        // This group is the whole part, which has just been tried. Its result is used again
        // instead of placing the same bodies a second time.
        if (is_tried && each.bodies.size() == part.size())
          give_up(part, found);
        else
          try_next(each.bodies);
        go_outwards();
      }
    }
  }

  void place_loose() {
    if (is_over()) return;
    for (const auto& part : HXL3_order_loose_bodies(model_, is_placed_, order_.size_)) {
      // Remembers where the part begins in the steps, since it is kept or taken back as a whole.
      const std::size_t before = order_.steps_.size();
      for (const HXL3_loose_group& group : part) {
        enter(group.bodies);
        order_.steps_.back().follows = group.follows;
      }
      // Taken only after all groups are entered: a span into the steps would not survive their
      // growing.
      const auto placed = std::span(order_.steps_).subspan(before);
      for (step& each : placed) each.is_loose = true;
      // A part that finds no place leaves no steps behind. Its bodies count as without a place
      // again, and the next part is tried.
      if (!order_.place_loose(placed)) {
        take_back(before);
        continue;
      }
      HXL3_come_back(order_.linked_in(placed));
      for (const step& each : placed) order_.settle(each, false);
    }
  }

  bool leaves_to_graph(const HXL3_g_node* body) const { return model_.needs_graph(body->tag); }
  bool leaves_any_to_graph() const {
    return std::ranges::any_of(model_.bodies,
                               [this](const HXL3_g_node* body) { return leaves_to_graph(body); });
  }
  int body_count() const { return model_.count(); }
  bool needs_graph() const { return needs_graph_; }
  // Compares the steps added since the search began with the bodies of its model. Steps that
  // place_with_numbers() adds afterwards count as well, so the answer can turn true when the
  // search itself is over.
  bool is_complete() const { return order_.steps_.size() - first_step_ == model_.bodies.size(); }
  bool is_over() const { return is_complete() || order_.is_given_up_; }
  bool is_placed(const HXL3_basic_g_node& node) const { return node.tag != none && is_placed_[node.tag]; }
  // True if some joint of the body still leads to one without a place. Asked after all placing is
  // done, it tells whether what the graph solves hangs on this body.
  bool holds_others(const HXL3_g_node& body) const {
    return !std::ranges::all_of(model_.joints_of(body.tag),
                                [this](const joint& each) { return is_known(each); });
  }

 private:
  static constexpr int none = HXL3_joined_bodies::none;
  using joint = HXL3_joined_bodies::joint;

  // The number none stands for no body, which needs no place. So a joint with one other body and
  // no third is known as soon as that one is placed.
  bool is_without_place(int body) const { return body != none && !is_placed_[body]; }
  bool is_known(const joint& each) const {
    return !is_without_place(each.other) && !is_without_place(each.third);
  }
  // The only one that it waits for; none when there are two, or when all have their places.
  int awaited_by(const joint& each) const {
    const bool waits_for_other = is_without_place(each.other);
    if (waits_for_other == is_without_place(each.third)) return none;
    return waits_for_other ? each.other : each.third;
  }

  // What has fewer equations than freedoms belongs to no closed group, nor does what needs it for one.
  std::vector<char> find_loose_ends() const {
    // Starts with the placed bodies marked, then peels off what can't be held even if all its open
    // neighbours were. A body that is found loose gives the freedoms its joints took back to the
    // neighbours, which may make these loose in turn. If 6 are missing and three joints take 2
    // each, 0 are left; with one neighbour loose 2 are left, and the body is loose, too.
    std::vector<char> is_loose(is_placed_);
    std::vector<int> left(missing_), waiting;
    for (int i = 0; i < model_.count(); ++i) {
      if (!is_open(i)) continue;
      for (const joint& each : model_.joints_of(i))
        if (!is_known(each) && may_be_placed(each.other) && may_be_placed(each.third))
          left[i] -= freedoms_taken(*each.constraint);
      if (left[i] > 0) waiting.push_back(i);
    }
    for (std::size_t next = 0; next < waiting.size(); ++next) {
      // A body can be waiting several times, as each joint given back may add it again. Its joints
      // must be given back just once.
      if (std::exchange(is_loose[waiting[next]], true)) continue;
      const auto relieve = [&](int other, int third, const HXL3_d_node& by) {
        // If the third body was found loose before, this joint has been given back already.
        if (other == none || !is_open(other) || is_loose[other] || (third != none && is_loose[third])) return;
        if ((left[other] += freedoms_taken(by)) > 0) waiting.push_back(other);
      };
      for (const auto& [constraint, other, third] : model_.joints_of(waiting[next])) {
        relieve(other, third, *constraint);
        relieve(third, other, *constraint);
      }
    }
    return is_loose;
  }

  // All that hangs together with a body by others without a place.
  std::vector<int> part_with(int body, std::vector<char>& is_seen) const {
    // The list is also the queue: bodies are appended while it is gone through, until no open
    // neighbour is left that isn't seen. Marking them in is_seen keeps the caller from gathering
    // the same part again.
    std::vector<int> part{body};
    is_seen[body] = true;
    for (std::size_t next = 0; next < part.size(); ++next)
      for (const joint& each : model_.joints_of(part[next]))
        for (const int other : {each.other, each.third})
          if (other != none && is_open(other) && !std::exchange(is_seen[other], true)) part.push_back(other);
    return part;
  }

  int count_freedoms(const std::vector<int>& part) const {
    int count = 0;
    for (const int body : part) count += model_.bodies[body]->geometry->n_dof();
    return count;
  }

  bool has_enough_equations(const std::vector<int>& part) const {
    int open = 0;
    for (const int body : part) {
      // Counts a constraint inside the part once, at the body with the lowest number. A joint
      // between 3 and 7 counts at 3, where 7 comes later, and not at 7. Known joints are passed
      // over below, since missing_ already has them taken off.
      const auto comes_later = [&](int other) { return !is_without_place(other) || other > body; };
      open += missing_[body];
      for (const joint& each : model_.joints_of(body))
        if (!is_known(each) && comes_later(each.other) && comes_later(each.third))
          open -= freedoms_taken(*each.constraint);
    }
    return open <= 0;
  }

  // Whatever hangs together has as many freedoms as one of its bodies, and known geometry has to take them.
  bool can_be_held(const std::vector<int>& part) const {
    // The radius is left out of the least count, as it is no way to go. Of two bodies with six
    // freedoms each, from which known geometry takes 4 and 1, only 5 of the needed 6 are taken, so
    // the part isn't tried.
    int least = std::numeric_limits<int>::max(), taken = 0;
    for (const int body : part) {
      const HXL3_geometry& g = *model_.bodies[body]->geometry;
      least = std::min(least, g.n_dof() - g.has_radius());
      taken += g.n_dof() - missing_[body];
    }
    return taken >= least;
  }

  // However often known geometry holds it in the same way. Its equations repeat each other then, and hardly
  // tell any more in large parts.
  bool moves_as_one(const std::vector<int>& part) const {
    // Gathers the known geometry that the part is tied to, with the axes of angles, and asks for a
    // motion common to all of it. If this moves each body of the part, the part could still go as
    // a whole and isn't worth solving.
    std::unordered_set<const HXL3_g_node*> known;
    for (const int body : part)
      for (const joint& each : model_.joints_of(body))
        if (is_known(each)) {
          for (HXL3_g_node* end : HXL3_ends_of(*each.constraint))
            if (end && model_.bodies[body] != HXL3_free_body_of(*end)) known.insert(end);
          if (const HXL3_g_node* axis = each.constraint->angle_axis()) known.insert(axis);
        }
    const HXL3_common_motion motion(known, order_.size_);
    return !motion.is_none() &&
           std::ranges::all_of(part, [&](int body) { return motion.moves(*model_.bodies[body]); });
  }

  bool is_open(int body) const { return !is_placed_[body] && !model_.is_left_out(body); }
  bool may_be_placed(int body) const { return !is_without_place(body) || is_open(body); }

  // Comes for each joint that has become known. A body that misses nothing more is queued, but not
  // twice while it waits. One that was tried before without success goes to later_, behind all
  // that is fresh.
  void relieve(int body, const HXL3_d_node& by) {
    missing_[body] -= freedoms_taken(by);
    if (missing_[body] > 0 || std::exchange(is_queued_[body], true)) return;
    (was_loose_[body] ? later_ : ready_).push_back(body);
  }

  // Trying a body can queue others through hold(), so ready_ grows while it is gone through and is
  // read by index. When it is used up, the bodies in later_ get another turn, and only when these
  // are used up, too, pairs are tried. A pair that finds its place starts the round again.
  void go_outwards() {
    do {
      for (; next_ < ready_.size() || !later_.empty(); ++next_) {
        if (next_ == ready_.size()) ready_.insert(ready_.end(), later_.begin(), later_.end()), later_.clear();
        // Copied, because the span handed on has to stay valid while ready_ grows and may move in
        // memory.
        const int number = ready_[next_];
        // Reset before the try, so that a body that turns out loose can be queued again when
        // another joint becomes known.
        is_queued_[number] = false;
        if (is_open(number)) try_next({&number, 1});
      }
    } while (place_pair());
  }

  // Two that are almost held hold each other, such as the bars of a triangle. Most closed groups are that
  // small.
  bool place_pair() {
    // Takes the body that was found loose last and tries it with open neighbours that a joint
    // lacks. A failed pair costs both of them one pairing. A plate with a thousand such neighbours
    // is so tried with no more than three before it has to be found loose again.
    while (!almost_held_.empty()) {
      const int body = almost_held_.back();
      almost_held_.pop_back();
      for (const joint& each : model_.joints_of(body)) {
        if (!is_open(body) || pairings_left_[body] == 0) break;
        const int other = awaited_by(each);
        if (other == none || !is_open(other) || pairings_left_[other] == 0) continue;
        const int pair[] = {body, other};
        if (place_together(pair) == HXL3_placed::there) return true;
        for (const int tried : pair) --pairings_left_[tried];
      }
    }
    return false;
  }

  void try_next(std::span<const int> group) {
    if (const HXL3_placed found = place_together(group); found != HXL3_placed::there) give_up(group, found);
  }
  // With all that hangs together with them by points, and has its place.
  bool place_frame_with(std::span<const int> group) {
    // The group has to be entered already, since its own steps are gathered here with the others.
    // From it the way goes over joints to placed bodies; one such joint that isn't about points
    // ends the attempt, as the whole would be no frame of points.
    std::vector<int> reached(group.begin(), group.end());
    std::vector<char> is_reached(is_placed_.size());
    for (const int body : group) is_reached[body] = true;
    for (std::size_t next = 0; next < reached.size(); ++next)
      for (const joint& each : model_.joints_of(reached[next])) {
        if (each.other == none || !is_placed_[each.other]) continue;
        if (!HXL3_is_about_points(each.constraint)) return false;
        if (!std::exchange(is_reached[each.other], true)) reached.push_back(each.other);
      }
    HXL3_linked_bodies frame;
    // Looks only at the steps of this search, whose bodies have tags that number them in its
    // model.
    for (const step& each : std::span(order_.steps_).subspan(first_step_))
      if (is_reached[each.body->tag]) order_.add_to(frame, each);
    return order_.place_all_from_start(frame, true);
  }
  // When they don't all hold each other, they haven't gone anywhere.
  HXL3_placed place_together(std::span<const int> group) {
    // Answers loose and not lost, because give_up() would look for the causes of a loss and leave
    // the group out for good.
    if (order_.is_given_up_) return HXL3_placed::loose;
    const std::span<const step> entered = enter(group);
    const HXL3_placed found = order_.place(entered, false);
    // On success the neighbours learn of it. Otherwise the steps and constraints just entered go
    // again, so that the list holds nothing without a place.
    found == HXL3_placed::there ? hold(entered, group) : take_back(order_.steps_.size() - group.size());
    return found;
  }
  // What is loose waits until more of its neighbours are known.
  void give_up(std::span<const int> group, HXL3_placed found) {
    if (found == HXL3_placed::lost) {
      // Entered once more, since place_together() has taken the group back, while the search for
      // causes and the frame both read its steps.
      const std::span<const step> entered = enter(group);
      HXL3_lost_bodies lost = order_.find_lost(entered);
      if (are_in_frame(lost) && HXL3_find_pulling_distances(lost.around).empty() && place_frame_with(group))
        return hold(entered, group);
      order_.note(std::move(lost));
      take_back(order_.steps_.size() - group.size());
    }
    for (const int number : group) {
      // A single loose body is a candidate for place_pair(). Larger groups aren't, since their
      // bodies have already been tried with others.
      if (group.size() == 1 && found == HXL3_placed::loose) {
        almost_held_.push_back(number);
        pairings_left_[number] = most_pairings;
      }
      was_loose_[number] = true;
      if (found == HXL3_placed::lost) model_.leave_out(number);
    }
  }
  // Joints that now wait for a single body take their freedoms from it. One that still waits for
  // two counts later, when the first of them gets its place.
  void hold(std::span<const step> placed, std::span<const int> group) {
    for (const step& each : placed) order_.settle(each, true);
    for (const int number : group)
      for (const joint& each : model_.joints_of(number))
        if (const int other = awaited_by(each); other != none) relieve(other, *each.constraint);
  }

  // Appends the group to the steps with the constraints that hold it, and marks its bodies as
  // placed before they really are. The caller has to settle it or take it back. The returned span
  // is good until more steps are entered.
  std::span<const step> enter(std::span<const int> group) {
    std::vector<HXL3_d_node*>& constraints = order_.constraints_;
    const auto first = static_cast<std::uint32_t>(constraints.size());
    for (const int number : group) {
      for (const joint& each : model_.joints_of(number))
        if (is_known(each)) constraints.push_back(each.constraint);
      // Marked only after its own joints are gone through, so a constraint within the group is
      // entered once, with the later of its bodies. In a group of 2 and 5 it comes in at 5, when 2
      // already counts as placed.
      is_placed_[number] = true;
    }
    // The first step gets the range of constraints for the whole group. The others get an empty
    // range at its end, so that going through all steps of a group meets its constraints once.
    const auto last = static_cast<std::uint32_t>(constraints.size());
    for (int i = 0; i < std::ssize(group); ++i)
      order_.steps_.emplace_back(model_.bodies[group[i]], i == 0 ? first : last, last, i);
    return std::span(order_.steps_).last(group.size());
  }
  // The count must lie where a group begins. Going backwards, the empty ranges of the later bodies
  // cut off nothing, and the first one of the group cuts off all its constraints.
  void take_back(std::size_t count) {
    for (std::vector<step>& steps = order_.steps_; steps.size() > count; steps.pop_back()) {
      is_placed_[steps.back().body->tag] = false;
      order_.constraints_.resize(steps.back().first);
    }
  }

  HXL3_outward_order& order_;
  const std::size_t first_step_;  // of those that are found
  HXL3_joined_bodies model_;
  bool needs_graph_ = false;  // from wherever it starts; it serves points as well
  // These go by the number of the body in model_, as missing_ and pairings_left_ do. They hold
  // char because std::exchange needs a real reference to the entry, which a vector of bool doesn't
  // give.
  std::vector<char> is_placed_, is_queued_, was_loose_;
  std::vector<int> missing_;  // the freedoms that known geometry doesn't take; at most as many
  std::vector<int> ready_;
  std::vector<int> later_;  // to be tried again when nothing else is ready, since it may be held by many
  std::size_t next_ = 0;    // of those that are ready
  static constexpr char most_pairings = 3;  // a plate may have thousands of neighbours
  std::vector<int> almost_held_;            // that known geometry seemed to hold, and doesn't
  std::vector<char> pairings_left_;         // of these; 0 for others
};

// Builds the whole order anew. What is held comes first, then what is loose, then what hangs
// together by numbers. The order is complete only if the graph has nothing left to solve, neither
// bodies nor numbers.
void HXL3_outward_order::place(const HXL3_node_lists& lists,
                               const std::unordered_set<HXL3_g_node*>& unsettled, bool finds_numbers,
                               const question& is_impossible) {
  constexpr int few = 100;  // bodies: among more, most haven't their places yet
  // Has to come first: it returns what an earlier order has taken out and releases its bodies.
  forget();
  size_ = HXL3_current_graph().bounding_box.largest_extent();
  search found(*this, {lists, finds_numbers}, unsettled);
  if (finds_numbers && found.leaves_any_to_graph()) return;  // which finds them once more
  if (found.body_count() < few) is_impossible_ = is_impossible;
  found.place_held();
  // The loose bodies look up the held ones by rank, so these need their numbers before
  // place_loose().
  number_steps();
  found.place_loose();
  // The question serves this search alone and isn't kept for later placing.
  is_impossible_ = {};
  if (is_given_up_) return;
  // Whether others are solved, too, only the graph knows.
  const bool has_numbers = lists.seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::variable)) &&
                           !(finds_numbers && place_with_numbers(lists, found));
  is_complete_ = found.is_complete() && !has_numbers;
  // Otherwise once is enough to find out.
  if (unsettled.empty())
    may_take_all_now_ = (!may_take_all_now_ || found.body_count() < few) && !is_complete_ &&
                        !found.needs_graph() && !has_numbers;
  if (steps_.empty() || is_complete_) return;
  // Of use only beside a graph that solves the rest: these marks tell which placed bodies it still
  // has to see, and which changes stay within the order.
  for (step& each : steps_) each.holds_others = found.holds_others(*each.body);
  for (HXL3_basic_g_node& node : lists.unknown_g_nodes)
    if (found.is_placed(node)) nodes_.push_back(&node);
}

namespace {

template <typename Step>
void for_each_node(HXL3_g_node& body, Step step) {
  step(body);
  if (HXL3_set_g_node* set = body.as_set_g_node())
    for (HXL3_si_node& entry : set->member_list) step(entry.member);
}

// A set that is put somewhere directly needs its free members rebased after it, as they are based
// on the place of the set.
void move_to(HXL3_g_node& body, const HXL3_geometry_change& place) {
  body.geometry->set_change(place);
  if (HXL3_set_g_node* set = body.as_set_g_node()) set->rebase_free_members();
}

// What hangs on it would then be nearer to where it is held the other way round.
bool turns_over(const HXL3_transform_3d& motion) {
  // The diagonal of a rotation adds up to 1 + 2 cos(angle), so less than 1 means more than 90
  // degrees. A turn of 60 degrees gives 2, one of 120 degrees gives 0.
  const auto& [x, y, z] = motion.rotation.row;
  return x.x + y.y + z.z < 1.0;
}

// Of all together, in radians.
double turn_between(const std::vector<HXL3_geometry_change>& from,
                    const std::vector<HXL3_geometry_change>& to) {
  // Both lists must have the same bodies in the same order. The three products add up to the
  // diagonal of the rotation between them; for equal rotations this is 3, the cosine 0.5 * (3 - 1)
  // = 1 and the angle 0. Rounding can push the cosine slightly past 1, where acos has no value,
  // hence the clamp.
  double sum = 0.0;
  for (std::size_t i = 0; i < to.size(); ++i) {
    const HXL3_rotation &a = from[i].motion.rotation, &b = to[i].motion.rotation;
    const double cosine =
        0.5 * (dot(a.row[0], b.row[0]) + dot(a.row[1], b.row[1]) + dot(a.row[2], b.row[2]) - 1.0);
    sum += std::acos(std::clamp(cosine, -1.0, 1.0));
  }
  return sum;
}

bool has_free_mirror(const HXL3_linked_bodies& linked) {
  return std::ranges::any_of(linked.constraints,
                             [](HXL3_d_node* d) { return HXL3_joined_bodies::has_free_mirror(*d); });
}

}  // namespace

// Tries a correction in a few places first, then group after group, then all together from the
// start. False means that the part is left to the graph, and the caller takes its steps back.
bool HXL3_outward_order::place_loose(std::span<const step> part) {
  // The steps of this part have just been entered and have no numbers yet. The part has to lie
  // within steps_, as its position there is read from the address.
  number_steps(&part.front() - steps_.data());
  std::vector<const step*> all;
  for (const step& each : part) all.push_back(&each);
  const std::span<const step> first = group_at(static_cast<int>(&part.front() - steps_.data()));
  if (!turns_over(motion_of_holder(first)) && correct_nearby(all, [](HXL3_basic_g_node&) {}))
    return !leads_mirror_far(linked_in(part));
  if (is_given_up_) return false;
  for (std::size_t i = 0; i < part.size();) {
    const std::span<const step> group = group_at(static_cast<int>(&part[i] - steps_.data()));
    if (!place_loose_group(group, part.size() > 1)) {
      if (is_in_vain()) return false;
      HXL3_lost_bodies lost = find_lost(group);
      constexpr std::size_t many = 300;
      const bool are_many = part.size() >= many && !std::ranges::all_of(part, is_point, &step::body);
      // If the failing group is the whole part, no others before it can have led it astray, and
      // starting again together would bring nothing new.
      if (group.size() < part.size()) {
        const HXL3_linked_bodies linked = linked_in(part);
        if (place_all_from_start(linked, are_many || has_free_mirror(linked) || are_in_frame(lost)))
          return true;
      }
      note(std::move(lost));
      return false;
    }
    i += group.size();
  }
  const HXL3_linked_bodies linked = linked_in(part);
  // Asked before bring_nearer(), so that a mirror that has gone far is left to the graph instead
  // of being improved here.
  if (leads_mirror_far(linked)) return false;
  bring_nearer(linked);
  return true;
}

// What hangs together by numbers that only geometry can tell. False when some are left.
bool HXL3_outward_order::place_with_numbers(const HXL3_node_lists& lists, const search& found) {
  const auto is_known = [this](HXL3_basic_g_node& node) {
    const HXL3_g_node* body = node.as_any_g_node();
    return body ? step_of(*body) != none : node.as_variable_g_node()->is_told;
  };
  const auto needs_graph = [&found](const HXL3_g_node* body) { return found.leaves_to_graph(body); };
  // Parts without numbers are left as they are. The first part that has a body for the graph, or
  // finds no place, ends the search with false; those placed before it keep their steps.
  for (const HXL3_linked_nodes& linked : HXL3_find_linked_nodes(lists, is_known)) {
    const HXL3_linked_bodies part = linked.with_numbers();
    if (part.numbers.empty()) continue;
    if (std::ranges::any_of(part.bodies, needs_graph) ||
        HXL3_place_group(part, size_, true) != HXL3_placed::there)
      return false;
    for (HXL3_variable_g_node* number : part.numbers) number->solve_state = HXL3_solve_state::placed;
    const std::size_t first = steps_.size();
    const auto first_constraint = static_cast<std::uint32_t>(constraints_.size());
    // Entered in the form that enter() uses: the first body has all constraints, the others an
    // empty range. A part that consists of numbers alone gets no steps, so there is no place to
    // keep its numbers under.
    constraints_.insert(constraints_.end(), part.constraints.begin(), part.constraints.end());
    const auto last = static_cast<std::uint32_t>(constraints_.size());
    for (int i = 0; i < std::ssize(part.bodies); ++i) {
      steps_.push_back({part.bodies[i], i == 0 ? first_constraint : last, last, i, true});
      settle(steps_.back(), false);
    }
    if (!part.bodies.empty()) numbers_[static_cast<int>(first)] = {part.numbers, part.equations};
    number_steps(first);
  }
  return true;
}

// The key is the position of a group's first step, which is read from the address. So the step
// must be the one in steps_ and no copy, and the answer is null for the later bodies of a group.
const HXL3_tied_numbers* HXL3_outward_order::numbers_of(const step& first) const {
  const auto found = numbers_.find(static_cast<int>(&first - steps_.data()));
  return found == numbers_.end() ? nullptr : &found->second;
}

// Whether it then stands between or across what it mirrors is for the graph to choose.
bool HXL3_outward_order::leads_mirror_far(const HXL3_linked_bodies& linked) const {
  // In a model of size 500, far begins at a motion of more than 10.
  constexpr double far = 0.02;
  return has_free_mirror(linked) && linked.greatest_motion(size_) > far * size_;
}

// What those before have done to one of them may add up until it finds no place any more. Together they
// needn't go there. Mostly what doesn't just lie on planes is left to the graph, which finds how the least
// moves.
bool HXL3_outward_order::place_all_from_start(const HXL3_linked_bodies& linked, bool are_placed_here) {
  // The places reached so far are kept, the step is undone, and all are placed together. Without
  // success they return to what was reached, so the caller finds them as before.
  constexpr std::size_t most_bodies = 10000;
  const HXL3_kept_places reached(linked);
  reached.undo_step();
  if (are_placed_here && linked.bodies.size() <= most_bodies
          ? HXL3_place_group(linked, size_, true) == HXL3_placed::there
          : HXL3_shift_onto_planes(linked.bodies, linked.constraints) || HXL3_shift_across(linked))
    return true;
  reached.put_back();
  return false;
}

// For one of many, it is worth another try.
bool HXL3_outward_order::place_loose_group(std::span<const step> group, bool is_among_many) {
  // A single body goes through HXL3_place_body() first. If that fails and it is one of many, it
  // returns to where it was and is tried as a group of one, which takes the solver for groups.
  const HXL3_geometry_change before = group.front().body->geometry->current_change();
  if (place(group, true) == HXL3_placed::there) return true;
  if (group.size() > 1 || !is_among_many) return false;
  move_to(*group.front().body, before);
  return place_as_group(group, true) == HXL3_placed::there;
}

// One after the other, each has to make up for what those before it have done. Where some turn or hold each
// other, that may lead far, and together they needn't go there.
bool HXL3_outward_order::may_be_nearer(const HXL3_linked_bodies& linked) const {
  // Single bodies that have shifted with hardly a turn are left as they are. Otherwise the way
  // must also be more than a hundredth of the model: in one of size 500, more than 5.
  constexpr double clearly = 0.01;
  const auto is_in_group = [this](const HXL3_g_node* body) { return group_at(group_of(*body)).size() > 1; };
  const bool can_lead_far =
      linked.change_since_start().turned > clearly || std::ranges::any_of(linked.bodies, is_in_group);
  return can_lead_far && linked.greatest_motion(size_) > clearly * size_;
}

void HXL3_outward_order::bring_nearer(const HXL3_linked_bodies& linked) const {
  constexpr std::size_t most_bodies = 300;
  constexpr double nearer = 0.5, clearly = 0.01;
  if (linked.bodies.size() == 1 || linked.bodies.size() > most_bodies || !may_be_nearer(linked)) return;
  // Both are measured before start_step(), from what the placing one by one has led to. The other
  // solution replaces this one only if it goes less than half as far: after 40 it must stay below
  // 20.
  const double gone = linked.greatest_motion(size_);
  const bool has_turned = linked.change_since_start().turned > clearly;
  const HXL3_kept_places reached(linked);
  for (HXL3_g_node* body : linked.bodies) for_each_node(*body, [](HXL3_g_node& node) { node.start_step(); });
  if (has_turned && HXL3_shift_across(linked, gone)) return;
  if (HXL3_place_group(linked, size_, true) != HXL3_placed::there ||
      linked.greatest_motion(size_) >= nearer * gone)
    reached.put_back();
}

// With all others that can move with them. Answers those of these that have moved.
std::vector<HXL3_g_node*> HXL3_outward_order::bring_nearer_around(const HXL3_linked_bodies& led,
                                                                  const preparation& prepare) const {
  if (!may_be_nearer(led)) return {};
  const auto is_known = [this](HXL3_basic_g_node& node) { return knows(node); };
  std::vector<HXL3_g_node*> others;
  for (const HXL3_linked_nodes& part : HXL3_find_linked_nodes(led.bodies, is_known)) {
    const HXL3_linked_bodies linked = part.with_numbers();
    if (!linked.numbers.empty()) continue;
    const std::size_t known = others.size();
    std::ranges::copy_if(linked.bodies, std::back_inserter(others), [&led](const HXL3_g_node* body) {
      return std::ranges::count(led.bodies, body) == 0;
    });
    // These haven't been touched yet and are prepared before bring_nearer() may move them. Those
    // in led were prepared when they were placed.
    for (HXL3_g_node* body : std::span(others).subspan(known)) prepare(*body);
    bring_nearer(linked);
  }
  // What was prepared but hasn't moved in this step isn't reported.
  std::erase_if(
      others, [](const HXL3_g_node* body) { return body->geometry->step_motion().is_identity(HXL3_strict); });
  return others;
}

HXL3_linked_bodies HXL3_outward_order::linked_in(std::span<const step> part) const {
  HXL3_linked_bodies linked;
  linked.bodies.reserve(part.size());
  for (const step& each : part) add_to(linked, each);
  return linked;
}
void HXL3_outward_order::add_to(HXL3_linked_bodies& linked, const step& placed) const {
  linked.bodies.push_back(placed.body);
  const std::span<HXL3_d_node* const> held = held_by(placed);
  linked.constraints.insert(linked.constraints.end(), held.begin(), held.end());
  if (const HXL3_tied_numbers* with = numbers_of(placed)) {
    linked.numbers.insert(linked.numbers.end(), with->numbers.begin(), with->numbers.end());
    linked.equations.insert(linked.equations.end(), with->equations.begin(), with->equations.end());
  }
}
std::vector<HXL3_geometry_change> HXL3_outward_order::places_of(std::span<const step> part) {
  std::vector<HXL3_geometry_change> places;
  for (const step& each : part) places.push_back(each.body->geometry->current_change());
  return places;
}
void HXL3_outward_order::move_all_to(std::span<const step> part,
                                     const std::vector<HXL3_geometry_change>& places) {
  for (std::size_t i = 0; i < part.size(); ++i) move_to(*part[i].body, places[i]);
}

// Gathers the group and all that it hangs on, directly or through others, with the constraints and
// radii between them. Once a loss has been noted, the answer is empty, since no second one is
// looked into.
HXL3_lost_bodies HXL3_outward_order::find_lost(std::span<const step> group) const {
  HXL3_lost_bodies lost;
  if (!lost_.bodies.empty()) return lost;
  for (const step& each : group) lost.bodies.push_back(each.body);
  std::unordered_set<const HXL3_basic_g_node*> reached(lost.bodies.begin(), lost.bodies.end());
  HXL3_linked_nodes& around = lost.around;
  // Groups come after those that hold them, so one pass from the last to the first is enough:
  // whatever a group hangs on is marked before its turn comes.
  for (int first = static_cast<int>(steps_.size()) - 1; first >= 0; --first) {
    if (steps_[first].number_in_group != 0) continue;
    const std::span<const step> holding = group_at(first);
    if (std::ranges::none_of(holding, [&reached](const step& each) { return reached.contains(each.body); }))
      continue;
    for (const step& each : holding) around.nodes.push_back(each.body);
    for (HXL3_d_node* d : held_by(steps_[first])) {
      around.constraints.push_back(d);
      for (const HXL3_g_node* body : HXL3_free_bodies_at(*d)) reached.insert(body);
    }
    for (const step& each : holding)
      for (HXL3_hr_node& entry : each.body->radius_entries) around.constraints.push_back(&entry.r_node);
  }
  return lost;
}

// What is almost as it should be changes in a few places only.
std::optional<std::vector<HXL3_g_node*>> HXL3_outward_order::correct_nearby(
    const std::vector<const step*>& some, const preparation& prepare) {
  // Gives up when more than three constraints are unmet, when numbers belong to a body, or when a
  // radius isn't met. No answer means that nothing was corrected, also where nothing was unmet. An
  // answer lists the bodies that moved.
  constexpr std::size_t most_unmet = 3;
  std::vector<HXL3_d_node*> unmet;
  for (const step* each : some) {
    if (numbers_of(*each)) return {};  // they may change instead
    for (const HXL3_hr_node& entry : each->body->radius_entries)
      if (!entry.r_node.is_met()) return {};
    for (HXL3_d_node* d : held_by(*each))
      if (!d->is_met_as_given()) unmet.push_back(d);
    if (unmet.size() > most_unmet) return {};
  }
  if (unmet.empty()) return {};
  // Several may tell each other's sides, as bodies are placed.
  if (unmet.size() > 1 && std::ranges::any_of(unmet, HXL3_has_open_side)) return {};
  HXL3_assume_open_sides(unmet);
  // Only loose bodies may move. They are prepared at the moment they are asked about, before the
  // correction can change them.
  const auto is_loose = [&](HXL3_g_node& body) {
    const int found = step_of(body);
    if (found == none || !steps_[found].is_loose) return false;
    prepare(body);
    return true;
  };
  // What the application has moved stays there if the others can follow.
  bool has_held = false;
  const auto follows = [&](HXL3_g_node& body) {
    if (!is_loose(body)) return false;
    bool is_put_there = false;
    for_each_node(body, [&](const HXL3_g_node& node) { is_put_there |= node.is_put_there; });
    has_held |= is_put_there;
    return !is_put_there;
  };
  const question ask = [this] { return is_in_vain(); };
  auto moved = HXL3_correct_nearby(unmet, follows, size_, ask);
  // A second try lets also the bodies move that the application has put there. Without any of
  // these the first try has already asked for the same, and repeating it would change nothing.
  return moved || !has_held ? moved : HXL3_correct_nearby(unmet, is_loose, size_, ask);
}

namespace {

constexpr std::int32_t first_rank = 1 << 30;  // before all that the graph places

}  // namespace

// The resolution numbers what is held like all others.
void HXL3_outward_order::number_steps(std::size_t from) {
  // The rank counts down from first_rank: step 5 gets 1073741824 - 5 = 1073741819, and step_of()
  // turns this back into 5. Steps whose body has gone keep their position but number nothing.
  for (std::size_t i = from; i < steps_.size(); ++i)
    if (steps_[i].body) steps_[i].body->rank = first_rank - static_cast<std::int32_t>(i);
}

// A rank may come from the graph or from steps that are gone. So the position must lie within the
// list and the step there must have this very body.
int HXL3_outward_order::step_of(const HXL3_g_node& body) const {
  const int found = first_rank - body.rank;
  const bool is_placed = found >= 0 && found < std::ssize(steps_) && steps_[found].body == &body;
  return is_placed ? found : none;
}

// Answers the position of the group's first step, where its constraints and numbers are kept. A
// body at step 7 that is number 2 in its group gives 5.
int HXL3_outward_order::group_of(const HXL3_g_node& body) const {
  const int found = step_of(body);
  return found == none ? none : found - steps_[found].number_in_group;
}

// Expects the position of a first step. The group ends before the next step with number 0, or at
// the end of the list.
std::span<const HXL3_outward_order::step> HXL3_outward_order::group_at(int first) const {
  const auto from = std::span(steps_).subspan(first);
  const auto next = std::ranges::find(from.begin() + 1, from.end(), 0, &step::number_in_group);
  return from.first(next - from.begin());
}

// Those that hold it may all have gone the same long way, such as the end of a strip that turns a little.
// From where it was drawn, it would be led to the other side of them.
void HXL3_outward_order::take_along(std::span<const step> group) const {
  // If a body that holds the group was 10 away from it, it must have gone more than 5, or nothing
  // is done. All ways have to resemble the first: beside (6, 0, 0), (6, 1, 0) differs by 1, which
  // is within 0.3 * 6 = 1.8. The group is then shifted by the first way, without any turn.
  constexpr double far = 0.5;    // of how far they are apart
  constexpr double alike = 0.3;  // of the way
  const auto is_held_by = [this](const HXL3_g_node& a, const HXL3_g_node& b) {
    return std::ranges::any_of(
        held_by(a), [&b](HXL3_d_node* d) { return std::ranges::count(HXL3_free_bodies_at(*d), &b) > 0; });
  };
  const auto is_own = [&](const HXL3_g_node* body) {
    const int at = body ? step_of(*body) : none;
    return at != none && &steps_[at] >= group.data() && &steps_[at] < group.data() + group.size();
  };
  HXL3_vec_3d way;
  int count = 0;
  const HXL3_g_node* last = nullptr;
  bool are_joined = false;  // two that are loose to each other, as in a net, give way
  for (const HXL3_d_node* d : held_by(group.front())) {
    HXL3_g_node *end = d->given_g_node_1(), *other = d->given_g_node_2();
    if (!is_own(HXL3_free_body_of(*end))) std::swap(end, other);
    const HXL3_g_node* by = HXL3_free_body_of(*other);
    if (!by || is_own(by)) continue;
    const HXL3_vec_3d now = other->geometry->position();
    // Where the end was before this step, found by taking back the motion of its body.
    const HXL3_vec_3d before = by->geometry->step_motion().inverse().apply_to_point(now), gone = now - before;
    if (length(gone) <= far * length(end->geometry->position() - before)) return;
    if (count++ == 0) way = gone;
    are_joined |= last && (is_held_by(*last, *by) || is_held_by(*by, *last));
    last = by;
    if (length(gone - way) > alike * length(way)) return;
  }
  // Two constraints are enough if the bodies behind them hold each other; otherwise it takes three
  // that agree.
  if (count >= (are_joined ? 2 : 3)) carry(group, HXL3_transform_3d::translation_by(way));
}

// Of the body that alone holds the group, when that can only go along, or would be held the other way round.
HXL3_transform_3d HXL3_outward_order::motion_of_holder(std::span<const step> group) const {
  // Counts the freedoms that the constraints leave to the group. With six of its own and six
  // taken, it has to go along with its holder. With four taken, two are left and it stays, unless
  // the holder has turned by more than 90 degrees.
  int left = 0;
  for (const step& each : group) left += each.body->geometry->n_dof();
  const HXL3_g_node* holder = nullptr;
  for (HXL3_d_node* d : held_by(group.front())) {
    left -= freedoms_taken(*d);
    for (HXL3_g_node* end : HXL3_ends_of(*d)) {
      if (!end) continue;
      const HXL3_g_node* body = HXL3_free_body_of(*end);
      if (std::ranges::count(group, body, &step::body) > 0) continue;
      // Fixed geometry or a second holder means that no single motion carries the group, so the
      // answer is no motion at all.
      if (!body || (holder && holder != body)) return {};
      holder = body;
    }
  }
  if (!holder) return {};
  const HXL3_transform_3d motion = holder->geometry->step_motion();
  return left <= 0 || turns_over(motion) ? motion : HXL3_transform_3d();
}

// Unless it has moved already.
void HXL3_outward_order::carry(std::span<const step> group, const HXL3_transform_3d& motion) {
  // One that has moved in this step already would get the motion on top of its own. So either the
  // whole group is carried or none of it.
  const auto has_moved = [](const step& each) {
    return !each.body->geometry->step_motion().is_identity(HXL3_strict);
  };
  if (std::ranges::any_of(group, has_moved)) return;
  for (const step& each : group) {
    each.body->geometry->apply_current(motion);
    if (HXL3_set_g_node* set = each.body->as_set_g_node()) set->rebase_free_members();
  }
}

// Tries the place to which the holder would carry the group before the one where it stands. It is
// taken only if more constraints are met there than before and the group then finds its place;
// otherwise the group goes back and starts from where it was.
HXL3_placed HXL3_outward_order::place(std::span<const step> group, bool may_be_loose) {
  if (const HXL3_transform_3d motion = motion_of_holder(group); !motion.is_identity(HXL3_strict)) {
    // From where it was, an angle would lead it to the other side. But it may have been drawn beside the
    // place to which the other belongs.
    const auto count_met = [this, &group] {
      return std::ranges::count_if(held_by(group.front()), &HXL3_d_node::is_met_as_given);
    };
    const std::vector<HXL3_geometry_change> before = places_of(group);
    const auto met_there = count_met();
    carry(group, motion);
    if (count_met() > met_there && place_from_here(group, may_be_loose) == HXL3_placed::there)
      return HXL3_placed::there;
    move_all_to(group, before);
  }
  // Held groups stay where they start from; only loose ones are shifted along with those that hold
  // them.
  if (may_be_loose) take_along(group);
  return place_from_here(group, may_be_loose);
}

// From one solution to the next. Where steps that are long pass by the nearest one, legs fold up or cross.
HXL3_placed HXL3_outward_order::place_after_change(std::span<const step> group) {
  // The direct solution stands if the group has turned by less than 0.2 radians in all. Otherwise
  // it is led there from the old places, and this is taken if the direct way failed or turned
  // clearly more: after 1.0 a result of 0.85 is taken, one of 0.95 isn't, and the first places
  // return.
  constexpr double far = 0.2, clearly_nearer = 0.9;
  if (group.size() == 1 || numbers_of(group.front())) return place(group, false);
  const std::vector<HXL3_geometry_change> before = places_of(group);
  const HXL3_placed found = place(group, false);
  const std::vector<HXL3_geometry_change> reached = places_of(group);
  const double turned = turn_between(before, reached);
  if (found == HXL3_placed::there && turned < far) return found;
  move_all_to(group, before);
  const HXL3_linked_bodies linked = linked_in(group);
  if (HXL3_lead_group(linked, linked.size()) == HXL3_placed::there &&
      (found != HXL3_placed::there || turn_between(before, places_of(group)) < clearly_nearer * turned))
    return HXL3_placed::there;
  move_all_to(group, reached);
  return found;
}

// Numbers that belong to a group can only be solved with it, so even a single body that has some
// goes to the solver for groups.
HXL3_placed HXL3_outward_order::place_from_here(std::span<const step> group, bool may_be_loose) {
  const step& first = group.front();
  return group.size() == 1 && !numbers_of(first)
             ? HXL3_place_body(*first.body, held_by(first), may_be_loose, [this] { return is_in_vain(); })
             : place_as_group(group, may_be_loose);
}

bool HXL3_outward_order::is_in_vain() {
  // The question is taken out before it is asked, so it is asked once at most, and only when a
  // placing has run into trouble. Later calls repeat the stored answer.
  if (const question ask = std::exchange(is_impossible_, {})) is_given_up_ = ask();
  return is_given_up_;
}

HXL3_placed HXL3_outward_order::place_as_group(std::span<const step> group, bool may_be_loose) {
  const HXL3_linked_bodies linked = linked_in(group);
  HXL3_assume_open_sides(linked.constraints);
  return HXL3_place_group(linked, linked.size(), may_be_loose);
}

// Constraints are kept with the first step of a group, so this answers those of the whole group,
// and none for a body without a step.
std::span<HXL3_d_node* const> HXL3_outward_order::held_by(const HXL3_g_node& body) const {
  const int found = group_of(body);
  return found == none ? std::span<HXL3_d_node* const>() : held_by(steps_[found]);
}

// Tells whether a change stays within what the order has placed, so that follow() can deal with
// it. In an incomplete order no changed body may hold what the graph solves, and a changed
// constraint must be a radius of a placed body or one that holds a placed group. An equation or an
// unknown change is not covered.
bool HXL3_outward_order::covers(const HXL3_changes& changes) const {
  if (is_complete_) return true;
  const auto is_placed = [this](const HXL3_g_node* body) { return body && step_of(*body) != none; };
  const auto holds_placed = [this](HXL3_d_node& d) {
    return std::ranges::any_of(HXL3_free_bodies_at(d), [&](const HXL3_g_node* body) {
      return std::ranges::count(held_by(*body), &d) > 0;
    });
  };
  // The set of a member that has moved may stay, though others hang on that member.
  const auto leads_to_others = [this](HXL3_basic_g_node* node) {
    const HXL3_g_node* body = HXL3_free_body_of(*node);
    const int found = body ? step_of(*body) : none;
    return found == none || steps_[found].holds_others;
  };
  return changes.are_known() && std::ranges::none_of(changes.geometry(), leads_to_others) &&
         std::ranges::all_of(changes.constraints(), [&](HXL3_v_node* v) {
           if (HXL3_r_node* r = v->as_r_node()) return is_placed(HXL3_free_body_of(r->given_g_node()));
           return v->as_d_node() && holds_placed(*v->as_d_node());
         });
}

// Asked of the steps: the graph may have moved the constraints to copies.
bool HXL3_outward_order::carries_others(const HXL3_linked_bodies& moved) const {
  // A body without a step counts as carrying others, since nothing is known here of what hangs on
  // it.
  return std::ranges::any_of(moved.bodies, [this](const HXL3_g_node* body) {
    const int found = step_of(*body);
    return found == none || steps_[found].holds_others;
  });
}

bool HXL3_outward_order::holds(const HXL3_g_node& body) const {
  const int found = step_of(body);
  return found != none && !steps_[found].is_loose;
}

bool HXL3_outward_order::knows(HXL3_basic_g_node& node) const {
  const HXL3_g_node* body = node.as_any_g_node();
  return body ? holds(*body) : node.as_variable_g_node()->is_told;
}

// Gathers a body's group and the loose groups that decide with it where it goes, along with their
// constraints, radii and numbers. It answers only for a complete order, as otherwise the graph has
// a part in it.
std::optional<HXL3_linked_nodes> HXL3_outward_order::what_leads(const HXL3_g_node& body) const {
  if (!is_complete_ || step_of(body) == none) return {};
  HXL3_linked_nodes found;
  std::vector<int> waiting{group_of(body)};
  std::unordered_set<int> reached(waiting.begin(), waiting.end());
  const auto reach_all_at = [&](HXL3_d_node& d, auto leads) {
    for (const HXL3_g_node* other : HXL3_free_bodies_at(d))
      if (const int at = group_of(*other);
          at != none && steps_[at].is_loose && leads(steps_[at]) && reached.insert(at).second)
        waiting.push_back(at);
  };
  const auto is_leader = [](const step& each) { return !each.follows; };
  while (!waiting.empty()) {
    const int first = waiting.back();
    waiting.pop_back();
    if (const HXL3_tied_numbers* with = numbers_of(steps_[first])) {
      found.nodes.insert(found.nodes.end(), with->numbers.begin(), with->numbers.end());
      found.constraints.insert(found.constraints.end(), with->equations.begin(), with->equations.end());
    }
    // Towards those that hold the group the way is open to any loose group, also to one that
    // follows.
    for (HXL3_d_node* d : held_by(steps_[first])) {
      found.constraints.push_back(d);
      reach_all_at(*d, [](const step&) { return true; });
    }
    for (const step& each : group_at(first)) {
      found.nodes.push_back(each.body);
      for (HXL3_hr_node& entry : each.body->radius_entries) found.constraints.push_back(&entry.r_node);
      // From a loose body that doesn't follow, the way also leads to what hangs on it, but just to
      // other leaders. Held bodies and followers are listed without going on from them.
      if (each.follows || !each.is_loose) continue;
      for_each_node(*each.body, [&](const HXL3_g_node& g) {
        for (const HXL3_h_node& half : g.h_nodes) reach_all_at(half.d_node(), is_leader);
        for (HXL3_d_node* d : g.symmetries) reach_all_at(*d, is_leader);
      });
    }
  }
  return found;
}

bool HXL3_outward_order::is_beside(const HXL3_linked_bodies& others) {
  // The graph may have given the bodies other ranks since, so they are numbered again before they
  // are looked up.
  number_steps();
  const auto is_placed = [this](HXL3_g_node* end) { return step_of(*end->set_or_self()) != none; };
  return std::ranges::any_of(others.constraints, [&](const HXL3_d_node* d) {
    return is_placed(d->given_g_node_1()) || is_placed(d->given_g_node_2());
  });
}

// Starts with the groups that the change reaches and goes on to those that hang on whatever has
// moved. The answer holds the moved bodies, their numbers and the constraints at them, of which
// one between two moved bodies comes twice. It is empty if a group finds no place; bodies that
// have moved by then aren't moved back here.
std::optional<HXL3_linked_bodies> HXL3_outward_order::follow(const HXL3_changes& changes,
                                                             const preparation& prepare) {
  // Turns the queue round, so that held groups come before loose ones and lower positions before
  // higher ones. A held group at 7 comes before a loose one at 2.
  const auto comes_later = [this](int a, int b) {
    return std::pair(steps_[a].is_loose, a) > std::pair(steps_[b].is_loose, b);
  };
  std::priority_queue<int, std::vector<int>, decltype(comes_later)> waiting(comes_later);
  // A constraint is kept by the last of the bodies that it joins.
  const auto have_kept = [&](HXL3_d_node& d, int after = none) {
    int last = none;
    // Between groups 3 and 8 it is group 8 that has to meet the constraint. With a limit given,
    // groups at or before it aren't queued again, so the way leads on through the list and comes
    // to an end.
    for (const HXL3_g_node* body : HXL3_free_bodies_at(d)) last = std::max(last, group_of(*body));
    if (last > after) waiting.push(last);
  };
  const auto have_all_kept = [&](const HXL3_g_node& g, int after = none) {
    for (const HXL3_h_node& half : g.h_nodes) have_kept(half.d_node(), after);
    for (HXL3_d_node* d : g.symmetries) have_kept(*d, after);  // that it mirrors
  };
  if (!changes.are_known())
    for (int i = 0; i < std::ssize(steps_); ++i)
      if (steps_[i].body && steps_[i].number_in_group == 0) waiting.push(i);
  const auto have_met = [&](HXL3_v_node& v) {
    if (HXL3_d_node* d = v.as_d_node()) have_kept(*d);
    if (HXL3_r_node* r = v.as_r_node())
      if (const int own = group_of(r->given_g_node()); own != none) waiting.push(own);
  };
  for (HXL3_v_node* v : changes.constraints()) {
    have_met(*v);
    // A changed equation may drive the value of other constraints. These aren't in the changes
    // themselves, so their groups are queued here.
    if (const HXL3_e_node* e = v->as_e_node())
      for (const HXL3_cf_node* link : e->links())
        if (HXL3_v_node* driven = link->variable().main_node()) have_met(*driven);
  }
  for (HXL3_basic_g_node* node : changes.geometry())
    if (HXL3_g_node* g = node->as_any_g_node()) {
      have_all_kept(*g);
      if (const int own = group_of(*g); own != none) waiting.push(own);
    }

  const auto is_held = [this](const step& placed) {
    for (const HXL3_hr_node& entry : placed.body->radius_entries)
      if (!entry.r_node.is_met()) return false;
    const HXL3_tied_numbers* with = numbers_of(placed);
    return std::ranges::all_of(held_by(placed), &HXL3_d_node::is_met_as_given) &&
           (!with || std::ranges::all_of(with->equations, &HXL3_e_node::is_satisfied));
  };
  HXL3_linked_bodies moved;
  const auto note_moved = [&](HXL3_g_node& body, auto visit) {
    moved.bodies.push_back(&body);
    for_each_node(body, [&](const HXL3_g_node& g) {
      visit(g);
      for (const HXL3_h_node& half : g.h_nodes) moved.constraints.push_back(&half.d_node());
      moved.constraints.insert(moved.constraints.end(), g.symmetries.begin(), g.symmetries.end());
    });
  };
  HXL3_linked_bodies led;  // one after the other
  bool is_corrected = false;
  while (!waiting.empty()) {
    const int next = waiting.top();
    const bool is_loose = steps_[next].is_loose;
    // Tried at the first loose group whose holder hasn't turned over, and not again after that.
    // Held groups come out of the queue first, so they have their places by now and what still
    // waits is loose.
    if (is_loose && !turns_over(motion_of_holder(group_at(next))) && !std::exchange(is_corrected, true)) {
      std::vector<const step*> others;
      // A copy is emptied, so the queue itself stays for the case that nothing can be corrected.
      // The same group may wait several times; it then comes out in a row, which is what unique
      // needs.
      for (auto left = waiting; !left.empty(); left.pop()) others.push_back(&steps_[left.top()]);
      others.erase(std::ranges::unique(others).begin(), others.end());
      if (const auto found = correct_nearby(others, prepare)) {
        for (HXL3_g_node* body : *found) note_moved(*body, [](const HXL3_g_node&) {});
        break;
      }
    }
    while (!waiting.empty() && waiting.top() == next) waiting.pop();
    const std::span<const step> group = group_at(next);
    // A group whose constraints, radii and equations are still met stays where it is, and what
    // hangs on it isn't queued.
    if (std::ranges::all_of(group, is_held)) continue;
    for (const step& each : group) prepare(*each.body);
    if (const HXL3_tied_numbers* with = numbers_of(group.front()))
      for (HXL3_variable_g_node* number : with->numbers) {
        prepare(*number);
        moved.numbers.push_back(number);
      }
    if (is_loose ? !place_loose_group(group, true) : place_after_change(group) != HXL3_placed::there)
      return {};
    for (const step& each : group) {
      if (is_loose) led.bodies.push_back(each.body);
      note_moved(*each.body, [&](const HXL3_g_node& g) { have_all_kept(g, next); });
    }
  }
  for (HXL3_g_node* body : bring_nearer_around(led, prepare)) note_moved(*body, [](const HXL3_g_node&) {});
  // What drives nothing, and the radius of what can't grow.
  for (HXL3_v_node* v : changes.constraints()) {
    if (const HXL3_e_node* e = v->as_e_node(); e && !e->is_satisfied()) return {};
    if (const HXL3_r_node* r = v->as_r_node(); r && !r->is_met_as_given()) return {};
  }
  return moved;
}

void HXL3_outward_order::leave_out(const HXL3_g_node& gone) {
  std::erase_if(nodes_, [&gone](HXL3_basic_g_node* node) { return node == &gone; });
  std::erase(open_, &gone);
  // The step stays as an empty place, because ranks, groups and numbers_ all go by position.
  // Taking it out would shift those behind it.
  if (const int found = step_of(gone); found != none) steps_[found].body = nullptr;
}

// Takes bodies out of the order with all that depends on them, for place_open() to place them
// again. Bodies that have no step are noted as open right away.
void HXL3_outward_order::open(std::span<HXL3_g_node* const> bodies) {
  std::vector<int> waiting;
  for (HXL3_g_node* body : bodies)
    if (const int found = group_of(*body); found != none)
      waiting.push_back(found);
    else
      open_.push_back(body);
  while (!waiting.empty()) {
    const int first = waiting.back();
    waiting.pop_back();
    // A group may have been reached from several sides, and is empty after the first time.
    if (!steps_[first].body) continue;
    const auto reach_dependent = [&](HXL3_d_node& d) {
      for (const HXL3_g_node* other : HXL3_free_bodies_at(d))
        if (const int found = group_of(*other); found != none && (found > first || steps_[found].is_loose))
          waiting.push_back(found);
    };
    const std::span<const step> group = group_at(first);
    for (const step& each : group) {
      open_.push_back(each.body);
      for_each_node(*each.body, [&](const HXL3_g_node& g) {
        for (const HXL3_h_node& half : g.h_nodes) reach_dependent(half.d_node());
        for (HXL3_d_node* d : g.symmetries) reach_dependent(*d);
      });
    }
    // Emptied only after the bodies have been gone through. From here on step_of() doesn't find
    // them any more, so they aren't reached again.
    for (step& each : std::span(steps_).subspan(first, group.size())) each.body = nullptr;
    numbers_.erase(first);
    ended_ += group.size();
  }
}

void HXL3_outward_order::open_around(HXL3_d_node& d) {
  std::vector<HXL3_g_node*> bodies = HXL3_free_bodies_at(d);
  const auto is_held = [this](const HXL3_g_node* body) { return holds(*body); };
  // If some of the bodies aren't held, these can give way and the held ones stay. If all are held,
  // only the last placed one is opened: of groups 2 and 9 this is 9, as 2 doesn't hang on it.
  if (!std::ranges::all_of(bodies, is_held))
    std::erase_if(bodies, is_held);
  else if (!bodies.empty())
    bodies = {
        *std::ranges::max_element(bodies, {}, [this](const HXL3_g_node* body) { return group_of(*body); })};
  open(bodies);
}

std::vector<HXL3_g_node*> HXL3_outward_order::open_bodies() const {
  std::vector<HXL3_g_node*> bodies = open_;
  // A body may have become fixed or part of a set since it was opened, and is then no free body of
  // its own. Sorting by number brings duplicates together for unique and makes the result
  // independent of the order of opening.
  std::erase_if(bodies, [](HXL3_g_node* body) { return HXL3_free_body_of(*body) != body; });
  std::ranges::sort(bodies, {}, &HXL3_g_node::number);
  bodies.erase(std::ranges::unique(bodies).begin(), bodies.end());
  return bodies;
}

// Adds steps behind the existing ones, which stay as they are and count as known. False means that
// too much has changed or that some bodies found no place; in the second case the steps that were
// found remain.
bool HXL3_outward_order::place_open(const HXL3_model_part& part) {
  if (has_changed_much()) return false;
  const std::size_t first = steps_.size();
  search found(*this, HXL3_joined_bodies(part));
  found.place_held();
  number_steps(first);
  found.place_loose();
  open_.clear();
  return found.is_complete();
}

void HXL3_outward_order::forget() {
  // Needs the steps to release their bodies, so it comes before they are cleared.
  put_back(HXL3_current_graph());
  steps_.clear();
  lost_ = {};
  constraints_.clear();
  numbers_.clear();
  nodes_.clear();
  open_.clear();
  ended_ = 0;
  is_complete_ = false;
  is_given_up_ = false;
}

void HXL3_outward_order::settle() {
  for (const step& each : steps_)
    if (each.body) settle(each, !each.is_loose);
}

void HXL3_outward_order::settle(const HXL3_g_node& body) {
  if (const int found = step_of(body); found != none) settle(steps_[found], !steps_[found].is_loose);
}

void HXL3_outward_order::let_go(const std::function<bool(const HXL3_g_node&)>& was_fixed) {
  const auto is_loose = [&](const HXL3_g_node* body) {
    return was_fixed(*body) || body->solve_state != HXL3_solve_state::held;
  };
  // Goes from the first group to the last, and a group that is let go is marked as placed at once.
  // Those behind it see this in the same pass, so one loose body near the start lets go all that
  // hangs on it.
  for (int first = 0; first < std::ssize(steps_);) {
    const std::span<const step> group = group_at(first);
    const auto hangs_on_loose = [&](HXL3_d_node* d) {
      const std::vector<HXL3_g_node*> bodies = HXL3_free_bodies_at(*d);
      return std::ranges::any_of(bodies, [&](const HXL3_g_node* body) {
        // Bodies of the group itself don't count, as they hold each other and would otherwise be
        // asked about their own state.
        return std::ranges::count(group, body, &step::body) == 0 && is_loose(body);
      });
    };
    if (std::ranges::any_of(held_by(group.front()), hangs_on_loose))
      for (const step& each : group) settle(each, false);
    first += static_cast<int>(group.size());
  }
}

// Whether the others can move will be asked.
void HXL3_outward_order::settle(const step& placed, bool is_held) {
  for_each_node(*placed.body, [is_held](HXL3_g_node& node) {
    node.solve_state = is_held ? HXL3_solve_state::held : HXL3_solve_state::placed;
    node.under_status.current = HXL3_G_UNKNOWN;
  });
}

// Takes what the order has settled out of the graph's lists. Nodes that hold others stay there,
// because the graph still needs them, and their places are noted for hold_places(). The bodies are
// fixed and their constraints set aside until put_back() undoes all of this.
void HXL3_outward_order::take_out() {
  is_taken_out_ = true;
  held_places_.clear();
  for (HXL3_basic_g_node* node : nodes_) {
    const HXL3_g_node* body = HXL3_free_body_of(*node);
    const int found = body ? step_of(*body) : none;
    // Such a node stays in its list, and its place isn't noted either.
    if (found == none) continue;  // it has changed its body since
    if (steps_[found].holds_others) {
      HXL3_geometry* g = node->as_any_g_node()->geometry.get();
      held_places_.push_back({g, g->current_change()});
    } else {
      node->move_to_list(&nodes_out_);
    }
  }
  for (const step& each : steps_) {
    if (!each.body) continue;
    each.body->toggle_fixed();
    for (HXL3_d_node* d : held_by(each)) {
      d->set_aside();  // also known geometry doesn't see it
      d->move_to_list(&constraints_out_);
    }
    for (HXL3_hr_node& entry : each.body->radius_entries) entry.r_node.move_to_list(&radii_out_);
  }
}

void HXL3_outward_order::hold_places() const {
  if (!is_taken_out_) return;
  // Sets those that stayed in the graph's lists back to the places they had when the order was
  // taken out.
  for (const auto& [geometry, change] : held_places_) geometry->set_change(change);
}

void HXL3_outward_order::put_back(HXL3_node_lists& lists) {
  // The flag is cleared along with the question, so a second call does nothing and bodies aren't
  // released twice.
  if (!std::exchange(is_taken_out_, false)) return;
  for (const step& each : steps_)
    if (each.body) each.body->release_fixed();
  number_steps();
  // Has to come before the lists are moved, as constraints_out_ is empty afterwards and these
  // couldn't be told from the others.
  for (HXL3_d_node& d : constraints_out_) d.restore_set_aside();
  nodes_out_.move_all_to(lists.resolved_g_nodes);
  constraints_out_.move_all_to(lists.d_nodes);
  radii_out_.move_all_to(lists.r_nodes);
}
