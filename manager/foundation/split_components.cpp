#include "foundation/split_components.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>
#include <utility>

namespace {

constexpr int none = -1;

// The walk of Hopcroft and Tarjan (1973) as Gutwenger and Mutzel have corrected it (2001). Vertices have the
// numbers of the walk, so that all behind one lie in a row. What is cut off leaves a virtual edge between its
// two vertices, in the piece and in the rest.
class splitter {
 public:
  explicit splitter(const HXL3_graph_block& block) : block_(block) {
    std::unordered_map<int, int> numbers;
    const auto number_of = [&](int name) {
      const auto [found, is_new] = numbers.try_emplace(name, static_cast<int>(numbers.size()));
      if (is_new) names_.push_back(name);
      return found->second;
    };
    for (const HXL3_graph_arc& arc : block.arcs) {
      const int tail = number_of(arc.tail), head = number_of(arc.head);
      edges_.push_back({tail, head, arc.is_tree_arc});
    }
    vertices_.resize(names_.size());
  }

  std::vector<HXL3_split_component> run() {
    find_lowpoints();
    sort_arcs();
    number_anew();
    search();
    if (!edge_stack_.empty()) cut_off(edge_stack_);
    return join_alike();
  }

 private:
  struct edge {
    int tail, head;
    bool is_tree_arc;
    bool starts_path = false;
    bool is_gone = false;  // from the arcs of its tail
    int high = none;       // its entry among those that lead back to its head
  };
  struct vertex {
    int father = none, tree_arc = none;  // the arc that leads here
    int lowpt1 = 0, lowpt2 = 0;          // that can be reached from behind it by one arc back
    int descendants = 1;                 // how many, with itself
    int degree = 0;
    std::vector<int> arcs = {};
    std::size_t first_arc = 0;
    std::vector<int> back = {};  // entries: the first one that is left counts
    std::size_t first_back = 0;
  };
  struct triple {
    int last, a, b;  // a and b may cut off all from a to the last
  };
  struct visit {
    int at;
    std::size_t next = 0;
    int leading_on = 0;  // arcs to look at, with the present one
  };

  // The arcs come in the order of a walk, so each vertex comes after the one before it.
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
    for (int v = count() - 1; v > 0; --v) {
      const vertex& here = vertices_[v];
      vertex& before = vertices_[here.father];
      before.descendants += here.descendants;
      lower(before, here.lowpt1);
      lower(before, here.lowpt2);
    }
  }
  static void lower(vertex& v, int to) {
    if (to < v.lowpt1)
      v.lowpt2 = std::exchange(v.lowpt1, to);
    else if (to > v.lowpt1)
      v.lowpt2 = std::min(v.lowpt2, to);
  }

  // Those that lead back farthest come first, by as many buckets as there can be.
  void sort_arcs() {
    const auto place_of = [this](const edge& e) {
      if (!e.is_tree_arc) return 3 * e.head + 1;
      return 3 * vertices_[e.head].lowpt1 + (vertices_[e.head].lowpt2 < e.tail ? 0 : 2);
    };
    std::vector<std::vector<int>> buckets(3 * vertices_.size());
    for (int i = 0; i < std::ssize(edges_); ++i) buckets[place_of(edges_[i])].push_back(i);
    for (const std::vector<int>& bucket : buckets)
      for (const int i : bucket) vertices_[edges_[i].tail].arcs.push_back(i);
  }

  // In that order, the last ones behind a vertex get the lowest numbers.
  void number_anew() {
    std::vector<int> numbers(vertices_.size());
    std::vector<std::pair<int, int>> back;  // vertex and edge, as they are met
    bool starts = true;
    std::vector<visit> way{{0}};
    std::vector<int> end(vertices_.size(), count());  // of the numbers that are left behind each
    while (!way.empty()) {
      visit& here = way.back();
      const vertex& v = vertices_[here.at];
      if (here.next == v.arcs.size()) {
        way.pop_back();
        continue;
      }
      const int i = v.arcs[here.next++];
      edges_[i].starts_path = std::exchange(starts, !edges_[i].is_tree_arc);
      const int to = edges_[i].head;
      if (!edges_[i].is_tree_arc) {
        back.emplace_back(to, i);
        continue;
      }
      end[to] = end[here.at];
      numbers[to] = end[here.at] -= vertices_[to].descendants;
      way.push_back({to});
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
      edges_[i].high = static_cast<int>(highs_.size());
      highs_.push_back(edges_[i].tail);
      vertices_[numbers[to]].back.push_back(edges_[i].high);
    }
  }

