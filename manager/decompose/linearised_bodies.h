#pragma once

#include <array>
#include <memory_resource>
#include <vector>

#include "decompose/body_graph.h"
#include "numeric/subdiagram.h"

// The derivatives of an equation by the unknowns of one body: at most 7, as of a circle with its radius.
using HXL3_gradient = std::array<double, 7>;

// A subspace of the motions of a body, as an orthonormal basis.
class HXL3_motion_subspace {
 public:
  int dimension() const { return dimension_; }
  void project_out(HXL3_gradient& other) const;
  bool add(HXL3_gradient next);  // false when the subspace nearly contains it

 private:
  int dimension_ = 0;
  std::array<HXL3_gradient, 7> basis_;
};

// The constraints on some bodies, linearised at their present places. Their rank there is mostly that at the
// solution. Bodies are vertices, numbered as in the list, and all equations between two bodies are one edge.
class HXL3_linearised_bodies {
 public:
  struct equation {
    HXL3_gradient first, second;
  };
  struct edge {
    std::array<int, 2> ends;  // the lower one first
    std::pmr::vector<equation> equations;
    int rank = 0;  // of the equations, in the motions that placed geometry leaves
  };
  // An edge in the list of one of its ends.
  struct half_edge {
    int to;
    int number;  // there are two for each edge
    int edge() const { return number / 2; }
    int end() const { return number % 2; }
    int opposite() const { return number ^ 1; }
  };
  struct vertex {
    explicit vertex(std::pmr::memory_resource* memory) : edges(memory), fixed_through(memory) {}
    int freedoms() const { return unknown_count - fixed.dimension(); }

    int first_unknown = 0, unknown_count = 0;
    std::pmr::vector<half_edge> edges;
    HXL3_motion_subspace fixed;           // motions that placed geometry prevents, also through other bodies
    std::pmr::vector<int> fixed_through;  // these bodies
  };

  HXL3_linearised_bodies(const HXL3_body_graph& graph, const std::vector<int>& bodies,
                         const std::vector<char>& is_placed, double size);

  int count() const { return static_cast<int>(vertices_.size()); }
  const std::vector<vertex>& vertices() const { return vertices_; }
  const std::vector<edge>& edges() const { return edges_; }

 private:
  void clear();
  void for_each_constraint(auto visit) const;
  bool read_points();
  void read_equations(double size);
  void read_equation(const HXL3_subdiagram::equation& read, const std::vector<int>& vertex_at,
                     const std::vector<double>& units);
  void add_equation(std::array<int, 2> ends, equation next);
  void propagate_fixed();
  bool fix_through(int from, const half_edge& through);
  int rank_of(const edge& each);

  const HXL3_body_graph& graph_;
  const std::vector<int>& bodies_;
  const std::vector<char>& is_placed_;
  std::vector<int> vertex_of_;  // of each body in the graph
  std::pmr::monotonic_buffer_resource memory_;
  std::vector<vertex> vertices_;
  std::vector<edge> edges_;
  std::vector<equation> independent_;  // of one edge at a time
};
