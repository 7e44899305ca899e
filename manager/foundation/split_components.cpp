/*
 * Splits a block into rings, bundles of parallel edges and triconnected parts, which are linked by
 * virtual edges. run() first computes lowpoints, sorts the arcs and renumbers the vertices,
 * because the tests of the search compare these numbers. The search collects edges on a stack and,
 * at each separation pair, replaces the edges on one side by a virtual edge; what remains on the
 * stack is the last component. Finally, adjacent rings or bundles are merged and vertices get back
 * their names in the graph.
 */
#include "foundation/split_components.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>
#include <utility>

namespace {

constexpr int none = -1;

// The algorithm of Hopcroft and Tarjan (1973) with the corrections of Gutwenger and Mutzel (2001), whose
// names are used here: lowpt1, lowpt2, highpt, and the separation pairs of type 1 and 2. Vertices are
// numbered by the search, so that a subtree has consecutive numbers. Each component that is split off leaves
// a virtual edge in the rest.
class splitter {
 public:
  explicit splitter(const HXL3_graph_block& block) : block_(block) {
    std::unordered_map<int, int> numbers;
    const auto number_of = [&](int name) {
      const auto [found, is_new] = numbers.try_emplace(name, static_cast<int>(numbers.size()));
      if (is_new) names_.push_back(name);
      return found->second;
    };
    // Edge i is arc i of the block, and virtual edges are appended behind them. merge_components
    // tells the two kinds apart by that.
    for (const HXL3_graph_arc& arc : block.arcs) {
      const int tail = number_of(arc.tail), head = number_of(arc.head);
      edges_.push_back({tail, head, arc.is_tree_arc});
    }
    vertices_.resize(names_.size());
  }

  std::vector<HXL3_split_component> run() {
    find_lowpoints();
    sort_arcs();
    renumber();
    search();
    if (!edge_stack_.empty()) add_component(edge_stack_);
    return merge_components();
  }

 private:
  struct edge {
    int tail, head;
    bool is_tree_arc;
    bool starts_path = false;
    bool is_removed = false;  // from the arcs of its tail
    int highpoint = none;     // its entry among the highpoints of its head
  };
  struct vertex {
    int father = none, tree_arc = none;
    int lowpt1 = 0, lowpt2 = 0;  // the two lowest vertices to which back arcs lead from its subtree
    int descendants = 1;         // number of vertices in its subtree
    int degree = 0;
    std::vector<int> arcs = {};
    std::size_t first_arc = 0;
    std::vector<int> back = {};  // highpoints; the first one that hasn't been removed is highpt
    std::size_t first_back = 0;
  };
  struct triple {
    int last, a, b;  // a and b may be a separation pair, with the vertices from a to the last between them
  };
  struct visit {
    int at;
    std::size_t next = 0;
    int tree_arcs_left = 0;  // with the present one
  };

  // The arcs come in the order of a depth-first search, so a vertex has a higher number than its father.
  void find_lowpoints() {
    for (int v = 0; v < count(); ++v) vertices_[v].lowpt1 = vertices_[v].lowpt2 = v;
    for (int i = 0; i < std::ssize(edges_); ++i) {
      const edge& e = edges_[i];
      ++vertices_[e.tail].degree;
      ++vertices_[e.head].degree;
      if (e.is_tree_arc)
        vertices_[e.head].father = e.tail, vertices_[e.head].tree_arc = i;
      else
        lower(vertices_[e.tail], e.head);
    }
    // Backwards, so that the values of a vertex are complete before they pass to its father. The
    // root has no father.
    for (int v = count() - 1; v > 0; --v) {
      const vertex& here = vertices_[v];
      vertex& father = vertices_[here.father];
      father.descendants += here.descendants;
      lower(father, here.lowpt1);
      lower(father, here.lowpt2);
    }
  }
  // Keeps the two lowest distinct values. Vertex 5 starts with (5, 5); back arcs to 3, 1 and again
  // 1 give (3, 5), then (1, 3), which the last one leaves unchanged.
  static void lower(vertex& v, int to) {
    if (to < v.lowpt1)
      v.lowpt2 = std::exchange(v.lowpt1, to);
    else if (to > v.lowpt1)
      v.lowpt2 = std::min(v.lowpt2, to);
  }

