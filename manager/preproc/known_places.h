#pragma once

#include <map>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "preproc/common_places.h"
#include "preproc/implied.h"
#include "preproc/relation_classes.h"

// Where the other end of a constraint lies over this plane: on the side that is asked for, or else where it
// is. None where that is neither before nor behind it.
std::optional<HXL3_certain_tie::end> HXL3_find_over(const HXL3_certain_tie& of, int plane);

// Who has what in common with whom, and what is asked besides: as constraints tell it one after the other.
class HXL3_known_places {
 public:
  explicit HXL3_known_places(const HXL3_linked_bodies& linked);

  void add(const HXL3_common_place& place);
  bool tell(const HXL3_common_place& asked);

  // What several constraints say together of lines and directions, as common places. Each none where that
  // isn't known.
  // - A line that lies in a plane, or over one: so does a parallel plane through it.
  std::optional<HXL3_common_place> find_through(const HXL3_certain_tie& of);
  // - Where both are turned about one direction, an angle leads from one to what is parallel to the other.
  //   They stay on the side where they are, if that is clear.
  std::optional<HXL3_common_place> find_turned(const HXL3_certain_tie& angle);
  // - Lines of a sketch that are so far apart: so are planes upright on it.
  std::optional<HXL3_common_place> find_beside(const HXL3_certain_tie& lines);

  // What is asked of two places is asked of all that are one with them. Contacts carry over to what only
  // touches there as well, as from a circle to the cylinder about it.
  void note_asked(const HXL3_certain_tie& of);
  bool is_asked_again(const HXL3_certain_tie& of, const HXL3_implied& does_not_count);

 private:
  using tie = HXL3_certain_tie;

  std::optional<HXL3_dir_3d> find_normal(const tie::end& line, const tie::end& plane);
  bool is_same_place(const HXL3_common_place& of);
  bool have_one_size(HXL3_g_node& a, HXL3_g_node& b) const;
  const HXL3_g_node* size_of(const HXL3_g_node* round) const;
  bool are_one(const tie::end& a, HXL3_g_node& on_a, const tie::end& b, HXL3_g_node& on_b);
  bool touches_both(const tie::end& a, HXL3_g_node& on_a, const tie::end& b, HXL3_g_node& on_b,
                    const HXL3_g_node& other);
  bool says_as_well(const tie& known, const tie& asked);
  bool for_each_image(const HXL3_common_place& of, auto step);

  HXL3_relation_classes classes_;
  std::vector<char> turns_unseen_;                                    // of each body, about its direction
  std::unordered_map<const HXL3_g_node*, const HXL3_g_node*> sizes_;  // each leads on to another one
  std::map<std::pair<int, int>, HXL3_common_places> known_;           // by both bodies
  std::map<std::pair<int, int>, std::vector<tie>> asked_;
};
