#pragma once

#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "preproc/common_places.h"

// Which directions are parallel, which lines and points lie together, and how far parallel planes are apart,
// however many bodies lie between them.
class HXL3_relation_classes {
 public:
  bool add(const HXL3_common_place& known);  // true when it is new
  bool tell(const HXL3_common_place& asked);
  // A direction of the first body that both share, square to both places: about that they are turned.
  std::optional<HXL3_dir_3d> find_common_normal(const HXL3_certain_tie::end& here,
                                                const HXL3_certain_tie::end& there);
  // Where it is on all bodies that have it, itself included. Only itself where many have.
  std::vector<HXL3_certain_tie::end> find_images(const HXL3_certain_tie::end& of, bool is_place);
  // Where it is on that body. None where that isn't known.
  std::optional<HXL3_certain_tie::end> find_image_on(int body, const HXL3_certain_tie::end& of,
                                                     bool is_place);
  // All directions that are parallel, class by class, as they were first heard of.
  std::vector<std::vector<const HXL3_certain_tie::end*>> find_parallel();

 private:
  enum class relation { parallel, height, line, point };
  // Along a direction, x of one member is where way * x + offset of its class is.
  struct view {
    double way = 1.0, offset = 0.0;
  };
  struct member {
    relation of;
    HXL3_certain_tie::end as;
    int leads_to;  // or itself, which stands for the class
    int last;      // of its class, where it does
    int next = none, count = 1;
    view seen = {};
  };
  static constexpr int none = -1, most_images = 4;
  struct pair {
    int first, second;
    view between;  // where the second is, as the first sees it
  };

  static relation relation_of(const HXL3_certain_tie::end& place, bool is_place);
  int find_member(relation of, const HXL3_certain_tie::end& as);
  pair read(const HXL3_common_place& place);
  std::pair<int, view> find_class(int of);
  // One member's place, where another one of its class has it.
  HXL3_certain_tie::end find_image(relation asked, const HXL3_certain_tie::end& of, int own, int other);

  std::vector<member> members_;
  // By how far out they are.
  std::map<std::pair<relation, int>, std::vector<std::pair<double, int>>> on_bodies_;
};