  // Arcs with the lowest lowpt1 come first (bucket sort).
  void sort_arcs() {
    // Each vertex has three buckets: tree arcs whose lowpt2 is below their tail, back arcs, and
    // the other tree arcs. For tail 4, a tree arc with lowpoints (1, 2) goes to bucket 3, a back
    // arc to 1 goes to 4, and a tree arc with lowpoints (1, 4) goes to 5.
    const auto bucket_of = [this](const edge& e) {
      if (!e.is_tree_arc) return 3 * e.head + 1;
      return 3 * vertices_[e.head].lowpt1 + (vertices_[e.head].lowpt2 < e.tail ? 0 : 2);
    };
    std::vector<std::vector<int>> buckets(3 * vertices_.size());
    for (int i = 0; i < std::ssize(edges_); ++i) buckets[bucket_of(edges_[i])].push_back(i);
    for (const std::vector<int>& bucket : buckets)
      for (const int i : bucket) vertices_[edges_[i].tail].arcs.push_back(i);
  }

  // Vertices are numbered in reverse order of the sorted arcs, and a vertex before its subtree.
  void renumber() {
    std::vector<int> numbers(vertices_.size());
    std::vector<std::pair<int, int>> back;  // head and edge of each back arc, in the order of the search
    bool starts = true;
    std::vector<visit> path{{0}};
    std::vector<int> end(vertices_.size(), count());  // of the free numbers in each subtree
    while (!path.empty()) {
      visit& here = path.back();
      const vertex& v = vertices_[here.at];
      if (here.next == v.arcs.size()) {
        path.pop_back();
        continue;
      }
      const int i = v.arcs[here.next++];
      edges_[i].starts_path = std::exchange(starts, !edges_[i].is_tree_arc);
      const int to = edges_[i].head;
      if (!edges_[i].is_tree_arc) {
        back.emplace_back(to, i);
        continue;
      }
      // Must be copied before the next line lowers it. If the root of 6 vertices has subtrees of 3
      // and 2, the first child gets 6 - 3 = 3 and its subtree 3 to 5; the second child gets 3 - 2
      // = 1.
      end[to] = end[here.at];
      numbers[to] = end[here.at] -= vertices_[to].descendants;
      path.push_back({to});
    }
    std::vector<vertex> sorted(vertices_.size());
    std::vector<int> names(names_.size());
    for (int v = 0; v < count(); ++v) {
      vertex& moved = sorted[numbers[v]] = std::move(vertices_[v]);
      names[numbers[v]] = names_[v];
      if (moved.father != none) moved.father = numbers[moved.father];
      moved.lowpt1 = numbers[moved.lowpt1];
      moved.lowpt2 = numbers[moved.lowpt2];
    }
    vertices_.swap(sorted);
    names_.swap(names);
    for (edge& e : edges_) e.tail = numbers[e.tail], e.head = numbers[e.head];
    for (const auto& [to, i] : back) {
      edges_[i].highpoint = static_cast<int>(highpoints_.size());
      highpoints_.push_back(edges_[i].tail);
      vertices_[numbers[to]].back.push_back(edges_[i].highpoint);
    }
  }

