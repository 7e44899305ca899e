#pragma once

#include <cstddef>
#include <memory_resource>
#include <span>
#include <vector>

struct HXL3_supernode;

// The Cholesky factor of a sparse symmetric matrix, A = L Lᵀ, by the multifrontal method (Duff and Reid
// 1983).
//
// Each supernode has a dense front: its columns of L, and an update matrix with what these change in the
// columns of its border. The update matrix waits until the parent takes it over. The structure is found out
// once, at construction; after that nothing allocates. Columns have positions in the order of elimination.
class HXL3_multifrontal_factor {
 public:
  struct front {
    int first;   // column, by its position
    int size;    // columns
    int height;  // rows: those of its columns, and of its border
    int first_border, first_child, child_count;
    std::size_t start;   // of its columns of L
    std::size_t update;  // of its update matrix

    int border_size() const { return height - size; }
    std::size_t end_of_update() const { return update + std::size_t(border_size()) * border_size(); }
  };

  HXL3_multifrontal_factor(const std::vector<HXL3_supernode>& order,
                           std::pmr::polymorphic_allocator<> memory);

  int position_of(int column) const { return position_of_[column]; }
  int column_at(int position) const { return column_at_[position]; }
  std::span<const front> fronts() const { return fronts_; }
  std::size_t entry_count() const { return factor_.size(); }
  int row_of(const front& own, int position) const;  // of a column of the front or its border

  // A column of a front: entry [r] is that of row r, from the diagonal on. Between two columns lies `height`.
  struct front_column {
    double* entries;
    std::size_t height;
  };
  front_column column_of(const front& own, int row) {
    const std::size_t border = own.border_size();
    if (row < own.size) return {values_of(own, row), std::size_t(own.height)};
    return {updates_.data() + own.update + (row - own.size) * border - own.size, border};
  }
  // 1 / √pivot, or 0 where the pivot was left out.
  double inverse_root(const front& own, int i) const { return values_of(own, i)[i]; }

  // `assemble` adds the entries of the matrix to each front, right before that is eliminated. A pivot that
  // isn't greater than the least one at its position is left out: then its unknown is 0.
  void factorise(std::span<const double> least_pivots, auto assemble) {
    for (const front& own : fronts_) {
      clear(own);
      assemble(own);
      add_children(own);
      eliminate(own, least_pivots);
      substitute_forward(own);  // while it is in the cache
    }
  }
  // To be given before a factorisation, which begins to solve for it.
  std::span<double> right_side() { return solution_; }  // by positions
  void substitute_forward() {
    for (const front& own : fronts_) substitute_forward(own);
  }
  std::span<const double> substitute_back();  // returns the solution, by positions

 private:
  double* values_of(const front& own, int i) const {
    return factor_.data() + own.start + std::size_t(i) * own.height;
  }
  void find_rows_in_parent(const front& child, const front& parent, const std::vector<int>& border);
  void clear(const front& own);
  void add_children(const front& own);
  void eliminate(const front& own, std::span<const double> least_pivots);
  void substitute_forward(const front& own);

  std::pmr::vector<int> position_of_, column_at_;
  std::pmr::vector<front> fronts_;
  std::pmr::vector<int> children_;
  std::pmr::vector<int> border_;         // of all fronts, by positions
  std::pmr::vector<int> row_in_parent_;  // of each of these
  std::span<double> factor_;             // L, with 1 / √pivot on its diagonal
  std::span<double> updates_;            // that wait for the parents of their fronts
  std::pmr::vector<double> solution_;    // by positions
  std::pmr::vector<double> front_part_;  // of the solution
};
