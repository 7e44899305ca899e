#include "numeric/conflicting_equations.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <queue>
#include <set>
#include <span>
#include <tuple>
#include <utility>

#include "foundation/thresholds.h"

namespace {

using equations = std::vector<HXL3_attributed_equation>;
using askers = std::unordered_set<const HXL3_v_node*>;

double error_of(const HXL3_attributed_equation& each) { return std::abs(each.equation->residual); }

// The bodies and places whose columns it has.
std::vector<int> blocks_of(const HXL3_attributed_equation& each, std::span<const int> first_columns) {
  std::vector<int> blocks;
  for (const int column : each.equation->columns)
    blocks.push_back(
        static_cast<int>(std::ranges::upper_bound(first_columns, column) - first_columns.begin()) - 1);
  std::ranges::sort(blocks);
  blocks.erase(std::unique(blocks.begin(), blocks.end()), blocks.end());
  return blocks;
}

// From the worst one outwards, body after body: always next to those that were reached, and of these the one
// that most equations tie to them. So the smallest rings close first.
equations put_nearest_first(const equations& all, const HXL3_subdiagram& system) {
  std::vector<std::vector<int>> joined;
  std::vector<std::vector<std::size_t>> at(system.column_blocks().size());
  for (std::size_t i = 0; i < all.size(); ++i)
    for (const int block : joined.emplace_back(blocks_of(all[i], system.column_blocks())))
      at[block].push_back(i);
  struct candidate {
    int way = std::numeric_limits<int>::max(), untied = 0;  // less one for each that ties it
    bool is_reached = false;
  };
  std::vector<candidate> blocks(at.size());
  std::set<std::tuple<int, int, int>> next;
  const auto tie = [&](int block, int way) {
    candidate& each = blocks[block];
    if (each.is_reached) return;
    next.erase({each.way, each.untied, block});
    each.way = std::min(each.way, way);
    next.emplace(each.way, --each.untied, block);
  };
  equations ordered;
  std::vector<std::size_t> open;  // blocks of each equation
  for (std::size_t i = 0; i < all.size(); ++i) {
    open.push_back(joined[i].size());
    if (joined[i].empty()) ordered.push_back(all[i]);  // nothing can meet it
  }
  for (const int block : joined[std::ranges::max_element(all, {}, error_of) - all.begin()]) tie(block, 0);
  while (!next.empty()) {
    const auto [way, untied, block] = *next.begin();
    next.erase(next.begin());
    blocks[block].is_reached = true;
    for (const std::size_t i : at[block]) {
      if (--open[i] == 0) ordered.push_back(all[i]);
      for (const int other : joined[i]) tie(other, way + 1);
    }
  }
  return ordered;
}

// What an equation asks for beside those before it. These lead one column each, which it is freed from.
struct remainder {
  double residual = 0.0;
  double steepest = 0.0;  // in the column that it leads itself; 0 when it follows from the others
  int led_column = 0;
  std::vector<std::pair<int, double>> slope = {};  // in all columns
  std::vector<std::pair<int, double>> less = {};   // so many times the remainders before it
};

// One after the other. Each only meets those before it that lead a column of it.
class remainders {
 public:
  explicit remainders(int unknown_count) : slope_(unknown_count), leader_(unknown_count, -1) {}

  const remainder& add(const HXL3_subdiagram::equation& equation) {
    constexpr double rounding = 1e-9;
    remainder rest{equation.residual};
    for (std::size_t i = 0; i < equation.columns.size(); ++i)
      change_slope(equation.columns[i], equation.derivatives[i]);
    while (!leading_.empty()) {
      const int i = leading_.top();
      leading_.pop();
      const remainder& each = known_[i];
      if (slope_[each.led_column] == 0.0) continue;
      const double factor = slope_[each.led_column] / each.steepest;
      for (const auto& [column, part] : each.slope) change_slope(column, -factor * part);
      slope_[each.led_column] = 0.0;
      rest.residual -= factor * each.residual;
      rest.less.emplace_back(i, factor);
    }
    std::ranges::sort(changed_);
    for (const int column : changed_) {
      const double left = std::exchange(slope_[column], 0.0);
      if (std::abs(left) < rounding) continue;
      rest.slope.emplace_back(column, left);
      if (std::abs(left) <= std::abs(rest.steepest)) continue;
      rest.steepest = left;
      rest.led_column = column;
    }
    changed_.clear();
    if (rest.steepest != 0.0) leader_[rest.led_column] = static_cast<int>(known_.size());
    return known_.emplace_back(std::move(rest));
  }
  const std::vector<remainder>& all() const { return known_; }

