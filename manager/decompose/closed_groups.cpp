#include "decompose/closed_groups.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory_resource>
#include <numbers>
#include <numeric>
#include <queue>
#include <span>
#include <utility>

#include "closed_forms/point_resolver.h"
#include "foundation/thresholds.h"
#include "foundation/timer.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "numeric/normal_equations.h"
#include "numeric/row_assembly.h"
#include "place/least_motion.h"

namespace {

constexpr int most = 7;               // columns of a body, or of a circle with its radius
constexpr double least_share = 5e-3;  // what directions only say because they aren't in place yet is less

// What an equation feels of one body.
using slopes = std::array<double, most>;

double product(const slopes& a, const slopes& b) {
  return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}
void subtract(slopes& from, double factor, const slopes& taken) {
  for (int i = 0; i < most; ++i) from[i] -= factor * taken[i];
}

// Directions at right angles.
class directions {
 public:
  int count() const { return count_; }
  void take_out_of(slopes& other) const {
    for (int i = 0; i < count_; ++i) subtract(other, product(other, all_[i]), all_[i]);
  }
  // False when it is among them, but for a small share.
  bool add(slopes next) {
    take_out_of(next);
    const double square = product(next, next);
    if (count_ == most || !(square > least_share)) return false;
    for (double& each : next) each /= std::sqrt(square);
    all_[count_++] = next;
    return true;
  }

 private:
  int count_ = 0;
  std::array<slopes, most> all_;
};

class group_search {
 public:
  group_search(const HXL3_body_graph& model, const std::vector<int>& bodies,
               const std::vector<char>& is_placed, double size)
      : numbers_(bodies) {
    begin();
    std::vector<int> place(model.count(), none);
    for (std::size_t i = 0; i < bodies.size(); ++i) place[bodies[i]] = static_cast<int>(i);
    if (!read_points(model, place, is_placed)) read_equations(model, place, is_placed, size);
  }

  std::vector<std::vector<int>> find() {
    take_out_what_is_held();
    count_freedoms();
    const std::vector<int> turns = find_turns();
    assign_equations(turns);
    return order(turns);
  }

 private:
  static constexpr int none = -1;

  struct equation {
    slopes first, second;
  };
  // All that is asked between two bodies.
  struct tie {
    std::array<int, 2> ends;
    std::pmr::vector<equation> equations;
    int left = 0;  // equations that no end has to meet yet
  };
  // A tie, as one of its ends sees it.
  struct link {
    int to;
    int side;  // of all ties: two for each
    int tie() const { return side / 2; }
    int end() const { return side % 2; }
  };
  // To a body that could take over an equation.
  struct way {
    int body;
    int side;  // that meets it now
    int from;  // the way before
  };
  struct member {
    explicit member(std::pmr::memory_resource* memory) : links(memory), after(memory) {}

    int first_column = 0, unknown_count = 0;
    std::pmr::vector<link> links;
    std::pmr::vector<int> after;  // others through which it is held
    directions held;              // by what has its place, and by what others are held to in turn
  };

  void begin() {
    ties_.clear();
    members_.clear();
    members_.reserve(numbers_.size());
    for (std::size_t i = 0; i < numbers_.size(); ++i) members_.emplace_back(&memory_);
  }

  // All that is asked of these bodies, and of them and what has its place.
  void for_each_joint(const HXL3_body_graph& model, const std::vector<int>& place,
                      const std::vector<char>& is_placed, auto step) const {
    for (const int number : numbers_)
      for (const HXL3_body_graph::joint& each : model.joints_of(number)) {
        const auto is_told_here = [&](int body) {
          return body == none || is_placed[body] || (number < body && place[body] != none);
        };
        if (is_told_here(each.other) && is_told_here(each.third)) step(number, each);
      }
  }

