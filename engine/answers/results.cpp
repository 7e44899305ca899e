#include <algorithm>

#include "engine/answers/answer.h"
#include "engine/constraints/constraint.h"
#include "engine/host/engine_values.h"
#include "engine/host/host_functions.h"
#include "engine/package/solve.h"
#include "engine/trace/trace.h"
#include "interface/application.h"

// The solver reports a rigid set and its members; receive() ignores the members.
void HXL3_transform(const double (*matrix)[4], void* geometry) {
  if (geometry == nullptr || REFENGINE == nullptr || current_evaluation::present == nullptr) return;
  double motion[4][4];
  std::copy_n(*matrix, 16, *motion);
  call_without_throwing(0, [&] {
    current_evaluation::present->receive(element_at(geometry), motion);
    return 0;
  });
}
void HXL3_set_radius(double, void*) {}

void HXL3_g_status(HXL3_g_node_status, HXL3_g_node_status current, void* geometry) {
  if (geometry == nullptr || host::functions.name == nullptr || !traces_in_detail()) return;
  const char* const text = current == HXL3_G_OVER_DEFINED     ? "OVER_DEFINED  "
                           : current == HXL3_G_NOT_CONSISTENT ? "NOT_CONSISTENT"
                           : current == HXL3_G_NOT_CHANGED    ? "NOT_CHANGED   "
                                                              : "  other chg ";
  call_without_throwing(0, [&] {
    open_trace() << text << "   " << host::name_of(element_at(geometry)->getAPP()) << "   \n";
    return 0;
  });
}
// Packages query the statuses after an evaluation.
void HXL3_new_underdefined_status(int, int, void*) {}
void HXL3_d_status(HXL3_d_node_status, HXL3_d_node_status, void*) {}
void HXL3_v_status(HXL3_g_node_status, HXL3_g_node_status, void*) {}
void HXL3_p_status(HXL3_g_node_status, HXL3_g_node_status, void*) {}
void HXL3_e_status(HXL3_d_node_status, HXL3_d_node_status, void*) {}

// When a geometry is erased, the solver also erases its dimensions. Their handles must not be used any more.
void HXL3_erased_node(HXL3_node_type type, void* node, void* object) {
  if (type != HXL3_D_NODE || object == nullptr) return;
  d_node*& known = dimension_at(object)->as_constraint->node;
  if (known == node) known = nullptr;
}
