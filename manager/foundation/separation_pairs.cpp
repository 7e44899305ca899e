#include "foundation/separation_pairs.h"

#include <algorithm>
#include <tuple>
#include <utility>

// The method of Hopcroft and Tarjan (Dividing a graph into triconnected components, 1973), as corrected by
// Gutwenger and Mutzel (A linear time implementation of SPQR-trees, 2001). The names are theirs where they
// say something: low points, paths, triples.

namespace {

using shape = HXL3_graph_piece::shape;

// An edge between two vertices as the search numbers them, or what stands for a piece that was cut off.
struct link {
  int edge;
  int tail, head;
  bool starts_path = false;
  bool is_gone = false;  // into a piece

  bool leads_on() const { return tail < head; }
};

// The search follows each path until it leads back. Paths that lead back further come first, and vertices
// that are reached first have higher numbers than those that branch off later.
struct vertex {
  int name = 0;           // in the graph
  int next = 0, end = 0;  // the links that start here, in the order of the search
  int size = 1;           // how many vertices lie behind it, with itself: their numbers follow on its own
  int low1, low2;         // the lowest vertices to which one link leads back from these
  int entry = -1;         // the link that leads here
  int degree = 0;
  std::vector<int> returning{};  // the links that lead back to here, that from the highest vertex last

  void reach(int lowest) {
    if (lowest < low1)
      low2 = std::exchange(low1, lowest);
    else if (lowest > low1)
      low2 = std::min(low2, lowest);
  }
};

class ordered_block {
 public:
  ordered_block(const HXL3_graph_block& block, std::vector<int>& numbers) {
    number_vertices(block, numbers);
    find_low_points();
    sort_links();
    renumber();
  }

  std::vector<vertex> vertices;
  std::vector<link> links;

 private:
  void number_vertices(const HXL3_graph_block& block, std::vector<int>& numbers) {
    const auto add = [&](int name) {
      const int number = numbers[name] = static_cast<int>(vertices.size());
      vertices.push_back({.name = name, .low1 = number, .low2 = number});
    };
    links.reserve(block.arcs.size());
    add(block.top());
    for (const HXL3_graph_arc& arc : block.arcs) {
      if (arc.leads_on) add(arc.head);
      links.push_back({arc.edge, numbers[arc.tail], numbers[arc.head]});
    }
  }

  // What lies behind a vertex comes after the link to it.
  void find_low_points() {
    for (auto each = links.rbegin(); each != links.rend(); ++each) {
      vertex& from = vertices[each->tail];
      if (!each->leads_on()) {
        from.reach(each->head);
        continue;
      }
      const vertex& behind = vertices[each->head];
      from.size += behind.size;
      from.reach(behind.low1);
      from.reach(behind.low2);
    }
  }

  // Where two paths lead back equally far, one that does so in a single place comes last.
  void sort_links() {
    const auto order = [this](const link& each) {
      if (!each.leads_on()) return std::tuple(each.tail, each.head, 1);
      const vertex& behind = vertices[each.head];
      return std::tuple(each.tail, behind.low1, behind.low2 < each.tail ? 0 : 2);
    };
    std::ranges::sort(links, {}, order);
  }

  void renumber() {
    std::vector<int> numbers(vertices.size());
    std::vector<int> ends(vertices.size());
    for (const link& each : links) {
      if (ends[each.tail] == 0) ends[each.tail] = numbers[each.tail] + vertices[each.tail].size;
      if (each.leads_on()) numbers[each.head] = ends[each.tail] -= vertices[each.head].size;
    }
    std::vector<vertex> renumbered(vertices.size());
    for (std::size_t old = 0; old < vertices.size(); ++old) {
      vertex& moved = renumbered[numbers[old]] = vertices[old];
      moved.low1 = numbers[moved.low1];
      moved.low2 = numbers[moved.low2];
    }
    vertices = std::move(renumbered);

    for (int i = 0; link & each : links) {
      each.tail = numbers[each.tail];
      each.head = numbers[each.head];
      vertex &from = vertices[each.tail], &to = vertices[each.head];
      each.starts_path = from.end != 0 || each.tail == 0;
      if (from.end == 0) from.next = i;
      from.end = ++i;
      ++from.degree;
      ++to.degree;
      if (each.leads_on()) to.entry = i - 1;
    }
    for (const vertex& from : vertices)
      for (int i = from.next; i < from.end; ++i)
        if (!links[i].leads_on()) vertices[links[i].head].returning.push_back(i);
  }
};

// Vertices that may separate what lies between them, up to the highest vertex there, from the rest.
struct triple {
  int highest, first, second;
};

class pair_search {
 public:
  pair_search(ordered_block block, int edge_count, std::vector<HXL3_graph_piece>& pieces)
      : vertices_(std::move(block.vertices)),
        links_(std::move(block.links)),
        edge_count_(edge_count),
        pieces_(pieces) {
    open_.reserve(links_.size());
  }

