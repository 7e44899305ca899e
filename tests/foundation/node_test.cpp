/*
 * Exercises the intrusive list: how nodes enter, move, leave and are destroyed, also while a loop
 * walks over them. A word builds a list with one letter node per character, and text() reads it
 * back as a string, so that an expected order can be written as a word. Nodes are created with new
 * and ended by destroy() or by the destructor of the word.
 */
#include "foundation/node.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/node_walk.h"

namespace {

struct letter : HXL3_node {
  letter(HXL3_node_list& list, char c) : HXL3_node(&list), text(c) {}
  std::string* owner() const { return list_owner<std::string>(); }
  const char text;
};

using letter_list = HXL3_typed_list<letter, std::string>;

// Reads the letters in list order and checks the links and the count on the way, so each
// comparison of a text also tests the structure.
std::string text(const letter_list& list) {
  std::string result;
  for (const letter& node : list) {
    result += node.text;
    // This must hold for the last node too, so its next() has to give something that links back to
    // it.
    EXPECT_TRUE(node.list() == &list && node.next()->prev() == &node);
  }
  EXPECT_EQ(list.count(), result.size());
  return result;
}

// A list of the letters of a word, in order.
class word : public letter_list {
 public:
  explicit word(const char* letters, std::string* owner = nullptr) : letter_list(owner) {
    // A new node enters at the front. Without the move to the back, "abc" would be read as "cba".
    for (; *letters; ++letters) (new letter(*this, *letters))->move_to_back();
  }
  ~word() { destroy_nodes(); }

  // Finds the first node with the letter and throws if there is none, so a mistyped letter in a
  // test does not go unnoticed.
  letter& operator[](char wanted) const {
    for (letter& node : *this)
      if (node.text == wanted) return node;
    throw std::out_of_range("no such letter");
  }
};

}  // namespace

TEST(node, enters_at_the_front) {
  word list("");
  EXPECT_TRUE(list.is_empty());
  EXPECT_EQ(text(list), "");
  for (const char letter_to_add : {'a', 'b'}) new letter(list, letter_to_add);
  EXPECT_EQ(text(list), "ba");
}

TEST(node, moves_within_and_between_lists) {
  std::string left_name = "left", right_name = "right";
  word left("abc", &left_name), right("xy", &right_name);

  left['a'].move_to_back();
  EXPECT_EQ(text(left), "bca");
  left['c'].move_to_front();
  EXPECT_EQ(text(left), "cba");
  // A move to the list that already holds the node keeps its place in the middle.
  left['b'].move_to_list(&left);
  EXPECT_EQ(text(left), "cba");

  EXPECT_EQ(left['c'].owner(), &left_name);
  left['c'].move_to_list(&right);
  EXPECT_EQ(text(left) + " " + text(right), "ba cxy");
  EXPECT_EQ(right['c'].owner(), &right_name);

  // The nodes go over one by one, each to the front: b gives "bcxy", then a gives "abcxy". So "ba"
  // arrives in reverse order, while the move of a list to itself below changes nothing.
  left.move_all_to(right);
  EXPECT_EQ(text(left) + " " + text(right), " abcxy");
  right.move_all_to(right);
  EXPECT_EQ(text(right), "abcxy");
}

TEST(node, may_have_no_list) {
  HXL3_node* node = new HXL3_node(nullptr);
  word list("a");
  node->move_to_list(&list);
  // The added node is not a letter, so text() must not read the list until it has left.
  EXPECT_EQ(list.count(), 2);
  node->move_to_list(nullptr);
  EXPECT_EQ(text(list), "a");
  // No list holds the node any more, so the test has to destroy it itself.
  node->destroy();
}

TEST(node, iteration_visits_nodes_added_behind_but_not_at_the_front) {
  word list("abc");
  std::string visited;
  for (const letter& node : list) {
    visited += node.text;
    if (node.text == 'a') new letter(list, 'f');
    // This happens at the last node and e is still visited, so the loop must look up the successor
    // after its body has run.
    if (node.text == 'c') (new letter(list, 'e'))->move_to_back();
  }
  EXPECT_EQ(visited, "abce");
  EXPECT_EQ(text(list), "fabce");
}

TEST(node, removable_iteration_allows_any_node_to_be_destroyed) {
  for (const std::string destroyed : {"a", "b", "d", "ad", "bcd", "abcd"}) {
    word list("abcd");
    std::string visited;
    for (letter& node : HXL3_removable(list)) {
      // The letter is read before destroy(), which ends the node. The loop must therefore know the
      // next node before its body runs.
      visited += node.text;
      if (destroyed.find(node.text) != std::string::npos) node.destroy();
    }
    EXPECT_EQ(visited, "abcd") << "without " << destroyed;
    EXPECT_EQ(list.count(), 4 - destroyed.size());
  }
}

TEST(node, views_skip_other_nodes) {
  word list("xaybz");
  // A null result hides a node: x, y and z are skipped, a and b are shown.
  const auto vowels = HXL3_views(list, [](letter& node) { return node.text < 'x' ? &node : nullptr; });
  std::string visited;
  for (letter& node : HXL3_removable(vowels)) {
    visited += node.text;
    node.destroy();
  }
  EXPECT_EQ(visited, "ab");
  EXPECT_EQ(text(list), "xyz");
}