 private:
  void change_slope(int column, double by) {
    if (slope_[column] == 0.0) {
      changed_.push_back(column);
      if (leader_[column] >= 0) leading_.push(leader_[column]);
    }
    slope_[column] += by;
  }

  std::vector<remainder> known_;
  std::vector<double> slope_;                                           // of the next one, in all columns
  std::vector<int> changed_;                                            // columns of it
  std::vector<int> leader_;                                             // of each column, or -1
  std::priority_queue<int, std::vector<int>, std::greater<>> leading_;  // that it has still to meet
};

// How much of each equation the last remainder is made of.
std::vector<double> parts_of_last(const std::vector<remainder>& known) {
  std::vector<double> parts(known.size());
  parts.back() = 1.0;
  for (std::size_t i = known.size(); i-- > 0;)
    for (const auto& [other, factor] : known[i].less) parts[other] -= factor * parts[i];
  return parts;
}

// Who asks for the first that can't be met after those before it, and for what it follows from. Else for that
// which takes the longest step. An error has to be this clear for each equation that it comes from.
askers find_first(const equations& some, const HXL3_subdiagram& system, double clear, double least_step) {
  constexpr double least_part = 1e-4;
  remainders known(system.unknown_count());
  askers found;
  for (const HXL3_attributed_equation& each : some) {
    const remainder& last = known.add(*each.equation);
    const double error = std::abs(last.residual), steepest = std::abs(last.steepest);
    if (error <= least_step * steepest || error <= clear) continue;
    const std::vector<double> parts = parts_of_last(known.all());
    const auto [least, most] = std::ranges::minmax(parts);
    if (error <= clear * std::max(-least, most)) continue;
    found.clear();
    for (std::size_t i = 0; i < parts.size(); ++i)
      if (std::abs(parts[i]) > least_part) found.insert(some[i].asked_by);
    if (error > system.size() * steepest) break;
    least_step = error / steepest;
  }
  return found;
}

}  // namespace

askers HXL3_find_conflict(const equations& all, const HXL3_subdiagram& system) {
  constexpr std::size_t most_tried = 60;  // it takes a solve to leave one out
  if (all.empty()) return {};
  const double clear = HXL3_slight * error_of(*std::ranges::max_element(all, {}, error_of));
  equations some = put_nearest_first(all, system);
  askers found = find_first(some, system, clear, 0.0);
  const auto keep_found = [&] {
    std::erase_if(some,
                  [&found](const HXL3_attributed_equation& each) { return !found.contains(each.asked_by); });
  };
  keep_found();
  for (std::size_t i = 0; i < some.size() && some.size() <= most_tried;) {
    const HXL3_v_node* tried = some[i].asked_by;
    const auto is_tried = [tried](const HXL3_attributed_equation& each) { return each.asked_by == tried; };
    equations others = some;
    std::erase_if(others, is_tried);
    if (askers fewer = find_first(others, system, clear, system.size()); !fewer.empty()) {
      found = std::move(fewer);
      keep_found();
      i = 0;
    } else {
      while (i < some.size() && is_tried(some[i])) ++i;
    }
  }
  return found;
}

askers HXL3_find_blocking(const equations& all, const HXL3_subdiagram& system) {
  if (all.empty()) return {};
  const double clear = HXL3_slight * error_of(*std::ranges::max_element(all, {}, error_of));
  return find_first(put_nearest_first(all, system), system, clear, system.size());
}