  // What holds points to points and planes is read off their places. False where there is anything else.
  bool read_points(const HXL3_body_graph& model, const std::vector<int>& place,
                   const std::vector<char>& is_placed) {
    const auto is_point = [&model](int i) { return model.bodies[i]->type == HXL3_g_node_type::point; };
    if (!std::ranges::all_of(numbers_, is_point)) return false;
    for (member& each : members_) each.unknown_count = 3;
    bool are_all_read = true;
    for_each_joint(model, place, is_placed, [&](int number, const HXL3_body_graph::joint& each) {
      const auto along = HXL3_point_resolver::held_along(*model.bodies[number], *each.constraint);
      are_all_read &= along && each.third == none;
      if (!are_all_read) return;
      const int at = place[number], other = each.other == none ? none : place[each.other];
      const slopes held{along->x, along->y, along->z};
      if (other == none)
        members_[at].held.add(held);
      else
        add_between(at, other, held);
    });
    if (are_all_read) return true;
    begin();
    return false;
  }
  // They feel the same, each the other way.
  void add_between(int first, int second, const slopes& felt) {
    equation entered{};
    subtract(entered.first, -std::numbers::sqrt2 / 2, felt);
    subtract(entered.second, std::numbers::sqrt2 / 2, felt);
    if (first > second) std::swap(entered.first, entered.second);
    tie_between({std::min(first, second), std::max(first, second)}).equations.push_back(entered);
  }

  void read_equations(const HXL3_body_graph& model, const std::vector<int>& place,
                      const std::vector<char>& is_placed, double size) {
    HXL3_subdiagram system(size);
    std::vector<HXL3_v_node*> rows;
    std::vector<int> member_at;  // of each column
    for (std::size_t i = 0; i < numbers_.size(); ++i) {
      HXL3_g_node& body = *model.bodies[numbers_[i]];
      members_[i].first_column = system.unknown_count();
      system.add_unknown(body);
      members_[i].unknown_count = system.unknown_count() - members_[i].first_column;
      member_at.resize(system.unknown_count(), static_cast<int>(i));
      for (HXL3_hr_node& entry : body.radius_entries) rows.push_back(&entry.r_node);
    }
    for_each_joint(model, place, is_placed,
                   [&rows](int, const HXL3_body_graph::joint& each) { rows.push_back(each.constraint); });
    HXL3_build_rows_as_drawn(system, rows);
    member_at.resize(system.unknown_count(), none);  // places on curves
    if (!system.evaluate()) return;
    if (leans(system)) {
      HXL3_normal_equations normal(system);
      HXL3_turn_first(system, normal, HXL3_noticeable);
    }
    find_units(system, member_at);
    for (const HXL3_subdiagram::equation& each : system.equations()) enter(each, member_at);
  }

  // Directions that are clearly off would seem to say more than they do.
  static bool leans(const HXL3_subdiagram& system) {
    return std::ranges::any_of(system.equations(), [&](const HXL3_subdiagram::equation& each) {
      return each.is_angle && std::abs(each.residual) > HXL3_noticeable * system.length_per_radian();
    });
  }

  // Small bodies turn on a short lever. What a turn does to places counts as much as a shift.
  void find_units(const HXL3_subdiagram& system, const std::vector<int>& member_at) {
    const std::span<const HXL3_unknown_kind> kinds = system.unknown_kinds();
    std::vector<double> levers(members_.size(), HXL3_hardly_crossing);
    for (const HXL3_subdiagram::equation& each : system.equations())
      for (std::size_t i = 0; i < each.columns.size(); ++i)
        if (const int column = each.columns[i], at = member_at[column];
            at != none && kinds[column] == HXL3_unknown_kind::rotation && !each.is_angle)
          levers[at] = std::max(levers[at], std::abs(each.derivatives[i]));
    // But directions say as much to a large body as to a small one.
    const double least = HXL3_slight * std::ranges::max(levers);
    for (double& each : levers) each = std::max(each, least);
    for (int i = 0; i < system.unknown_count(); ++i)
      units_.push_back(
          member_at[i] != none && kinds[i] == HXL3_unknown_kind::rotation ? 1.0 / levers[member_at[i]] : 1.0);
  }