  void search() {
    std::vector<visit> way;
    const auto enter = [&](int v) {
      const auto is_tree_arc = [this](int i) { return edges_[i].is_tree_arc; };
      way.push_back({v, 0, static_cast<int>(std::ranges::count_if(vertices_[v].arcs, is_tree_arc))});
    };
    for (enter(0); !way.empty();) {
      visit& here = way.back();
      const int v = here.at;
      if (here.next == vertices_[v].arcs.size()) {
        way.pop_back();
        if (!way.empty()) come_back(way.back());
        continue;
      }
      const int i = vertices_[v].arcs[here.next];
      const edge e = edges_[i];
      if (e.is_tree_arc) {
        if (e.starts_path) {
          const vertex& to = vertices_[e.head];
          push_triple({e.head + to.descendants - 1, to.lowpt1, v});
          triple_stack_.push_back({0, none, none});
        }
        enter(e.head);
        continue;
      }
      if (e.starts_path) push_triple({v, e.head, v});
      edge_stack_.push_back(i);
      ++here.next;
    }
  }
  // It takes the place of those that it reaches beyond.
  void push_triple(triple added) {
    while (!triple_stack_.empty() && triple_stack_.back().a > added.a) {
      added.last = std::max(added.last, triple_stack_.back().last);
      added.b = triple_stack_.back().b;
      triple_stack_.pop_back();
    }
    triple_stack_.push_back(added);
  }

  void come_back(visit& here) {
    const int v = here.at;
    int& arc = vertices_[v].arcs[here.next];
    const bool starts_path = edges_[arc].starts_path;
    int w = edges_[arc].head;
    edge_stack_.push_back(vertices_[w].tree_arc);
    w = cut_inner(v, w, arc);
    cut_behind(v, w, arc, here.leading_on);
    if (starts_path) {
      while (triple_stack_.back().a != none) triple_stack_.pop_back();
      triple_stack_.pop_back();
    }
    while (!triple_stack_.empty() && triple_stack_.back().a != none && triple_stack_.back().a != v &&
           triple_stack_.back().b != v && highpt(v) > triple_stack_.back().last)
      triple_stack_.pop_back();
    --here.leading_on;
    ++here.next;
  }

  // The two vertices are v and one behind it.
  int cut_inner(int v, int w, int& arc) {
    while (v != 0) {
      const bool passes = vertices_[w].degree == 2 && first_behind(w) > w;
      const triple top = triple_stack_.empty() ? triple{0, none, none} : triple_stack_.back();
      if (!passes && top.a != v) break;
      if (top.a == v && vertices_[top.b].father == v) {
        triple_stack_.pop_back();
        continue;
      }
      std::vector<int> piece;
      int between = none, x = top.b;
      if (passes) {
        for (int k = 0; k < 2; ++k) piece.push_back(take_last());
        x = edges_[piece.back()].head;
        remove_arc(piece.back(), arc);
        if (!edge_stack_.empty() && joins(edges_[edge_stack_.back()], v, x)) between = take_last();
      } else {
        triple_stack_.pop_back();
        const auto is_inside = [&](int u) { return top.a <= u && u <= top.last; };
        while (!edge_stack_.empty() && is_inside(edges_[edge_stack_.back()].tail) &&
               is_inside(edges_[edge_stack_.back()].head)) {
          const int taken = take_last();
          if (joins(edges_[taken], v, x)) {
            between = taken;
          } else {
            remove_arc(taken, arc);
            piece.push_back(taken);
          }
        }
      }
      int rest = cut_off(std::move(piece), v, x);
      if (between != none) {
        remove_arc(between, arc);
        rest = cut_off({between, rest}, v, x);
      }
      edges_[rest].is_tree_arc = true;
      put_back(rest);
      arc = rest;
      vertices_[x].father = v;
      vertices_[x].tree_arc = rest;
      w = x;
    }
    return w;
  }

  // The two vertices are v and one before it, and all behind w hangs on them.
  void cut_behind(int v, int w, int& arc, int leading_on) {
    const int low = vertices_[w].lowpt1;
    if (vertices_[w].lowpt2 < v || low >= v || (vertices_[v].father == 0 && leading_on < 2)) return;
    const auto is_behind = [&](int u) { return w <= u && u < w + vertices_[w].descendants; };
    std::vector<int> piece;
    while (!edge_stack_.empty() &&
           (is_behind(edges_[edge_stack_.back()].tail) || is_behind(edges_[edge_stack_.back()].head))) {
      piece.push_back(take_last());
      forget_back(piece.back());
    }
    int rest = cut_off(std::move(piece), v, low);
    if (!edge_stack_.empty() && joins(edges_[edge_stack_.back()], v, low)) {
      const int between = take_last();
      const int high = edges_[between].high;
      if (between != arc) edges_[between].is_gone = true;
      rest = cut_off({between, rest}, v, low);
      edges_[rest].high = high;
    }
    if (low != vertices_[v].father) {
      put_back(rest);
      arc = rest;
      if (edges_[rest].high == none && highpt(low) < v) {
        edges_[rest].high = static_cast<int>(highs_.size());
        highs_.push_back(v);
        vertex& to = vertices_[low];
        to.back.insert(to.back.begin() + static_cast<std::ptrdiff_t>(to.first_back), edges_[rest].high);
      }
      return;
    }
    edges_[rest].is_gone = true;
    arc = rest;
    const int led = vertices_[v].tree_arc;
    const int now = cut_off({rest, led}, low, v);
    edges_[now].is_tree_arc = true;
    edges_[now].starts_path = edges_[led].starts_path;
    vertices_[v].tree_arc = now;
  }