  void run() {
    for (int at = 0;;) {
      vertex& here = vertices_[at];
      if (here.next < here.end) {
        const int next = here.next++;
        const link& taken = links_[next];
        if (taken.starts_path) start_path(taken);
        if (taken.leads_on())
          at = taken.head;
        else
          open_.push_back(next);
      } else if (at == 0) {
        break;
      } else {
        at = came_back_from(at);
      }
    }
    pieces_.emplace_back();
    for (int rest : open_) take(rest);
    const std::size_t count = pieces_.back().edges.size();
    pieces_.back().kind = count == 1 ? shape::bond : count == 3 ? shape::polygon : shape::tight;
  }

 private:
  static constexpr triple end_of_path{0, -1, -1};

  // --- Candidates ---

  void start_path(const link& first) {
    const vertex& behind = vertices_[first.head];
    const int lowest = first.leads_on() ? behind.low1 : first.head;
    triple found{first.leads_on() ? first.head + behind.size - 1 : first.tail, lowest, first.tail};
    while (!triples_.empty() && triples_.back().first > lowest) {
      found.highest = std::max(found.highest, triples_.back().highest);
      found.second = triples_.back().second;
      triples_.pop_back();
    }
    triples_.push_back(found);
    if (first.leads_on()) triples_.push_back(end_of_path);
  }

  void end_path() {
    while (triples_.back().first >= 0) triples_.pop_back();
    triples_.pop_back();
  }

  // What leads back to a vertex from beyond the highest one joins both sides.
  void drop_bridged(int at) {
    while (!triples_.empty() && triples_.back().first >= 0 && triples_.back().second != at &&
           highest_returning(at) > triples_.back().highest)
      triples_.pop_back();
  }

  int highest_returning(int at) {
    std::vector<int>& returning = vertices_[at].returning;
    while (!returning.empty() && links_[returning.back()].is_gone) returning.pop_back();
    return returning.empty() ? 0 : links_[returning.back()].tail;
  }

  // --- Pieces ---

  int father(int at) const { return links_[vertices_[at].entry].tail; }

  void take(int taken) {
    link& gone = links_[taken];
    gone.is_gone = true;
    --vertices_[gone.tail].degree;
    --vertices_[gone.head].degree;
    pieces_.back().edges.push_back(gone.edge);
  }
  bool is_last_open(int tail, int head) const {
    return !open_.empty() && links_[open_.back()].tail == tail && links_[open_.back()].head == head;
  }
  int pop_open() {
    const int last = open_.back();
    open_.pop_back();
    return last;
  }

  // Answers what stands for the piece between its ends.
  int close_piece(int tail, int head) {
    const int number = static_cast<int>(pieces_.size()) - 1;
    HXL3_graph_piece& piece = pieces_.back();
    piece.ends = {vertices_[tail].name, vertices_[head].name};
    if (piece.kind != shape::bond) piece.kind = piece.edges.size() == 2 ? shape::polygon : shape::tight;
    links_.push_back({edge_count_ + number, tail, head});
    return static_cast<int>(links_.size()) - 1;
  }

  // The same for a piece and an edge that join the same vertices.
  int join_parallel(int edge, int stand_in) {
    pieces_.push_back({.edges = {links_[stand_in].edge}, .kind = shape::bond});
    take(edge);
    return close_piece(links_[stand_in].tail, links_[stand_in].head);
  }

