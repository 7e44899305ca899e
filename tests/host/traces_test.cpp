/*
 * Compares the trace files that the engine writes with expected text. A fixture points the global
 * trace settings at a folder of its own, the tests build and solve small assemblies, and the files
 * are then read back by name. Text still held by an open stream would be missed, so files are
 * closed or flushed, or the host is destroyed, where the expected text depends on it. The words
 * searched for, partly French, are the literal output of the engine and change only together with
 * it.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <regex>
#include <sstream>
#include <string>

#include "host/host.h"
#include "support/small_stack.h"

namespace {

// Each test has an empty folder and detailed traces.
class traces : public testing::Test {
 protected:
  traces() {
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    // The settings are plain pointers into members of this fixture, so they are valid only as long
    // as it lives. The destructor has to clear them.
    TRACE_DIR = folder.data();
    TRACE_ON = on;
  }
  ~traces() override {
    // Closes the files before their folder is removed.
    close_fichier_mov();
    // Clears the settings even if a test has ended early. NNF, TRACE_LOG_SOLVER and QIRA are not
    // covered, so a test that changes them must restore them itself.
    for (char** setting : {&TRACE_ON, &TRACE_DIR, &TRACE_FILE, &TRACE_CONCATENE, &SHOW_CD_AS_IS})
      *setting = nullptr;
    SET_A_LOGGER = nullptr;
    std::filesystem::remove_all(folder);
  }

  // The contents of all files with a matching name. Their numbers continue for the whole process.
  std::string read(const std::string& name) const {
    // The pattern has to match the whole file name: arbo_unk[0-9]+ leaves out the files that end
    // in _mov. Several matches are joined in the order of the directory, which is unspecified.
    std::ostringstream text;
    for (const auto& file : std::filesystem::directory_iterator(folder))
      if (std::regex_match(file.path().filename().string(), std::regex(name)))
        text << std::ifstream(file.path()).rdbuf();
    return text.str();
  }
  // The tree without the head of the file, without addresses and trailing spaces.
  static std::string tree_in(const std::string& text) {
    // If the heading or the root is not found, the position is npos and substr throws, which fails
    // the test.
    const std::string tree = text.substr(text.find("       P", text.find("(tolbox)")));
    return std::regex_replace(std::regex_replace(tree, std::regex("0x[0-9a-f]+"), "@"), std::regex(" +\n"),
                              "\n");
  }

  // Of its own, since the tests of several checkouts may run at once.
  std::string folder =
      (std::filesystem::temp_directory_path() / ("hxl3_traces_" + std::to_string(std::random_device()())))
          .string();
  // An array that can be written to, because the settings are pointers to non-const characters.
  char on[8] = "more";
};

TEST_F(traces, show_a_package_as_a_tree) {
  host cad(0.001);
  object *table = cad.body(), *lamp = cad.body();
  object* top = cad.plane(table, {0, 0, 1}, {0, 0, 1});
  object* foot = cad.plane(lamp, {3, 0, 5}, {0, 0, -1});
  cad.cylinder(lamp, {3, 0, 5}, {0, 0, 1}, 0.5);
  cad.fix(table);
  // Already satisfied as drawn, since 5 - 1 = 4. The tree can show it as OK with the value 4
  // without a solve.
  cad.distance(foot, top, 4);
  int count = 0;
  cad.assembly()->element->trace(0, count, nullptr);
  // The star marks the fixed table. The numbers run through the tree from top to bottom, with
  // elements and packages in one sequence, and the constraint refers to the planes by them.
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

TEST_F(traces, end_at_a_limited_depth) {
  // A recursion through all 3000 nested bodies would need much stack. With a small one, the test
  // ends normally only if the trace stops descending early enough.
  run_with_small_stack([] {
    host cad;
    object* inner = cad.body();
    for (int i = 0; i < 3000; ++i) inner = cad.body(inner);
    int count = 0;
    cad.assembly()->element->trace(0, count, nullptr);
  });
  // The space after the number keeps P1000 and the like from matching.
  EXPECT_NE(read("arbo_unk[0-9]+").find("P100 "), std::string::npos);
}

TEST_F(traces, show_the_parts_of_a_composite_when_it_is_the_root) {
  host cad;
  object* const axes = cad.axis_system(cad.body(), {1, 2, 3}, {1, 0, 0}, {0, 1, 0});
  int count = 0;
  axes->element->trace(0, count, nullptr);
  // The axis system itself is number 1 as the root, so its origin is listed as number 2.
  EXPECT_NE(read("arbo_unk[0-9]+").find("pt2   1 2 3"), std::string::npos);
}

TEST_F(traces, are_not_named_after_a_deleted_solver) {
  host cad;
  object* const part = cad.body();
  cad.distance(cad.point(part, {0, 0, 0}), cad.point(part, {1, 0, 0}), 1);
  part->package()->check(1);
  // The check has used the package before it is deleted. Opening a trace afterwards must not take
  // a name from it.
  part->element.reset();
  EXPECT_EQ(fichier_trace(-1), 1);
}

TEST_F(traces, record_a_solve) {
  {
    // The host ends with this block, and the file of movements is closed in it, before the texts
    // are read.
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
  // The third row of the motion: no rotation, and a shift of -4 that takes the lamp's plane from
  // height 5 to height 1.
  EXPECT_NE(movements.find("   0   0   1   -4   \n"), std::string::npos) << movements;
  EXPECT_NE(movements.find(" CPU HXL : "), std::string::npos);
}

TEST_F(traces, name_released_constraints) {
  host cad;
  setMODE_SOLVE(2);
  object *const table = cad.body(), *const lamp = cad.body();
  object *const top = cad.plane(table, {}, {0, 0, 1}), *const foot = cad.plane(lamp, {0, 0, 5}, {0, 0, 1});
  cad.fix(table);
  cad.distance(top, foot, 5);
  // The planes are already 5 apart, so the first distance holds and this one conflicts with it.
  // The number makes the released constraint recognisable in the trace.
  cad.distance(top, foot, 7)->dimension->setid(72);
  cad.solve();
  // Compares the whole file, so a second release or any other line would fail the test.
  EXPECT_EQ(read("arbo_unk[0-9]+_mov"), "constraint Nid=72 has been released\n");
}

TEST_F(traces, record_the_result_of_each_drag_step) {
  // Static, because the callback is a function without captures and could not reach a local
  // variable otherwise.
  static bool is_in_the_way;
  is_in_the_way = false;
  setTOPO(1);
  EngineBasicClash([](int, void**, int, void**, int) { return int{is_in_the_way}; });
  // Makes three steps: a free one along the table, one during which the callback reports a clash,
  // and one that lifts the box off the table against its coincidence.
  const auto push_box = [] {
    host cad;
    object *table = cad.body(), *box = cad.body();
    cad.fix(table);
    cad.coincide(cad.plane(table, {}, {0, 0, 1}), cad.plane(box, {}, {0, 0, -1}));
    cad.drag({box}, motion::translation({1, 0, 0}));
    is_in_the_way = true;
    cad.drag({box}, motion::translation({2, 0, 0}));
    is_in_the_way = false;
    cad.drag({box}, motion::translation({0, 0, 3}));  // away from the table, against the constraint
    cad.end_drag();
  };
  push_box();
  TRACE_ON = nullptr;
  NNF = on;  // opens the file, but not for traces of drags
  // The same drag with the other setting. The expected lines below appear for one run only, so
  // this one must not add to them.
  push_box();
  NNF = nullptr;
  setTOPO(0);
  EngineBasicClash(nullptr);

  const std::string text = read("arbo_...[0-9]+");
  std::string found;
  // Collects the rest of each line from its arrow on. In a last line without a line break, npos +
  // 1 is 0 and the length wraps round to a huge number, which substr limits to the end of the
  // text.
  for (std::size_t at = text.find(" ->  "); at != std::string::npos; at = text.find(" ->  ", at + 1))
    found += text.substr(at, text.find('\n', at) + 1 - at);
  EXPECT_EQ(found,
            " ->  analyse des clashs INITIAUX\n"
            " ->  succes drag\n"
            " ->  analyse de clash\n"
            " ->  succes drag\n"
            " ->  analyse de clash\n"
            " ->  echec definitif drag\n");
  EXPECT_NE(text.find("   deuxieme essai avec sm = smM\n"), std::string::npos);
  EXPECT_NE(text.find("     avec smm, cur_matrice draggante =\n      1  0  0  0  \n"), std::string::npos);
}

TEST_F(traces, count_the_nodes_of_a_solver) {
  TRACE_ON = nullptr;
  NNF = TRACE_LOG_SOLVER = on;
  {
    // Nothing is solved: creating the constraint and destroying the host at the end of the block
    // must produce the additions and the matching removals.
    host cad;
    object *table = cad.body(), *lamp = cad.body();
    cad.coincide(cad.point(table, {0, 0, 1}), cad.point(lamp, {3, 0, 5}));
  }
  NNF = TRACE_LOG_SOLVER = nullptr;
  const std::string text = read("arbo_unk[0-9]+");
  const auto count = [&text](const char* words) {
    // Needs a name, because the iterator keeps a pointer to the expression and does not accept a
    // temporary one.
    const std::regex line(words);
    return std::distance(std::sregex_iterator(text.begin(), text.end(), line), {});
  };
  EXPECT_EQ(count("use_HXL_solver"), 1) << text;
  EXPECT_EQ(count("add_g "), 4);  // two points in two bodies
  EXPECT_EQ(count("add_dim "), 1);
  EXPECT_EQ(count("erase_dim:"), 1);
  EXPECT_EQ(count("erase_g "), 4);
}

TEST_F(traces, continue_in_the_same_file) {
  // Opens the numbered file before a name is set. The first round therefore still writes there,
  // and the new name takes effect only after the file has been closed.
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
  // No folder can be created or opened under a name of 5000 characters, and the call has to return
  // 1 instead of failing. The fixed name is cleared first so that the folder is used.
  EXPECT_EQ(fichier_trace(0), 1);
}

TEST_F(traces, can_be_written_by_the_host) {
  host cad;
  object* const part = cad.body();
  std::ofstream* const motions = fichier_mov(0);
  ASSERT_TRUE(motions);
  *motions << "moved\n";
  // With 1 the call returns the stream that is already open and opens none: the same pointer now,
  // and null once the file has been closed.
  EXPECT_EQ(fichier_mov(1), motions);
  close_fichier_mov();
  EXPECT_EQ(fichier_mov(1), nullptr);
  EXPECT_EQ(read("arbo_unk[0-9]+_mov"), "moved\n");

  QIRA = folder.c_str();
  object* const point = cad.point(part, {});
  // The number becomes part of the file name, here surf_3D5_own.
  point->element->setnumero(5);
  // The caller owns this stream. It is still open when the file is read, hence the flush.
  const std::unique_ptr<std::ofstream> samples(fichier_surface(point->element.get(), "_own"));
  *samples << "sampled\n" << std::flush;
  EXPECT_EQ(read("surf_3D5_own"), "sampled\n");
  QIRA = "E:/tmp";
}

// Curves and surfaces write the parameters at which they were evaluated, and chains the positions of their
// joins.
TEST_F(traces, record_evaluations_of_curves_and_surfaces) {
  QIRA = folder.c_str();
  {
    host cad;
    const auto line = [](double t) { return curve_place{{t, 0, 0}, {1, 0, 0}, {}}; };
    object* track = cad.body();
    object* rail = cad.chain(track, {{0, 5, line}, {5, 9, line}});
    rail->element->setnumero(7);
    double p[3];
    rail->element->evaluator1(p, nullptr, nullptr, 2);
    // The same parameter a second time, which the trace has to count as one redundant evaluation.
    rail->element->evaluator1(p, nullptr, nullptr, 2);
    object* slope = cad.surface(track, 0, 1, 0, 1, [](double u, double v) {
      return surface_place{{u, v, 2 * u * v}, {1, 0, 2 * v}, {0, 1, 2 * u}, {}, {0, 0, 2}, {}};
    });
    slope->element->setnumero(8);
    // At u = 0.5 and v = 1 the height is 2 * 0.5 * 1 = 1, and the slopes are 2v = 2 and 2u = 1. Of
    // the second derivatives only the mixed one differs from zero, with 2 as its last component.
    slope->element->evaluator2(p, nullptr, nullptr, nullptr, nullptr, nullptr, 0.5, 1);
  }
  QIRA = "E:/tmp";
  EXPECT_NE(read("curv_3D7comp").find("redondante(s) : 1"), std::string::npos);
  EXPECT_NE(read("surf_3D8comp")
                .find("u,v : 0.5   1     \n"
                      "p   : 0.5  1  1    \n"
                      "1st : 1  0  2       0  1  1    \n"
                      "2nd : 0  0  0  0  0  2  0  0  0\n\n"),
            std::string::npos);
  // The two pieces of the chain meet at the parameter 5, so the join is recorded between curves 1
  // and 2.
  EXPECT_NE(read("curv_3D7disc").find("n1 =1  n2 =2"), std::string::npos);
}

}  // namespace
