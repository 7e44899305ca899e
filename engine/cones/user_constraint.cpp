// Splits one constraint of the user on a composite into constraints between simple elements.

#include <utility>

#include "engine/cones/cone.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/constraint_type.h"
#include "engine/elements/element.h"
#include "engine/host/host_functions.h"

namespace {

// Also stands in where no level applies: traitement() asks the host only for a tangency between
// two cones and passes 3 for everything else. A sphere tangent to a cone therefore meets the test
// level >= 2 when it comes from there.
constexpr int highest_level = 3;

// Whether a constraint between a cone and this kind ends on construction elements. Otherwise it ends on apex
// and axis.
bool needs_construction_elements(ZYR_type_cst type, int level, ZYR_type_elem other) {
  // Has to agree with convert_cone_cst(). Where this returns false, traitement() doesn't call
  // construct_for(), so the split may use only the fixed parts of the cone. Two tangent cones give
  // true at level 2 and false at level 3.
  switch (other) {
    case ZYR_CIRCLE: return false;
    case ZYR_SPHERE: return type != ZYR_TANGENCY || level < 2;
    case ZYR_CONE: return type != ZYR_COINCIDENCE && (type != ZYR_TANGENCY || level < highest_level);
    default: return true;
  }
}

// Appends to two parallel arrays of the caller, who provides the room: entry i has its code in
// flags[i] and its ends in pairs[2 * i] and pairs[2 * i + 1]. A copy writes to the same arrays but
// counts on its own, so the size must be taken from the copy that did the adding.
class pair_list {
 public:
  pair_list(int* flags, eng_n** pairs) : flags_(flags), pairs_(pairs) {}
  pair_list& add(int code, eng_n* first, eng_n* second) {
    flags_[n_] = code;
    pairs_[2 * n_] = first;
    pairs_[2 * n_ + 1] = second;
    ++n_;
    return *this;
  }
  int size() const { return n_; }

 private:
  int* flags_;
  eng_n** pairs_;
  int n_ = 0;
};

// Null for a simple element, so the other_part lambdas may be called only once the kind has shown
// that the other element is a composite.
eng_cd* as_composite(eng_n* element) {
  return element->is_a_eng_cd() != 0 ? static_cast<eng_cd*>(element) : nullptr;
}

// Returns the number of pairs written, or 0 when this type has no split for the kind of the other
// element.
int convert_cone_cst(ZYR_type_cst type, int level, eng_cd* cone, eng_n* other, pair_list list) {
  const int code = constraint_type::of(type).code;
  eng_cd* const other_composite = as_composite(other);
  const auto part = [cone](int i) { return cone->get_elem(i); };
  const auto other_part = [other_composite](int i) { return other_composite->get_elem(i); };
  // The latest construction elements.
  const int last = cone->nelem() - 1;
  // Counted from the end to get the set added last: with nelem() 9, these are parts 6, 7 and 8.
  // The cases that work on parts 0 to 2 ignore them.
  eng_n *const tangent = part(last - 2), *const meridian = part(last - 1), *const generator = part(last);
  switch (other->identify()) {
    case ZYR_POINT:
      if (type != ZYR_DISTANCE && type != ZYR_COINCIDENCE) return 0;
      // The first pair alone would leave the point free to move parallel to the tangent; the
      // second holds it in the meridian.
      return list.add(code, other, tangent).add(ZYR_CODE_COINCIDENCE, other, meridian).size();
    case ZYR_LINE:
      if (type == ZYR_DISTANCE)
        return list.add(ZYR_CODE_DISTANCE, other, tangent).add(ZYR_CODE_COINCIDENCE, other, meridian).size();
      // A tangent cylinder arrives here too if its axis identifies as a line. traitement() then
      // replaces this coincidence by a distance.
      if (type == ZYR_TANGENCY) return list.add(ZYR_CODE_COINCIDENCE, other, tangent).size();
      if (type == ZYR_COINCIDENCE) return list.add(ZYR_CODE_COINCIDENCE, other, generator).size();
      if (type == ZYR_PARALLELISM) return list.add(ZYR_CODE_PARALLELISM, other, generator).size();
      return 0;
    case ZYR_PLANE:
      // A plane touches the cone when it coincides with the tangent. Other types keep their own
      // code.
      return list.add(type == ZYR_TANGENCY ? ZYR_CODE_COINCIDENCE : code, other, tangent).size();
    case ZYR_CIRCLE:
      if (type != ZYR_COINCIDENCE) return 0;
      return list.add(ZYR_CODE_COINCIDENCE, other_part(1), part(1))
          .add(ZYR_CODE_DISTANCE, other_part(0), part(0))
          .size();
    case ZYR_SPHERE:
      if (type != ZYR_TANGENCY) return 0;
      // traitement() asks is_hidden() after the split, before it decides whether flags[0] becomes
      // a distance.
      other_composite->hide();
      return list.add(level >= 2 ? ZYR_CODE_COINCIDENCE : ZYR_CODE_DISTANCE, part(1), other_part(0))
          .add(ZYR_CODE_DISTANCE, part(2), other_part(0))
          .size();
    case ZYR_CONE: {
      if (type == ZYR_COINCIDENCE)
        return list.add(ZYR_CODE_COINCIDENCE, other_part(0), part(0))
            .add(ZYR_CODE_PARALLELISM, other_part(1), part(1))
            .size();
      // Level 0 gives no pair, level 1 only the tangents, level 2 the tangents and the generators,
      // and level 3 the apexes with an angle between the axes.
      if (type != ZYR_TANGENCY || level < 1) return 0;
      if (level >= highest_level)
        return list.add(ZYR_CODE_COINCIDENCE, other_part(0), part(0))
            .add(ZYR_CODE_ANGLE, other_part(1), part(1))
            .size();
      const int other_last = other_composite->nelem() - 1;
      list.add(ZYR_CODE_COINCIDENCE, other_part(other_last - 2), tangent);
      if (level == 2) list.add(ZYR_CODE_COINCIDENCE, other_part(other_last), generator);
      return list.size();
    }
    default: return 0;
  }
}

}  // namespace

