#include "graph/preproc/classes/relation_tidying.h"
#include "nodes/dimensions/d_node.h"
#include "search/reached_nodes.h"

namespace {

template <typename Class>
void enter(HXL3_g_node& node, Class& related) {
  if (HXL3_relation_node<Class>* record = node.links.*Class::link)
    record->move_to_class(related);
  else
    new HXL3_relation_node<Class>(related, node);
}

// Which constraints relate their ends. Those that are kept say more than the class does, or hold between
// fixed geometry; the others are needed only as long as there is no second way from one end to the other.
struct same_centre_links {
  static bool relates(const HXL3_d_node& d) { return d.makes_identical(); }
  static bool is_kept(const HXL3_d_node& d) { return relates(d) && d.ends_fixed(); }
  static bool leads_on(const HXL3_g_node& node) { return node.type <= HXL3_g_node_type::sphere; }
};
struct parallel_links {
  static bool relates(const HXL3_d_node& d) { return d.is_dimension(HXL3_PARALLEL) || d.makes_identical(); }
  static bool is_kept(const HXL3_d_node& d) {
    return d.makes_identical() || (d.is_dimension(HXL3_PARALLEL) && d.ends_fixed());
  }
  static bool leads_on(const HXL3_g_node&) { return true; }
};

// Goes from node to node, and leaves behind a tree of constraints that relate them. Constraints that are kept
// go first: what they will lead to is marked with the negative number of the class.
template <typename Links, typename Class>
void fill(HXL3_g_node& start, Class& related) {
  const auto number_of = [](HXL3_g_node& node) -> std::int32_t& {
    return node.geometry->relations().*Class::class_number;
  };
  const auto is_kept = [](const HXL3_h_node& half) { return Links::is_kept(half.d_node()); };
  HXL3_steps_ahead<HXL3_h_node*> ahead;
  const auto take_in = [&](HXL3_g_node& node, const HXL3_h_node* arrival) {
    bool is_related = false;
    for (HXL3_h_node& half : HXL3_open_h_nodes(node)) {
      if (!Links::relates(half.d_node())) continue;
      is_related = true;
      if (&half != arrival && Links::leads_on(node)) ahead.append(&half);
    }
    if (is_related && number_of(node) != -related.number)
      for (HXL3_g_node& held : HXL3_reached_nodes(node, is_kept, HXL3_h_state::open))
        number_of(held) = -related.number;
    enter(node, related);
    number_of(node) = related.number;
  };

  take_in(start, nullptr);
  while (const HXL3_h_node* half = ahead.take()) {
    if (!half->is_open()) continue;  // was left pending meanwhile
    HXL3_g_node& far = *half->partner()->owner();
    const bool is_in = number_of(far) == related.number;
    if (!is_kept(*half) && (is_in || number_of(far) == -related.number)) {
      half->d_node().make_pending();
    } else if (!is_in) {
      take_in(far, half->partner());
    }
  }
}

}  // namespace

void HXL3_add_to_same_centre_class(HXL3_g_node& node, HXL3_same_centre_class& same_centre) {
  fill<same_centre_links>(node, same_centre);
}

void HXL3_add_to_parallel_class(HXL3_g_node& node, HXL3_parallel_class& parallel) {
  fill<parallel_links>(node, parallel);
}

void HXL3_retidy_parallel_class(HXL3_g_node& node) {
  HXL3_parallel_class& parallel = *node.parallel_class_record();
  const auto number_of = [](const HXL3_parallel_node& member) -> std::int32_t& {
    return member.g_node().geometry->relations().parallel_class;
  };
  for (const HXL3_parallel_node& member : parallel.members) number_of(member) = 0;
  HXL3_add_to_parallel_class(node, parallel);
  for (const HXL3_parallel_node& member : parallel.members)
    if (number_of(member) == 0) HXL3_add_to_parallel_class(member.g_node(), parallel);
}
