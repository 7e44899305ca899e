#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>

#include "host/host.h"

namespace {

// A folder of its own for each test, with traces on.
class traces : public testing::Test {
 protected:
  traces() {
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    TRACE_DIR = folder.data();
    TRACE_ON = on;
  }
  ~traces() override {
    close_fichier_mov();
    for (char** setting : {&TRACE_ON, &TRACE_DIR, &TRACE_FILE, &TRACE_CONCATENE, &SHOW_CD_AS_IS})
      *setting = nullptr;
    SET_A_LOGGER = nullptr;
    std::filesystem::remove_all(folder);
  }

  // All files of such a name: their numbers go on through the whole process.
  std::string read(const std::string& name) const {
    std::ostringstream text;
    for (const auto& file : std::filesystem::directory_iterator(folder))
      if (std::regex_match(file.path().filename().string(), std::regex(name)))
        text << std::ifstream(file.path()).rdbuf();
    return text.str();
  }
  // Without the head, and what differs from run to run or can't be seen.
  static std::string tree_in(const std::string& text) {
    const std::string tree = text.substr(text.find("       P", text.find("(tolbox)")));
    return std::regex_replace(std::regex_replace(tree, std::regex("0x[0-9a-f]+"), "@"), std::regex(" +\n"),
                              "\n");
  }

  std::string folder = (std::filesystem::temp_directory_path() / "hxl3_traces").string();
  char on[8] = "more";
};

TEST_F(traces, show_a_package_as_a_tree) {
  host cad(0.001);
  object *table = cad.body(), *lamp = cad.body();
  object* top = cad.plane(table, {0, 0, 1}, {0, 0, 1});
  object* foot = cad.plane(lamp, {3, 0, 5}, {0, 0, -1});
  cad.cylinder(lamp, {3, 0, 5}, {0, 0, 1}, 0.5);
  cad.fix(table);
  cad.distance(foot, top, 4);
  int count = 0;
  cad.assembly()->element->trace(0, count, nullptr);
  EXPECT_EQ(tree_in(read("arbo_unk[0-9]+")), R"(       P1
       +-----*P2
       |      +------pl3   0 0 1
       |                   0 0 1
       |
       +------P4
              +------pl5   3 0 5
              +            0 0 -1
              +------cy6   3 0 5
                           0 0 1
                           0.5

       contraintes : 1
     2 DI  pl5/pl3 s1= 0  s2= 0  a= 0           v= 4   OK       1
           (@, @-@)

)");
}

TEST_F(traces, show_the_parts_of_what_is_asked_itself) {
  host cad;
  object* const axes = cad.axis_system(cad.body(), {1, 2, 3}, {1, 0, 0}, {0, 1, 0});
  int count = 0;
  axes->element->trace(0, count, nullptr);
  EXPECT_NE(read("arbo_unk[0-9]+").find("pt2   1 2 3"), std::string::npos);
}

TEST_F(traces, are_named_after_no_solver_that_has_ended) {
  host cad;
  object* const part = cad.body();
  cad.distance(cad.point(part, {0, 0, 0}), cad.point(part, {1, 0, 0}), 1);
  part->package()->check(1);
  part->element.reset();
  EXPECT_EQ(fichier_trace(-1), 1);
}

TEST_F(traces, follow_a_solve) {
  {
    host cad;
    object *table = cad.body(), *lamp = cad.body();
    object* top = cad.plane(table, {0, 0, 1}, {0, 0, 1});
    object* foot = cad.plane(lamp, {3, 0, 5}, {0, 0, -1});
    SET_A_LOGGER = cad.assembly()->package();
    cad.fix(table);
    cad.coincide(foot, top);
    EXPECT_TRUE(cad.solve());
    close_fichier_mov();
  }
  EXPECT_NE(read("arbo_unk[0-9]+").find("toutes les contraintes actives verifiees"), std::string::npos);
  const std::string movements = read("arbo_unk[0-9]+_mov");
  EXPECT_NE(movements.find("   0   0   1   -4   \n"), std::string::npos) << movements;
  EXPECT_NE(movements.find(" CPU HXL : "), std::string::npos);
}

TEST_F(traces, count_what_a_solver_gets) {
  TRACE_ON = nullptr;
  NNF = TRACE_LOG_SOLVER = on;
  {
    host cad;
    object *table = cad.body(), *lamp = cad.body();
    cad.coincide(cad.point(table, {0, 0, 1}), cad.point(lamp, {3, 0, 5}));
  }
  NNF = TRACE_LOG_SOLVER = nullptr;
  const std::string text = read("arbo_unk[0-9]+");
  const auto count = [&text](const char* words) {
    const std::regex line(words);
    return std::distance(std::sregex_iterator(text.begin(), text.end(), line), {});
  };
  EXPECT_EQ(count("use_HXL_solver"), 1) << text;
  EXPECT_EQ(count("add_g "), 4);  // two points in two bodies
  EXPECT_EQ(count("add_dim "), 1);
  EXPECT_EQ(count("erase_dim:"), 1);
  EXPECT_EQ(count("erase_g "), 4);
}

TEST_F(traces, go_on_where_they_began) {
  fichier_trace(0);
  std::string named = folder + "/named", unreachable(5000, 'x');
  TRACE_FILE = named.data();
  for (const char* text : {"before", "after"}) {
    fichier_trace(0);
    fichier_trace(text, nullptr, nullptr);
    close_fichier_mov();
  }
  EXPECT_EQ(read("arbo_unk[0-9]+"), "before\n");
  EXPECT_EQ(read("named"), "after\n");

  TRACE_FILE = nullptr;
  TRACE_DIR = unreachable.data();
  EXPECT_EQ(fichier_trace(0), 1);
}

// Curves tell where they were evaluated, and chains how their pieces meet.
TEST_F(traces, tell_of_curves) {
  QIRA = folder.c_str();
  {
    host cad;
    const auto line = [](double t) { return curve_place{{t, 0, 0}, {1, 0, 0}, {}}; };
    object* track = cad.body();
    object* rail = cad.chain(track, {{0, 5, line}, {5, 9, line}});
    rail->element->setnumero(7);
    double p[3];
    rail->element->evaluator1(p, nullptr, nullptr, 2);
    rail->element->evaluator1(p, nullptr, nullptr, 2);
  }
  QIRA = "E:/tmp";
  EXPECT_NE(read("curv_3D7comp").find("redondante(s) : 1"), std::string::npos);
  EXPECT_NE(read("curv_3D7disc").find("n1 =1  n2 =2"), std::string::npos);
}

}  // namespace
