/*
 * Creates the dimensions that stand in for others in the solver. Each one built from an original
 * copies its kind, value and priority once, enters itself in the original's stand_ins list and
 * leaves that list when deleted. A distance to a plane can be turned into a coincidence with an
 * offset plane, which then takes the original's place in the package and its group. Dimensions on
 * copies of cones share the host's handle of their original, if they have one.
 */
#include "engine/constraints/stand_in.h"

#include "engine/constraints/constraint.h"
#include "engine/constraints/group.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/host/host_functions.h"
#include "engine/lists.h"

extradim::extradim(eng_n* first, eng_n* second)
    : eng_d(ZYR_COINCIDENCE, first, second, 0), original_(nullptr) {
  set_UserType(ZYR_COINCIDENCE);
  set_priority(0);  // the copy must follow its cone
}
extradim::extradim(eng_n* first, eng_n* second, eng_d* original)
    : eng_d(original == nullptr ? ZYR_DISTANCE : original->type(), first, second,
            original == nullptr ? 0 : original->value()),
      original_(original) {
  if (original == nullptr) return;
  original->as_dimension->stand_ins.push_back(this);
  set_UserType(original->get_UserType());
  set_priority(original->get_priority());
}
extradim::~extradim() {
  if (original_ != nullptr) remove_last(original_->as_dimension->stand_ins, this);
}
eng_d* extradim::get_duplique() { return original_; }

// --- Distances converted to coincidences ---

extradim1::extradim1(eng_n* offset_plane, eng_n* other, eng_d* original)
    : extradim(offset_plane, other, original) {
  // The base constructor has just copied the original's kind and value. Both are replaced, because
  // the position of the plane already contains the distance.
  as_constraint->type = ZYR_COINCIDENCE;
  as_dimension->value = not_measured;
  set_UserType(ZYR_COINCIDENCE);
}
// Null when the plane was deleted with its circle or cone.
extradim1::~extradim1() { delete as_dimension->first; }
int extradim1::de_type_extra1() { return 1; }
ZYR_type_cst extradim1::type_viewforhxl() { return ZYR_COINCIDENCE; }

eng_d* eng_d::eventually_convert_into_coincidency() {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  eng_s* const package = inpaq();
  if (first == nullptr || second == nullptr || package == nullptr || REFENGINE == nullptr) return nullptr;
  const ZYR_type_cst requested = UTexceptCone();
  const bool touches = requested == ZYR_COINCIDENCE || requested == ZYR_TANGENCY;
  if (requested != ZYR_DISTANCE &&
      !(touches && (is_round(first->user(3, this)) || is_round(second->user(3, this)))))
    return nullptr;

  // Between two planes, the first is the one that is offset.
  eng_n* const plane = first->identify() == ZYR_PLANE ? first : second;
  if (plane->identify() != ZYR_PLANE) return nullptr;
  const ZYR_HALF_SPACE side = REFENGINE->get_space_hxl(this, plane);
  if (side == ZYR_HALF_SPACE_NOT_SPECIFIED) return nullptr;
  // The length comes first, then the direction. A length of 5 on side -1 of a plane with normal
  // (0, 0, 1) gives 5 along (0, 0, -1).
  double definition[6], offset[4] = {value_for_solver(*this)};
  plane->getbmat(definition);
  for (int i = 0; i < 3; ++i) offset[1 + i] = static_cast<int>(side) * definition[3 + i];
  eng_n* const offset_plane = plane->dup(offset);
  if (eng_s* const body = REFENGINE->le_sous_paquet_de(plane, package)) {
    body->defgeom(1, offset_plane, 0);
    offset_plane->getinv(body);
  }

  eng_d* const stand_in = new extradim1(offset_plane, plane == first ? second : first, this);
  package->addcst(stand_in, 1);
  package->addcst(this, -1);
  // Replacing the member, rather than removing it, keeps the group from becoming empty and being
  // deleted.
  if (eng_md* const group = defined_with()) group->replace_member(this, stand_in);
  return stand_in;
}

// --- Copies of cones ---

extradimcone::extradimcone(void* second_app, eng_n* first, eng_n* second) : extradim(first, second) {
  setZYRI(second_app, 0);
  as_dimension->value = not_measured;
  const bool are_lines = first != nullptr && second != nullptr && first->identify() == ZYR_LINE &&
                         second->identify() == ZYR_LINE;
  // The user's kind stays a coincidence; get_aligned recognizes this combination and reports the
  // lines as aligned.
  if (are_lines) as_constraint->type = ZYR_PARALLELISM;
}
extradimcone::extradimcone(void* second_app, eng_n* first, eng_n* second, eng_d* original)
    : extradim(first, second, original) {
  setZYRI(second_app, 0);
  if (original == nullptr) return;
  host::reserve_constraint(original->getAPP());
  setAPP(original->getAPP());
}
extradimcone::~extradimcone() = default;
int extradimcone::de_type_extradimcone() { return 1; }
