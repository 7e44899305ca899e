/*
 * Checks the text of the journal in which calls are written as they happen. HXL3_journalled runs a
 * function and writes its arguments before and after it, while HXL3_journal_call builds a line
 * from items until end_line. The fixture's calls() gives back what was written with wrapped lines
 * joined. The last test follows one journal that two systems share.
 */
#include "foundation/journal.h"

#include <gtest/gtest.h>

#include <sstream>

#include "support/journalling_system.h"

namespace {

using journal = journalling_system;

TEST_F(journal, writes_arguments_results_and_nested_calls) {
  double answer = 0;
  HXL3_journalled(
      "outer", nullptr,
      [&] {
        // The output argument is P before the call, when its value isn't there yet, and &0.1 after
        // it. As inner returns nothing, its second line has no result.
        HXL3_journalled(
            "inner", nullptr, [&] { answer = 0.1; }, HXL3_POINT, HXL3_journal_output{&answer});
        return true;
      },
      3, static_cast<const void*>(nullptr));
  EXPECT_EQ(calls(),
            "# outer ( 3 NULL )\n"
            "    # inner ( HXL3_POINT P )\n"
            "    # inner ( HXL3_POINT &0.1 )\n"
            "# outer ( 3 NULL ) : TRUE\n");
}

TEST_F(journal, formats_values_by_type) {
  double vector[3] = {1, 2.5, -1e+20};
  const double unit[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
  {
    HXL3_journal_call call("f");
    call << HXL3_journal_vector{vector} << HXL3_journal_array{vector, 2} << HXL3_d_type{8} << "say \"no\"";
    call.end_line();
    call << unit;
    call.end_line();
    // A null array with a count of 0 is plain NULL, but one that claims 2 values gets ERROR->
    // before it.
    call << HXL3_journal_array<double>{nullptr, 0} << HXL3_journal_array<double>{nullptr, 2}
         << HXL3_journal_vector_output{nullptr};
    call.end_line();
    call.end_line();
  }
  EXPECT_EQ(calls(),
            "# f ( &( 1 2.5 -1e+20 ) [ 1 2.5 ] ERROR-> 8 \"say \\\"no\\\"\" )\n"
            "# f ( [ [ 1 0 0 0 ] [ 0 1 0 0 ] [ 0 0 1 0 ] [ 0 0 0 1 ] ] )\n"
            "# f ( NULL ERROR-> NULL NULL )\n"
            "# f ( )\n");
}

TEST_F(journal, writes_only_the_given_fields_of_a_spline) {
  double points[9] = {0, 0, 0, 1, 0, 0, 2, 1, 0};
  double parameters[4] = {0, 1, 2, 3};
  HXL3_bs_data spline;
  spline.mask = HXL3_BS_DEGREE | HXL3_BS_INTERP_VECTORS | HXL3_BS_INTERP_PARAMETERS;
  spline.degree = 2;
  spline.interp_vectors = points;
  spline.interp_parameters = parameters;
  // This spline supplies what the first leaves out: 3 points make 9 coordinates, and the periodic
  // curve has 4 parameters. Without it the lengths are unknown, so both arrays are written as [ ].
  HXL3_bs_data existing;
  existing.mask = HXL3_BS_PERIODICITY | HXL3_BS_N_POINTS;
  existing.periodicity = HXL3_BS_PERIODIC;
  existing.n_points = 3;
  {
    HXL3_journal_call call("f");
    call << HXL3_journal_spline{&spline};
    call.end_line();
    call << HXL3_journal_spline{&spline, &existing};
    call.end_line();
  }
  const std::string start =
      "# f ( &( [ HXL3_BS_DEGREE | HXL3_BS_INTERP_VECTORS | HXL3_BS_INTERP_PARAMETERS ] 2 ";
  EXPECT_EQ(calls(), start + "[ ] [ ] ) )\n" + start + "[ 0 0 0 1 0 0 2 1 0 ] [ 0 1 2 3 ] ) )\n");
}

TEST_F(journal, wraps_long_lines_so_that_they_can_be_joined) {
  const std::string unbroken(100, 'x');
  const std::string words =
      "a word of some length and another and so on until the line is too long for the buffer";
  {
    HXL3_journal_call call("f");
    call.item(words);
    call.item(unbroken);
    call.end_line();
  }
  std::istringstream text(file());
  for (std::string line; std::getline(text, line);) {
    if (!line.starts_with('#')) {
      EXPECT_LE(line.size(), 79U);
    }
  }
  EXPECT_EQ(calls(), "# f ( " + words + ' ' + unbroken + " )\n");
}

TEST_F(journal, is_shared_and_continued) {
  current_system other;
  // The journal is open already, so the path isn't used and its folder need not exist.
  EXPECT_TRUE(HXL3_journal_acquire("no such folder/ignored"));
  settings.make_current();
  // This ends the share of one system. The file stays open for the other, so "heard" is written
  // and "unheard" isn't.
  HXL3_journal_release();
  { HXL3_journal_call("unheard").end_line(); }
  other.settings.make_current();
  { HXL3_journal_call("heard").end_line(); }
  HXL3_journal_release();
  EXPECT_FALSE(HXL3_journal_acquire("no such folder/journal"));
  EXPECT_TRUE(HXL3_journal_acquire(path.c_str()));
  { HXL3_journal_call("again").end_line(); }
  HXL3_journal_release();
  EXPECT_EQ(calls(), "# heard ( )\n# again ( )\n");
}

}  // namespace
