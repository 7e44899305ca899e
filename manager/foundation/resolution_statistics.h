#pragma once

// How the geometry of a system was solved, for those who want to know; no stage acts on it.
struct HXL3_resolution_statistics {
  // Of the last pass of an evaluation.
  int closed_form = 0;            // geometry placed directly
  int held_by_set = 0;            // that needed no placing, since its rigid set is settled
  int set_and_local_systems = 0;  // one rigid set or geometry each, solved by iteration

  // Since the graph was initialised.
  int markers = 0;         // nodes that stand for a part that was split off
  int subdiagrams = 0;     // groups solved by iteration
  int numerical_size = 0;  // geometry in these
  int largest_subdiagram = 0;

  void reset() { *this = {}; }
  void reset_per_evaluation() { closed_form = held_by_set = set_and_local_systems = 0; }
  void add_group(int size) {
    ++subdiagrams;
    numerical_size += size;
    if (size > largest_subdiagram) largest_subdiagram = size;
  }
};