  int count() const { return static_cast<int>(vertices_.size()); }
  static bool joins(const edge& e, int a, int b) {
    return (e.tail == a && e.head == b) || (e.tail == b && e.head == a);
  }
  int take_last() {
    const int last = edge_stack_.back();
    edge_stack_.pop_back();
    --vertices_[edges_[last].tail].degree;
    --vertices_[edges_[last].head].degree;
    return last;
  }
  void put_back(int i) {
    edge_stack_.push_back(i);
    ++vertices_[edges_[i].tail].degree;
    ++vertices_[edges_[i].head].degree;
  }
  void remove_arc(int i, int present) {
    if (i == present) return;
    edges_[i].is_gone = true;
    forget_back(i);
  }
  void forget_back(int i) {
    if (edges_[i].high != none) highs_[edges_[i].high] = none;
  }
  int first_behind(int v) {
    vertex& here = vertices_[v];
    while (here.first_arc < here.arcs.size() && edges_[here.arcs[here.first_arc]].is_gone) ++here.first_arc;
    return here.first_arc < here.arcs.size() ? edges_[here.arcs[here.first_arc]].head : none;
  }
  int highpt(int v) {
    vertex& here = vertices_[v];
    while (here.first_back < here.back.size() && highs_[here.back[here.first_back]] == none)
      ++here.first_back;
    return here.first_back < here.back.size() ? highs_[here.back[here.first_back]] : none;
  }

  // Answers the virtual edge that stands for it.
  int cut_off(std::vector<int> piece, int from, int to) {
    const int made = static_cast<int>(edges_.size());
    edges_.push_back({from, to, false});
    piece.push_back(made);
    cut_off(std::move(piece));
    return made;
  }
  void cut_off(std::vector<int> piece) { pieces_.push_back(std::move(piece)); }

  enum class kind { ring, pair, other };
  kind kind_of(const std::vector<int>& piece) const {
    std::vector<int> ends;
    for (const int i : piece) ends.push_back(edges_[i].tail), ends.push_back(edges_[i].head);
    std::ranges::sort(ends);
    ends.erase(std::ranges::unique(ends).begin(), ends.end());
    return ends.size() == 2 ? kind::pair : ends.size() == piece.size() ? kind::ring : kind::other;
  }

  // Rings that were cut into triangles, and all that hang on one pair.
  std::vector<HXL3_split_component> join_alike() {
    const int real = static_cast<int>(block_.arcs.size());
    std::vector<std::array<int, 2>> sides(edges_.size(), {none, none});
    std::vector<kind> kinds;
    for (int p = 0; p < std::ssize(pieces_); ++p) {
      kinds.push_back(kind_of(pieces_[p]));
      for (const int i : pieces_[p]) (sides[i][0] == none ? sides[i][0] : sides[i][1]) = p;
    }
    std::vector<int> joined(pieces_.size());
    std::iota(joined.begin(), joined.end(), 0);
    const auto whole = [&joined](int p) {
      while (joined[p] != p) p = joined[p] = joined[joined[p]];
      return p;
    };
    for (int i = real; i < std::ssize(edges_); ++i)
      if (const auto [a, b] = sides[i]; b != none && kinds[a] == kinds[b] && kinds[a] != kind::other)
        joined[whole(a)] = whole(b);
    std::vector<int> numbers(pieces_.size(), none);
    std::vector<HXL3_split_component> found;
    const auto number_of = [&](int p) {
      int& number = numbers[whole(p)];
      if (number == none) {
        number = static_cast<int>(found.size());
        found.emplace_back();
      }
      return number;
    };
    for (int i = 0; i < std::ssize(edges_); ++i) {
      const auto [a, b] = sides[i];
      if (i < real) {
        found[number_of(a)].edges.push_back(block_.arcs[i].edge);
      } else if (b != none && whole(a) != whole(b)) {
        const auto [low, high] = std::minmax(names_[edges_[i].tail], names_[edges_[i].head]);
        const std::array pair{low, high};
        const int first = number_of(a), second = number_of(b);
        found[first].virtual_edges.push_back({pair, second});
        found[second].virtual_edges.push_back({pair, first});
      }
    }
    return found;
  }

  const HXL3_graph_block& block_;
  std::vector<int> names_;  // of the vertices in the graph
  std::vector<edge> edges_;
  std::vector<vertex> vertices_;
  std::vector<int> highs_;  // from where arcs lead back
  std::vector<int> edge_stack_;
  std::vector<triple> triple_stack_;
  std::vector<std::vector<int>> pieces_;
};

}  // namespace

std::vector<HXL3_split_component> HXL3_find_split_components(const HXL3_graph_block& block) {
  return splitter(block).run();
}