// Returns the number of pairs written, 0 for a null argument or a combination without a split. The
// arrays need room for three codes and six elements, the most that a split takes (two axis
// systems).
int convert_user_cst(ZYR_type_cst type, int level, eng_cd* composite, eng_n* other, int* flags,
                     eng_n** pairs) {
  if (composite == nullptr || other == nullptr || flags == nullptr || pairs == nullptr) return 0;
  pair_list list(flags, pairs);
  const ZYR_type_elem kind = composite->identify(), other_kind = other->identify();
  if (kind == ZYR_CONE) return convert_cone_cst(type, level, composite, other, list);

  eng_cd* const other_composite = as_composite(other);
  const auto part = [composite](int i) { return composite->get_elem(i); };
  const auto other_part = [other_composite](int i) { return other_composite->get_elem(i); };
  if (kind == ZYR_AXIS_SYSTEM && other_kind == ZYR_AXIS_SYSTEM && type == ZYR_COINCIDENCE)
    return list.add(ZYR_CODE_COINCIDENCE, part(0), other_part(0))
        .add(ZYR_CODE_PARALLELISM, part(1), other_part(1))
        .add(ZYR_CODE_PARALLELISM, part(2), other_part(2))
        .size();
  if (kind == ZYR_CIRCLE && other_kind == ZYR_SPHERE && type == ZYR_COINCIDENCE) {
    other_composite->hide();
    return list.add(ZYR_CODE_COINCIDENCE, part(1), other_part(0))
        .add(ZYR_CODE_DISTANCE, part(0), other_part(0))
        .size();
  }
  return 0;
}

