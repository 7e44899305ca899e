// Sessions of calls, as a caller makes them.

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <sstream>

#include "application/application.h"

namespace {

TEST(listing, counts_all_and_writes_what_fits) {
  application app;
  auto *a = app.point({0, 0, 0}), *b = app.circle({1, 0, 0}, {0, 0, 1}, 1);
  auto* body = app.set({a});
  auto* gap = app.distance(a, b, 1);
  auto* size = app.radius(b, 1);
  auto* number = app.value_of(gap);
  auto* sum = app.linear({{1, number}}, -1);
  HXL3_dimension_system* system = app.system();

  HXL3_g_node* nodes[4] = {};
  void* pointers[4] = {};
  EXPECT_EQ(HXL3_list_g_nodes(system, 4, nodes, pointers), 3);
  EXPECT_EQ(nodes[2], body->node) << "sets come last";
  EXPECT_EQ(pointers[2], body);
  HXL3_g_node* first = nullptr;
  EXPECT_EQ(HXL3_list_g_nodes(system, 1, &first, nullptr), 3);
  EXPECT_EQ(first, nodes[0]);
  EXPECT_EQ(HXL3_list_d_nodes(system, 0, nullptr, nullptr), 1);
  EXPECT_EQ(HXL3_list_r_nodes(system, 0, nullptr, nullptr), 1);
  EXPECT_EQ(HXL3_list_v_nodes(system, 0, nullptr, nullptr), 1);
  EXPECT_EQ(HXL3_list_e_nodes(system, 0, nullptr, nullptr), 1);
  EXPECT_EQ(HXL3_list_p_nodes(system, 0, nullptr, nullptr), 0);

  void* found = nullptr;
  const auto get = [&](auto function, auto* node) {
    found = nullptr;
    function(system, node, nullptr, &found);
    return found;
  };
  const auto list = [&](auto function, auto* node) {
    found = nullptr;
    function(system, node, 1, nullptr, &found);
    return found;
  };
  EXPECT_EQ(get(HXL3_get_s_of_g, a->node), body);
  EXPECT_EQ(get(HXL3_get_s_of_g, b->node), nullptr);
  EXPECT_EQ(get(HXL3_get_g_of_r, size->r_node), b);
  EXPECT_EQ(get(HXL3_get_v_of_d, gap->node), number);
  EXPECT_EQ(get(HXL3_get_v_of_r, size->r_node), nullptr);
  EXPECT_EQ(get(HXL3_get_d_of_v, number->node), gap);
  EXPECT_EQ(get(HXL3_get_r_of_v, number->node), nullptr);
  EXPECT_EQ(list(HXL3_get_r_of_g, b->node), size);
  EXPECT_EQ(list(HXL3_get_d_of_g, b->node), gap);
  EXPECT_EQ(list(HXL3_get_g_of_g, b->node), a);
  EXPECT_EQ(list(HXL3_get_g_of_g, body->node), a);
  EXPECT_EQ(list(HXL3_get_g_of_d, gap->node), a);
  EXPECT_EQ(list(HXL3_get_e_of_v, number->node), sum);
  EXPECT_EQ(list(HXL3_get_v_of_e, sum->node), number);
  EXPECT_EQ(HXL3_application_pointer(system, sum->node), sum);
}

TEST(calls, with_null_handles_answer_neutrally) {
  application app;
  app.distance(app.point({0, 0, 0}), app.point({1, 0, 0}), 1);
  HXL3_dimension_system* system = app.system();
  HXL3_g_node* no_g = nullptr;
  HXL3_d_node* no_d = nullptr;
  HXL3_variable_g_node* no_v = nullptr;
  in_memory::dimension dimension;
  EXPECT_EQ(HXL3_add_d(system, &dimension, no_g, no_g), nullptr);
  EXPECT_EQ(HXL3_add_d3(system, &dimension, no_g, no_g, no_g), nullptr);
  EXPECT_EQ(HXL3_add_r(system, &dimension, no_g), nullptr);
  EXPECT_EQ(HXL3_parameter_node(system, nullptr, no_g, no_d), nullptr);
  HXL3_fix(system, no_g);
  HXL3_erase_g(system, no_g);
  HXL3_erase_d(system, no_d);
  HXL3_erase_v(system, no_v);
  EXPECT_EQ(HXL3_status_g(system, no_g), HXL3_G_UNKNOWN);
  EXPECT_EQ(HXL3_status_d(system, no_d), HXL3_D_UNKNOWN);
  EXPECT_EQ(HXL3_enquire_value(system, no_v), 0);
  EXPECT_EQ(HXL3_enquire_transform2(system, no_g, nullptr, nullptr), 0);
  EXPECT_EQ(HXL3_enquire_help_parameter(system, no_g, no_d), 0);
  EXPECT_EQ(HXL3_get_d_of_g(system, no_g, 0, nullptr, nullptr), 0);
  EXPECT_FALSE(HXL3_get_v_of_d(system, no_d, nullptr, nullptr));
  EXPECT_EQ(HXL3_application_pointer(system, no_g), nullptr);
  EXPECT_FALSE(HXL3_journal2(system, "/no such folder/journal"));
  EXPECT_EQ(HXL3_list_g_nodes(system, 0, nullptr, nullptr), 2);
  EXPECT_EQ(HXL3_list_d_nodes(system, 0, nullptr, nullptr), 1);
}

TEST(calls, refuse_geometry_of_another_system) {
  application app, other;
  auto *mine = app.node(app.sphere({0, 0, 0}, 1)), *foreign = other.node(other.sphere({5, 0, 0}, 1));
  in_memory::dimension dimension;
  EXPECT_EQ(HXL3_add_d(app.system(), &dimension, mine, foreign), nullptr);
  EXPECT_EQ(HXL3_add_r(app.system(), &dimension, foreign), nullptr);
  EXPECT_EQ(HXL3_check(app.system(), &dimension, mine, foreign), HXL3_CHECK_UNKNOWN);
}

// The application is asked for a curve in the middle of a call, and uses another system to answer.
TEST(calls, from_a_callback_go_to_another_system) {
  application inner(1e-4, 10);
  auto* anchor = inner.fixed(inner.point({0, 0, 7}));
  int asked = 0;
  application app;
  auto* curve = app.fixed(app.curve([&](double t) {
    ++asked;
    inner.evaluate();
    EXPECT_EQ(inner.status(anchor), HXL3_G_FIXED);
    return in_memory::curve_point{{t, 0, anchor->at.z}, {1, 0, 0}, {0, 0, 0}};
  }));
  auto* point = app.fixed(app.point({0, 0, 0}));
  app.evaluate();
  EXPECT_GT(asked, 0);
  EXPECT_EQ(app.status(curve), HXL3_G_FIXED);
  EXPECT_EQ(app.status(point), HXL3_G_FIXED);
  double linear = 0;
  HXL3_get_resolution(app.system(), &linear, nullptr);
  EXPECT_EQ(linear, 1e-8);
}

// --- The journal of a session ---

// Long lines joined, notes left out, numbers of calls too, and a letter for every address.
std::string readable(const std::string& path) {
  std::ifstream file(path);
  std::string text, line;
  for (std::string piece; std::getline(file, piece);) {
    line += piece;
    if (line.ends_with('\\')) {
      line.pop_back();
      continue;
    }
    if (!line.starts_with('#')) text += std::regex_replace(line, std::regex("^( *)[0-9]+ "), "$1") + '\n';
    line.clear();
  }
  std::map<std::string, char> letters;
  std::string result;
  std::smatch address;
  for (const std::regex pattern("%[0-9a-fA-Fx]+"); std::regex_search(text, address, pattern);
       text = address.suffix()) {
    const char letter =
        letters.try_emplace(address.str(), static_cast<char>('A' + letters.size())).first->second;
    result += address.prefix().str() + letter;
  }
  return result + text;
}

TEST(journal_of_a_session, has_every_call_with_its_callbacks) {
  const std::string path = testing::TempDir() + "session.jou";
  {
    application app;
    HXL3_dimension_system* system = app.system();
    ASSERT_TRUE(HXL3_journal2(system, path.c_str()));
    in_memory::geometry ball{.type = HXL3_SPHERE, .radius = 2};
    HXL3_g_node* node = HXL3_add_g(system, &ball);
    HXL3_fix(system, node);
    HXL3_status_g(system, node);
    HXL3_set_option(system, HXL3_OP_STATUS_CURRENT);
    HXL3_get_s_of_g(system, node, nullptr, nullptr);
    HXL3_erase_g(system, node);
  }
  EXPECT_EQ(readable(path), "");
  std::filesystem::remove(path);
}

}  // namespace
