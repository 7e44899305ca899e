// Places a lamp in the corner of a room. The example shows everything that an application of the manager
// does: it adds geometry and constraints, evaluates them, and reads their statuses. The callbacks of the
// manager are in tests/application/callbacks.cpp.

#include <cctype>
#include <cstdio>
#include <string>
#include <string_view>

#include "application/check.h"
#include "interface/enumeration_names.h"
#include "interface/hxl3.h"

using in_memory::dimension;
using in_memory::geometry;

namespace {

struct part {
  const char* name;
  geometry shape;
  HXL3_g_node* node = nullptr;
};

struct constraint {
  const char* name;
  HXL3_d_type type;
  part& first;
  part& second;
  double value = 0;
  dimension asked = {.type = type, .first = {&first.shape}, .second = {&second.shape}, .value = value};
  HXL3_d_node* node = nullptr;
};

// The name of a status without its prefix: "well defined" for HXL3_G_WELL_DEFINED.
template <class Status>
std::string in_words(Status status) {
  std::string words = std::string(HXL3_name_of(status)).substr(std::string_view("HXL3_G_").size());
  for (char& letter : words) letter = letter == '_' ? ' ' : static_cast<char>(std::tolower(letter));
  return words;
}

}  // namespace

int main() {
  part floor{"floor", {.type = HXL3_PLANE, .at = {0, 0, 0}, .along = {0, 0, 1}}};
  part wall{"wall", {.type = HXL3_PLANE, .at = {0, 0, 0}, .along = {1, 0, 0}}};
  part hook{"hook", {.type = HXL3_POINT, .at = {1, 2, 7}}};
  part shelf{"shelf", {.type = HXL3_PLANE, .at = {0, 0, 1}, .along = {0, 0, 1}}};
  part lamp{"lamp", {.type = HXL3_POINT, .at = {2, 4, 3}}};
  part star{"star", {.type = HXL3_POINT, .at = {1, 3, 6}}};
  part ball{"ball", {.type = HXL3_POINT, .at = {1, 4, 5}}};

  constraint constraints[] = {
      {"the wall is upright", HXL3_PERPENDICULAR, wall, floor},
      {"the shelf is level", HXL3_PARALLEL, shelf, floor},
      {"the shelf is 2 above the floor", HXL3_DISTANCE, shelf, floor, 2},
      {"the lamp is 1 above the shelf", HXL3_DISTANCE, lamp, shelf, 1},
      {"the lamp is 1 off the wall", HXL3_DISTANCE, lamp, wall, 1},
      {"the lamp hangs on a cord of 5", HXL3_DISTANCE, lamp, hook, 5},
      {"the lamp is 6 above the floor", HXL3_DISTANCE, lamp, floor, 6},  // in conflict with the shelf
      // A garland from the hook to the lamp.
      {"the star is 2 from the hook", HXL3_DISTANCE, star, hook, 2},
      {"the ball is 2 from the star", HXL3_DISTANCE, ball, star, 2},
      {"the ball is 2 from the lamp", HXL3_DISTANCE, ball, lamp, 2},
  };

  part* const parts[] = {&floor, &wall, &hook, &shelf, &lamp, &star, &ball};
  HXL3_dimension_system* system = HXL3_new_dimension_system2(nullptr, 1e-8, 1000);
  for (part* each : parts) each->node = HXL3_add_g(system, &each->shape);
  for (part* each : {&floor, &wall, &hook}) HXL3_fix(system, each->node);
  for (constraint& each : constraints)
    each.node = HXL3_add_d(system, &each.asked, each.first.node, each.second.node);

  HXL3_evaluate(system, HXL3_EVALUATE_STANDARD);

  for (const part* each : parts) {
    const vec& at = each->shape.at;
    const std::string status = in_words(HXL3_status_g(system, each->node));
    std::printf("%-32s %-14s at (%g, %g, %g)\n", each->name, status.c_str(), at.x, at.y, at.z);
  }
  std::printf("\n");
  for (const constraint& each : constraints) {
    const std::string status = in_words(HXL3_status_d(system, each.node));
    const bool holds = objections_to(each.asked).empty();  // measured by the application itself
    std::printf("%-32s %-14s %s\n", each.name, status.c_str(), holds ? "holds" : "doesn't hold");
  }
  HXL3_delete_dimension_system(system);
}