  void enter(const HXL3_subdiagram::equation& each, const std::vector<int>& member_at) {
    std::array<int, 2> ends{none, none};
    equation entered{};
    double square = 0.0;
    for (std::size_t i = 0; i < each.columns.size(); ++i) {
      const int column = each.columns[i], at = member_at[column];
      if (at == none) return;
      const int end = ends[0] == none || ends[0] == at ? 0 : 1;
      if (end == 1 && ends[1] != none && ends[1] != at) return;
      ends[end] = at;
      const double slope = units_[column] * each.derivatives[i];
      (end == 0 ? entered.first : entered.second)[column - members_[at].first_column] += slope;
      square += slope * slope;
    }
    if (!(square > HXL3_hardly_felt)) return;
    for (slopes* side : {&entered.first, &entered.second})
      for (double& slope : *side) slope /= std::sqrt(square);
    if (ends[1] == none) {
      members_[ends[0]].held.add(entered.first);
      return;
    }
    if (ends[0] > ends[1]) {
      std::swap(ends[0], ends[1]);
      std::swap(entered.first, entered.second);
    }
    tie_between(ends).equations.push_back(entered);
  }

  tie& tie_between(const std::array<int, 2>& ends) {
    const auto count = [this](int end) { return members_[end].links.size(); };
    for (const link& each : members_[std::ranges::min(ends, {}, count)].links)
      if (ties_[each.tie()].ends == ends) return ties_[each.tie()];
    const int side = 2 * static_cast<int>(ties_.size());
    members_[ends[0]].links.push_back({ends[1], side});
    members_[ends[1]].links.push_back({ends[0], side + 1});
    return ties_.emplace_back(tie{ends, std::pmr::vector<equation>(&memory_)});
  }

  // What holds one body in some way holds the next in the same way through it: directions and heights are
  // passed on, so that a loop doesn't count them once more.
  void take_out_what_is_held() {
    std::vector<int> changed(members_.size());
    std::iota(changed.begin(), changed.end(), 0);
    std::erase_if(changed, [this](int i) { return members_[i].held.count() == 0; });
    for (std::size_t next = 0; next < changed.size(); ++next) {
      const int from = changed[next];
      for (const link& each : members_[from].links) {
        if (!pass_on(from, each)) continue;
        members_[each.to].after.push_back(from);
        changed.push_back(each.to);
      }
    }
  }
  bool pass_on(int from, const link& through) {
    bool has_more = false;
    std::vector<equation>& felt = known_;  // by the first, and what the second feels then
    felt.clear();
    for (const equation& each : ties_[through.tie()].equations) {
      auto [near, far] = std::pair(each.first, each.second);
      if (through.end() == 1) std::swap(near, far);
      members_[from].held.take_out_of(near);
      for (const auto& [known, with] : felt) {
        const double part = product(near, known) / product(known, known);
        subtract(near, part, known);
        subtract(far, part, with);
      }
      if (product(near, near) > least_share)
        felt.push_back({near, far});
      else
        has_more |= members_[through.to].held.add(far);
    }
    return has_more;
  }

  void count_freedoms() {
    for (const member& each : members_) freedoms_.push_back(each.unknown_count - each.held.count());
    is_full_.resize(members_.size());
    for (tie& each : ties_) {
      std::vector<equation>& independent = known_;
      independent.clear();
      for (equation next : each.equations) {
        members_[each.ends[0]].held.take_out_of(next.first);
        members_[each.ends[1]].held.take_out_of(next.second);
        for (const equation& known : independent) {
          const double part = product(next.first, known.first) + product(next.second, known.second);
          subtract(next.first, part, known.first);
          subtract(next.second, part, known.second);
        }
        const double square = product(next.first, next.first) + product(next.second, next.second);
        if (!(square > least_share)) continue;
        for (slopes* side : {&next.first, &next.second})
          for (double& slope : *side) slope /= std::sqrt(square);
        independent.push_back(next);
      }
      each.left = static_cast<int>(independent.size());
    }
  }

