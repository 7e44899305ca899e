#include "engine/cones/cone.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "engine/elements/composite.h"
#include "engine/elements/element.h"
#include "engine/lists.h"
#include "engine/mathematics/vectors.h"
#include "engine/package/package.h"
#include "engine/root.h"

namespace {

constexpr int n_parts = 3;  // of a cone itself; construction elements follow

// Either the cone or its copy may be deleted first, and must notify the other.
std::unordered_multimap<eng_cn*, extracone*> copies;

std::array<double, 7> definition_of(eng_cn* cone) {
  std::array<double, 7> definition;
  cone->getbmat(definition.data());
  return definition;
}

// A position within the tolerance is kept: setting it would count as a change, and move elements without
// need.
void update_definition(eng_n& element, double* definition) {
  std::array<double, 7> now;
  element.getbmat(now.data());
  if (distance(read_vector(now.data()), read_vector(definition)) > tolerances().linear ||
      angle_between(read_vector(&now[3]), read_vector(definition + 3)) > tolerances().angular())
    element.setbmat(definition);
}

}  // namespace

// --- Cones ---

eng_cn::eng_cn() : eng_cd(nullptr), half_angle_(0) {}
eng_cn::eng_cn(void* app, double* apex, double* axis, double half_angle)
    : eng_cd(app), half_angle_(half_angle) {
  eng_n* parts[n_parts] = {new eng_pt(nullptr, apex), new eng_ln(nullptr, apex, axis),
                           new eng_pl(nullptr, apex, axis)};
  agglomere(n_parts, parts);
}
eng_cn::~eng_cn() {
  const auto [first, last] = copies.equal_range(this);
  for (auto each = first; each != last; ++each) each->second->clear_source();
  copies.erase(this);
}

ZYR_type_elem eng_cn::identify() { return ZYR_CONE; }
double eng_cn::angle() { return half_angle_; }
int eng_cn::de_type_extra_cone() { return 0; }
void eng_cn::type_into_char(char* text) { std::copy_n("cn", 2, text); }

int eng_cn::getbmat(double* definition) {
  if (nelem() >= 2) {
    get_elem(1)->getbmat(definition);
    get_elem(0)->getbmat(definition);
  }
  definition[6] = half_angle_;
  return 7;
}
void eng_cn::setbmat(double* definition) { move_to_definition(*this, definition); }

// --- Copies of cones ---

extracone::extracone(eng_cn* source)
    : eng_cn(nullptr, definition_of(source).data(), definition_of(source).data() + 3, source->angle()),
      source_(source) {
  copies.emplace(source, this);
}

extracone::extracone(eng_cn* source, double* tangent, double* meridian, double* generator)
    : extracone(source) {
  const auto new_elements = [&]() -> std::array<eng_n*, 3> {
    return {new eng_pl(nullptr, tangent, tangent + 3), new eng_pl(nullptr, meridian, meridian + 3),
            new eng_ln(nullptr, generator, generator + 3)};
  };
  source_elements_ = new_elements();
  source->agglomere(3, source_elements_.data());
  std::array<eng_n*, 3> own = new_elements();
  agglomere(3, own.data());
}

extracone::~extracone() {
  // Delete the constraints to the source and the stand-ins for other constraints. A distance that was
  // converted to a coincidence deletes its plane, which comes after the other parts.
  for (std::size_t i = 0; i < elements_of(this).size(); ++i)
    delete_where(elements_of(this)[i]->as_element->constraints,
                 [](eng_c* each) { return each->de_type_extradimcone() != 0; });
  if (source_ == nullptr) return;
  for (eng_n* each : source_elements_) delete each;
  const auto [first, last] = copies.equal_range(source_);
  copies.erase(std::find_if(first, last, [this](const auto& entry) { return entry.second == this; }));
}

void extracone::clear_source() {
  source_ = nullptr;
  source_elements_ = {};
}

void move_copies_of(eng_cn* cone, eng_n& moved, double (*matrix)[4]) {
  const auto [first, last] = copies.equal_range(cone);
  for (auto each = first; each != last; ++each)
    if (moved.est_un_ancetre_de(each->second) == 0) each->second->move(matrix);
}

int extracone::de_type_extra_cone() { return 1; }

eng_n* extracone::elem_of_source_elem(eng_n* element) {
  if (source_ == nullptr) return nullptr;
  const std::vector<eng_n*>& parts = elements_of(source_);
  const auto found = std::find(parts.begin(), parts.end(), element);
  if (found == parts.end()) return nullptr;
  // Every copy has added three construction elements to the source, in the same order. So an element of
  // another copy corresponds to the element of the same kind here.
  const int i = static_cast<int>(found - parts.begin());
  return get_elem(i < n_parts ? i : n_parts + (i - n_parts) % n_parts);
}

eng_n* extracone::source_elem_of(eng_n* element) {
  const std::vector<eng_n*>& parts = elements_of(this);
  const auto found = std::find(parts.begin(), parts.end(), element);
  if (found == parts.end() || source_ == nullptr) return nullptr;
  const int i = static_cast<int>(found - parts.begin());
  return i < n_parts ? source_->get_elem(i) : source_elements_[i - n_parts];
}

void extracone::update_construction_elements(double* tangent, double* meridian, double* generator) {
  // The source may have moved. The copy must keep its shape, so it moves as a whole.
  if (source_ != nullptr) update_definition(*this, definition_of(source_).data());
  double* const definitions[] = {tangent, meridian, generator};
  for (int i = 0; i < 3; ++i) {
    eng_n* const own = get_elem(n_parts + i);
    if (source_elements_[i] == nullptr || own == nullptr) continue;
    update_definition(*source_elements_[i], definitions[i]);
    update_definition(*own, definitions[i]);
  }
}
