#pragma once

#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "numeric/subdiagram_geometry_entry.h"

class HXL3_d_node;
class HXL3_g_node;

// Geometry whose shape depends on other geometry of the subdiagram (HXL3_DEPENDENCE). Only the application
// knows how: it asks where everything has moved (HXL3_enquire_transform2), and then answers for the new
// shape. So there are no derivatives with respect to that but difference quotients.
class HXL3_dependent_geometries {
 public:
  HXL3_dependent_geometries() = default;
  ~HXL3_dependent_geometries() { follow(); }  // to the last committed state
  HXL3_dependent_geometries(const HXL3_dependent_geometries&) = delete;
  HXL3_dependent_geometries& operator=(const HXL3_dependent_geometries&) = delete;

  void add(const HXL3_d_node& dependence, HXL3_subdiagram_geometry_entry& followed);
  void put_in_order();  // by dependence, once all are added
  bool is_empty() const { return shapes_.empty(); }
  // The unknowns on which the shape depends; or only its part near this parameter. None for other geometry.
  std::vector<int> columns_of(HXL3_g_node& shape, std::optional<double> near = {}) const;
  std::vector<int> all_columns() const;

  void follow() const;  // to the present state

 private:
  struct dependence {
    const HXL3_d_node* by;
    HXL3_subdiagram_geometry_entry* followed;
  };
  struct shape {
    HXL3_g_node* node;
    std::vector<dependence> dependences;
    std::vector<int> columns;  // on which it depends
  };

  const shape* find(const HXL3_g_node& node) const;
  void add_columns(const dependence& each, std::vector<int>& columns) const;

  std::vector<shape> shapes_;  // each after those on which it depends
  std::unordered_map<const HXL3_g_node*, std::size_t> numbers_;
};

// Has the application find the shapes anew that depend on other geometry by these constraints.
void HXL3_update_dependent_geometries(std::span<HXL3_d_node* const> constraints);