  // --- Which body has to meet which equations: a matching, as large as there is ---

  // By the one that is further from what has its place, if it can.
  void assign_equations(const std::vector<int>& turns) {
    met_.resize(2 * ties_.size());
    ways_.resize(members_.size() + 1);
    let_follow(turns);
    for (const int body : turns)
      for (const link& each : members_[body].links)
        for (int& left = ties_[each.tie()].left; left > 0 && assign_one(body, each);) --left;
  }

  // What can meet all equations on it, wherever the others go, belongs to no group with them. Then others may
  // be able to, those furthest from what has its place first.
  void let_follow(const std::vector<int>& turns) {
    std::vector<int> asked(members_.size()), turn_of(members_.size());
    for (const tie& each : ties_)
      for (const int end : each.ends) asked[end] += each.left;
    std::priority_queue<std::pair<int, int>> waiting;
    const auto consider = [&](int body) {
      if (asked[body] > 0 && asked[body] <= freedoms_[body]) waiting.emplace(turn_of[body], body);
    };
    for (int i = 0; i < std::ssize(turns); ++i) turn_of[turns[i]] = i;
    for (const int body : turns) consider(body);
    while (!waiting.empty()) {
      const int body = waiting.top().second;
      waiting.pop();
      if (asked[body] == 0 || !can_meet(body, asked[body])) continue;
      for (const link& each : members_[body].links) {
        const int count = std::exchange(ties_[each.tie()].left, 0);
        if (count == 0) continue;
        met_[each.side] += count;
        freedoms_[body] -= count;
        for (const int joined : {body, each.to}) asked[joined] -= count;
        consider(each.to);
      }
    }
  }
  // Each in a way of its own.
  bool can_meet(int body, int count) const {
    directions felt = members_[body].held;
    const int before = felt.count();
    for (const link& each : members_[body].links)
      if (const tie& by = ties_[each.tie()]; by.left > 0)
        for (const equation& next : by.equations) felt.add(each.end() == 1 ? next.second : next.first);
    return felt.count() - before >= count;
  }

  // Outwards from what is held most by others, tie by tie.
  std::vector<int> find_turns() const {
    const int count = static_cast<int>(members_.size());
    std::vector<int> turns;
    std::vector<char> has_turn(count);
    const auto reach = [&](int body) {
      if (!std::exchange(has_turn[body], true)) turns.push_back(body);
    };
    int most_held = 1;
    for (const member& each : members_)
      if (each.after.empty()) most_held = std::max(most_held, each.held.count());
    for (int i = 0; i < count; ++i)
      if (members_[i].held.count() == most_held && members_[i].after.empty()) reach(i);
    std::size_t next = 0;
    for (int first = 0; first < count; reach(first++))
      for (; next < turns.size(); ++next)
        for (const link& each : members_[turns[next]].links) reach(each.to);
    return turns;
  }

  bool assign_one(int body, const link& next) {
    const int other_side = next.side ^ 1;
    for (const auto& [end, side] : {std::pair(next.to, other_side), std::pair(body, next.side)})
      if (freedoms_[end] > 0) {
        --freedoms_[end];
        ++met_[side];
        return true;
      }
    const int with_room = make_room(ties_[next.tie()].ends);
    if (with_room == none) return false;
    ++met_[with_room == body ? next.side : other_side];
    return true;
  }

