// The order and the numbers that the other passes rely on.

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>

#include "graph/preproc/preproc.h"
#include "search/drawn_graph.h"

namespace {

// The two ends are places, which index the nodes, and not the order in which the nodes are made.
struct drawn_dimension {
  std::int32_t type;
  int first, second;
};

// A model of points and lines, some of them twins, built in any order. It is told by places and types alone.
class shuffled_model : public graph {
 public:
  // The generator is taken by reference, so each further model continues the random sequence and
  // is built in another order.
  explicit shuffled_model(std::mt19937& order) {
    std::vector<drawn_dimension> dimensions;
    for (int i = 1; i < count; ++i) {
      dimensions.push_back({HXL3_DISTANCE, i, i / 2});
      // For i = 7 this gives a distance to 3 and a coincidence with 2; for i = 9 a distance to 4
      // and a tangency to 3.
      dimensions.push_back({i % 3 ? HXL3_COINCIDENT : HXL3_TANGENT, i, i / 3});
    }
    std::vector<int> places(count);
    std::iota(places.begin(), places.end(), 0);
    std::ranges::shuffle(places, order);
    std::ranges::shuffle(dimensions, order);

    std::vector<HXL3_g_node*> nodes(count);
    for (int place : places) {
      // The z coordinate is the place itself. It is different for each node, and place() reads it
      // back later.
      const HXL3_vec_3d at(place % 4, place % 7, place);
      nodes[place] = place % 5 ? &point(at) : &line({at, HXL3_dir_3d::x_axis()});
    }
    for (const auto& [type, first, second] : dimensions) dimension(type, *nodes[first], *nodes[second]);
    driver.evaluation.initialise_graph();
    HXL3_preproc(driver.node_lists).sort_lists();
  }

  // Tells the order of the nodes, of the halves on each node and of the constraints. Addresses are
  // left out, since they differ from model to model.
  std::string text() const {
    std::ostringstream out;
    for (HXL3_basic_g_node& node : lists.unknown_g_nodes) {
      const HXL3_g_node& g = *node.as_g_node();
      out << place(g) << ':';
      for (const HXL3_h_node& half : g.h_nodes) out << ' ' << tell(half.d_node());
      out << '\n';
    }
    for (const HXL3_d_node& d : lists.d_nodes) out << tell(d) << '\n';
    return out.str();
  }

 private:
  static constexpr int count = 40;

  static int place(const HXL3_g_node& g) { return static_cast<int>(g.geometry->position().z); }
  static std::string tell(const HXL3_d_node& d) {
    // The braces choose the overload of std::minmax that returns values. With two plain arguments
    // it would return references to temporaries that are gone by the next line.
    const auto [low, high] = std::minmax({place(*d.g_node_1()), place(*d.g_node_2())});
    return std::to_string(d.dimension_type()) + '(' + std::to_string(low) + ',' + std::to_string(high) + ')';
  }
};

TEST(sorted_lists, are_the_same_however_the_model_was_built) {
  // The generator has its default seed, so a failure comes back in each run.
  std::mt19937 order;
  const std::string expected = shuffled_model(order).text();
  for (int i = 0; i < 20; ++i) EXPECT_TRUE(shuffled_model(order).text() == expected);
}

TEST(components, are_what_dimensions_and_rigid_sets_connect) {
  drawn_graph graph("a-b c-d e-f g-h");
  graph.rigid_set('S', "bc");
  HXL3_preproc preproc(graph.driver.node_lists);
  const auto components = [&] {
    preproc.number_components();
    std::string numbers;
    for (char name : std::string("abcdSefgh")) numbers += std::to_string(graph[name].component_number());
    // Has to be compared before the numbers are rewritten below. Each number must have one digit
    // for this to work.
    EXPECT_EQ(preproc.component_count, *std::ranges::max_element(numbers) - '0');
    std::string order;
    // Renumbers the components by first appearance, since their own numbers may come in any order:
    // "222223311" becomes "111112233".
    for (char& number : numbers) {
      if (order.find(number) == std::string::npos) order += number;
      number = static_cast<char>('1' + order.find(number));
    }
    return numbers;
  };
  // The rigid set S joins a-b and c-d, as it holds b and c.
  EXPECT_EQ(components(), "111112233");
  graph.draw("f-g");
  EXPECT_EQ(components(), "111112222") << "whatever they were before";
}

}  // namespace