  void connect(int made) {
    ++vertices_[links_[made].tail].degree;
    ++vertices_[links_[made].head].degree;
  }

  // --- Back from a vertex, with all that lies behind it ---

  int came_back_from(int child) {
    const link entry = links_[vertices_[child].entry];
    const int at = entry.tail;
    open_.push_back(vertices_[child].entry);
    if (at != 0) cut_behind(at, cut_between(at, child));
    if (entry.starts_path) end_path();
    drop_bridged(at);
    return at;
  }

  // Cuts off what lies between this vertex and one behind it. Answers the one that follows it now.
  int cut_between(int at, int child) {
    for (;;) {
      const bool has_candidate = !triples_.empty() && triples_.back().first == at;
      if (has_candidate && father(triples_.back().second) == at) {
        triples_.pop_back();
        continue;
      }
      const bool is_corner = is_passed_through(child);
      if (!is_corner && !has_candidate) return child;

      pieces_.emplace_back();
      const int second = is_corner ? take_corner() : take_candidate();
      int made = close_piece(at, second);
      if (parallel_ >= 0) made = join_parallel(std::exchange(parallel_, -1), made);
      connect(made);
      open_.push_back(made);
      vertices_[second].entry = made;
      child = second;
    }
  }

  // A vertex that only joins the one before it to the next.
  bool is_passed_through(int child) const {
    if (vertices_[child].degree != 2) return false;
    const link& beyond = links_[open_[open_.size() - 2]];
    return beyond.tail == child && beyond.leads_on();
  }
  int take_corner() {
    const int at = links_[open_.back()].tail;
    take(pop_open());
    const int second = links_[open_.back()].head;
    take(pop_open());
    if (is_last_open(second, at)) parallel_ = pop_open();
    return second;
  }

  int take_candidate() {
    const auto [highest, at, second] = triples_.back();
    triples_.pop_back();
    while (!open_.empty()) {
      const auto [lower, higher] = std::minmax(links_[open_.back()].tail, links_[open_.back()].head);
      if (lower < at || higher > highest) break;
      if (lower == at && higher == second)
        parallel_ = pop_open();
      else
        take(pop_open());
    }
    return second;
  }

  // Cuts off all that lies behind a child, if that leads back to a single vertex beyond this one.
  void cut_behind(int at, int child) {
    const vertex& behind = vertices_[child];
    const int lowest = behind.low1;
    const bool is_all_there_is = father(at) == 0 && vertices_[at].next == vertices_[at].end;
    if (lowest >= at || behind.low2 < at || is_all_there_is) return;

    pieces_.emplace_back();
    const auto is_behind = [&](int v) { return child <= v && v < child + behind.size; };
    while (!open_.empty() && (is_behind(links_[open_.back()].tail) || is_behind(links_[open_.back()].head)))
      take(pop_open());
    int made = close_piece(at, lowest);
    if (is_last_open(at, lowest)) made = join_parallel(pop_open(), made);
    if (lowest != father(at)) {
      connect(made);
      open_.push_back(made);
      if (highest_returning(lowest) < at) vertices_[lowest].returning.push_back(made);
      return;
    }
    int& entry = vertices_[at].entry;
    const bool starts_path = links_[entry].starts_path;
    std::swap(links_[made].tail, links_[made].head);
    entry = join_parallel(entry, made);
    links_[entry].starts_path = starts_path;
    connect(entry);
  }

  std::vector<vertex> vertices_;
  std::vector<link> links_;
  std::vector<int> open_;  // links that the search has passed, and that are in no piece yet
  std::vector<triple> triples_;
  int parallel_ = -1;  // joins the ends of the piece that is being cut off
  const int edge_count_;
  std::vector<HXL3_graph_piece>& pieces_;
};

}  // namespace

void HXL3_cut_block(const HXL3_graph_block& block, int edge_count, std::vector<int>& numbers,
                    std::vector<HXL3_graph_piece>& pieces) {
  pair_search(ordered_block(block, numbers), edge_count, pieces).run();
}
