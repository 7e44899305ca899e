#include "numeric/unmeetable_equations.h"

#include <algorithm>
#include <cmath>

#include "foundation/dense_kernels.h"

namespace {

using equations = std::vector<HXL3_asked_equation>;
using askers = std::unordered_set<const HXL3_v_node*>;

double product(const std::vector<double>& a, const std::vector<double>& b) {
  return HXL3_dot(a.data(), b.data(), static_cast<int>(a.size()));
}

double length(const std::vector<double>& a) { return std::sqrt(product(a, a)); }

// What one of them asks for, less all that those before it do.
struct remainder {
  std::vector<double> slope;
  std::vector<double> made_of;  // the equations
  double residual;

  void add(double factor, const remainder& other) {
    HXL3_add_scaled(slope.data(), factor, other.slope.data(), static_cast<int>(slope.size()));
    HXL3_add_scaled(made_of.data(), factor, other.made_of.data(), static_cast<int>(made_of.size()));
    residual += factor * other.residual;
  }
};

double greatest_residual(const equations& all) {
  double greatest = 0.0;
  for (const HXL3_asked_equation& each : all)
    greatest = std::max(greatest, std::abs(each.equation->residual));
  return greatest;
}

// Some equations, in columns of their own: they have few of those of the whole system.
class narrowed {
 public:
  narrowed(const equations& some, int column_count) : columns_(some.size()) {
    std::vector<int> own(column_count, -1);
    for (std::size_t i = 0; i < some.size(); ++i) {
      HXL3_equation_system::equation& each = equations_.emplace_back(*some[i].equation);
      for (const int column : each.columns) {
        if (own[column] < 0) own[column] = column_count_++;
        columns_[i].push_back(own[column]);
      }
      each.columns = columns_[i];
    }
  }
  int column_count() const { return column_count_; }
  const HXL3_equation_system::equation& operator[](std::size_t i) const { return equations_[i]; }

 private:
  std::vector<std::vector<int>> columns_;
  std::vector<HXL3_equation_system::equation> equations_;
  int column_count_ = 0;
};

// Who asks for the first that can't be met after those before it, and for what it follows from. Errors that
// are small beside the greatest of all don't count.
askers find_first(const equations& some, double greatest, const HXL3_equation_system& system) {
  constexpr double steep = 0.1, least_part = 1e-4, rounding = 1e-9, least_share = 0.1;
  const narrowed narrow(some, system.column_count());
  std::vector<remainder> known;  // of length 1
  for (std::size_t i = 0; i < some.size(); ++i) {
    const HXL3_equation_system::equation& equation = narrow[i];
    remainder next{std::vector<double>(narrow.column_count()), std::vector<double>(some.size()),
                   equation.residual};
    equation.add_to(next.slope, 1.0);
    next.made_of[i] = 1.0;
    const double whole = length(next.slope);
    // Few of those before it have anything in common with it.
    for (const remainder& each : known)
      if (const double common = equation.change_by(each.slope); common != 0.0) next.add(-common, each);
    double left = length(next.slope);
    if (left < steep * whole) {  // then what rounding has left counts
      for (const remainder& each : known) next.add(-product(next.slope, each.slope), each);
      left = length(next.slope);
    }
    const double error = std::abs(next.residual);
    if (error > left * system.size() && error > least_share * greatest * length(next.made_of)) {
      askers found;
      for (std::size_t k = 0; k <= i; ++k)
        if (std::abs(next.made_of[k]) > least_part) found.insert(some[k].asked_by);
      return found;
    }
    if (left < rounding) continue;
    remainder& last = known.emplace_back(next);
    last.add(1.0 / left - 1.0, next);
  }
  return {};
}

}  // namespace

std::unordered_set<const HXL3_v_node*> HXL3_find_unmeetable(std::vector<HXL3_asked_equation> all,
                                                            const HXL3_equation_system& system) {
  constexpr std::size_t most = 300, most_tried = 60;  // it takes a solve to leave one out
  const double greatest = greatest_residual(all);
  askers found;
  if (all.size() <= most) found = find_first(all, greatest, system);
  if (found.empty()) {
    for (const HXL3_asked_equation& each : all) found.insert(each.asked_by);
    return found;
  }
  const auto keep_found = [&] {
    std::erase_if(all, [&found](const HXL3_asked_equation& each) { return !found.contains(each.asked_by); });
  };
  keep_found();
  for (std::size_t i = 0; i < all.size() && all.size() <= most_tried;) {
    const HXL3_v_node* tried = all[i].asked_by;
    const auto is_tried = [tried](const HXL3_asked_equation& each) { return each.asked_by == tried; };
    equations others = all;
    std::erase_if(others, is_tried);
    if (askers fewer = find_first(others, greatest, system); !fewer.empty()) {
      found = std::move(fewer);
      keep_found();
      i = 0;
    } else {
      while (i < all.size() && is_tried(all[i])) ++i;
    }
  }
  return found;
}
