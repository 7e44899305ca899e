#include "numeric/elimination_order.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <span>
#include <utility>

#include "numeric/minimum_degree.h"
#include "numeric/nested_dissection.h"
#include "numeric/stretched_equations.h"
#include "numeric/subdiagram.h"

namespace {

using step = HXL3_elimination_step;
constexpr int none = -1;

// A dense factor of so many columns is found sooner than an order.
constexpr int most_dense_columns = 48;

// --- The graph of the normal matrix ---

// Bodies and linking columns, and a clique for each different set of these in an equation.
struct matrix_graph {
  explicit matrix_graph(const HXL3_subdiagram& system)
      : first_columns(system.column_blocks().begin(), system.column_blocks().end()) {
    std::vector<int> body_of(system.unknown_count());
    for (int i = 0; i < std::ssize(first_columns); ++i) {
      const int end = i + 1 < std::ssize(first_columns) ? first_columns[i + 1] : system.unknown_count();
      sizes.push_back(end - first_columns[i]);
      std::fill_n(body_of.begin() + first_columns[i], sizes[i], i);
    }
    HXL3_index_sets of_equations;
    std::vector<int> bodies;
    for (const HXL3_subdiagram::equation& equation : system.all_equations()) {
      if (equation.index > 0) continue;
      const int pieces = HXL3_piece_count(equation);
      for (int piece = 0; piece < pieces; ++piece) {
        bodies.clear();
        if (piece > 0) bodies.push_back(static_cast<int>(sizes.size()) - 1);  // the last linking column
        if (piece + 1 < pieces) bodies.push_back(enter_linking_column(system));
        const std::span columns = pieces > 1 ? HXL3_piece(equation.columns, piece) : equation.columns;
        for (const int column : columns)  // those of a body mostly stand together
          if (bodies.empty() || bodies.back() != body_of[column]) bodies.push_back(body_of[column]);
        std::ranges::sort(bodies);
        bodies.erase(std::ranges::unique(bodies).begin(), bodies.end());
        if (!bodies.empty()) of_equations.add_all(bodies);
      }
    }
    enter_different(of_equations);
  }

  int count() const { return static_cast<int>(sizes.size()); }

  std::vector<int> first_columns, sizes;
  HXL3_index_sets cliques;

 private:
  int enter_linking_column(const HXL3_subdiagram& system) {
    first_columns.push_back(system.unknown_count() + linking_count_++);
    sizes.push_back(1);
    return static_cast<int>(sizes.size()) - 1;
  }
  void enter_different(const HXL3_index_sets& all) {
    HXL3_index_sets by_first =
        HXL3_index_sets::by_keys(count(), all.count(), [&](int c) { return all[c].first(1); });
    for (int i = 0; i < count(); ++i) {
      const std::span<int> some = by_first[i];
      std::ranges::sort(some,
                        [&](int a, int b) { return std::ranges::lexicographical_compare(all[a], all[b]); });
      for (std::size_t k = 0; k < some.size(); ++k)
        if (k == 0 || !std::ranges::equal(all[some[k - 1]], all[some[k]])) cliques.add_all(all[some[k]]);
    }
  }
  int linking_count_ = 0;
};

// --- The elimination tree ---

double products_in(const std::vector<step>& steps) {
  double sum = 0.0;
  for (const step& each : steps) {
    const double size = each.size, border = each.border_size;
    sum += size * (size * size / 3.0 + size * border + border * border);
  }
  return sum;
}

// Minimum degree; for large systems also nested dissection, with minimum degree within the parts. A shell of
// thousands is cheaper to eliminate so.
HXL3_elimination_tree find_tree(const matrix_graph& graph) {
  constexpr double expensive = 1e8;  // products; for fewer, it takes longer to find separators than they save
  const auto order_in = [&graph](std::vector<int> stages) {
    return HXL3_order_by_minimum_degree(graph.sizes, graph.cliques, std::move(stages));
  };
  HXL3_elimination_tree found = order_in(std::vector<int>(graph.count()));
  if (const double products = products_in(found.steps); products > expensive)
    if (HXL3_elimination_tree other = order_in(HXL3_nested_dissection(graph.cliques, graph.count()));
        products_in(other.steps) < products)
      return other;
  return found;
}

// Large dense blocks are faster than small ones. So steps are merged with their parents, as long as few
// entries are stored that are zero (relaxed supernodes; Ashcraft and Grimes 1989). A merged step has no size.
void merge_steps(HXL3_elimination_tree& tree) {
  std::vector<step>& steps = tree.steps;
  constexpr int small = 16;                 // columns
  constexpr double many = 0.2, few = 0.05;  // zeros, of all entries: in small blocks, and in larger ones
  const auto entries = [](double size, double border) { return size * (0.5 * (size + 1.0) + border); };
  std::vector<double> zeros(steps.size());
  for (std::size_t i = 0; i < steps.size(); ++i) {
    if (steps[i].parent == none) continue;
    step &own = steps[i], &parent = steps[own.parent];
    const double merged = entries(own.size + parent.size, parent.border_size);
    const double merged_zeros = zeros[i] + zeros[own.parent] + merged - entries(own.size, own.border_size) -
                                entries(parent.size, parent.border_size);
    if (merged_zeros > (own.size + parent.size <= small ? many : few) * merged) continue;
    zeros[own.parent] = merged_zeros;
    parent.size += std::exchange(own.size, 0);
    tree.next_body[std::exchange(parent.last_body, own.last_body)] = own.first_body;
  }
  for (auto each = steps.rbegin(); each != steps.rend(); ++each)
    if (each->parent != none && steps[each->parent].size == 0) each->parent = steps[each->parent].parent;
}

// Of the children of a step, the last one comes first. It mostly has the largest subtree, and the update
// matrices of the others needn't wait for that.
std::vector<int> find_postorder(const std::vector<step>& steps) {
  const int count = static_cast<int>(steps.size());
  std::vector<int> subtree_size(count), free(count), order;
  int all = 0, first_free = 0;
  for (int i = 0; i < count; ++i) {
    if (steps[i].size == 0) continue;
    ++subtree_size[i];
    (steps[i].parent == none ? all : subtree_size[steps[i].parent]) += subtree_size[i];
  }
  order.resize(all);
  for (int i = count - 1; i >= 0; --i) {
    if (steps[i].size == 0) continue;
    int& place = steps[i].parent == none ? first_free : free[steps[i].parent];
    free[i] = place;
    place += subtree_size[i];
    order[place - 1] = i;
  }
  return order;
}

// --- The supernodes ---

class symbolic_factorisation {
 public:
  symbolic_factorisation(const matrix_graph& graph, const HXL3_elimination_tree& tree)
      : graph_(graph), position_of_(graph.count()) {
    enter_supernodes(tree);
    find_borders();
  }