  void search() {
    std::vector<visit> path;
    const auto enter = [&](int v) {
      const auto is_tree_arc = [this](int i) { return edges_[i].is_tree_arc; };
      path.push_back({v, 0, static_cast<int>(std::ranges::count_if(vertices_[v].arcs, is_tree_arc))});
    };
    for (enter(0); !path.empty();) {
      visit& here = path.back();
      const int v = here.at;
      if (here.next == vertices_[v].arcs.size()) {
        path.pop_back();
        if (!path.empty()) backtrack(path.back());
        continue;
      }
      const int i = vertices_[v].arcs[here.next];
      const edge e = edges_[i];
      if (e.is_tree_arc) {
        // The pair of lowpt1 and v is the first candidate. The entry without vertices is a marker:
        // triples found along this path stay above it until backtrack removes them.
        if (e.starts_path) {
          const vertex& to = vertices_[e.head];
          push_triple({e.head + to.descendants - 1, to.lowpt1, v});
          triple_stack_.push_back({0, none, none});
        }
        // May move the entries of `path`, so `here` must not be used afterwards.
        enter(e.head);
        continue;
      }
      if (e.starts_path) push_triple({v, e.head, v});
      edge_stack_.push_back(i);
      ++here.next;
    }
  }
  // Replaces the triples that it includes.
  void push_triple(triple added) {
    // The result keeps the highest `last` and the b of the final triple removed. With (7, 3, 5)
    // above (9, 1, 4), adding (6, 2, 6) leaves (7, 2, 5) above (9, 1, 4). A marker has a = -1,
    // which stops the loop.
    while (!triple_stack_.empty() && triple_stack_.back().a > added.a) {
      added.last = std::max(added.last, triple_stack_.back().last);
      added.b = triple_stack_.back().b;
      triple_stack_.pop_back();
    }
    triple_stack_.push_back(added);
  }

  void backtrack(visit& here) {
    const int v = here.at;
    int& arc = vertices_[v].arcs[here.next];
    const bool starts_path = edges_[arc].starts_path;
    int w = edges_[arc].head;
    // Taken from w, since split_type_1 may have put a virtual edge there while `arc` still holds
    // the old one. The degrees already include this edge, so push_edge would count it twice.
    edge_stack_.push_back(vertices_[w].tree_arc);
    w = split_type_2(v, w, arc);
    split_type_1(v, w, arc, here.tree_arcs_left);
    // The path is finished, so its triples go, down to the marker. The other loops stop at
    // markers, so there is one to find here.
    if (starts_path) {
      while (triple_stack_.back().a != none) triple_stack_.pop_back();
      triple_stack_.pop_back();
    }
    // A back arc to v from beyond `last` connects the inside of the triple with the rest, so a and
    // b don't separate it.
    while (!triple_stack_.empty() && triple_stack_.back().a != none && triple_stack_.back().a != v &&
           triple_stack_.back().b != v && highpt(v) > triple_stack_.back().last)
      triple_stack_.pop_back();
    --here.tree_arcs_left;
    ++here.next;
  }

  // Separation pairs of v and a vertex in its subtree.
  int split_type_2(int v, int w, int& arc) {
    while (v != 0) {
      // Only tree arcs lead to higher numbers, so w has just the arc from v and one to a child.
      // Without arcs, first_child returns none and the test fails.
      const bool has_degree_2 = vertices_[w].degree == 2 && first_child(w) > w;
      const triple top = triple_stack_.empty() ? triple{0, none, none} : triple_stack_.back();
      if (!has_degree_2 && top.a != v) break;
      if (top.a == v && vertices_[top.b].father == v) {
        triple_stack_.pop_back();
        continue;
      }
      std::vector<int> component;
      int between = none, x = top.b;
      if (has_degree_2) {
        // These are the arc from v to w and the one from w to x, which form a triangle with the
        // virtual edge.
        for (int k = 0; k < 2; ++k) component.push_back(pop_edge());
        x = edges_[component.back()].head;
        remove_arc(component.back(), arc);
        if (!edge_stack_.empty() && joins(edges_[edge_stack_.back()], v, x)) between = pop_edge();
      } else {
        // Edges with both ends between v and `last` form the component, except one that joins v
        // and x directly.
        triple_stack_.pop_back();
        const auto is_inside = [&](int u) { return top.a <= u && u <= top.last; };
        while (!edge_stack_.empty() && is_inside(edges_[edge_stack_.back()].tail) &&
               is_inside(edges_[edge_stack_.back()].head)) {
          const int taken = pop_edge();
          if (joins(edges_[taken], v, x)) {
            between = taken;
          } else {
            remove_arc(taken, arc);
            component.push_back(taken);
          }
        }
      }
      int rest = add_component(std::move(component), v, x);
      // This edge runs beside the virtual one. Both go into a bond of three, whose own virtual
      // edge then stands for them.
      if (between != none) {
        remove_arc(between, arc);
        rest = add_component({between, rest}, v, x);
      }
      edges_[rest].is_tree_arc = true;
      push_edge(rest);
      arc = rest;
      vertices_[x].father = v;
      vertices_[x].tree_arc = rest;
      w = x;
    }
    return w;
  }