  // Along the bodies that could leave an equation to another one. Answers which of the two has room then;
  // none where neither these nor all in their reach will ever have any.
  int make_room(const std::array<int, 2>& ends) {
    int count = 0;
    for (const int body : ends)
      if (!std::exchange(is_full_[body], true)) ways_[count++] = {body, none, none};  // full for now: seen
    for (int from = 0; from < count; ++from)
      for (const link& each : members_[ways_[from].body].links) {
        // Whether a way is new can't be foreseen, and asking would take longer than to write it down.
        const bool is_new = (met_[each.side] > 0) & !is_full_[each.to];
        ways_[count] = {each.to, each.side, from};
        count += is_new;
        is_full_[each.to] |= is_new;
        if (!(is_new & (freedoms_[each.to] > 0))) continue;
        for (const way& seen : std::span(ways_).first(count)) is_full_[seen.body] = false;
        return take_over(ways_[count - 1]);
      }
    return none;
  }
  // Each body on the way takes an equation from the one before. Answers the first, which has room then.
  int take_over(const way& last) {
    --freedoms_[last.body];
    const way* at = &last;
    for (; at->from != none; at = &ways_[at->from]) {
      --met_[at->side];
      ++met_[at->side ^ 1];
    }
    return at->body;
  }

  // --- A body comes after those with which it has to agree (Tarjan 1972) ---

  struct visit {
    int body;
    std::size_t next = 0;  // of those through which it is held, and then of its ties
  };
  // None behind the last one.
  int find_next_before(visit& now) const {
    const member& here = members_[now.body];
    if (now.next < here.after.size()) return here.after[now.next++];
    while (now.next < here.after.size() + here.links.size())
      if (const link& each = here.links[now.next++ - here.after.size()]; met_[each.side] > 0) return each.to;
    return none;
  }

  // In their turns, and so evenly outwards: along a row that runs ahead, what is left of each equation would
  // add up until one of thousands fits nowhere.
  std::vector<std::vector<int>> order(const std::vector<int>& turns) {
    turns_.assign(turns.size(), none);
    lowest_.resize(turns.size());
    is_waiting_.resize(turns.size());
    std::vector<std::vector<int>> groups;
    for (const int first : turns) {
      if (turns_[first] == none) enter(first);
      while (!visits_.empty()) {
        visit& now = visits_.back();
        const int body = now.body;
        if (const int other = find_next_before(now); other != none) {
          if (turns_[other] == none)
            enter(other);
          else if (is_waiting_[other])
            lowest_[body] = std::min(lowest_[body], turns_[other]);
          continue;
        }
        if (lowest_[body] == turns_[body]) groups.push_back(close(body));
        visits_.pop_back();
        if (visits_.empty()) break;
        int& of_last = lowest_[visits_.back().body];
        of_last = std::min(of_last, lowest_[body]);
      }
    }
    return groups;
  }
  void enter(int body) {
    turns_[body] = lowest_[body] = turn_count_++;
    is_waiting_[body] = true;
    waiting_.push_back(body);
    visits_.push_back({body});
  }
  // All that has come after the body agrees with it.
  std::vector<int> close(int body) {
    const auto first = std::find(waiting_.rbegin(), waiting_.rend(), body).base() - 1;
    std::vector<int> group;
    for (const int each : std::span(first, waiting_.end())) {
      is_waiting_[each] = false;
      group.push_back(numbers_[each]);
    }
    waiting_.erase(first, waiting_.end());
    return group;
  }

  const std::vector<int>& numbers_;
  std::pmr::monotonic_buffer_resource memory_;
  std::vector<member> members_;
  std::vector<tie> ties_;
  std::vector<equation> known_;  // of those that are looked through
  std::vector<double> units_;    // of the columns
  std::vector<int> freedoms_;    // of each body that no equation takes yet
  std::vector<int> met_;         // equations of each tie by each of its ends
  std::vector<char> is_full_;    // of each body: none in its reach has a freedom left
  std::vector<way> ways_;
  std::vector<int> turns_, lowest_;  // in which each was reached, and the first one that it leads back to
  int turn_count_ = 0;
  std::vector<visit> visits_;
  std::vector<int> waiting_;
  std::vector<char> is_waiting_;
};

}  // namespace

std::vector<std::vector<int>> HXL3_find_closed_groups(const HXL3_body_graph& model,
                                                      const std::vector<int>& bodies,
                                                      const std::vector<char>& is_placed, double size) {
  const HXL3_timer timer("HXL3_find_closed_groups");
  return group_search(model, bodies, is_placed, size).find();
}