  std::vector<HXL3_supernode> supernodes;

 private:
  void enter_supernodes(const HXL3_elimination_tree& tree) {
    const std::vector<step>& steps = tree.steps;
    std::vector<int> supernode_of(steps.size(), none);
    for (const int i : find_postorder(steps)) {
      supernode_of[i] = static_cast<int>(supernodes.size());
      std::vector<int>& columns = supernodes.emplace_back().columns;
      columns.reserve(steps[i].size);
      for (int body = steps[i].first_body; body != none; body = tree.next_body[body]) {
        position_of_[body] = static_cast<int>(order_.size());
        order_.push_back(body);
        for (int k = 0; k < graph_.sizes[body]; ++k) columns.push_back(graph_.first_columns[body] + k);
      }
      ends_.push_back(static_cast<int>(order_.size()));
    }
    for (const step& each : steps)
      if (each.size > 0 && each.parent != none) ++supernodes[supernode_of[each.parent]].child_count;
  }

  // The border of a supernode has the later bodies of its cliques, and of the borders of its children.
  void find_borders() {
    std::vector<int> first_columns;
    int column = 0;
    for (const int body : order_) first_columns.push_back(std::exchange(column, column + graph_.sizes[body]));
    std::vector<int> seen_by(graph_.count(), none), waiting;
    HXL3_index_sets borders;  // bodies, by their positions
    const HXL3_index_sets by_first =
        HXL3_index_sets::by_keys(graph_.count(), graph_.cliques.count(), [&](int c) {
          int first = graph_.count();
          for (const int body : graph_.cliques[c]) first = std::min(first, position_of_[body]);
          return std::array{first};
        });
    for (int i = 0, position = 0; i < std::ssize(supernodes); ++i) {
      const auto add = [&](int other) {
        if (other >= ends_[i] && std::exchange(seen_by[other], i) != i) borders.add(other);
      };
      for (; position < ends_[i]; ++position)
        for (const int c : by_first[position])
          for (const int body : graph_.cliques[c]) add(position_of_[body]);
      for (int n = supernodes[i].child_count; n > 0; --n, waiting.pop_back())
        for (int k = 0; k < borders.size(waiting.back()); ++k) add(borders[waiting.back()][k]);
      borders.close();
      std::ranges::sort(borders[i]);
      for (const int other : borders[i])
        for (int k = 0; k < graph_.sizes[order_[other]]; ++k)
          supernodes[i].border.push_back(first_columns[other] + k);
      waiting.push_back(i);
    }
  }

  const matrix_graph& graph_;
  std::vector<int> order_, position_of_;  // of bodies
  std::vector<int> ends_;                 // of supernodes, in this order
};

}  // namespace

std::vector<HXL3_supernode> HXL3_elimination_order(const HXL3_subdiagram& system) {
  if (const int count = system.unknown_count() + HXL3_linking_column_count(system);
      count <= most_dense_columns) {
    std::vector<HXL3_supernode> all(1);
    all.front().columns.resize(count);
    std::iota(all.front().columns.begin(), all.front().columns.end(), 0);
    return all;
  }
  const matrix_graph graph(system);
  HXL3_elimination_tree tree = find_tree(graph);
  merge_steps(tree);
  return symbolic_factorisation(graph, tree).supernodes;
}