  // The separation pair of v and one of its ancestors, when all back arcs from the subtree of w lead to these
  // two.
  void split_type_1(int v, int w, int& arc, int tree_arcs_left) {
    // tree_arcs_left still includes the arc to w, so less than 2 means that v has no other tree
    // arc to search.
    const int low = vertices_[w].lowpt1;
    if (vertices_[w].lowpt2 < v || low >= v || (vertices_[v].father == 0 && tree_arcs_left < 2)) return;
    const auto is_in_subtree = [&](int u) { return w <= u && u < w + vertices_[w].descendants; };
    std::vector<int> component;
    while (!edge_stack_.empty() && (is_in_subtree(edges_[edge_stack_.back()].tail) ||
                                    is_in_subtree(edges_[edge_stack_.back()].head))) {
      component.push_back(pop_edge());
      remove_highpoint(component.back());
    }
    int rest = add_component(std::move(component), v, low);
    // sort_arcs puts a back arc from v to low before this tree arc, so it lies right below the
    // edges just taken. The virtual edge also starts at v and inherits its highpoint.
    if (!edge_stack_.empty() && joins(edges_[edge_stack_.back()], v, low)) {
      const int between = pop_edge();
      const int highpoint = edges_[between].highpoint;
      if (between != arc) edges_[between].is_removed = true;
      rest = add_component({between, rest}, v, low);
      edges_[rest].highpoint = highpoint;
    }
    if (low != vertices_[v].father) {
      push_edge(rest);
      arc = rest;
      // v still leads to low, although the highpoints of the subtree are gone. The entry goes in
      // front of those that remain, where highpt looks first.
      if (edges_[rest].highpoint == none && highpt(low) < v) {
        edges_[rest].highpoint = static_cast<int>(highpoints_.size());
        highpoints_.push_back(v);
        vertex& to = vertices_[low];
        to.back.insert(to.back.begin() + static_cast<std::ptrdiff_t>(to.first_back), edges_[rest].highpoint);
      }
      return;
    }
    // The virtual edge runs beside the tree arc from the father. Both go into a bond, and its
    // virtual edge becomes the tree arc that backtrack will push. The degrees still count one edge
    // here and need no change.
    edges_[rest].is_removed = true;
    arc = rest;
    const int led = vertices_[v].tree_arc;
    const int now = add_component({rest, led}, low, v);
    edges_[now].is_tree_arc = true;
    edges_[now].starts_path = edges_[led].starts_path;
    vertices_[v].tree_arc = now;
  }

  int count() const { return static_cast<int>(vertices_.size()); }
  static bool joins(const edge& e, int a, int b) {
    return (e.tail == a && e.head == b) || (e.tail == b && e.head == a);
  }
  int pop_edge() {
    const int last = edge_stack_.back();
    edge_stack_.pop_back();
    --vertices_[edges_[last].tail].degree;
    --vertices_[edges_[last].head].degree;
    return last;
  }
  void push_edge(int i) {
    edge_stack_.push_back(i);
    ++vertices_[edges_[i].tail].degree;
    ++vertices_[edges_[i].head].degree;
  }
  void remove_arc(int i, int present) {
    if (i == present) return;
    edges_[i].is_removed = true;
    remove_highpoint(i);
  }
  // The entry is emptied and not erased, so that other indices into highpoints_ stay valid; highpt
  // skips it.
  void remove_highpoint(int i) {
    if (edges_[i].highpoint != none) highpoints_[edges_[i].highpoint] = none;
  }
  int first_child(int v) {
    vertex& here = vertices_[v];
    while (here.first_arc < here.arcs.size() && edges_[here.arcs[here.first_arc]].is_removed)
      ++here.first_arc;
    return here.first_arc < here.arcs.size() ? edges_[here.arcs[here.first_arc]].head : none;
  }
  int highpt(int v) {
    vertex& here = vertices_[v];
    while (here.first_back < here.back.size() && highpoints_[here.back[here.first_back]] == none)
      ++here.first_back;
    return here.first_back < here.back.size() ? highpoints_[here.back[here.first_back]] : none;
  }

