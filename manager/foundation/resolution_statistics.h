#pragma once

// How the geometry of a system was solved, for those who want to know; no stage acts on it.
struct HXL3_resolution_statistics {
  // Of the last pass of an evaluation.
  int closed_form = 0;            // geometry placed directly
  int held_by_set = 0;            // that needed no placing, since its rigid set is settled
  int numerical_size = 0;         // geometry in the groups solved by iteration
  int set_and_local_systems = 0;  // such groups, for one rigid set or for one geometry

  // Since the graph was initialised.
  int markers = 0;      // nodes that stand for a part that was split off
  int subdiagrams = 0;  // all other groups
  int largest_subdiagram = 0;

  void reset() { *this = {}; }
  void reset_per_evaluation() { closed_form = held_by_set = numerical_size = set_and_local_systems = 0; }
};
