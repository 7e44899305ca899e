// Comparison of the dense solvers with Eigen, on the same matrices. The classes of Eigen keep their storage
// between solves, as its documentation recommends.

#include <benchmark/benchmark.h>

#include <Eigen/Dense>

#include "foundation/singular_values.h"
#include "support/current_system.h"
#include "support/random_matrix.h"

namespace {

using eigen_matrix = Eigen::Matrix<double, Eigen::Dynamic, Eigen::Dynamic, Eigen::RowMajor>;

// Eigen stores by columns.
Eigen::MatrixXd to_eigen(const HXL3_dense_matrix& m) {
  // The map reads the elements row by row, as they are stored; a plain column-major map would
  // yield the transpose. The return type turns this into a copy, so the argument may be a
  // temporary.
  return Eigen::Map<const eigen_matrix>(m.data(), m.rows(), m.cols());
}

void least_squares(benchmark::State& state) {
  const current_system system;
  const int n = static_cast<int>(state.range(0));
  const HXL3_dense_matrix a = random_matrix(n, n);
  HXL3_dense_vector b(n);
  // The n by 1 matrix serves only as a source of n random numbers.
  std::copy_n(random_matrix(n, 1).data(), n, b.begin());
  HXL3_dense_vector x(n);
  for (auto _ : state) {
    // Made anew for each solve, so its construction is part of the time, while the solver of Eigen
    // below is made once.
    HXL3_svd svd;
    HXL3_svd_decompose(a, svd);
    x = HXL3_svd_back_substitute(svd, b);
    benchmark::ClobberMemory();
  }
}

void least_squares_eigen(benchmark::State& state) {
  const int n = static_cast<int>(state.range(0));
  const Eigen::MatrixXd a = to_eigen(random_matrix(n, n));
  const Eigen::VectorXd b = to_eigen(random_matrix(n, 1));
  Eigen::VectorXd x(n);
  // Back substitution needs both the left and the right singular vectors.
  Eigen::BDCSVD<Eigen::MatrixXd> solver(n, n, Eigen::ComputeThinU | Eigen::ComputeThinV);
  for (auto _ : state) {
    // With the minus sign, x minimises the length of a x + b.
    x = -solver.compute(a).solve(b);
    benchmark::ClobberMemory();
  }
}

void singular_values(benchmark::State& state) {
  const current_system system;
  const int n = static_cast<int>(state.range(0));
  const HXL3_dense_matrix a = random_matrix(n, n);
  for (auto _ : state) benchmark::DoNotOptimize(HXL3_svd_rank_analysis(a));
}

// With the left singular vectors, which identify dependent rows.
void singular_values_eigen(benchmark::State& state) {
  const int n = static_cast<int>(state.range(0));
  const Eigen::MatrixXd a = to_eigen(random_matrix(n, n));
  // Only the left vectors are requested. The rank counts the singular values above a threshold
  // relative to the largest one.
  Eigen::BDCSVD<Eigen::MatrixXd> solver(n, n, Eigen::ComputeThinU);
  for (auto _ : state) benchmark::DoNotOptimize(solver.compute(a).rank());
}

void sizes(benchmark::internal::Benchmark* benchmark) {
  // Each size becomes state.range(0), the number of rows and columns.
  for (const int n : {3, 6, 12, 30, 60}) benchmark->Arg(n);
}

BENCHMARK(least_squares)->Apply(sizes);
BENCHMARK(least_squares_eigen)->Apply(sizes);
BENCHMARK(singular_values)->Apply(sizes);
BENCHMARK(singular_values_eigen)->Apply(sizes);

}  // namespace