  // Returns the virtual edge that replaces the component.
  int add_component(std::vector<int> component, int from, int to) {
    // The edge belongs to this component and later to the one that takes it up. edges_ may move
    // when it grows, so indices are kept across this call, not references.
    const int made = static_cast<int>(edges_.size());
    edges_.push_back({from, to, false});
    component.push_back(made);
    add_component(std::move(component));
    return made;
  }
  void add_component(std::vector<int> component) { components_.push_back(std::move(component)); }

  enum class kind { cycle, bond, triconnected };
  kind kind_of(const std::vector<int>& component) const {
    // Compares distinct ends with edges: a triangle has 3 and 3, a complete graph of four vertices
    // 4 and 6. Two ends are tested first, or two parallel edges would count as a cycle.
    std::vector<int> ends;
    for (const int i : component) ends.push_back(edges_[i].tail), ends.push_back(edges_[i].head);
    std::ranges::sort(ends);
    ends.erase(std::ranges::unique(ends).begin(), ends.end());
    return ends.size() == 2 ? kind::bond : ends.size() == component.size() ? kind::cycle : kind::triconnected;
  }

  // Merges bonds with bonds, and cycles with cycles, that share a virtual edge (union-find).
  std::vector<HXL3_split_component> merge_components() {
    const int real = static_cast<int>(block_.arcs.size());
    std::vector<std::array<int, 2>> components_of(edges_.size(), {none, none});
    std::vector<kind> kinds;
    for (int p = 0; p < std::ssize(components_); ++p) {
      kinds.push_back(kind_of(components_[p]));
      for (const int i : components_[p])
        (components_of[i][0] == none ? components_of[i][0] : components_of[i][1]) = p;
    }
    std::vector<int> parents(components_.size());
    std::iota(parents.begin(), parents.end(), 0);
    const auto find = [&parents](int p) {
      while (parents[p] != p) p = parents[p] = parents[parents[p]];
      return p;
    };
    // Both sides of such an edge get the same root, and the last loop then leaves the edge out of
    // the result.
    for (int i = real; i < std::ssize(edges_); ++i)
      if (const auto [a, b] = components_of[i];
          b != none && kinds[a] == kinds[b] && kinds[a] != kind::triconnected)
        parents[find(a)] = find(b);
    std::vector<int> numbers(components_.size(), none);
    std::vector<HXL3_split_component> found;
    const auto number_of = [&](int p) {
      int& number = numbers[find(p)];
      if (number == none) {
        number = static_cast<int>(found.size());
        found.emplace_back();
      }
      return number;
    };
    for (int i = 0; i < std::ssize(edges_); ++i) {
      const auto [a, b] = components_of[i];
      if (i < real) {
        found[number_of(a)].edges.push_back(block_.arcs[i].edge);
      } else if (b != none && find(a) != find(b)) {
        const auto [low, high] = std::minmax(names_[edges_[i].tail], names_[edges_[i].head]);
        const std::array pair{low, high};
        // Both numbers are needed before `found` is indexed, because number_of may enlarge it.
        // Each side records the index of the other.
        const int first = number_of(a), second = number_of(b);
        found[first].virtual_edges.push_back({pair, second});
        found[second].virtual_edges.push_back({pair, first});
      }
    }
    return found;
  }

  // Must outlive the splitter, as merge_components reads the edges of the graph from it.
  const HXL3_graph_block& block_;
  std::vector<int> names_;  // vertices of the graph, by their numbers here
  std::vector<edge> edges_;
  std::vector<vertex> vertices_;
  std::vector<int> highpoints_;  // tails of the back arcs
  std::vector<int> edge_stack_;
  std::vector<triple> triple_stack_;
  std::vector<std::vector<int>> components_;
};

}  // namespace

std::vector<HXL3_split_component> HXL3_find_split_components(const HXL3_graph_block& block) {
  return splitter(block).run();
}