// Writes the default pair first, then lets a split overwrite it. The copies of cones are allocated
// here and not deleted here; they pass to the caller through copy1 and copy2.
void eng_a::traitement(void* app, ZYR_type_cst type, eng_n* e1, eng_n* e2, ZYR_type_elem t1, ZYR_type_elem t2,
                       eng_n*& copy1, eng_n*& copy2, int& n, eng_n** pairs, int* flags) {
  n = 1;
  copy1 = copy2 = nullptr;
  if (e1 == nullptr || e2 == nullptr || pairs == nullptr || flags == nullptr) return;
  const ZYR_type_elem k1 = e1->identify(), k2 = e2->identify();

  // The default for constraints that aren't split: the elements themselves, and the axes and centres of
  // cylinders and spheres.
  flags[0] = constraint_type::of(type).code;
  pairs[0] = is_round(k1) ? static_cast<eng_cd*>(e1)->get_elem(0) : e1;
  pairs[1] = is_round(k2) ? static_cast<eng_cd*>(e2)->get_elem(0) : e2;

  eng_n *const simple1 = pairs[0], *const simple2 = pairs[1];

  const int level =
      k1 == ZYR_CONE && k2 == ZYR_CONE && type == ZYR_TANGENCY ? host::tangency_level(app) : highest_level;
  // The construction elements depend on the other element and the type, so each cone gets its own
  // set, computed towards its partner.
  const auto copy_of = [&](eng_n* cone, eng_n* other, ZYR_type_elem other_kind) -> eng_n* {
    eng_cn* const source = static_cast<eng_cn*>(cone);
    if (!needs_construction_elements(type, level, other_kind)) return new extracone(source);
    double tangent[6] = {}, meridian[6] = {}, generator[6] = {};
    construct_for(type, source, other, 0, 0, tangent, meridian, generator);
    return new extracone(source, tangent, meridian, generator);
  };
  if (k1 == ZYR_CONE) copy1 = copy_of(e1, e2, t2 == ZYR_NO_ELEMENT ? k2 : t2);
  // A single cone always has its copy in copy1, even when it is the second element. copy2 is set
  // only when both are cones. The split below still works on e1 and e2, not on the copies.
  if (k2 == ZYR_CONE) (copy1 == nullptr ? copy1 : copy2) = copy_of(e2, e1, t1 == ZYR_NO_ELEMENT ? k1 : t1);

  const auto convert = [&](eng_n* composite, eng_n* other, bool is_swapped) {
    // Replaces the default count of 1, also by 0 when there is no split.
    n = convert_user_cst(type, level, static_cast<eng_cd*>(composite), other, flags, pairs);
    for (int i = 0; is_swapped && i < n; ++i) std::swap(pairs[2 * i], pairs[2 * i + 1]);
  };
  // A cylinder is tangent to a cone when its axis has the distance of its radius.
  const auto end_for = [type](eng_n* element, eng_n* simple) {
    return element->identify() == ZYR_CYLINDER && type == ZYR_TANGENCY ? simple : element;
  };
  if (k1 == ZYR_CIRCLE && k2 == ZYR_SPHERE)
    convert(e1, e2, true);
  else if (k1 == ZYR_SPHERE && k2 == ZYR_CIRCLE)
    convert(e2, e1, false);
  else if (k1 == ZYR_CONE && k2 != ZYR_CONE)
    convert(e1, end_for(e2, simple2), true);
  else if (k2 == ZYR_CONE || (k1 == ZYR_AXIS_SYSTEM && k2 == ZYR_AXIS_SYSTEM))
    convert(e2, end_for(e1, simple1), false);

  const auto is_solved_as_surface = [&](eng_n* element, ZYR_type_elem kind, ZYR_type_elem declared) {
    return is_round(kind) && declared == ZYR_NO_ELEMENT &&
           static_cast<eng_cd*>(element)->is_hidden(nullptr) == 0;
  };
  // The pair holds an axis or centre in place of the surface, so contact means a distance, not a
  // coincidence. For a cone and a tangent cylinder, this turns the coincidence of axis and tangent
  // into a distance. A declared kind or a hidden element keeps the code.
  if ((is_solved_as_surface(e1, k1, t1) || is_solved_as_surface(e2, k2, t2)) &&
      (type == ZYR_TANGENCY || type == ZYR_COINCIDENCE))
    flags[0] = ZYR_CODE_DISTANCE;
}
